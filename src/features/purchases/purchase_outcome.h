#pragma once

#include <string>

#include "meta/server/operations/results.h"
#include "ui/popups/something_went_wrong.h"

namespace game::purchases {

using Severity = SomethingWentWrongSeverity;

// Tells the player of a payment that has failed, or that is still on its way. Other results need no words: the goods of
// a purchase that turns out to be paid already have come.
void TellOfPurchase(PurchaseResult result, Severity severity = Severity::ProcessPurchaseResultFailed);
// The same of a purchase with the game's own currency, which may have had no answer.
void TellOfPurchase(const Purchased& purchased);
// The player has paid, and the backend doesn't give the goods any more. Whether the store charges him isn't known here.
// The goods' name tells which, because he may be paying for others by then.
void TellOfRefusedGoods(const std::string& goods);

}  // namespace game::purchases
