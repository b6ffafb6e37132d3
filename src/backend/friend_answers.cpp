/*
 * Registers the handlers for friendships, their lists and players' statuses. An invitation is kept
 * once, with whoever receives it, while a friendship is kept twice, in the profile of each friend.
 * What a player has sent is therefore found by searching everybody else's invitations, and changes
 * to a friendship touch two accounts. Handlers that change another player's friendships or invite
 * him store the change first and push an event to him afterwards. The handlers keep references to
 * the configuration, the players and the push function, which must outlive the answers.
 */
#include "backend/answers.h"
#include "backend/leaderboards.h"
#include "backend/ranked_tickets.h"
#include "meta/rules/lists.h"
#include "net/calls/friend_calls.h"

namespace game {
namespace {

using namespace protomodel::rpc;
using protomodel::Any;
using protomodel::player::PlayerStatus;

// Writes one direction only, so a friendship takes two calls with the roles swapped. The entry is
// keyed by id: a repeated call renews the time and adds no second entry.
void AddFriend(const std::string& id, Profile& profile) {
  auto& entry = profile.gameInfo.Set().friends[id].Set();
  entry.id = id;
  entry.since = Now();
}

void AddFriendships(const Config& config, Players& players, const Push& push, Answers& answers) {
  // A limit of 50 makes a profile with 50 friends full and one with 49 not. A profile without game
  // info counts as having none.
  const auto isFull = [&config](const Profile& profile) {
    return static_cast<int>(profile.gameInfo.OrEmpty().friends.size()) >= config.common.OrEmpty().friendsLimit;
  };
  // The sender's list alone is checked for room here. Whether the receiver has any is asked when
  // he accepts.
  answers.On(calls::SendFriendInvite, [&, isFull](const Player& player, const auto& request, const auto&) {
    using Result = SendFriendInviteResponse::Result;
    // A rival has no invitations to enter this in, so the sender gets his success and nothing is
    // stored.
    if (IsRival(request.id)) return Result::Success;
    auto* const other = players.Find(request.id);
    // Pointers are compared, which rules out that somebody invites himself.
    if (!other || other == &player) return Result::Failed;
    if (player.profile.gameInfo.OrEmpty().friends.Find(other->id)) return Result::AlreadyAdded;
    if (isFull(player.profile)) return Result::FriendsLimitReached;
    if (!AddOnce(player.id, other->invitations)) return Result::AlreadyInvited;
    const auto most = config.common.OrEmpty().invitationSettings.OrEmpty().invitesLimit;
    // A limit of 0 or less means no limit. With 20, the 21st invitation pushes out the one at the
    // front, so a new one is never refused for want of room.
    if (most > 0 && std::ssize(other->invitations) > most) other->invitations.erase(other->invitations.begin());
    players.SaveInvitations();
    FriendInviteReceivedEvent event;
    event.senderProfile = Preview(player);
    push(*other, RpcMethod::FriendInviteReceived, Any::Pack(event));
    return Result::Success;
  });
  // The caller is the one who was invited. Normally this needs his invitation, but a friendship
  // that only the other side has on record is completed without one.
  answers.On(calls::ApplyFriendInvite, [&, isFull](Player& player, const auto& request, const auto&) {
    using Result = ApplyFriendInviteResponse::Result;
    if (player.profile.gameInfo.OrEmpty().friends.Find(request.id)) return Result::AlreadyFriends;  // he was quicker
    auto* const found = players.Find(request.id);
    // The disk may have been full when only the other one's account was saved.
    const bool hasBegun = found && found->profile.gameInfo.OrEmpty().friends.Find(player.id);
    if (!hasBegun && !IsListed(request.id, player.invitations)) return Result::InviteDoesntExist;
    auto& other = *found;
    // In a friendship that has begun, the other one's list contains this player already. Were it
    // checked again, a 50th friend under a limit of 50 could never be completed.
    if (isFull(player.profile) || (!hasBegun && isFull(other.profile))) return Result::FriendsListFull;
    AddFriend(other.id, player.profile);
    AddFriend(player.id, other.profile);
    players.Keep(other);
    // Their file still names this one, by which the next start completes what a backend that ends now leaves half done.
    std::erase(player.invitations, other.id);
    // Both may have invited each other, and the opposite invitation has no more use either.
    std::erase(other.invitations, player.id);
    FriendAddedEvent event;
    event.friendPreview = Preview(player);
    // The receiver gets his own changed profile along with the preview of his new friend.
    event.profile = other.profile;
    push(other, RpcMethod::FriendAdded, Any::Pack(event));
    return Result::Success;
  });
  // Answers false if there was no such invitation. The sender isn't told of the refusal.
  answers.On(calls::DeclineFriendInvite, [&](Player& player, const auto& request, const auto&) {
    const bool wasInvited = std::erase(player.invitations, request.id) > 0;
    players.SaveInvitations();
    return wasInvited;
  });
  answers.On(calls::RemoveFriend, [&](Player& player, const auto& request, const auto&) {
    using Result = RemoveFriendResponse::Result;
    players.SaveInvitations();  // without the one that has made them friends, or it would do so again
    if (!player.profile.gameInfo.Set().friends.Remove(request.id)) return Result::NotSuchFriend;
    auto* const other = players.Find(request.id);
    if (!other) return Result::Success;  // the account is deleted
    // The caller's own entry is gone by now. This takes out the mirrored one, so that neither
    // profile names the other.
    other->profile.gameInfo.Set().friends.Remove(player.id);
    players.Keep(*other);
    FriendRemovedEvent event;
    event.formerFriendId = player.id;
    event.profile = other->profile;
    push(*other, RpcMethod::FriendRemoved, Any::Pack(event));
    return Result::Success;
  });
}

void AddFriendLists(Players& players, Answers& answers) {
  answers.Tell(calls::GetFriendOutcomingInvites, [&](const Player& player, const auto&, auto& response) {
    // Senders keep no list of their own, so this goes through the invitations of all players.
    for (const auto& [id, other] : players.All())
      if (IsListed(player.id, other.invitations)) response.profiles.push_back(Preview(other));
    return true;
  });
  answers.Tell(calls::GetFriendIncomingInvites, [&](const Player& player, const auto&, auto& response) {
    for (const auto& id : player.invitations) response.profiles.push_back(Preview(*players.Find(id)));
    return true;
  });
  answers.Tell(calls::GetFriendIncomingInvitesAmount, [](const Player& player, const auto&, auto& response) {
    response.amount = static_cast<int>(player.invitations.size());
    return true;
  });
  answers.Tell(calls::GetFriendsList, [&](const Player& player, const auto&, auto& response) {
    // Going through the players rather than the friends' ids leaves out friends whose accounts no
    // longer exist.
    for (const auto& [id, other] : players.All()) {
      if (!player.profile.gameInfo.OrEmpty().friends.Find(id)) continue;
      response.profiles.push_back(Preview(other));
      response.statuses.Set(id, other.status);
    }
    return true;
  });
  answers.Tell(calls::GetFullFriendsInfo, [&](const Player& player, const auto&, auto& response) {
    for (const auto& [id, other] : players.All()) {
      // Both tests for invitations stand before the check for friendship, which skips the rest of
      // the round for everybody who isn't a friend.
      if (IsListed(id, player.invitations)) response.incomingInvitesProfiles.Set(id, Preview(other));
      if (IsListed(player.id, other.invitations)) response.outcomingInvitesProfiles.Set(id, Preview(other));
      if (!player.profile.gameInfo.OrEmpty().friends.Find(id)) continue;
      auto& entry = response.friends[id].Set();
      entry.profile = Preview(other);
      entry.status = other.status;
    }
    return true;
  });
}

void AddStatuses(const Config& config, Players& players, const Push& push, Answers& answers) {
  // A player who is back in the menus without a result has left his seat, if he had one.
  answers.On(calls::ChangePlayerStatus, [&](Player& player, const auto& request, const auto&) {
    const bool isInMenus = request.status == PlayerStatus::Online || request.status == PlayerStatus::InHub;
    // The device with the battle may have no line just now.
    const bool isOnOther = player.match.device && player.match.device != player.device;
    // Such a match is left alone when this device shows the menus, as it may still be played.
    const bool mayGoOnElsewhere = player.match.IsLeft() && (isOnOther || player.match.leftSince == 0);
    // A match that has failed, or hasn't come about, costs nothing.
    if (isInMenus && !mayGoOnElsewhere && (LoseLeftMatch(config, player) || ReturnTicket(config, player))) {
      UpdateEvent event;
      event.profile = player.profile;
      push(player, RpcMethod::Update, Any::Pack(event));
    }
    if (isInMenus) player.searchedBattle = {};
    // While there is a match, a status from outside the menus is ignored. One from the menus is
    // taken in any case.
    if (isInMenus || player.match.state.matchId.empty()) player.status = request.status;
    return true;
  });
  answers.Tell(calls::GetPlayerStatus, [&](const Player&, const auto& request, auto& response) {
    const auto* const player = players.Find(request.playerId);
    if (player) response.status = player->status;
    // For a rival the call succeeds with the response's default status. Any other unknown id makes
    // it fail.
    return player || IsRival(request.playerId);
  });
  answers.Tell(calls::GetPlayersStatuses, [&](const Player&, const auto& request, auto& response) {
    // Unknown ids are left out of the response and don't make the call fail.
    for (const auto& id : request.playerIds)
      if (const auto* const player = players.Find(id)) response.statuses.Set(id, player->status);
    return true;
  });
  answers.Tell(calls::GetPlayersProfilePreviews, [&](const Player&, const auto& request, auto& response) {
    for (const auto& id : request.playerIds) {
      const auto* const player = players.Find(id);
      if (!player) continue;
      response.profiles.Set(id, Preview(*player));
      response.statuses.Set(id, player->status);
    }
    return true;
  });
}

}  // namespace

void AddFriendAnswers(const Config& config, Players& players, const Push& push, Answers& answers) {
  AddFriendships(config, players, push, answers);
  AddFriendLists(players, answers);
  AddStatuses(config, players, push, answers);
}

}  // namespace game
