/*
 * Turns pointer input into holds and taps, and lets code show a button as pressed. UIHoldButton
 * adds up frame time after a press and raises its event once enough has passed; a release, an exit
 * or disabling starts it over. TapHoldTrigger is a small state machine: pointer events begin and
 * end a press, while OnFrame counts down and turns a short press into a long one.
 */
#include "ui/widgets/hold_button.h"

#include <cmath>
#include <utility>

#include "framework/locators/battle_services.h"
#include "platform/scene/game_object.h"
#include "platform/tasks/frame_loop.h"
#include "ui/widgets/button_sound.h"
#include "ui/widgets/inputs_blocker.h"

namespace game {
namespace {

constexpr float kNotBegun = HUGE_VALF;  // The time of the frame that comes next has passed before the press.

// When no blocker can be had the answer is no, so neither taps nor holds are raised.
bool IsAllowed(const MultiPredicate InputsBlocker::* predicate) {
  std::shared_ptr<InputsBlocker> blocker;
  return BattleServices::TryGet(blocker) && ((*blocker).*predicate).Invoke();
}

}  // namespace

void UIHoldButton::Visit(Fields& fields) {
  fields("_button", _button, ".:Button");
  fields("_progressBar", _progressBar);
  fields("_clickSeconds", _clickSeconds);
}

void UIHoldButton::OnPointerDown(PointerEvent& event) {
  if (event.Button == PointerButton::Primary) StartClick();
}

void UIHoldButton::StartClick() {
  _clickStarted = true;
  _button->OnSelect();
}

void UIHoldButton::ResetClickProgress() {
  SetProgress(0);
  _clickStarted = false;
  _clickTime = 0;
  _button->OnDeselect();
}

void UIHoldButton::OnLateFrame() {
  if (!_clickStarted) return;
  _clickTime += GameTime::Delta();
  if (_clickTime >= _clickSeconds) {
    OnHoldTimeOver.Raise();
    // The press is over even if the pointer is still down; the next hold needs another StartClick.
    // This also zeroes _clickTime, so the bar below is set to 0.
    ResetClickProgress();
  }
  if (_clickSeconds > 0) SetProgress(_clickTime / _clickSeconds);
}

bool TapHoldTrigger::IsHoldAllowed() { return IsAllowed(&InputsBlocker::allowHoldPredicate); }
bool TapHoldTrigger::IsTapAllowed() { return IsAllowed(&InputsBlocker::allowTapPredicate); }

void TapHoldTrigger::OnWake() {
  const auto trigger = GetComponent<EventTrigger>();
  trigger->Downs.Subscribe(this, &TapHoldTrigger::OnPointerDown);
  trigger->Ups.Subscribe(this, &TapHoldTrigger::OnPointerUp);
  trigger->Exits.Subscribe(this, &TapHoldTrigger::OnPointerExit);
}

void TapHoldTrigger::OnDestroy() {
  OnTap.Clear();
  OnHold.Clear();
  GetComponent<EventTrigger>()->Clear();
}

// The release of a press never comes, and the press would go on when the component is back.
void TapHoldTrigger::OnDisable() {
  _isHeld = HoldState::NotPressed;
  _holdTimer = 0;
  OnDisabled.Raise();
}

void TapHoldTrigger::OnFrame() {
  GetComponent<EventTrigger>()->SetEnabled(_interactable);
  if (_isHeld == HoldState::NotPressed) return;
  // With a hold time of 1 and frames of 0.25 s, the first frame sets the timer to 1, the next four
  // raise OnHolding with 0.25, 0.5, 0.75 and 1, and the sixth raises 1 again and then OnHold.
  if (_holdTimer == kNotBegun) {
    _holdTimer = _holdTimeMin;
  } else if (_holdTimer > 0) {
    _holdTimer -= GameTime::Delta();
    if (_interactable && IsHoldAllowed()) OnHolding.Raise(1 - _holdTimer / _holdTimeMin);
  } else if (std::exchange(_isHeld, HoldState::PressedLong) == HoldState::PressedShort) {
    if (!_interactable || !IsHoldAllowed()) return;
    OnHolding.Raise(1);
    OnHold.Raise();
  }
}

void TapHoldTrigger::OnPointerDown(PointerEvent& /*event*/) {
  if (!_interactable) return;
  _holdTimer = kNotBegun;
  _isHeld = HoldState::PressedShort;
}

void TapHoldTrigger::Release(bool isTap) {
  // State and timer are reset before the events go out, so a release that follows an exit finds
  // NotPressed and raises nothing.
  const auto held = std::exchange(_isHeld, HoldState::NotPressed);
  const auto timeLeft = std::exchange(_holdTimer, 0.0f);
  if (!_interactable) return;
  if (held == HoldState::PressedLong) OnLeave.Raise();
  // A release before the first frame still counts as a tap, since kNotBegun is above 0.
  if (held == HoldState::PressedShort && isTap && timeLeft > 0 && IsTapAllowed()) OnTap.Raise();
}

void ButtonVisualTrigger::Visit(Fields& fields) {
  fields("_button", _button, ".");
  fields("_buttonSound", _buttonSound, "");
}

void ButtonVisualTrigger::TriggerDown() {
  PointerEvent event;
  _button->OnPointerDown(event);
}

void ButtonVisualTrigger::TriggerUp() {
  if (_buttonSound) _buttonSound->ClickSound();
  ResetVisual();
}

void ButtonVisualTrigger::ResetVisual() {
  PointerEvent event;
  _button->OnPointerUp(event);
}

void AttackAreaButton::OnWake() { GetGameObject()->SetActive(false); }

}  // namespace game
