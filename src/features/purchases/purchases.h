#pragma once

#include "platform/tasks/task.h"

namespace game {
class ContainerBuilder;
class Resolver;
}  // namespace game

namespace game::purchases {

// Mail, the store, the currencies' refill and the subscription's status, and the views that go with them.
void RegisterPurchases(ContainerBuilder& builder);

Task<> StartPurchases(Resolver& services);  // after the login

}  // namespace game::purchases
