#include "telemetry/analytics/product_prices.h"

#include <algorithm>
#include <string_view>

#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/config/config.h"
#include "protomodel/shop/shop.proto.h"

namespace game {

std::string PriceBefore(const ProductPrice& price, int discountPercent) {
  if (!price.isFromStore || discountPercent < 1 || discountPercent > 99) return "";
  constexpr std::string_view kDigits = "0123456789";
  const double before = price.price * 100 / (100 - discountPercent);
  const auto first = price.text.find_first_of(kDigits);
  if (first == std::string::npos) return Format("{0} {1:F2}", price.currencyCode, before);
  const auto end = price.text.find_last_of(kDigits) + 1;
  const auto point = end - std::min<std::size_t>(end - first, 3);  // where it would stand before two decimals
  const bool hasDecimals = kDigits.find(price.text[point]) == std::string_view::npos;
  auto number = Format(hasDecimals ? "{0:F2}" : "{0:F0}", before);
  if (hasDecimals) number[number.size() - 3] = price.text[point];
  return price.text.substr(0, first) + number + price.text.substr(end);
}

ProductPrice ConfiguredProductPrices::GetConfigProductPrice(const std::string& productId) {
  const auto config = MetaServer::ConfigThatAvailableAfterInitialize();
  const double price = config ? config->products.Get(productId).OrEmpty().price : 0;
  return {price, "", Format("${0}", price)};
}

void ProductPriceParameterProvider::Register() {
  _parameters = Localisation::AddParameters([this](std::string_view name) -> std::optional<std::string> {
    constexpr std::string_view kPrefix = "product_id:";
    if (name.find(kPrefix) == std::string_view::npos) return std::nullopt;
    return _prices->GetConfigProductPrice(std::string(name.substr(kPrefix.size()))).text;
  });
}

}  // namespace game
