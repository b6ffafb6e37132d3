/*
 * Shows an item's price in one of three ways: free, an amount of a game currency, or the store's
 * own text. Init picks the way and remembers the item. A store price may still be loading, so
 * UpdateStorePrice runs again at each IAPUpdatedEvent and swaps the loading sign for the price
 * once the store has named it.
 */
#include "features/purchases/shop_slot_price.h"

#include "framework/locators/global_services.h"
#include "framework/utils/display_text.h"
#include "protomodel/shop/shop.proto.h"
#include "telemetry/analytics/product_prices.h"
#include "ui/routes/purchases.h"
#include "ui/visual/item_looks.h"
#include "ui/visual/visual_config.h"

namespace game::purchases {

void ShopSlotPrice::OnWake() {
  GlobalServices::Get<IapEventBus>()->Subscribe<IAPUpdatedEvent>(this, [this](const auto&) { UpdateStorePrice(); });
}

void ShopSlotPrice::Init(std::shared_ptr<const protomodel::shop::Item> item, std::function<void(bool)> onWait) {
  _shopItem = std::move(item);
  _onWait = std::move(onWait);
  const bool isStoreItem = !_shopItem->productId.empty();
  // An item with a product isn't free even if its priceAmount is 0.
  const bool isFree = _shopItem->priceAmount == 0 && !isStoreItem;
  _hasPrice->SetActive(!isFree);
  _free->SetActive(isFree);
  _slotCurrencyImage->GetGameObject()->SetActive(!isStoreItem);
  if (isStoreItem) return UpdateStorePrice();
  // A slot that is filled anew may still be marked as waiting for its last item.
  if (_onWait) _onWait(false);
  _priceLoading->SetActive(false);
  _slotPrice->GetGameObject()->SetActive(true);
  _slotPrice->SetText(ToShortString(_shopItem->priceAmount));
  const auto* const look =
      VisualConfigProvider::CommonVisualConfig().TryGetShopCurrencyAppearance(_shopItem->priceCurrency);
  // The amount is already written; a currency without a look leaves the colour and icon as they
  // were.
  if (!look) return;
  _slotPrice->SetColor(look->textColor);
  VisualConfigUtils::ApplyAmountIcon(VisualConfigUtils::CurrencyIdToAmountIcon(_shopItem->priceCurrency),
                                     _slotCurrencyImage);
}

void ShopSlotPrice::UpdateStorePrice() {
  // The event can come before Init, or to a slot whose price isn't the store's.
  if (!_shopItem || _shopItem->productId.empty()) return;
  const auto price = GlobalServices::Get<IProductPrices>()->GetConfigProductPrice(_shopItem->productId);
  _priceLoading->SetActive(!price.isFromStore);
  _slotPrice->GetGameObject()->SetActive(price.isFromStore);
  _slotPrice->SetText(price.text);
  if (_onWait) _onWait(!price.isFromStore);
}

void ShopSlotPrice::Visit(Fields& fields) {
  fields("_hasPrice", _hasPrice);
  fields("_slotPrice", _slotPrice);
  fields("_priceLoading", _priceLoading);
  fields("_slotCurrencyImage", _slotCurrencyImage);
  fields("_free", _free);
}

}  // namespace game::purchases
