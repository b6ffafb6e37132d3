#pragma once

#include <functional>
#include <memory>

#include "platform/core/cancellation.h"
#include "platform/tasks/task.h"

namespace game {

class ProfanityChecker;

// A while after each login it fetches the backend's blacklist. If that has new words and the player's name is among
// them, it has the name reset.
class DelayedNicknameChecker final : public Implements<IDisposable> {
 public:
  explicit DelayedNicknameChecker(std::shared_ptr<ProfanityChecker> checker) : _checker(std::move(checker)) {}

  // Also gives the checker the words and rules that come with the client. The reset waits for a safe moment.
  Task<> Initialize(std::function<bool()> isSafeToUpdate);
  void Dispose() override { _end.Cancel(); }

 private:
  Task<> Check();

  const std::shared_ptr<ProfanityChecker> _checker;
  std::function<bool()> _isSafeToUpdate;
  bool _isChecking = false;
  CancellationTokenSource _end;
};

}  // namespace game
