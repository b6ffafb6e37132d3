// In-game events.
#pragma once

#include "net/calls/service_call.h"
#include "protomodel/rpc/rpc.proto.h"

namespace game::calls {

using namespace protomodel::rpc;  // NOLINT: rows name little else

// No row of this table adds a rule, so retries stays 0 and the profile is taken from refusals as
// well as from successes.
constexpr auto UpdateEventsCollection =
    Call<UpdateEventsCollectionResponse, &UpdateEventsCollectionRequest::collection,
         &UpdateEventsCollectionRequest::newEvents>(RpcMethod::UpdateEventsCollection);
// Callers give the event, the points and the premium flag in this order, for one reward at a time;
// TakeAllSprintRewards needs the event alone.
constexpr auto TakeSprintReward =
    Call<TakeSprintRewardResponse, &TakeSprintRewardRequest::eventId, &TakeSprintRewardRequest::points,
         &TakeSprintRewardRequest::isPremium>(RpcMethod::TakeSprintReward);
constexpr auto TakeAllSprintRewards =
    Call<TakeAllSprintRewardsResponse, &TakeAllSprintRewardsRequest::eventId>(RpcMethod::TakeAllSprintRewards);
constexpr auto BuyGacha =
    Call<BuyGachaResponse, &BuyGachaRequest::eventId, &BuyGachaRequest::openings>(RpcMethod::BuyGacha);
constexpr auto GetSelectableFeaturedItems =
    Call<GetSelectableFeaturedItemsResponse, &GetSelectableFeaturedItemsRequest::eventId>(
        RpcMethod::GetSelectableFeaturedItems);
constexpr auto SelectFeaturedItem =
    Call<SelectFeaturedItemResponse, &SelectFeaturedItemRequest::eventId, &SelectFeaturedItemRequest::itemId>(
        RpcMethod::SelectFeaturedItem);
// Takes one value more than BuyGacha: adsWatched, which comes last.
constexpr auto BuyDraw =
    Call<BuyDrawResponse, &BuyDrawRequest::eventId, &BuyDrawRequest::openings, &BuyDrawRequest::adsWatched>(
        RpcMethod::BuyDraw);
// The receipt goes before the store, as in the other purchases that send both.
constexpr auto PurchaseEventPass =
    Call<PurchaseEventPassResponse, &PurchaseEventPassRequest::eventId, &PurchaseEventPassRequest::receipt,
         &PurchaseEventPassRequest::store>(RpcMethod::PurchaseEventPass);

}  // namespace game::calls
