/*
 * Binds the looks of a squad's two deployment modes to their named fields, and hands them out for
 * squads that can deploy.
 */
#include "battle/views/deployment_looks.h"

#include "battle/views/squad_view.h"

namespace game::views {

void DeploymentModeConfig::Visit(Fields& fields) {
  fields("shieldAmmoIcon", shieldAmmoIcon);
  fields("icon", icon);
  fields("titleTerm", titleTerm);
  fields("descriptionTerm", descriptionTerm);
  fields("tooltipTitleTerm", tooltipTitleTerm);
  fields("tooltipDescTerm", tooltipDescTerm);
}

void UnitDeploymentButtonVisualConfig::Visit(Fields& fields) {
  fields("deployedModeConfig", deployedModeConfig);
  fields("defaultModeConfig", defaultModeConfig);
}

void UnitDeploymentButtonVisualConfigComponent::Visit(Fields& fields) { fields("config", config); }

// The result is also null when the component is there but its config isn't set, so callers need to
// test only the result.
Ref<UnitDeploymentButtonVisualConfig> DeploymentLooksOf(const SquadView& squad) {
  const auto looks = squad.GetComponent<UnitDeploymentButtonVisualConfigComponent>();
  return looks && squad.CanDeploy() ? looks->config : nullptr;
}

}  // namespace game::views
