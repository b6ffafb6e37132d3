// Events of points, packages and resources, for views and the HUD.
#pragma once

#include "platform/lockstep/event.h"
#include "simulation/economy/capture_state.h"
#include "simulation/economy/resource_package.h"
#include "simulation/model/values.h"

namespace game::simulation {

// Capture points

struct CapturePointEvent : FrameEvent {
  // Carried by the point's events through inheritance, so a handler can find the point without
  // knowing which of them it got.
  EntityRef entityRef;
};

struct EventOnCapturePointCreated : CapturePointEvent {
  // Belongs to the type, so it takes no room in an event and cannot differ between two events of
  // the same type.
  static constexpr bool kVerifiedOnly = true;
};

struct EventOnCapturePointCaptured : CapturePointEvent {
  PlayerRef invader;
  // Goes beside the inherited entityRef; the braces give it a defined value even when the sender
  // leaves it out.
  CapturePointId id{};
};

struct EventOnCapturePointInvaded : CapturePointEvent {
  PlayerRef owner;
  PlayerRef invader;
};

struct EventOnCapturePointStatusChanged : CapturePointEvent {
  static constexpr bool kVerifiedOnly = true;
  // Both states start as Neutral, so an event sent without filling them reads as a change from
  // Neutral to Neutral.
  CaptureState previousState = CaptureState::Neutral;
  CaptureState newState = CaptureState::Neutral;
};

struct EventOnCapturePointOwnerChanged : CapturePointEvent {
  // Only the former owner travels here; a handler that needs the new one has to get it elsewhere.
  Padded<PlayerRef> oldOwner;
};

struct EventOnCapturePointInvaderEnter : CapturePointEvent {
  // An entity here, while the captured and invaded events name a PlayerRef under the same name;
  // the two are not interchangeable.
  EntityRef invader;
};

struct EventOnCapturePointInvaderExit : CapturePointEvent {
  EntityRef invader;
};

// Supply packages

struct ResourcePackagePointsManagerEvent : FrameEvent {};

// Derives from the manager's branch, so it has neither entityRef nor the kVerifiedOnly of
// ResourcePackagePointEvent.
struct ResourcePackagePointSpawnResultEvent : ResourcePackagePointsManagerEvent {
  Padded<std::int32_t> index;
  FPVector3 location;
};

struct EventOnResourcePackagePointSpawnSucceed : ResourcePackagePointSpawnResultEvent {
  // The zone of the place, not a success code; success is told by the event's type.
  Padded<SpawnZone> spawnResult;
};

struct ResourcePackagePointEvent : FrameEvent {
  // Inherited by the created, status and collected events below, which therefore don't repeat it.
  static constexpr bool kVerifiedOnly = true;
  EntityRef entityRef;
};

struct EventOnResourcePackagePointCreated : ResourcePackagePointEvent {};
// Carries no state, unlike its capture point counterpart, so the handler must look the state up
// through entityRef.
struct EventOnResourcePackagePointStatusChanged : ResourcePackagePointEvent {};

struct EventOnResourcePackagePointCollected : ResourcePackagePointEvent {
  PlayerRef player;
  std::int32_t reward = 0;  // supply
};

// Players' resources

struct EventOnPlayerTierUp : FrameEvent {
  PlayerRef player;
  std::int32_t tier = 0;
};

struct EventTeamPointsChanged : FrameEvent {
  static constexpr bool kVerifiedOnly = true;
  std::int32_t teamPoints = 0;
  PlayerRef player;
};

struct EventSupplyEarned : FrameEvent {
  static constexpr bool kVerifiedOnly = true;
  // No player comes with the amount, so a handler cannot tell from the event whose supply it is.
  Padded<std::int32_t> supply;
};

struct EventOnBattlePointsChanged : FrameEvent {
  static constexpr bool kVerifiedOnly = true;
  Padded<PlayerRef> player;
  FP battlePoints;
};

}  // namespace game::simulation
