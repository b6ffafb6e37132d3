#pragma once

#include <memory>
#include <string>

#include "ui/routes/purchases.h"

namespace protomodel::shop {
struct Offer;
}

namespace game::shop {

// Buys an offer in the store, or else with what its configuration asks for. The player hears of a failure here.
Task<IIAPPurchaser::PurchaseResponse> PurchaseOffer(std::shared_ptr<const protomodel::shop::Offer> offer,
                                                    Type sourceWindow);

}  // namespace game::shop
