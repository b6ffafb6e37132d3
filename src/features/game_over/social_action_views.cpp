/*
 * Shows a social action as a button with an unused and a used look, and lets the user switch
 * between types of action. SocialActionView remembers its type and whether the action is still
 * available, and raises Clicked only while it is. A click doesn't use up the action by itself;
 * that takes a call of SetActiveState or UpdateView. Both selectors look a type up in their own
 * lists and announce the choice through OnSwitchSocialActionType: one steps on with a single
 * button, the other has a button for each type.
 */
#include "features/game_over/social_action_views.h"

#include <algorithm>

#include "framework/scene/view_extensions.h"
#include "platform/animation/animator.h"
#include "platform/localisation/localisation.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/button.h"
#include "ui/widgets/show_when_loaded.h"

namespace game::game_over {
namespace {

// Types other than Report and AddToFriends fall back to like. The three values share one type, so
// the compiler won't notice arguments in the wrong order: like, report, add.
template <class T>
T& Choose(SocialActionType type, T& like, T& report, T& addToFriends) {
  if (type == SocialActionType::Report) return report;
  return type == SocialActionType::AddToFriends ? addToFriends : like;
}

// The size of the list when none has the type.
template <class Action>
std::size_t IndexOf(const std::vector<Action>& actions, SocialActionType type) {
  // find returns the end when nothing matches, and the distance to it is the size, which callers
  // must rule out before they use the index.
  return static_cast<std::size_t>(std::ranges::find(actions, type, &Action::type) - actions.begin());
}

}  // namespace

void SocialActionView::UpdateView(SocialActionType type, bool isAvailable) {
  _socialActionType = type;
  auto& looks = VisualConfigProvider::SocialInteractionVisualConfig();
  auto& picture = Choose(type, looks.LikeSprite, looks.ReportSprite, looks.FriendsSprite);
  // Both looks get the same picture. Forget means that nothing here waits for the loading, so the
  // state below is set before the picture may have arrived.
  for (const auto& image : {_activeImage, _inactiveImage}) ShowWhenLoaded(image, picture.LoadAsync()).Forget();
  // A newly set up view takes its look without the animation of a fresh click.
  SetActiveState(isAvailable, false);
}

// The triggers speak of the used look.
void SocialActionView::SetActiveState(bool isAvailable, bool isAnimated) {
  // isAnimated matters only for a used action, where it chooses between "Activate" and "Show"; an
  // available one gets "Hide" either way.
  _isAvailable = isAvailable;
  if (isAvailable)
    _animator->SetTrigger("Hide");
  else
    _animator->SetTrigger(isAnimated ? "Activate" : "Show");
}

void SocialActionView::OnWake() { _socialActionButton->Clicked.Subscribe(this, &SocialActionView::OnClick); }

void SocialActionView::OnClick() {
  // A used button still receives clicks, and they are dropped here.
  if (_isAvailable) Clicked.Raise(_socialActionType);
}

void SocialActionView::Visit(Fields& fields) {
  fields("_socialActionButton", _socialActionButton);
  fields("_activeImage", _activeImage);
  fields("_inactiveImage", _inactiveImage);
  fields("_animator", _animator, ".");
}

void SocialActionViewWithTooltip::UpdateView(SocialActionType type, bool isAvailable) {
  SocialActionView::UpdateView(type, isAvailable);
  // The terms go in the order that Choose expects, which differs from the order in Visit.
  SetTooltipLocale(Translate(Choose(type, _actionMadeLikeTerm, _actionMadeReportTerm, _actionMadeAddTerm)));
}

void SocialActionViewWithTooltip::SetTooltipLocale(const std::string& locale) { _tooltipText->SetText(locale); }

void SocialActionViewWithTooltip::Visit(Fields& fields) {
  SocialActionView::Visit(fields);
  fields("_actionMadeLikeTerm", _actionMadeLikeTerm);
  fields("_actionMadeAddTerm", _actionMadeAddTerm);
  fields("_actionMadeReportTerm", _actionMadeReportTerm);
  fields("_tooltipText", _tooltipText);
}

void SocialActionSelectorView::SetCurrentSocialActionType(SocialActionType type) {
  // An unknown type gives an index equal to the size and is ignored. So is the current type, which
  // keeps the event from being raised without a change.
  if (const auto index = IndexOf(_socialActions, type); index < _socialActions.size() && index != _current)
    Select(index);
}

// The index and the visible states change before the event is raised, so listeners meet the
// finished choice.
void SocialActionSelectorView::Select(std::size_t index) {
  _current = index;
  for (std::size_t i = 0; i < _socialActions.size(); ++i) {
    SetVisible(_socialActions[i].activeState, i == index);
    SetVisible(_socialActions[i].inactiveState, i != index);
  }
  OnSwitchSocialActionType.Raise(CurrentSocialActionType());
}

void SocialActionSelectorView::OnWake() { _button->Clicked.Subscribe(this, &SocialActionSelectorView::SelectNext); }

void SocialActionSelectorView::Action::Visit(Fields& fields) {
  fields("type", type);
  fields("activeState", activeState);
  fields("inactiveState", inactiveState);
}

void SocialActionSelectorView::Visit(Fields& fields) {
  fields("_socialActions", _socialActions);
  fields("_button", _button, ".");
}

// Unlike the other selector, this one raises the event even when the type is already chosen. An
// unknown type changes nothing.
void SocialActionSelectorViewDivided::SetCurrentSocialActionType(SocialActionType type) {
  const auto index = IndexOf(_socialActions, type);
  if (index == _socialActions.size()) return;
  _current = index;
  ShowCurrent();
  OnSwitchSocialActionType.Raise(type);
}

void SocialActionSelectorViewDivided::ShowCurrent() {
  // The animator counts from 1, so the first action is sent as 1.
  _animator->SetInteger("Next", static_cast<int>(_current) + 1);
  if (_tooltipText) _tooltipText->SetText(Translate(_socialActions.at(_current).locale));
}

void SocialActionSelectorViewDivided::OnWake() {
  // The type is copied into each handler. A click on the current type is dropped here, because
  // SetCurrentSocialActionType would announce it again.
  for (const auto& action : _socialActions)
    _clicks.push_back(action.button->Clicked.Subscribe([this, type = action.type] {
      if (type != CurrentSocialActionType()) SetCurrentSocialActionType(type);
    }));
  // Shows the initial choice without raising the event, as nothing has been switched yet.
  ShowCurrent();
}

void SocialActionSelectorViewDivided::Action::Visit(Fields& fields) {
  fields("type", type);
  fields("button", button);
  fields("locale", locale);
}

void SocialActionSelectorViewDivided::Visit(Fields& fields) {
  fields("_socialActions", _socialActions);
  fields("_animator", _animator, ".");
  fields("_tooltipText", _tooltipText, "");
}

}  // namespace game::game_over
