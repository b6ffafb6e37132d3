/*
 * Keeps a private copy of the team last named on the event bus and tells listeners of its changes.
 * Logins and team news end in Follow, which drops stale news, swaps the copy and raises Changed
 * with the team before and after. Leave empties the team first and remembers it in _left, so that
 * late news can't bring it back while RepeatLeave goes on calling.
 */
#include "meta/server/player_team.h"

#include <utility>

#include "meta/server/meta_server.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/lobbymember/lobbymember.proto.h"
#include "protomodel/player/profile.h"

namespace game {
namespace {

using protomodel::lobby::LobbyStatus;

constexpr std::chrono::seconds kLeaveCooldown{3};

// The team of the same two players may go by the same id again.
bool IsSame(const PlayerTeam::Lobby& one, const PlayerTeam::Lobby& other) {
  return one && other && one->id == other->id && one->created == other->created;
}

std::string OwnId() { return MetaServer::Profile()->Id(); }

}  // namespace

bool PlayerTeam::News::IsNewTeam() const { return now && !IsSame(before, now); }

PlayerTeam::PlayerTeam(const std::shared_ptr<MetaEventBus>& events) {
  events->Subscribe<AuthenticatedEvent>(this, [this](const AuthenticatedEvent& event) { Follow(event.lobby); });
  events->Subscribe<TeamInviteAppliedInfo>(this, [this](const TeamInviteAppliedInfo& event) { Follow(event.lobby); });
  events->Subscribe<LobbyChangedEvent>(
      this, [this](const LobbyChangedEvent& event) { Follow(event.lobby, event.maxWaitingTimeSec); });
  events->Subscribe<LobbyRemovedEvent>(this, [this](const LobbyRemovedEvent&) { Follow(nullptr, -1, true); });
  events->Subscribe<MatchFoundInfo>(this, [this](const MatchFoundInfo& match) {
    if (_lobby) _match = match;
  });
}

bool PlayerTeam::IsLed() const { return _lobby && _lobby->masterId == OwnId(); }

void PlayerTeam::Follow(const Lobby& lobby, int maxWaitingTimeSec, bool isDissolved) {
  if (_left && IsSame(_left, lobby)) return;
  if (IsSame(_lobby, lobby) && lobby->modified < _lobby->modified) return;  // a late answer to an earlier call
  // Other news, null included, ends the loop in RepeatLeave, which compares with this field.
  _left = nullptr;
  // The team is copied, since changes are found by comparison and others may write to theirs.
  const auto now = lobby ? std::make_shared<protomodel::lobby::Lobby>(*lobby) : nullptr;
  const auto before = std::exchange(_lobby, now);
  if (!now || now->status < LobbyStatus::Searching) _match = std::nullopt;  // it was an earlier search's
  if (before || now) Changed.Raise({before, now, maxWaitingTimeSec, isDissolved});
}

Task<> PlayerTeam::Leave() {
  if (!_lobby) co_return;
  // The local copy is needed after the calls below, during which Follow may clear _left.
  const auto left = _left = std::exchange(_lobby, nullptr);
  _match = std::nullopt;
  Changed.Raise({left, nullptr});
  co_await MetaServer::RemoveLobbyMember(left->id, OwnId());
  RepeatLeave(left).Forget();
}

Task<> PlayerTeam::RepeatLeave(Lobby left) {
  // Pointers are compared, not ids: leaving a further team replaces _left, and that team has a
  // loop of its own.
  while (_left == left) {
    co_await Delay(kLeaveCooldown);
    // Asked once more, since news may have come during the delay.
    if (_left == left) co_await MetaServer::RemoveLobbyMember(left->id, OwnId());
  }
}

}  // namespace game
