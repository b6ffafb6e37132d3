// Controls that are held, tapped or pressed by code.
#pragma once

#include <cstdint>

#include "platform/core/event.h"
#include "platform/ui/image.h"
#include "platform/ui/selectable.h"
#include "ui/widgets/element_state.h"

namespace game {

class ButtonSound;

// Has its effect when it has been held long enough.
class UIHoldButton final : public Component,
                           public Implements<IPointerDownHandler, IPointerUpHandler, IPointerExitHandler> {
 public:
  Event<> OnHoldTimeOver;

  void StartClick();  // as if it were pressed
  void ResetClickProgress();
  void SetProgress(float amount) { _progressBar->SetFillAmount(amount); }

  void OnPointerDown(PointerEvent& event) override;
  void OnPointerUp(PointerEvent& /*event*/) override { ResetClickProgress(); }
  void OnPointerExit(PointerEvent& /*event*/) override { ResetClickProgress(); }
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { ResetClickProgress(); }
  void OnLateFrame() override;
  void OnDisable() override { ResetClickProgress(); }  // the release never comes

 private:
  Ref<Selectable> _button;
  Ref<Image> _progressBar;
  float _clickSeconds = 3;
  bool _clickStarted = false;
  float _clickTime = 0;
};

// Tells taps from holds. Works only in a battle, where the InputsBlocker may forbid either.
class TapHoldTrigger final : public Component {
 public:
  using Needs = Components<EventTrigger>;

  Event<> OnTap;
  Event<float> OnHolding;  // how much of the time until it counts as a hold is over
  Event<> OnHold;
  Event<> OnLeave;  // a hold has ended
  Event<> OnDisabled;

  void SetInteractable(bool isInteractable) { _interactable = isInteractable; }
  static bool IsHoldAllowed();
  static bool IsTapAllowed();

  void Visit(Fields& fields) override { fields("_holdTimeMin", _holdTimeMin); }

 protected:
  void OnWake() override;
  void OnFrame() override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  enum class HoldState : std::uint8_t { NotPressed, PressedShort, PressedLong };

  void OnPointerDown(PointerEvent& event);
  void OnPointerUp(PointerEvent& /*event*/) { Release(true); }
  void OnPointerExit(PointerEvent& /*event*/) { Release(false); }
  void Release(bool isTap);

  float _holdTimeMin = 1;  // seconds
  float _holdTimer = 0;
  HoldState _isHeld = HoldState::NotPressed;
  bool _interactable = true;
};

// Shows a button's looks without a pointer and without a click.
class ButtonVisualTrigger final : public Component {
 public:
  void TriggerDown();
  void TriggerUp();    // with the sound of a click
  void ResetVisual();  // without

  void Visit(Fields& fields) override;

 private:
  Ref<Button> _button;
  Ref<ButtonSound> _buttonSound;  // may be left out
};

// Always hides its object.
class AttackAreaButton final : public Component {
 protected:
  void OnWake() override;
};

enum class UIButtonState : std::uint8_t { None, Locked, NotAvailable, Available, MaxLevel };
class UIButtonStateApplier final : public ElementStateApplier<UIButtonState> {};

}  // namespace game
