/*
 * Keeps the tree of transforms and works out where they stand. Each holds a local position,
 * rotation and scale, and caches its world matrix, which LocalToWorld computes on demand after
 * MarkChanged has declared it stale. A scene has a transform of its own above its top objects:
 * Parent() hides it, while the code here follows _parent and so includes it. The links up and down
 * have to agree, which SetParent sees to before it calls the hooks of derived classes.
 */
#include "platform/scene/transform.h"

#include <algorithm>

#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/main_thread.h"
#include "platform/scene/game_object.h"
#include "platform/scene/life_cycle.h"
#include "platform/scene/space_math.h"

namespace game {
namespace {

bool IsScene(const Transform& transform) { return detail::LifeCycle::IsScene(*transform.GetGameObject()); }

// Undoes the placement of what stands below the transform; nullopt when it is scaled to nothing.
std::optional<Matrix4> WorldToLocal(const Transform* transform) {
  // Without a transform it is the world itself, which needs no undoing.
  return transform ? transform->LocalToWorld().InversePlacement() : Matrix4();
}

Quaternion RotationOf(const Transform* transform) { return transform ? transform->Rotation() : Quaternion(); }

}  // namespace

Ref<Transform> Transform::Parent() const { return _parent && !IsScene(*_parent) ? _parent : nullptr; }

void Transform::SetParent(Ref<Transform> parent, Placement kept) {
  AssertMainThread();
  auto* to = parent.Get();
  // Without a parent the object goes to the transform of its scene. If none is found above, it
  // ends up with no parent at all.
  for (auto* above = this; !to && above; above = above->_parent)
    if (IsScene(*above)) to = above;
  // With the parent it already has, even its place among the siblings stays.
  if (to == _parent) return;
  // Checked before anything is changed, so the tree is intact when this throws. The walk begins at
  // the new parent itself, which rules out a transform below itself as well.
  for (const auto* above = to; above; above = above->_parent)
    if (above == this) throw InvalidOperationException(Format("{0} can't stand below itself.", Name()));

  // Has to come before the links are changed, since it reads the world placement under the old
  // parent.
  if (kept == Placement::World) KeepWorldPlacement(to);
  if (to) to->_children.push_back(this);
  if (auto* const from = std::exchange(_parent, to)) {
    std::erase(from->_children, this);
    from->OnChildrenChanged();
  }
  MarkChanged();
  if (kept == Placement::World)
    OnPositionSet();
  else
    Arrange();
  detail::LifeCycle::Get().Refresh(*GetGameObject());
}

// Finds the local values that give the same place below the new parent: an object at x = 12 gets x
// = 2 under an unturned, unscaled parent at x = 10.
void Transform::KeepWorldPlacement(const Transform* parent) {
  const auto toLocal = WorldToLocal(parent);
  if (!toLocal) return;
  const auto placement = *toLocal * LocalToWorld();
  const auto rotation = RotationOf(parent).Inverse() * Rotation();
  if (WorldToLocal(_parent)) {  // otherwise its size in the world isn't its own
    // Projecting each column on its turned axis keeps the sign of a mirrored scale: (-2, 0, 0) on
    // (1, 0, 0) gives -2, where a length would give 2. Any skew is dropped, as a scale can't
    // express it.
    const auto axes = Matrix4::FromPlacement({}, rotation, {1, 1, 1});
    _scale = {Dot(axes.Column(0), placement.Column(0)), Dot(axes.Column(1), placement.Column(1)),
              Dot(axes.Column(2), placement.Column(2))};
  }
  _position = placement.Column(3);
  _rotation = rotation;
}

// A transform isn't below itself, and nothing is below null.
bool Transform::IsBelow(Ref<Transform> other) const {
  for (const auto* above = _parent; above; above = above->_parent)
    if (above == other.Get()) return true;
  return false;
}

Ref<Transform> Transform::Root() {
  const auto parent = Parent();
  return parent ? parent->Root() : this;
}

Ref<Transform> Transform::GetChild(int index) const {
  if (index < 0 || index >= ChildCount())
    throw IndexOutOfRangeException(Format("{0} has no child {1}.", Name(), index));
  return _children[static_cast<std::size_t>(index)];
}

std::vector<Ref<Transform>> Transform::Children() const { return {_children.begin(), _children.end()}; }

// At the top of a scene this counts among the scene's top objects; without any parent it is 0.
int Transform::SiblingIndex() const {
  return _parent ? static_cast<int>(std::ranges::find(_parent->_children, this) - _parent->_children.begin()) : 0;
}

void Transform::SetSiblingIndex(int index) {
  if (!_parent) return;
  auto& siblings = _parent->_children;
  const auto from = siblings.begin() + SiblingIndex();
  const auto to = siblings.begin() + std::clamp(index, 0, static_cast<int>(siblings.size()) - 1);
  // Only the stretch between the two places shifts by one. In A B C D, moving A to 2 gives B C A
  // D, and moving D to 1 gives A D B C.
  if (from < to)
    std::rotate(from, from + 1, to + 1);
  else
    std::rotate(to, from, from + 1);
  _parent->OnChildrenChanged();
}

Ref<Transform> Transform::Find(std::string_view path) {
  Ref<Transform> found = this;
  while (found) {
    const auto end = path.find('/');
    const auto name = path.substr(0, end);
    if (name == "..") {
      found = found->Parent();
    } else if (name != ".") {
      const auto& children = found->_children;
      // The first child of that name is taken, without trying a later namesake if the rest of the
      // path fails. An empty name is sought like any other, so a leading slash doesn't mean the
      // top.
      const auto child = std::ranges::find_if(children, [name](const auto* one) { return one->Name() == name; });
      found = child == children.end() ? nullptr : *child;
    }
    if (end == std::string_view::npos) break;
    path.remove_prefix(end + 1);
  }
  return found;
}

// The hook runs even when the position is the same.
void Transform::SetLocalPosition(const Vector3& position) {
  Move(position);
  OnPositionSet();
}

// For derived classes that compute the position themselves: it doesn't call OnPositionSet, which
// would treat the result as a caller's wish.
void Transform::Move(const Vector3& position) {
  if (position == _position) return;
  _position = position;
  MarkChanged();
}

void Transform::ArrangeChildren() {
  for (auto* const child : _children) child->Arrange();
}

void Transform::SetLocalRotation(const Quaternion& rotation) {
  if (rotation == _rotation) return;
  _rotation = rotation;
  MarkChanged();
}

void Transform::SetLocalScale(const Vector3& scale) {
  if (scale == _scale) return;
  _scale = scale;
  MarkChanged();
}

// Multiplies rotations rather than reading the matrix, so scales above can't distort it.
Quaternion Transform::Rotation() const {
  auto rotation = _rotation;
  for (const auto* above = _parent; above; above = above->_parent) rotation = above->_rotation * rotation;
  return rotation;
}

void Transform::SetPosition(const Vector3& position) {
  // Below a parent scaled to nothing no local position leads to the point, so it stays where it
  // is.
  if (const auto toLocal = WorldToLocal(_parent)) SetLocalPosition(toLocal->TransformPoint(position));
}

void Transform::SetRotation(const Quaternion& rotation) { SetLocalRotation(RotationOf(_parent).Inverse() * rotation); }

void Transform::LookAt(const Vector3& point, const Vector3& up) {
  const auto direction = DirectionOf(point - Position());
  if (direction != Vector3()) SetRotation(LookRotation(direction, up));
}

Vector3 Transform::Angles() const { return AnglesOf(Rotation()); }
Vector3 Transform::LocalAngles() const { return AnglesOf(_rotation); }

Vector3 Transform::LossyScale() const {
  const auto& world = LocalToWorld();
  // Lengths have no sign: a scale of -2 shows as 2.
  return {Length(world.Column(0)), Length(world.Column(1)), Length(world.Column(2))};
}

Vector3 Transform::InverseTransformPoint(const Vector3& point) const {
  const auto toLocal = WorldToLocal(this);
  return toLocal ? toLocal->TransformPoint(point) : Vector3();
}

const Matrix4& Transform::LocalToWorld() const {
  if (_isWorldStale) {
    const auto local = Matrix4::FromPlacement(_position, _rotation, _scale);
    // Refreshes the stale transforms above first, so one that is up to date never stands below a
    // stale one.
    _world = _parent ? _parent->LocalToWorld() * local : local;
    _isWorldStale = false;
  }
  return _world;
}

bool Transform::TakeChanged() {
  LocalToWorld();  // from here on the next change is noticed
  return std::exchange(_hasChanged, false);
}

void Transform::MarkChanged() {
  // All below a stale transform are stale too, so the walk can end here, and many changes between
  // two readings cost only one walk.
  if (_isWorldStale) return;
  _isWorldStale = true;
  _hasChanged = true;
  for (auto* const child : _children) child->MarkChanged();
}

}  // namespace game
