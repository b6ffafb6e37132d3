// The loaders of scripted battles. Both answer false when the backend doesn't begin the match.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "battle/launch/session_local_game_load_controller.h"
#include "platform/core/stopwatch.h"
#include "platform/tasks/task.h"

namespace game::launch {

// Logs how long each step of a load has taken.
class LoadingStepLogger {
 public:
  void Start(std::string prefix);
  void FinishStep(std::string_view message);
  void Stop() { _stopwatch.reset(); }

 private:
  std::optional<Stopwatch> _stopwatch;
  std::int64_t _prevStepTime = 0;  // milliseconds
  std::string _prefix;
};

// The first battle of the step tutorial. It may run straight after start-up, so it reports to the loading funnel.
class TutorialLoadController final : public SessionLocalGameLoadController {
 public:
  using SessionLocalGameLoadController::SessionLocalGameLoadController;
  Task<bool> StartTutorial();
};

// A chapter's battle, or a soft tutorial. The loading screens are the launcher's to close.
class NewTutorialLoadController final : public SessionLocalGameLoadController {
 public:
  using SessionLocalGameLoadController::SessionLocalGameLoadController;
  // `setLoadingStep` hears how far the step that begins will bring the load, from 0 to 1. The battle begins once
  // `title` has been shown.
  Task<bool> StartTutorial(std::shared_ptr<const battle::IBattleProfileData> enemyBot,
                           std::function<void(float)> setLoadingStep, Task<> title);

 private:
  LoadingStepLogger _loadingLogger;
};

}  // namespace game::launch
