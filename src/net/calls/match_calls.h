// The player's account, and battles from their begin to their record.
#pragma once

#include "net/calls/service_call.h"
#include "protomodel/rpc/rpc.proto.h"

namespace game::calls {

using namespace protomodel::rpc;  // NOLINT: rows name little else

// WithoutKey keeps Message from setting an idempotence key and makes Repeats return 0, whatever
// fields the request class has.
constexpr auto GetProfile = Call<ProfileResponse, Empty>(RpcMethod::GetProfile).WithoutKey();
constexpr auto GetConfig =
    Call<GetConfigResponse, &GetConfigRequest::clientConfigHashes>(RpcMethod::GetConfig).Retried();
constexpr auto SaveClient = Call<SaveClientResponse, &SaveClientRequest::clientInfo>(RpcMethod::SaveClient);
constexpr auto DeleteProfile = Call<Empty, Empty>(RpcMethod::DeleteProfile).WithoutKey();

// UntilCancelled leaves isRefusalFinal false, so a refusal doesn't settle the matter as it does
// for the results below. The two rules may be chained in either order, since each changes a
// different field of a copy.
constexpr auto BeginMatch = Call<BeginMatchResponse, &BeginMatchRequest::matchState>(RpcMethod::BeginMatch)
                                .UntilCancelled()
                                .WithProfileOfSuccess();
// Repeated while there is no response, but a refusal is final. The end parameters go first, before
// the match's id and state.
constexpr auto LoseMatch = Call<MatchResultResponse, &LoseMatchRequest::EndMatchParameters, &LoseMatchRequest::matchId,
                                &LoseMatchRequest::matchState>(RpcMethod::LoseMatch)
                               .UntilAnswered();
constexpr auto WinMatch = Call<MatchResultResponse, &WinMatchRequest::EndMatchParameters, &WinMatchRequest::matchId,
                               &WinMatchRequest::matchState>(RpcMethod::WinMatch)
                              .UntilAnswered();
// Here the battle goes first and the end parameters second, the reverse of LoseMatch and WinMatch.
constexpr auto CompleteTutorialBattle =
    Call<CompleteTutorialBattleResponse, &CompleteTutorialBattleRequest::battle,
         &CompleteTutorialBattleRequest::EndMatchParameters>(RpcMethod::CompleteTutorialBattle)
        .UntilAnswered();
constexpr auto DoubleMatchReward =
    Call<DoubleMatchRewardResponse, &DoubleMatchRewardRequest::matchId, &DoubleMatchRewardRequest::matchState>(
        RpcMethod::DoubleMatchReward);

// Takes a matchRecordId, not the matchId of the rows above.
constexpr auto GetMatch = Call<GetMatchResponse, &GetMatchRequest::matchRecordId>(RpcMethod::GetMatch);
constexpr auto GetMatchPreviews =
    Call<GetMatchPreviewsResponse, &GetMatchPreviewsRequest::playerId>(RpcMethod::GetMatchPreviews);

}  // namespace game::calls
