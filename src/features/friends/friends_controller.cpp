/*
 * Sends friend invitations and answers whether a player can still be invited. Two sets of ids
 * serve the quick checks: one filled by AddIdToCached, the other by UpdateOutgoingInvites from the
 * server's list. CanSendInvite combines them with the sender's friends without a request, while
 * IsInvitedToFriends asks the server each time. Sending an invitation changes neither set, so a
 * caller that wants it remembered has to add the id itself.
 */
#include "features/friends/friends_controller.h"

#include <algorithm>

#include "features/friends/warning_popup.h"
#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "protomodel/player/profile.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/routes/invitation_results.h"

namespace game::friends {
namespace {

const LoggerOf<FriendsController> s_log;

}  // namespace

// Only the ids from AddIdToCached are forgotten. An id in the list from the server still counts as
// invited.
void FriendsController::Clear() {
  s_log.Information("[{0}]", "Clear");
  _invitedToFriendsPlayerIds->clear();
}

void FriendsController::AddIdToCached(const std::string& id) {
  s_log.Information("[{0}] id: {1}", "AddIdToCached", id);
  _invitedToFriendsPlayerIds->insert(id);
}

Task<bool> FriendsController::SendInviteToFriends(std::string id, std::string invitationType) {
  constexpr auto kName = "SendInviteToFriends";
  s_log.Information("[{0}] id: {1}, type: {2}", kName, id, invitationType);
  const auto result = co_await MetaServer::SendFriendInvite(id);
  s_log.Information("[{0}] send friend {1} invite result: {2}", kName, id, result);
  const auto warning = WarningFor(result);
  const bool isSent = warning == WarningPopupType::InviteSent;
  // Only a result that maps to InviteSent is reported to analytics and returned as true. The
  // report goes out before the popup, so it doesn't wait for the player.
  if (isSent) ZellAnalytics::UpdateFriends("sendInvitation", invitationType, id);
  // The popup is shown for failures as well, and the caller gets the result only after this wait
  // ends.
  co_await WarningPopup::Show(warning);
  co_return isSent;
}

bool FriendsController::CanSendInvite(const protomodel::player::Profile& sender, const std::string& id) {
  // Both checks run even if the first already decides, so the log line can show the two values.
  const bool isCached = IsInvitedToFriendsCached(id);
  const bool isFriend = IsPlayersFriends(sender, id);
  s_log.Information("[{0}] id: {1}; is cached: {2}; is friend: {3}", "CanSendInvite", id, isCached, isFriend);
  return !isCached && !isFriend;
}

bool FriendsController::IsInvitedToFriendsCached(const std::string& id) {
  constexpr auto kName = "IsInvitedToFriendsCached";
  s_log.Information("[{0}] id: {1}", kName, id);
  // Either set is enough. The first catches ids added since the last update from the server.
  if (_invitedToFriendsPlayerIds->contains(id)) return true;
  if (!_outgoingInvites->contains(id)) return false;
  s_log.Information("[{0}] id {1} is already invited", kName, id);
  return true;
}

Task<bool> FriendsController::IsInvitedToFriends(std::string id) {
  s_log.Information("[{0}] id: {1}", "IsInvitedToFriends", id);
  const auto answer = co_await MetaServer::GetFriendOutcomingInvites();
  s_log.Information("[{0}] id: {1} response result: {2}", "IsInvitedToFriends", id, answer.result);
  // A failed request also gives false, so false doesn't prove that there is no invitation. The
  // answer isn't copied into _outgoingInvites.
  const bool isInvited =
      answer.result == rpc::GetOutcomingFriendInvitesResponse::Result::Success &&
      std::ranges::any_of(answer.profiles, [&](const auto& profile) { return profile.OrEmpty().id == id; });
  if (isInvited) s_log.Information("[{0}] id {1} is already invited", "IsInvitedToFriends", id);
  co_return isInvited;
}

// Looks only in the first player's list; the second player's own list isn't consulted.
bool FriendsController::IsPlayersFriends(const protomodel::player::Profile& first, const std::string& secondId) {
  return first.gameInfo.OrEmpty().friends.Find(secondId) != nullptr;
}

Task<> FriendsController::UpdateOutgoingInvites() {
  s_log.Information("[{0}]", "UpdateOutgoingInvites");
  const auto answer = co_await MetaServer::GetFriendOutcomingInvites();
  // After a failure the former list stays in use. Clearing it before the answer was known would
  // make invited players look free to invite.
  if (answer.result != rpc::GetOutcomingFriendInvitesResponse::Result::Success) co_return;
  s_log.Information("[{0}] outgoing invites updated", "UpdateOutgoingInvites");
  _outgoingInvites->clear();
  for (const auto& profile : answer.profiles) _outgoingInvites->insert(profile.OrEmpty().id);
}

}  // namespace game::friends
