// The battle's numbers as the scene takes them, and back.
#pragma once

#include "platform/lockstep/math/floating.h"
#include "platform/lockstep/math/rotation.h"
#include "platform/scene/math.h"

namespace game::lockstep {

inline Vector3 ToVector3(FPVector3 v) { return {ToFloat(v.x), ToFloat(v.y), ToFloat(v.z)}; }
inline FPVector3 ToFPVector3(const Vector3& v) { return {ToFP(v.x), ToFP(v.y), ToFP(v.z)}; }
inline Quaternion ToQuaternion(FPQuaternion q) { return {ToFloat(q.x), ToFloat(q.y), ToFloat(q.z), ToFloat(q.w)}; }

}  // namespace game::lockstep
