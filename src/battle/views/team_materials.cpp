/*
 * Dresses a building in its owner's look: CustomizationBuilding hands the side, the shared
 * materials and a colour to the components in its lists, where flags and particles swap a shared
 * material through SetSideMaterial and the colour goes into renderer properties.
 */
#include "battle/views/team_materials.h"

#include "battle/views/view_helpers.h"
#include "platform/world/mesh_renderer.h"
#include "platform/world/particle_system.h"
#include "ui/visual/building_looks.h"

namespace game::views {
namespace {

// An enemy gets the first of the enemy materials, whichever enemy he is; with no renderer, config
// or enemy material the old one stays.
void SetSideMaterial(Ref<ObjectRenderer> renderer, bool isLocalPlayer, const TeamMaterialConfig* config) {
  if (!renderer || !config) return;
  if (isLocalPlayer)
    renderer->SetSharedMaterial(config->player);
  else if (!config->materialsPerEnemies.empty())
    renderer->SetSharedMaterial(config->materialsPerEnemies.front());
}

}  // namespace

void CustomizationRenderMaterial::Visit(Fields& fields) {
  fields("_flagRenderer", _flagRenderer);
  fields("_colorRenderers", _colorRenderers);
}

void CustomizationRenderMaterial::ApplyFlag(bool isLocalPlayer, const TeamMaterialConfig* config) const {
  SetSideMaterial(_flagRenderer, isLocalPlayer, config);
}

void CustomizationRenderMaterial::ApplyColor(const Color& color) {
  // The meshes found are kept, so one added below later isn't coloured.
  if (_colorRenderers.empty())
    for (const auto& mesh : GetComponentsInChildren<MeshRenderer>(true)) _colorRenderers.emplace_back(mesh);
  for (const auto& renderer : _colorRenderers) renderer->Properties.Set(properties::kColor, color);
}

void CustomizationParticleMaterial::Visit(Fields& fields) { fields("_config", _config); }

void CustomizationParticleMaterial::Apply(bool isLocalPlayer) const {
  // A config without enemy materials leaves the particles alone, even the local player's.
  if (_config && !_config->materialsPerEnemies.empty())
    SetSideMaterial(GetComponent<ParticleRenderer>(), isLocalPlayer, _config.Get());
}

void CustomizationBuilding::Visit(Fields& fields) {
  fields("_scripts", _scripts);
  fields("_particle", _particle);
}

void CustomizationBuilding::Apply(bool isOwnedByTeam, const TeamMaterialConfig* config, const Color& color) const {
  for (const auto& script : _scripts) {
    script->ApplyFlag(isOwnedByTeam, config);
    script->ApplyColor(color);
  }
  // Particles use the config of their own component, not the one passed here.
  for (const auto& particle : _particle) particle->Apply(isOwnedByTeam);
}

}  // namespace game::views
