// What is sold, and may end, be taken back or come from another device while the player pays for it.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "platform/tasks/task.h"
#include "ui/routes/purchases.h"

namespace protomodel::shop {
struct Item;
struct Offer;
}  // namespace protomodel::shop

namespace game::purchases {

bool IsStillOffered(const std::string& offerId);
bool IsStillOffered(const protomodel::shop::Offer& shown);  // and not another one of the same id
// The same of everything that costs money.
bool IsStillSold(const ItemData& item, const std::string& productId);
// The same of an item of the shop as it is shown now, for a Premise. A day's offers and crates end with it, even if
// nobody has told the client yet.
std::function<bool()> StaysOnSale(std::shared_ptr<const protomodel::shop::Item> shown);
// Asks for today's offers and crates if only yesterday's are known. After a failure, of which the player hears, it's
// no.
Task<bool> KnowToday();
// Whether the player has a thing that can be had only once: a pass, a fund or the last piece of an offer.
bool IsOwned(const ItemData& item, const std::string& productId);

}  // namespace game::purchases
