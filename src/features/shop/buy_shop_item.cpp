#include "features/shop/buy_shop_item.h"

#include "features/shop/confirm_purchase.h"
#include "features/shop/lootbox_windows.h"
#include "framework/utils/display_text.h"
#include "meta/items/item_parser.h"
#include "meta/rules/lists.h"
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
#include "ui/routes/legacy_state_switcher.h"
#include "ui/routes/purchases.h"
#include "ui/visual/item_looks.h"

namespace game::shop {
namespace {

std::string NameOf(const Item& item) {
  auto name = VisualConfigUtils::GetName(item);
  if (item.As<CardShardItem>() || item.As<GeneralItem>()) return TranslateWith("Shop/CARD_OF", name);
  if (const auto* const points = item.As<MasteryPointItem>())
    return TranslateWith("Shop/MASTERY_OF", VisualConfigUtils::GetName(CardShardItem(points->CardId, 1)));
  return name;
}

// Such as "20 × Riflemen card".
std::string TextOf(const Item& item) {
  return TranslateWith("Shop/NAME_AND_AMOUNT", NameOf(item), ToShortString(item.Amount));
}

// Whether the player agrees to the price. The window holds the source of the answer, which ends with it.
Task<bool> Confirm(ShopItem shopItem) {
  const auto window = UIServiceCritical::Get<ConfirmPurchaseUIWindow>();
  const auto reward = ItemParser::Parse(shopItem->reward, *MetaServer::Config());
  auto answer = std::make_shared<TaskCompletionSource<bool>>();
  const auto isAgreed = answer->Task();
  window->Logic()->Init(shopItem, reward.empty() ? "" : TextOf(*reward.front()),
                        [answer] { answer->TrySetResult(true); });
  const auto onClosed = window->Closed.Subscribe([answer = std::move(answer)] { answer->TrySetResult(false); });
  co_await UIServiceCritical::Show(Type::Of<ConfirmPurchaseUIWindow>(), true);
  co_return co_await isAgreed;
}

// As it is sold now: a login, a new day or another device may have brought other goods or prices under the same id.
// Whether a daily offer is left the backend says.
ShopItem FindSold(const std::string& id) {
  const auto profile = MetaServer::Profile();
  const auto* const offer = FindById(id, profile->dailyOffers.OrEmpty().items);
  if (!offer) return MetaServer::Config()->GetShopItem(id);
  auto sold = std::make_shared<protomodel::shop::Item>(*offer);
  sold->enabled = true;
  return sold;
}

}  // namespace

Task<> BuyShopItemController::BuyShopItem(ShopItem shopItem, Ref<ShopSlot> shopSlot, OnShowRewards onShowRewards) {
  const auto turn = _purchase.TryEnter();
  if (!turn) co_return;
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
  const auto check =
      co_await _currencyRefillService->CheckAndRefill(shopItem->priceCurrency, shopItem->priceAmount, true);
  if (!CanPay(check)) co_return;
  // A player who has just made up the price has confirmed the purchase with that.
  if (check == CurrencyCheckResult::Enough && !co_await Confirm(shopItem)) co_return;
  const auto present = FindSold(shopItem->id);
  if (present && *present != *shopItem) {                             // Nobody has agreed to that.
    co_await UIServiceCritical::Hide<ConfirmPurchaseUIWindow>(true);  // The answer closes it, and would close the next.
    co_return co_await OpenBuyConfirmationPopup(present, shopSlot, std::move(onShowRewards));
  }
  co_await BuyItem(shopItem, shopSlot, onShowRewards);
}

Task<> BuyShopItemController::WatchAdAndReceivePrize(ShopItem shopItem, Ref<ShopSlot> shopSlot,
                                                     OnShowRewards onShowRewards) {
  const auto ad = MetaServer::Config()->ads.Get(shopItem->adsPlacementId).Hold();
  if (!ad) co_return TellOfFailure(SomethingWentWrongSeverity::AdConfigNotExist);
  if (MetaServer::Profile()->GetTimeLeftMilli(shopItem->adsPlacementId) >= 1) co_return;
  if (!co_await AwaitAnswer([&] { return _adsManager->Show({ad->mediationAdsPlacement, ad->adsType}); },
                            SomethingWentWrongSeverity::FailedResultOfShowingAds))
    co_return;
  NotificationsTools::CreateNotificationsForType("AdsLootbox");
  co_await BuyItem(shopItem, shopSlot, onShowRewards);
}

}  // namespace game::shop
