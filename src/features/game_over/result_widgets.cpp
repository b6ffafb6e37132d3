/*
 * Fills small result views from values handed in by the caller. The statistics view adds up the
 * counts of the given players, writes the sums to its labels and returns them, so that the caller
 * needn't add them again. The name block works with either of its parts absent. The tutorial slot
 * turns one state into visible objects, a slider value and an animator trigger.
 */
#include "features/game_over/result_widgets.h"

#include "battle/contracts/battle_mode_provider.h"
#include "framework/locators/battle_services.h"
#include "framework/scene/view_extensions.h"
#include "platform/animation/animator.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "platform/ui/slider.h"
#include "ui/profile/player_portrait_controller.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/animated_value_text.h"

namespace game::game_over {

// Adds to what is already there, so a total has to start from a fresh struct. Supplies become an
// int for each player, not once for the sum.
void GameOverStatisticsData::AddData(const simulation::PlayerStatistics& statistics) {
  squadsBuilt += statistics.squadsCreatedAmount;
  squadsKilled += statistics.killedSquadsAmount;
  buildingsConstructed += statistics.buildingsConstructed;
  buildingsDestroyed += statistics.buildingsDestroyed;
  suppliesCollected += statistics.supplyCollected.ToInt();
}

GameOverStatisticsData UIGameOverBattleStatistics::ConfigureAndGetData(
    int ratingDelta, const std::vector<MatchData::WrappedPlayerData>& players) {
  if (_deltaRatingPlayer) {
    // In training the change is hidden, though its colour and value are still set below.
    SetVisible(_deltaRatingPlayer, !BattleServices::Get<battle::IBattleModeProvider>()->IsTraining);
    // Zero counts as no win: it takes _looserRatingColor and no plus sign, while 12 takes
    // _winnerRatingColor and the prefix "+".
    _deltaRatingPlayer->SetColor(ratingDelta > 0 ? _winnerRatingColor : _looserRatingColor);
    _deltaRatingPlayer->SetValue(ratingDelta, ratingDelta > 0 ? "+" : "");
  }

  // Without players every label shows 0.
  GameOverStatisticsData totals;
  for (const auto& player : players) totals.AddData(player.playerStatistics);
  _unitsBuildPlayer->SetText(std::to_string(totals.squadsBuilt));
  _unitsKilledPlayer->SetText(std::to_string(totals.squadsKilled));
  _buildingsConstructedPlayer->SetText(std::to_string(totals.buildingsConstructed));
  _buildingsDestroyedPlayer->SetText(std::to_string(totals.buildingsDestroyed));
  _suppliesCollectedPlayer->SetText(std::to_string(totals.suppliesCollected));
  return totals;
}

void UIGameOverBattleStatistics::Visit(Fields& fields) {
  fields("_deltaRatingPlayer", _deltaRatingPlayer, "");
  fields("_unitsBuildPlayer", _unitsBuildPlayer);
  fields("_unitsKilledPlayer", _unitsKilledPlayer);
  fields("_buildingsConstructedPlayer", _buildingsConstructedPlayer);
  fields("_buildingsDestroyedPlayer", _buildingsDestroyedPlayer);
  fields("_suppliesCollectedPlayer", _suppliesCollectedPlayer);
  fields("_winnerRatingColor", _winnerRatingColor);
  fields("_looserRatingColor", _looserRatingColor);
}

// The two parts are checked one by one, so a layout may have just a name or just an icon.
void PlayerInfoBlock::SetUp(const std::string& playerName, protomodel::cards::Nation nation) {
  if (_name) _name->SetUp(playerName);
  if (_nationIcon) _nationIcon->SetSprite(VisualConfigProvider::NationResourcesConfig().GetResource(nation).ratingIcon);
}

void PlayerInfoBlock::Visit(Fields& fields) {
  fields("_name", _name, "");
  fields("_nationIcon", _nationIcon, "");
}

void TutorialSlotView::Init(State state) {
  // CurrentCompleted starts from the look of a battle not yet completed, because its animation
  // leads on from there.
  SetVisible(_notCompletedState, state == State::NotCompleted || state == State::CurrentCompleted);
  SetVisible(_failedState, state == State::Failed);
  SetVisible(_completedState, state == State::Completed);
  // Hidden for every state, so that nothing stays visible from an animation that ran before this
  // call.
  SetVisible(_currentCompletedState, false);
  switch (state) {
    case State::NotCompleted: return _progressSlider->SetValue(0);
    // The slider isn't set here, unlike in the other accepted states; this state only pulls the
    // trigger.
    case State::CurrentCompleted: return _animator->SetTrigger("CurrentComplete");
    case State::Completed: _progressSlider->SetValue(1); return _animator->SetTrigger("Completed");
    case State::Failed: _progressSlider->SetValue(0); return _animator->SetTrigger("Failed");
    // None ends here, as does a value outside the enum.
    default: throw ArgumentOutOfRangeException("state");
  }
}

void TutorialSlotView::Visit(Fields& fields) {
  fields("_progressSlider", _progressSlider);
  fields("_animator", _animator, ".");
  fields("_notCompletedState", _notCompletedState);
  fields("_currentCompletedState", _currentCompletedState);
  fields("_completedState", _completedState, "");
  fields("_failedState", _failedState);
}

}  // namespace game::game_over
