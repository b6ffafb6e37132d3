// A player's deck as a row of small cards.
#pragma once

#include <string>
#include <vector>

#include "battle/content/room_player_profile.h"
#include "platform/scene/component.h"
#include "platform/scene/game_object.h"
#include "platform/scene/ref.h"
#include "platform/tasks/task.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "ui/items/card_parts.h"
#include "ui/items/rarity_views.h"
#include "ui/items/skin_bonuses.h"
#include "ui/visual/side_colour.h"
#include "ui/widgets/button.h"

namespace game::team_hub {

// These widgets form a tree for one deck: a container refers to a list of slots and one general's
// card, and each slot refers to a unit card and an object for its empty state. The cards' and the
// container's setup calls return tasks, so that loading can be awaited from above. The versus
// screen starts the container's Setup for each seated player and joins the tasks.
class UIBattleLoadingUnitCard final : public Component {
 public:
  // A card that the configuration doesn't know is logged and hidden.
  Task<> SetUp(std::string unitId, std::string skinId, int level, int subLevel, int masteryLevel, int skillsCount,
               SideColour colour = {});
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnDisable() override;

 private:
  void ApplyCardData(const protomodel::cards::CardConfig& card, int masteryLevel, int skillsCount);
  void ShowTooltip();

  Ref<Image> _portraitImage;
  Ref<UICardUnitInfo> _unitInfoWidget;
  Ref<UICardLevel> _levelWidget;
  Ref<TierNumberView> _tierWidget;
  Ref<GameObject> _conquerorMarker;
  std::vector<Ref<UIRarityView>> _rarityViews;
  Ref<UnitCardTextMasteryWidget> _masteryWidget;
  Ref<UIButton> _tooltipButton;

  // These may be null.
  Ref<Label> _teampointsLabel;
  Ref<Label> _supplyLabel;
  Ref<SkinBonuses> _skinBonuses;
  Ref<UINumericNotificator> _skillsWidget;

  std::string _unitId;
  int _levelValue = 0;
  int _subLevelValue = 0;
};

class UIBattleLoadingUnitCardSlot final : public Component {
 public:
  // Hands out the slot's own card, so a caller fills it in place.
  Ref<UIBattleLoadingUnitCard> Card() const { return _card; }
  void SetState(bool isEmpty);
  void Visit(Fields& fields) override;

 private:
  Ref<UIBattleLoadingUnitCard> _card;
  Ref<GameObject> _emptyStateObj;
};

class UIBattleLoadingGeneralCard final : public Component {
 public:
  // The id is taken by value, so the call has its own string however long the task runs.
  Task<> Setup(std::string id, int level);
  void Visit(Fields& fields) override;

 private:
  Ref<Image> _portraitImage;
  Ref<Label> _levelLabel;
};

class VersusScreenUnitContainer final : public Component {
 public:
  // Ends when all pictures are there.
  Task<> Setup(const battle::IBattleProfileData& profile, SideColour colour = {});
  void Visit(Fields& fields) override;

 private:
  // The type sets no fixed length for the row and doesn't tie it to the size of a deck.
  std::vector<Ref<UIBattleLoadingUnitCardSlot>> _slots;
  Ref<UIBattleLoadingGeneralCard> _generalCard;
};

}  // namespace game::team_hub
