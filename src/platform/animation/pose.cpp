/*
 * Blends an object's values towards those of a pose and can bring back what was there before.
 * Pose::At works out the values for a part of the time, and PosedObject::Set writes them to the
 * object's transform and components. Scale, turn and offset count from the object's own, so
 * PosedObject keeps those apart from what it has added. The first change of a value stores the
 * original, which Restore writes back.
 */
#include "platform/animation/pose.h"

#include <cmath>

#include "platform/ui/canvas.h"
#include "platform/ui/image.h"

namespace game {
namespace {

float Blend(float from, float to, float part) { return std::lerp(from, to, part); }
Vector3 Blend(const Vector3& from, const Vector3& to, float part) { return Lerp(from, to, part); }
Color Blend(const Color& from, const Color& to, float part) {
  return {Blend(from.r, to.r, part), Blend(from.g, to.g, part), Blend(from.b, to.b, part), Blend(from.a, to.a, part)};
}

// Calls the function with a pointer to each member of PoseValues.
template <class Function>
void ForEachValue(Function function) {
  function(&PoseValues::alpha);
  function(&PoseValues::scale);
  function(&PoseValues::offset);
  function(&PoseValues::turn);
  function(&PoseValues::color);
  function(&PoseValues::fill);
}

// A rectangle's place counts from its anchors, so that it stays the same when the screen changes.
Vector3 PlaceOf(Transform& transform) {
  const auto rect = transform.As<RectTransform>();
  return rect ? Vector3{rect->AnchoredPosition().x, rect->AnchoredPosition().y, 0} : transform.LocalPosition();
}

}  // namespace

void PoseValues::Visit(Fields& fields) {
  fields("alpha", alpha);
  fields("scale", scale);
  fields("offset", offset);
  fields("turn", turn);
  fields("color", color);
  fields("fill", fill);
}

void Pose::Visit(Fields& fields) {
  fields("target", target, ".");
  fields("from", from);
  to.Visit(fields);
  fields("active", active);
  fields("delay", delay);
  fields("stagger", stagger);
  fields("time", time);
  fields("ease", ease);
}

bool Pose::Glides() const {
  bool glides = false;
  ForEachValue([&](auto value) { glides = glides || (to.*value).has_value(); });
  return glides;
}

PoseValues Pose::At(float part, const PoseValues& before) const {
  // The end is exactly 1, so that rounding in an easing can't leave the value beside its target.
  const auto eased = part >= 1 ? 1 : Evaluate(ease, part);
  PoseValues now;
  ForEachValue([&](auto value) {
    // The fallback is read even if from has the value, so before must hold each value that to
    // holds. PosedObject::Values fills in all of them.
    if (to.*value) now.*value = Blend((from.*value).value_or(*(before.*value)), *(to.*value), eased);
  });
  return now;
}

PosedObject::PosedObject(Ref<GameObject> object)
    : _object(object),
      _ownScale(object->GetTransform()->LocalScale()),
      _ownRotation(object->GetTransform()->LocalRotation()) {}

PoseValues PosedObject::Values() const {
  const auto group = _object->GetComponent<CanvasGroup>();
  const auto graphic = _object->GetComponent<Graphic>();
  const auto image = _object->GetComponent<Image>();
  return {group ? group->Alpha() : 1,     _scale, _offset, _turn, graphic ? graphic->GetColor() : Color(),
          image ? image->FillAmount() : 1};
}

void PosedObject::Set(const PoseValues& values) {
  // This must come before the writes below, since Values reads the object as it is now. A value
  // stored once isn't replaced, so later poses don't pass for the original.
  ForEachValue([&](auto value) {
    if (values.*value && !(_original.*value)) _original.*value = Values().*value;
  });
  auto& transform = *_object->GetTransform();
  if (values.alpha && transform.As<RectTransform>()) {
    const auto group = _object->GetComponent<CanvasGroup>();
    (group ? group : _object->AddComponent<CanvasGroup>())->SetAlpha(*values.alpha);
  }
  // It multiplies the own scale, not the present one, so that repeated calls don't add up: an own
  // scale of 2 becomes 1 with 0.5, and 2 again with 1.
  if (values.scale) transform.SetLocalScale(_ownScale * (_scale = *values.scale));
  if (values.turn) transform.SetLocalRotation(_ownRotation * Quaternion::FromAngles(_turn = *values.turn));
  if (values.offset) SetOffset(*values.offset);
  if (const auto graphic = values.color ? _object->GetComponent<Graphic>() : nullptr) graphic->SetColor(*values.color);
  if (const auto image = values.fill ? _object->GetComponent<Image>() : nullptr) image->SetFillAmount(*values.fill);
}

void PosedObject::SetOffset(const Vector3& offset) {
  auto& transform = *_object->GetTransform();
  const auto place = PlaceOf(transform);
  // If the object is still where it was put, the old offset is taken out first: from 100, offsets
  // of 20 and then 5 give 120 and 105. If something moved it to 200 meanwhile, that is its new
  // place and 5 gives 205.
  const auto moved = (place == _placed ? place - _offset : place) + offset;
  if (const auto rect = transform.As<RectTransform>())
    rect->SetAnchoredPosition({moved.x, moved.y});
  else
    transform.SetLocalPosition(moved);
  _offset = offset;
  // Read back rather than copied from moved: a rectangle's place has no z, so an offset with one
  // would never compare equal.
  _placed = PlaceOf(transform);
}

void PosedObject::SetActive(bool isActive) {
  if (!_wasActive) _wasActive = _object->IsActive();
  _object->SetActive(isActive);
}

void PosedObject::Restore() {
  if (!_object) return;
  Set(_original);
  if (_wasActive) _object->SetActive(*_wasActive);
}

}  // namespace game
