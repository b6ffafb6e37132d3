#include "telemetry/analytics/product_prices.h"

#include "framework/locators/global_services.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/config/config.h"
#include "protomodel/shop/shop.proto.h"

namespace game {

ProductPrice ConfiguredProductPrices::GetConfigProductPrice(const std::string& productId) {
  const auto config = MetaServer::ConfigThatAvailableAfterInitialize();
  const double price = config ? config->products.Get(productId).OrEmpty().price : 0;
  return {price, "", Format("${0}", price)};
}

void ProductPriceParameterProvider::Register() {
  _parameters = Localisation::AddParameters([](std::string_view name) -> std::optional<std::string> {
    constexpr std::string_view kPrefix = "product_id:";
    if (name.find(kPrefix) == std::string_view::npos) return std::nullopt;
    return GlobalServices::Get<IProductPrices>()->GetConfigProductPrice(std::string(name.substr(kPrefix.size()))).text;
  });
}

}  // namespace game
