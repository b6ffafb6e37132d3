/*
 * Raises a unit's mastery by one level and tells callers what that would cost. LevelUp checks the
 * level limits, the price, the points and then the coins, with a refill if need be, before Request
 * puts the change to the backend. The cost shown and the cost charged come from the same price
 * lookup, so the two agree as long as config and card stay the same.
 */
#include "features/mastery/mastery_level_upgrader.h"

#include <algorithm>
#include <limits>
#include <optional>

#include "features/mastery/mastery_popups.h"
#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "services/guidance/tutorial_controller.h"
#include "ui/popups/premise.h"
#include "ui/popups/something_went_wrong.h"
#include "ui/popups/waiting_screen.h"
#include "ui/routes/purchases.h"
#include "ui/windows/ui_service.h"

namespace game::mastery {
namespace {

using protomodel::common::CurrencyId;
using protomodel::mastery::MasteryPriceConfig;
using protomodel::rpc::LevelUpMasteryResponse;

const LoggerOf<MasteryLevelUpgrader> s_log;

int LevelsCount(const Config& config) {
  return static_cast<int>(std::ssize(config.masterySettings.OrEmpty().masteryConfigByMasteryLevel));
}

// At the highest level its own price stands in for that of the next.
std::optional<MasteryPriceConfig> PriceOfNextLevel(const Card& card) {
  const auto config = MetaServer::Config();
  const auto& cardConfig = config->cards.Get(card.id);
  if (!cardConfig) {
    s_log.Warning("[{0}] Failed to find config for card: '{1}'", "ValidateAndGetConfigs", card.id);
    return std::nullopt;
  }
  // With 5 configured levels the highest is 4: a card at 3 looks up 4, and one at 4 gets min(5,
  // 4), which is 4 again. Without levels the key is -1 and the lookup finds no price.
  const int next = std::min(card.masteryLevel + 1, LevelsCount(*config) - 1);
  const auto& level = config->masterySettings.OrEmpty().masteryConfigByMasteryLevel.Get(next);
  const auto& price = level.OrEmpty().masteryPriceByRarity.Get(static_cast<int>(cardConfig->rarity));
  if (price) return *price;
  s_log.Error("Mastery level {0} has no price for the rarity {1}", next, cardConfig->rarity);
  return std::nullopt;
}

bool HasPoints(const std::string& cardId, const MasteryPriceConfig& price) {
  return MetaServer::Profile()->inventory.OrEmpty().GetMasteryPoints(cardId) >= price.masteryPoints;
}

}  // namespace

bool MasteryLevelUpgrader::IsMaxLevelReached(const Card& card) {
  s_log.Trace("[{0}] check for card: '{1}'", "IsMaxLevelReached", card.id);
  // Levels count from 0, so with 5 of them a card at 4 is at the end. With none configured a card
  // at 0 is there too, and LevelUp refuses.
  return card.masteryLevel + 1 >= LevelsCount(*MetaServer::Config());
}

bool MasteryLevelUpgrader::IsUnitLevelLow(const Card& card, int& requiredLevel) {
  s_log.Trace("[{0}] check for card: '{1}'", "IsUnitLevelLow", card.id);
  requiredLevel = 0;
  if (IsMaxLevelReached(card)) {
    s_log.Trace("[{0}] card reached max mastery level: '{1}'", "IsUnitLevelLow", card.id);
    return false;
  }
  const auto config = MetaServer::Config();
  // The settings can be read directly here, since without them the level count is 0 and the check
  // above has returned. A level missing from the config asks for unit level 0.
  requiredLevel = config->masterySettings->masteryConfigByMasteryLevel.Get(card.masteryLevel + 1).OrEmpty().unitLevel;
  return card.level < requiredLevel;
}

MasteryUpgradeCostInfo MasteryLevelUpgrader::GetUpgradeCostInfo(const Card& card) {
  s_log.Trace("[{0}] check for card: '{1}'", "GetUpgradeCostInfo", card.id);
  const auto price = PriceOfNextLevel(card);
  if (!price) return {};
  // A price without points is paid in coins alone. One of 50 points and 1000 coins gives a cost of
  // 50 with 1000 beside it, and the last flag then speaks of the points; LevelUp sees to the
  // coins.
  if (price->masteryPoints < 1)
    return {false, price->coins, 0, MetaServer::Profile()->IsEnoughCurrency(CurrencyId::Coins, price->coins)};
  return {true, price->masteryPoints, price->coins, HasPoints(card.id, *price)};
}

Task<bool> MasteryLevelUpgrader::LevelUp(Card card, GoToMasteryEventModel model, CancellationToken token) {
  int requiredLevel = 0;
  if (IsMaxLevelReached(card) || IsUnitLevelLow(card, requiredLevel)) co_return false;
  const auto price = PriceOfNextLevel(card);
  if (!price) co_return false;
  if (!HasPoints(card.id, *price)) {
    // The popup comes first because it leads to where points can be won. The plain message is for
    // when there is no event, and is held back after cancellation.
    if (!co_await TryShowMasteryEventFoundPopup(std::move(model)) && !token.IsCancelled())
      TellOfFailure(SomethingWentWrongSeverity::NotEnoughMastery);
    co_return false;
  }
  // A price of 3,000,000,000 is cut to 2,147,483,647 here; a bare cast would turn it into a
  // negative number.
  const int coins = static_cast<int>(std::min<std::int64_t>(price->coins, std::numeric_limits<int>::max()));
  const Premise isNextLevel(  // Another device may raise it meanwhile, and the one after that costs more.
      [id = std::string(card.id), level = card.masteryLevel] {
        return MetaServer::Profile()->inventory.OrEmpty().cards.Get(id).OrEmpty().masteryLevel == level;
      },
      token);
  const auto check = co_await _refill->CheckAndRefill(CurrencyId::Coins, coins, true, isNextLevel.UntilOver());
  if (!CanPay(check) || !isNextLevel.Holds()) co_return false;
  co_return co_await Request(card.id, token);
}

Task<bool> MasteryLevelUpgrader::Request(std::string cardId, CancellationToken token) {
  s_log.Information("[{0}] start level up for card: '{1}'", "TryLevelUp", cardId);
  const auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
  // The last point at which cancelling stops the upgrade. Once the request is sent its outcome is
  // handled to the end, for the backend may have raised the level already.
  if (token.IsCancelled()) {
    s_log.Information("[{0}] Level up cancelled: '{1}'", "LevelUpAsync", cardId);
    co_return false;
  }
  const auto result = co_await MetaServer::LevelUpMastery(cardId, 1);
  if (result != LevelUpMasteryResponse::Result::Success) {
    TellOfFailure(result.verdict);
    co_return false;
  }
  UIService::RaiseNew<MasteryLevelChangedEvent>([&](auto& event) { event.UnitId = cardId; });
  TutorialController::Complete(simulation::TutorialId::MasteryUpgrade);
  co_return true;
}

}  // namespace game::mastery
