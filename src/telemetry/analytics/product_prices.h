#pragma once

#include <memory>
#include <string>
#include <utility>

#include "platform/core/object.h"
#include "platform/core/subscription.h"

namespace game {

struct ProductPrice {
  double price = 0;
  std::string currencyCode;  // empty until a store has named it
  std::string text;
  bool isFromStore = false;  // otherwise it is the configured one, for which nothing can be bought yet
};

// The price before a discount, written as the store writes it. Empty while there is no such price to show.
std::string PriceBefore(const ProductPrice& price, int discountPercent);

// The purchase manager registers itself as this; until then the configuration's prices count.
class IProductPrices : public virtual Object {
 public:
  virtual ProductPrice GetConfigProductPrice(const std::string& productId) = 0;
};

class ConfiguredProductPrices final : public Implements<IProductPrices> {
 public:
  ProductPrice GetConfigProductPrice(const std::string& productId) override;
};

// Lets a translation show a product's price as "{product_id:ID}".
class ProductPriceParameterProvider final : public Object {
 public:
  explicit ProductPriceParameterProvider(std::shared_ptr<IProductPrices> prices) : _prices(std::move(prices)) {}

  void Register();

 private:
  const std::shared_ptr<IProductPrices> _prices;
  Subscription _parameters;
};

}  // namespace game
