/*
 * Keeps the list of renderers that are on, and answers what a renderer looks like and where it is.
 * Values are looked up in its own block first, then in the main material; Number, ColorOf and Tint
 * build on that lookup. OnEnable and OnDisable keep _place equal to the renderer's index in the
 * list, so they must come in pairs.
 */
#include "platform/world/object_renderer.h"

#include <algorithm>

#include "platform/scene/space_math.h"
#include "platform/scene/transform.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/mesh_renderer.h"

namespace game {
namespace {

std::vector<ObjectRenderer*> s_renderers;

}  // namespace

std::span<ObjectRenderer* const> ObjectRenderer::All() { return s_renderers; }

void ObjectRenderer::SetSharedMaterial(Ref<Material> material) {
  if (SharedMaterials.empty()) SharedMaterials.emplace_back();
  SharedMaterials.front() = material;
}

Material& ObjectRenderer::OwnMaterial(std::size_t index) {
  // Asking for index 2 when there is one material makes three slots, the middle one empty.
  if (SharedMaterials.size() <= index) SharedMaterials.resize(index + 1);
  auto& material = SharedMaterials[index];
  if (material && std::ranges::count(_ownMaterials, material.Get(), &std::shared_ptr<Material>::get) > 0)
    return *material;

  auto own = material ? Material::CopyOf(*material) : New<Material>(std::string(WorldShaders::kLit));
  material = own.get();
  // Drops copies that no slot refers to any more, such as one that SetSharedMaterial replaced. A
  // reference from an earlier call ends with its copy.
  std::erase_if(_ownMaterials, [this](const auto& one) {
    return std::ranges::count(SharedMaterials, one.get(), &Ref<Material>::Get) == 0;
  });
  return *_ownMaterials.emplace_back(std::move(own));
}

const PropertyValue* ObjectRenderer::FindProperty(PropertyId property) const {
  if (const auto* const value = Properties.Find(property)) return value;
  const auto* const material = SharedMaterial().Get();
  return material ? material->Find(property) : nullptr;
}

float ObjectRenderer::Number(PropertyId property, float otherwise) const {
  const auto* const value = FindProperty(property);
  // Whole numbers count too. A missing value, another type, infinity or NaN gives the fallback.
  if (const auto* const whole = std::get_if<int>(value)) return static_cast<float>(*whole);
  const auto* const number = std::get_if<float>(value);
  return number && std::isfinite(*number) ? *number : otherwise;
}

Color ObjectRenderer::ColorOf(PropertyId property, const Color& otherwise) const {
  const auto* const color = std::get_if<Color>(FindProperty(property));
  return color ? *color : otherwise;
}

Color ObjectRenderer::Tint() const {
  static const PropertyId kTints[] = {PropertyId("_Color"), PropertyId("_color"), PropertyId("_Tint"),
                                      PropertyId("_TintColor"), PropertyId("_BaseColor")};
  static const PropertyId kFade("_Fade");
  auto tint = BaseColor;
  for (const auto property : kTints) tint = tint * ColorOf(property, {});
  return WithAlpha(tint, tint.a * Number(kFade, 1));
}

// Seen in frame 9, it is still visible in frame 10 but not in 11. The initial -2 makes it unseen
// in frame 0.
bool ObjectRenderer::IsVisible() const { return GameTime::FrameCount() - _seenInFrame <= 1; }

Bounds ObjectRenderer::WorldBounds() const {
  const auto& toWorld = GetTransform()->LocalToWorld();
  const auto own = LocalBounds();
  // Sums how far the three turned axes reach along one world axis; the absolute values also cover
  // mirrored scales. Extents (2, 1, 1) after a quarter turn about y become (1, 1, 2).
  const auto reach = [&](float Vector3::* axis) {
    return std::abs(toWorld.Column(0).*axis) * own.extents.x + std::abs(toWorld.Column(1).*axis) * own.extents.y +
           std::abs(toWorld.Column(2).*axis) * own.extents.z;
  };
  return {toWorld.TransformPoint(own.center), {reach(&Vector3::x), reach(&Vector3::y), reach(&Vector3::z)}};
}

void ObjectRenderer::Visit(Fields& fields) {
  fields("materials", SharedMaterials);
  fields("color", BaseColor);
  fields("sortingOrder", SortingOrder);
  fields("bounds", _bounds);
}

void ObjectRenderer::OnEnable() {
  _place = s_renderers.size();
  s_renderers.push_back(this);
}

void ObjectRenderer::OnDisable() {
  // The last renderer takes the free place, so removal needs no shifting: A, B, C without A is C,
  // B. This also holds when it is the last itself.
  s_renderers.back()->_place = _place;
  s_renderers[_place] = s_renderers.back();
  s_renderers.pop_back();
}

}  // namespace game
