// Short ways from one vector to another, and where a shot meets its target.
#pragma once

#include "platform/scene/math.h"

namespace game {

inline Vector3 OYO(float y) { return {0, y, 0}; }
inline Vector2 OY(float y) { return {0, y}; }
inline Vector3 AsScale(float scale) { return {scale, scale, scale}; }
inline Vector2 XZ(const Vector3& v) { return {v.x, v.z}; }
inline Vector2 XY(const Vector3& v) { return {v.x, v.y}; }
inline Vector3 X0Y(Vector2 v) { return {v.x, 0, v.y}; }
inline Vector3 XY0(Vector2 v) { return {v.x, v.y, 0}; }

// When a shot of constant speed meets a target that moves evenly, seen from the shooter; 0 when it never does.
float FirstOrderInterceptTime(float shotSpeed, const Vector3& targetRelativePosition,
                              const Vector3& targetRelativeVelocity);
Vector3 FirstOrderIntercept(const Vector3& shooterPosition, const Vector3& shooterVelocity, float shotSpeed,
                            const Vector3& targetPosition, const Vector3& targetVelocity);

}  // namespace game
