/*
 * Takes still pictures of models in a small scene of their own: a subject, a sun, for some a floor
 * that catches shadows, and a camera that is the subject's child. PictureOfModel gathers the
 * model's points, Photograph hands them to Frame, which places the camera, and the pixels come
 * back in the film that the caller passed in. The camera must be turned before Frame runs, since
 * Frame moves it but doesn't turn it.
 */
#include "platform/world/model_pictures.h"

#include <vector>

#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/scene/game_object.h"
#include "platform/world/camera.h"
#include "platform/world/model.h"
#include "platform/world/models.h"

namespace game {
namespace {

constexpr float kFieldOfView = 24;
constexpr int kFramingRounds = 10;
constexpr int kPlainShrink = 32;
// Points towards the sun; the light is turned along its negative.
constexpr Vector3 kStudioSun{0.2f, 0.68f, 0.7f};

// Moves the camera until the points lie in the middle of the picture and fill it.
void Frame(Camera& camera, std::span<const Vector3> points, float fill) {
  const auto transform = camera.GetTransform();
  // Needs at least one point; Photograph skips the framing when there is none.
  Bounds all{points.front(), {}};
  for (const auto& point : points) all.Encapsulate({point, {}});
  auto middle = all.center;
  auto distance = Length(all.extents) * 6 + 1;
  for (int round = 0; round < kFramingRounds; ++round) {
    transform->SetPosition(middle - transform->Forward() * distance);
    const auto toCamera = camera.WorldToCamera();
    // Positions are divided by their depth and by the view's half size at depth 1, so the picture
    // reaches from -1 to 1 on both axes.
    const auto spread = camera.HalfSizeAt(1);
    std::optional<Bounds> seen;
    for (const auto& point : points) {
      const auto own = toCamera.TransformPoint(point);
      const Bounds one{{own.x / own.z / spread.x, own.y / own.z / spread.y, 0}, {}};
      if (!seen) seen = one;
      seen->Encapsulate(one);
    }
    // Turns the error in the picture back into world units: a seen centre of 0.5, a spread of 0.2
    // and a distance of 10 move the aim by 1 unit.
    middle += transform->TransformDirection(Scaled(seen->center, {spread.x, spread.y, 0}) * distance);
    // At the wanted size the factor is 1. Extents of 0.45 for a fill of 0.9 give 0.5^0.7, about
    // 0.62, so the camera comes closer. The 0.01 keeps the factor above zero when the points
    // coincide.
    distance *= std::pow(std::max({seen->extents.x, seen->extents.y, 0.01f}) / fill, 0.7f);
  }
  camera.NearClip = distance * 0.2f;
  camera.FarClip = distance * 4;
}

// A floor that shows nothing but the shadows on it.
void AddShadowCatcher(GameObject& subject, float reach) {
  Geometry floor;
  const auto corner = [reach](float u, float v) {
    return MeshVertex{.position = {(2 * u - 1) * reach, 0, (2 * v - 1) * reach}, .uv = {u, v, 0}};
  };
  floor.AddQuad(corner(0, 0), corner(0, 1), corner(1, 1), corner(1, 0));
  static const auto material = New<Material>(std::string(WorldShaders::kShadowCatcher));
  const auto renderer = subject.AddComponent<MeshRenderer>();
  renderer->SetMesh(New<Mesh>("Floor", std::move(floor)));
  renderer->SetSharedMaterial(material.get());
}

}  // namespace

Texture::Picture FilmFor(const Shot& shot) {
  return {shot.width, shot.height, std::vector<Color32>(static_cast<std::size_t>(shot.width * shot.height))};
}

Texture::Picture Photograph(Ref<GameObject> subject, std::span<const Vector3> points, const Shot& shot,
                            Texture::Picture film) {
  const auto camera = GameObject::Create("Camera", subject->GetTransform())->AddComponent<Camera>();
  const auto texture = New<Texture>("Photograph", std::move(film));
  camera->RenderToTexture(texture);
  camera->Subject = subject->GetTransform();
  camera->Background = {0, 0, 0, 0};
  camera->FieldOfView = kFieldOfView;
  camera->GetTransform()->SetAngles({shot.pitch, shot.yaw, 0});
  if (!points.empty()) Frame(*camera, points, shot.fill);
  // The subject lasts until the frame ends, so it can still be drawn below, and it goes even if
  // Capture throws. The camera goes with it.
  Destroy(subject);
  camera->Capture();
  subject->SetActive(false);  // no other camera is to see it before the frame ends
  return texture->Release();
}

Texture::Picture PlainPicture(const Shot& shot) {
  // 384 pixels become 12.
  const auto width = shot.width / kPlainShrink;
  const auto height = shot.height / kPlainShrink;
  return {width, height, std::vector(static_cast<std::size_t>(width * height), Color32{120, 130, 140, 255})};
}

Texture::Picture PictureOfModel(const std::string& name, Texture::Picture film) {
  if (!Models::Exists(name)) throw KeyNotFoundException(Format("There is no model \"{0}\".", name));
  if (!Camera::IsDrawn()) return PlainPicture({});

  const auto& shape = Models::Shape(name);
  const auto& portrait = shape.portrait;
  const auto subject = GameObject::Create("Portrait");
  subject->AddComponent<Model>(name)->SetTeamColor(portrait.team);
  const auto sun = GameObject::Create("Sun", subject->GetTransform())->AddComponent<WorldLight>();
  sun->GetTransform()->SetRotation(LookRotation(-kStudioSun));
  if (!portrait.isBust) AddShadowCatcher(*subject, Length(Scaled(shape.bounds.extents, {1.2f, 0.4f, 1.2f})));

  // A bust is cut off at the chest, so that its face is large.
  const auto lowest = portrait.isBust ? shape.bounds.extents.y * 0.4f : -1e9f;
  std::vector<Vector3> points;
  for (const auto& part : shape.parts) {
    for (const auto& vertex : part.coarse.vertices) {
      const auto point = (vertex.position + part.pivot) * shape.scale;
      // Lower points are lifted, not left out, so they still count for the width. With extents.y
      // at 1, a bust's point at 0.1 goes to 0.4.
      points.push_back({point.x, std::max(point.y, lowest), point.z});
    }
  }
  return Photograph(subject, points, {.yaw = portrait.yaw, .pitch = portrait.pitch, .fill = 0.94f}, std::move(film));
}

}  // namespace game
