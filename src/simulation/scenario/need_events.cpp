/*
 * Turns what happens in a battle into need events, which all leave through SendNeedEvent as one
 * kind of frame event. The senders read components of the frame, fill a SimNeedParam by the kind
 * of need and change no state. When a component that the parameter needs is absent, they send
 * nothing and give no error.
 */
#include "simulation/scenario/need_events.h"

#include "platform/lockstep/frame.h"
#include "simulation/covers/cover.h"
#include "simulation/flow/teams.h"
#include "simulation/scenario/events.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_data.h"
#include "simulation/squads/squad_lookup.h"
#include "simulation/squads/unit.h"
#include "simulation/weapons/custom_hit.h"

namespace game::simulation {
namespace {

// Describes the victim's side: player, card and entity are those of the unit that was hit, while
// isCoverable is passed in and tells about the shooter. The value stays 0.
void SendNoDamageEvent(Frame& frame, const CustomHit& hit, bool isCoverable) {
  const auto* const unit = frame.Get<Unit>(hit.victimRef);
  const auto* const owner = frame.Get<PlayerComponent>(hit.victimRef);
  if (!unit || !owner) return;
  const auto* const card = frame.Get<MetaInfo>(unit->squad);
  const auto* const data = SquadDataOf(frame, unit->squad);
  if (!card || !data) return;
  SendNeedEvent(frame, NeedType::MakeNoDamage,
                {.value2 = card->idHashcode,
                 .value3 = isCoverable,
                 .value4 = static_cast<std::int32_t>(data->UnitType),
                 .playerRef = owner->value,
                 .entityRef = hit.victimRef});
}

}  // namespace

void SendNeedEvent(Frame& frame, NeedType needType, const SimNeedParam& param) {
  frame.Raise<EventOnNeedEventSent>(needType, param);
}

// Teammates get the same number: with 500 points at the start and 420 now, each is sent 80. A
// player whose team isn't found is skipped.
void SendTookVictoryPointsEvent(Frame& frame) {
  for (const auto [entity, avatar, owner, ownTeam] : frame.Filter<PlayerAvatar, PlayerComponent, TeamComponent>())
    if (const auto* const team = TryGetTeam(frame, ownTeam.index))
      SendNeedEvent(
          frame, NeedType::TookVictoryPoints,
          {.value = (team->state.initialVictoryPoints - team->state.victoryPoints).ToInt(), .playerRef = owner.value});
}

void SendMadeDamageEvent(Frame& frame, const CustomHit& hit) {
  const auto* const owner = frame.Get<PlayerComponent>(hit.shooterRef);
  const auto* const unit = frame.Get<Unit>(hit.shooterRef);
  const auto* const card = unit ? frame.Get<MetaInfo>(unit->squad) : nullptr;
  if (!owner || !card) return;
  const bool isCoverable = frame.Has<Coverable>(hit.shooterRef);
  // Tests the exact number: a damage of 0.4 doesn't count as none, though its value below becomes
  // 0. At zero both events go out, this one first.
  if (hit.finalDamage == 0) SendNoDamageEvent(frame, hit, isCoverable);
  SendNeedEvent(frame, NeedType::MakeDamage,
                {.value = hit.finalDamage.ToInt(),
                 .value2 = card->idHashcode,
                 .value3 = isCoverable,
                 .playerRef = owner->value,
                 .entityRef = hit.shooterRef});
  // Carries no parameter, so it only says that conditions on health are worth testing again.
  SendNeedEvent(frame, NeedType::HealthChanged);
}

}  // namespace game::simulation
