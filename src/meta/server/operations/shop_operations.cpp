/*
 * Runs purchases, price queries, currency exchange, joker conversions and one-off rewards against
 * the backend. A purchase comes either with a store receipt, from which the store is worked out,
 * or with an empty one, which means the game's own currency. After the await an operation logs
 * refusals where it has something to say, raises the profile change and then announces the gain;
 * that order matters, because listeners and the search for a gain's source read the current
 * profile. Results without a verdict can't tell a refusal from a missing answer.
 */
#include "meta/server/operations/shop_operations.h"

#include <algorithm>

#include "meta/items/item_parser.h"
#include "meta/server/operations/operation.h"
#include "net/calls/shop_calls.h"
#include "platform/core/json.h"
#include "protomodel/cards/joker.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/purchase/purchase.proto.h"
#include "protomodel/shop/i_offer_config.h"
#include "protomodel/shop/shop.proto.h"

namespace game {
namespace {

using protomodel::purchase::Store;
using SourceType = ItemSource::SourceType;

const LoggerOf<RemoteServer> s_log;

// Failures are errors; what merely waits or has come too late isn't.
LogLevel LevelOf(PurchaseResult result) {
  // Compares with Failed alone, so Exhausted and FailedToValidate are warnings like Pending and
  // Canceled.
  return result == PurchaseResult::Failed ? LogLevel::Error : LogLevel::Warning;
}

// Tells of a purchase with the game's own currency, and says in which part of the shop it was made.
SourceType RaiseItemPurchased(const std::string& itemId, int amount) {
  // Profile and config stay in locals because the lookups below may refer into them.
  const auto profile = CurrentProfile();
  const auto config = CurrentConfig();
  // Daily offers are tried first, then daily lootboxes, then the plain shop, so an id found in two
  // places counts for the earlier one. The last argument of the event is true for a daily offer
  // only.
  if (config->dailyOffersItems.Find(itemId)) {
    MetaServer::Raise<ItemPurchaseEvent>(profile->GetDailyOfferItem(itemId), amount, true);
    return SourceType::DailyOffer;
  }
  const auto& lootboxes = profile->dailyLootboxes.OrEmpty().items;
  const auto lootbox = std::ranges::find_if(lootboxes, [&](const auto& item) { return item->id == itemId; });
  if (lootbox != lootboxes.end()) {
    MetaServer::Raise<ItemPurchaseEvent>(lootbox->Hold(), amount, false);
    return SourceType::Reinforcement;
  }
  // Whatever is in neither list is taken for an ordinary shop item, without a check that the shop
  // has it.
  MetaServer::Raise<ItemPurchaseEvent>(config->GetShopItem(itemId), amount, false);
  return SourceType::Bank;
}

// The only field of a receipt that is read here. The string in Visit is the JSON key, so it has to
// stay as the receipt spells it.
struct TransactionReceipt {
  std::string Store;
  void Visit(Fields& fields) { fields("Store", Store); }
};

// The end of an operation that has rewards beside the backend's own result.
template <class Response>
auto ToRewards(const Answer<Response>& answer) {
  // Result() holds an Outcome, and its inner result gives the template argument. So the caller
  // gets the backend's own enum together with the verdict, not a plain bool. No event is raised
  // here; that is left to the caller.
  return Rewards<decltype(answer.Result().result)>{answer.Result(), answer.Items()};
}

class PaymentLinks final : public Implements<IYooMoneyServer> {
 public:
  Task<std::optional<std::string>> GetYooMoneyPaymentLink(std::string itemId, std::string description,
                                                          std::string productId) override {
    // The call takes the product before the description and the item last, the reverse of this
    // method's parameters. All are strings, so a swapped pair would still compile.
    const auto answer = co_await Ask(calls::CreatePaymentLink, "YooMoney", productId, description, itemId);
    if (answer.IsRefused()) s_log.Error("Failed to create payment link ({0}): {1}", answer->result, answer->cause);
    // Refusal and missing answer both become nullopt, as the interface has no place for a verdict.
    if (!answer.IsSuccess()) co_return std::nullopt;
    co_return answer->paymentLink;
  }
};

}  // namespace

Store ShopOperations::GetCurrentStoreFromReceipt(const std::string& receipt) {
  // No receipt is the normal case for a purchase with the game's currency, so it isn't logged.
  if (receipt.empty()) return Store::NoStore;
  std::string name;
  try {
    name = FromJson<TransactionReceipt>(receipt).Store;
  } catch (const FormatException&) {
    // The receipt itself stays out of the log.
    s_log.Error("[MetaServer] The receipt of a purchase isn't readable");
    return Store::NoStore;
  }
  // The receipt's name for this store differs from the enum's, AppStore, so it is mapped by hand.
  // Other names have to match an enumerator to be parsed below.
  if (name == "AppleAppStore") return Store::AppStore;
  if (const auto store = ParseEnum<Store>(name)) return *store;
  s_log.Error("[MetaServer] Store value from Receipt is unknown and wasn't parsed to Store enum: {0}", name);
  return Store::NoStore;
}

Task<Purchased> ShopOperations::Purchase(std::string itemId, std::string receipt, int amount) {
  const auto store = MetaServer::GetCurrentStoreFromReceipt(receipt);
  const auto answer = co_await Ask(calls::Purchase, itemId, receipt, amount, store);
  // Converted once, before the checks, since every way out returns it, with the verdict that tells
  // whether the receipt is still needed.
  const auto purchased = ToPurchased(answer);
  if (answer.IsRefused())
    s_log.Write(LevelOf(purchased.result), nullptr, "Unable to buy item ({0}): {1}", answer->result, answer->cause);
  if (!answer.IsSuccess()) co_return purchased;
  RaiseProfileChanged();
  // A success without items still raises the profile change above, but neither a purchase event
  // nor a gain.
  if (purchased.items.empty()) co_return purchased;
  // RaiseItemPurchased does two things: it raises the purchase event and gives the source. With a
  // receipt it isn't called, and the source is simply Purchase.
  const auto source = receipt.empty() ? RaiseItemPurchased(itemId, amount) : SourceType::Purchase;
  // The item's id is passed as the lootbox id for every purchase, whether or not it is a lootbox.
  RaiseItemsGained(purchased.items, {.gainedSourceType = source, .sourceLootboxId = itemId});
  co_return purchased;
}

Task<Purchased> ShopOperations::PurchaseOffer(std::string offerId, std::string subOfferId, std::string receipt) {
  const auto store = MetaServer::GetCurrentStoreFromReceipt(receipt);
  const auto answer = co_await Ask(calls::PurchaseOffer, offerId, subOfferId, receipt, store);
  const auto purchased = ToPurchased(answer);
  if (answer.IsRefused()) {
    // An offer already applied is an error here, while Purchase logs the same result as a warning
    // through LevelOf.
    const bool isError = purchased.result == PurchaseResult::AlreadyApplied;
    s_log.Write(isError ? LogLevel::Error : LevelOf(purchased.result), nullptr, "Unable to buy offer ({0}): {1}",
                answer->result, answer->cause);
  }
  if (!answer.IsSuccess()) co_return purchased;
  RaiseProfileChanged();
  const auto offer = CurrentConfig()->GetOfferConfig(offerId);
  // Only the beginning counts: a type "GiftSmall" is a gift, "SmallGift" isn't. An offer missing
  // from the config counts as a purchase.
  const bool isGift = offer && std::string_view(offer->AnalyticsOfferType()).starts_with("Gift");
  RaiseItemsGained(purchased.items, {isGift ? SourceType::Gift : SourceType::Purchase});
  co_return purchased;
}

Task<Outcome<bool>> ShopOperations::RefreshDailyOffers() {
  const auto answer = co_await Ask(calls::RefreshDailyOffers);
  if (answer.IsRefused()) s_log.Error("Unable to refresh daily offers ({0})", answer->result);
  if (answer.IsSuccess()) RaiseProfileChanged();
  co_return answer.Success();
}

Task<Outcome<bool>> ShopOperations::UpdateOfferCollection(
    std::vector<std::shared_ptr<protomodel::shop::Offer>> offers,
    std::shared_ptr<protomodel::shop::OffersCollection> profileOffersCollection) {
  // The collection is handed to the backend, while the offers stay here until it has agreed.
  const auto answer = co_await Ask(calls::UpdateOfferCollection, std::move(profileOffersCollection));
  if (answer.IsRefused()) s_log.Error("Unable to update offer collection: ({0})", answer->result);
  if (!answer.IsSuccess()) co_return answer.Success();
  RaiseProfileChanged();
  // Comes after the profile change and only on success, so listeners don't hear of offers the
  // backend hasn't accepted.
  MetaServer::Raise<OfferGeneratedEvent>(std::move(offers));
  co_return true;
}

Task<GetProductsPriceResult> ShopOperations::GetProductsPrice(std::string region) {
  const auto answer = co_await Ask(calls::GetProductsPrice, region);
  if (answer.IsRefused()) s_log.Error("Failed to get products prices ({0})", answer->result);
  // An empty result stands for both a refusal and a missing answer.
  if (!answer.IsSuccess()) co_return {};
  co_return {std::move(answer->productPrices), answer->currency};
}

Task<InitSteamPurchaseResult> ShopOperations::InitSteamPurchase(std::string steamId, std::string language,
                                                                std::string productId, std::string itemId,
                                                                std::string description, std::string currency,
                                                                std::string region) {
  // Seven strings in a row: the compiler won't notice two in the wrong order, so keep them in step
  // with the call.
  const auto answer =
      co_await Ask(calls::InitSteamPurchase, steamId, language, productId, itemId, description, currency, region);
  if (answer.IsRefused()) s_log.Error("Failed to initialize transaction ({0}): {1}", answer->result, answer->error);
  if (!answer.IsSuccess()) co_return {};
  // This id is what FinalizeSteamPurchase asks for. No profile change is raised at this stage,
  // only once the purchase is finalized.
  co_return {answer->orderId};
}

Task<FinalizeSteamPurchaseResult> ShopOperations::FinalizeSteamPurchase(std::string orderId) {
  const auto answer = co_await Ask(calls::FinalizeSteamPurchase, orderId);
  if (answer.IsRefused()) s_log.Error("Failed to finalize transaction ({0}): {1}", answer->result, answer->error);
  if (answer.IsSuccess()) RaiseProfileChanged();
  co_return {answer.Success()};
}

// Gives a new object each time, which costs nothing in consistency as PaymentLinks holds no state.
// Callers see only the interface.
std::shared_ptr<IYooMoneyServer> ShopOperations::YooMoneyServer() { return New<PaymentLinks>(); }

Task<ShopOperations::Exchanged> ShopOperations::ExchangeCurrency(protomodel::common::CurrencyId currencyIdFrom,
                                                                 protomodel::common::CurrencyId currencyIdTo,
                                                                 int currencyToNeededAmount) {
  const auto answer = co_await Ask(calls::ExchangeCurrency, currencyIdFrom, currencyIdTo, currencyToNeededAmount);
  // Raised before the answer is looked at, so the profile is announced even when nobody knows
  // whether the exchange happened.
  RaiseProfileChanged();
  // The amount can be read only from an answer, so this return has to stay before the uses of
  // receivedAmount below.
  if (!answer) co_return {answer.Result()};
  // The gain is what the backend says was received, not the amount asked for. If no item can be
  // made for the currency, no gain is announced, though the amount is still returned.
  if (answer.IsSuccess())
    if (const auto item = ItemParser::CreateItem(ToString(currencyIdTo), answer->receivedAmount, *CurrentConfig()))
      RaiseItemsGained({item}, {SourceType::CurrencyExchange});
  co_return {answer.Result(), answer->receivedAmount};
}

Task<ShopOperations::Jokers> ShopOperations::ConsumeAndGetAvailableJokers() {
  const auto answer = co_await Ask(calls::ConsumeAndGetAvailableJokers);
  // A refusal isn't logged. The targets and converted jokers keep their defaults, so look at the
  // success flag before using them.
  if (!answer.IsSuccess()) co_return {answer.Success()};
  RaiseProfileChanged();
  co_return {true, std::move(answer->jokersTargets), std::move(answer->convertedJokers)};
}

Task<ShopOperations::Jokers> ShopOperations::ConsumeAndGetAvailableMasteryJokers() {
  const auto answer = co_await Ask(calls::ConsumeAndGetAvailableMasteryJokers);
  if (!answer.IsSuccess()) co_return {answer.Success()};
  RaiseProfileChanged();
  // The same steps as for ordinary jokers, but from the mastery fields of the response.
  co_return {true, std::move(answer->masteryJokersTargets), std::move(answer->convertedMasteryJokers)};
}

Task<ShopOperations::Converted<rpc::ConvertJokersToCardsResponse::Result>> ShopOperations::ConvertJokersToCards(
    protomodel::cards::Rarity rarity, protomodel::cards::CardKind kind, std::string cardId) {
  const auto answer = co_await Ask(calls::ConvertJokersToCards, rarity, kind, cardId);
  if (answer.IsRefused()) s_log.Error("Unable to convert jokers: {0}", answer->result);
  // The converted jokers are null unless the call succeeded. No event is raised here: the caller
  // learns of the conversion from the result alone.
  co_return {answer.Result(), answer.IsSuccess() ? answer->convertedJokers.Hold() : nullptr};
}

Task<ShopOperations::Converted<rpc::ConvertMasteryJokersResponse::Result>> ShopOperations::ConvertMasteryJokers(
    protomodel::cards::Rarity rarity, std::string cardId) {
  const auto answer = co_await Ask(calls::ConvertMasteryJokers, rarity, cardId);
  if (answer.IsRefused()) s_log.Error("Unable to convert jokers: {0}", answer->result);
  co_return {answer.Result(), answer.IsSuccess() ? answer->convertedMasteryJokers.Hold() : nullptr};
}

Task<Rewards<rpc::PurchaseJokerOfferResponse::Result>> ShopOperations::PurchaseJokerOffer(std::string cardId) {
  using Result = rpc::PurchaseJokerOfferResponse::Result;
  const auto answer = co_await Ask(calls::PurchaseJokerOffer, cardId);
  // Failed comes with the verdict here, so a missing answer can be told from a refusal, which
  // returns below with the default verdict, Answered.
  if (!answer) co_return {{Result::Failed, answer.verdict}, {}};
  // Any result but Failed counts as a possible change of the profile, not only success.
  if (answer->result != Result::Failed) RaiseProfileChanged();
  // The items are parsed for the caller, but no gain is raised here.
  co_return {answer->result, ParseTokens(answer->addedItems)};
}

Task<Items> ShopOperations::AddOneTimeReward(std::string id, SourceType type) {
  const auto answer = co_await Ask(calls::OneTimeReward, id);
  if (answer.IsRefused()) s_log.Error("Unable to add one-time reward: {0}", answer->result);
  // Only the items are returned, so a caller can't tell a refusal from a reward that was empty.
  co_return TakeRewards(answer, {type}).items;
}

Task<Rewards<rpc::SteamDLCRewardResponse::Result>> ShopOperations::CollectSteamDlcReward(int dlcAppId,
                                                                                         std::string steamUserId) {
  const auto answer = co_await Ask(calls::CollectSteamDlcReward, dlcAppId, steamUserId);
  if (answer.IsSuccess()) RaiseProfileChanged();
  co_return ToRewards(answer);
}

Task<Rewards<bool>> ShopOperations::CollectRatingReward(std::string id) {
  const auto answer = co_await Ask(calls::CollectRatingReward, id);
  if (answer.IsRefused()) s_log.Warning("Unable to collect rating reward {1}: {0}", answer->result, id);
  // Put together by hand, because the league event has to come between the profile change and the
  // gain.
  const Rewards<bool> rewards{answer.Success(), answer.Items()};
  RaiseProfileChanged();
  // Needs success, unlike the profile change before it and the gain after it, which are raised in
  // any case.
  if (rewards.result) MetaServer::Raise<LeagueRewardEvent>(id);
  RaiseItemsGained(rewards.items, {SourceType::Rating});
  co_return rewards;
}

Task<Purchased> ShopOperations::PurchaseGrowthFund(std::string fundId, std::string receipt) {
  const auto store = MetaServer::GetCurrentStoreFromReceipt(receipt);
  const auto answer = co_await Ask(calls::PurchaseGrowthFund, fundId, receipt, store);
  if (answer.IsRefused()) s_log.Warning("Unable to buy growth fund ({0}): {1}", answer->result, answer->cause);
  // Raised after a refusal or a missing answer too. Nothing is announced as gained, as the fund's
  // rewards are collected by separate calls.
  RaiseProfileChanged();
  co_return ToPurchased(answer);
}

Task<Rewards<rpc::CollectGrowthFundRewardResponse::Result>> ShopOperations::CollectGrowthFundReward(
    std::string fundId, std::string rewardId, bool isPremium) {
  const auto answer = co_await Ask(calls::CollectGrowthFundReward, fundId, rewardId, isPremium);
  if (answer.IsRefused())
    s_log.Error("Unable to collect growth fund {0} reward {1}: {2}", fundId, rewardId, answer->result);
  // TakeRewards is used for its items; the result is taken from the answer, so that the caller
  // sees the backend's own enum and not just success or failure.
  co_return {answer.Result(), TakeRewards(answer, {SourceType::GrowthFund}).items};
}

Task<Rewards<rpc::CollectAllGrowthFundRewardsResponse::Result>> ShopOperations::CollectAllGrowthFundRewards(
    std::string fundId) {
  const auto answer = co_await Ask(calls::CollectAllGrowthFundRewards, fundId);
  if (answer.IsRefused()) s_log.Error("Unable to collect growth fund reward: {0}", answer->result);
  // One source covers all the rewards, without telling which of them each item came from.
  co_return {answer.Result(), TakeRewards(answer, {SourceType::GrowthFund}).items};
}

}  // namespace game
