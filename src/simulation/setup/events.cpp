// The event types of a battle.
#include "simulation/combat/events.h"
#include "simulation/economy/events.h"
#include "simulation/flow/events.h"
#include "simulation/model/registry.h"
#include "simulation/scenario/events.h"
#include "simulation/skills/events.h"
#include "simulation/squads/events.h"

namespace game::simulation {

// The order numbers the types; a base stands before what derives from it.
EventTypes MakeEventTypes() {
  // A place in the list is the number of a type, so an insertion shifts all types behind it.
  // BuildingEvent, for example, is the fourth, and EventOnBuildingCreated follows as the fifth; a
  // new type put between them would make the latter the sixth. A type added at the end leaves the
  // other numbers as they are, and it still comes after its base. The list also holds bases such
  // as CoverEvent, SquadEvent and UnitEvent, which need numbers of their own.
  // EventOnNeedEventSent, EventSquadMovedTriggerEvent and EventOnHitProp are the ones that the
  // scenario code raises for tutorials, quests and the lobby.
  return EventTypes::Of<
      EventBotActivated, EventBotDeactivated, EventOnProjectileBuffApplied, BuildingEvent, EventOnBuildingCreated,
      EventOnBuildingDestroy, EventOnBuildingBuilt, EventOnBuildingReconstructionStarted,
      EventOnBuildingReconstructionCanceled, EventOnBuildingReconstructionFinished, EventOnHeadquartersDamage,
      EventOnChecksumReceived, GameEvent, SimGameEvent, EventSquadMovedTriggerEvent, EventSquadDestroyedTriggerEvent,
      EventOnUnitAppeared, EventOnUnitAppearingStarted, EventOnSquadAppeared, CoverEvent, EventOnCoverCreated,
      EventOnCoverDestroyed, EventOnCoverOwnerChanged, EventOnGatherIntoCarrierCalled, EventOnDamage, EventOnIgnition,
      EventOnHeal, EventOnDeathProcessed, CapturePointEvent, EventOnCapturePointCreated, EventOnCapturePointCaptured,
      EventOnCapturePointInvaded, EventOnCapturePointStatusChanged, EventOnCapturePointOwnerChanged,
      EventOnCapturePointInvaderEnter, EventOnCapturePointInvaderExit, EventOnDamagerWeaponsChanged,
      EventOnDamagerDestroyed, EventOnGameStateChanged, HighlightableEventBase, EventOnSquadHighlighted,
      EventOnBuildingHighlighted, EventOnUnhighlighted, EventOnNeedEventSent, EventOnPlayerDefeated,
      EventOnPlayerTierUp, EventOnPlayerVictoryPointChange, EventOnPlayerDataSet, EventOnPlayerAvailableUnitsSet,
      EventOnPlayerDisconnected, EventOnPlayerConnected, EventOnPlayerSurrendered, EventSurrenderedPlayerBotActivated,
      EventTeamPointsChanged, EventSupplyEarned, EventOnProjectileCollision, EventOnProjectileDestroyed,
      EventOnProjectileMiss, EventOnRallyPointSet, EventOnSquadRecruited, EventOnSquadRecruitedAndMoved, RepairerEvent,
      EventOnRepairBuff, EventOnRepairFinish, ResourcePackagePointsManagerEvent, ResourcePackagePointSpawnResultEvent,
      EventOnResourcePackagePointSpawnSucceed, ResourcePackagePointEvent, EventOnResourcePackagePointCreated,
      EventOnResourcePackagePointStatusChanged, EventOnResourcePackagePointCollected, EventSelfExploded,
      EventOnBattlePointsChanged, EventDelayedSpawnSkillStarted, EventDelayedSpawnSkillFinished, EventOnSkillActivated,
      EventSquadSkillActivated, SquadEvent, EventOnSquadCreated, EventOnSquadDeath, EventOnSquadDisband,
      EventOnSquadHealNotEnoughTeamPoints, EventOnSquadHealed, EventOnSquadReinforce, EventOnSquadDamaged,
      EventOnSquadDetected, SquadCoverEvent, EventOnSquadCoverIn, EventOnSquadCoverOut,
      EventUnitDeploymentModeSwitchStarted, EventUnitDeploymentModeSwitchFinished, UnitEvent, EventOnUnitCreated,
      EventOnUnitDisband, EventOnUnitDeath, EventOnUnitDestroy, EventOnRankUp, WeaponEvent, EventOnWeaponFirePrepare,
      EventOnWeaponFire, EventOnSmallArmsHit, EventOnHitProp, EventOnWeaponReloadFinish, EventOnWeaponReloadStart>();
}

}  // namespace game::simulation
