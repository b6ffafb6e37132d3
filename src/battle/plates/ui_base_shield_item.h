// A plate (the code also says "shield") is a small widget that follows one view across the screen.
#pragma once

#include <memory>
#include <vector>

#include "battle/contracts/battle_hud.h"
#include "battle/contracts/plate.h"
#include "battle/views/battle_entity_view.h"
#include "framework/pools/local_pool.h"
#include "platform/ui/rect_transform.h"

namespace game {
class Camera;
class UIButton;
enum class PointerButton : std::uint8_t;
}  // namespace game

namespace game::input {
class InputController;
}

namespace game::signals {
class TargetingHighlighter;
}

namespace game::plates {

using lockstep::EntityRef;
using lockstep::Frame;
using lockstep::Session;

class UIDebugBar;

// The base of all plates, whatever they follow. Its pool calls CleanUp when it takes the plate back.
class ShieldItem : public UIBehaviour, public Implements<IBaseLocalPoolCallbacks, battle::IPlate> {
 public:
  virtual void CleanUp();

  // While the player aims or drags a signal, the pointer has to reach the map through the plate.
  void UpdateBlocking();
  void UpdatePosition(const Vector3& position, const Vector3& up);  // and the blocking
  // Moves it by so many pixels from where its view's position puts it.
  void SetShift(Vector2 shift) { _shift = shift; }
  Vector2 Shift() const { return _shift; }
  // Shows it if a corner is on the screen, and says whether one is. Its shift doesn't count: what others have pushed
  // off the screen would never come back.
  bool TrySetVisible();
  void SetVisible(bool value);
  bool IsVisible() const { return _isVisible; }

  Vector2 ScreenPosition() const;
  Rect Place() const;  // with the details, which may reach further to the right
  // Whether it stands where it can't make way for the plates of squads.
  virtual bool IsFixed() const { return _isVisible; }
  Ref<battle::ITargetingHighlighter> TargetingHighlighter() const;
  bool Answers(PointerButton button) const override;

  void Visit(Fields& fields) override;

 protected:
  virtual void OnSingleTap() {}

  void Bind(const Transform& view);
  void PlaceAbove(const Transform& view) { UpdatePosition(view.Position(), view.Up()); }
  static std::shared_ptr<input::InputController> Input();  // null outside a battle
  static bool IsRepairerSelected();

 private:
  void OnSpawn() final {}
  void OnRelease() final { CleanUp(); }

  void Wire();
  void OnClick();
  void OnRightClick();
  void OnSingleTapInternal();

  float _yOffset = 5.3f;
  std::vector<Ref<UIButton>> _buttons;
  bool _rightClickButtons = false;  // with a mouse they answer the right button in place of the left
  Ref<CanvasGroup> _canvasGroup;
  std::vector<Ref<GameObject>> _containers;
  Ref<UIDebugBar> _debugBar;
  Ref<signals::TargetingHighlighter> _targetingHighlighter;

  Ref<Camera> _cameraRef;
  Ref<RectTransform> _rectTransform;
  std::vector<Ref<RectTransform>> _details;  // of each face
  bool _isVisible = false;
  Vector2 _shift;
};

// Those that override Init and CleanUp call these too.
template <class TView>
class UIBaseShieldItem : public ShieldItem {
 public:
  using ViewType = TView;

  Ref<TView> View;  // null while the plate is idle

  virtual void Init(Session& /*game*/, const Frame& /*frame*/, Ref<TView> view) {
    View = view;
    Bind(*view->GetTransform());
  }
  void CleanUp() override {
    View = nullptr;
    ShieldItem::CleanUp();
  }

 protected:
  void PlaceAboveView() { PlaceAbove(*View->GetTransform()); }
};

}  // namespace game::plates
