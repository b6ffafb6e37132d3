// The services of the battle that runs, and the token that ends with it.
#pragma once

#include "framework/locators/service_locator.h"
#include "platform/core/cancellation.h"

namespace game {

// Marks a service of one battle.
class IBattleService : public Implements<IGameService> {};

// Between battles registrations are ignored and every look-up answers null.
class BattleServices {
 public:
  static void Initialize();
  static void DeInitialise();

  // Cancelled when the battle is unloaded; never cancelled when there is none.
  static CancellationToken GetBattleCancellationToken();

  template <class T>
  static void Register(std::shared_ptr<T> service) {
    static_assert(std::is_base_of_v<IBattleService, T>);
    if (const auto locator = Locator()) locator->Register<T>(std::move(service));
  }

  // Null without a battle; a key-not-found error when the battle has no such service.
  template <class T>
  static std::shared_ptr<T> Get() {
    const auto locator = Locator();
    return locator ? locator->Get<T>() : nullptr;
  }

  template <class T>
  static bool TryGet(std::shared_ptr<T>& service) {
    const auto locator = Locator();
    service = nullptr;
    return locator && locator->TryGet<T>(service);
  }

  template <class T>
  static void Unregister() {
    if (const auto locator = Locator()) locator->Unregister<T>();
  }

 private:
  static std::shared_ptr<ServiceLocator> Locator();
};

}  // namespace game
