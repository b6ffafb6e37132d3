// In-game events, the player's name and look, social accounts, and what one does about other players.
#pragma once

#include "net/calls/service_call.h"
#include "protomodel/rpc/rpc.proto.h"

namespace game::calls {

using namespace protomodel::rpc;  // NOLINT: rows name little else

constexpr auto UpdateEventsCollection =
    Call<UpdateEventsCollectionResponse>(RpcMethod::UpdateEventsCollection, &UpdateEventsCollectionRequest::collection,
                                         &UpdateEventsCollectionRequest::newEvents);
constexpr auto TakeSprintReward =
    Call<TakeSprintRewardResponse>(RpcMethod::TakeSprintReward, &TakeSprintRewardRequest::eventId,
                                   &TakeSprintRewardRequest::points, &TakeSprintRewardRequest::isPremium);
constexpr auto TakeAllSprintRewards =
    Call<TakeAllSprintRewardsResponse>(RpcMethod::TakeAllSprintRewards, &TakeAllSprintRewardsRequest::eventId);
constexpr auto BuyGacha =
    Call<BuyGachaResponse>(RpcMethod::BuyGacha, &BuyGachaRequest::eventId, &BuyGachaRequest::openings);
constexpr auto GetSelectableFeaturedItems = Call<GetSelectableFeaturedItemsResponse>(
    RpcMethod::GetSelectableFeaturedItems, &GetSelectableFeaturedItemsRequest::eventId);
constexpr auto SelectFeaturedItem = Call<SelectFeaturedItemResponse>(
    RpcMethod::SelectFeaturedItem, &SelectFeaturedItemRequest::eventId, &SelectFeaturedItemRequest::itemId);
constexpr auto BuyDraw = Call<BuyDrawResponse>(RpcMethod::BuyDraw, &BuyDrawRequest::eventId, &BuyDrawRequest::openings,
                                               &BuyDrawRequest::adsWatched);
constexpr auto PurchaseEventPass =
    Call<PurchaseEventPassResponse>(RpcMethod::PurchaseEventPass, &PurchaseEventPassRequest::eventId,
                                    &PurchaseEventPassRequest::receipt, &PurchaseEventPassRequest::store);

constexpr auto ChangeNickname =
    Call<ChangeNicknameResponse>(RpcMethod::ChangeNickname, &ChangeNicknameRequest::newNickname)
        .TakingProfile(ProfileUse::OnSuccess);
constexpr auto ResetNickname = Call<ResetNicknameResponse, ResetNicknameRequest>(RpcMethod::ResetNickname);
constexpr auto GetWordsBlacklist =
    Call<GetWordsBlacklistResponse, GetWordsBlacklistRequest>(RpcMethod::GetWordsBlacklist);
constexpr auto ChangeProfileAvatar =
    Call<ChangeProfileAvatarResponse>(RpcMethod::ChangeProfileAvatar, &ChangeProfileAvatarRequest::avatarId);
constexpr auto ChangeProfileFrame =
    Call<ChangeProfileFrameResponse>(RpcMethod::ChangeProfileFrame, &ChangeProfileFrameRequest::frameId);
constexpr auto MarkProfileAvatarsAsOld = Call<MarkProfileAvatarsAsOldResponse>(
    RpcMethod::MarkProfileAvatarsAsOld, &MarkProfileAvatarsAsOldRequest::avatarIds);
constexpr auto MarkProfileFramesAsOld =
    Call<MarkProfileFramesAsOldResponse>(RpcMethod::MarkProfileFramesAsOld, &MarkProfileFramesAsOldRequest::frameIds);

constexpr auto BindSocialNetwork =
    Call<BindSocialNetworkResponse>(RpcMethod::BindSocialNetwork, &BindSocialNetworkRequest::network)
        .TakingProfile(ProfileUse::Never);
constexpr auto UnbindSocialNetwork =
    Call<UnbindSocialNetworkResponse, UnbindSocialNetworkRequest>(RpcMethod::UnbindSocialNetwork);
constexpr auto CreateCodeLink = Call<CreateCodeLinkResponse, Empty>(RpcMethod::CreateCodeLink).Retried();
constexpr auto ActivateCodeLink =
    Call<ActivateCodeLinkResponse>(RpcMethod::ActivateCodeLink, &ActivateCodeLinkRequest::link).Retried();

constexpr auto FindPlayerProfileById =
    Call<FindPlayerResponse>(RpcMethod::FindPlayerById, &FindPlayerRequest::id).TakingProfile(ProfileUse::Never);
constexpr auto FindPlayerProfileByTag =
    Call<FindPlayerResponse>(RpcMethod::FindPlayerByTag, &FindPlayerRequest::id).TakingProfile(ProfileUse::Never);
constexpr auto SendPlayerReport =
    Call<SendPlayerReportResponse>(RpcMethod::SendPlayerReport, &SendPlayerReportRequest::reportedPlayer,
                                   &SendPlayerReportRequest::reportTypes, &SendPlayerReportRequest::comment);

}  // namespace game::calls
