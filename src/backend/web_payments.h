// Purchases that are paid on a web page, after which the goods come by mail.
#pragma once

#include "backend/answers.h"
#include "backend/outside_services.h"

namespace game {

// Makes the page, and answers with its link.
void AddWebPaymentAnswers(OutsideServices& services, const Config& config, Answers& answers);

// Gives what was paid for, as the store's own payment would, and sends the parcel that tells of it. Says whether the
// player could have it; otherwise nothing has changed.
bool DeliverWebPayment(const WebPayment& payment, const Config& config, const Answers& answers, Player& player);

}  // namespace game
