// The root container's services, for code that no container builds.
#pragma once

#include <memory>

#include "platform/core/container.h"

namespace game {

class GlobalServices {
 public:
  // Takes effect once; call Reset to replace the container.
  static void Initialize(std::shared_ptr<Resolver> objectResolver);
  static void Reset();

  // Raises an error before Initialize, and the container's own when nothing is registered.
  template <class T>
  static std::shared_ptr<T> Get() {
    return Container().Resolve<T>();
  }

  // False before Initialize. A service that the container can't make fails as in Get.
  template <class T>
  static bool TryGet(std::shared_ptr<T>& result) {
    result = IsInitialized() ? Get<T>() : nullptr;
    return IsInitialized();
  }

 private:
  static bool IsInitialized();
  static Resolver& Container();
};

}  // namespace game
