/*
 * Finds what a signal sticks to in two rounds, squads first and then buildings. SuitableTargets
 * gathers the visible ones whose side the signal type allows, taking places from the simulation
 * and visibility from the views. Nearest then measures them from the pointer to their plates on
 * the screen and, if none is close enough, from the ground point to their places in the world. An
 * empty result means that nothing is near enough, or that no simulation is there.
 */
#include "battle/signals/signal_target.h"

#include <cmath>
#include <vector>

#include "battle/contracts/battle_hud.h"
#include "battle/contracts/rts_game.h"
#include "battle/views/gameplay_object_view.h"
#include "battle/views/pooled_entity_view_updater.h"
#include "platform/lockstep/session.h"
#include "platform/lockstep/transform.h"
#include "platform/lockstep_view/conversions.h"
#include "platform/scene/space_math.h"
#include "platform/ui/screen.h"
#include "simulation/buildings/building.h"
#include "simulation/flow/players.h"
#include "simulation/flow/teams.h"
#include "simulation/squads/squad.h"

namespace game::signals {
namespace {

using Entry = battle::TeamSignalizationConfig::Entry;

template <class Kind>
std::vector<SignalTarget> SuitableTargets(const lockstep::Frame& frame, lockstep::PlayerRef player,
                                          const Entry& entry) {
  const auto updater = BattleServices::Get<views::PooledEntityViewUpdater>();
  std::vector<SignalTarget> targets;
  for (const auto [entity, kind, place, team] :
       frame.Filter<Kind, lockstep::Transform3D, simulation::TeamComponent>()) {
    // Own team and enemies have separate switches, so a type may stick to one side and pass over
    // the other.
    const bool sticks =
        simulation::IsPlayerInTeam(frame, player, team.index) ? entry.IsTeamStickable : entry.IsEnemyStickable;
    const auto view = sticks ? updater->template GetView<views::GameplayObjectView>(entity) : nullptr;
    if (view && view->IsVisibleOnMap())
      targets.push_back({view, {ToFloat(place.position.x), ToFloat(place.position.z)}});
  }
  return targets;
}

// When several are equally near, the first one is taken.
template <class Measure>
std::optional<SignalTarget> Nearest(const std::vector<SignalTarget>& targets, float radius, Measure distanceTo) {
  std::optional<SignalTarget> nearest;
  float best = HUGE_VALF;
  for (const auto& target : targets) {
    const float distance = distanceTo(target);
    // A distance of exactly the radius still counts. An infinite one fails against the starting
    // best, which is infinite too.
    if (distance > radius || distance >= best) continue;
    best = distance;
    nearest = target;
  }
  return nearest;
}

}  // namespace

std::optional<SignalTarget> FindSignalTarget(const battle::TeamSignalizationConfig& config, SignalType signalType,
                                             Vector2 pointerPosition, Vector2 groundPoint) {
  const auto battle = BattleServices::Get<battle::IRTSGame>();
  if (!battle->SimGame()) return std::nullopt;
  const auto& frame = battle->SimGame()->VerifiedFrame();
  const auto& entry = config.GetEntry(signalType);

  const auto toPlate = [&, hud = battle::IBattleHud::Find()](const SignalTarget& target) {
    const auto plate = hud ? hud->TryGetPlatePosition(*target.view) : std::nullopt;
    // Without a HUD or a plate the target drops out here, but it can still win by its place on the
    // ground.
    if (!plate) return HUGE_VALF;
    const auto offset = *plate - pointerPosition;
    // Measured in parts of the screen, so the radius holds at any resolution: on 1920 x 1080, 96
    // pixels across and 54 down are 0.05 each, about 0.07 together.
    return std::hypot(offset.x / Screen::Size().x, offset.y / Screen::Size().y);
  };
  const auto onGround = [&](const SignalTarget& target) { return Distance(target.position, groundPoint); };
  const auto pick = [&](const std::vector<SignalTarget>& targets) {
    const auto byPlate = Nearest(targets, config.ShieldStickRadius, toPlate);
    return byPlate ? byPlate : Nearest(targets, config.EntityStickRadius, onGround);
  };
  // A squad within either radius wins even over a building whose plate is right under the pointer.
  const auto squad = pick(SuitableTargets<simulation::Squad>(frame, battle->Player(), entry));
  return squad ? squad : pick(SuitableTargets<simulation::Building>(frame, battle->Player(), entry));
}

}  // namespace game::signals
