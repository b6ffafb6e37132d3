// Services found by the type under which they were registered.
#pragma once

#include <memory>
#include <unordered_map>

#include "platform/core/object.h"
#include "platform/core/type.h"

namespace game {

// Marks what a service locator may hold.
class IGameService : public virtual Object {};

class ServiceLocator final : public Object {
 public:
  // Raises a key-not-found error when there is none.
  template <class T>
  std::shared_ptr<T> Get() const {
    return std::static_pointer_cast<T>(Find(Type::Of<T>(), true));
  }

  template <class T>
  bool TryGet(std::shared_ptr<T>& service) const {
    service = std::static_pointer_cast<T>(Find(Type::Of<T>(), false));
    return service != nullptr;
  }

  // A second service of one type is refused with an error on the console.
  template <class T>
  void Register(std::shared_ptr<T> service) {
    static_assert(std::is_base_of_v<IGameService, T>);
    Add(Type::Of<T>(), std::move(service));
  }

  template <class T>
  void Unregister() {
    Remove(Type::Of<T>());
  }

  void UnregisterAll();

 private:
  std::shared_ptr<void> Find(Type type, bool isNeeded) const;
  void Add(Type type, std::shared_ptr<void> service);
  void Remove(Type type);

  std::unordered_map<Type, std::shared_ptr<void>> _services;
};

}  // namespace game
