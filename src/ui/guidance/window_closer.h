#pragma once

#include <functional>

#include "meta/needs/need_event_sender.h"

namespace game {

// Hides the tutorial's window when the player closes its hint, once.
//
//   NeedEventSender::Subscribe(New<WindowCloser>());
class WindowCloser final : public Implements<INeedEventHandler> {
 public:
  explicit WindowCloser(std::function<void()> callback = nullptr) : _callback(std::move(callback)) {}
  void CheckNeedEvent(simulation::NeedType type, const NeedParam* param) override;

 private:
  std::function<void()> _callback;
};

}  // namespace game
