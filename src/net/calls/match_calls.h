// The player's account, and battles from their begin to their record.
#pragma once

#include "net/calls/service_call.h"
#include "protomodel/rpc/rpc.proto.h"

namespace game::calls {

using namespace protomodel::rpc;  // NOLINT: rows name little else

constexpr auto GetProfile = Call<ProfileResponse, Empty>(RpcMethod::GetProfile).WithoutKey();
constexpr auto GetConfig =
    Call<GetConfigResponse>(RpcMethod::GetConfig, &GetConfigRequest::clientConfigHashes).Retried();
constexpr auto SaveClient = Call<SaveClientResponse>(RpcMethod::SaveClient, &SaveClientRequest::clientInfo);
constexpr auto DeleteProfile = Call<Empty, Empty>(RpcMethod::DeleteProfile).WithoutKey();

constexpr auto BeginMatch = Call<BeginMatchResponse>(RpcMethod::BeginMatch, &BeginMatchRequest::matchState)
                                .UntilCancelled()
                                .TakingProfile(ProfileUse::OnSuccess);
constexpr auto LoseMatch = Call<MatchResultResponse>(RpcMethod::LoseMatch, &LoseMatchRequest::EndMatchParameters,
                                                     &LoseMatchRequest::matchId, &LoseMatchRequest::matchState)
                               .UntilAnswered();
constexpr auto WinMatch = Call<MatchResultResponse>(RpcMethod::WinMatch, &WinMatchRequest::EndMatchParameters,
                                                    &WinMatchRequest::matchId, &WinMatchRequest::matchState)
                              .UntilAnswered();
constexpr auto CompleteTutorialBattle =
    Call<CompleteTutorialBattleResponse>(RpcMethod::CompleteTutorialBattle, &CompleteTutorialBattleRequest::battle,
                                         &CompleteTutorialBattleRequest::EndMatchParameters)
        .UntilAnswered();
constexpr auto DoubleMatchReward = Call<DoubleMatchRewardResponse>(
    RpcMethod::DoubleMatchReward, &DoubleMatchRewardRequest::matchId, &DoubleMatchRewardRequest::matchState);

constexpr auto GetMatch = Call<GetMatchResponse>(RpcMethod::GetMatch, &GetMatchRequest::matchRecordId);
constexpr auto GetMatchPreviews =
    Call<GetMatchPreviewsResponse>(RpcMethod::GetMatchPreviews, &GetMatchPreviewsRequest::playerId);

}  // namespace game::calls
