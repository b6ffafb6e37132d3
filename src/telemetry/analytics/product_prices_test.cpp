/*
 * Runs PriceBefore over a table of store texts, discounts and expected results, including the
 * inputs for which it gives an empty text or falls back to the currency code.
 */
#include "telemetry/analytics/product_prices.h"

#include <gtest/gtest.h>

namespace game {
namespace {

TEST(ProductPricesTest, AnEarlierPriceIsWrittenAsTheStoreWritesThePresentOne) {
  struct Case {
    ProductPrice price;
    int discount;
    std::string before;
  };
  // 2.99 at 60 percent off was 2.99 * 100 / 40 = 7.475, shown as 7.48. The Arabic digits aren't
  // among the ASCII ones searched for, so that case takes the fallback.
  const Case cases[] = {
      {{2.99, "USD", "$2.99", true}, 60, "$7.48"},
      {{2.99, "EUR", "2,99 €", true}, 60, "7,48 €"},
      {{450, "JPY", "¥450", true}, 10, "¥500"},
      {{9, "USD", "$9", true}, 10, "$10"},
      {{2.99, "SAR", "٢٫٩٩", true}, 60, "SAR 7.48"},
      {{2.99, "USD", "$2.99", true}, 0, ""},
      {{0, "USD", "$9", true}, 60, "$0"},
      {{0.92, "KWD", "KWD 0.920", true}, 60, "KWD 2.300"},
      {{15000, "IDR", "Rp 15.000", true}, 50, "Rp 30000"},
      {{0.99, "USD", "99¢", true}, 50, "USD 1.98"},
      {{2.99, "USD", "$2.99", true}, 100, ""},
      {{2.99, "USD", "$2.99", false}, 60, ""},
  };
  for (const auto& [price, discount, before] : cases) EXPECT_EQ(PriceBefore(price, discount), before);
}

}  // namespace
}  // namespace game
