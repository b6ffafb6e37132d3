// Services that some platforms offer a starting game, and others don't.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/core/container.h"
#include "platform/tasks/task.h"

namespace game {

// Packs of assets that a store delivers apart from the program, by the names that the build gives them.
struct AssetPacks {
  enum class Pack : std::uint8_t { RemoteBundles };

  static std::vector<std::string> Values();
  static std::string GetValue(Pack pack);
};

// A store with such packs registers this.
class IAssetPack : public virtual Object {
 public:
  virtual Task<> Download(std::string name) = 0;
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
