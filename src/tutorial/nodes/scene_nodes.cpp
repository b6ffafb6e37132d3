/*
 * Steers the map during a tutorial: where the player may send units, where the camera looks, and
 * what is drawn on the ground. The nodes act once when the flow reaches them, and leave what has
 * to last to the camera or to components. Limits on input go through one controller that the
 * graphs share, made when it is first needed. Limits for input and camera are both boxes copied
 * from an object in the scene. A path can be drawn only while the tutorial's scene elements are
 * there.
 */
#include "tutorial/nodes/scene_nodes.h"

#include <algorithm>
#include <cmath>

#include "battle/camera/home_camera_controller.h"
#include "battle/contracts/battle_objects_container.h"
#include "battle/input/input_controller.h"
#include "battle/input/standalone_input_controller.h"
#include "battle/views/unit_view.h"
#include "battle/views/view_helpers.h"
#include "framework/locators/find_service.h"
#include "framework/logging/log_manager.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/template.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/collider.h"
#include "platform/world/line_renderer.h"
#include "tutorial/nodes/node_bases.h"

namespace game::tutorial {
namespace {

using camera::HomeCameraController;

// Null until Instance() is first called. The node's OnEnd reads it directly, so that ending a
// graph doesn't create a controller just to unlock it.
Ref<TutorialMapInputController> s_mapInput;

// A box that stands where the object does, and is turned and sized like it.
Ref<BoxCollider> CreateCollisionObject(const std::string& name, int layer, const GameObject& object) {
  const auto bounds = GameObject::Create(name);
  bounds->Layer = layer;
  const auto& like = *object.GetTransform();
  const auto place = like.Position();
  // The object's height is dropped and the box lies at y 0; IsInside doesn't look at y either.
  bounds->GetTransform()->SetPosition({place.x, 0, place.z});
  bounds->GetTransform()->SetRotation(like.Rotation());
  bounds->GetTransform()->SetLocalScale(like.LocalScale());
  return bounds->AddComponent<BoxCollider>();
}

// The point is taken into the box's own space, so turning and scaling are already accounted for,
// and is compared with half the size. For a box of size 1 at the origin, scaled by 10 and not
// turned, x 4 becomes 0.4 and is inside, x 6 becomes 0.6 and is not. The small margin keeps
// rounding from shutting out a point on the edge.
bool IsInside(const BoxCollider& box, const Vector3& point) {
  const auto local = box.GetTransform()->InverseTransformPoint(point);
  const auto isWithin = [](float value, float size) { return std::abs(value) <= size / 2 + 1e-5f; };
  return isWithin(local.x, box.Size.x) && isWithin(local.z, box.Size.z);
}

// Finds the battle's camera; without one the node says so.
template <class T>
Ref<HomeCameraController> RequireCamera() {
  const auto camera = HomeCameraController::Instance();
  // T serves just to name the node in the log.
  if (!camera) LoggerOf<T>().Error("HomeCameraController.Instance is null");
  return camera;
}

class EnableInputByBoundsOnlyNode final : public FlowNode {
 public:
  void Visit(Fields& fields) override { fields("ObjectForBounds", _object); }
  void OnEnd() override {
    if (s_mapInput) s_mapInput->UnlockInput();
  }

 protected:
  void Run() override {
    if (const auto object = _object.Get())
      TutorialMapInputController::Instance()->LockInputByBounds(
          CreateCollisionObject("AdditionalClickBounds", Layers::kIgnoreRaycast, *object));
  }

 private:
  Input<Ref<GameObject>> _object;
};

void DisableInputByBounds() { TutorialMapInputController::Instance()->UnlockInput(); }

class CameraPositionNode final : public FlowNode {
 public:
  void Visit(Fields& fields) override {
    fields("InputPosition", _input);
    fields("Target", _target);
    fields("Position", _position);
    fields("Immediate", _immediate);
  }

 protected:
  void Run() override {
    auto position = _input.Get();
    if (const auto target = _target.Get()) position = target->GetTransform()->Position();
    // The target comes first, then the input, and the node's own field last. A zero vector counts
    // as "not given": with no target, the input (0, 0, 0) and the field (5, 0, 3), the camera
    // looks at (5, 0, 3).
    if (position == Vector3()) position = _position;
    HomeCameraController::Instance()->LookAt(position, _immediate, true);
  }

 private:
  Input<Vector3> _input;
  Input<Ref<GameObject>> _target;
  Vector3 _position;
  bool _immediate = false;
};

class LockCameraNode final : public FlowNode {
 public:
  void Visit(Fields& fields) override { fields("ObjectForBounds", _object); }
  void OnEnd() override {
    const auto camera = HomeCameraController::Instance();
    // The bounds are removed only if this node has set them. The exchange stands first so that the
    // flag is cleared even when the camera is gone, and a second OnEnd does nothing.
    if (std::exchange(_isLocked, false) && camera) camera->RemoveAdditionalCameraBounds();
  }

