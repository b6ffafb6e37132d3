/*
 * Keeps services in a map from type to untyped pointer, and the header's templates cast each one
 * back to the type it was registered under. A failed look-up throws or gives null, as the caller
 * asks, while a failed change is logged and leaves the map as it was.
 */
#include "framework/locators/service_locator.h"

#include <utility>

#include "platform/core/errors.h"
#include "platform/logging/console.h"

namespace game {

std::shared_ptr<void> ServiceLocator::Find(Type type, bool isNeeded) const {
  if (const auto found = _services.find(type); found != _services.end()) return found->second;
  if (isNeeded) throw KeyNotFoundException(Format("There is no service of type {0}.", type));
  return nullptr;
}

void ServiceLocator::Add(Type type, std::shared_ptr<void> service) {
  // try_emplace leaves an existing entry alone, so the first service of a type stays.
  if (!_services.try_emplace(type, std::move(service)).second)
    Console::Error("Attempted to register service of type {0} which is already registered with the {1}.", type,
                   ClassNameOf(*this));
}

void ServiceLocator::Remove(Type type) {
  if (_services.erase(type) == 0)
    Console::Error("Attempted to unregister service of type {0} which is not registered with the {1}.", type,
                   ClassNameOf(*this));
}

// The local map lets go of the services when the function returns. By then _services is empty, so
// a look-up from a destructor finds nothing.
void ServiceLocator::UnregisterAll() {
  // A service may still look for others while it is destroyed.
  const auto services = std::exchange(_services, {});
}

}  // namespace game
