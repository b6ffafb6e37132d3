// Shows on a building's model which side owns it.
#pragma once

#include <vector>

#include "platform/scene/game_object.h"

namespace game {
class ObjectRenderer;
struct TeamMaterialConfig;
}  // namespace game

namespace game::views {

class CustomizationRenderMaterial final : public Component {
 public:
  void ApplyFlag(bool isLocalPlayer, const TeamMaterialConfig* config) const;
  void ApplyColor(const Color& color);

  void Visit(Fields& fields) override;

 private:
  Ref<ObjectRenderer> _flagRenderer;
  std::vector<Ref<ObjectRenderer>> _colorRenderers;  // when empty, the meshes below it
};

// Stands beside a particle system.
class CustomizationParticleMaterial final : public Component {
 public:
  void Apply(bool isLocalPlayer) const;

  void Visit(Fields& fields) override;

 private:
  Ref<TeamMaterialConfig> _config;
};

// Stands on the root of a building's model.
class CustomizationBuilding final : public Component {
 public:
  void Apply(bool isOwnedByTeam, const TeamMaterialConfig* config, const Color& color) const;

  void Visit(Fields& fields) override;

 private:
  std::vector<Ref<CustomizationRenderMaterial>> _scripts;
  std::vector<Ref<CustomizationParticleMaterial>> _particle;
};

}  // namespace game::views
