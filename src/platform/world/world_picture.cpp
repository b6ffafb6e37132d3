/*
 * Gathers what one camera sees into flat lists. Compose empties the lists, adds the lights, lets
 * each shown renderer call the Add methods, and then sorts. Meshes are grouped by mesh, marks by
 * order, and sprites wait as quads until Finish knows their order and can write their vertices.
 * The eye, axes and sizes that Begin copies from the camera serve Sees, DepthOf and FacingCamera,
 * so those give answers for the camera composed last.
 */
#include "platform/world/world_picture.h"

#include <algorithm>
#include <tuple>

#include "platform/scene/game_object.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/mesh_renderer.h"

namespace game {
namespace {

constexpr float kLightLift = 0.15f;

// Expects the corners in the order that OnGround gives them. The picture's bottom has the larger
// v, so the bottom corners take uv.Max().y.
void Append(std::vector<SpriteVertex>& vertices, const WorldPicture::Quad& quad) {
  const auto& [corners, sprite, bottom, top] = quad;
  const auto uv = SpriteSheet::UvOf(sprite);
  vertices.insert(vertices.end(), {{corners[0], {uv.x, uv.Max().y}, bottom},
                                   {corners[1], uv.Min(), top},
                                   {corners[2], {uv.Max().x, uv.y}, top},
                                   {corners[3], uv.Max(), bottom}});
}

}  // namespace

// Turns the columns of the matrix into three rows. The fourth row is dropped, so a place must not
// rely on it.
MeshInstance::MeshInstance(const Matrix4& place, const MeshLook& look) : look(look) {
  for (int row = 0; row < 3; ++row)
    for (int column = 0; column < 4; ++column) rows[row][column] = place.columns[column][row];
}

// Glow takes away alpha after the colour has been multiplied by it. Red at alpha 0.5 becomes (128,
// 0, 0, 128) without glow and (128, 0, 0, 0) with a glow of 1, which only adds light.
Color32 SpriteColor(const Color& color, float glow) {
  const auto byte = [](float part) { return static_cast<std::uint8_t>(Clamp01(part) * 255 + 0.5f); };
  const auto alpha = Clamp01(color.a);
  return {byte(color.r * alpha), byte(color.g * alpha), byte(color.b * alpha), byte(alpha * (1 - glow))};
}

void WorldPicture::Compose(const Camera& camera, WorldQuality quality) {
  Begin(camera, quality);
  AddLights();
  // A renderer counts as seen in this frame only if its Draw returns true; being on the right
  // layer isn't enough.
  for (auto* const renderer : ObjectRenderer::All())
    if (Shows(*renderer) && renderer->Draw(*this)) renderer->_seenInFrame = GameTime::FrameCount();
  Finish();
}

void WorldPicture::Begin(const Camera& camera, WorldQuality quality) {
  const auto transform = camera.GetTransform();
  _eye = transform->Position();
  _right = transform->Right();
  _up = transform->Up();
  _forward = transform->Forward();
  _halfSize = camera.HalfSizeAt(0);
  _spread = camera.HalfSizeAt(1) - _halfSize;
  // The sides of the view lean outwards, so a sphere reaches further across than its radius: with
  // a spread of 0.75 by the root of 1 + 0.5625, which is 1.25.
  _slant = {std::hypot(1.0f, _spread.x), std::hypot(1.0f, _spread.y)};
  _mask = camera.CullingMask;
  _subject = camera.Subject;
  _quality = quality;
  _fog = {};

  // Erasing moves the later batches down, so the indices in the map must be built anew. This also
  // forgets the ids of meshes that are gone.
  if (std::erase_if(_batches, [](const Batch& batch) { return !batch.mesh; }) > 0) {
    _batchOfMesh.clear();
    for (std::size_t i = 0; i < _batches.size(); ++i) _batchOfMesh[_batches[i].mesh.Id()] = i;
  }
  // The batches themselves stay, to keep their room for the next picture. One may therefore be
  // without instances.
  for (auto& batch : _batches) {
    batch.instances.clear();
    batch.castsShadow = false;
  }
  _surfaces.clear();
  for (auto& marks : _marks) {
    marks.quads.clear();
    marks.bands.clear();
  }
  _spriteQuads.clear();
  _sprites.clear();
  _vertices.clear();
}

void WorldPicture::AddLights() {
  // This direction stays if no directional light is shown. With several, the last one wins.
  _sun = WorldLight::DefaultSun();
  _sunColor = {};
  for (const auto* const light : WorldLight::All()) {
    if (!Shows(*light)) continue;
    const auto transform = light->GetTransform();
    const auto strength = light->Intensity;
    if (light->Kind == LightType::Directional) {
      _sun = -transform->Forward();
      _sunColor = light->LightColor * Color{strength, strength, strength, 1};
    } else {
      // The light's local height is taken as its height over the ground: at 2 it goes down by
      // 1.85, which leaves the glow 0.15 above.
      const auto below = transform->Position() - kVectorUp * (transform->LocalPosition().y - kLightLift);
      const auto color = SpriteColor(WithAlpha(light->LightColor, strength), 1);
      AddMark({OnGround(below, kVectorRight * light->Range, kVectorForward * light->Range), WorldSprite::Glow, color,
               color},
              0);
    }
  }
}

// Both tests must pass: the layer is in the camera's mask, and the object is the subject or below
// it, if there is one.
bool WorldPicture::Shows(const SceneObject& object) const {
  if (_mask != Layers::kAll && !(Layers::MaskOf(object.GetGameObject()->Layer) & _mask)) return false;
  if (!_subject) return true;
  const auto transform = object.GetTransform();
  return transform == _subject || transform->IsBelow(_subject);
}

// Tests a sphere against the near side and the four slanted sides. There is no limit ahead, and a
// sphere just outside a corner may still pass.
bool WorldPicture::Sees(const Vector3& center, float radius) const {
  const auto offset = center - _eye;
  const auto depth = Dot(offset, _forward);
  return depth > -radius && std::abs(Dot(offset, _right)) < _halfSize.x + depth * _spread.x + radius * _slant.x &&
         std::abs(Dot(offset, _up)) < _halfSize.y + depth * _spread.y + radius * _slant.y;
}

void WorldPicture::AddMesh(Mesh& mesh, const Matrix4& place, const MeshLook& look, bool castsShadow) {
  // The index is the size before the new batch is added, so the two lines must stay in this order.
  const auto [known, isNew] = _batchOfMesh.try_emplace(mesh.GetInstanceId(), _batches.size());
  if (isNew) _batches.emplace_back().mesh = &mesh;
  auto& batch = _batches[known->second];
  // One instance that casts a shadow makes the whole batch cast.
  batch.castsShadow |= castsShadow;
  batch.instances.emplace_back(place, look);
}

void WorldPicture::AddSurface(Surface surface) {
  if (surface.mesh->Fine().indices.empty()) return;
  surface.depth = DepthOf(surface.place.TransformPoint(surface.mesh->GetBounds().center));
  _surfaces.push_back(surface);
}

// Keeps the marks sorted by order, which Finish relies on. The reference holds only until another
// order is inserted.
WorldPicture::Marks& WorldPicture::MarksAt(int order) {
  const auto marks = std::ranges::lower_bound(_marks, order, {}, &Marks::order);
  return marks != _marks.end() && marks->order == order ? *marks : *_marks.insert(marks, {order, {}, {}});
}

void WorldPicture::AddMark(const Quad& quad, int order) { Append(MarksAt(order).quads, quad); }

void WorldPicture::AddBand(const Band& band, int order) {
  const auto& [center, across, along, halfWidth, from, to, color] = band;
  // A flat band needs no axis upwards, so the second column is free to carry the half width and
  // the two ends.
  const Matrix4 place{{{across.x, across.y, across.z, 0},
                       {halfWidth, from, to, 0},
                       {along.x, along.y, along.z, 0},
                       {center.x, center.y, center.z, 1}}};
  MarksAt(order).bands.emplace_back(place, MeshLook{.team = color, .tint = {}});
}

void WorldPicture::AddSprite(const Quad& quad, int order, float nearer) {
  // The middle between two opposite corners is the quad's centre. A positive `nearer` sorts the
  // sprite as if it stood closer, without moving it.
  const auto depth = DepthOf(Lerp(quad.corners[0], quad.corners[2], 0.5f)) - nearer;
  // A depth that is not a number would leave the sort without a valid order.
  if (!std::isfinite(depth)) return;
  // The depth is negated so that rising order means from back to front. At equal depth the index
  // keeps the order in which sprites were added.
  _sprites.push_back({order, -depth, static_cast<std::uint32_t>(_spriteQuads.size())});
  _spriteQuads.push_back(quad);
}

// It comes a little nearer, so that the ground doesn't cut it off.
WorldPicture::Corners WorldPicture::FacingCamera(const Vector3& center, float halfSize, float degrees) const {
  const auto cosine = std::cos(degrees * kRadiansPerDegree) * halfSize;
  const auto sine = std::sin(degrees * kRadiansPerDegree) * halfSize;
  // At 0 degrees the picture's top points up on the screen, at 90 to the left.
  return OnGround(center - Normalized(center - _eye) * (halfSize * 0.8f), _right * cosine + _up * sine,
                  _up * cosine - _right * sine);
}

WorldPicture::Corners WorldPicture::OnGround(const Vector3& center, const Vector3& halfAcross,
                                             const Vector3& halfAlong) {
  return {center - halfAcross - halfAlong, center - halfAcross + halfAlong, center + halfAcross + halfAlong,
          center + halfAcross - halfAlong};
}

void WorldPicture::Finish() {
  // Opaque surfaces with the same look stay together.
  std::ranges::sort(_surfaces, {}, [](const Surface& one) {
    const bool isOpaque = WorldShaders::IsOpaque(one.material->Shader());
    // Surfaces that aren't opaque share the key 0, so among themselves they go by depth alone, the
    // farthest first.
    return std::tuple(one.renderer->SortingOrder, isOpaque ? one.material->GetInstanceId() : 0, -one.depth);
  });
  // Quads of marks must come before the sprites, by rising order, since readers find them by
  // position. Bands aren't copied here.
  for (const auto& marks : _marks) _vertices.insert(_vertices.end(), marks.quads.begin(), marks.quads.end());
  std::ranges::sort(_sprites);
  for (const auto& sprite : _sprites) Append(_vertices, _spriteQuads[sprite.quad]);
}

}  // namespace game
