// Friends and teams, the lobby, and the search for a game. A call that nobody answers has the result Failed.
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

class FriendOperations {
 public:
  static Task<rpc::SendFriendInviteResponse::Result> SendFriendInvite(std::string playerId);
  static Task<rpc::ApplyFriendInviteResponse::Result> ApplyFriendInvite(std::string playerId);
  static Task<rpc::DeclineFriendInviteResponse::Result> DeclineFriendInvite(std::string playerId);
  static Task<rpc::GetOutcomingFriendInvitesResponse> GetFriendOutcomingInvites();
  static Task<rpc::GetIncomingFriendInvitesResponse> GetFriendIncomingInvites();
  static Task<rpc::GetIncomingFriendInvitesAmountResponse> GetFriendIncomingInvitesAmount();
  static Task<rpc::RemoveFriendResponse::Result> RemoveFriend(std::string playerId);
  static Task<std::shared_ptr<rpc::GetFriendsListResponse>> GetFriendsList();  // none without an answer
  static Task<rpc::GetFullFriendsInfoResponse> GetFullFriendsInfo();

  static Task<rpc::ChangePlayerStatusResponse::Result> ChangePlayerStatus(protomodel::player::PlayerStatus status);
  static Task<rpc::GetPlayerStatusResponse> GetPlayerStatus(std::string playerId);
  static Task<rpc::GetPlayersStatusesResponse> GetPlayersStatuses(std::vector<std::string> playerIds);
  static Task<rpc::GetPlayerProfilePreviewsResponse> GetPlayersProfilePreviews(std::vector<std::string> playerIds);

  static Task<rpc::SendTeamInviteResponse> SendTeamInvite(std::string playerId, LatencyByRegion latencyByRegion);
  static Task<rpc::ApplyTeamInviteResponse> ApplyTeamInvite(std::string lobbyId, std::string senderId,
                                                            LatencyByRegion latencyByRegion);
  static Task<rpc::DeclineTeamInviteResponse::Result> DeclineTeamInvite(std::string playerId);
  static Task<rpc::SendCustomMatchInviteResponse::Result> SendCustomMatchInvite(std::string playerId,
                                                                                std::string roomId,
                                                                                protomodel::requests::BattleMode mode);

  static Task<rpc::RemoveLobbyMemberResponse> RemoveLobbyMember(std::string lobbyId, std::string playerId);
  static Task<rpc::ChangeLobbyMemberStatusResponse> ChangeLobbyMemberStatus(
      protomodel::lobbymember::LobbyMemberStatus status);
  static Task<rpc::StartGameSearchResponse> StartGameSearch();
  static Task<rpc::StopGameSearchResponse> StopGameSearch();
  static Task<rpc::ChangeMapResponse> ChangeMap(std::string lobbyId, std::string mapId);
  static Task<rpc::ChangeMasterResponse> ChangeMaster(std::string lobbyId, std::string masterId);
  static Task<rpc::GetLobbyInfoResponse> GetLobbyInfo();

  static Task<rpc::StartSoloGameSearchingResponse::Result> StartSoloGameSearching(
      std::string mapId, protomodel::requests::BattleMode battleMode, bool adsWatched, LatencyByRegion latencyByRegion);
  static Task<rpc::StopSoloGameSearchingResponse::Result> StopSoloGameSearching();
};

}  // namespace game
