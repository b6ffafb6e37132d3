// Events for which tutorials and the lobby's conditions wait.
#pragma once

#include "platform/lockstep/event.h"
#include "simulation/model/values.h"
#include "simulation/scenario/need_type.h"

namespace game::simulation {

struct GameEvent : FrameEvent {};
struct SimGameEvent : GameEvent {};

struct EventSquadMovedTriggerEvent : SimGameEvent {
  FPVector3 position;
  QString30 squadTag;
};

struct EventSquadDestroyedTriggerEvent : SimGameEvent {
  QString30 squadTag;
};

struct EventOnNeedEventSent : FrameEvent {
  Padded<NeedType> needType;
  SimNeedParam needParam;
};

}  // namespace game::simulation
