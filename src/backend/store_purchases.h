// Payments: the store's receipt is checked, each one is taken once, and mail tells of the goods.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "backend/rewards.h"
#include "protomodel/shop/offer.h"

namespace game {

struct StorePayment {
  std::string orderId;
  std::string productId;  // of the configuration

  static std::optional<StorePayment> Read(std::string_view receipt);  // nullopt for a text that no store has written
};

// The result of a call whose goods cost this product. Success when they can be granted; then they are booked at the
// end. Only a payment that is booked has been applied: the client confirms it to the store, which then keeps the money.
// Ask this first, because the goods of a booked one may be gone or sold out by now.
template <class Result>
Result CheckPayment(std::string_view receipt, std::string_view productId, const Profile& profile);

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

template <class Result>
Result CheckPayment(std::string_view receipt, std::string_view productId, const Profile& profile) {
  const auto payment = StorePayment::Read(receipt);
  if (!payment || payment->productId != productId) return Result::FailedToValidate;
  return IsBooked(*payment, profile) ? Result::AlreadyApplied : Result::Success;
}

}  // namespace game
