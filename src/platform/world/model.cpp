/*
 * Builds a named model as a tree of child objects, one for each part of its shape, with a
 * MeshRenderer where the part has a mesh. Build runs when the name changes, or in Validate when
 * there are no parts yet. The parts and renderers it collects serve FindPart and the property
 * setters afterwards.
 */
#include "platform/world/model.h"

#include <utility>

#include "platform/scene/game_object.h"
#include "platform/scene/space_math.h"
#include "platform/world/models.h"

namespace game {
namespace {

Ref<Transform> FindBelow(const Transform& parent, std::string_view name) {
  for (auto* const child : parent.ChildList()) {
    // The name is compared before the check for a nested model, so such a child can be found
    // itself, but nothing below it.
    if (child->Name() == name) return child;
    if (child->GetComponent<Model>()) continue;  // its parts are its own
    if (const auto found = FindBelow(*child, name)) return found;
  }
  return {};
}

}  // namespace

void Model::SetModel(std::string name) {
  if (name == _name) return;
  _name = std::move(name);
  Build();
}

Ref<Transform> Model::FindPart(std::string_view name) const {
  for (const auto& part : _parts)
    if (part && part->Name() == name) return part;
  return {};
}

void Model::SetTeamColor(const Color& color) {
  static const PropertyId kColor("_Color");
  SetProperty(kColor, color);
}

void Model::SetDamage(float factor) {
  static const PropertyId kDamageFactor("_DamageFactor");
  SetProperty(kDamageFactor, factor);
}

void Model::SetProperty(PropertyId property, const PropertyValue& value) {
  for (const auto& renderer : _renderers)
    if (renderer) renderer->Properties.Set(property, value);
}

void Model::Visit(Fields& fields) {
  fields("name", _name);
  fields("closeUp", _isCloseUp);
  fields("teamColor", _teamColor);
  fields("material", _material);
  fields("parts", _parts);  // a copy takes them over and needn't build
  fields("renderers", _renderers);
}

void Model::Validate() {
  if (_parts.empty()) Build();
}

void Model::Build() {
  // Takes the meshes off but leaves the objects standing, so that parts of the same name are used
  // again below.
  for (const auto& renderer : std::exchange(_renderers, {}))
    if (renderer) renderer->SetMesh(Ref<Mesh>());
  _parts.clear();
  if (_name.empty()) return;

  const auto& shape = Models::Shape(_name);
  for (const auto& part : shape.parts) {
    const bool isTop = part.parent < 0;
    // Wraps to a huge number for a top part, so it may be used only where isTop is false. A parent
    // must come before its children in the list.
    const auto above = static_cast<std::size_t>(part.parent);
    const auto parent = isTop ? GetTransform() : _parts[above];
    auto transform = FindBelow(*GetTransform(), part.name);
    if (!transform) {
      transform = GameObject::Create(part.name, parent)->GetTransform();
      transform->GetGameObject()->Layer = GetGameObject()->Layer;
    }
    transform->SetParent(parent, Placement::Local);
    // Pivots are measured from the model, so a pivot of 3 under one of 2 becomes 1. Only top parts
    // take the scale, which their children inherit.
    transform->SetLocalPosition(isTop ? part.pivot * shape.scale : part.pivot - shape.parts[above].pivot);
    if (isTop) transform->SetLocalScale(kVectorOne * shape.scale);
    // Added before the mesh is checked, since parent numbers count parts without one too.
    _parts.push_back(transform);

    const auto mesh = Models::MeshOf(part, _isCloseUp);
    if (!mesh) continue;
    auto renderer = transform->GetComponent<MeshRenderer>();
    if (!renderer) renderer = transform->GetGameObject()->AddComponent<MeshRenderer>();
    renderer->SetMesh(mesh);
    renderer->TeamColor = _teamColor;
    renderer->CastsShadow = !shape.isFlat;
    // Only the first renderer paints a shadow, for the whole model.
    renderer->LowShadow = _renderers.empty() ? shape.lowShadow : PaintedShadow::None;
    if (_material && !renderer->SharedMaterial()) renderer->SetSharedMaterial(_material);
    _renderers.push_back(renderer);
  }
}

}  // namespace game
