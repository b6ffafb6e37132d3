#pragma once

#include <memory>

#include "platform/core/object.h"

namespace game {
struct MatchData;
}

namespace game::session {

// A global service. It tells the backend of a battle as soon as that is decided, since the player may end the game
// before its result is shown.
class IMatchReporter : public virtual Object {
 public:
  // A match that it has reported isn't reported again.
  virtual void Report(std::shared_ptr<const MatchData> match) = 0;
};

}  // namespace game::session
