// The controls that aim a general's skill at the ground and send it: a circle that follows the mouse or the middle of
// the screen, and an arrow that is drawn like a sling.
#pragma once

#include <functional>
#include <optional>

#include "battle/contracts/skill_aim.h"
#include "platform/scene/component.h"
#include "platform/ui/pointer.h"

namespace game {
class Mesh;
class MeshRenderer;
class UIButton;
}  // namespace game

namespace game::simulation {
struct SkillData;
}

namespace game::views {
class SkillAim;
}

namespace game::hud {

class JoystickView;
class SkillButtonBase;

// A rectangle on the ground that begins at `start` and reaches `length` ahead.
struct AimedRectangle {
  Vector2 start;
  Vector2 direction;  // of any length
  float width = 0;
  float length = 0;

  bool OutlineTouches(Vector2 center, float radius) const;
};

class RectSkillAim final : public Component, public battle::ISkillAim {
 public:
  void SetColor(const Color& color) override;
  void SetPosition(const Vector3& position) override { GetTransform()->SetPosition(position); }
  void SetRotation(const Quaternion& rotation) override { GetTransform()->SetRotation(rotation); }
  void SetLocalScale(const Vector3& scale) override;
  bool TrySetActive(bool value) override;
  bool TrySetArrowActive(bool value);
  void SetMesh(std::shared_ptr<Mesh> mesh);

  void Visit(Fields& fields) override;

 private:
  Ref<MeshRenderer> _arrow;
};

// A control is active exactly while it aims.
class SkillGestureUIElementBase : public Component {
 public:
  void Init(const simulation::SkillData& skillData, Ref<SkillButtonBase> button, std::function<void()> callback);

  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnDisable() override;

  std::optional<Vector3> TryGetHitPoint() const;
  const Color& ColorFor(bool isBlocked) const { return isBlocked ? _invalidColor : _validColor; }
  void SendSkill(const Vector3& position, Vector2 direction);
  virtual void OnMouseConfirm() {}  // a click of the left button

  const simulation::SkillData* _skillData = nullptr;
  Ref<SkillButtonBase> _button;

 private:
  Color _validColor{0, 1, 1, 1};
  Color _invalidColor{1, 0, 0, 1};
  std::function<void()> _callback;
  Subscription _action;
};

class ConfirmPositionButton final : public SkillGestureUIElementBase {
 public:
  void Visit(Fields& fields) override;

 private:
  void OnWake() override;
  void OnEnable() override;
  void OnLateFrame() override;
  void OnDisable() override;
  void OnDestroy() override;

  void Follow();
  void OnMouseConfirm() override;
  void OnClick();

  Ref<views::SkillAim> _aimTemplate;
  Ref<UIButton> _available;  // these two are for phones
  Ref<GameObject> _unavailable;

  Ref<views::SkillAim> _aim;
  std::optional<Vector3> _hitPoint;
  float _diameter = 1;
};

// With a joystick the arrow starts under that, and is seen while it is drawn. Without one the control fills the screen
// and takes the mouse's drag, and the arrow lies under the mouse before it, too.
class RectangleSelection final : public SkillGestureUIElementBase,
                                 public Implements<IBeginDragHandler, IDragHandler, IEndDragHandler> {
 public:
  void OnBeginDrag(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  void OnEndDrag(PointerEvent& event) override;
  void Visit(Fields& fields) override;

 private:
  void OnWake() override;
  void OnEnable() override;
  void OnLateFrame() override;
  void OnDisable() override;
  void OnDestroy() override;

  void OnJoystickDown();
  void OnJoystickMoved(Vector2 direction);
  void OnJoystickUp();
  Vector2 JoystickPosition() const;

  void ShapeArrow();
  void PlaceAt(Vector2 screenPoint);
  void SetDragging(bool isDragging);
  void Turn(const Vector3& direction);
  bool IsBlocked() const;
  void Release();

  Ref<JoystickView> _joystick;
  Ref<RectSkillAim> _aimTemplate;
  Ref<Transform> _hintTransform;  // follows the mouse
  float _hintOffsetY = 50;
  float _tipLength = 4;

  Ref<RectSkillAim> _aim;
  Vector3 _zoneStartPoint;
  Vector2 _direction;
  bool _isDragging = false;
};

// Shows the control that suits the shape of the skill's zone.
class SkillInputUIElement final : public Component {
 public:
  void Init(const simulation::SkillData& skillData, Ref<SkillButtonBase> button, std::function<void()> callback);
  void Hide();

  void Visit(Fields& fields) override;

 private:
  Ref<RectangleSelection> _rectangleSelection;
  Ref<ConfirmPositionButton> _confirmPositionButton;
};

}  // namespace game::hud
