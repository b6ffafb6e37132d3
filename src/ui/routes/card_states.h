// The states of the card collection, as other screens know them.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "framework/state_machine/state_machine.h"
#include "platform/scene/ref.h"

namespace protomodel::cards {
enum class Nation : std::int32_t;
}

namespace game::collection {
class CardSlot;
}

namespace game {

using collection::CardSlot;

struct UnitInfoPayload {
  std::string CardId;
  Ref<game::CardSlot> CardSlot;  // that the screen is opened from, if any; its card wins over the one above
  std::string SkinId;            // opens the customization tab with that skin
  bool HighlightMasteryButton = false;
  std::string Source;
  struct Shown {
    std::string CardId;
    Ref<game::CardSlot> CardSlot;
  };
  // The way back to the screen leads to the card that the player has seen last, though its slot may be gone by then.
  std::shared_ptr<Shown> LastShown = std::make_shared<Shown>();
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

struct NationLevelUpData {
  protomodel::cards::Nation nation{};
  int startLevel = 0;
  int finalLevel = 0;
};

class IMetaCardsState : public Implements<IStateController<>> {};
class IUnitInfoState : public Implements<IStateController<UnitInfoPayload>> {};
class IGeneralInfoState : public Implements<IStateController<GeneralInfoPayload>> {};
class ICustomizationPreviewState : public Implements<IStateController<CustomizationPreviewPayload>> {};
class IMasteryInfoState : public Implements<IStateController<>> {};
class INationInfoState : public Implements<IStateController<protomodel::cards::Nation>> {};
class INationLevelUpState : public Implements<IStateController<NationLevelUpData>> {};

}  // namespace game
