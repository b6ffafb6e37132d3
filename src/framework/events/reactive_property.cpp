#include "framework/events/reactive_property.h"

#include "framework/logging/log_manager.h"
#include "platform/scene/scene_object.h"

namespace game::detail {
namespace {

const LoggerOf<ReactiveProperty<int>> s_log;

std::string NameOf(const Object& object) {
  const auto* const sceneObject = dynamic_cast<const SceneObject*>(&object);
  return sceneObject ? sceneObject->Name() : ClassNameOf(object);
}

}  // namespace

void ValueListeners::Remove(const Object* listener) {
  std::erase_if(_all, [&](const Entry& entry) { return entry.listener.Is(listener); });
}

void ValueListeners::Notify(const void* value) {
  const auto all = _all;  // actions may subscribe and unsubscribe
  for (const auto& [listener, action] : all) {
    const auto alive = listener.Lock();
    if (!alive) continue;
    try {
      action(value);
    } catch (...) {
      s_log.Write(LogLevel::Critical, std::current_exception(), "Exception during call [{0}] action of object [{1}]",
                  "Name", NameOf(*alive));
      return;
    }
  }
  std::erase_if(_all, [](const Entry& entry) { return !entry.listener.Lock(); });
}

}  // namespace game::detail
