// The team that the player is in, as the backend has last named it: in an answer, a push or at a login.
//
//   if (const auto team = GlobalServices::Get<PlayerTeam>()->Current()) ShowMembers(*team);
//
// Ask here each time that you need the team, and keep no copy.
#pragma once

#include <memory>
#include <optional>
#include <utility>

#include "meta/events/meta_events.h"
#include "platform/core/event.h"
#include "platform/core/object.h"
#include "platform/tasks/task.h"
#include "protomodel/lobby/lobby.proto.h"

namespace game {

class PlayerTeam final : public Object {
 public:
  using Lobby = std::shared_ptr<protomodel::lobby::Lobby>;

  struct News {
    Lobby before;
    Lobby now;
    int maxWaitingTimeSec = -1;  // of a search; 0 from calls that don't know it, -1 from all else
    bool isDissolved = false;    // by another member

    bool IsNewTeam() const;
  };

  explicit PlayerTeam(const std::shared_ptr<MetaEventBus>& events);

  Event<const News&> Changed;  // Each time that the backend has named a team, and when there is none any more.

  const Lobby& Current() const { return _lobby; }  // null without a team
  bool IsLed() const;                              // by the player

  // The match that the team's search has found, once. It may come before the device of a member has begun to follow the
  // search.
  std::optional<MatchFoundInfo> TakeMatch() { return std::exchange(_match, std::nullopt); }

  // The player is out of the team at once, whatever becomes of the call: it is repeated until the backend has heard.
  Task<> Leave();

 private:
  void Follow(const Lobby& lobby, int maxWaitingTimeSec = -1, bool isDissolved = false);
  Task<> RepeatLeave(Lobby left);

  Lobby _lobby;
  std::optional<MatchFoundInfo> _match;
  Lobby _left;  // The backend hasn't heard of it yet, and may still name it.
};

}  // namespace game
