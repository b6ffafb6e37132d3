#pragma once

#include <memory>
#include <vector>

#include "meta/items/item.h"
#include "protomodel/common/common.proto.h"

namespace protomodel::shop {
struct Item;
}

namespace game::purchases {

// An item of the bank that sells one currency and nothing else.
struct BankPack {
  std::shared_ptr<const protomodel::shop::Item> item;
  std::shared_ptr<const Item> reward;
};

// The packs that this player is offered, in the order of the configuration.
std::vector<BankPack> PacksOf(protomodel::common::CurrencyId currency);

}  // namespace game::purchases
