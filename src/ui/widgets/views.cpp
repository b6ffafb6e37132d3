/*
 * Puts given values, colours and states on small views and passes clicks on to callbacks. A view
 * with several looks has one object for each and shows the one that fits the state. Views with a
 * callback subscribe to their buttons once and call whatever function is stored at the time of the
 * click. TrainingProgressBarView goes furthest: it first reduces a level to one state and then
 * sets its objects and its animator from that.
 */
#include "ui/widgets/views.h"

#include <utility>

#include "framework/utils/display_text.h"
#include "platform/core/errors.h"
#include "platform/localisation/localisation.h"
#include "ui/widgets/looks.h"

namespace game {

void NamedParameterView::Visit(Fields& fields) {
  fields("_name", _name);
  TextView::Visit(fields);
}

void NamedParameterWithIconView::Visit(Fields& fields) {
  fields("_icon", _icon);
  NamedParameterView::Visit(fields);
}

void NationRatingView::Visit(Fields& fields) {
  NamedParameterWithIconView::Visit(fields);
  fields("_myLockedBack", _myLockedBack);
  fields("_otherProfileLockedBack", _otherProfileLockedBack);
  fields("_unlockedBack", _unlockedBack);
}

void NationRatingView::ApplyState(NationState state) {
  // Checked before anything changes, so a bad value leaves the look as it was. The test relies on
  // Locked being the lowest and LockedOther the highest value of the enum.
  if (state < NationState::Locked || state > NationState::LockedOther) throw ArgumentOutOfRangeException("state");
  SetVisible(_myLockedBack, state == NationState::Locked);
  SetVisible(_otherProfileLockedBack, state == NationState::LockedOther);
  SetVisible(_unlockedBack, state == NationState::Unlocked);
}

void RaisingNamedParameterView::Visit(Fields& fields) {
  NamedParameterView::Visit(fields);
  fields("_increment", _increment);
  fields("_incrementGraphics", _incrementGraphics, R"([])");
}

void RaisingNamedParameterView::ApplyIncrement(const std::string& increment) {
  // A view may lack this label; the graphics are handled apart from it.
  if (_increment) _increment->SetText(increment);
}

void RaisingNamedParameterView::IncrementSetActive(bool isActive) {
  for (const auto& graphic : _incrementGraphics) SetVisible(graphic, isActive);
}

void ImageSelectableView::Visit(Fields& fields) {
  ImageView::Visit(fields);
  fields("_select", _select);
  fields("_selectedFrame", _selectedFrame);
  fields("_selectionState", _selectionState);
}

void ImageSelectableView::OnWake() { _select->Clicked.Subscribe(this, &ImageSelectableView::OnClick); }

void ImageSelectableView::OnClick() {
  // Calls a copy, so the callback may replace or clear _callback without destroying the function
  // that is running.
  if (const auto callback = _callback) callback(this);
}

void ImageSelectableView::ChangeSelectionState(SelectionState state) {
  // The frame is touched only on a change. The first call compares with the state from the
  // template, so the frame there has to match that state.
  if (std::exchange(_selectionState, state) != state) SetVisible(_selectedFrame, state == SelectionState::Selected);
}

void PlayerAvatarView::Visit(Fields& fields) {
  fields("_avatar", _avatar);
  fields("_frame", _frame);
  fields("_vipStatus", _vipStatus);
}

void PlayerAvatarView::SetSubscriptionStatus(bool isActive) { SetVisible(_vipStatus, isActive); }

void PlayerStatusView::Visit(Fields& fields) {
  fields("_icon", _icon);
  fields("_status", _status);
}

void PlayerStatusView::ApplyStatus(const Color& color, const std::string& status) {
  _icon->SetColor(color);
  _status->SetText(status);
}

void UIPortraitItemView::Visit(Fields& fields) {
  fields("_images", _images);
  fields("_buttons", _buttons);
  fields("_normalState", _normalState);
  fields("_normalNotSelectedState", _normalNotSelectedState);
  fields("_chosenNotSelectedState", _chosenNotSelectedState);
  fields("_chosenSelectedState", _chosenSelectedState);
  fields("_lockedNotSelectedState", _lockedNotSelectedState);
  fields("_lockedSelectedState", _lockedSelectedState);
  fields("_flagNew", _flagNew);
}

void UIPortraitItemView::Initialize(Ref<Sprite> sprite, bool isNew, Callback callback) {
  _callback = std::move(callback);
  for (const auto& image : _images) image->SetSprite(sprite);
  for (const auto& button : _buttons) {
    // A view may be initialized again for another portrait; without this, each click would be
    // reported once for every Initialize.
    button->RemoveOnClickActions();
    button->Clicked.Subscribe(this, &UIPortraitItemView::OnSelect);
  }
  SetVisible(_flagNew, isNew);
}

void UIPortraitItemView::OnSelect() {
  // Hidden before the callback runs, so that the callback has the last word on the marker.
  SetVisible(_flagNew, false);
  if (const auto callback = _callback) callback(this);
}

void UIPortraitItemView::SetState(PortraitItemState state) {
  // ShowOnly gets just the list and the state, so the order here ties objects to states and has to
  // follow PortraitItemState.
  ShowOnly({_normalState, _normalNotSelectedState, _chosenNotSelectedState, _chosenSelectedState,
            _lockedNotSelectedState, _lockedSelectedState},
           state);
}

void UIPortraitSelectButton::Visit(Fields& fields) {
  fields("_selectButton", _selectButton);
  fields("_selectedState", _selectedState);
  fields("_normalState", _normalState);
  fields("_lockedState", _lockedState);
}

void UIPortraitSelectButton::OnWake() { _selectButton->Clicked.Subscribe(this, &UIPortraitSelectButton::OnClick); }

void UIPortraitSelectButton::OnClick() {
  if (const auto onClick = _onClick) onClick();
}

void UIPortraitSelectButton::SetState(SelectionState state) {
  // The order follows SelectionState: normal, selected, locked.
  ShowOnly({_normalState, _selectedState, _lockedState}, state);
}

void WinStreakView::Visit(Fields& fields) {
  fields("_text", _text);
  fields("_term", _term);
}

void WinStreakView::SetUp(int winStreak) {
  // Only zero hides the view; the text is set all the same.
  SetVisible(this, winStreak != 0);
  // Without a term the bare number is shown.
  _text->SetText(_term.empty() ? std::to_string(winStreak) : TranslateWith(_term, winStreak));
}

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

// The first match wins, so the order is a ranking. A locked level in an offer gives
// AvailableInOffer, but a maxed one gives LevelMax even if it is in an offer. An offer goes before
// a draw, and both before training. Jokers matter only once the sublevel is maxed.
TrainingProgressBarView::State TrainingProgressBarView::StateOf(const Level& level) {
  if (level.isLocked) return level.availableInOffer ? State::AvailableInOffer : State::Locked;
  if (level.isMaxed) return State::LevelMax;
  if (level.availableInOffer) return State::AvailableInOffer;
  if (level.availableInDraw) return State::AvailableInDraw;
  if (!level.isSubLevelMaxed) return State::SubLevel;
  return level.availableForJokers ? State::LvlUpForJokers : State::LvlUp;
}

void TrainingProgressBarView::ApplyLevel(const Level& level) {
  const auto animator = GetComponent<Animator>();
  // Has to come before the parameters are set below, as rebinding puts the animator back to its
  // start.
  if (level.instantly) animator->Rebind();
  _level = level;
  const auto state = StateOf(level);
  const bool isTraining = state == State::SubLevel || state == State::LvlUp || state == State::LvlUpForJokers;
  // The animator runs only in the three states of training; in the others the objects alone make
  // the look.
  animator->SetEnabled(isTraining);
  for (const auto& element : _progressBarElementsToDisableIfUnitNotAvailable)
    SetVisible(element, isTraining || state == State::LevelMax);
  ShowOnly({_lockedState, _canUpgradeState, _maxState, _canFindInDrawState, _canFindInOffer, _canLevelUpState,
            _canLevelUpForJokersState},
           state);
  // Training at sublevel 3 gives Start false and SubLevel 3; the same with instantly set gives
  // true and 3; a locked level gives true and 0.
  animator->SetBool("Start", !isTraining || level.instantly);
  animator->SetInteger("SubLevel", isTraining ? level.subLevel : 0);
}

void TrainingProgressBarView::ResetAnimator() {
  GetComponent<Animator>()->Rebind();
  // Forgets the applied level together with the animation, so the two don't disagree.
  _level = {};
}

}  // namespace game
