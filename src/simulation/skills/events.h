// Events of skills, buffs and bots, for views and the HUD.
#pragma once

#include "platform/lockstep/event.h"
#include "simulation/model/values.h"
#include "simulation/skills/skill_input.h"

namespace game::simulation {

// A declaration is enough here, as the type only serves as the argument of an AssetRef below.
struct ProjectileBuffData;

struct EventOnSkillActivated : FrameEvent {
  static constexpr bool kVerifiedOnly = true;
  PlayerRef player;
  std::int32_t idHashcode = 0;
  SkillInput skillInput;
};

// Raised by ActivateSquadSkillCommand for the squad whose skill was used, after its cooldown has
// been set.
struct EventSquadSkillActivated : FrameEvent {
  static constexpr bool kVerifiedOnly = true;
  EntityRef squadRef;
};

struct EventDelayedSpawnSkillStarted : FrameEvent {
  static constexpr bool kVerifiedOnly = true;
  EntityRef squadRef;
};

struct EventDelayedSpawnSkillFinished : FrameEvent {
  static constexpr bool kVerifiedOnly = true;
  EntityRef squadRef;
};

struct EventOnProjectileBuffApplied : FrameEvent {
  static constexpr bool kVerifiedOnly = true;
  AssetRef<ProjectileBuffData> projectileBuffDataRef;
  EntityRef targetRef;
};

// These two carry no data of their own and, unlike the other events here, don't set kVerifiedOnly.
struct EventBotActivated : FrameEvent {};
struct EventBotDeactivated : FrameEvent {};

struct EventSurrenderedPlayerBotActivated : FrameEvent {
  static constexpr bool kVerifiedOnly = true;
  Padded<PlayerRef> player;
};

}  // namespace game::simulation
