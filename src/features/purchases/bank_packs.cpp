/*
 * Picks, from the bank items for the present profile, those that give the wanted currency alone.
 */
#include "features/purchases/bank_packs.h"

#include "meta/items/item_parser.h"
#include "meta/server/meta_server.h"
#include "protomodel/config/config.h"
#include "protomodel/shop/shop.proto.h"

namespace game::purchases {

std::vector<BankPack> PacksOf(protomodel::common::CurrencyId currency) {
  std::vector<BankPack> packs;
  const auto config = MetaServer::Config();
  for (const auto& item : config->RetrieveBankItems(*MetaServer::Profile())) {
    const auto rewards = ItemParser::Parse(item->reward, *config);
    // A bundle is skipped even if it contains the currency. The size is tested first, so front()
    // is not reached on an empty list.
    const auto* const sold = rewards.size() == 1 ? rewards.front()->As<CurrencyItem>() : nullptr;
    if (sold && sold->currencyId == currency) packs.push_back({item, rewards.front()});
  }
  return packs;
}

}  // namespace game::purchases
