/*
 * Shows how far a card's training has come. StateOf reduces the flags of a Level to one state, and
 * ApplyLevel uses it to pick the visible object and set the animator. The level is kept, so
 * UpdateAnimator can apply it again.
 */
#include "ui/items/training_progress_bar_view.h"

#include "framework/scene/view_extensions.h"
#include "platform/core/errors.h"

namespace game {

void TrainingProgressBarView::Visit(Fields& fields) {
  fields("_lockedState", _lockedState);
  fields("_maxState", _maxState);
  fields("_canFindInDrawState", _canFindInDrawState);
  fields("_canFindInOffer", _canFindInOffer);
  fields("_canUpgradeState", _canUpgradeState);
  fields("_canLevelUpState", _canLevelUpState);
  fields("_canLevelUpForJokersState", _canLevelUpForJokersState);
  fields("_progressBarElementsToDisableIfUnitNotAvailable", _progressBarElementsToDisableIfUnitNotAvailable);
}

TrainingProgressBarView::State TrainingProgressBarView::StateOf(const Level& level) {
  // The order of the tests decides. A locked card can only be on offer or locked, so its
  // availability in a draw is ignored; for an unlocked one, maxed beats offer, and offer beats
  // draw.
  if (level.isLocked) return level.availableInOffer ? State::AvailableInOffer : State::Locked;
  if (level.isMaxed) return State::LevelMax;
  if (level.availableInOffer) return State::AvailableInOffer;
  if (level.availableInDraw) return State::AvailableInDraw;
  if (!level.isSubLevelMaxed) return State::SubLevel;
  return level.availableForJokers ? State::LvlUpForJokers : State::LvlUp;
}

void TrainingProgressBarView::ApplyLevel(const Level& level) {
  const auto animator = GetComponent<Animator>();
  if (level.instantly) animator->Rebind();
  _level = level;
  const auto state = StateOf(level);
  const bool isTraining = state == State::SubLevel || state == State::LvlUp || state == State::LvlUpForJokers;
  animator->SetEnabled(isTraining);
  for (const auto& element : _progressBarElementsToDisableIfUnitNotAvailable)
    SetVisible(element, isTraining || state == State::LevelMax);
  // The list must follow the order of State, whose value picks the entry: SubLevel is 1 and finds
  // _canUpgradeState.
  ShowOnly({_lockedState, _canUpgradeState, _maxState, _canFindInDrawState, _canFindInOffer, _canLevelUpState,
            _canLevelUpForJokersState},
           state);
  animator->SetBool("Start", !isTraining || level.instantly);
  animator->SetInteger("SubLevel", isTraining ? level.subLevel : 0);
}

void TrainingProgressBarView::ResetAnimator() {
  GetComponent<Animator>()->Rebind();
  // An empty level counts as SubLevel with subLevel 0, which is what UpdateAnimator would apply
  // next.
  _level = {};
}

void UITrainingProgressBar::SetValue(int value) {
  ShowOnly({nullValue, oneValue, twoValue, threeValue}, value);
  // The check follows ShowOnly, so for 4 or -1 that call has already been made when the error is
  // raised.
  if (value < 0 || value > 3) throw ArgumentOutOfRangeException("value");
}

void UITrainingProgressBar::Visit(Fields& fields) {
  fields("nullValue", nullValue);
  fields("oneValue", oneValue);
  fields("twoValue", twoValue);
  fields("threeValue", threeValue);
}

}  // namespace game
