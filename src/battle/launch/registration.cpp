/*
 * Registers what the launch of a battle needs: the container gets the session, the relay access
 * and the launch services, while the voice and replay classes are registered apart from it.
 */
#include "battle/launch/registration.h"

#include "battle/launch/battle_modifiers_config.h"
#include "battle/launch/new_tutorial_battle_launcher.h"
#include "battle/launch/runtime_config_builder.h"
#include "battle/launch/session_replay_load_controller.h"
#include "battle/online/relay_access.h"
#include "battle/session/registration.h"
#include "battle/sound/voice_manager.h"
#include "framework/feature_flags/feature_flags.h"
#include "platform/core/container.h"
#include "platform/scene/component_classes.h"

namespace game::launch {

void RegisterBattleLaunch(ContainerBuilder& builder) {
  session::RegisterBattleSession(builder);
  online::RegisterRelayAccess(builder);
  sound::RegisterVoiceClasses();
  ComponentClasses::Register<RTSGameReplayController>();
  builder.Register<BattleModifiersConfig>(Lifetime::Singleton).AsImplementedInterfaces();
  // Known by its own type, as the tutorial launcher asks for it; one instance, because Initialize
  // leaves state that later calls read.
  builder.Register<RuntimeConfigBuilder>(Lifetime::Singleton);
  builder.Register<NewTutorialBattleLauncher>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game::launch
