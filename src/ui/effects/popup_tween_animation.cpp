/*
 * Animates interface elements between a hidden and a shown state with tweens. The popup has one
 * pose for each state; Play moves to one of them, at once or over time, and raises the matching
 * event on arrival. The fade-in animator works through a list of entries instead: Setup puts them
 * at their starting values, and Animate, called with the same `reverse`, starts their tweens. Both
 * keep their running tweens so that they can be killed.
 */
#include "ui/effects/popup_tween_animation.h"

#include <utility>

#include "framework/scene/scene_extensions.h"
#include "framework/scene/view_extensions.h"
#include "framework/ui/tween_extensions.h"
#include "platform/tasks/frame_loop.h"

namespace game {

void PopupTweenAnimation::Visit(Fields& fields) {
  fields("_hideOnAwake", _hideOnAwake);
  fields("_background", _background);
  fields("_canvasGroup", _canvasGroup);
  fields("_target", _target);
  fields("_backTargetAlpha", _backTargetAlpha);
  fields("_startScale", _startScale);
  fields("_targetScale", _targetScale, "1");
  fields("_showTime", _showTime);
  fields("_hideTime", _hideTime);
}

void PopupTweenAnimation::OnWake() {
  // Starts from the hidden pose even if the object stays visible, so the first Show has something
  // to animate from.
  Take(PoseOf(false));
  if (_hideOnAwake) SetVisible(this, false);
}

PopupTweenAnimation::Pose PopupTweenAnimation::PoseOf(bool isShown) const {
  return isShown ? Pose{1, _backTargetAlpha, _targetScale} : Pose{0, 0, _startScale};
}

void PopupTweenAnimation::Take(const Pose& pose) const {
  _canvasGroup->SetAlpha(pose.panelAlpha);
  _background->SetAlpha(pose.backgroundAlpha);
  SetScale(_target, pose.scale);
}

Task<> PopupTweenAnimation::Play(bool isShown, bool immediately) {
  // A show and a hide write the same three values, so the earlier one is stopped before the new
  // turn begins.
  _running.Kill();
  const auto turn = _turn.Begin();
  const auto pose = PoseOf(isShown);
  if (immediately) {
    Take(pose);
  } else {
    const auto seconds = isShown ? _showTime : _hideTime;
    // The three tweens run side by side. OutBack carries the scale slightly past its target before
    // it settles; hiding uses OutQuad, which doesn't overshoot.
    _running = Sequence()
                   .Append(FadeTo(_canvasGroup, pose.panelAlpha, seconds))
                   .Join(FadeTo(_background, pose.backgroundAlpha, seconds))
                   .Join(ScaleTo(_target, pose.scale, seconds).SetEase(isShown ? Ease::OutBack : Ease::OutQuad));
    co_await AsTask(_running, DestroyToken());
    co_await NextFrame(DestroyToken());
    // Another Play may have begun during the waits. An overtaken call must stop here, or it would
    // raise its event although the panel is on its way to the other state.
    turn.ThrowIfCancelled();
  }
  (isShown ? onShown : onHidden).Raise();
}

void UIElementsFadeInAnimator::Setting::Visit(Fields& fields) {
  fields("_ease", ease);
  fields("_delay", delay);
  fields("_duration", duration, "0.3");
  fields("_animateAlpha", animateAlpha, "true");
  fields("_alphaMode", alphaMode);
  fields("_canvasGroup", canvasGroup);
  fields("_graphic", graphic, "_canvasGroup");
  fields("_animatePosition", animatePosition);
  fields("_transform", transform, "_canvasGroup");
  fields("_anchoredPosHidden", anchoredPosHidden);
  fields("_anchoredPosShown", anchoredPosShown);
  fields("_finished", finished, "0");
}

void UIElementsFadeInAnimator::Visit(Fields& fields) {
  fields("_entries", _entries);
  fields("_defaultDelay", _defaultDelay);
}

void UIElementsFadeInAnimator::Setup(bool reverse) {
  for (const auto& entry : _entries) {
    const float alpha = reverse ? 1 : 0;
    if (entry.animateAlpha && entry.alphaMode == AlphaModes::CanvasGroup) entry.canvasGroup->SetAlpha(alpha);
    if (entry.animateAlpha && entry.alphaMode == AlphaModes::Graphic) entry.graphic->SetAlpha(alpha);
    if (entry.animatePosition)
      entry.transform->SetAnchoredPosition(reverse ? entry.anchoredPosShown : entry.anchoredPosHidden);
  }
}

void UIElementsFadeInAnimator::Animate(bool reverse, bool useDefaultDelay) {
  // Drops tweens that are over, so the list doesn't grow with each call.
  std::erase_if(_tweens, [](const Tween& tween) { return !tween.IsActive(); });
  for (const auto& entry : _entries) {
    const float alpha = reverse ? 0 : 1;
    if (entry.animateAlpha) {
      auto fade = entry.alphaMode == AlphaModes::CanvasGroup ? FadeTo(entry.canvasGroup, alpha, entry.duration)
                                                             : FadeTo(entry.graphic, alpha, entry.duration);
      // The handler holds its own copy of the methods, so it doesn't refer to an entry that
      // Entries() lets others change. It hangs on the fade alone: an entry that only moves never
      // calls them.
      fade.OnComplete([finished = entry.finished] {
        for (const auto& method : finished) method.Call();
      });
      Start(fade, entry, useDefaultDelay);
    }
    if (entry.animatePosition) {
      const auto position = reverse ? entry.anchoredPosHidden : entry.anchoredPosShown;
      Start(MoveTo(entry.transform, position, entry.duration), entry, useDefaultDelay);
    }
  }
}

void UIElementsFadeInAnimator::Start(Tween tween, const Setting& setting, bool useDefaultDelay) {
  // The default replaces the entry's delay and isn't added to it: an entry with 0.5 starts after 2
  // seconds if _defaultDelay is 2.
  _tweens.push_back(tween.SetEase(setting.ease).SetDelay(useDefaultDelay ? _defaultDelay : setting.delay));
}

void UIElementsFadeInAnimator::OnDisable() {
  // The exchange empties the member first, so the loop runs over a list that nothing else can
  // reach.
  for (auto& tween : std::exchange(_tweens, {})) tween.Kill();
}

}  // namespace game
