/*
 * Wraps the handlers of input actions so that a blocked action is passed over at the moment it
 * fires, not when it is subscribed.
 */
#include "battle/input/standalone_input_blocker.h"

#include <utility>

#include "platform/input/input_action.h"

namespace game::input {

bool StandaloneInputBlocker::IsBlocked(const InputAction& action) const { return IsBlocked(action.Name()); }

void StandaloneInputBlocker::UnblockActions(std::span<const std::string> names) {
  for (const auto& name : names) UnblockAction(name);
}

void ActionHandlers::OnPerformed(InputAction& action, std::function<void()> handler) {
  _subscriptions.push_back(action.Performed.Subscribe(UnlessBlocked(action, std::move(handler))));
}

void ActionHandlers::OnCanceled(InputAction& action, std::function<void()> handler) {
  _subscriptions.push_back(action.Canceled.Subscribe(UnlessBlocked(action, std::move(handler))));
}

void ActionHandlers::OnReleased(InputAction& action, std::function<void()> handler) {
  // Built on OnCanceled, which also fires when an action is disabled; the check for an enabled
  // action filters that case out.
  OnCanceled(action, [&action, handler = std::move(handler)] {
    if (action.IsEnabled()) handler();
  });
}

// The action is captured by reference and must outlive the subscription.
std::function<void()> ActionHandlers::UnlessBlocked(const InputAction& action, std::function<void()> handler) const {
  return [blocker = _blocker, &action, handler = std::move(handler)] {
    if (!blocker || !blocker->IsBlocked(action)) handler();
  };
}

// The subscription owns the handler and the slot only watches it. Ending an older subscription
// therefore can't remove a newer handler.
Subscription SingleHandler::Set(std::function<void()> handler) {
  const auto owned = std::make_shared<std::function<void()>>(std::move(handler));
  _handler = owned;
  return Subscription([owned] {});
}

void SingleHandler::Call() const {
  // Locking keeps the handler alive through the call, even if it ends its own subscription.
  if (const auto handler = _handler.lock(); handler && *handler) (*handler)();
}

}  // namespace game::input
