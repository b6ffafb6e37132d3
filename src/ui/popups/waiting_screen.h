// The waiting screen, which covers the interface while a screen waits for the backend.
//
//   const auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
//   co_await _server->Buy(offer);   // the screen is hidden again however this ends
#pragma once

#include <utility>

#include "ui/windows/critical_service.h"

namespace game {

class UIWaitingServerWidget final : public UIWindowCritical {};

// Hides the waiting screen when it is disposed, or else at its own end.
class [[nodiscard]] HideWaitingScreenDisposable {
 public:
  HideWaitingScreenDisposable() = default;
  HideWaitingScreenDisposable(HideWaitingScreenDisposable&& other) noexcept
      : _isDue(std::exchange(other._isDue, false)) {}
  ~HideWaitingScreenDisposable() { Dispose(); }

  void Dispose();

 private:
  bool _isDue = true;
};

// Requests aren't counted: one Hide ends all that came before it.
class UIWaitingScreen {
 public:
  static Task<> Show();
  static Task<> Hide();
  // Spares quick operations a flash of the screen. Cancel the token before Hide, or the screen comes all the same.
  static void ShowAfterDelay(int milliseconds, CancellationToken token);
  static Task<HideWaitingScreenDisposable> ShowWithDisposableHide();
};

}  // namespace game
