// The client's battle content, and the rules on top of it.
#pragma once

#include <memory>

#include "platform/lockstep/asset.h"

namespace game::lockstep {
class Rules;
}

namespace game::battle {

// Both are loaded on first use and shared by all battles: nothing in them changes. Main thread only.
struct EngineDB {
  static const lockstep::AssetDatabase& Assets();
  static std::shared_ptr<const lockstep::Rules> Rules();

  // Raises a KeyNotFoundException where the reference names no such asset.
  template <class T>
  static const T& Get(lockstep::AssetRef<T> reference) {
    const auto* const asset = Assets().Find(reference);
    if (!asset) ThrowMissing(reference.id);
    return *asset;
  }

 private:
  [[noreturn]] static void ThrowMissing(std::uint64_t id);
};

}  // namespace game::battle
