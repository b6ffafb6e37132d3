/*
 * Turns the presence of squads in trigger volumes into the state, owner and income of capture
 * points. During a tick OnTrigger3D collects the players inside in the point's capturePlayers;
 * CapturePointSystem::Update then judges that list, empties it, moves the timer by one step and
 * passes the result on to team, income and building sites. The clearing system has to run before
 * the triggers and Update after them, or both work with the presence of another tick.
 */
#include "simulation/economy/capture_point_systems.h"

#include "platform/lockstep/frame.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/buildings/building.h"
#include "simulation/economy/capture_points.h"
#include "simulation/economy/events.h"
#include "simulation/economy/player_state.h"
#include "simulation/economy/signals.h"
#include "simulation/flow/players.h"
#include "simulation/flow/statistics.h"
#include "simulation/flow/teams.h"
#include "simulation/model/runtime_config.h"
#include "simulation/scenario/need_events.h"
#include "simulation/skills/skill_data.h"
#include "simulation/skills/skill_effects.h"
#include "simulation/skills/skill_lookup.h"
#include "simulation/squads/delayed_appearing.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/unit.h"

namespace game::simulation {
namespace {

// Whether the entity has an owner and has fully arrived in the battle.
bool IsPresent(const Frame& frame, EntityRef entity) {
  return frame.Has<PlayerComponent>(entity) && !frame.Has<DelayedAppearingSquad>(entity) &&
         !frame.Has<DelayedAppearingUnit>(entity);
}

// Asks the buffs of the point, not those of the invader. A point without a BuffList is open to
// everybody present.
bool CanInvade(const Frame& frame, EntityRef point, EntityRef invader) {
  const auto* const buffs = frame.Get<BuffList>(point);
  return frame.Has<CapturePoint>(point) && IsPresent(frame, invader) &&
         !(buffs && IsEffectApplied(frame, buffs->timedBuffs, EffectType::Uncapturable));
}

EntityRef ToSquadRef(const Frame& frame, EntityRef entity) {
  const auto* const unit = frame.Get<Unit>(entity);
  return unit ? unit->squad : frame.Has<Squad>(entity) ? entity : EntityRef();
}

// The progress that a speed makes in one tick.
FP StepOf(const Frame& frame, FP speed) {
  // Without an entry for the speed the step stays as it is. A speed of 5, ticks of 0.1 s and a
  // multiplier of 0.5 make a step of 0.25.
  const auto* const mode =
      frame.Setup<RuntimeConfig>().GlobalBattleModifiers.TryFind(NumericModifierKey::CapturePointSpeed);
  const auto step = speed * frame.DeltaTime();
  return mode ? step * mode->Multiplier : step;
}

// What a skill has shown those who held the point before is lost, whichever of them has used it. A general whose skill
// shows him more sees more from his new point, too.
void PassOnVisibility(Frame& frame, EntityRef point, PlayerRef player) {
  RemoveBuffFromCapturePoint(frame, point);
  const auto* const skill = TryGetActiveSkill(frame, player, SkillType::IncreaseVisibility);
  const auto* const data = skill ? GetSkillDataByHashcode(frame, skill->idHashcode) : nullptr;
  if (!data) return;
  // The buff gets only what is left of the skill: activated at 100 s for 30 s, it lasts 20 s on a
  // point taken at 110 s.
  const auto end = skill->activateTime + data->GetDuration(frame, player).seconds;
  AddBuffToCapturePoint(frame, point, *data, frame.GameTime(), end - frame.GameTime());
}

// A point in one tick.
struct Turn {
  Frame& frame;
  EntityRef entity;
  CapturePoint& point;
  // Refers to the component in the frame, as the point does, which is how the const methods below
  // can change both.
  PlayerRef& owner;
  PlayerRef conqueror;  // the first one inside
  CaptureSteps steps;

  void TakeWhatNobodyHolds() const {
    const auto previous = point.state;
    const auto progress = AdvanceCapture(frame, {point.state, point.timer, point.capturingPlayer}, steps,
                                         point.lastConquerState, conqueror);
    point.state = progress.state;
    point.timer = progress.timer;
    point.capturingPlayer = progress.capturingPlayer;
    // Only the way out of Neutral counts as an invasion. When one side takes progress over from
    // another, the state stays Capturing and no event is raised.
    if (previous == CaptureState::Neutral && point.state == CaptureState::Capturing)
      frame.Raise<EventOnCapturePointInvaded>(entity, owner, conqueror);
    if (point.state != CaptureState::Captured) return;
    owner = conqueror;
    PassOnVisibility(frame, entity, owner);
  }

