// The purchase of an item of the shop: at once, for an ad, after a question, or from the popup that shows a lootbox.
#pragma once

#include <chrono>
#include <functional>
#include <memory>

#include "features/shop/shop_slots.h"
#include "meta/items/item.h"
#include "platform/tasks/one_at_a_time.h"

namespace game {
class IAdsManager;
class ICurrencyRefillService;
class IIAPPurchaser;
class ILegacyStateSwitcher;
}  // namespace game

namespace game::shop {

// A button that buys without a question hears nothing for so long afterwards: the second half of a double click would
// buy again.
constexpr std::chrono::milliseconds kDoubleClick{500};

// Reveals what was gained.
using OnShowRewards = std::function<void(const ShopItem& shopItem, const Items& addedItems)>;

class BuyShopItemController final : public Object {
 public:
  BuyShopItemController(std::shared_ptr<IAdsManager> adsManager, std::shared_ptr<ICurrencyRefillService> refill,
                        std::shared_ptr<IIAPPurchaser> purchaser, std::shared_ptr<ILegacyStateSwitcher> screens)
      : _adsManager(std::move(adsManager)),
        _currencyRefillService(std::move(refill)),
        _purchaser(std::move(purchaser)),
        _screens(std::move(screens)) {}

  Task<> BuyShopItem(ShopItem shopItem, Ref<ShopSlot> shopSlot, OnShowRewards onShowRewards);

 private:
  Task<> BuyItem(ShopItem shopItem, Ref<ShopSlot> shopSlot, OnShowRewards onShowRewards);
  Task<> BuyInStore(ShopItem shopItem);
  Task<> OpenBuyConfirmationPopup(ShopItem shopItem, Ref<ShopSlot> shopSlot, OnShowRewards onShowRewards);
  Task<> WatchAdAndReceivePrize(ShopItem shopItem, Ref<ShopSlot> shopSlot, OnShowRewards onShowRewards);

  const std::shared_ptr<IAdsManager> _adsManager;
  const std::shared_ptr<ICurrencyRefillService> _currencyRefillService;
  const std::shared_ptr<IIAPPurchaser> _purchaser;
  const std::shared_ptr<ILegacyStateSwitcher> _screens;
  OneAtATime _purchase;
};

}  // namespace game::shop
