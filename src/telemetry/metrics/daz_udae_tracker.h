// The tracker of the time for which the game is played.
#pragma once

#include "platform/core/cancellation.h"
#include "platform/core/object.h"
#include "platform/tasks/frame_loop.h"

namespace game {

class AuthenticatedEvent;
class ContainerBuilder;

class IDazUdaeTracker : public virtual Object {
 public:
  // Counts until the token is cancelled, and tells the backend at every login. Called once.
  virtual void Run(CancellationToken token) = 0;
};

// Counts whole minutes of game time. Those that no login has reported wait among the local settings.
class DazUdaeTracker final : public Implements<IDazUdaeTracker> {
 public:
  void Run(CancellationToken token) override;

 private:
  void Update();
  void OnAuthenticated(const AuthenticatedEvent& event);

  GameTime::Duration _sinceLastMinute{};
};

void RegisterDazUdaeTracker(ContainerBuilder& builder);

}  // namespace game
