/*
 * Sells products through the device's store and sees a payment through to a grant or a refusal.
 * Purchase checks an order, notes the item and opens the store; the outcome comes back through the
 * store's events, subscribed in Initialize, which must run first. A delivered payment goes through
 * ProcessPurchase, which sends it with Validate, and Settle, which ends it or has it sent again.
 * Tell carries results to the handler kept by product, so a handler may hear Pending before its
 * final result. The purchase controller and YooMoney branch off in Purchase and call the handler
 * directly.
 */
#include "features/purchases/iap_manager.h"

#include <algorithm>
#include <array>

#include "features/purchases/pending_purchases.h"
#include "features/purchases/purchase_outcome.h"
#include "features/purchases/sales.h"
#include "features/purchases/store_payments.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "meta/server/profile_observer.h"
#include "platform/core/text.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/shop.proto.h"
#include "telemetry/analytics/meta_events_to_analytics_bridge.h"
#include "telemetry/analytics/purchase_analytics.h"
#include "ui/routes/mail.h"
#include "ui/routes/reward_states.h"
#include "ui/windows/ui_service.h"

namespace game::purchases {
namespace {

using protomodel::config::PurchaseType;

// Minutes between tries; the last one repeats, so a receipt without an answer goes out again after
// 1, 5, 15, 60, 60 and so on.
constexpr std::array kDeferredDelaysMin = {1, 5, 15, 60};

const LoggerOf<IAPManager> s_log;

std::string MessageText(const std::string& message) { return IsBlank(message) ? "" : " message=" + message; }

// Validate has no case for these two types and would throw, so Purchase and Describe ask here
// first.
bool CanValidate(PurchaseType type) { return type != PurchaseType::SteamDlc && type != PurchaseType::Playgap; }

bool IsOpen(PurchaseResult result) {
  return result == PurchaseResult::Pending || result == PurchaseResult::FailedToValidate;
}

void Call(const IIAPManager::Handler& handler, PurchaseResult result,
          InstructionPtr next = StateMachineInstruction::None) {
  if (handler) handler(result, std::move(next));
}

}  // namespace

IAPManager::IAPManager(std::shared_ptr<Resolver> resolver, std::shared_ptr<IInAppStore> store,
                       std::shared_ptr<IapEventBus> dispatcher, std::shared_ptr<IPurchaseController> purchaseController,
                       std::shared_ptr<IYooMoneyPaymentsFacade> yooMoneyPaymentsFacade,
                       std::shared_ptr<IFeatureFlags> featureFlags)
    : _resolver(std::move(resolver)),
      _store(std::move(store)),
      _dispatcher(std::move(dispatcher)),
      _purchaseController(std::move(purchaseController)),
      _yooMoneyPaymentsFacade(std::move(yooMoneyPaymentsFacade)),
      _featureFlags(std::move(featureFlags)) {}

void IAPManager::Initialize() {
  if (_state != InitializationState::None) return;
  _state = InitializationState::Initializing;
  _store->Initialized.Subscribe(this, &IAPManager::OnInitialized);
  _store->InitializationFailed.Subscribe(this, &IAPManager::OnInitializationFailed);
  _store->Delivered.Subscribe(this, &IAPManager::OnDelivered);
  _store->Deferred.Subscribe(this, &IAPManager::ProcessDeferred);
  _store->PurchaseFailed.Subscribe(this, &IAPManager::OnPurchaseFailed);
  _player.IsReplacedBy(*MetaServer::Profile());
  MetaServer::Subscribe<AuthenticatedEvent>(this, &IAPManager::OnLogin);
  OfferProducts();
}

void IAPManager::OfferProducts() {
  s_log.Information("The store is being initialized");
  _timeOfInitializationStart = GameTime::SinceStart();
  std::vector<IInAppStore::CatalogueEntry> catalogue;
  // OnLogin uses the same test. Without it there, a product that is left out here would look new
  // at each login and start the store again.
  for (const auto& [id, product] : MetaServer::Config()->products)
    if (!product->googlePlay.empty()) catalogue.push_back({id, product->googlePlay, product->appStore});
  _store->Initialize(std::move(catalogue));
}

void IAPManager::OnInitialized() {
  _state = InitializationState::Success;
  // The store delivers open payments afresh after it begins. With the old names kept, OnDelivered
  // would take them for answers to an order.
  _named.clear();
  const auto elapsed = GameTime::SinceStart() - _timeOfInitializationStart;
  s_log.Information("The store was initialized in {0} s", std::chrono::duration<double>(elapsed).count());
  _dispatcher->Invoke(_dispatcher->Get<IAPUpdatedEvent>()).Forget();
}

void IAPManager::OnInitializationFailed(const std::string& reason, const std::string& message) {
  // A round started by OnLogin runs in Success, so its failure changes nothing here. After Failed,
  // Initialize does nothing, but a later Initialized event still brings Success.
  if (_state == InitializationState::Initializing) _state = InitializationState::Failed;  // or it sells what it knows
  const auto level = _featureFlags->IsActive("feature_iap_init_error_enabled") ? LogLevel::Error : LogLevel::Warning;
  s_log.Write(level, nullptr, "The store can't be initialized:{0} error={1}", MessageText(message), reason);
}

// Asks the purchase controller first, then the store, and falls back on the configured dollar
// price. At 4.99 that gives 4.99, USD and $4.99. The last field is set to true only for prices
// that come from a shop, not from the configuration.
ProductPrice IAPManager::GetConfigProductPrice(const std::string& configProductId) {
  const auto config = MetaServer::ConfigThatAvailableAfterInitialize();
  const auto* const known = config && !IsBlank(configProductId) ? config->products.Find(configProductId) : nullptr;
  if (!known) return {0, "USD", "$0"};
  const double price = known->OrEmpty().price;
  ProductPrice configured{price, "USD", Format("${0}", price)};
  if (_purchaseController->IsAvailable()) {
    const auto currency = _purchaseController->Currency();
    const auto other = _purchaseController->GetProductPrice(configProductId);
    return {other, currency, Format("{0} {1}", other, currency), true};
  }
  if (_state != InitializationState::Success) return configured;
  const auto product = _store->Find(configProductId);
  if (product && product->isAvailable) return {product->price, product->isoCurrencyCode, product->priceText, true};
  if (product)
    s_log.Warning("The store doesn't sell the product {0} now: {1}, {2}", configProductId, product->storeId,
                  product->priceText);
  return configured;
}

void IAPManager::PurchaseItem(ItemData item, Handler handler) {
  const auto config = MetaServer::Config();
  if (!config) {
    s_log.Error("Unable to purchase item {0}: config is null.", item.ItemId);
    return Call(handler, PurchaseResult::Failed);
  }
  const auto productId = config->RetrieveProductId(item.ItemId, *MetaServer::Profile()).value_or("");
  if (IsBlank(productId)) {
    s_log.Error("Unable to find product ID for item {0}.", item.ItemId);
    return Call(handler, PurchaseResult::Failed);
  }
  PurchaseProduct(std::move(item), productId, std::move(handler));
}

// May return before the purchase is over; the result comes through the handler, possibly in
// several calls. The arguments are taken by value because the coroutine can outlive this call.
void IAPManager::PurchaseProduct(ItemData item, std::string configProductId, Handler handler) {
  if (IsBlank(configProductId)) return Call(handler, PurchaseResult::Failed);
  Purchase(std::move(item), std::move(configProductId), std::move(handler)).Forget();
}

Task<> IAPManager::Purchase(ItemData item, std::string productId, Handler handler) {
  // Taken before the first wait, to be compared after the last one: only a change in between means
  // that the item has come meanwhile.
  const bool wasOwned = IsOwned(item, productId);
  if (_purchaseController->IsAvailable()) {
    const auto result = co_await _purchaseController->Purchase(item, productId);
    Call(handler, result);
    if (result != PurchaseResult::Success) co_return;
    _dispatcher->Invoke(_dispatcher->Get<AlternativeShopPurchaseSuccessEvent>().Set(item.ItemId, productId)).Forget();
    MetaEventsToAnalyticsBridge::ProcessSuccessPurchase(item.ItemId, productId);
    co_return;
  }
  if (_state != InitializationState::Success) {
    s_log.Error("IAP products are not initialized.");
    co_return Call(handler, PurchaseResult::Failed);
  }
  const auto product = _store->Find(productId);
  if (!product) {
    s_log.Error("Unable to find product with ID {0}. Check IAP catalog.", productId);
    co_return Call(handler, PurchaseResult::Failed);
  }
  // Without a purchase type the backend couldn't grant the goods, so the player doesn't pay at all.
  const auto type = MetaServer::Config()->FindPurchaseTypeByItemId(item.ItemId, productId);
  if (!type || !CanValidate(*type)) {
    s_log.Error("Unknown purchase type: {0}", item.ItemId);
    co_return Call(handler, PurchaseResult::Failed);
  }

  if (_yooMoneyPaymentsFacade->IsYooMoneyApplicable(product->isoCurrencyCode)) {
    const auto result = co_await _yooMoneyPaymentsFacade->Purchase(item, product->storeId, product->description);
    if (result == YooMoneyPurchaseResult::Success) co_return Call(handler, PurchaseResult::Success);
    if (result == YooMoneyPurchaseResult::Pending) co_return Call(handler, PurchaseResult::Pending);
    s_log.Warning("YooMoney FailedToCreatePayment. Continue to regular purchase flow");
  }

  // This check must stand before the cache is cleared below, or a second press would remove the
  // item noted for the purchase under way. The second caller hears Pending once, and its handler
  // isn't kept.
  const auto open = _store->OpenTransactions(productId);
  const auto isHis = [&](const auto& id) { return !StorePayments::Claim(productId, id, open).ItemId.empty(); };
  if (_ordered.contains(productId) || std::ranges::any_of(open, isHis)) {
    s_log.Warning("ProductId {0} currently processing for item {1}.", productId, item.ItemId);
    co_return Call(handler, PurchaseResult::Pending);
  }
  ProductCacheHelper::RemoveFromCache(productId);  // A client that ended without a word may have left an entry.
  _purchaseHandlers[productId] = std::move(handler);
  // Nothing is awaited between the check and this line, so a second press finds the entry. The
  // guard below removes it on every way out.
  _ordered.insert(productId);
  const Subscription end([this, productId] { _ordered.erase(productId); });
  // Without a noted item a payment couldn't be matched to what was ordered, so the store opens
  // only after Cached.
  if (co_await ProductCacheHelper::CacheItemAsync(productId, item) != ProductCacheHelper::Caching::Cached)
    co_return Tell(productId, PurchaseResult::Failed, StateMachineInstruction::None, true);
  // Another device may have bought it while this one waited for the line. Who had the pass before that pays for a
  // better one.
  const bool hasCome = !wasOwned && IsOwned(item, productId);
  // Not owned at the press but owned now gives AlreadyApplied; owned at both times leaves the
  // decision to IsStillSold, and a no from there gives Failed.
  if (hasCome || !IsStillSold(item, productId)) {
    s_log.Warning("{0} isn't sold any more, has come meanwhile: {1}", item.ItemId, hasCome);
    ProductCacheHelper::RemoveFromCache(productId);
    MetaServer::Raise<ProfileChangedEvent>(MetaServer::Profile());  // Screens wait for the purchase before they look.
    co_return Tell(productId, hasCome ? PurchaseResult::AlreadyApplied : PurchaseResult::Failed,
                   StateMachineInstruction::None, true);
  }
  s_log.Debug("Purchase initiated [{0}]", productId);
  // Must come before Buy, because ProcessPurchase asks whether the payment was expected. Buy gives
  // no result here; it arrives through OnDelivered, ProcessDeferred or OnPurchaseFailed.
  StorePayments::Expect(productId, item);
  _store->Buy(productId);
}

void IAPManager::OnLogin(const AuthenticatedEvent& event) {
  // A release may have brought products while the client runs.
  const auto isNew = [this](const auto& entry) {
    return !entry.second->googlePlay.empty() && !_store->Find(entry.first);
  };
  // Only a running store is given the catalogue again. The state stays Success during that, so
  // prices and purchases go on.
  if (_state == InitializationState::Success && std::ranges::any_of(event.config->products, isNew)) OfferProducts();
  if (!_player.IsReplacedBy(*event.profile)) return;
  // The store's sheet may still be open. Whatever becomes of that, the former player's screens have gone.
  for (const auto& [id, handler] : std::exchange(_purchaseHandlers, {})) Call(handler, PurchaseResult::Canceled);
  // Payments that weren't the former player's may belong to this one. The loop runs over a copy
  // because Settle erases from _delivered.
  for (const auto& [id, product] : std::map(_delivered)) ProcessPurchase(product).Forget();
}

// There is no receipt yet: the store delivers the purchase when it is paid.
void IAPManager::ProcessDeferred(const StoreProduct& product) {
  s_log.Debug("Deferred purchase [{0}]", product.id);
  StorePayments::Claim(product.id, product.transactionId, _store->OpenTransactions(product.id));
  ProductCacheHelper::UpdateLifetime(product.id);
  Tell(product.id, PurchaseResult::Pending, StateMachineInstruction::None, false);
}

void IAPManager::OnPurchaseFailed(const StoreProduct& product, StoreFailureReason reason, const std::string& message) {
  StorePayments::CallOff(product.id);
  // Reported before the entry leaves the cache, since the report takes the item from there.
  Report(product, ProductCacheHelper::GetCachedItem(product.id), {}, false, false,
         "IAP, reason=" + ToString(reason) + "," + MessageText(message));
  const bool isCancelled = reason == StoreFailureReason::UserCancelled;
  ProductCacheHelper::RemoveFromCache(product.id);
  Tell(product.id, isCancelled ? PurchaseResult::Canceled : PurchaseResult::Failed, StateMachineInstruction::None,
       true);
}

void IAPManager::OnDelivered(const StoreProduct& product) {
  // Kept before anything else: if the payment isn't the present player's, OnLogin tries it again
  // for the next one.
  _delivered[product.transactionId] = product;
  // By itself the store delivers a payment once each time it begins. One that comes again answers an order.
  const bool isAnswer = !_named.insert(product.transactionId).second;
  const auto open = _store->OpenTransactions(product.id);
  // The first delivery of a transaction goes straight on. A second finds its id in _named, and if
  // no item can be claimed, the handler that waits gets Failed. ProcessPurchase runs in either
  // case.
  if (isAnswer && StorePayments::Claim(product.id, product.transactionId, open, true).ItemId.empty())
    Tell(product.id, PurchaseResult::Failed, StateMachineInstruction::None, true);  // It is another player's.
  ProcessPurchase(product).Forget();
}

Task<> IAPManager::ProcessPurchase(StoreProduct product) {
  // The store may deliver a purchase again while it is still being processed.
  if (!_processed.insert(product.transactionId).second) co_return;
  // Stays in force through the delays between tries, so a repeated delivery can't start a second
  // loop for the same receipt.
  const Subscription end([this, id = product.transactionId] { _processed.erase(id); });
  if (!MetaServer::Config())
    co_return s_log.Error("Unable to purchase product {0}: config is null. Transaction id {1}", product.id,
                          product.transactionId);
  const auto open = _store->OpenTransactions(product.id);
  // Read before Claim, because the test below looks for an expectation that Claim has ended.
  const bool wasExpected = StorePayments::IsExpected(product.id);
  const auto item = StorePayments::Claim(product.id, product.transactionId, open);
  if (item.ItemId.empty()) {
    s_log.Error("Unable to find cached purchase for product {0}. Transaction id {1}", product.id,
                product.transactionId);
    // Between two seasons a payment for the pass brings nothing yet. It waits for a start in the next one.
    if (wasExpected && !StorePayments::IsExpected(product.id))
      Tell(product.id, PurchaseResult::Pending, StateMachineInstruction::None, true);
    co_return;
  }
  const auto purchase = Describe(product, item);
  // An offer without an OfferId gives an empty id, for instance. The backend isn't asked about
  // such a purchase.
  if (purchase.id.empty()) co_return Tell(product.id, PurchaseResult::Failed, StateMachineInstruction::None, true);
  ProductCacheHelper::UpdateLifetime(product.id);

  s_log.Debug("Processing purchase [{0}]", product.id);
  const std::string player = MetaServer::Profile()->Id();
  const auto isHere = [&] { return MetaServer::Profile()->Id() == player; };
  for (std::size_t attempt = 0;; ++attempt) {
    const auto purchased = co_await Validate(purchase);
    // The player is checked first, since Settle would otherwise confirm, report and show the
    // purchase in another player's session.
    if (!isHere() || Settle(purchase, purchased)) co_return;
    // Attempt 0 waits 1 minute and attempt 3 waits 60; attempt 7 is held at index 3, again 60.
    const auto delay = std::chrono::minutes(kDeferredDelaysMin[std::min(attempt, kDeferredDelaysMin.size() - 1)]);
    s_log.Debug("Retry purchase validation after {0} seconds [{1}]", std::chrono::seconds(delay).count(), product.id);
    co_await Delay(delay);
    // Checked again after the wait, or the receipt would be sent for whoever has logged in
    // meanwhile.
    if (!isHere()) co_return;
    s_log.Debug("Retrying purchase [{0}]", product.id);
  }
}

// Turns the noted item into what the backend needs. For an offer the two ids change places: ItemId
// a with OfferId b gives id b and subId a, and Settle turns them back for the report.
IAPManager::PurchaseOpts IAPManager::Describe(const StoreProduct& product, const ItemData& item) {
  auto type = MetaServer::Config()->FindPurchaseTypeByItemId(item.ItemId, product.id);
  if (!type || !CanValidate(*type)) {
    // It isn't sold any more, but has been paid for. The backend decides what becomes of that, and the player hears it.
    s_log.Warning("Unable to find item for product {0}. Transaction id {1}", product.id, product.transactionId);
    // The OfferId is what is left to tell the kind: with one the purchase counts as an offer,
    // without one as a single item.
    type = item.OfferId.empty() ? PurchaseType::Item : PurchaseType::Offer;
  }
  if (type == PurchaseType::Offer) return {*type, item.OfferId, item.ItemId, product};
  return {*type, item.ItemId, "", product};
}

// Isn't a coroutine itself: it picks the call and hands on its task. The names below refer into
// the purchase, which ProcessPurchase keeps alive while it waits.
Task<Purchased> IAPManager::Validate(const PurchaseOpts& purchase) {
  const auto& [type, id, subId, product] = purchase;
  s_log.Warning("A purchase goes to the backend: {0} {1}, product {2}, {3}, {4}", id, subId, product.storeId, type,
                product.priceText);
  switch (type) {
    case PurchaseType::Item: return MetaServer::Purchase(id, product.receipt, 0);
    case PurchaseType::Offer: return MetaServer::PurchaseOffer(id, subId, product.receipt);
    case PurchaseType::BattlePass: return MetaServer::PurchaseBattlePass(id, product.id, product.receipt);
    // The backend gets the id without its prefix. One that lacks the prefix is sent as an empty
    // string.
    case PurchaseType::GrowthFund:
      return MetaServer::PurchaseGrowthFund(
          id.starts_with(GrowthFundItem::GrowthFundPrefix) ? Replaced(id, GrowthFundItem::GrowthFundPrefix, "") : "",
          product.receipt);
    case PurchaseType::EventPass:
      return MetaServer::PurchaseEventPass(Replaced(id, EventPassItem::Prefix, ""), product.receipt);
    default: throw ArgumentOutOfRangeException(Format("Unknown purchase type: {0}", type));
  }
}

// Returns whether the purchase has come to its end.
bool IAPManager::Settle(const PurchaseOpts& purchase, const Purchased& purchased) {
  // Without an answer the fate of the receipt is unknown.
  const auto result = purchased.verdict == Verdict::Answered ? purchased.result : PurchaseResult::FailedToValidate;
  const auto& product = purchase.product;
  s_log.Debug("Processing purchase result [{0}]: {1}", product.id, result);
  // The handler hears the interim result but is kept, and nothing is confirmed or erased. False
  // makes ProcessPurchase wait and send the receipt again.
  if (IsOpen(result)) {
    Tell(product.id, result, StateMachineInstruction::None, false);
    return false;
  }

  // There are three ends: Success; AlreadyApplied, which is confirmed to the store but raises no
  // success event; and refusal, which is everything else that isn't open.
  const bool isSuccess = result == PurchaseResult::Success;
  const bool isRefused = !isSuccess && result != PurchaseResult::AlreadyApplied;
  // What is granted stays written down until the store has forgotten it: it delivers again what it doesn't know to be
  // done, as when the client ends now.
  isRefused ? StorePayments::Refuse(product.id, product.transactionId) : _store->Confirm(product);
  // Otherwise the next change of player would send a finished payment again.
  _delivered.erase(product.transactionId);
  const ItemData item = purchase.subId.empty() ? ItemData{purchase.id} : ItemData{purchase.subId, purchase.id};
  auto next = StateMachineInstruction::None;
  if (isSuccess) {
    next = LeadToReveal(purchased.items);
    _dispatcher->Invoke(_dispatcher->Get<PurchaseSuccessEvent>().Setup(product.id)).Forget();
    MetaEventsToAnalyticsBridge::ProcessSuccessPurchase(item.ItemId, product.id);
  }
  Report(product, item, purchased.items, purchased.isTest, isSuccess,
         isSuccess ? "" : "Validation, reason=" + ToString(result));
  // The goods may have come with an answer that was lost: screens don't know them yet.
  if (result == PurchaseResult::AlreadyApplied) MetaServer::Raise<ProfileChangedEvent>(MetaServer::Profile());
  if (isRefused) TellOfRefusedGoods(product.description);
  ProductCacheHelper::RemoveFromCache(product.id);
  // After a refusal the player has heard of it from TellOfRefusedGoods, and the handler gets
  // Canceled instead of the refusal's own result.
  Tell(product.id, isRefused ? PurchaseResult::Canceled : result, next, true);
  return true;
}

// What was bought comes by mail, and is shown there. A new general introduces himself after that.
InstructionPtr IAPManager::LeadToReveal(const Items& items) const {
  // Registration is tested before the state is resolved. Where the mail state wouldn't run, the
  // purchase ends without a next step.
  if (!_resolver->IsRegistered(Type::Of<IMailRewardOnNewMailInOtherMenuState>()) ||
      !_resolver->Resolve<IMailRewardOnNewMailInOtherMenuState>()->ShouldControllerRun())
    return StateMachineInstruction::None;
  const auto general = std::ranges::find_if(items, [](const auto& item) { return item->template As<GeneralItem>(); });
  const bool isNew = general != items.end() && ProfileObserver::IsNewGeneral((*general)->Id);
  // Must follow IsNewGeneral, whose answer it would change.
  ProfileObserver::ForgetNewGenerals();
  auto mail = GoTo<IMailRewardOnNewMailInOtherMenuState>(
      _resolver, {.SourceWindow = Type::Of<IMailRewardOnNewMailInOtherMenuState>()});
  if (!isNew) return mail;
  return StateMachineInstruction::GoToMany(
      {mail, GoTo<INewGeneralState>(_resolver, {(*general)->Id, NewGeneralViewStage::NewGeneral})});
}

// Without a handler nothing happens, as for a payment delivered after a restart or after OnLogin
// has emptied the map.
void IAPManager::Tell(const std::string& productId, PurchaseResult result, InstructionPtr next, bool isFinal) {
  const auto found = _purchaseHandlers.find(productId);
  if (found == _purchaseHandlers.end()) return;
  // Copied, and erased before the call, because the handler may order the same product again and
  // put a new handler in the map.
  const auto handler = found->second;
  if (isFinal) _purchaseHandlers.erase(found);
  Call(handler, result, std::move(next));
}

// Serves both failures in the store and results of the backend. The window is the one open at the
// moment of the report, not at the press.
void IAPManager::Report(const StoreProduct& product, const ItemData& item, const Items& items, bool isTest,
                        bool isSuccess, const std::string& failureReason) {
  PurchaseAnalytics::Purchase({.productId = product.id,
                               .transactionId = product.transactionId,
                               .price = Format("{0}", product.price),
                               .isoCurrencyCode = product.isoCurrencyCode,
                               .itemId = item.ItemId,
                               .offerId = item.OfferId,
                               .isSuccess = isSuccess,
                               .failureReason = failureReason},
                              product.receipt, items, isTest, UIService::GetCurrentWindowType().FullName());
}

}  // namespace game::purchases
