/*
 * Registers the services, events and view components of purchases, and starts them.
 * RegisterPurchases has to come first, since StartPurchases resolves the manager and the purchase
 * controller from the container.
 */
#include "features/purchases/purchases.h"

#include "features/purchases/currency_refill_service.h"
#include "features/purchases/goods_view.h"
#include "features/purchases/iap_manager.h"
#include "features/purchases/iap_purchaser.h"
#include "features/purchases/mail.h"
#include "features/purchases/other_stores.h"
#include "features/purchases/pending_purchases.h"
#include "features/purchases/plates.h"
#include "features/purchases/shop_slot_price.h"
#include "features/purchases/subscription_observer.h"
#include "features/purchases/subscription_views.h"
#include "framework/utils/register_each.h"
#include "platform/core/container.h"
#include "platform/scene/component_classes.h"

namespace game::purchases {

void RegisterPurchases(ContainerBuilder& builder) {
  ComponentClasses::Register<DiscountPlate, TimerPlate, OfferTimerPlate, QuantityPlate, ShopSlotPrice, GoodsView>();
  ComponentClasses::Register<SubscriptionDependantObjectActivator, SubscriptionRewardTextColor,
                             SubscriptionSlotColorText, SubscriptionTimePlate, SubscriptionVisibilitySettingsSwitch>();
  RegisterMail(builder);
  RegisterCurrencyRefill(builder);

  RegisterEach<IIapEvent, IAPUpdatedEvent, PurchaseSuccessEvent, AlternativeShopPurchaseSuccessEvent>(builder);
  builder.Register<IapEventBus>(Lifetime::Singleton);
  builder.Register<EmptyPurchaseController>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<YooMoneyPaymentsFacade>(Lifetime::Singleton).AsImplementedInterfaces();
  // AsSelf is needed because StartPurchases resolves the manager by its class.
  builder.Register<IAPManager>(Lifetime::Singleton).AsSelf().AsImplementedInterfaces();
  builder.Register<IAPPurchaser>(Lifetime::Transient).AsImplementedInterfaces();

  builder.Register<SubscriptionStatusChanged>(Lifetime::Singleton).As<IUIControllerEvent>();
  builder.Register<SubscriptionObserver>(Lifetime::Singleton);
}

Task<> StartPurchases(Resolver& services) {
  // The old notes are moved and counted down before the manager starts. This needs the player's
  // profile, and a second call in the same start would shorten their lifetimes once more.
  ProductCacheHelper::InvalidateCachedPurchases();
  services.Resolve<IAPManager>()->Initialize();
  // Not a coroutine: the steps above run at the call, and the returned task covers the
  // controller's start alone.
  return services.Resolve<IPurchaseController>()->Initialize();
}

}  // namespace game::purchases
