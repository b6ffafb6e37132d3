// Transforms, which say where game objects stand: in space, and in the tree.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "platform/scene/component.h"
#include "platform/scene/math.h"

namespace game {

// The place that stays the same when an object gets another parent.
enum class Placement : std::uint8_t { World, Local };

class Transform : public Component {
 public:
  Ref<Transform> Parent() const;  // null at the top of a scene
  // Moves it behind the new parent's other children; without a parent to the top of its scene. The world placement
  // can't stay under a parent that is scaled to nothing: then the local one does.
  void SetParent(Ref<Transform> parent, Placement kept = Placement::World);
  bool IsBelow(Ref<Transform> other) const;
  Ref<Transform> Root();  // the one above it, or itself, that stands at the top of its scene

  int ChildCount() const { return static_cast<int>(_children.size()); }
  Ref<Transform> GetChild(int index) const;
  std::vector<Ref<Transform>> Children() const;  // as they are now
  // For walks in which no user code runs: valid until the tree changes.
  std::span<Transform* const> ChildList() const { return _children; }
  int SiblingIndex() const;
  void SetSiblingIndex(int index);  // beyond the end: the last
  // By a path of names, "Panel/Title"; ".." goes up and "." stays.
  Ref<Transform> Find(std::string_view path);

  const Vector3& LocalPosition() const { return _position; }
  const Quaternion& LocalRotation() const { return _rotation; }
  const Vector3& LocalScale() const { return _scale; }
  void SetLocalPosition(const Vector3& position);
  void SetLocalRotation(const Quaternion& rotation);
  void SetLocalScale(const Vector3& scale);

  Vector3 Position() const { return LocalToWorld().Column(3); }
  Quaternion Rotation() const;
  void SetPosition(const Vector3& position);
  void SetRotation(const Quaternion& rotation);

  // Its axes in the world, of length 1.
  Vector3 Right() const { return TransformDirection({1, 0, 0}); }
  Vector3 Up() const { return TransformDirection({0, 1, 0}); }
  Vector3 Forward() const { return TransformDirection({0, 0, 1}); }
  // Turns its z axis to the point. It stays as it is when it stands on the point.
  void LookAt(const Vector3& point, const Vector3& up = {0, 1, 0});
  // In degrees, each in [0, 360).
  Vector3 Angles() const;
  Vector3 LocalAngles() const;
  void SetAngles(const Vector3& degrees) { SetRotation(Quaternion::FromAngles(degrees)); }
  void SetLocalAngles(const Vector3& degrees) { SetLocalRotation(Quaternion::FromAngles(degrees)); }
  Vector3 LossyScale() const;  // how long its axes are in the world

  // From its own space to the world's, and back. Directions are turned, but neither moved nor scaled.
  Vector3 TransformPoint(const Vector3& point) const { return LocalToWorld().TransformPoint(point); }
  Vector3 InverseTransformPoint(const Vector3& point) const;
  Vector3 TransformDirection(const Vector3& direction) const { return Rotation() * direction; }
  Vector3 InverseTransformDirection(const Vector3& direction) const { return Rotation().Inverse() * direction; }

  // Computed when it is asked for after a change, here or above.
  const Matrix4& LocalToWorld() const;
  // Whether the world placement has changed since the last call.
  bool TakeChanged();

 protected:
  // For transforms whose position follows from something else.
  virtual void OnPositionSet() {}      // a caller has set the position: whatever determines it has to be adapted
  virtual void Arrange() {}            // compute the position anew: the parent was exchanged, or its shape has changed
  virtual void OnChildrenChanged() {}  // children were added, removed, reordered, activated or deactivated
  void ArrangeChildren();
  Transform* Above() const { return _parent; }  // at the top of a scene that is the scene's own
  void Move(const Vector3& position);
  void MarkChanged();

 private:
  friend class detail::LifeCycle;
  friend class detail::TreeCopy;
  friend class SceneObject;

  void KeepWorldPlacement(const Transform* parent);

  Transform* _parent = nullptr;
  std::vector<Transform*> _children;
  Vector3 _position;
  Quaternion _rotation;
  Vector3 _scale{1, 1, 1};
  mutable Matrix4 _world;
  mutable bool _isWorldStale = true;  // then it is for all below too
  bool _hasChanged = true;
};

}  // namespace game
