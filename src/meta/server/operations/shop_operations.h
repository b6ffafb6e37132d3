// Shop and payments, currencies and jokers, one-time rewards, the rating road and growth funds.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "meta/events/meta_events.h"
#include "meta/server/operations/results.h"
#include "platform/tasks/task.h"

namespace game {

// currency has a value only after a success. The operations test expects nullopt both after a
// refusal and when no answer comes.
struct GetProductsPriceResult {
  protomodel::Map<std::string, protomodel::String> priceByProductId;
  std::optional<std::string> currency;
};
// orderId is what FinalizeSteamPurchase takes later. It is nullopt after a refusal as well as
// without an answer, so this result alone cannot tell the two apart.
struct InitSteamPurchaseResult {
  std::optional<std::string> orderId;
};
struct FinalizeSteamPurchaseResult {
  Outcome<bool> success;
};

// The payment-link service of the backend.
class IYooMoneyServer : public virtual Object {
 public:
  // Nullopt when the backend gives no link.
  virtual Task<std::optional<std::string>> GetYooMoneyPaymentLink(std::string itemId, std::string description,
                                                                  std::string productId) = 0;
};

// Everything here is static, so a caller needs no instance. Where a result carries a verdict, read
// it along with the value: false or Failed with Verdict::Unknown may still have been carried out
// by the backend, while with Verdict::Answered it is a refusal.
class ShopOperations {
 public:
  // A purchase with the game's own currency has no receipt.
  static Task<Purchased> Purchase(std::string itemId, std::string receipt, int amount);
  static Task<Purchased> PurchaseOffer(std::string offerId, std::string subOfferId, std::string receipt);
  // The Store entry of a JSON receipt decides: "GooglePlay" gives GooglePlay and "AppleAppStore"
  // gives AppStore. An unknown name, a text that is not JSON or an empty receipt gives NoStore.
  static protomodel::purchase::Store GetCurrentStoreFromReceipt(const std::string& receipt);
  static Task<Outcome<bool>> RefreshDailyOffers();
  // The operations test passes null for the collection and expects OfferGeneratedEvent after a
  // success, but not after a refusal or silence.
  static Task<Outcome<bool>> UpdateOfferCollection(
      std::vector<std::shared_ptr<protomodel::shop::Offer>> offers,
      std::shared_ptr<protomodel::shop::OffersCollection> profileOffersCollection);

  static Task<GetProductsPriceResult> GetProductsPrice(std::string region);
  static Task<InitSteamPurchaseResult> InitSteamPurchase(std::string steamId, std::string language,
                                                         std::string productId, std::string itemId,
                                                         std::string description, std::string currency,
                                                         std::string region);
  static Task<FinalizeSteamPurchaseResult> FinalizeSteamPurchase(std::string orderId);
  static std::shared_ptr<IYooMoneyServer> YooMoneyServer();

  // receivedAmount stays 0 until an exchange fills it in, so look at result first.
  struct Exchanged {
    Outcome<rpc::ExchangeCurrencyResponse::Result> result;
    int receivedAmount = 0;
  };
  static Task<Exchanged> ExchangeCurrency(protomodel::common::CurrencyId currencyIdFrom,
                                          protomodel::common::CurrencyId currencyIdTo, int currencyToNeededAmount);

  struct Jokers {
    Outcome<bool> success;
    std::vector<protomodel::Part<protomodel::cards::JokersTargets>> targets;
    std::vector<protomodel::Part<protomodel::cards::JokerConversion>> converted;
  };
  // The two conversions answer with different enums, hence the template parameter. conversion is
  // null without a success, so check result before using it.
  template <class Result>
  struct Converted {
    Outcome<Result> result;
    std::shared_ptr<protomodel::cards::JokerConversion> conversion;  // only of a success
  };
  static Task<Jokers> ConsumeAndGetAvailableJokers();
  static Task<Jokers> ConsumeAndGetAvailableMasteryJokers();
  static Task<Converted<rpc::ConvertJokersToCardsResponse::Result>> ConvertJokersToCards(
      protomodel::cards::Rarity rarity, protomodel::cards::CardKind kind, std::string cardId);
  static Task<Converted<rpc::ConvertMasteryJokersResponse::Result>> ConvertMasteryJokers(
      protomodel::cards::Rarity rarity, std::string cardId);
  static Task<Rewards<rpc::PurchaseJokerOfferResponse::Result>> PurchaseJokerOffer(std::string cardId);

  // Returns bare items without a result, so a refusal looks the same as an empty reward. type
  // becomes the source that ItemGainedEvent reports.
  static Task<Items> AddOneTimeReward(std::string id, ItemGainedEvent::SourceType type);
  static Task<Rewards<rpc::SteamDLCRewardResponse::Result>> CollectSteamDlcReward(int dlcAppId,
                                                                                  std::string steamUserId);
  static Task<Rewards<bool>> CollectRatingReward(std::string id);
  static Task<Purchased> PurchaseGrowthFund(std::string fundId, std::string receipt);
  static Task<Rewards<rpc::CollectGrowthFundRewardResponse::Result>> CollectGrowthFundReward(std::string fundId,
                                                                                             std::string rewardId,
                                                                                             bool isPremium);
  static Task<Rewards<rpc::CollectAllGrowthFundRewardsResponse::Result>> CollectAllGrowthFundRewards(
      std::string fundId);
};

}  // namespace game
