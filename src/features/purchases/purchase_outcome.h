#pragma once

#include "meta/server/operations/results.h"

namespace game::purchases {

// Tells the player of a payment that has failed, or that is still on its way. Other results need no words.
void TellOfPurchase(PurchaseResult result);

}  // namespace game::purchases
