// Friends and teams, the lobby, and the search for a game.
#pragma once

#include "net/calls/service_call.h"
#include "protomodel/rpc/rpc.proto.h"

namespace game::calls {

using namespace protomodel::rpc;  // NOLINT: rows name little else

// The rows of this table keep the default rules: retries is 0, and a profile is taken from
// successes and refusals. A request whose class has an idempotence key still gets a new one from
// Message, and Repeats then returns 3 for it.
constexpr auto SendFriendInvite =
    Call<SendFriendInviteResponse, &SendFriendInviteRequest::id>(RpcMethod::SendFriendInvite);
constexpr auto ApplyFriendInvite =
    Call<ApplyFriendInviteResponse, &ApplyFriendInviteRequest::id>(RpcMethod::ApplyFriendInvite);
constexpr auto DeclineFriendInvite =
    Call<DeclineFriendInviteResponse, &DeclineFriendInviteRequest::id>(RpcMethod::DeclineFriendInvite);
// Callers set nothing, so the request class is named where other rows list fields, which selects
// the second form of Call. The message classes put Outcoming before Friend, while the row and its
// RpcMethod put it after.
constexpr auto GetFriendOutcomingInvites =
    Call<GetOutcomingFriendInvitesResponse, GetOutcomingFriendInvitesRequest>(RpcMethod::GetFriendOutcomingInvites);
constexpr auto GetFriendIncomingInvites =
    Call<GetIncomingFriendInvitesResponse, GetIncomingFriendInvitesRequest>(RpcMethod::GetFriendIncomingInvites);
constexpr auto GetFriendIncomingInvitesAmount =
    Call<GetIncomingFriendInvitesAmountResponse, GetIncomingFriendInvitesAmountRequest>(
        RpcMethod::GetFriendIncomingInvitesAmount);
constexpr auto RemoveFriend = Call<RemoveFriendResponse, &RemoveFriendRequest::id>(RpcMethod::RemoveFriend);
constexpr auto GetFriendsList = Call<GetFriendsListResponse, GetFriendsListRequest>(RpcMethod::GetFriendsList);
// With Empty as the request, Message takes no arguments.
constexpr auto GetFullFriendsInfo = Call<GetFullFriendsInfoResponse, Empty>(RpcMethod::GetFullFriendsInfo);

constexpr auto ChangePlayerStatus =
    Call<ChangePlayerStatusResponse, &ChangePlayerStatusRequest::status>(RpcMethod::ChangePlayerStatus);
constexpr auto GetPlayerStatus =
    Call<GetPlayerStatusResponse, &GetPlayerStatusRequest::playerId>(RpcMethod::GetPlayerStatus);
constexpr auto GetPlayersStatuses =
    Call<GetPlayersStatusesResponse, &GetPlayersStatusesRequest::playerIds>(RpcMethod::GetPlayersStatuses);
// The row says Players where the RpcMethod and the message classes say Player.
constexpr auto GetPlayersProfilePreviews =
    Call<GetPlayerProfilePreviewsResponse, &GetPlayerProfilePreviewsRequest::playerIds>(
        RpcMethod::GetPlayerProfilePreviews);

// Who invites and who accepts both pass latencyByRegion; who declines passes only senderId.
constexpr auto SendTeamInvite =
    Call<SendTeamInviteResponse, &SendTeamInviteRequest::id, &SendTeamInviteRequest::latencyByRegion>(
        RpcMethod::SendTeamInvite);
// lobbyId goes before senderId. If both have one type, the compiler won't notice when a caller
// swaps them.
constexpr auto ApplyTeamInvite =
    Call<ApplyTeamInviteResponse, &ApplyTeamInviteRequest::lobbyId, &ApplyTeamInviteRequest::senderId,
         &ApplyTeamInviteRequest::latencyByRegion>(RpcMethod::ApplyTeamInvite);
constexpr auto DeclineTeamInvite =
    Call<DeclineTeamInviteResponse, &DeclineTeamInviteRequest::senderId>(RpcMethod::DeclineTeamInvite);
// Names a room, not a lobby, and carries the battle mode in place of latencies.
constexpr auto SendCustomMatchInvite =
    Call<SendCustomMatchInviteResponse, &SendCustomMatchInviteRequest::playerId, &SendCustomMatchInviteRequest::roomId,
         &SendCustomMatchInviteRequest::battleMode>(RpcMethod::SendCustomMatchInvite);

constexpr auto RemoveLobbyMember =
    Call<RemoveLobbyMemberResponse, &RemoveLobbyMemberRequest::playerId>(RpcMethod::RemoveLobbyMember);
constexpr auto ChangeLobbyMemberStatus =
    Call<ChangeLobbyMemberStatusResponse, &ChangeLobbyMemberStatusRequest::newStatus>(
        RpcMethod::ChangeLobbyMemberStatus);
constexpr auto StartGameSearch = Call<StartGameSearchResponse, Empty>(RpcMethod::StartGameSearch);
constexpr auto StopGameSearch = Call<StopGameSearchResponse, Empty>(RpcMethod::StopGameSearch);
// The lobby comes first and the new value second, here and in ChangeMaster. The search and the
// lobby's info are asked for without a lobbyId.
constexpr auto ChangeMap =
    Call<ChangeMapResponse, &ChangeMapRequest::lobbyId, &ChangeMapRequest::mapId>(RpcMethod::ChangeMap);
constexpr auto ChangeMaster =
    Call<ChangeMasterResponse, &ChangeMasterRequest::lobbyId, &ChangeMasterRequest::masterId>(RpcMethod::ChangeMaster);
// The method sent is GetLobbyStatus, though the row and its response say GetLobbyInfo.
constexpr auto GetLobbyInfo = Call<GetLobbyInfoResponse, Empty>(RpcMethod::GetLobbyStatus);

// The map, mode and latencies travel with this request, while StartGameSearch sends no values at
// all. Stopping has a row of its own for each kind of search.
constexpr auto StartSoloGameSearching =
    Call<StartSoloGameSearchingResponse, &StartSoloGameSearchingRequest::mapId,
         &StartSoloGameSearchingRequest::battleMode, &StartSoloGameSearchingRequest::adsWatched,
         &StartSoloGameSearchingRequest::latencyByRegion>(RpcMethod::StartSoloGameSearching);
constexpr auto StopSoloGameSearching =
    Call<StopSoloGameSearchingResponse, StopSoloGameSearchingRequest>(RpcMethod::StopSoloGameSearching);

}  // namespace game::calls
