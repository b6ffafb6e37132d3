/*
 * Makes the shop known to the rest of the game. RegisterShop first hands the component classes of
 * slots, groups, offers and windows to ComponentClasses, then passes one builder on to the shop
 * state, the lootbox windows, the offers and the subscription. It keeps no state of its own.
 */
#include "features/shop/shop.h"

#include "features/shop/confirm_purchase.h"
#include "features/shop/lootbox_windows.h"
#include "features/shop/offer_watch_ads_button.h"
#include "features/shop/offer_windows.h"
#include "features/shop/shop_groups.h"
#include "features/shop/shop_menu_badge.h"
#include "features/shop/shop_states.h"
#include "features/shop/shop_window.h"
#include "features/shop/special_offers.h"
#include "platform/core/container.h"
#include "platform/scene/component_classes.h"

namespace game::shop {

void RegisterShop(ContainerBuilder& builder) {
  ComponentClasses::Register<ShopSlot, ShopSlotUIObjectIdUpdater, ShopSlotPool, ShopSlotSingleItem, ShopSlotLootbox,
                             ShopSlotDropPreview, ShopGroupView, DailyOffersShopGroupView, LootboxShopGroupView,
                             CurrenciesGroupView, TokensGroupView, WebshopGroupView, AghanimShopSlot, ShopGroupButton,
                             ShopGroupsScroll, ShopBalance, ShopUIWindow, UIConfirmShopItemPurchase>();
  ComponentClasses::Register<OfferSlotBase, OfferSlotPool, ShopBigStandardOfferSlot, ShopBattlePassOfferSlot,
                             SmallLobbyOfferSlot, SpecialOffersShopGroupView, SpecialOfferBanner, OfferUIWindow,
                             OfferWatchAdsButton, SceneStandardOfferSlot, OfferSceneUIWindow,
                             SceneOfferWithPauseUIWidget, ShopMainScreenButtonNotificator>();
  // These four calls work on the caller's builder and return nothing that is used here, so another
  // part of the shop with its own registration has to be called from this place too.
  RegisterShopState(builder);
  RegisterLootboxWindows(builder);
  RegisterOffers(builder);
  RegisterSubscription(builder);
}

}  // namespace game::shop
