// The states of the card collection, as other screens know them.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "framework/state_machine/state_machine.h"
#include "platform/scene/ref.h"

namespace game {

class CardSlot;

struct UnitInfoPayload {
  std::string CardId;
  Ref<game::CardSlot> CardSlot;  // that the screen is opened from, if any; its card wins over the one above
  std::string SkinId;            // opens the customization tab with that skin
  bool HighlightMasteryButton = false;
  std::string Source;
};

struct GeneralInfoPayload {
  std::string GeneralId;
};

struct CustomizationPreviewPayload {
  struct Reward {
    std::string SkinId;
    std::optional<double> Chance;  // of getting it, where that is known
  };
  std::vector<Reward> Rewards;  // shown one after another
};

class IMetaCardsState : public Implements<IStateController<>> {};
class IUnitInfoState : public Implements<IStateController<UnitInfoPayload>> {};
class IGeneralInfoState : public Implements<IStateController<GeneralInfoPayload>> {};
class ICustomizationPreviewState : public Implements<IStateController<CustomizationPreviewPayload>> {};

}  // namespace game
