/*
 * Keeps the lists of enabled cameras and lights, and converts points between the world, the
 * viewport and the screen. The conversions rest on HalfSizeAt, which takes its aspect from
 * PixelRect, so a camera with a texture measures by that texture and not by the screen. Projection
 * expresses the same view as a matrix. Capture hands the camera to the callback that was given to
 * SetCapture.
 */
#include "platform/world/camera.h"

#include <atomic>
#include <optional>
#include <ranges>
#include <utility>
#include <vector>

#include "platform/scene/transform.h"
#include "platform/ui/screen.h"

namespace game {
namespace {

std::vector<Camera*> s_cameras;
std::vector<WorldLight*> s_lights;
std::function<void(Camera&)> s_capture;
std::atomic<bool> s_isDrawn = false;  // other threads ask too
std::optional<WorldQuality> s_chosenQuality;
WorldQuality s_recommendedQuality = WorldQuality::High;

}  // namespace

Ref<Camera> Camera::Main() {
  // OnEnable appends, so walking backwards meets the latest camera first.
  for (auto* const camera : s_cameras | std::views::reverse)
    if (!camera->_target) return camera;
  return {};
}

// The span looks straight into the vector, so it goes stale once a camera is switched on or off.
std::span<Camera* const> Camera::All() { return s_cameras; }

Ref<Texture> Camera::RenderToTexture(int width, int height) {
  // A texture that already has this size is kept, so repeated calls allocate nothing.
  if (!_target || _target->Width() != width || _target->Height() != height)
    _target = New<Texture>("Camera", width, height, Color32{0, 0, 0, 0});
  return _target.get();
}

bool Camera::Capture() {
  if (!s_capture || !_target) return false;
  s_capture(*this);
  return true;
}

bool Camera::IsDrawn() { return s_isDrawn; }

// The flag mirrors whether a callback is set, so IsDrawn reads only the atomic and other threads
// needn't touch s_capture, which has no lock. An empty function turns both off.
void Camera::SetCapture(std::function<void(Camera&)> capture) {
  s_capture = std::move(capture);
  s_isDrawn = s_capture != nullptr;
}

Rect Camera::PixelRect() const {
  if (_target) return {0, 0, static_cast<float>(_target->Width()), static_cast<float>(_target->Height())};
  return {0, 0, Screen::Size().x, Screen::Size().y};
}

float Camera::Aspect() const {
  const auto pixels = PixelRect();
  return pixels.height > 0 ? pixels.width / pixels.height : 1;
}

Vector2 Camera::HalfSizeAt(float distance) const {
  // In perspective the size grows with the distance: 30 degrees at distance 10 give 10 * tan(15
  // degrees), about 2.68. Behind the camera it is negative.
  const auto height = IsOrthographic ? OrthographicSize : distance * std::tan(FieldOfView / 2 * kRadiansPerDegree);
  return {height * Aspect(), height};
}

// One point on each clip plane serves both kinds of view: perspective rays fan out, orthographic
// ones run parallel from different origins.
Ray Camera::ViewportPointToRay(Vector2 point) const {
  const auto origin = ViewportToWorldPoint({point.x, point.y, NearClip});
  return {origin, Normalized(ViewportToWorldPoint({point.x, point.y, FarClip}) - origin)};
}

Vector3 Camera::WorldToViewportPoint(const Vector3& point) const {
  const auto transform = GetTransform();
  const auto own = transform->InverseTransformDirection(point - transform->Position());
  const auto half = HalfSizeAt(own.z);
  // In perspective the view shrinks to nothing at distance 0, so such a point gets the centre
  // instead of a division by zero.
  if (half.y == 0) return {0.5f, 0.5f, 0};
  // With a half height of 5, a point 2.5 above the axis gets 0.5 + 2.5 / 5 / 2 = 0.75.
  return {0.5f + own.x / half.x / 2, 0.5f + own.y / half.y / 2, own.z};
}

Vector3 Camera::WorldToScreenPoint(const Vector3& point) const {
  const auto pixels = PixelRect();
  return Scaled(WorldToViewportPoint(point), {pixels.width, pixels.height, 1});
}

Vector3 Camera::ViewportToWorldPoint(const Vector3& point) const {
  const auto transform = GetTransform();
  const auto half = HalfSizeAt(point.z);
  return transform->Position() +
         transform->TransformDirection({(point.x * 2 - 1) * half.x, (point.y * 2 - 1) * half.y, point.z});
}

Vector2 Camera::ScreenToViewportPoint(Vector2 point) const {
  const auto pixels = PixelRect();
  return {point.x / pixels.width, point.y / pixels.height};
}

Matrix4 Camera::WorldToCamera() const {
  const auto transform = GetTransform();
  const auto back = transform->Rotation().Inverse();
  // This undoes the camera's placement: the position is negated and turned by the inverse
  // rotation. The scale is given as one, so the object's own doesn't count.
  return Matrix4::FromPlacement(back * -transform->Position(), back, kVectorOne);
}

Matrix4 Camera::Projection(float fieldOfView) const {
  const auto depth = FarClip - NearClip;
  const auto height = IsOrthographic ? OrthographicSize : std::tan(fieldOfView / 2 * kRadiansPerDegree);
  Matrix4 projection;
  auto& columns = projection.columns;
  columns[0][0] = 1 / (height * Aspect());
  columns[1][1] = 1 / height;
  if (IsOrthographic) {
    columns[2][2] = 2 / depth;
    columns[3][2] = -(FarClip + NearClip) / depth;
  } else {
    // Here w becomes z, and dividing by it maps the near plane to -1 and the far one to 1. With
    // planes at 1 and 600, z = 1 gives (601 - 1200) / 599 = -1.
    columns[2][2] = (FarClip + NearClip) / depth;
    columns[3][2] = -2 * FarClip * NearClip / depth;
    columns[2][3] = 1;
    columns[3][3] = 0;
  }
  return projection;
}

void Camera::Visit(Fields& fields) {
  fields("fieldOfView", FieldOfView);
  fields("orthographic", IsOrthographic);
  fields("orthographicSize", OrthographicSize);
  fields("nearClip", NearClip);
  fields("farClip", FarClip);
  fields("background", Background);
  fields("cullingMask", CullingMask);
  fields("subject", Subject);
}

void Camera::OnEnable() { s_cameras.push_back(this); }
// Erasing keeps the order of the others, on which Main relies.
void Camera::OnDisable() { std::erase(s_cameras, this); }

std::span<WorldLight* const> WorldLight::All() { return s_lights; }

void WorldLight::Visit(Fields& fields) {
  fields("kind", Kind);
  fields("color", LightColor);
  fields("intensity", Intensity);
  fields("range", Range);
}

void WorldLight::OnEnable() { s_lights.push_back(this); }
void WorldLight::OnDisable() { std::erase(s_lights, this); }

// A choice outranks the recommendation, even one that arrives later.
WorldQuality WorldSettings::Quality() { return s_chosenQuality.value_or(s_recommendedQuality); }
void WorldSettings::SetQuality(WorldQuality quality) { s_chosenQuality = quality; }
void WorldSettings::Recommend(WorldQuality quality) { s_recommendedQuality = quality; }

}  // namespace game
