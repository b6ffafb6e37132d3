// Paints a strategy point's letter on its flags.
#pragma once

#include "battle/views/capture_point_view.h"
#include "platform/tasks/task.h"

namespace game::views {

class StrategyPointInfo final : public Component, public Implements<IStrategyPointInfo> {
 public:
  void Initialize(const simulation::CapturePoint& capturePoint) override;

  void Visit(Fields& fields) override;

 private:
  Task<> SetUpFlagLetter(simulation::CapturePointId id);

  Ref<CapturePointVisualSpawner> _visualSpawner;
};

}  // namespace game::views
