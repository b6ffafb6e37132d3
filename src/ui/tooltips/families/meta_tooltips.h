// The tooltips of leagues, tickets, a unit's levels and a card's part in a battle.
#pragma once

#include <string>
#include <vector>

#include "platform/localisation/localized_text.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/match/match.proto.h"
#include "ui/items/card_parts.h"
#include "ui/items/rarity_views.h"
#include "ui/tooltips/tooltip_system.h"
#include "ui/widgets/button.h"

namespace game {

// Shows one league and the player's standing towards it. The standing is worked out by the
// presenter, and the view only displays it.
class LeagueInfoTooltipView final : public TooltipViewBase {
 public:
  // The order of the members counts: Setup uses the value to choose from a list of groups written
  // in the same order.
  enum class Standing : std::uint8_t { Achieved, Current, NotAchieved };

  void Setup(const protomodel::leagues::League& league, Standing standing);
  void Visit(Fields& fields) override;

 protected:
  // Subscribes here and not in Setup, which can run again for the same view and would then add the
  // handler once more. The button must be bound by the time the view wakes.
  void OnWake() override { _goToDrawButton->Clicked.Subscribe(this, &LeagueInfoTooltipView::GoToDraw); }

 private:
  void GoToDraw();

  Ref<Label> _title;
  Ref<Label> _globalRankRequired;
  Ref<Label> _description;
  Ref<GameObject> _achievedGroup;
  Ref<GameObject> _currentGroup;
  Ref<GameObject> _notAchievedGroup;
  Ref<UIButton> _goToDrawButton;
};

// The inherited constructors keep the access they have in the base, although the using line stands
// in the private part. The same holds for the other presenters here.
class LeagueInfoTooltip final : public TooltipPresenterBase<LeagueInfoTooltipView, LeagueInfoTooltipModel> {
  using TooltipPresenterBase::TooltipPresenterBase;
  void SetData(const LeagueInfoTooltipModel& model, const protomodel::config::Config* metaConfig) override;
};

// The player's tickets, and the time until the free ones are filled up, if any is missing.
class RankedMatchTooltipView final : public TooltipViewBase {
 public:
  // The parameter is there to fit the presenter; the tickets come from the player's profile.
  void Setup(const RankedMatchTooltipValues& values);
  void Visit(Fields& fields) override;

 protected:
  // Renews the countdown each frame while leaving the ticket counts as Setup wrote them.
  void OnFrame() override { ShowTime(); }

 private:
  void ShowTime();

  Ref<Label> _freeTickets;
  Ref<Label> _premiumTickets;
  // Visible only if the player had fewer free tickets than the replenish count at the last Setup.
  Ref<GameObject> _timerTextRow;
  Ref<Label> _timerText;
  // A localisation term bound through Visit, not the text itself. Setup translates it with the
  // ticket count put in.
  std::string _freeTicketsLocale;
  std::string _premiumTicketsLocale;
};

class RankedMatchTooltip final : public PassingTooltipPresenter<RankedMatchTooltipView, RankedMatchTooltipModel> {
  using PassingTooltipPresenter::PassingTooltipPresenter;
};

// Shows the current and the highest level in a single translated text.
class UnitLevelTooltipView final : public TooltipViewBase {
 public:
  void Setup(const UnitLevelTooltipValues& values);
  void Visit(Fields& fields) override;

 private:
  Ref<Label> _unitLevelText;
};

class UnitLevelTooltip final : public PassingTooltipPresenter<UnitLevelTooltipView, UnitLevelTooltipModel> {
  using PassingTooltipPresenter::PassingTooltipPresenter;
};

class UnitSkillTooltipView final : public TooltipViewBase {
 public:
  void Setup(const UnitSkillTooltipValues& values);
  void Visit(Fields& fields) override;

 private:
  Ref<Label> _skillName;
  Ref<Label> _skillLevel;
  Ref<Label> _skillDescription;
  // Started from the rarity model in the values, apart from the three text labels.
  Ref<RarityView> _rarityView;
};

class UnitSkillTooltip final : public PassingTooltipPresenter<UnitSkillTooltipView, UnitSkillTooltipModel> {
  using PassingTooltipPresenter::PassingTooltipPresenter;
};

// One of a unit's parameters, and what the next step of mastery adds to it.
class MasteryParameterTooltipView final : public TooltipViewBase {
 public:
  void Setup(const MasteryParameterTooltipValues& values);  // a parameter without a look changes nothing
  void Visit(Fields& fields) override;

 private:
  Ref<LocalizedText> _title;
  Ref<LocalizedText> _description;
  Ref<Label> _level;
  Ref<Label> _bonus;
  Ref<Label> _nextLevelAtMastery;
  // Set from the mastery at which the next upgrade comes, the same number that _nextLevelAtMastery
  // shows, and not from the parameter's current level.
  Ref<UnitCardMasteryWidget> _masteryStars;
  // Active only while the next step still changes the value, so these are the parts that make no
  // sense at the top level.
  std::vector<Ref<GameObject>> _disableOnMaxLevel;
};

class MasteryParameterTooltipPresenter final
    : public PassingTooltipPresenter<MasteryParameterTooltipView, MasteryParameterTooltipModel> {
  using PassingTooltipPresenter::PassingTooltipPresenter;
};

// Has a fixed set of rows, each bound to one statistic, and fills them from the values by type.
class CardStatisticsViewTooltip final : public TooltipViewBase {
 public:
  void Setup(const CardStatisticsTooltipValues& values);
  void Visit(Fields& fields) override;

 private:
  // Setup unpacks the fields by position as type, icon and label, so adding or reordering a field
  // here means adapting that loop.
  struct StatisticsText {
    protomodel::match::PlayerMatchStatisticsType type{};
    Ref<Image> icon;
    Ref<Label> label;
    void Visit(Fields& fields);
  };

  // Switched on or off together, depending on whether the card was the MVP.
  std::vector<Ref<GameObject>> _mvpGOs;
  std::vector<StatisticsText> _statisticsTexts;
};

class CardStatisticsTooltip final
    : public PassingTooltipPresenter<CardStatisticsViewTooltip, CardStatisticsTooltipModel> {
  using PassingTooltipPresenter::PassingTooltipPresenter;
};

}  // namespace game
