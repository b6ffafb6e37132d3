// Services that may be missing: those of a battle while none runs, and in tests those of features that aren't there.
#pragma once

#include <memory>
#include <type_traits>

#include "framework/locators/battle_services.h"
#include "framework/locators/global_services.h"

namespace game {

// Null while the service isn't registered. Services of a battle are taken from the one that runs.
template <class T>
std::shared_ptr<T> FindService() {
  std::shared_ptr<T> service;
  if constexpr (std::is_base_of_v<IBattleService, T>) {
    BattleServices::TryGet(service);
  } else {
    std::shared_ptr<Resolver> services;
    if (GlobalServices::TryGet(services) && services->IsRegistered(Type::Of<T>())) service = services->Resolve<T>();
  }
  return service;
}

}  // namespace game
