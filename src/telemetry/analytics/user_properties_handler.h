// Properties of the player, the account and the device in every product event, and the names of kinds of items.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "protomodel/social/social.proto.h"
#include "telemetry/analytics/analytics_properties.h"

namespace game {

class Item;

class UserPropertiesHandler {
 public:
  enum class ItemType : std::uint8_t {
    undefined,
    unitCard,
    generalCard,
    unitSkin,
    lootbox,
    currency,
    subscription,
    map,
    masteryPoints,
    joker,
    masteryJoker,
  };

  static constexpr auto TrialSubscriptionName = "Trial";
  static constexpr auto RewardSubscriptionName = "Reward";

  static AnalyticsProperties GetUserProperties();

  // The sign-in reports which network the account is bound to; without one the player is a guest.
  static void SetLinkedAccount(std::optional<protomodel::social::SocialNetworkType> network);
  static const std::string& GetDevice();
  static int GetCompletedBattlesCount();

  static ItemType GetItemType(const Item* item);
  static std::optional<std::string> GetProductType(const Item* item);
  static std::optional<std::string> FillCardType(const Item* item);
  static std::string SubscriptionDaysToName(std::int64_t days);
};

// The device's advertising id. No platform of this build has one, so it stays empty until a service delivers it.
class AdvertisingIdHolder {
 public:
  static AdvertisingIdHolder& Instance();

  const std::string& Id() const { return _id; }
  void OnAdvertisingIdentifierReceived(std::string advertisingId, bool trackingEnabled, const std::string& errorMsg);

 private:
  std::string _id;
};

}  // namespace game
