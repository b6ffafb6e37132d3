// Poses, into which the states of an animator bring objects.
#pragma once

#include <optional>

#include "platform/animation/curve.h"
#include "platform/scene/game_object.h"

namespace game {

// The values that an animator can change on an object. Absent ones are left alone.
struct PoseValues {
  std::optional<float> alpha;     // of the object with all below it
  std::optional<float> scale;     // times its own
  std::optional<Vector3> offset;  // from its own place
  std::optional<Vector3> turn;    // in degrees, from its own rotation
  std::optional<Color> color;     // of its graphic
  std::optional<float> fill;      // of its image

  void Visit(Fields& fields);
};

// Lets one object glide to some values: { "target": "Panel", "from": { "scale": 0.9 }, "scale": 1, "time": 0.3 }.
struct Pose {
  Ref<GameObject> target;      // the animator's own object unless another is named
  PoseValues from;             // what is absent begins as it is
  PoseValues to;               // written among the pose's own fields
  std::optional<bool> active;  // switched on at the pose's beginning, or off at its end
  float delay = 0;             // seconds from the state's beginning
  float stagger = 0;           // more of them for each sibling before the target
  std::optional<float> time;   // by default the rest of the state's length
  Ease ease = Ease::OutCubic;

  bool Glides() const;
  // The values after a part of the time, from 0 to 1, for an object that had `before` at the pose's beginning.
  PoseValues At(float part, const PoseValues& before) const;
  void Visit(Fields& fields);
};

// An object that poses change. It remembers what the object was like before.
class PosedObject {
 public:
  explicit PosedObject(Ref<GameObject> object);

  Ref<GameObject> Target() const { return _object; }
  PoseValues Values() const;  // all of them, as they are now
  void Set(const PoseValues& values);
  void SetActive(bool isActive);
  void Restore();

 private:
  void SetOffset(const Vector3& offset);

  Ref<GameObject> _object;
  PoseValues _original;  // those that have been changed
  std::optional<bool> _wasActive;
  Vector3 _ownScale;
  Quaternion _ownRotation;
  float _scale = 1;
  Vector3 _turn;
  Vector3 _offset;
  Vector3 _placed;  // where the offset has put it; a layout may have moved it since
};

}  // namespace game
