/*
 * Takes a shop item from the tap to the reveal of what was gained. BuyShopItem checks that the
 * item is still on sale and picks a route by price, ad placement and type. The ad route and the
 * confirmation both end in BuyItem, which goes to the store for an item with a product id and to
 * the game server otherwise, while a priced lootbox leaves for a popup that takes the payment
 * itself. A route that is refused, cancelled or fails ends quietly here, without marking the slot
 * or revealing anything.
 */
#include "features/shop/buy_shop_item.h"

#include "features/purchases/sales.h"
#include "features/shop/confirm_purchase.h"
#include "features/shop/lootbox_windows.h"
#include "framework/utils/display_text.h"
#include "meta/items/item_parser.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/completion_source.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/shop.proto.h"
#include "services/ads/ads_manager.h"
#include "services/audio/audio_extensions.h"
#include "services/notifications/notifications_tools.h"
#include "ui/popups/await_answer.h"
#include "ui/popups/critical_popups.h"
#include "ui/popups/premise.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/routes/purchases.h"
#include "ui/visual/item_looks.h"

namespace game::shop {
namespace {

std::string NameOf(const Item& item) {
  auto name = VisualConfigUtils::GetName(item);
  if (item.As<CardShardItem>() || item.As<GeneralItem>()) return TranslateWith("Shop/CARD_OF", name);
  // Mastery points have no name of their own here, so a single shard of their card is made just to
  // look the card's name up.
  if (const auto* const points = item.As<MasteryPointItem>())
    return TranslateWith("Shop/MASTERY_OF", VisualConfigUtils::GetName(CardShardItem(points->CardId, 1)));
  return name;
}

// Such as "20 × Riflemen card".
std::string TextOf(const Item& item) {
  return TranslateWith("Shop/NAME_AND_AMOUNT", NameOf(item), ToShortString(item.Amount));
}

// Whether the player agrees to the price. The window holds the source of the answer, which ends with it.
Task<bool> Confirm(ShopItem shopItem, CancellationToken untilOver) {
  const auto window = UIServiceCritical::Get<ConfirmPurchaseUIWindow>();
  // A reward that parses to several things is named after the first, and one that parses to
  // nothing gets an empty name.
  const auto reward = ItemParser::Parse(shopItem->reward, *MetaServer::Config());
  auto answer = std::make_shared<TaskCompletionSource<bool>>();
  // The task is taken now because the source is moved into the closing handler below.
  const auto isAgreed = answer->Task();
  window->Logic()->Init(
      shopItem, reward.empty() ? "" : TextOf(*reward.front()), [answer] { answer->TrySetResult(true); }, untilOver);
  // Yes sets true before the window hides, so the false sent by the closing comes second and
  // TrySetResult ignores it. Closed in another way, the window leaves this false as the answer,
  // and the wait below still ends.
  const auto onClosed = window->Closed.Subscribe([answer = std::move(answer)] { answer->TrySetResult(false); });
  co_await UIServiceCritical::Show(Type::Of<ConfirmPurchaseUIWindow>(), true);
  co_return co_await isAgreed;
}

}  // namespace

Task<> BuyShopItemController::BuyShopItem(ShopItem shopItem, Ref<ShopSlot> shopSlot, OnShowRewards onShowRewards) {
  // The turn lasts until this coroutine ends, through windows, ads and server answers, so a second
  // tap in the meantime gets none and is dropped.
  const auto turn = _purchase.TryEnter();
  if (!turn || !co_await purchases::KnowToday() || !purchases::StaysOnSale(shopItem)()) co_return;
  // With a price of 0 and an ad placement the ad comes first, and with 0 and no placement BuyItem
  // runs at once, even for a lootbox. A price of 50 leads to the lootbox popup or to the question.
  if (shopItem->priceAmount < 1 && !shopItem->adsPlacementId.empty())
    co_await WatchAdAndReceivePrize(shopItem, shopSlot, onShowRewards);
  else if (shopItem->priceAmount < 1)
    co_await BuyItem(shopItem, shopSlot, onShowRewards);
  else if (shopItem->type == protomodel::shop::GoodsType::Lootbox)
    co_await OpenLootbox(shopItem, onShowRewards);
  else
    co_await OpenBuyConfirmationPopup(shopItem, shopSlot, onShowRewards);
}

Task<> BuyShopItemController::BuyItem(ShopItem shopItem, Ref<ShopSlot> shopSlot, OnShowRewards onShowRewards) {
  AudioExtensions::PlayOneShot("event:/META/Shopping", {});
  if (!shopItem->productId.empty()) {
    co_await BuyInStore(shopItem);
    co_return;
  }
  const auto purchased = co_await AwaitAnswer([&] { return MetaServer::Purchase(shopItem->id, "", 1); });
  // After a failure the slot keeps its state and nothing is revealed.
  if (!HasWorked(purchased)) co_return;
  // The answer has changed the profile, and the slot may show another item by now.
  if (shopSlot && shopSlot->Id() == std::string(shopItem->id)) shopSlot->Purchase();
  onShowRewards(shopItem, purchased.items);
}

// What was bought comes by mail, to whose reveal the answer leads.
Task<> BuyShopItemController::BuyInStore(ShopItem shopItem) {
  const auto [result, next] = co_await _purchaser->Purchase({shopItem->id}, shopItem->productId, {});
  if (result == PurchaseResult::Success && next && next != StateMachineInstruction::None) _screens->GoToReveal(next);
}

Task<> BuyShopItemController::OpenBuyConfirmationPopup(ShopItem shopItem, Ref<ShopSlot> shopSlot,
                                                       OnShowRewards onShowRewards) {
  {
    // The premise covers both the refill and the question: its token withdraws the question as
    // soon as the item is no longer on sale.
    const Premise isSold(purchases::StaysOnSale(shopItem));
    const auto check = co_await _currencyRefillService->CheckAndRefill(shopItem->priceCurrency, shopItem->priceAmount,
                                                                       true, isSold.UntilOver());
    if (!CanPay(check)) co_return;
    // A player who has just made up the price has confirmed the purchase with that.
    if (check == CurrencyCheckResult::Enough && !co_await Confirm(shopItem, isSold.UntilOver())) co_return;
    // The sale may have ended during the waits above, so it is checked once more before anything
    // is paid. The premise itself ends with this block and no longer watches while BuyItem runs.
    if (!isSold.Holds()) co_return;
  }
  co_await BuyItem(shopItem, shopSlot, onShowRewards);
}

Task<> BuyShopItemController::WatchAdAndReceivePrize(ShopItem shopItem, Ref<ShopSlot> shopSlot,
                                                     OnShowRewards onShowRewards) {
  const auto ad = MetaServer::Config()->ads.Get(shopItem->adsPlacementId).Hold();
  if (!ad) co_return TellOfFailure(SomethingWentWrongSeverity::AdConfigNotExist);
  // With even 1 millisecond left on the placement's timer, no ad is shown and nothing is given.
  if (MetaServer::Profile()->GetTimeLeftMilli(shopItem->adsPlacementId) >= 1) co_return;
  if (!co_await AwaitAnswer([&] { return _adsManager->Show({ad->mediationAdsPlacement, ad->adsType}); },
                            SomethingWentWrongSeverity::FailedResultOfShowingAds))
    co_return;
  // Reached only after the ad was shown with success; the prize itself is still to be fetched by
  // BuyItem.
  NotificationsTools::CreateNotificationsForType("AdsLootbox");
  co_await BuyItem(shopItem, shopSlot, onShowRewards);
}

}  // namespace game::shop
