/*
 * Hands a mesh to the picture in the way its first material asks for. Draw sends fog off on its
 * own path, then goes through the object's place or its instances, skips those out of sight, and
 * adds a lit mesh or a surface, any overlays, and in Low quality a painted shadow. Look packs the
 * properties that a lit mesh needs into one value. The outline of a painted shadow is kept between
 * frames, until the place changes or SetMesh clears it.
 */
#include "platform/world/mesh_renderer.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "platform/scene/transform.h"
#include "platform/world/world_picture.h"

namespace game {
namespace {

const PropertyId kColor("_Color");
const PropertyId kBaseColor("_BaseColor");
const PropertyId kCoatColor("_CoatColor");
const PropertyId kDamageFactor("_DamageFactor");
const PropertyId kPulsationEffect("_PulsationEffect");
const PropertyId kEffectTint("_vfx_tint");
const PropertyId kLetter("_Letter");
const PropertyId kBaseMap("_BaseMap");
const PropertyId kMainTex("_MainTex");
const PropertyId kAlpha("_Alpha");

constexpr Color kClear{0, 0, 0, 0};
constexpr float kShadowLift = 0.08f;
constexpr float kShadowReach = 2;  // in radii: what stands just outside of the picture throws its shadow into it
constexpr Color kShadowColor{0, 0.03f, 0.12f, 0.36f};

// No material and unknown names count as lit. So would the fog's shader, which is why Draw must
// deal with it before asking.
bool IsLit(const Material* material) {
  using S = WorldShaders;
  static constexpr std::string_view kOthers[] = {S::kUnlit,  S::kGround, S::kWater, S::kShadowCatcher,
                                                 S::kClouds, S::kRain,   S::kSnow};
  return !material || std::ranges::find(kOthers, material->Shader()) == std::end(kOthers);
}

// Two coats of paint as one.
Color Over(const Color& below, const Color& above) {
  // Two coats of alpha 0.5 cover 0.75 together, and the upper one gives 0.5 / 0.75, two thirds, of
  // the colour. With an upper alpha of 0 the lower coat returns as it is, which also avoids
  // dividing 0 by 0.
  const auto alpha = above.a + below.a * (1 - above.a);
  return above.a > 0 ? WithAlpha(Lerp(below, above, above.a / alpha), alpha) : below;
}

float LargestScale(const Matrix4& place) {
  return std::sqrt(std::max({Dot(place.Column(0), place.Column(0)), Dot(place.Column(1), place.Column(1)),
                             Dot(place.Column(2), place.Column(2))}));
}

// The convex hull of points on level ground.
std::vector<Vector3> HullOf(std::vector<Vector3> points) {
  // Sorted by x and then z, the points are walked once forwards and once backwards, and each walk
  // yields one side of the hull. A walk's last point is removed because the other walk starts with
  // it. A single point therefore leaves an empty hull.
  std::ranges::sort(points, {}, [](const Vector3& point) { return std::tuple(point.x, point.z); });
  std::vector<Vector3> hull;
  for (int side = 0; side < 2 && !points.empty(); ++side) {
    const auto first = hull.size();
    for (const auto& point : points) {
      // Drops the last point while it makes no proper turn, which also removes duplicates and
      // points on a straight edge. Counting from `first` protects the side already found.
      while (hull.size() >= first + 2 && Cross(hull.back() - hull.end()[-2], point - hull.back()).y <= 0)
        hull.pop_back();
      hull.push_back(point);
    }
    hull.pop_back();
    std::ranges::reverse(points);
  }
  return hull;
}

}  // namespace

void MeshRenderer::SetMesh(Ref<Mesh> mesh) {
  _mesh = mesh;
  // Lets go of a kept mesh once another one is shown. The overload below stores its mesh first, so
  // that this test finds it equal and keeps it.
  if (_ownMesh.get() != mesh.Get()) _ownMesh = nullptr;
  _shadowOutline.clear();
}

void MeshRenderer::SetMesh(std::shared_ptr<Mesh> mesh) {
  _ownMesh = std::move(mesh);
  SetMesh(Ref(_ownMesh.get()));
}

Bounds MeshRenderer::LocalBounds() const { return _mesh ? _mesh->GetBounds() : ObjectRenderer::LocalBounds(); }

void MeshRenderer::Visit(Fields& fields) {
  ObjectRenderer::Visit(fields);
  fields("mesh", _mesh);
  fields("teamColor", TeamColor);
  fields("castsShadow", CastsShadow);
  fields("lowShadow", LowShadow);
}

bool MeshRenderer::Draw(WorldPicture& picture) {
  auto* const mesh = _mesh.Get();
  if (!mesh || mesh->Fine().indices.empty()) return false;
  const auto* const material = SharedMaterial().Get();
  if (material && material->Shader() == WorldShaders::kFogOfWar) {
    DrawFog(picture);
    return true;
  }

  const bool isLit = IsLit(material);
  const bool paintsShadow = isLit && CastsShadow && picture.Quality() == WorldQuality::Low;
  const auto& bounds = mesh->GetBounds();
  const auto radius = Length(bounds.extents) * (isLit && CastsShadow ? kShadowReach : 1);
  // Found at the first visible lit instance and reused, since it doesn't depend on the place.
  std::optional<MeshLook> look;
  bool isSeen = false;
  const auto& own = GetTransform()->LocalToWorld();
  // With the object at the identity its instances are already in world space, and the product is
  // spared.
  const bool isNested = !Instances.empty() && own != Matrix4();
  for (const auto& instance : Instances.empty() ? std::span(&own, 1) : Instances) {
    const auto place = isNested ? own * instance : instance;
    // Tests a sphere around the bounds, grown by the longest axis so that uneven scaling can't cut
    // it short.
    if (!picture.Sees(place.TransformPoint(bounds.center), radius * LargestScale(place))) continue;
    isSeen = true;
    if (isLit) {
      if (!look) look = Look();
      picture.AddMesh(*mesh, place, *look, CastsShadow);
    } else {
      picture.AddSurface({mesh, material, this, place, Tint()});
    }
    for (const auto& extra : SharedMaterials)
      if (extra && extra->Shader() == WorldShaders::kOverlay) picture.AddSurface({mesh, extra.Get(), this, place, {}});
    if (paintsShadow && LowShadow == PaintedShadow::Blob) PaintBlob(picture, place);
    if (paintsShadow && LowShadow == PaintedShadow::Outline) PaintOutline(picture, place);
  }
  return isSeen;
}

MeshLook MeshRenderer::Look() const {
  const auto* const material = SharedMaterial().Get();
  const auto offset = material ? material->TextureOffset(kBaseMap) : Vector2();
  // The last part holds bytes. The slide adds both offsets and keeps the fraction, so 1.25 becomes
  // 0.25 and then 63. The letter moves up by one to match the count from 1 in the vertices: letter
  // 0 is stored as 1, and an unset one as 0.
  return {SpriteColor(WithAlpha(ColorOf(kColor, TeamColor), 1), 1 - Number(kDamageFactor, 0)),
          SpriteColor(WithAlpha(BaseColor * ColorOf(kBaseColor, {}), 1), 1 - Number(kPulsationEffect, 0)),
          Color32::From(Over(ColorOf(kCoatColor, kClear), ColorOf(kEffectTint, kClear))),
          {static_cast<std::uint8_t>(Clamp01(Repeat(offset.x + offset.y, 1)) * 255),
           static_cast<std::uint8_t>(std::clamp(Number(kLetter, -1) + 1, 0.0f, 255.0f)), 0, 0}};
}

void MeshRenderer::DrawFog(WorldPicture& picture) const {
  // Null both when the property is missing and when it holds something other than a texture.
  const auto* const texture = std::get_if<Ref<Texture>>(FindProperty(kMainTex));
  if (!texture) return;
  const auto [center, extents] = WorldBounds();
  // A third of the half size gives the middle third: extents of 150 make a square from -50 to 50
  // around the centre.
  const auto half = extents / 3;
  picture.SetFog({*texture, {center.x - half.x, center.z - half.z, half.x * 2, half.z * 2}, Number(kAlpha, 1)});
}

// The ground is taken to lie where the object above stands, which for a model's body is the model.
float MeshRenderer::GroundHeight() const {
  const auto parent = GetTransform()->Parent();
  return (parent ? parent : GetTransform())->Position().y + kShadowLift;
}

void MeshRenderer::PaintBlob(WorldPicture& picture, const Matrix4& place) const {
  const auto ground = GroundHeight();
  const auto& bounds = _mesh->GetBounds();
  auto center = place.TransformPoint(bounds.center);
  const auto height = center.y - ground;
  // Slides the blob away from the sun by 0.45 of the height over the sun's y. The floor of 0.3
  // keeps a low sun from throwing it far off. The height has to be read before the centre is set
  // on the ground.
  center -= picture.Sun() * (height * 0.45f / std::max(picture.Sun().y, 0.3f));
  center.y = ground;
  const auto level = [&](int axis, float extent) {
    const auto column = place.Column(axis);
    // Flattens the axis and widens it, so that an extent of 1 becomes 1.65 and a thin mesh still
    // gets a visible blob.
    return Vector3{column.x, 0, column.z} * (extent * 1.2f + 0.45f);
  };
  const auto color = SpriteColor(WithAlpha(kShadowColor, 0.45f));
  picture.AddMark({WorldPicture::OnGround(center, level(0, bounds.extents.x), level(2, bounds.extents.z)),
                   WorldSprite::Disc, color, color},
                  WorldPicture::kShadowOrder);
}

void MeshRenderer::PaintOutline(WorldPicture& picture, const Matrix4& place) {
  if (_shadowOutline.empty() || place != _shadowPlace) {
    _shadowPlace = place;
    const auto ground = GroundHeight();
    std::vector<Vector3> points;
    for (const auto& vertex : _mesh->Coarse().vertices) {
      const auto point = place.TransformPoint(vertex.position);
      // Leaves out what lies 1 or more below the ground, and moves the rest along the sun's
      // direction down to it.
      if (point.y > ground - 1)
        points.push_back(point - picture.Sun() * ((point.y - ground) / std::max(picture.Sun().y, 0.3f)));
    }
    // Where the sun's y is under 0.3 the shift stops short of the ground, so the height is set
    // here for all points.
    for (auto& point : points) point.y = ground;
    _shadowOutline = HullOf(std::move(points));
  }
  const auto color = SpriteColor(kShadowColor);
  const auto& hull = _shadowOutline;
  // A fan of quads from the first corner. Five corners give 0 1 2 3 and 0 3 4 4, where the
  // repeated corner makes a triangle; fewer than three draw nothing.
  for (std::size_t i = 1; i + 1 < hull.size(); i += 2)
    picture.AddMark(
        {{hull[0], hull[i], hull[i + 1], hull[std::min(i + 2, hull.size() - 1)]}, WorldSprite::Solid, color, color},
        WorldPicture::kShadowOrder);
}

}  // namespace game
