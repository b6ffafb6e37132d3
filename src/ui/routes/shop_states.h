// The states of the shop and its offers, as other screens know them.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "framework/state_machine/state_machine.h"
#include "telemetry/analytics/navigation_type.h"

namespace protomodel::shop {
struct Offer;
}

namespace game {

enum class ShopGroup : std::uint8_t {
  SpecialOffers,
  DailyOffers,
  LootBoxes,
  Bank,
  Subscription,
  Tokens,
  Coins,
  SkillPoints,
  Tickets,
  VipPasses,
  GrowthFund,
  Webshop,
};

struct ShopStatePayload {
  std::string source;
  ShopGroup group{};         // the first to be shown
  std::string sourceItemId;  // an item or offer to scroll to
  NavigationType navigation{};
};

// One of the player's offers, and how it is to be shown.
struct OfferWrappedData {
  std::shared_ptr<protomodel::shop::Offer> Model;
  std::string Placement;
  Type Source;                 // the window that it is opened from
  bool AwaitOfferHide = true;  // the state ends only when its view has gone
  bool UnloadModel = true;     // what the offer shows in the scene goes with its window
  std::function<void()> CallBeforeHideOfferView;
  std::optional<NavigationType> Navigation;

  std::string Id() const;
  bool IsTimerActive() const;
  bool IsInsideActiveCollection() const;  // the profile still holds the offer
  int GetPriority() const;
};

// To the offer's own window, or to the one in which the battle pass is bought.
InstructionPtr GoToOffer(const std::shared_ptr<Resolver>& resolver, OfferWrappedData offer);

class IShopState : public Implements<IStateController<ShopStatePayload>> {};
class IOffersState : public Implements<IStateController<OfferWrappedData>> {};
class IBuySubscriptionState : public Implements<IStateController<>> {};

}  // namespace game
