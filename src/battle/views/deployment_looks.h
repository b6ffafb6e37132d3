// Looks of the two modes of a squad that deploys, on its plate and on the HUD's switch.
#pragma once

#include <string>

#include "platform/graphics/sprite.h"
#include "platform/scene/component.h"

namespace game::views {

class SquadView;

struct DeploymentModeConfig {
  Ref<Sprite> shieldAmmoIcon;  // on the plate while the squad is in this mode; may be null
  Ref<Sprite> icon;            // on the button that leads to this mode
  std::string titleTerm;
  std::string descriptionTerm;
  std::string tooltipTitleTerm;  // these two say why the button is inactive
  std::string tooltipDescTerm;

  void Visit(Fields& fields);
};

struct UnitDeploymentButtonVisualConfig {
  DeploymentModeConfig deployedModeConfig;
  DeploymentModeConfig defaultModeConfig;

  const DeploymentModeConfig& Mode(bool isDeployed) const {
    return isDeployed ? deployedModeConfig : defaultModeConfig;
  }
  void Visit(Fields& fields);
};

// Stands beside a squad's view.
class UnitDeploymentButtonVisualConfigComponent final : public Component {
 public:
  Ref<UnitDeploymentButtonVisualConfig> config;

  void Visit(Fields& fields) override;
};

// Null for a squad that doesn't deploy, or has no looks for it.
Ref<UnitDeploymentButtonVisualConfig> DeploymentLooksOf(const SquadView& squad);

}  // namespace game::views
