/*
 * Measures objects by the world boxes of their renderers and reads or writes the transparency of
 * materials. GetBounds falls back on the children when the object itself has no box, and calls
 * itself for those without a renderer.
 */
#include "framework/scene/render_extensions.h"

namespace game {
namespace {

const PropertyId& ColorProperty() {
  static const PropertyId id("_Color");
  return id;
}

const PropertyId& AlphaProperty() {
  static const PropertyId id("_Alpha");
  return id;
}

}  // namespace

Bounds GetRenderBounds(Ref<GameObject> object) {
  const auto renderer = object->GetComponent<ObjectRenderer>();
  return renderer ? renderer->WorldBounds() : Bounds();
}

Bounds GetBounds(Ref<GameObject> object) {
  auto bounds = GetRenderBounds(object);
  if (bounds.extents.x != 0) return bounds;
  // Starts from an empty box at the object's own position, so that point always lies within the
  // result. A child with a renderer adds its own box only.
  bounds = {object->GetTransform()->Position(), {}};
  for (const auto& child : object->GetTransform()->Children()) {
    const auto part = child->GetGameObject();
    bounds.Encapsulate(part->GetComponent<ObjectRenderer>() ? GetRenderBounds(part) : GetBounds(part));
  }
  return bounds;
}

void SetColorAlpha(Material& material, float alpha) {
  auto color = material.Get<Color>(ColorProperty());
  color.a = alpha;
  material.Set(ColorProperty(), color);
}

void SetAlpha(Material& material, float alpha) { material.Set(AlphaProperty(), alpha); }
float GetAlpha(const Material& material) { return material.Get<float>(AlphaProperty()); }

}  // namespace game
