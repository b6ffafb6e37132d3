/*
 * Carries requests about friends, teams, the lobby and game searches to the backend. Most methods
 * await one Ask and pass on its result or its whole response, together with the verdict.
 * Accepting, declining or removing a friend also raises ProfileChangedEvent, once Ask has stored
 * the profile that the answer may bring. Lobby methods go through AskLobby, so listeners can
 * follow the lobby by LobbyChangedEvent instead of by return values. Refusals aren't logged here;
 * callers learn of them from what is returned.
 */
#include "meta/server/operations/friend_operations.h"

#include "meta/server/operations/operation.h"
#include "net/calls/friend_calls.h"
#include "protomodel/lobby/lobby.proto.h"
#include "protomodel/lobbymember/lobbymember.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/player/profile_preview.h"

namespace game {
namespace {

using protomodel::player::PlayerStatus;

// Makes a call whose answer holds the present lobby, and raises the event of it. Without an answer it raises nothing.
template <class Request, class Response, auto... Fields>
Task<Answered<Response>> AskLobby(ServiceCall<Request, Response, Fields...> call, FieldValue<Fields>... values) {
  // The response is now a value, a default one if none came, so from here on the verdict tells
  // whether there was an answer.
  auto response = (co_await Ask(call, std::move(values)...)).ResponseOr();
  int maxWaitingTime = 0;
  // The read is compiled just for responses that have this field. For the others the event carries
  // 0.
  if constexpr (requires { response.maxWaitingTime; }) maxWaitingTime = response.maxWaitingTime;
  // Answered includes refusals, so the event also goes out with the lobby of a refused call.
  if (response.verdict == Verdict::Answered)
    MetaServer::Raise<LobbyChangedEvent>(response.lobby.Hold(), maxWaitingTime);
  co_return response;
}

}  // namespace

Task<Outcome<rpc::SendFriendInviteResponse::Result>> FriendOperations::SendFriendInvite(std::string playerId) {
  // An invite to oneself ends here, without a request.
  if (playerId == CurrentProfile()->Id()) co_return rpc::SendFriendInviteResponse::Result::Failed;
  co_return (co_await Ask(calls::SendFriendInvite, playerId)).Result();
}

Task<Outcome<rpc::ApplyFriendInviteResponse::Result>> FriendOperations::ApplyFriendInvite(std::string playerId) {
  const auto answer = co_await Ask(calls::ApplyFriendInvite, playerId);
  // Raised whatever the result is, because a call may be set to take the profile of a refusal too.
  RaiseProfileChanged();
  co_return answer.Result();
}

Task<Outcome<rpc::DeclineFriendInviteResponse::Result>> FriendOperations::DeclineFriendInvite(std::string playerId) {
  const auto answer = co_await Ask(calls::DeclineFriendInvite, playerId);
  RaiseProfileChanged();
  co_return answer.Result();
}

Task<Answered<rpc::GetOutcomingFriendInvitesResponse>> FriendOperations::GetFriendOutcomingInvites() {
  // Without an answer this is a default response; the verdict tells it from an answer that lists
  // no invites.
  co_return (co_await Ask(calls::GetFriendOutcomingInvites)).ResponseOr();
}

Task<Answered<rpc::GetIncomingFriendInvitesResponse>> FriendOperations::GetFriendIncomingInvites() {
  co_return (co_await Ask(calls::GetFriendIncomingInvites)).ResponseOr();
}

Task<Answered<rpc::GetIncomingFriendInvitesAmountResponse>> FriendOperations::GetFriendIncomingInvitesAmount() {
  co_return (co_await Ask(calls::GetFriendIncomingInvitesAmount)).ResponseOr();
}

Task<Outcome<rpc::RemoveFriendResponse::Result>> FriendOperations::RemoveFriend(std::string playerId) {
  const auto answer = co_await Ask(calls::RemoveFriend, playerId);
  RaiseProfileChanged();
  co_return answer.Result();
}

Task<std::shared_ptr<rpc::GetFriendsListResponse>> FriendOperations::GetFriendsList() {
  // The bare pointer leaves the verdict behind, so null doesn't say whether the request was
  // dropped or its fate is unknown.
  co_return (co_await Ask(calls::GetFriendsList)).response;
}

Task<Answered<rpc::GetFullFriendsInfoResponse>> FriendOperations::GetFullFriendsInfo() {
  const auto answer = co_await Ask(calls::GetFullFriendsInfo);
  RaiseProfileChanged();
  // ResponseOr moves the response's contents out, even though the answer is const, so nothing may
  // read the answer after it.
  co_return answer.ResponseOr();
}

Task<Outcome<rpc::ChangePlayerStatusResponse::Result>> FriendOperations::ChangePlayerStatus(PlayerStatus status) {
  co_return (co_await Ask(calls::ChangePlayerStatus, status)).Result();
}

Task<Answered<rpc::GetPlayerStatusResponse>> FriendOperations::GetPlayerStatus(std::string playerId) {
  // Without an answer the player is taken to be offline, instead of having whatever status a
  // default response holds.
  rpc::GetPlayerStatusResponse none;
  none.status = PlayerStatus::Offline;
  co_return (co_await Ask(calls::GetPlayerStatus, playerId)).ResponseOr(std::move(none));
}

Task<Answered<rpc::GetPlayersStatusesResponse>> FriendOperations::GetPlayersStatuses(
    std::vector<std::string> playerIds) {
  // The braces build the list type of the request from the two iterators. Ask can take them
  // because that type follows from the call and isn't deduced from the argument.
  co_return (co_await Ask(calls::GetPlayersStatuses, {playerIds.begin(), playerIds.end()})).ResponseOr();
}

Task<Answered<rpc::GetPlayerProfilePreviewsResponse>> FriendOperations::GetPlayersProfilePreviews(
    std::vector<std::string> playerIds) {
  // Without an answer the result still reads Success with no previews, so just the verdict shows
  // that the backend was silent.
  rpc::GetPlayerProfilePreviewsResponse none;
  none.result = rpc::GetPlayerProfilePreviewsResponse::Result::Success;  // for an empty list
  co_return (co_await Ask(calls::GetPlayersProfilePreviews, {playerIds.begin(), playerIds.end()}))
      .ResponseOr(std::move(none));
}

Task<Answered<rpc::SendTeamInviteResponse>> FriendOperations::SendTeamInvite(std::string playerId,
                                                                             LatencyByRegion latencyByRegion) {
  const auto answer = co_await Ask(calls::SendTeamInvite, playerId, std::move(latencyByRegion));
  // The event must take its values before ResponseOr below moves them out of the answer. A refused
  // invite raises nothing.
  if (answer.IsSuccess())
    MetaServer::Raise<TeamInviteSentInfo>(answer->receiverProfile.Hold(), answer->receiverStatus, answer->teamId);
  rpc::SendTeamInviteResponse none;
  none.receiverStatus = PlayerStatus::Offline;
  co_return answer.ResponseOr(std::move(none));
}

Task<Answered<rpc::ApplyTeamInviteResponse>> FriendOperations::ApplyTeamInvite(std::string lobbyId,
                                                                               std::string senderId,
                                                                               LatencyByRegion latencyByRegion) {
  const auto answer = co_await Ask(calls::ApplyTeamInvite, lobbyId, senderId, std::move(latencyByRegion));
  RaiseProfileChanged();
  // The answer is tested first, since without a response there is no lobby to look at. The result
  // isn't tested, so a refusal that brings a lobby announces it as well. The 0 is the waiting
  // time, as in AskLobby for a response without one.
  if (answer && answer->lobby) MetaServer::Raise<LobbyChangedEvent>(answer->lobby.Hold(), 0);
  co_return answer.ResponseOr();
}

Task<Outcome<rpc::DeclineTeamInviteResponse::Result>> FriendOperations::DeclineTeamInvite(std::string playerId) {
  co_return (co_await Ask(calls::DeclineTeamInvite, playerId)).Result();
}

Task<Outcome<rpc::SendCustomMatchInviteResponse::Result>> FriendOperations::SendCustomMatchInvite(
    std::string playerId, std::string roomId, protomodel::requests::BattleMode mode) {
  co_return (co_await Ask(calls::SendCustomMatchInvite, playerId, roomId, mode)).Result();
}

Task<Answered<rpc::RemoveLobbyMemberResponse>> FriendOperations::RemoveLobbyMember(std::string, std::string playerId) {
  // This is no coroutine and just hands on the task of AskLobby. That works because AskLobby takes
  // the call and its values by value, so they live on when the parameters here are gone.
  return AskLobby(calls::RemoveLobbyMember, playerId);
}

Task<Answered<rpc::ChangeLobbyMemberStatusResponse>> FriendOperations::ChangeLobbyMemberStatus(
    protomodel::lobbymember::LobbyMemberStatus status) {
  return AskLobby(calls::ChangeLobbyMemberStatus, status);
}

Task<Answered<rpc::StartGameSearchResponse>> FriendOperations::StartGameSearch() {
  return AskLobby(calls::StartGameSearch);
}

Task<Answered<rpc::StopGameSearchResponse>> FriendOperations::StopGameSearch() {
  return AskLobby(calls::StopGameSearch);
}

Task<Answered<rpc::ChangeMapResponse>> FriendOperations::ChangeMap(std::string lobbyId, std::string mapId) {
  return AskLobby(calls::ChangeMap, lobbyId, mapId);
}

Task<Answered<rpc::ChangeMasterResponse>> FriendOperations::ChangeMaster(std::string lobbyId, std::string masterId) {
  return AskLobby(calls::ChangeMaster, lobbyId, masterId);
}

// A query, yet it raises LobbyChangedEvent like the calls that change the lobby.
Task<Answered<rpc::GetLobbyInfoResponse>> FriendOperations::GetLobbyInfo() { return AskLobby(calls::GetLobbyInfo); }

Task<Outcome<rpc::StartSoloGameSearchingResponse::Result>> FriendOperations::StartSoloGameSearching(
    std::string mapId, protomodel::requests::BattleMode battleMode, bool adsWatched, LatencyByRegion latencyByRegion) {
  const auto answer =
      co_await Ask(calls::StartSoloGameSearching, mapId, battleMode, adsWatched, std::move(latencyByRegion));
  // A solo search has no lobby to announce, so it uses Ask directly and raises no event; the
  // caller has the returned outcome to go by.
  co_return answer.Result();
}

Task<Outcome<rpc::StopSoloGameSearchingResponse::Result>> FriendOperations::StopSoloGameSearching() {
  co_return (co_await Ask(calls::StopSoloGameSearching)).Result();
}

}  // namespace game
