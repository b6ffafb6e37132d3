#pragma once

#include <functional>
#include <memory>

#include "platform/core/cancellation.h"
#include "platform/tasks/task.h"

namespace game {

class ProfanityChecker;
struct ProfanityListUpdatedEvent;
template <class V>
class Dispatcher;

// A while after each login it fetches the backend's blacklist. If that has new words and the player's name is among
// them, it has the name reset.
class DelayedNicknameChecker final : public Implements<IDisposable> {
 public:
  DelayedNicknameChecker(std::shared_ptr<ProfanityChecker> checker,
                         std::shared_ptr<Dispatcher<ProfanityListUpdatedEvent>> events)
      : _checker(std::move(checker)), _events(std::move(events)) {}

  // Also gives the checker the words and rules that come with the client. The reset waits for a safe moment.
  Task<> Initialize(std::function<bool()> isSafeToUpdate);
  void Dispose() override { _end.Cancel(); }

 private:
  Task<> FetchList();
  Task<> CheckName();

  const std::shared_ptr<ProfanityChecker> _checker;
  const std::shared_ptr<Dispatcher<ProfanityListUpdatedEvent>> _events;
  std::function<bool()> _isSafeToUpdate;
  bool _isChecking = false;  // from a login until there are no new words, or the name has been tested against them
  CancellationTokenSource _end;
};

}  // namespace game
