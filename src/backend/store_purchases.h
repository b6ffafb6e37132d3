// Payments: the store's receipt is read, each one is taken once, and mail tells of the goods.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "backend/answers.h"
#include "backend/rewards.h"
#include "protomodel/shop/offer.h"

namespace game {

struct StorePayment {
  std::string orderId;
  std::string productId;  // of the configuration

  static std::optional<StorePayment> Read(std::string_view receipt);  // nullopt for a text that no store has written
};

// Answers a call that may bring the store's receipt with a function of the player's profile, the request, its payment
// and the response. Only a payment that is booked has been applied: the client confirms it to the store, which then
// keeps the money. The function doesn't see those, because their goods may be gone or sold out by now.
template <class Call, class Function>
void OnPurchase(Answers& answers, const Call& call, Function purchase);

// A release may have given the goods another product since the player paid. That is refused for good, so that he hears
// of it: what can't be validated yet is asked for again and again.
bool IsFor(std::string_view productId, const std::optional<StorePayment>& payment);

// `boughtId` is an item, or "offer|part". The parcel that tells of the goods also keeps the receipt from being used
// again.
void BookPayment(const StorePayment& payment, std::string_view boughtId, const ItemTokens& goods, const Config& config,
                 Profile& profile);

// What follows the payment of an offer, whatever it was paid with. The shop loses the offer with its last piece.
ItemTokens GiveOffer(const protomodel::shop::Offer& offer, std::string_view partId, const StorePayment& payment,
                     const Config& config, Profile& profile);

// One more ad watched for an offer. The last one pays for it.
void CreditOfferAd(std::string_view offerId, std::string_view partId, const Config& config, Profile& profile);

bool IsBooked(const StorePayment& payment, const Profile& profile);

template <class Call, class Function>
void OnPurchase(Answers& answers, const Call& call, Function purchase) {
  answers.On(call, [purchase](Player& player, const auto& request, auto& response) {
    using Result = decltype(response.result);
    const auto payment = StorePayment::Read(request.receipt);
    response.test = payment.has_value();
    return payment && IsBooked(*payment, player.profile) ? Result::AlreadyApplied
                                                         : purchase(player.profile, request, payment, response);
  });
}

}  // namespace game