  // A fight freezes everything. Defenders or an empty point win the timer back, and attackers wear
  // it down until the point has no owner.
  void HoldOrLose(FP recovery) const {
    if (point.lastConquerState == ConquerState::Fight) return;
    if (point.lastConquerState == ConquerState::NoConquer || ArePlayersInSameTeam(frame, conqueror, owner)) {
      point.capturingPlayer = {};
      point.timer = Min(point.timer + recovery, steps.whole);
      return;
    }
    // Has to come before capturingPlayer is set. An attacker who returns before the timer is full
    // again raises no second event. The equality holds because Min above and AdvanceCapture both
    // end at exactly the whole.
    if (!point.capturingPlayer && point.timer == steps.whole)
      frame.Raise<EventOnCapturePointInvaded>(entity, owner, conqueror);
    point.capturingPlayer = conqueror;
    if (!steps.TakeOver(point.timer)) return;
    // TakeOver has already turned the rest of the tick into progress of the attacker, so the next
    // tick goes on in TakeWhatNobodyHolds.
    owner = {};
    point.state = CaptureState::Capturing;
  }
};

void TellNewState(Frame& frame, EntityRef entity, const CapturePoint& point, CaptureState previous, PlayerRef player) {
  frame.Raise<EventOnCapturePointStatusChanged>(entity, previous, point.state);
  frame.Signal(&ISignalOnCapturePointStatusChanged::OnCapturePointStatusChanged, entity);
  if (point.state == CaptureState::Captured) {
    ProcessPointCapturedStatistics(frame, entity, player);
    frame.Raise<EventOnCapturePointCaptured>(
        entity, player, GetPlayerTeamIdx(frame, player) == 1 ? point.idForFirstPlayer : point.idForSecondPlayer);
  }
  for (const auto needType : {NeedType::PointStateChanged, NeedType::CapturePointsState})
    SendNeedEvent(frame, needType, {.playerRef = player, .entityRef = entity});
}

void PassOnSites(Frame& frame, CapturePointId point, PlayerComponent newOwner, TeamComponent newTeam) {
  // Otherwise a point with no name would hand over the sites whose own capturePointId is none.
  if (point == CapturePointId::none) return;
  for (const auto [entity, site] : frame.Filter<ConstructionPoint>()) {
    if (site.capturePointId != point) continue;
    if (auto* const owner = frame.Get<PlayerComponent>(entity)) *owner = newOwner;
    if (auto* const team = frame.Get<TeamComponent>(entity)) *team = newTeam;
  }
}

}  // namespace

void CapturePointConquerorClearSystem::Update(Frame& frame) {
  for (auto [entity, conqueror] : frame.Filter<Conqueror>()) conqueror.capturePoint = {};
}

void CapturePointSystem::OnInit(Frame& frame) {
  for (auto [entity, point] : frame.Filter<CapturePoint>()) {
    point.state = CaptureState::Neutral;
    point.timer = 0;
    point.capturePointData = frame.Setup<RuntimeConfig>().capturePointDataRef;
    frame.Raise<EventOnCapturePointCreated>(entity);
  }
}

void CapturePointSystem::OnTriggerEnter3D(Frame& frame, EntityRef trigger, EntityRef other) {
  if (CanInvade(frame, trigger, other)) frame.Raise<EventOnCapturePointInvaderEnter>(trigger, other);
}

void CapturePointSystem::OnTrigger3D(Frame& frame, EntityRef trigger, EntityRef other) {
  if (!CanInvade(frame, trigger, other)) return;
  // The mark is set before cover is looked at: a squad in cover is at the point but doesn't
  // capture it.
  if (auto* const mark = frame.GetOrAdd<AtTheCapturePoint>(ToSquadRef(frame, other))) mark->capturePointRef = trigger;
  auto* const conqueror = IsTriggeredEntityInCover(frame, other) ? nullptr : TryGetConqueror(frame, other);
  if (!conqueror) return;
  conqueror->capturePoint = trigger;
  // A player is added for each entity that gets here, so the list may hold him several times.
  // GetConquerState only compares teams, so repeats change nothing.
  frame.Allocate(frame.Get<CapturePoint>(trigger)->capturePlayers).Add(frame.Get<PlayerComponent>(other)->value);
}

// Doesn't ask for Uncapturable, so squads lose their mark even if the point has become
// uncapturable meanwhile. If others of the squad are still inside, OnTrigger3D sets it again.
void CapturePointSystem::OnTriggerExit3D(Frame& frame, EntityRef trigger, EntityRef other) {
  if (!frame.Has<CapturePoint>(trigger) || !IsPresent(frame, other)) return;
  frame.Remove<AtTheCapturePoint>(ToSquadRef(frame, other));
  frame.Raise<EventOnCapturePointInvaderExit>(trigger, other);
}

void CapturePointSystem::Update(Frame& frame) {
  for (auto [entity, point, owner, team] : frame.Filter<CapturePoint, PlayerComponent, TeamComponent>()) {
    const auto* const data = frame.Find(point.capturePointData);
    if (!data) continue;
    const auto previousState = point.state;
    const auto previousOwner = owner.value;
    const auto inside = frame.Resolve(point.capturePlayers);
    // The first player and the conquer state have to be read before Clear, which empties the very
    // list they come from.
    const auto first = inside.Count() > 0 ? inside[0] : PlayerRef();
    point.lastConquerState = GetConquerState(frame, point.capturePlayers);
    inside.Clear();
    if (point.lastConquerState == ConquerState::Fight && frame.Number() % 10 == 0)
      SendNeedEvent(frame, NeedType::PointStateChanged, {.playerRef = owner.value, .entityRef = entity});

    const Turn turn{frame,
                    entity,
                    point,
                    owner.value,
                    first,
                    {.whole = data->timerMax,
                     .gain = StepOf(frame, data->timerIncreaseSpeed),
                     .loss = StepOf(frame, data->timerRecaptureSpeed),
                     .decline = StepOf(frame, data->timerDecreaseSpeed)}};
    if (point.state == CaptureState::Captured)
      turn.HoldOrLose(StepOf(frame, data->timeRecoveredSpeed));
    else
      turn.TakeWhatNobodyHolds();
    team.index = GetPlayerTeamIdx(frame, owner.value);

    // A point that has just been lost has no owner any more, so the first one inside is named
    // instead.
    if (point.state != previousState)
      TellNewState(frame, entity, point, previousState, point.state == CaptureState::Capturing ? first : owner.value);
    if (owner.value != previousOwner) frame.Raise<EventOnCapturePointOwnerChanged>(entity, previousOwner);
    if (auto* const generator = frame.Get<ResourceGenerator>(entity)) generator->enabled = bool(owner.value);
    // Sites are matched by the first side's name for the point, whoever holds it. As this runs in
    // every tick, a site added later gets the owner, too.
    PassOnSites(frame, point.idForFirstPlayer, owner, team);
  }
}

}  // namespace game::simulation
