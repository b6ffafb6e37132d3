// The blocker by which the tutorial switches single keys off, and handlers of keys that respect it.
#pragma once

#include <functional>
#include <memory>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "platform/core/subscription.h"

namespace game {
class InputAction;
}

namespace game::input {

// Actions are blocked by their bare names, which are unique across all maps.
class StandaloneInputBlocker {
 public:
  bool IsBlocked(const std::string& actionName) const { return _blockedActions.contains(actionName); }
  bool IsBlocked(const InputAction& action) const;

  void BlockAction(const std::string& actionName) { _blockedActions.insert(actionName); }
  void BlockActions(std::span<const std::string> names) { _blockedActions.insert(names.begin(), names.end()); }
  void UnblockAction(const std::string& actionName) { _blockedActions.erase(actionName); }
  void UnblockActions(std::span<const std::string> names);
  void ClearBlockedActions() { _blockedActions.clear(); }

 private:
  std::set<std::string> _blockedActions;
};

// The handlers that one controller has on the application's actions. They end with it, and are passed over while their
// action is blocked.
class ActionHandlers {
 public:
  ActionHandlers() = default;  // for keys that can't be blocked
  explicit ActionHandlers(const StandaloneInputBlocker& blocker) : _blocker(&blocker) {}

  void OnPerformed(InputAction& action, std::function<void()> handler);
  // For what lasts while a key is held: called at the release, or when the action is disabled before that.
  void OnCanceled(InputAction& action, std::function<void()> handler);
  // For what a release sets off: called only when the player lets go.
  void OnReleased(InputAction& action, std::function<void()> handler);
  void Clear() { _subscriptions.clear(); }

 private:
  std::function<void()> UnlessBlocked(const InputAction& action, std::function<void()> handler) const;

  const StandaloneInputBlocker* _blocker = nullptr;
  std::vector<Subscription> _subscriptions;
};

// A place for one handler. It is called until another takes its place or its subscription ends.
class SingleHandler {
 public:
  Subscription Set(std::function<void()> handler);
  void Call() const;

 private:
  std::weak_ptr<std::function<void()>> _handler;
};

}  // namespace game::input
