// Runs a state over the present screen, for code that isn't a state itself: a window, a widget or a service.
//
//   co_await RunAbove<IOtherState>(payload);
//
// The state ends with that screen, and with the purpose for which it was opened (see ui/popups/premise.h). Where it
// wants to go next is ignored, so it must leave requests to the screens below, as an OverlayState does.
#pragma once

#include <utility>

#include "framework/locators/global_services.h"
#include "framework/state_machine/state_runner.h"
#include "ui/windows/ui_service.h"

namespace game {

template <class TState>
Task<> RunAbove(typename TState::Payload payload = {}, CancellationToken purpose = {}) {
  const CancellationTokenSource end(UIService::UntilLeft(), purpose);
  co_await GlobalServices::Get<IStateRunner>()->RunControllerToDispose(
      GoTo<TState>(GlobalServices::Get<Resolver>(), std::move(payload)), end.Token());
}

}  // namespace game
