/*
 * Holds the arithmetic of capturing, apart from the systems that apply it. GetConquerState reduces
 * the players inside to nobody, one side or a fight, and AdvanceCapture uses this with the steps
 * of the tick to compute the next progress of a place without an owner. It takes and returns
 * progress by value, so the caller has to store the result. The other functions answer what a
 * squad is capturing and how a point looks to one side.
 */
#include "simulation/economy/capture_points.h"

#include <algorithm>

#include "platform/core/errors.h"
#include "platform/lockstep/frame.h"
#include "platform/lockstep/physics/physics_system.h"
#include "simulation/covers/cover.h"
#include "simulation/economy/resource_package.h"
#include "simulation/flow/teams.h"
#include "simulation/squads/unit.h"

namespace game::simulation {
namespace {

// Returns the entity's own component or, when it has none, that of its squad.
template <class T, class AnyFrame>
auto* GetOrOfSquad(AnyFrame& frame, EntityRef entity) {
  // The type of the frame is a parameter so that a const frame gives a const component and a
  // mutable one a component that can be changed. The entity's own component wins over the squad's.
  auto* const own = frame.template Get<T>(entity);
  const auto* const unit = frame.template Get<Unit>(entity);
  return own || !unit ? own : frame.template Get<T>(unit->squad);
}

}  // namespace

CaptureExtendedState GetExtendedCaptureState(const CapturePoint& point, bool isMyPlayerHoldPoint) {
  using enum CaptureExtendedState;
  // A fight outranks the state, so a point that is captured but fought over shows as a fight.
  if (point.lastConquerState == ConquerState::Fight) return isMyPlayerHoldPoint ? EnemyFighting : Fighting;
  switch (point.state) {
    case CaptureState::Neutral: return Neutral;
    case CaptureState::Capturing: return isMyPlayerHoldPoint ? Capturing : EnemyCapturing;
    case CaptureState::Captured: return isMyPlayerHoldPoint ? Captured : EnemyCaptured;
  }
  throw ArgumentOutOfRangeException("state");
}

CaptureExtendedState GetExtendedCaptureState(const Frame& frame, const CapturePoint& point, PlayerRef holder,
                                             PlayerRef me) {
  return GetExtendedCaptureState(point, ArePlayersInSameTeam(frame, holder, me));
}

bool Conqueror::IsConqueringCapturePoint(const Frame& frame) const {
  const auto* const point = frame.IsValid(capturePoint) ? frame.Get<CapturePoint>(capturePoint) : nullptr;
  // The point has a capturingPlayer also while its owner is losing it, so this is true for
  // captured points under attack as well.
  return point && point->capturingPlayer;
}

bool Conqueror::IsConqueringResourcePoint(const Frame& frame) const {
  const auto* const package = frame.IsValid(resourcePack) ? frame.Get<ResourcePackagePoint>(resourcePack) : nullptr;
  return package && package->state == ResourcePackagePointState::Capturing;
}

EntityRef GetConqueringTarget(const Frame& frame, const Conqueror& conqueror) {
  if (conqueror.IsConqueringCapturePoint(frame)) return conqueror.capturePoint;
  return conqueror.IsConqueringResourcePoint(frame) ? conqueror.resourcePack : EntityRef();
}

FP GetCaptureRadius(const Frame& frame, EntityRef target, FP percent) {
  const auto* const collider = frame.IsValid(target) ? frame.Get<Collider3D>(target) : nullptr;
  // The percent is a factor: 0.5 of a radius of 8 gives 4.
  return collider && collider->shape.type == ShapeType::Sphere ? collider->shape.radius * percent : 0;
}

bool IsTriggeredEntityInCover(const Frame& frame, EntityRef entity) {
  const auto* const coverable = GetOrOfSquad<Coverable>(frame, entity);
  return coverable && coverable->isInCover;
}

Conqueror* TryGetConqueror(Frame& frame, EntityRef entity) { return GetOrOfSquad<Conqueror>(frame, entity); }

ConquerState GetConquerState(const Frame& frame, ListRef<PlayerRef> inside) {
  const auto players = frame.Resolve(inside);
  if (players.Count() == 0) return ConquerState::NoConquer;
  // Comparing with the first player is enough, and skipping him is possible because the empty list
  // has returned already.
  const bool isOneSide = std::all_of(players.begin() + 1, players.end(),
                                     [&](PlayerRef player) { return ArePlayersInSameTeam(frame, player, players[0]); });
  return isOneSide ? ConquerState::Conquering : ConquerState::Fight;
}

// What the tick has left after reaching zero goes to the new side at its own speed. With a timer
// of 0.1, a loss of 0.4 and a gain of 0.5, 0.3 of the loss is unused, so the new timer is 0.3 /
// 0.4 * 0.5 = 0.375. At exactly zero the old side keeps the place for one more tick.
bool CaptureSteps::TakeOver(FP& timer) const {
  timer -= loss;
  if (timer >= 0) return false;
  timer = -timer / loss * gain;
  return true;
}

CaptureProgress AdvanceCapture(const Frame& frame, CaptureProgress progress, const CaptureSteps& steps,
                               ConquerState conquerState, PlayerRef conqueror) {
  if (conquerState == ConquerState::Fight) return progress;
  if (progress.state == CaptureState::Neutral)
    return conquerState == ConquerState::Conquering ? CaptureProgress{CaptureState::Capturing, steps.gain, conqueror}
                                                    : progress;

  if (conquerState == ConquerState::NoConquer) {
    progress.timer -= steps.decline;
    // Progress that has run out falls back to the defaults: Neutral, with no capturing player.
    return progress.timer > 0 ? progress : CaptureProgress();
  }
  if (!ArePlayersInSameTeam(frame, conqueror, progress.capturingPlayer)) {
    if (steps.TakeOver(progress.timer)) progress.capturingPlayer = conqueror;
    return progress;
  }
  progress.timer += steps.gain;
  // The timer is cut to the whole, and the place goes to the conqueror of this tick, who may be a
  // teammate of the one who began.
  return progress.timer < steps.whole ? progress : CaptureProgress{CaptureState::Captured, steps.whole, conqueror};
}

}  // namespace game::simulation
