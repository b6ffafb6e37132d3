// Shop and payments, currencies and jokers, one-time rewards, the rating road and growth funds.
#pragma once

#include "net/calls/service_call.h"
#include "protomodel/rpc/rpc.proto.h"

namespace game::calls {

using namespace protomodel::rpc;  // NOLINT: rows name little else

constexpr auto Purchase =
    Call<PurchaseResponse>(RpcMethod::Purchase, &PurchaseRequest::itemId, &PurchaseRequest::receipt,
                           &PurchaseRequest::amount, &PurchaseRequest::store);
constexpr auto RefreshDailyOffers =
    Call<RefreshDailyOffersResponse, RefreshDailyOffersRequest>(RpcMethod::RefreshDailyOffers);
constexpr auto UpdateOfferCollection =
    Call<UpdateOfferCollectionResponse>(RpcMethod::UpdateOfferCollection, &UpdateOfferCollectionRequest::collection);
constexpr auto PurchaseOffer = Call<PurchaseOfferResponse>(
    RpcMethod::PurchaseOffer, &PurchaseOfferRequest::offerId, &PurchaseOfferRequest::subOfferId,
    &PurchaseOfferRequest::receipt, &PurchaseOfferRequest::store);
constexpr auto CreatePaymentLink = Call<CreatePaymentLinkResponse>(
    RpcMethod::CreatePaymentLink, &CreatePaymentLinkRequest::paymentSystem, &CreatePaymentLinkRequest::productId,
    &CreatePaymentLinkRequest::description, &CreatePaymentLinkRequest::itemId);
constexpr auto GetProductsPrice =
    Call<GetProductsPriceResponse>(RpcMethod::GetProductsPrice, &GetProductsPriceRequest::region);
constexpr auto InitSteamPurchase = Call<InitSteamPurchaseResponse>(
    RpcMethod::InitSteamPurchase, &InitSteamPurchaseRequest::steamId, &InitSteamPurchaseRequest::language,
    &InitSteamPurchaseRequest::productId, &InitSteamPurchaseRequest::itemId, &InitSteamPurchaseRequest::description,
    &InitSteamPurchaseRequest::currency, &InitSteamPurchaseRequest::region);
constexpr auto FinalizeSteamPurchase =
    Call<FinalizeSteamPurchaseResponse>(RpcMethod::FinalizeSteamPurchase, &FinalizeSteamPurchaseRequest::orderId);
constexpr auto ExchangeCurrency = Call<ExchangeCurrencyResponse>(
    RpcMethod::ExchangeCurrency, &ExchangeCurrencyRequest::currencyFrom, &ExchangeCurrencyRequest::currencyTo,
    &ExchangeCurrencyRequest::currencyToNeededAmount);

constexpr auto ConsumeAndGetAvailableJokers =
    Call<ConsumeAndGetAvailableJokersResponse, ConsumeAndGetAvailableJokersRequest>(
        RpcMethod::ConsumeAndGetAvailableJokers)
        .Retried()
        .TakingProfile(ProfileUse::OnSuccess);
constexpr auto ConvertJokersToCards =
    Call<ConvertJokersToCardsResponse>(RpcMethod::ConvertJokersToCards, &ConvertJokersToCardsRequest::rarity,
                                       &ConvertJokersToCardsRequest::kind, &ConvertJokersToCardsRequest::cardId)
        .Retried();
constexpr auto PurchaseJokerOffer =
    Call<PurchaseJokerOfferResponse>(RpcMethod::PurchaseJokerOffer, &PurchaseJokerOfferRequest::cardId).Retried();
constexpr auto ConsumeAndGetAvailableMasteryJokers =
    Call<ConsumeAndGetAvailableMasteryJokersResponse, ConsumeAndGetAvailableMasteryJokersRequest>(
        RpcMethod::ConsumeAndGetAvailableMasteryJokers)
        .Retried()
        .TakingProfile(ProfileUse::OnSuccess);
constexpr auto ConvertMasteryJokers =
    Call<ConvertMasteryJokersResponse>(RpcMethod::ConvertMasteryJokers, &ConvertMasteryJokersRequest::rarity,
                                       &ConvertMasteryJokersRequest::cardId)
        .Retried();

constexpr auto OneTimeReward = Call<OneTimeRewardResponse>(RpcMethod::OneTimeReward, &OneTimeRewardRequest::id);
constexpr auto CollectSteamDlcReward =
    Call<SteamDLCRewardResponse>(RpcMethod::SteamDLCReward, &SteamDLCRewardRequest::dlcAppId,
                                 &SteamDLCRewardRequest::steamUserId)
        .Retried();
constexpr auto CollectRatingReward =
    Call<CollectRatingRewardResponse>(RpcMethod::CollectRatingReward, &CollectRatingRewardRequest::id);
constexpr auto CollectGrowthFundReward = Call<CollectGrowthFundRewardResponse>(
    RpcMethod::CollectGrowthFundRatingReward, &CollectGrowthFundRewardRequest::fundId,
    &CollectGrowthFundRewardRequest::rewardId, &CollectGrowthFundRewardRequest::isPremium);
constexpr auto CollectAllGrowthFundRewards = Call<CollectAllGrowthFundRewardsResponse>(
    RpcMethod::CollectAllGrowthFundRatingRewards, &CollectAllGrowthFundRewardsRequest::fundId);
constexpr auto PurchaseGrowthFund =
    Call<PurchaseGrowthFundResponse>(RpcMethod::PurchaseGrowthFund, &PurchaseGrowthFundRequest::fundId,
                                     &PurchaseGrowthFundRequest::receipt, &PurchaseGrowthFundRequest::store);

}  // namespace game::calls
