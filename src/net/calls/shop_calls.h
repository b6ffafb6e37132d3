// Shop and payments, currencies and jokers, one-time rewards, the rating road and growth funds.
#pragma once

#include "net/calls/service_call.h"
#include "protomodel/rpc/rpc.proto.h"

namespace game::calls {

using namespace protomodel::rpc;  // NOLINT: rows name little else

// The amount stands between the receipt and the store, which no other purchase in this table does.
// The rows for payments keep the default rules, so retries is 0 for them, and repetition within
// the transport rests on the idempotence key alone.
constexpr auto Purchase = Call<PurchaseResponse, &PurchaseRequest::itemId, &PurchaseRequest::receipt,
                               &PurchaseRequest::amount, &PurchaseRequest::store>(RpcMethod::Purchase);
constexpr auto RefreshDailyOffers =
    Call<RefreshDailyOffersResponse, RefreshDailyOffersRequest>(RpcMethod::RefreshDailyOffers);
constexpr auto UpdateOfferCollection =
    Call<UpdateOfferCollectionResponse, &UpdateOfferCollectionRequest::collection>(RpcMethod::UpdateOfferCollection);
// An offer is named by two ids, the offer's before the suboffer's, and then come the receipt and
// the store.
constexpr auto PurchaseOffer =
    Call<PurchaseOfferResponse, &PurchaseOfferRequest::offerId, &PurchaseOfferRequest::subOfferId,
         &PurchaseOfferRequest::receipt, &PurchaseOfferRequest::store>(RpcMethod::PurchaseOffer);
// The product goes second and the item last, with the description between them. InitSteamPurchase
// has another order: there the item follows the product at once and the description comes after
// both.
constexpr auto CreatePaymentLink =
    Call<CreatePaymentLinkResponse, &CreatePaymentLinkRequest::paymentSystem, &CreatePaymentLinkRequest::productId,
         &CreatePaymentLinkRequest::description, &CreatePaymentLinkRequest::itemId>(RpcMethod::CreatePaymentLink);
constexpr auto GetProductsPrice =
    Call<GetProductsPriceResponse, &GetProductsPriceRequest::region>(RpcMethod::GetProductsPrice);
// Seven values in a fixed order, from the Steam user to the region. FinalizeSteamPurchase later
// needs only an orderId.
constexpr auto InitSteamPurchase =
    Call<InitSteamPurchaseResponse, &InitSteamPurchaseRequest::steamId, &InitSteamPurchaseRequest::language,
         &InitSteamPurchaseRequest::productId, &InitSteamPurchaseRequest::itemId,
         &InitSteamPurchaseRequest::description, &InitSteamPurchaseRequest::currency,
         &InitSteamPurchaseRequest::region>(RpcMethod::InitSteamPurchase);
constexpr auto FinalizeSteamPurchase =
    Call<FinalizeSteamPurchaseResponse, &FinalizeSteamPurchaseRequest::orderId>(RpcMethod::FinalizeSteamPurchase);
// The amount is that of the currency wanted, not of the one given for it.
constexpr auto ExchangeCurrency =
    Call<ExchangeCurrencyResponse, &ExchangeCurrencyRequest::currencyFrom, &ExchangeCurrencyRequest::currencyTo,
         &ExchangeCurrencyRequest::currencyToNeededAmount>(RpcMethod::ExchangeCurrency);

// A row may have several rules: this one sets retries to 5 and takes the profile only from a
// success. Either order gives the same row, since each rule changes its own field of a copy.
constexpr auto ConsumeAndGetAvailableJokers =
    Call<ConsumeAndGetAvailableJokersResponse, ConsumeAndGetAvailableJokersRequest>(
        RpcMethod::ConsumeAndGetAvailableJokers)
        .Retried()
        .WithProfileOfSuccess();
// Cards need a rarity, a kind and a cardId; ConvertMasteryJokers below has no kind.
constexpr auto ConvertJokersToCards =
    Call<ConvertJokersToCardsResponse, &ConvertJokersToCardsRequest::rarity, &ConvertJokersToCardsRequest::kind,
         &ConvertJokersToCardsRequest::cardId>(RpcMethod::ConvertJokersToCards)
        .Retried();
// Unlike the other purchases here, this one has Retried, and it sends neither a receipt nor a
// store.
constexpr auto PurchaseJokerOffer =
    Call<PurchaseJokerOfferResponse, &PurchaseJokerOfferRequest::cardId>(RpcMethod::PurchaseJokerOffer).Retried();
constexpr auto ConsumeAndGetAvailableMasteryJokers =
    Call<ConsumeAndGetAvailableMasteryJokersResponse, ConsumeAndGetAvailableMasteryJokersRequest>(
        RpcMethod::ConsumeAndGetAvailableMasteryJokers)
        .Retried()
        .WithProfileOfSuccess();
constexpr auto ConvertMasteryJokers =
    Call<ConvertMasteryJokersResponse, &ConvertMasteryJokersRequest::rarity, &ConvertMasteryJokersRequest::cardId>(
        RpcMethod::ConvertMasteryJokers)
        .Retried();

constexpr auto OneTimeReward = Call<OneTimeRewardResponse, &OneTimeRewardRequest::id>(RpcMethod::OneTimeReward);
// The row is called CollectSteamDlcReward, but its method and messages are SteamDLCReward. The
// app's id goes before the user's.
constexpr auto CollectSteamDlcReward =
    Call<SteamDLCRewardResponse, &SteamDLCRewardRequest::dlcAppId, &SteamDLCRewardRequest::steamUserId>(
        RpcMethod::SteamDLCReward)
        .Retried();
constexpr auto CollectRatingReward =
    Call<CollectRatingRewardResponse, &CollectRatingRewardRequest::id>(RpcMethod::CollectRatingReward);
// The RpcMethod has Rating in its name where the row and the messages don't, and so it is for
// CollectAllGrowthFundRewards. The fund goes first, then the reward and the premium flag.
constexpr auto CollectGrowthFundReward =
    Call<CollectGrowthFundRewardResponse, &CollectGrowthFundRewardRequest::fundId,
         &CollectGrowthFundRewardRequest::rewardId, &CollectGrowthFundRewardRequest::isPremium>(
        RpcMethod::CollectGrowthFundRatingReward);
constexpr auto CollectAllGrowthFundRewards =
    Call<CollectAllGrowthFundRewardsResponse, &CollectAllGrowthFundRewardsRequest::fundId>(
        RpcMethod::CollectAllGrowthFundRatingRewards);
// Names the fund and sends the receipt and the store; the rewards are collected by the two rows
// above.
constexpr auto PurchaseGrowthFund =
    Call<PurchaseGrowthFundResponse, &PurchaseGrowthFundRequest::fundId, &PurchaseGrowthFundRequest::receipt,
         &PurchaseGrowthFundRequest::store>(RpcMethod::PurchaseGrowthFund);

}  // namespace game::calls
