// The content of the window that covers a battle while its connection is lost.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/scene/component.h"
#include "platform/tasks/task.h"
#include "platform/ui/selectable.h"
#include "ui/windows/ui_events.h"

namespace game {

struct UIRetryReconnectEvent final : IUIControllerEvent {
  void Reset() override {}
};

struct UIExitReconnectEvent final : IUIControllerEvent {
  void Reset() override {}
};

class UIReconnectWidget final : public Component {
 public:
  enum class Mode : std::uint8_t { Disconnected, Reconnection, TryAgainOrExit };

  // Both work on the window, and the last call counts even while that is still being loaded.
  static void Show(Mode mode);
  static void Hide();

  void SwitchMode(Mode mode);
  void Visit(Fields& fields) override;

 private:
  struct State {
    Mode key{};
    Ref<GameObject> value;
    void Visit(Fields& fields);
  };

  std::vector<State> _states;
};

class UIReconnectButtonsHandler final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override;

 private:
  Task<> AllowExitLater();
  void Retry();
  void Exit();

  Ref<Button> _retry;
  Ref<Button> _exit;
};

}  // namespace game
