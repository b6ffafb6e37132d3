/*
 * Shows a product's price once it comes from the store; until then a loading sign takes its place
 * and the button can't be pressed. Show, enabling and each price update all lead to Refresh, which
 * rebuilds the whole view from the stored product and discount.
 */
#include "ui/items/product_price_view.h"

#include "framework/locators/find_service.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "telemetry/analytics/product_prices.h"
#include "ui/routes/purchases.h"

namespace game {

void ProductPriceView::Visit(Fields& fields) {
  fields("_priceText", _priceText);
  fields("_priceBeforeDiscount", _priceBeforeDiscount, "");
  fields("_priceLoading", _priceLoading);
  fields("_button", _button, ".");
}

void ProductPriceView::OnEnable() {
  if (const auto events = FindService<IapEventBus>())
    _onPrices = events->Listen<IAPUpdatedEvent>(this, [this](const auto&) { Refresh(); });
  // Prices may have arrived before the view began to listen.
  Refresh();
}

void ProductPriceView::Show(std::string productId, int discount) {
  _productId = std::move(productId);
  _discount = discount;
  Refresh();
}

void ProductPriceView::Refresh() {
  // Enabling can come before Show, when there is no product yet.
  if (_productId.empty()) return;
  const auto prices = FindService<IProductPrices>();
  const auto price = prices ? prices->GetConfigProductPrice(_productId) : ProductPrice();
  _priceText->SetText(price.text);
  SetVisible(_priceText, price.isFromStore);
  SetVisible(_priceLoading, !price.isFromStore);
  _button->SetInteractable(price.isFromStore);
  // An empty result means there is no earlier price to display, so its text is hidden.
  const auto before = PriceBefore(price, _discount);
  SetVisible(_priceBeforeDiscount, !before.empty());
  if (_priceBeforeDiscount) _priceBeforeDiscount->SetText(before);
}

}  // namespace game
