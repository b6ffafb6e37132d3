#pragma once

#include "meta/server/operations/results.h"
#include "ui/popups/something_went_wrong.h"

namespace game::purchases {

using Severity = SomethingWentWrongSeverity;

// Tells the player of a payment that has failed, or that is still on its way. Other results need no words.
void TellOfPurchase(PurchaseResult result, Severity severity = Severity::ProcessPurchaseResultFailed);
// The same of an offer, whose goods have come when it turns out to be paid already.
void TellOfOffer(PurchaseResult result);
// The store has refused the player's money.
void TellOfDeclinedPayment();

}  // namespace game::purchases
