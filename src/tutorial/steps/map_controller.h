// The part of a step on the battle's map, which it undoes when it finishes. Outside a battle it does nothing.
#pragma once

#include <map>
#include <memory>

#include "platform/core/subscription.h"
#include "platform/tasks/latest_load.h"
#include "platform/tasks/task.h"
#include "services/guidance/tutorial_step_data.h"

namespace game::tutorial {

class IBlocker;

class TutorialMapController final : public Object {
 public:
  void ActivateMapTutorialStep(Ref<TutorialMapData> data);
  void FinishMapTutorialStep();

 private:
  void SetLookCameraAt(const TutorialMapData& data) const;
  void LimitOrders(const TutorialMapData& data);
  Task<> PulseOnMinimap(Ref<TutorialMapData> data);

  std::map<BlockElements, std::shared_ptr<IBlocker>> _blocked;
  Subscription _allowMoveTo;
  LatestLoad _pulses;
  bool _areSquadsLocked = false;
};

}  // namespace game::tutorial
