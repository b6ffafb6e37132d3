/*
 * Tells the container and the component registry what a battle session needs. Two small services
 * live here in full, as others reach them through their interfaces alone: a counter of battles and
 * a keeper of the profile from before the battle.
 */
#include "battle/session/registration.h"

#include "battle/contracts/map_settings_holder.h"
#include "battle/contracts/sim_context.h"
#include "battle/session/gameplay_stopwatch.h"
#include "battle/session/grass_orientation_switcher.h"
#include "battle/session/root_battle_state.h"
#include "battle/session/rts_game.h"
#include "battle/session/session_context.h"
#include "battle/statistics/match_statistics_collector.h"
#include "framework/controllers_tree/controller_registration.h"
#include "platform/lockstep_view/entity_view_updater.h"
#include "platform/scene/component_classes.h"
#include "protomodel/player/profile.h"

namespace game::session {
namespace {

using protomodel::player::Profile;

// The count starts at zero with the object and is not stored anywhere else.
class SessionContextProvider final : public Implements<ISessionContextProvider> {
 public:
  std::int32_t BattlesCount() const override { return _battlesCount; }
  void IncrementBattlesCounter() override { ++_battlesCount; }

 private:
  std::int32_t _battlesCount = 0;
};

class ProfileSnapshotCreator final : public Implements<IProfileSnapshotCreator> {
 public:
  void SnapshotBeforeBattle(const Profile& profile) override {
    // The copy keeps later changes of the profile's own fields out of the snapshot. A new snapshot
    // replaces the pointer, so whoever holds the earlier one keeps the old data.
    _profileBeforeBattle = std::make_shared<Profile>(profile);
  }
  std::shared_ptr<Profile> GetProfileBeforeBattle() const override { return _profileBeforeBattle; }

 private:
  // Null until the first snapshot is taken.
  std::shared_ptr<Profile> _profileBeforeBattle;
};

}  // namespace

void RegisterBattleSession(ContainerBuilder& builder) {
  lockstep::RegisterEntityViewClasses();
  ComponentClasses::Register<RTSGame, GameplayStopwatch, GrassOrientationSwitcher, battle::MapSettingsHolder>();
  RegisterController<RootBattleState>(builder);
  RegisterController<RootBattleLoadingState>(builder);
  builder.Register<battle::SimContext>(Lifetime::Singleton).AsImplementedInterfaces();
  // As a singleton, so that whoever raises the count and whoever reads it share one object. The
  // same holds for the profile snapshot below.
  builder.Register<SessionContextProvider>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<ProfileSnapshotCreator>(Lifetime::Singleton).AsImplementedInterfaces();
  statistics::RegisterMatchStatistics(builder);
}

}  // namespace game::session
