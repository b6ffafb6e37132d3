// The AI of units: their own behaviour, and the tasks that bots give to squads.
#pragma once

#include "platform/lockstep/behaviour/state_machine.h"
#include "simulation/model/engine.h"

namespace game::simulation {

struct BotSquadTaskData;

// From the unit's prototype: how to set up its behaviour. Goes as soon as that is done.
struct PassiveAIInitializer {
  AssetRef<AIValues> BlackboardInitializer;
  AssetRef<AIValues> Config;
  AssetRef<StateMachine> Root;
  void Visit(Fields& fields);
};

enum class AITaskType : std::int32_t { None, CapturePoint, HoldRegion, OccupyHouse, HoldPosition };

struct AITask {
  AssetRef<BotSquadTaskData> taskData;
  EntityRef target;
  AITaskType type = AITaskType::None;
  std::int32_t value = 0;  // for HoldRegion: the region
  Bool32 ignoreTaskTimer;  // it never becomes too old
  std::int32_t reserved = 0;
  void Visit(Fields& fields);
};

// On squads of bots.
struct UnitAI {
  AITask task;
  FP taskTimer;  // the task's age in seconds
  void Visit(Fields& fields);
};

}  // namespace game::simulation