 protected:
  void Run() override {
    const auto camera = RequireCamera<LockCameraNode>();
    const auto object = _object.Get();
    if (!camera || !object) return;
    const auto bounds = CreateCollisionObject("AdditionalCameraBounds", Layers::kAdditionalCameraBounds, *object);
    camera->SetAdditionalCameraBounds(bounds->GetGameObject());
    _isLocked = true;
  }

 private:
  Input<Ref<GameObject>> _object;
  bool _isLocked = false;
};

class UnlockCameraNode final : public FlowNode {
 protected:
  void Run() override {
    if (const auto camera = RequireCamera<UnlockCameraNode>()) camera->RemoveAdditionalCameraBounds();
  }
};

class ZoomCameraNode final : public FlowNode {
 public:
  void Visit(Fields& fields) override {
    fields("Zoom", _zoom);
    fields("ZoomPc", _zoomPc);
    fields("Sec", _seconds);
  }

 protected:
  void Run() override {
    const auto zoom = input::StandaloneInputController::IsEnabled() ? _zoomPc.Get() : _zoom.Get();
    // Forget lets the zoom run by itself: the flow goes on at once, not when the camera has
    // arrived.
    if (const auto camera = RequireCamera<ZoomCameraNode>())
      camera->SetCameraZoomNormalizedSmoothly(zoom, _seconds.Get()).Forget();
  }

 private:
  Input<float> _zoom;
  Input<float> _zoomPc{0.7f};
  Input<float> _seconds;
};

// Until the player has zoomed by himself. If he doesn't, the flow goes on after a while.
class WaitForZoom final : public WaitingNode {
 public:
  void Visit(Fields& fields) override { fields("Sec", _seconds); }

 protected:
  Task<> Run(CancellationToken token) override {
    constexpr float kNoticeable = 0.05f;
    const auto camera = RequireCamera<WaitForZoom>();
    if (!camera) co_return;
    const auto end = GameTime::Now() + _seconds;
    // Each check compares with this first value, not with the last frame, so slow zooming adds up.
    // From 0.50, a move to 0.53 isn't enough, but one to 0.56 ends the wait.
    const auto zoom = camera->NormalizedZoom();
    // Without a camera the battle is being left, and the lesson goes no further.
    const auto isOver = [=] {
      return camera && (std::abs(camera->NormalizedZoom() - zoom) > kNoticeable || GameTime::Now() > end);
    };
    co_await WaitUntil(isOver, std::move(token));
  }

 private:
  float _seconds = 10;
};

class LoadTutorialSceneElementsNode final : public FlowNode {
 public:
  void Visit(Fields& fields) override { fields("_tutorialSceneElementsTemplate", _template); }

 protected:
  void Run() override {
    // ShowNavigationPathNode draws nothing without scene elements, so this has to come before it
    // in a graph.
    if (_template) Instantiate(_template);
  }

 private:
  Ref<TutorialSceneElements> _template;
};

// A line on the ground from a squad to another one or to a place. The node draws one at a time.
class ShowNavigationPathNode final : public FlowNode {
 public:
  void Visit(Fields& fields) override {
    fields("SquadTagFrom", _from);
    fields("SquadTagTo", _to);
    fields("Destination", _destination);
    fields("NavigationObject", _navigationObject);
  }
  void OnEnd() override {
    if (_path) Destroy(_path);
  }

 protected:
  void Run() override {
    // Removes the line of an earlier visit; otherwise _path would be overwritten and that line
    // could no longer be destroyed.
    OnEnd();
    const auto elements = TutorialSceneElements::Instance();
    if (!elements) return;
    const auto line = elements->InstantiateNavigation();
    // A tag goes before Destination. The tag is passed on and searched for in each frame, so the
    // line follows that squad; the object's position is read once, so the line stays at the place
    // where it stood.
    const auto to = _to.Get();
    if (!to.empty())
      line->Show(_from.Get(), to);
    else if (const auto destination = _destination.Get())
      line->Show(_from.Get(), destination->GetTransform()->Position());
    _path = line->GetGameObject();
    _navigationObject.Set(_path);
  }

