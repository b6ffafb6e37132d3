// How the bundles of the two web shops are traced back to the configuration's products.
#include <algorithm>

#include "framework/logging/log_manager.h"
#include "meta/items/item_parser.h"
#include "meta/server/meta_server.h"
#include "platform/core/text.h"
#include "protomodel/battlepass/battlePass.proto.h"
#include "protomodel/events/sprint.proto.h"
#include "protomodel/growthfund/growthfund.proto.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/i_offer_config.h"
#include "protomodel/shop/offer_config.h"
#include "protomodel/shop/shop.proto.h"
#include "telemetry/analytics/analytics_providers.h"
#include "telemetry/analytics/find_ignoring_case.h"
#include "telemetry/analytics/payment_records.h"
#include "telemetry/analytics/purchase_analytics.h"

namespace game {
namespace {

using protomodel::config::Config;
using protomodel::config::PurchaseType;

// The shops' names in reports.
constexpr auto kOrderShop = "Xsolla";
constexpr auto kGameHub = "Aghanim";

const LoggerOf<ZellAnalytics> s_log;

// The result of tracing a bundle. From TryGetProductName the id is the name to report, such as the
// offer or shop item; from GetProductIdByBundleId it is the configuration's product id. An empty
// id from the first is reported as "Undefined".
struct Product {
  std::string id;
  PurchaseType type = PurchaseType::Item;
};

// Case matters here. A text without the suffix comes back unchanged, and TrimHubBundleIdToItemId
// relies on that to see whether anything was cut.
std::string WithoutSuffix(const std::string& text, std::string_view suffix) {
  return text.ends_with(suffix) ? text.substr(0, text.size() - suffix.size()) : text;
}

// Ignores case. A text shorter than the prefix fails the comparison, so the second substr stays
// within range. A text equal to the prefix gives an empty string, not an empty optional.
std::optional<std::string> BehindPrefix(const std::string& text, std::string_view prefix) {
  if (!EqualIgnoringCase(text.substr(0, prefix.size()), prefix)) return std::nullopt;
  return text.substr(prefix.size());
}

// An offer is represented by the first of its sub-offers, whatever else it contains. One without
// any gives an empty id.
std::string FirstProductOf(const protomodel::shop::OfferConfig& offer, const Config& config) {
  return offer.composition.empty() ? "" : std::string(config.subOffers.Get(offer.composition[0]).OrEmpty().productId);
}

// Finds what a web-shop order was for. The bundle's id settles it if it is an offer; otherwise the
// contents of the order are compared with what the configuration grants. Nothing found is logged
// and gives an empty optional.
std::optional<Product> TryGetProductName(const std::string& bundleId, const WebOrderTransaction::Order& order,
                                         const Config& config) {
  if (config.TryGetOfferConfig(bundleId)) return Product{bundleId, PurchaseType::Offer};
  std::vector<std::string> tokens;
  // Items are written as "sku#quantity" and joined by commas, such as "a#2,b#1", so that
  // ItemParser can read the order just as it reads a shop item's reward.
  for (const auto& item : order.GetOrderItems()) tokens.push_back(item.sku + "#" + item.quantity);
  const auto bought = ItemParser::Parse(Join(tokens, ","), config);
  // An event pass anywhere in the order decides the type, while the growth fund below must be the
  // sole item.
  if (std::ranges::any_of(bought, [](const std::shared_ptr<Item>& item) { return item->As<EventPassItem>(); }))
    return Product{bundleId, PurchaseType::EventPass};
  if (bought.size() == 1 && bought[0]->As<GrowthFundItem>()) return Product{bundleId, PurchaseType::GrowthFund};
  // The lists hold pointers, so the items behind them are compared. Two separately parsed lists
  // would not share any pointers.
  const auto isSame = [](const auto& a, const auto& b) { return *a == *b; };
  // The same items must come in the same order and number. If several shop items grant the same,
  // the first one reached gives the name.
  for (const auto& [id, shopItem] : config.shopItems)
    if (std::ranges::equal(ItemParser::Parse(shopItem->reward, config), bought, isSame)) return Product{id};
  s_log.Error("Web shop: unable to find ItemName in configs, as result product name will be 'Undefined'. Product: {0}",
              bundleId);
  return std::nullopt;
}

// Tries offers, sprint events, shop items and the growth fund in turn. An empty optional means
// that the id is none of these and may itself be a product's. An offer without sub-offers still
// counts as found, with an empty product id.
std::optional<std::string> FindProductBehind(const std::string& id, const Config& config) {
  if (const auto* const offer = FindIgnoringCase(config.offers, id)) return FirstProductOf(*offer, config);
  if (const auto& sprint = config.sprintEvents.Get(Replaced(id, EventPassItem::Prefix, ""))) return sprint->productId;
  if (const auto* const item = FindIgnoringCase(config.shopItems, id)) return item->productId;
  if (EqualIgnoringCase(id, GrowthFundItem::GrowthFundId)) return config.growthFund.OrEmpty().productId;
  return std::nullopt;
}

void FillWebShopConfigProductProperties(AnalyticsProperties& properties, std::string id, bool isSale,
                                        const Config& config) {
  if (const auto productId = FindProductBehind(id, config)) {
    // The price is that of the product behind, but the reported id stays the one that was passed
    // in.
    properties.Add("configPrice", config.products.Get(*productId).OrEmpty().price).Add("productID", id);
    return;
  }
  constexpr auto kMissing = "FillWebShopConfigProductProperties fail to find configProductId {0}. {1}";
  // What is left should be a product id, perhaps with a bonus suffix. The suffixes are removed one
  // after the other, and an id without them passes through unchanged. "gems_bonus" fails here with
  // a warning, becomes "gems" and is then looked up again below.
  if (!FindIgnoringCase(config.products, id)) s_log.Warning(kMissing, id, "Try trim suffixes");
  id = Replaced(id, "_bonus", "");
  if (!FindIgnoringCase(config.products, id)) s_log.Warning(kMissing, id, "Tried to remove _bonus suffix");
  id = Replaced(id, "_LargeBonus", "");
  if (const auto* const product = FindIgnoringCase(config.products, id)) {
    // The sale prefix is added to the trimmed id, and just in this branch; ids resolved by
    // FindProductBehind or not found at all don't get it.
    properties.Add("configPrice", product->price).Add("productID", isSale ? "sale_" + id : id);
  } else {
    s_log.Error(kMissing, id, "Tried to remove _LargeBonus suffix");
    // Both properties are still added, so the event keeps its shape with a price of 0.
    properties.Add("configPrice", 0).Add("productID", id);
  }
}

std::string TrimHubBundleIdToItemId(const std::string& sku) {
  // This ending needs its own test, because it ends neither in "_aghanimBundle" nor in "_bonus".
  // Otherwise the two are cut in turn: "gems_bonus_aghanimBundle" becomes "gems_bonus" and then
  // "gems".
  if (const auto trimmed = WithoutSuffix(sku, "_aghanimBundlebonus"); trimmed != sku) return trimmed;
  return WithoutSuffix(WithoutSuffix(sku, "_aghanimBundle"), "_bonus");
}

// Maps a trimmed bundle id to a product and its type. The first match wins, and a prefix that
// matches without a configured entry behind it lets the search go on. The profile is needed for
// offers, whose product can depend on the player, and for the current battle pass.
Product GetProductIdByBundleId(const std::string& bundleId, const protomodel::player::Profile& profile,
                               const Config& config) {
  // An offer's id may be followed by '|' and more, which is cut off for the lookup. Without '|'
  // find returns npos and substr keeps the whole id.
  if (const auto offer = config.TryGetOfferConfig(bundleId.substr(0, bundleId.find('|'))))
    return {offer->GetProductId(profile, config), PurchaseType::Offer};
  if (const auto& item = config.shopItems.Get(bundleId)) return {item->productId, PurchaseType::Item};
  if (const auto& pass = config.battlePasses.Get(bundleId)) return {pass->productId, PurchaseType::BattlePass};
  // An id with this prefix names no particular pass, so the player's current one is taken.
  if (BehindPrefix(bundleId, "premium_pass"))
    if (const auto& pass = config.battlePasses.Get(profile.battlePass.OrEmpty().id))
      return {pass->productId, PurchaseType::BattlePass};
  if (const auto eventId = BehindPrefix(bundleId, EventPassItem::Prefix))
    if (const auto& sprint = config.sprintEvents.Get(*eventId)) return {sprint->productId, PurchaseType::EventPass};
  if (EqualIgnoringCase(bundleId, GrowthFundItem::GrowthFundId))
    return {config.growthFund.OrEmpty().productId, PurchaseType::GrowthFund};
  if (const auto fundId = BehindPrefix(bundleId, GrowthFundItem::GrowthFundPrefix))
    if (const auto& fund = config.growthFunds.Get(*fundId)) return {fund->productId, PurchaseType::GrowthFund};
  // An id that matches nothing gets this common product, so the caller has an id to report in this
  // case too.
  return {"product_aghanim_dynamic_offers", PurchaseType::Item};
}

// The configured price has precedence. For a product that isn't configured, the price is put
// together from the order's four amounts, each divided by 100: 700, 200, 100 and 0 make 10.
double GetHubPrice(const GameHubTransaction::OrderContext& order, const std::string& productId, const Config& config) {
  if (const auto& product = config.products.Get(productId)) return product->price;
  return order.RevenueUsd / 100 + order.HubFeeUsd / 100 + order.PaymentSystemFeeUsd / 100 + order.TaxesUsd / 100;
}

}  // namespace

void PurchaseAnalytics::Purchase(const WebOrderTransaction& transaction, const Items& addedItems) {
  // Amount and currency come from the payment, and status and items from the order. With either
  // missing, neither revenue nor events are sent.
  if (!transaction.payment || !transaction.order) return s_log.Error("A web-shop purchase lacks its payment or order");
  const auto config = MetaServer::Config();
  const auto& payment = *transaction.payment;
  const auto& order = *transaction.order;
  const auto* const bundle = order.GetBundleItem();
  // An order without a bundle is still reported, under this id. IsBattlesPass isn't consulted
  // then, and the contents of the order decide the type.
  const auto bundleId = bundle ? Replaced(bundle->sku, "_xsollaBundle", "") : "NoBundleError";
  const auto product = bundle && order.IsBattlesPass()
                           ? Product{CurrentBattlePassId(), PurchaseType::BattlePass}
                           : TryGetProductName(bundleId, order, *config).value_or(Product());
  // Null for every type but an offer, and then the bundle's id is used as the product id below.
  const auto offer = product.type == PurchaseType::Offer ? config->offers.Get(bundleId).Hold() : nullptr;
  const bool isPaid = order.status == "paid";
  // An order in any state but "paid" counts as failed. "Pending" is set in each case, but
  // PurchaseInternal reports it just for the failed ones. For an offer the id has already been
  // resolved to its first product, so IsFromProductConfig is false and the content events don't
  // translate it again.
  const PurchaseInternalData data{.ConfigProductId = offer ? FirstProductOf(*offer, *config) : bundleId,
                                  .TransactionId = std::to_string(payment.transactionId),
                                  .IsSuccess = isPaid,
                                  .FailureReason = "Pending",
                                  .AddedItems = addedItems,
                                  .ItemType = product.type,
                                  .ShopName = kOrderShop,
                                  .IsFromProductConfig = product.type != PurchaseType::Offer};
  // An unpaid order sends its "purchase" event without revenue.
  if (isPaid)
    ZellAnalytics::SendTransaction(
        {data.ConfigProductId, Format("{0}", payment.amount), payment.currency, data.TransactionId});
  PurchaseInternal(data, [&](AnalyticsProperties& properties) {
    // The offer type is looked up by the bundle's id, since data.ConfigProductId now names the
    // product within the offer.
    if (offer) TryFillOfferTypeProperty(properties, bundleId);
    properties.Add("productName", product.id.empty() ? "Undefined" : product.id);
    FillWebShopConfigProductProperties(properties, data.ConfigProductId, bundle && bundle->IsSale(), *config);
    properties.Add("currencyPrice", payment.amount).Add("currency", payment.currency).Add("screenName", kOrderShop);
  });
}

void PurchaseAnalytics::Purchase(const GameHubTransaction& transaction, const Items& addedItems) {
  if (transaction.Items.empty()) return s_log.Error("A purchase in the game hub has no items");
  const auto config = MetaServer::Config();
  // Price and currency are taken from the first item, however many the transaction has. The check
  // above guarantees that there is one.
  const auto& paid = transaction.Items[0];
  const auto offerId = TrimHubBundleIdToItemId(transaction.Sku);
  const auto product = GetProductIdByBundleId(offerId, *MetaServer::Profile(), *config);
  const bool isOffer = product.type == PurchaseType::Offer;
  if (isOffer && !config->TryGetOfferConfig(offerId))
    s_log.Error("Game hub: ItemType is Offer, but config not found for {0}. Using original sku '{1}' for price.",
                offerId, transaction.Sku);
  // No status is looked at here: each transaction with items counts as paid, and IsSuccess keeps
  // its default of true.
  ZellAnalytics::SendTransaction({product.id, paid.PriceDecimal, paid.Currency, transaction.TransactionId});
  const PurchaseInternalData data{.ConfigProductId = product.id,
                                  .TransactionId = transaction.TransactionId,
                                  .AddedItems = addedItems,
                                  .ItemType = product.type,
                                  .ShopName = kGameHub,
                                  .IsFromProductConfig = !isOffer};
  PurchaseInternal(data, [&](AnalyticsProperties& properties) {
    if (isOffer) TryFillOfferTypeProperty(properties, offerId);
    // The name is the trimmed bundle id, while productID is the product it was traced to. The
    // configured price and the price paid are reported side by side and may differ.
    properties.Add("productName", offerId)
        .Add("configPrice", GetHubPrice(transaction.Order, product.id, *config))
        .Add("productID", product.id)
        .Add("currencyPrice", paid.PriceDecimal)
        .Add("currency", paid.Currency)
        .Add("screenName", kGameHub);
  });
}

}  // namespace game
