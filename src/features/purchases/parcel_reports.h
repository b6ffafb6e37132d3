// Reads the records that the parcels of purchases carry in their messages. Both functions raise an error for a message
// that can't be read.
#pragma once

#include <string>

#include "meta/items/item.h"

namespace protomodel::player::mail {
struct Parcel;
}

namespace game::purchases {

// Tells analytics of a purchase that was made outside the client, and of the items that it has granted.
void ReportPurchase(const protomodel::player::mail::Parcel& parcel, Items items);

std::string BoughtOfferId(const protomodel::player::mail::Parcel& parcel);  // empty when the parcel names nothing

}  // namespace game::purchases