 private:
  Input<std::string> _from;
  Input<std::string> _to;
  Input<Ref<GameObject>> _destination;
  Output<Ref<GameObject>> _navigationObject;
  Ref<GameObject> _path;
};

}  // namespace

Ref<TutorialMapInputController> TutorialMapInputController::Instance() {
  if (!s_mapInput)
    s_mapInput = GameObject::Create("TutorialMapInputController")->AddComponent<TutorialMapInputController>();
  return s_mapInput;
}

// Just one box is held, so the former one is destroyed. The condition is subscribed once and reads
// _bounds each time it is asked; a new box therefore takes effect without a second subscription,
// and the early return relies on that.
void TutorialMapInputController::LockInputByBounds(Ref<BoxCollider> bounds) {
  if (_bounds) Destroy(_bounds->GetGameObject());
  _bounds = bounds;
  const auto input = input::InputController::Find();
  if (std::exchange(_isBlocked, true) || !input) return;
  _condition = input->componentsBlocker->allowMoveTo.Subscribe(
      [this](const Vector3& point, input::MoveMode) { return !_bounds || IsInside(*_bounds, point); });
}

// The flag has to be cleared together with the condition, or the next lock would return early and
// limit nothing. The box stays until the next lock replaces it.
void TutorialMapInputController::UnlockInput() {
  _isBlocked = false;
  _condition.End();
}

void TutorialBorderController::OnWake() {
  _renderers = GetComponentsInChildren<ObjectRenderer>(true);
  _volume = GetComponent<BoxCollider>();
}

void TutorialBorderController::OnFrame() {
  const auto objects = FindService<battle::BattleObjectsContainer>();
  // Without the container or the volume nobody counts as inside, and the border fades out.
  const bool isSomebodyInside =
      objects && _volume && std::ranges::any_of(objects->UnitViews(), [this](const auto& unit) {
        return IsInside(*_volume, unit->GetTransform()->Position());
      });
  SetFade(isSomebodyInside ? 1 : 0);
}

// Moves _alpha towards the wanted value by one step at most, so a full fade takes _maxFadeTime.
// With 0.5 seconds and a frame of 0.1 the step is 0.2: from 0.3 towards 1 it gets to 0.5, and from
// 0.9 to exactly 1, not past it. At 0 the renderers are switched off.
void TutorialBorderController::SetFade(float alpha) {
  const auto step = GameTime::Delta() / _maxFadeTime;
  _alpha = std::clamp(alpha, _alpha - step, _alpha + step);
  for (const auto& renderer : _renderers) {
    renderer->Properties.Set(views::properties::kFade, _alpha);
    renderer->SetEnabled(_alpha > 0);
  }
}

void TutorialBorderController::Visit(Fields& fields) { fields("_maxFadeTime", _maxFadeTime); }

Ref<TutorialNavigation> TutorialSceneElements::InstantiateNavigation() const {
  return Instantiate(_tutorialNavigation);
}

void TutorialSceneElements::Visit(Fields& fields) { fields("_tutorialNavigation", _tutorialNavigation); }

void TutorialNavigation::Show(std::string squadTag, std::string destinationTag) {
  _squad.Set(std::move(squadTag));
  _destination.Set(std::move(destinationTag));
  // OnFrame prefers a fixed position to the tag, so one left from an earlier call would keep the
  // line at the old place.
  _destinationPosition.reset();
}

void TutorialNavigation::Show(std::string squadTag, const Vector3& position) {
  _squad.Set(std::move(squadTag));
  // The old destination tag may stay, since the position goes before it.
  _destinationPosition = position;
}

void TutorialNavigation::Hide() {
  _squad.Reset();
  _destination.Reset();
}

void TutorialNavigation::OnFrame() {
  const auto from = _squad.SearchPosition();
  const auto to = _destinationPosition ? _destinationPosition : _destination.SearchPosition();
  // Both ends are needed. While either squad can't be found the line is hidden, and it comes back
  // by itself once both are there.
  _lineRenderer->SetEnabled(from && to);
  if (!from || !to) return;
  const auto raise = [this](Vector3 point) {
    point.y += _yOffset;
    return point;
  };
  // Both ends are raised by the same offset, and the line runs from the destination to the squad.
  _lineRenderer->Positions = {raise(*to), raise(*from)};
}

void TutorialNavigation::Visit(Fields& fields) {
  fields("_lineRenderer", _lineRenderer, ".");
  fields("YOffset", _yOffset);
}

void RegisterSceneNodes() {
  // These are components, not nodes, so they go to a registry of their own.
  ComponentClasses::Register<TutorialBorderController, TutorialMapInputController, TutorialSceneElements,
                             TutorialNavigation>();
  ClassesOf<Node>::Register<EnableInputByBoundsOnlyNode, CameraPositionNode, LockCameraNode, UnlockCameraNode,
                            ZoomCameraNode, WaitForZoom, LoadTutorialSceneElementsNode, ShowNavigationPathNode>();
  ClassesOf<Node>::RegisterAs<Does<&DisableInputByBounds>>("DisableInputByBoundsOnlyNode");
}

}  // namespace game::tutorial
