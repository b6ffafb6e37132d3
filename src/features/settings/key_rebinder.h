#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "features/settings/settings_model.h"
#include "platform/core/event.h"
#include "platform/core/object.h"
#include "platform/tasks/latest_load.h"
#include "platform/tasks/task.h"

namespace game {
class InputActions;
}  // namespace game

namespace game::settings {

// Gives the player's actions other keys, and keeps them on this device.
class KeyRebinder final : public Object {
 public:
  Event<bool> Waiting;  // true while a key is awaited

  explicit KeyRebinder(std::shared_ptr<InputActions> actions) : _actions(std::move(actions)) {}

  // Waits for a key. One that another row of the page uses is moved only after a question.
  Task<> PerformKeyRebinding(std::shared_ptr<const SettingsPageModel> page, InputAction* action,
                             std::size_t bindingIndex);
  void Cancel();

  void LoadKeys();
  void ResetToDefault();

 private:
  struct Use {
    InputAction* action;
    std::size_t bindingIndex;
    std::string title;  // by which the player knows it
    bool isFixed;       // He can't give it another key.
  };

  std::optional<Use> FindOtherUse(const SettingsPageModel& page, const std::string& path, const InputAction& action,
                                  std::size_t bindingIndex) const;
  void SaveKeys();
  void KeepChosenKeys();

  const std::shared_ptr<InputActions> _actions;
  LatestLoad _capture;
};

}  // namespace game::settings
