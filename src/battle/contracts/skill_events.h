// Events between the HUD's buttons, the aiming controls and the zones on the map, about a general's skill or a recruit
// that needs a target. These events travel on the interface's bus; see UIService.
#pragma once

#include <climits>
#include <functional>

#include "platform/scene/math.h"
#include "ui/windows/ui_events.h"

namespace game::simulation {
struct SkillData;
}
namespace game::hud {
class SkillButtonBase;
}

namespace game::battle {

// The player begins to use a skill.
struct OnGeneralSkillUseClick final : IUIControllerEvent {
  const simulation::SkillData* skillData = nullptr;
  std::function<void()> callback;  // to be called once the skill's command is sent
  Ref<hud::SkillButtonBase> button;
  void Reset() override {
    skillData = nullptr;
    callback = nullptr;
    button = {};
  }
};

struct OnGeneralSkillCancelClick final : IUIControllerEvent {
  void Reset() override {}
};

struct GeneralSkillEvent : IUIControllerEvent {
  int skillIdx = INT_MIN;  // the skill's place in the general's list
  void Reset() override { skillIdx = INT_MIN; }
};
struct OnGeneralSkillConfirmed final : GeneralSkillEvent {};
struct OnGeneralSkillEnoughBattlePoints final : GeneralSkillEvent {};
struct OnGeneralSkillReady final : GeneralSkillEvent {};

struct RecruitmentTargetingNeededEvent final : IUIControllerEvent {
  void Reset() override {}
};

struct RecruitmentTargetingCancelledEvent final : IUIControllerEvent {
  void Reset() override {}
};

struct RecruitmentTargetingConfirmedEvent final : IUIControllerEvent {
  Vector3 target;
  void Reset() override { target = {}; }
};

}  // namespace game::battle
