// Events of squads and units, for views and the HUD.
#pragma once

#include "platform/lockstep/event.h"
#include "simulation/model/values.h"
#include "simulation/weapons/custom_hit.h"

namespace game::simulation {

// Squads

struct SquadEvent : FrameEvent {
  // The squad concerned. Derived events share this field, so a handler can read it through the
  // base type.
  EntityRef entityRef;
};

struct EventOnSquadCreated : SquadEvent {
  static constexpr bool kVerifiedOnly = true;
  Padded<Bool32> generalSkillRecruit;  // a general's skill brought it
};

struct EventOnSquadDeath : SquadEvent {
  static constexpr bool kVerifiedOnly = true;
};

struct EventOnSquadDisband : SquadEvent {
  static constexpr bool kVerifiedOnly = true;
};

// These four declare no kVerifiedOnly of their own, so the value in FrameEvent applies to them,
// unlike the events of creation, death and disbanding above.
struct EventOnSquadHealNotEnoughTeamPoints : SquadEvent {};
struct EventOnSquadHealed : SquadEvent {};
struct EventOnSquadReinforce : SquadEvent {};
struct EventOnSquadDamaged : SquadEvent {};

struct EventOnSquadDetected : SquadEvent {
  Padded<PlayerRef> observer;
};

// Both directions inherit the flag and the cover from here, so a change to either affects entering
// and leaving alike.
struct SquadCoverEvent : SquadEvent {
  static constexpr bool kVerifiedOnly = true;
  EntityRef coverRef;
};

struct EventOnSquadCoverIn : SquadCoverEvent {};
struct EventOnSquadCoverOut : SquadCoverEvent {};

// Raised by SquadDelayedAppearCheckSystem once no unit of the squad has a DelayedAppearingUnit
// left, hence after the last of them has landed.
struct EventOnSquadAppeared : FrameEvent {
  static constexpr bool kVerifiedOnly = true;
  EntityRef e;
};

struct EventOnGatherIntoCarrierCalled : FrameEvent {
  static constexpr bool kVerifiedOnly = true;
  EntityRef carrierRef;
};

// Recruitment

struct EventOnSquadRecruited : FrameEvent {
  Padded<PlayerRef> player;
  EntityRef squad;
};

// Stands beside EventOnSquadRecruited and doesn't derive from it, so the two share no type below
// FrameEvent.
struct EventOnSquadRecruitedAndMoved : FrameEvent {
  Padded<PlayerRef> player;
  EntityRef squad;
  FPVector3 target;
};

struct EventOnRallyPointSet : FrameEvent {
  EntityRef entityRef;
};

// Units

struct UnitEvent : FrameEvent {
  // Holds for every event derived from UnitEvent that doesn't declare the constant again.
  static constexpr bool kVerifiedOnly = true;
  EntityRef unit;
};

struct EventOnUnitCreated : UnitEvent {};
struct EventOnUnitDisband : UnitEvent {};

struct EventOnUnitDeath : UnitEvent {
  Padded<DamageType> damageType;
  FPVector3 damageSourcePosition;
};

struct EventOnUnitDestroy : UnitEvent {};

struct EventOnRankUp : UnitEvent {
  // Hides the value inherited from UnitEvent, which is true. Without this line, rank-ups would
  // count as verified-only too.
  static constexpr bool kVerifiedOnly = false;
  Padded<std::int32_t> rank;
};

// Raised when the unit has already been moved to the start of its path, with its movement and
// damager off.
struct EventOnUnitAppearingStarted : FrameEvent {
  static constexpr bool kVerifiedOnly = true;
  EntityRef e;
};

// Raised per unit, after its movement and damager are back on; the rest of the squad may still be
// on its way.
struct EventOnUnitAppeared : FrameEvent {
  static constexpr bool kVerifiedOnly = true;
  EntityRef e;
};

struct EventUnitDeploymentModeSwitchStarted : FrameEvent {
  static constexpr bool kVerifiedOnly = true;
  EntityRef unitRef;
  Padded<std::uint8_t> modeIdx;
};

struct EventUnitDeploymentModeSwitchFinished : FrameEvent {
  static constexpr bool kVerifiedOnly = true;
  EntityRef unitRef;
  Padded<std::uint8_t> modeIdx;
};

struct RepairerEvent : FrameEvent {
  EntityRef entity;
};

struct EventOnRepairBuff : RepairerEvent {};
struct EventOnRepairFinish : RepairerEvent {};

// Covers

struct CoverEvent : FrameEvent {
  EntityRef entityRef;
};

struct EventOnCoverCreated : CoverEvent {};

// The flag is set here and for the change of owner, not in CoverEvent, so EventOnCoverCreated
// keeps the value of FrameEvent.
struct EventOnCoverDestroyed : CoverEvent {
  static constexpr bool kVerifiedOnly = true;
};

struct EventOnCoverOwnerChanged : CoverEvent {
  static constexpr bool kVerifiedOnly = true;
  Padded<PlayerRef> playerRef;
};

}  // namespace game::simulation
