// Statistics of each unit of a player's deck in the battle.
#pragma once

#include <memory>
#include <vector>

#include "framework/pools/local_pool.h"
#include "protomodel/match/match.proto.h"

namespace game {
class Image;
class Label;
class UIButton;
namespace team_hub {
class UIBattleLoadingUnitCard;
}
}  // namespace game

namespace game::game_over {

// One number with its icon.
class CardStatisticsView final : public Component {
 public:
  void SetUp(protomodel::match::PlayerMatchStatisticsType type, double value);
  void Visit(Fields& fields) override;

 private:
  Ref<Image> _icon;
  Ref<Label> _text;
};

// A click explains the numbers.
class CardView final : public Component {
 public:
  void SetUp(const protomodel::cards::Card& card, const protomodel::match::MatchUnitStatistics& statistics,
             bool isMostValuable);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void ShowTooltip();

  Ref<team_hub::UIBattleLoadingUnitCard> _cardView;
  // Needs at least as many entries as there are listed types; SetUp logs an error for fewer and
  // hides those beyond.
  std::vector<Ref<CardStatisticsView>> _statisticsViews;
  Ref<Label> _efficiency;
  // Its active state doubles as a flag: SetUp switches it, and ShowTooltip reads it back instead
  // of keeping a separate member.
  Ref<GameObject> _mvpStatus;
  Ref<UIButton> _button;
  // The card's own copy, which is handed to the tooltip. It is null until SetUp has run, and the
  // next SetUp replaces it rather than changing it.
  std::shared_ptr<const protomodel::match::MatchUnitStatistics> _statistics;
};

class CardsListView final : public BaseLocalPoolExtended<CardView> {
 public:
  void SetUp(const protomodel::match::PlayerProfileSnapshot& player,
             const protomodel::match::MatchUnitsStatistics& statistics);
};

}  // namespace game::game_over
