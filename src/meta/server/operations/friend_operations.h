// Friends and teams, the lobby, and the search for a game. A call without an answer has the result Failed, but for
// previews, of which it brings none.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "meta/server/operations/results.h"
#include "platform/tasks/task.h"

namespace game {

// Milliseconds by the number of the matchmaking region.
using LatencyByRegion = protomodel::Map<std::int32_t, std::int32_t>;

// Return types show how much of an answer is kept: Outcome is a result with the verdict, Answered
// the whole response with the verdict. The methods from RemoveLobbyMember to GetLobbyInfo also
// raise LobbyChangedEvent when an answer came, refused or not. Methods that start a search or join
// a team by invite differ in whether they take latencies, which are moved on into the request.
class FriendOperations {
 public:
  static Task<Outcome<rpc::SendFriendInviteResponse::Result>> SendFriendInvite(std::string playerId);
  static Task<Outcome<rpc::ApplyFriendInviteResponse::Result>> ApplyFriendInvite(std::string playerId);
  static Task<Outcome<rpc::DeclineFriendInviteResponse::Result>> DeclineFriendInvite(std::string playerId);
  static Task<Answered<rpc::GetOutcomingFriendInvitesResponse>> GetFriendOutcomingInvites();
  static Task<Answered<rpc::GetIncomingFriendInvitesResponse>> GetFriendIncomingInvites();
  static Task<Answered<rpc::GetIncomingFriendInvitesAmountResponse>> GetFriendIncomingInvitesAmount();
  static Task<Outcome<rpc::RemoveFriendResponse::Result>> RemoveFriend(std::string playerId);
  static Task<std::shared_ptr<rpc::GetFriendsListResponse>> GetFriendsList();  // null without an answer
  // Raises ProfileChangedEvent besides returning the response, which GetFriendsList doesn't.
  static Task<Answered<rpc::GetFullFriendsInfoResponse>> GetFullFriendsInfo();

  static Task<Outcome<rpc::ChangePlayerStatusResponse::Result>> ChangePlayerStatus(
      protomodel::player::PlayerStatus status);
  // Offline may mean that the player is offline or that no answer came; the verdict tells which.
  static Task<Answered<rpc::GetPlayerStatusResponse>> GetPlayerStatus(std::string playerId);
  // Unlike GetPlayerStatus, this puts in no Offline without an answer: the response is then a
  // default one.
  static Task<Answered<rpc::GetPlayersStatusesResponse>> GetPlayersStatuses(std::vector<std::string> playerIds);
  // Look at the verdict before taking an empty list for the truth.
  static Task<Answered<rpc::GetPlayerProfilePreviewsResponse>> GetPlayersProfilePreviews(
      std::vector<std::string> playerIds);

  // Raises TeamInviteSentInfo with the receiver's profile and status, on success only.
  static Task<Answered<rpc::SendTeamInviteResponse>> SendTeamInvite(std::string playerId,
                                                                    LatencyByRegion latencyByRegion);
  // Raises ProfileChangedEvent in any case, and after it LobbyChangedEvent if the answer holds a
  // lobby.
  static Task<Answered<rpc::ApplyTeamInviteResponse>> ApplyTeamInvite(std::string lobbyId, std::string senderId,
                                                                      LatencyByRegion latencyByRegion);
  static Task<Outcome<rpc::DeclineTeamInviteResponse::Result>> DeclineTeamInvite(std::string playerId);
  static Task<Outcome<rpc::SendCustomMatchInviteResponse::Result>> SendCustomMatchInvite(
      std::string playerId, std::string roomId, protomodel::requests::BattleMode mode);

  static Task<Answered<rpc::RemoveLobbyMemberResponse>> RemoveLobbyMember(std::string lobbyId, std::string playerId);
  static Task<Answered<rpc::ChangeLobbyMemberStatusResponse>> ChangeLobbyMemberStatus(
      protomodel::lobbymember::LobbyMemberStatus status);
  // Sends no values of its own, while StartSoloGameSearching takes the map, the mode and the
  // latencies from its caller.
  static Task<Answered<rpc::StartGameSearchResponse>> StartGameSearch();
  static Task<Answered<rpc::StopGameSearchResponse>> StopGameSearch();
  static Task<Answered<rpc::ChangeMapResponse>> ChangeMap(std::string lobbyId, std::string mapId);
  static Task<Answered<rpc::ChangeMasterResponse>> ChangeMaster(std::string lobbyId, std::string masterId);
  static Task<Answered<rpc::GetLobbyInfoResponse>> GetLobbyInfo();

  static Task<Outcome<rpc::StartSoloGameSearchingResponse::Result>> StartSoloGameSearching(
      std::string mapId, protomodel::requests::BattleMode battleMode, bool adsWatched, LatencyByRegion latencyByRegion);
  static Task<Outcome<rpc::StopSoloGameSearchingResponse::Result>> StopSoloGameSearching();
};

}  // namespace game
