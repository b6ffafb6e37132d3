// Friends and teams, the lobby, and the search for a game.
#pragma once

#include "net/calls/service_call.h"
#include "protomodel/rpc/rpc.proto.h"

namespace game::calls {

using namespace protomodel::rpc;  // NOLINT: rows name little else

constexpr auto SendFriendInvite =
    Call<SendFriendInviteResponse>(RpcMethod::SendFriendInvite, &SendFriendInviteRequest::id);
constexpr auto ApplyFriendInvite =
    Call<ApplyFriendInviteResponse>(RpcMethod::ApplyFriendInvite, &ApplyFriendInviteRequest::id);
constexpr auto DeclineFriendInvite =
    Call<DeclineFriendInviteResponse>(RpcMethod::DeclineFriendInvite, &DeclineFriendInviteRequest::id);
constexpr auto GetFriendOutcomingInvites =
    Call<GetOutcomingFriendInvitesResponse, GetOutcomingFriendInvitesRequest>(RpcMethod::GetFriendOutcomingInvites);
constexpr auto GetFriendIncomingInvites =
    Call<GetIncomingFriendInvitesResponse, GetIncomingFriendInvitesRequest>(RpcMethod::GetFriendIncomingInvites);
constexpr auto GetFriendIncomingInvitesAmount =
    Call<GetIncomingFriendInvitesAmountResponse, GetIncomingFriendInvitesAmountRequest>(
        RpcMethod::GetFriendIncomingInvitesAmount);
constexpr auto RemoveFriend = Call<RemoveFriendResponse>(RpcMethod::RemoveFriend, &RemoveFriendRequest::id);
constexpr auto GetFriendsList = Call<GetFriendsListResponse, GetFriendsListRequest>(RpcMethod::GetFriendsList);
constexpr auto GetFullFriendsInfo = Call<GetFullFriendsInfoResponse, Empty>(RpcMethod::GetFullFriendsInfo);

constexpr auto ChangePlayerStatus =
    Call<ChangePlayerStatusResponse>(RpcMethod::ChangePlayerStatus, &ChangePlayerStatusRequest::status);
constexpr auto GetPlayerStatus =
    Call<GetPlayerStatusResponse>(RpcMethod::GetPlayerStatus, &GetPlayerStatusRequest::playerId);
constexpr auto GetPlayersStatuses =
    Call<GetPlayersStatusesResponse>(RpcMethod::GetPlayersStatuses, &GetPlayersStatusesRequest::playerIds);
constexpr auto GetPlayersProfilePreviews = Call<GetPlayerProfilePreviewsResponse>(
    RpcMethod::GetPlayerProfilePreviews, &GetPlayerProfilePreviewsRequest::playerIds);

constexpr auto SendTeamInvite = Call<SendTeamInviteResponse>(RpcMethod::SendTeamInvite, &SendTeamInviteRequest::id,
                                                             &SendTeamInviteRequest::latencyByRegion);
constexpr auto ApplyTeamInvite =
    Call<ApplyTeamInviteResponse>(RpcMethod::ApplyTeamInvite, &ApplyTeamInviteRequest::lobbyId,
                                  &ApplyTeamInviteRequest::senderId, &ApplyTeamInviteRequest::latencyByRegion);
constexpr auto DeclineTeamInvite =
    Call<DeclineTeamInviteResponse>(RpcMethod::DeclineTeamInvite, &DeclineTeamInviteRequest::senderId);
constexpr auto SendCustomMatchInvite = Call<SendCustomMatchInviteResponse>(
    RpcMethod::SendCustomMatchInvite, &SendCustomMatchInviteRequest::playerId, &SendCustomMatchInviteRequest::roomId,
    &SendCustomMatchInviteRequest::battleMode);

constexpr auto RemoveLobbyMember =
    Call<RemoveLobbyMemberResponse>(RpcMethod::RemoveLobbyMember, &RemoveLobbyMemberRequest::playerId);
constexpr auto ChangeLobbyMemberStatus = Call<ChangeLobbyMemberStatusResponse>(
    RpcMethod::ChangeLobbyMemberStatus, &ChangeLobbyMemberStatusRequest::newStatus);
constexpr auto StartGameSearch = Call<StartGameSearchResponse, Empty>(RpcMethod::StartGameSearch);
constexpr auto StopGameSearch = Call<StopGameSearchResponse, Empty>(RpcMethod::StopGameSearch);
constexpr auto ChangeMap =
    Call<ChangeMapResponse>(RpcMethod::ChangeMap, &ChangeMapRequest::lobbyId, &ChangeMapRequest::mapId);
constexpr auto ChangeMaster =
    Call<ChangeMasterResponse>(RpcMethod::ChangeMaster, &ChangeMasterRequest::lobbyId, &ChangeMasterRequest::masterId);
constexpr auto GetLobbyInfo = Call<GetLobbyInfoResponse, Empty>(RpcMethod::GetLobbyStatus);

constexpr auto StartSoloGameSearching = Call<StartSoloGameSearchingResponse>(
    RpcMethod::StartSoloGameSearching, &StartSoloGameSearchingRequest::mapId,
    &StartSoloGameSearchingRequest::battleMode, &StartSoloGameSearchingRequest::adsWatched,
    &StartSoloGameSearchingRequest::latencyByRegion);
constexpr auto StopSoloGameSearching =
    Call<StopSoloGameSearchingResponse, StopSoloGameSearchingRequest>(RpcMethod::StopSoloGameSearching);

}  // namespace game::calls
