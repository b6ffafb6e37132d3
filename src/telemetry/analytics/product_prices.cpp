/*
 * Rebuilds a product's price before a discount in the look of the store's own text, and supplies
 * configured prices to analytics and translations. PriceBefore finds the number within the text,
 * lets DecimalsOf tell how many of its digits are decimals, and puts the new number in its place.
 * Where the text can't be followed, it falls back to the currency code and two decimals.
 */
#include "telemetry/analytics/product_prices.h"

#include <algorithm>
#include <string_view>

#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/config/config.h"
#include "protomodel/shop/shop.proto.h"

namespace game {
namespace {

// The separators alone don't tell: "1.500" is one and a half dinars, or 1500 rupiahs.
std::size_t DecimalsOf(const ProductPrice& price, std::string_view number) {
  double digits = 0;
  for (const char c : number)
    if (c >= '0' && c <= '9') digits = digits * 10 + (c - '0');
  std::size_t decimals = 0;
  const auto most = std::min<std::size_t>(number.size() - 1, 3);  // also where the store's text and number don't agree
  // Without separators the digits are the price times a power of ten, and the factor 2 leaves room
  // for rounding. For "2.99", 299 exceeds 5.98 and 59.8 but not 598, which gives 2.
  for (double unit = 1; decimals < most && digits > price.price * unit * 2; unit *= 10) ++decimals;
  return decimals;
}

}  // namespace

std::string PriceBefore(const ProductPrice& price, int discountPercent) {
  if (!price.isFromStore || discountPercent < 1 || discountPercent > 99) return "";
  constexpr std::string_view kDigits = "0123456789";
  const double before = price.price * 100 / (100 - discountPercent);
  const auto first = price.text.find_first_of(kDigits);
  const auto withCode = Format("{0} {1:F2}", price.currencyCode, before);
  if (first == std::string::npos) return withCode;
  const auto end = price.text.find_last_of(kDigits) + 1;
  const auto decimals = DecimalsOf(price, std::string_view(price.text).substr(first, end - first));
  // The place of the separator must not hold a digit. Here two digits allow one decimal at most,
  // and a 9 stands in that place.
  if (decimals > 0 && kDigits.find(price.text[end - decimals - 1]) != kDigits.npos) return withCode;  // "99¢"
  auto number = Format("{0:F" + std::to_string(decimals) + "}", before);
  // The separator is the store's, but thousands aren't grouped again.
  if (decimals > 0) number[number.size() - decimals - 1] = price.text[end - decimals - 1];
  return price.text.substr(0, first) + number + price.text.substr(end);
}

ProductPrice ConfiguredProductPrices::GetConfigProductPrice(const std::string& productId) {
  const auto config = MetaServer::ConfigThatAvailableAfterInitialize();
  // Before the configuration is there the price is 0 and the text "$0".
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
