#include <cmath>
#include <limits>

#include "backend/answers.h"
#include "backend/rewards.h"
#include "meta/rules/amounts.h"
#include "meta/rules/daily_offer_ops.h"
#include "meta/rules/exchange_currency_ops.h"
#include "meta/rules/lists.h"
#include "meta/rules/server_need_sender.h"
#include "net/calls/shop_calls.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/quest/quest.proto.h"
#include "protomodel/shop/offers.proto.h"
#include "protomodel/shop/shop.proto.h"

namespace game {
namespace {

using namespace protomodel::rpc;
using protomodel::common::CurrencyId;
using protomodel::quest::NeedType;

constexpr int kMostAtOnce = 100;

// Any receipt will do: no money has changed hands. A daily offer is sold once.
PurchaseResponse::Result Purchase(const PurchaseRequest& request, const Config& config, Profile& profile,
                                  PurchaseResponse& response) {
  using Result = PurchaseResponse::Result;
  const auto dailyOffer = profile.GetDailyOfferItem(request.itemId);
  const auto item = dailyOffer ? dailyOffer : config.GetShopItem(request.itemId);
  if (!item) return Result::WrongItemId;
  if (!item->enabled) return Result::NotAvailable;
  response.test = !item->productId.empty();
  const int amount = std::max(request.amount, 1);
  if (amount > (dailyOffer || response.test ? 1 : kMostAtOnce)) return Result::AmountNotSupported;
  if (response.test && request.receipt.empty()) return Result::FailedToValidate;
  if (!response.test && !Pay(item->priceCurrency, std::int64_t{item->priceAmount} * amount, config, profile))
    return Result::NotEnoughResources;
  for (int i = 0; i < amount; ++i)
    std::ranges::move(Grant(item->reward, config, profile), std::back_inserter(response.addedItems));
  if (dailyOffer) {
    dailyOffer->enabled = false;
    ServerNeedSender::SendNeedEvent(NeedType::DailyOfferBought, {}, profile, config);
  }
  return Result::Success;
}

ExchangeCurrencyResponse::Result Exchange(const ExchangeCurrencyRequest& request, const Config& config,
                                          Profile& profile, ExchangeCurrencyResponse& response) {
  using Result = ExchangeCurrencyResponse::Result;
  const auto coins = request.currencyToNeededAmount;
  const auto rate =
      ExchangeCurrencyOps::TryGetExchangeCoefficient(profile, config, request.currencyFrom, request.currencyTo);
  if (!rate || *rate < 0 || coins <= 0 || coins > std::numeric_limits<int>::max()) return Result::Failed;
  const auto tokens = static_cast<std::int64_t>(std::ceil(static_cast<double>(coins) / *rate));
  if (!Pay(CurrencyId::Tokens, tokens, config, profile)) return Result::NotEnoughCurrency;
  AddWrapping(profile.currencies[CurrencyId::Coins], coins);
  response.receivedAmount = static_cast<int>(coins);
  return Result::Success;
}

}  // namespace

void AddShopAnswers(const Config& config, Answers& answers) {
  answers.On(calls::Purchase, [&config](Player& player, const auto& request, auto& response) {
    return Purchase(request, config, player.profile, response);
  });
  answers.On(calls::RefreshDailyOffers, [&config](Player& player, const auto&...) {
    using Result = RefreshDailyOffersResponse::Result;
    if (!Pay(CurrencyId::Tokens, config.dailyOffersSettings.OrEmpty().refreshPrice, config, player.profile))
      return Result::NotEnoughResources;
    DailyOfferOps::Refresh(player.profile, config);
    return Result::Success;
  });
  // The client chooses the offers. The counts of purchases are the backend's alone.
  answers.On(calls::UpdateOfferCollection, [](Player& player, const auto& request, const auto&) {
    if (!request.collection) return false;
    auto offers = *request.collection;
    offers.purchasedAmountByFamily = player.profile.offersCollection.OrEmpty().purchasedAmountByFamily;
    player.profile.offersCollection = std::move(offers);
    return true;
  });
  answers.On(calls::ExchangeCurrency, [&config](Player& player, const auto& request, auto& response) {
    return Exchange(request, config, player.profile, response);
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
    const auto* const reward = FindById(request.id, config.ratingRewards);
    if (!reward) return Result::NotFound;
    if (reward->points > player.profile.ratingTotalMax) return Result::NotAvailable;
    if (!AddOnce(request.id, player.profile.leagues.Set().collectedRatingRewards)) return Result::AlreadyCollected;
    response.addedItems = Grant(reward->reward, config, player.profile);
    ServerNeedSender::SendNeedEvent(NeedType::LeagueRewardReceived, std::string(request.id), player.profile, config);
    return Result::Success;
  });

  answers.Refuse(calls::PurchaseOffer, calls::CreatePaymentLink, calls::GetProductsPrice, calls::InitSteamPurchase,
                 calls::FinalizeSteamPurchase, calls::ConsumeAndGetAvailableJokers, calls::ConvertJokersToCards,
                 calls::PurchaseJokerOffer, calls::ConsumeAndGetAvailableMasteryJokers, calls::ConvertMasteryJokers,
                 calls::CollectSteamDlcReward);
}

}  // namespace game
