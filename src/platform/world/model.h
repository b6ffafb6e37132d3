#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/world/mesh_renderer.h"

namespace game {

// Puts a model of content/Models under its object: each part becomes an object of the part's name, at its pivot, with
// a MeshRenderer unless it is only a point. A template that wants to refer to a part, or to hang something on it, lists
// it among the children; the model then moves that child to its place among the parts:
//
//   "TankView": { "_turret": "Model/Turret", "_firePoints": ["Model/Muzzle"], "_tracks": ["Model/Track"] },
//   "children": {
//     "Model": { "Model": { "name": "usa_tank" },
//                "children": { "Turret": {}, "Muzzle": {}, "Track": { "MeshRenderer": {} } } }
//   }
class Model final : public Component {
 public:
  Model() = default;
  explicit Model(std::string name) : _name(std::move(name)) {}

  const std::string& ModelName() const { return _name; }
  void SetModel(std::string name);  // parts of the same name stay the same objects

  Ref<Transform> FindPart(std::string_view name) const;  // null when the model has no such part
  std::span<const Ref<MeshRenderer>> Renderers() const { return _renderers; }

  // These write the property blocks of all parts.
  void SetTeamColor(const Color& color);
  void SetDamage(float factor);
  void SetProperty(PropertyId property, const PropertyValue& value);

  void Visit(Fields& fields) override;

 protected:
  void Validate() override;

 private:
  void Build();

  std::string _name;
  bool _isCloseUp = false;  // has fine meshes in Low quality too
  Color _teamColor{0.9f, 0.9f, 0.88f, 1};
  Ref<Material> _material;
  std::vector<Ref<Transform>> _parts;
  std::vector<Ref<MeshRenderer>> _renderers;
};

}  // namespace game
