// RunOver, with which the events window runs other states on top of itself.
#pragma once

#include "features/events/window/in_game_events_state.h"
#include "framework/controllers_tree/controllers_tree.h"

namespace game::events {

// Yields no value if there is no place for children, if this state stops, or if the run ended
// through cancellation; other errors are left to the last await. The subscription lowers the
// counter on each way out and keeps the state alive until then.
template <class TController>
Task<std::optional<typename TController::Result>> InGameEventsState::RunOver(typename TController::Payload payload) {
  const auto children = Children();
  if (!children) co_return std::nullopt;
  ++_runningControllers;
  const Subscription end([self = SharedOf(this)] { --self->_runningControllers; });
  const auto token = UntilStop();
  const auto run = RunToDispose(Create<TController>(children, Services), std::move(payload), token);
  co_await run.Ended();
  if (token.IsCancelled() || (run.Error() && IsCausedByCancellation(run.Error()))) co_return std::nullopt;
  co_return co_await run;
}

}  // namespace game::events
