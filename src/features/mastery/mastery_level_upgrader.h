// Raises the mastery of units, a level at a time, for the unit's own mastery points and coins.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "meta/rules/messages.h"
#include "platform/core/cancellation.h"
#include "platform/tasks/task.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/mastery/mastery.proto.h"
#include "ui/windows/ui_events.h"

namespace game {
class ICurrencyRefillService;
}  // namespace game

namespace game::mastery {

using protomodel::cards::Card;

struct MasteryUpgradeCostInfo {
  bool IsMasteryPointsCost = false;  // otherwise the price is in coins
  std::int64_t Cost = 0;
  std::int64_t CoinsBeside = 0;  // that are paid on top of the points
  bool IsEnoughToUpgrade = false;
};

// The way to an event in which mastery points can be won.
struct GoToMasteryEventModel {
  std::string ActiveEventId;  // empty while there is none
  std::function<void(const std::string& eventId)> OnGoToEventsWindow;
};

struct MasteryLevelChangedEvent final : IUIControllerEvent {
  std::string UnitId;
  void Reset() override { UnitId.clear(); }
};

class MasteryLevelUpgrader final : public Object {
 public:
  explicit MasteryLevelUpgrader(std::shared_ptr<ICurrencyRefillService> refill) : _refill(std::move(refill)) {}

  // Whether the backend has raised the level. A player who lacks the points is shown where to get them.
  Task<bool> LevelUp(Card card, GoToMasteryEventModel model, CancellationToken token);

  static bool IsMaxLevelReached(const Card& card);
  // The required level is 0 at the highest mastery, which asks for none.
  static bool IsUnitLevelLow(const Card& card, int& requiredLevel);
  static MasteryUpgradeCostInfo GetUpgradeCostInfo(const Card& card);

 private:
  using Price = protomodel::mastery::MasteryPriceConfig;

  Task<bool> Request(std::string cardId, CancellationToken token);

  const std::shared_ptr<ICurrencyRefillService> _refill;
};

}  // namespace game::mastery
