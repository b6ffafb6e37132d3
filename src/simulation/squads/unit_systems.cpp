/*
 * Carries units and squads from creation to destruction. New units are marked alive; the unit
 * update then destroys dead ones and runs the behaviour of those with a valid squad and leader,
 * while the squad update recalculates the squads. A squad found dead after its recalculation is
 * reported and destroyed only at the next update. A heal signal merely sets restoreRequested,
 * which a later squad update acts on in a verified frame.
 */
#include "simulation/squads/unit_systems.h"

#include "platform/core/format.h"
#include "platform/lockstep/culling_system.h"
#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/behaviour/behaviour.h"
#include "simulation/flow/globals.h"
#include "simulation/flow/players.h"
#include "simulation/model/runtime_player.h"
#include "simulation/movement/movable.h"
#include "simulation/scenario/events.h"
#include "simulation/scenario/need_events.h"
#include "simulation/scenario/tags.h"
#include "simulation/squads/events.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_data.h"
#include "simulation/squads/squad_life.h"
#include "simulation/squads/squad_lookup.h"
#include "simulation/weapons/damager.h"

namespace game::simulation {
namespace {

// Card and player are both needed to describe the loss; without either, an error is logged and
// neither event is sent. A missing RuntimePlayer or squad asset is tolerated: its value goes out
// as 0.
void ReportLoss(Frame& frame, EntityRef entity, const Squad& squad, PlayerRef player) {
  const auto* const card = frame.Get<MetaInfo>(entity);
  if (!card) return frame.Log(Severity::Error, Format("{0} is missing @{1}", "MetaInfo", entity));
  if (!player) return frame.Log(Severity::Error, Format("{0}.{1} @{2}", "PlayerRef", "None", entity));
  if (const auto* const tag = frame.Get<TutorialStringTag>(entity))
    frame.Raise<EventSquadDestroyedTriggerEvent>(tag->tag);
  const auto* const data = frame.Find(squad.assetConf);
  const auto* const setup = frame.PlayerData<RuntimePlayer>(player);
  SendNeedEvent(frame, NeedType::SquadDestroyed,
                {.value = 1,
                 .value2 = card->idHashcode,
                 .value3 = setup ? setup->nation : 0,
                 .value4 = data ? static_cast<std::int32_t>(data->UnitType) : 0,
                 .value5 = squad.tier,
                 .playerRef = player,
                 .entityRef = entity});
}

// The squad is read from the entity's own component, so the report and the death event come before
// Destroy. Without a PlayerComponent it is still counted and destroyed, only not reported.
void EndSquad(Frame& frame, EntityRef entity, const Squad& squad) {
  const auto* const owner = frame.Get<PlayerComponent>(entity);
  if (frame.IsVerified() && owner) ReportLoss(frame, entity, squad, owner->value);
  ++frame.Globals<Globals>().killedSquadsCount;
  frame.Raise<EventOnSquadDeath>(entity);
  frame.Destroy(entity);
  SendNeedEvent(frame, NeedType::AvailableSquads);
}

}  // namespace

void UnitSystemAdd::OnAdded(Frame& frame, EntityRef entity, Unit& unit) {
  // UnitSystem destroys a unit whose isAlive is false, so this has to be set before its update
  // reaches the unit.
  unit.isAlive = true;
  if (auto* const movable = frame.Get<Movable>(entity)) movable->stats.movement.moveSpeedMaxFactor = 1;
  auto* const damager = frame.Get<Damager>(entity);
  if (!damager) return;
  const auto* const data = frame.Find(unit.assetConf);
  damager->agroRange = data ? data->AgroRange : 0;
  damager->enabled = true;
}

void UnitSystem::Update(Frame& frame) {
  const auto& culling = CullingSystem::Of(frame);
  for (auto [entity, unit, transform] : frame.Filter<Unit, Transform3D>()) {
    if (!unit.isAlive) {
      // In predicted frames a dead unit stays but does nothing. The branch stands before the
      // culling check, so that culled units are removed too.
      if (frame.IsPredicted()) continue;
      UpdateBeforeUnitDestroy(frame, unit.squad, entity);
      unit.squad = {};
      frame.Raise<EventOnUnitDestroy>(entity);
      frame.Destroy(entity);
      continue;
    }
    if (culling.IsCulled(entity)) continue;
    const auto* const squad = frame.IsValid(unit.squad) ? frame.Get<Squad>(unit.squad) : nullptr;
    if (!squad || !frame.IsValid(squad->leader)) continue;
    if (auto* const damager = frame.Get<Damager>(entity))
      if (const auto* const data = frame.Find(squad->assetConf)) damager->assetAttackPriority = data->AttackPriority;
    StateMachine::Update(frame, entity, frame.DeltaTime());
  }
}

void SquadSystem::Update(Frame& frame) {
  for (auto [entity, squad, transform] : frame.Filter<Squad, Transform3D>()) {
    if (!squad.isAlive) {
      EndSquad(frame, entity, squad);
      continue;
    }
    if (!frame.IsValid(squad.leader)) squad.leader = {};
    // Both are taken before the recalculation to compare with afterwards: a fall from 60 to 40
    // raises the damage event, an unchanged 40 does not.
    const auto health = squad.health;
    const bool wasDamaged = squad.IsDamaged();
    RecalculateValues(frame, squad, false);
    if (squad.health < health) frame.Raise<EventOnSquadDamaged>(entity);
    if (!squad.isAlive) continue;  // it ends in the next tick

    // In a frame that is not verified the request stays set for a later update, unless the squad
    // has just stopped being damaged.
    if (squad.restoreRequested && frame.IsVerified()) {
      TrySpawnDeadUnits(frame, entity);
      squad.restoreRequested = false;
    }
    if (wasDamaged && !squad.IsDamaged()) {
      squad.restoreRequested = false;
      frame.Raise<EventOnSquadHealed>(entity);
    }
    if (const auto* const leader = frame.Get<Transform3D>(squad.leader)) transform.position = leader->position;
  }
}

void SquadSystem::OnHeal(Frame& frame, EntityRef entity) {
  auto* const squad = SquadOf(frame, entity);
  if (squad && squad->IsDamaged()) squad->restoreRequested = true;
}

}  // namespace game::simulation
