// What some platforms offer a starting game, and others don't.
#pragma once

#include <string>

#include "platform/core/container.h"
#include "platform/tasks/task.h"

namespace game {

// A store that delivers the game's assets apart from the program registers this.
class IAssetPack : public virtual Object {
 public:
  virtual Task<> Download() = 0;
};

// A platform with online services of its own registers this.
class IOnlineServices : public virtual Object {
 public:
  virtual Task<> Initialize(std::string environment) = 0;
};

// Completes at once where the assets come with the program.
Task<> LoadBundles(Resolver& services);
// Doesn't wait for the services, and the game doesn't depend on them: a failure is only logged.
void InitializeEngineServices(Resolver& services);

}  // namespace game
