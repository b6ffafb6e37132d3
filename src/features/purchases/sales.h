// What is sold, and may end, be taken back or come from another device while the player pays for it.
#pragma once

#include <string>

#include "ui/routes/purchases.h"

namespace protomodel::shop {
struct Offer;
}

namespace game::purchases {

bool IsStillOffered(const std::string& offerId);
bool IsStillOffered(const protomodel::shop::Offer& shown);  // and not another one of the same id
// The same of everything that costs money.
bool IsStillSold(const ItemData& item, const std::string& productId);
// Whether the player has a thing that can be had only once: a pass, a fund or the last piece of an offer.
bool IsOwned(const ItemData& item, const std::string& productId);

}  // namespace game::purchases
