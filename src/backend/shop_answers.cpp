#include <cmath>

#include "backend/answers.h"
#include "net/calls/shop_calls.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/shop/offers.proto.h"
#include "protomodel/shop/shop.proto.h"

namespace game {
namespace {

using namespace protomodel::rpc;
using protomodel::common::CurrencyId;

}  // namespace

void AddShopAnswers(const Config& config, Answers& answers) {
  // Any receipt will do: no money has changed hands.
  answers.On(calls::Purchase, [&config](Player& player, const auto& request, auto& response) {
    using Result = PurchaseResponse::Result;
    const auto item = config.GetShopItem(request.itemId);
    if (!item) return Result::WrongItemId;
    const int amount = std::max(request.amount, 1);
    response.test = !item->productId.empty();
    if (response.test && request.receipt.empty()) return Result::FailedToValidate;
    if (!response.test && !Pay(item->priceCurrency, std::int64_t{item->priceAmount} * amount, player.profile))
      return Result::NotEnoughResources;
    for (int i = 0; i < amount; ++i)
      std::ranges::move(Grant(item->reward, config, player.profile), std::back_inserter(response.addedItems));
    return Result::Success;
  });
  answers.On(calls::UpdateOfferCollection, [](Player& player, const auto& request, const auto&) {
    if (!request.collection) return false;
    player.profile.offersCollection = request.collection;
    return true;
  });
  answers.On(calls::ExchangeCurrency, [&config](Player& player, const auto& request, auto& response) {
    using Result = ExchangeCurrencyResponse::Result;
    const auto league = player.profile.League(config);
    const auto coins = request.currencyToNeededAmount;
    if (request.currencyFrom != CurrencyId::Tokens || request.currencyTo != CurrencyId::Coins || coins <= 0 ||
        !league || league->hardToSoftExchangeRate <= 0)
      return Result::Failed;
    const auto tokens = std::ceil(static_cast<double>(coins) / league->hardToSoftExchangeRate);
    if (!Pay(CurrencyId::Tokens, static_cast<std::int64_t>(tokens), player.profile)) return Result::NotEnoughCurrency;
    player.profile.currencies[CurrencyId::Coins] += coins;
    response.receivedAmount = static_cast<int>(coins);
    return Result::Success;
  });

  answers.On(calls::OneTimeReward, [&config](Player& player, const auto& request, auto& response) {
    using Result = OneTimeRewardResponse::Result;
    const auto& reward = config.oneTimeRewards.Get(request.id);
    if (!reward) return Result::NotFound;
    if (!AddOnce(request.id, player.profile.collectedOneTimeRewards)) return Result::AlreadyApplied;
    response.addedItems = Grant(reward->reward, config, player.profile);
    return Result::Success;
  });
  answers.On(calls::CollectRatingReward, [&config](Player& player, const auto& request, auto& response) {
    using Result = CollectRatingRewardResponse::Result;
    const auto reward = std::ranges::find(config.ratingRewards, request.id, [](const auto& one) { return one->id; });
    if (reward == config.ratingRewards.end()) return Result::NotFound;
    if ((*reward)->points > player.profile.ratingTotalMax) return Result::NotAvailable;
    if (!AddOnce(request.id, player.profile.leagues.Set().collectedRatingRewards)) return Result::AlreadyCollected;
    response.addedItems = Grant((*reward)->reward, config, player.profile);
    return Result::Success;
  });

  answers.Refuse(calls::RefreshDailyOffers, calls::PurchaseOffer, calls::CreatePaymentLink, calls::GetProductsPrice,
                 calls::InitSteamPurchase, calls::FinalizeSteamPurchase, calls::ConsumeAndGetAvailableJokers,
                 calls::ConvertJokersToCards, calls::PurchaseJokerOffer, calls::ConsumeAndGetAvailableMasteryJokers,
                 calls::ConvertMasteryJokers, calls::CollectSteamDlcReward, calls::CollectGrowthFundReward,
                 calls::CollectAllGrowthFundRewards, calls::PurchaseGrowthFund);
}

}  // namespace game
