/*
 * Waits until the spawner has flag views, then sets the letter of the point's id for the first
 * player on the active flags.
 */
#include "battle/views/strategy_point_info.h"

#include "battle/contracts/capture_point_utils.h"
#include "platform/tasks/frame_loop.h"
#include "simulation/economy/capture_point.h"

namespace game::views {

void StrategyPointInfo::Visit(Fields& fields) { fields("_visualSpawner", _visualSpawner); }

void StrategyPointInfo::Initialize(const simulation::CapturePoint& capturePoint) {
  SetUpFlagLetter(capturePoint.idForFirstPlayer).Forget();
}

Task<> StrategyPointInfo::SetUpFlagLetter(simulation::CapturePointId id) {
  const auto spawner = _visualSpawner;
  // A null spawner never meets the condition, so no flag is touched; the token ties the wait to
  // the component's life.
  co_await WaitUntil([spawner] { return spawner && spawner->TryFlagViews(); }, DestroyToken());
  for (const auto& flag : spawner->TryFlagViews()->flags)
    if (flag->GetGameObject()->IsActive())
      flag->SetFlag(static_cast<int>(battle::CapturePointUtils::ToStrategyPointLetter(id)));
}

}  // namespace game::views
