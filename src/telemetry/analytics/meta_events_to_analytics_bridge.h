#pragma once

#include <string>

#include "platform/core/object.h"

namespace game {

class ItemGainedEvent;
class ItemPurchaseEvent;
class RatingReceivedEvent;

// Turns what happens in the meta-game into product and engagement events.
class MetaEventsToAnalyticsBridge final : public Object {
 public:
  void Subscribe();

  // The purchase manager calls this after every purchase with money, in any shop. The item id may be empty.
  static void ProcessSuccessPurchase(const std::string& itemId, const std::string& productId);

 private:
  void OnItemGained(const ItemGainedEvent& event);
  void OnPurchased(const ItemPurchaseEvent& event);
  void OnRatingReceived(const RatingReceivedEvent& event);
};

}  // namespace game
