/*
 * Moves the battle from state to state and switches systems to match. ChangeGameState does the
 * work; other code reaches it by sending ISignalOnGameStateChanged, which GameStateSystem
 * receives. The first player's data leads to Ready, and Update starts the battle once each player
 * has an avatar. DefeatIfLostSystem asks for Ending by the same signal, while the other two
 * systems keep the clock and the lifetimes of squads.
 */
#include "simulation/flow/game_state_system.h"

#include "platform/lockstep/frame.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/detection_systems.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/victory_points_systems.h"
#include "simulation/flow/events.h"
#include "simulation/flow/globals.h"
#include "simulation/flow/players.h"
#include "simulation/model/runtime_config.h"
#include "simulation/scenario/need_events.h"
#include "simulation/squads/events.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_orders.h"
#include "simulation/squads/unit.h"

namespace game::simulation {
namespace {

bool IsFlagEnabled(const Frame& frame, FlagModifierKey key) {
  return frame.Setup<RuntimeConfig>().GlobalBattleModifiers.IsFlagEnabled(key);
}

// A further system that takes victory points has to be named here, or DisableVictoryPoints
// wouldn't keep it off.
bool IsAboutVictoryPoints(const System& system) {
  return dynamic_cast<const VictoryPointsSystem*>(&system) || dynamic_cast<const VPDeductingPerPointSystem*>(&system);
}

void SwitchBattleStateSystems(Frame& frame, bool on) {
  const bool hasVictoryPoints = !IsFlagEnabled(frame, FlagModifierKey::DisableVictoryPoints);
  for (const auto* const system : frame.Systems()) {
    if (!dynamic_cast<const IBattleStateSystem*>(system)) continue;
    // Switching on still disables the victory point systems if the flag is set. Systems without
    // the IBattleStateSystem interface are left as they are.
    if (on && (hasVictoryPoints || !IsAboutVictoryPoints(*system)))
      frame.Enable(*system);
    else
      frame.Disable(*system);
  }
}

void DestroyWorld(Frame& frame) {
  constexpr int kDestroyedAtOnce = 200;
  int count = 0;
  for (const auto entity : frame.Entities()) {
    // An entity in the list may already have gone along with one destroyed before it.
    if (!frame.IsValid(entity)) continue;
    // Raised before Destroy, while the unit still exists.
    if (frame.Has<Unit>(entity)) frame.Raise<EventOnUnitDestroy>(entity);
    frame.Destroy(entity);
    // Commits in batches: with 450 entities, after the 200th and the 400th.
    if (++count % kDestroyedAtOnce == 0) frame.Commit();
  }
}

void ChangeGameState(Frame& frame, GameState state) {
  auto& globals = frame.Globals<Globals>();
  // The signal sent below comes back through OnGameStateChanged with the same state. This check,
  // with the state stored before the signal, ends that round; without it the calls would never
  // stop.
  if (globals.gameState == state) return;
  globals.gameState = state;
  switch (state) {
    case GameState::None:
    case GameState::Ready: break;
    case GameState::Init: SwitchBattleStateSystems(frame, false); break;
    case GameState::Battle: SwitchBattleStateSystems(frame, true); break;
    case GameState::Ending:
      SwitchBattleStateSystems(frame, false);
      frame.Disable<DetectionSystem>();
      break;
    case GameState::Stopped:
      for (const auto* const system : frame.Systems()) frame.Disable(*system);
      DestroyWorld(frame);
      break;
  }
  frame.Raise<EventOnGameStateChanged>(state);
  frame.Signal(&ISignalOnGameStateChanged::OnGameStateChanged, state);
  SendNeedEvent(frame, NeedType::CheckGameState, {.value = static_cast<std::int32_t>(state)});
}

}  // namespace

void GameStateSystem::OnInit(Frame& frame) {
  if (IsFlagEnabled(frame, FlagModifierKey::DestroyStrategyPoints))
    for (const auto [entity, point] : frame.Filter<VictoryPointsDebiting>()) frame.Destroy(entity);
  ChangeGameState(frame, GameState::Init);
}

void GameStateSystem::Update(Frame& frame) {
  auto& globals = frame.Globals<Globals>();
  if (frame.IsPredicted() || globals.gameState != GameState::Ready) return;
  // One player without an avatar keeps the whole battle in Ready.
  for (std::int32_t i = 0; i < frame.PlayerCount(); ++i)
    if (!globals.playerAvatarRefs.at(static_cast<std::size_t>(i))) return;
  // Sent before the change, so receivers still find the state Ready and the battle's systems not
  // yet switched on.
  frame.Signal(&ISignalOnPlayersInitialized::OnPlayersInitialized);
  ChangeGameState(frame, GameState::Battle);
  globals.gameStartFrame = frame.Number();
}

void GameStateSystem::OnPlayerDataSet(Frame& frame, PlayerRef) {
  // Relies on the order of the enumeration: only None and Init come before Ready. Data that
  // arrives later, as when a player comes back, doesn't set the battle back.
  if (frame.Globals<Globals>().gameState <= GameState::Init) ChangeGameState(frame, GameState::Ready);
}

void GameStateSystem::OnGameStateChanged(Frame& frame, GameState gameState) { ChangeGameState(frame, gameState); }

void BattleTimeSystem::Update(Frame& frame) {
  // Predicted ticks don't move the clock, so each tick counts once.
  if (frame.IsVerified()) frame.Globals<Globals>().timestampSeconds += frame.DeltaTime();
}

void DefeatIfLostSystem::Update(Frame& frame) {
  if (frame.IsPredicted()) return;
  for (const auto& team : frame.Globals<Globals>().teams) {
    if (!team.IsValid()) continue;
    int count = 0;
    int alive = 0;
    for (const auto [entity, mark, damageable, owner] : frame.Filter<DefeatIfLost, Damageable, TeamComponent>()) {
      if (owner.index != team.index) continue;
      ++count;
      alive += IsAlive(damageable);
    }
    // A team without any such building can't lose this way. With three buildings it loses when
    // count is 3 and alive is 0.
    if (count == 0 || alive > 0) continue;
    SendNeedEvent(frame, NeedType::PlayerFailGame, {.value = team.index});
    frame.Raise<EventOnPlayerDefeated>(team.index, DefeatReason::LostBuildings);
    HighlightBuilding(frame, team);
    frame.Signal(&ISignalOnGameStateChanged::OnGameStateChanged, GameState::Ending);
    // Leaves after the first loser: if both teams lose their last building in one tick, the one
    // earlier in the array is defeated.
    return;
  }
}

void AutoDestructableProcessingSystem::OnAdded(Frame&, EntityRef, AutoDestructable& component) {
  // Overwrites whatever the component brought along, so the full lifetime runs from the moment it
  // is added.
  component.LifetimeSecondsLeft = component.LifetimeSeconds;
}

void AutoDestructableProcessingSystem::Update(Frame& frame) {
  if (frame.IsPredicted()) return;
  for (auto [entity, component, squad] : frame.Filter<AutoDestructable, Squad>()) {
    component.LifetimeSecondsLeft -= frame.DeltaTime();
    // A lifetime of 0 ends at the first update.
    if (component.LifetimeSecondsLeft <= 0) Disband(frame, entity);
  }
}

}  // namespace game::simulation
