// The parts of units' behaviour. State machines are data: they name actions and decisions, which are assets of the
// types in this folder and in covers/.
#pragma once

#include <string_view>

#include "platform/lockstep/behaviour/state_machine.h"
#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/unit.h"

namespace game::simulation {

struct TurretData;

inline constexpr std::int32_t kSearchRate = 3;           // ticks between two searches of a unit
inline constexpr FP kShareOfPoint = FP::FromRaw(64881);  // 0.99 of its radius: within it a squad goes on capturing

// A unit and its squad, while one of its actions or decisions runs.
struct SquadMember {
  Frame& frame;
  const EntityRef entity;
  Unit& unit;
  Squad& squad;
  Transform3D& transform;

  template <class T>
  T* Get() const {
    return frame.Get<T>(entity);
  }
  template <class T>
  T* GetOfSquad() const {
    return frame.Get<T>(unit.squad);
  }

  bool IsLeader() const { return squad.leader == entity; }
  FPVector3 LeaderPosition() const;  // its own, when there is no leader
  // Its place among the others, who stand in a ring around the centre.
  FPVector3 PlaceAround(FPVector3 center, FP radius) const;
  bool IsWithin(FP distance, FPVector3 point) const {
    return SquaredDistance(transform.position, point) <= distance * distance;
  }
  EntityRef ConqueredPoint() const;  // what its squad is capturing, or none

  const TurretData* MainTurret() const;
  // Whether that turret's traverse covers the position, be it limited to that or not; true without a turret.
  bool IsBodyRotatedTo(FPVector3 position) const;

  void Trigger(std::string_view event) const { StateMachine::Trigger(frame, entity, event); }
  void TriggerSquad(std::string_view event) const;
};

// An action of a unit. Units without a squad do nothing.
struct PassiveAIAction : AIAction {
  void Update(Frame& frame, EntityRef entity) const final;
  virtual void Act(const SquadMember& self) const = 0;
  void Visit(Fields&) {}
};

struct PassiveAIDecision : AIDecision {
  bool Decide(Frame& frame, EntityRef entity) const final;
  virtual bool Holds(const SquadMember& self) const = 0;
  virtual bool HoldsWithoutSquad() const { return false; }
  void Visit(Fields&) {}
};

// A name in the unit's blackboard.
using BlackboardKey = std::string;

// Events that lead a unit from one state to another.
namespace passive_ai_events {
inline constexpr std::string_view kAttackTargetFound = "AttackTargetFound";
inline constexpr std::string_view kAttackTargetLost = "AttackTargetLost";
inline constexpr std::string_view kSquadCommandRepeat = "SquadCommandRepeat";
inline constexpr std::string_view kSquadCommandChanged = "SquadCommandChanged";
inline constexpr std::string_view kSquadRequireCover = "SquadRequireCover";
inline constexpr std::string_view kRepairTargetFound = "RepairTargetFound";
inline constexpr std::string_view kRepairTargetLost = "RepairTargetLost";
inline constexpr std::string_view kOutOfCover = "OutOfCover";
}  // namespace passive_ai_events

// Names of units' memories that the code knows.
namespace blackboard_keys {
inline constexpr std::string_view kCalculateInitialPosition = "CalculateInitialPosition";  // bool
inline constexpr std::string_view kRotateToTargetRequested = "RotateToTargetRequested";    // bool
inline constexpr std::string_view kAnchorPosition = "AnchorPosition";                      // FPVector3
inline constexpr std::string_view kSquadLookDirection = "SquadLookDirection";              // FPVector3
inline constexpr std::string_view kLeaderDistance = "LeaderDistance";                      // FP
inline constexpr std::string_view kDefendSquadTimer = "DefendSquadTimer";                  // FP, seconds
inline constexpr std::string_view kDefendSquadCooldown = "DefendSquadCooldown";            // FP, seconds
inline constexpr std::string_view kDefendSquadInProgress = "DefendSquadInProgress";        // bool
}  // namespace blackboard_keys

// In the configuration of a unit: whether it may fire while its squad moves.
inline constexpr std::string_view kAllowMoveAndAttack = "AllowMoveAndAttack";

void AddBehaviourTypes(AssetDatabase& assets);

}  // namespace game::simulation
