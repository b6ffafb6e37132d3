// Collections and texts that are built anew at every refresh, without their memory being asked for anew. Main thread
// only.
#pragma once

#include <cstddef>
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "platform/core/errors.h"

namespace game {

//   CustomCollectionPool<Tabs>::InitializeFactory([] { return Tabs(TabComparer()); });
//   const auto tabs = CustomCollectionPool<Tabs>::Get();
template <class TCollection>
class CustomCollectionPool {
  struct GiveBack {
    void operator()(TCollection* given) const {
      std::unique_ptr<TCollection> collection(given);
      collection->clear();
      if (s_idle.size() < kMaxSize) s_idle.push_back(std::move(collection));
    }
  };

 public:
  static constexpr std::size_t kMaxSize = 10'000;  // idle ones

  // Gives its collection back when it ends, so that none can come back twice.
  using Handle = std::unique_ptr<TCollection, GiveBack>;

  static void InitializeFactory(std::function<TCollection()> factoryMethod) { Factory() = std::move(factoryMethod); }

  // An empty one.
  static Handle Get() {
    if (s_idle.empty()) return Make();
    Handle collection(s_idle.back().release());
    s_idle.pop_back();
    return collection;
  }

  static void Release(Handle collection) { collection.reset(); }

 private:
  static Handle Make() {
    if (!Factory())
      throw InvalidOperationException(
          "Factory method for creating collections has not been set. Call InitializeFactory first.");
    return Handle(new TCollection(Factory()()));
  }

  // May be set while the program loads.
  static auto& Factory() {
    static std::function<TCollection()> factory;
    return factory;
  }

  // Never destroyed: handles may end with the program itself.
  [[clang::no_destroy]] static inline std::vector<std::unique_ptr<TCollection>> s_idle;
};

class StringBuilderPool {
 public:
  // An empty text to build in: the one that has been idle for longest.
  static std::string& Create();
  // Gives the text that was built. Raises an error for a text that isn't in use from here.
  static std::string GetStringAndRelease(std::string& builder);
};

}  // namespace game
