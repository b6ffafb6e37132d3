// Pages that explain something to the player. Each is a window of its own, so that each has a template of its own.
#pragma once

#include <cstdint>

#include "ui/guidance/tutorial_info_panel_base.h"

namespace game::tutorial {

enum class InfoPanelType : std::uint8_t {
  TutorialInfoPanel1,
  TutorialInfoPanel2,
  TutorialInfoPanel3,
  TutorialInfoPanel4,
  TutorialInfoPanel5,
  TutorialInfoPanel6,
  TutorialInfoPanel7,
  TutorialInfoPanel8,
  TutorialInfoPanel9,
  TutorialInfoPanel10,
  TutorialInfoPanel11,
  TutorialInfoPanel12,
  TutorialInfoPanel13,
};

Type TypeOfInfoPanel(InfoPanelType panel);
void RegisterInfoPanels();

}  // namespace game::tutorial
