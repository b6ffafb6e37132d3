// The buttons beside the troops list, which act on the selected squads.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "battle/widgets/flipper.h"
#include "framework/ui/ui_element_id.h"
#include "platform/scene/component.h"
#include "ui/screens/screen_events.h"

namespace game {
class Animator;
class Label;
class UIButton;
class UIHotkeyHint;
class UIObject;
}  // namespace game

namespace game::battle {
struct SquadSelectionChangedEvent;
}

namespace game::hud {

struct DisbandConfirmationShown final : UISignal {};
struct DisbandConfirmationHidden final : UISignal {};

// Has one look while its action is available, and may have another one for the rest of the time.
class UITroopsFeature : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  virtual void Feature() = 0;
  virtual bool IsAvailable() const;

  void SendUIElementNeed(UIElementId id = UIElementId::None) const;  // by default with the button's own id

  void OnWake() override;
  void OnFrame() override;

  Ref<UIHotkeyHint> _hotkeyHint;

 private:
  void OnSelectionChanged(const battle::SquadSelectionChangedEvent& /*event*/) { OnFrame(); }

  Ref<UIObject> _uiObject;
  Ref<GameObject> _available;
  Ref<GameObject> _unavailable;
  Ref<UIButton> _button;
};

// A click selects the squads on the screen, a double click all.
class UITroopsFeatureSelect final : public UITroopsFeature {
 public:
  void Visit(Fields& fields) override;

 private:
  void Feature() override;
  void OnFrame() override;
  void Report(UIElementId id, int& counter) const;

  float _doubleClickTimeLimit = 0.3f;
  std::optional<double> _clickTime;  // of a click that a second one may follow
};

class UITroopsFeatureDeselect final : public UITroopsFeature {
  void Feature() override;
  bool IsAvailable() const override;
};

class UITroopsFeatureStop final : public UITroopsFeature {
  void Feature() override;
  bool IsAvailable() const override { return false; }
};

// Blinks for squads that are nearly lost. While all of them retreat, a second button stops them.
class UITroopsFeatureRetreat final : public UITroopsFeature {
 public:
  void Visit(Fields& fields) override;

 private:
  void Feature() override;
  bool IsAvailable() const override;
  void OnWake() override;
  void OnFrame() override;
  void Stop();

  Ref<GameObject> _availableSecondary;
  Ref<UIButton> _buttonSecondary;
  Ref<GameObject> _blinker;
  float _blinkBound = 0.3f;  // of full health
  bool _blinkOnlyOnSingleSquad = false;
};

// A question with two answers, for any control that needs a confirmation. Its template starts inactive.
class UIDisbandConfirmPanel final : public Component {
 public:
  void Show(std::function<void()> onConfirm, std::function<void()> onCancel);
  void Hide();
  void OnConfirm() { Answer(_onConfirm); }
  void OnCancel() { Answer(_onCancel); }

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void Answer(std::function<void()> callback);

  Ref<Animator> _animator;
  Ref<UIButton> _confirmButton;
  Ref<UIButton> _cancelButton;
  std::function<void()> _onConfirm;
  std::function<void()> _onCancel;
  bool _isSet = false;
};

class DisbandConfirmationTip final : public Component {
 public:
  bool Shown() const { return _panel->GetGameObject()->IsActive(); }
  void Show();
  void Hide();
  void Confirm();

  void Visit(Fields& fields) override;

 private:
  Ref<UIDisbandConfirmPanel> _panel;
  Ref<Label> _question;
  Subscription _action;
};

// Asks first. Its key confirms when it is pressed again.
class UITroopsFeatureDisband final : public UITroopsFeature {
 public:
  void Visit(Fields& fields) override;

 private:
  void Feature() override;
  bool IsAvailable() const override;
  void OnWake() override;
  void OnKey();

  Ref<DisbandConfirmationTip> _disbandConfirmationTip;
};

// Ends additive selection. It can be used while anything is selected.
class UIDeselectWidget final : public Component {
 public:
  void OnClick();

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnFrame() override;

 private:
  Ref<UIButton> _button;
  Ref<UIButton> _disableButton;
};

// Mirrors the whole row of buttons.
class UITroopsControlsWidget final : public Component, public Implements<widgets::IFlippable> {
 public:
  void Flip(bool flipX, bool flipY) override { _flipper->Flip(flipX, flipY); }

  void Visit(Fields& fields) override;

 private:
  Ref<widgets::UIFlipper> _flipper;
};

}  // namespace game::hud
