// What the hub uses of features that a client may lack.
#pragma once

#include <memory>

#include "framework/locators/global_services.h"
#include "platform/core/container.h"
#include "ui/routes/lobby_states.h"

namespace game::team_hub {

template <class TState>
bool CanGoTo() {
  return HasRoute<TState>(*GlobalServices::Get<Resolver>());
}

// Null when nobody has registered it.
template <class TService>
std::shared_ptr<TService> FindService() {
  return CanGoTo<TService>() ? GlobalServices::Get<TService>() : nullptr;
}

}  // namespace game::team_hub
