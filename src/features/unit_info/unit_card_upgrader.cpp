/*
 * Plays unanswered taps on a copy of the player's card, so that the client can show their outcome
 * before the backend answers. A new tap is tried on top of that outcome and queued only if it
 * would work there. ForceCardsUpgrade sends the queue, batch by batch. The profile itself is never
 * changed here.
 */
#include "features/unit_info/unit_card_upgrader.h"

#include "features/collection/cards/upgrade_status.h"
#include "framework/logging/log_manager.h"
#include "meta/rules/card_collection.h"
#include "meta/server/meta_server.h"
#include "protomodel/common/common.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/progress/progress.proto.h"
#include "ui/popups/something_went_wrong.h"

namespace game::unit_info {
namespace {

using protomodel::common::CurrencyId;

const LoggerOf<UnitCardUpgrader> s_log;

// The steps that the player could pay and the card was ready for.
class Simulation {
 public:
  Simulation(const Card& card, std::int64_t coins, const Config& config)
      : _config(config), _result{.card = card, .coins = coins} {}

  bool TryApply(UpgradeAction action) {
    auto& card = _result.card;
    const auto status =
        collection::CollectionExtensions::CanUpgradeStatus(card, *_config.cards.At(card.id), _result.coins);
    const bool isLevelUp = action == UpgradeAction::LevelUpCard;
    // The card has one state at a time, so a training is turned down while a level-up is due, and
    // the other way round. A step turned down here leaves the result as it was.
    if (status.State != (isLevelUp ? UpgradeCardState::LevelUpAvailable : UpgradeCardState::TrainingAvailable))
      return false;
    const auto& experience = _config.experienceSettings.OrEmpty();
    if (isLevelUp) {
      // The cost is taken from the card as it stands, so it has to be paid before CardLevelUp
      // changes the card. The same goes for training below.
      card.shards -= CardCollection::CardLevelUpCost(card, _config);
      _result.pendingExperience += experience.cardLevelUpExp;
      return CardCollection::CardLevelUp(card, _config);
    }
    _result.coins -= CardCollection::CardSubLevelUpCost(card, _config);
    _result.pendingExperience += experience.cardSubLevelUpExp;
    return CardCollection::CardSubLevelUp(card, _config);
  }

  const SimulatedCard& Result() const { return _result; }

 private:
  // A reference, so the caller has to keep the configuration alive while the simulation is in use.
  const Config& _config;
  SimulatedCard _result;
};

}  // namespace

std::optional<SimulatedCard> UnitCardUpgrader::TryGetSimulatedCard(const std::string& cardId) const {
  const auto config = MetaServer::Config();
  const auto profile = MetaServer::Profile();
  const auto& card = profile->inventory.OrEmpty().cards.Get(cardId);
  if (!card || !config->cards.Get(cardId)) return std::nullopt;
  Simulation simulation(*card, profile->GetCurrencyAmount(CurrencyId::Coins), *config);
  for (const auto& [id, actions, _] : _actions->Unanswered()) {
    if (id != cardId) continue;
    // Leaves only the inner loop: the rest of this batch is skipped, and later batches for the
    // card are still tried. With 1000 coins and two trainings for 300 and 400, the result holds
    // 300 coins.
    for (const auto action : actions)
      if (!simulation.TryApply(action)) break;
  }
  return simulation.Result();
}

void UnitCardUpgrader::SendCardUpgradeIntention(const std::string& cardId, UpgradeAction action) {
  const auto simulated = TryGetSimulatedCard(cardId);
  if (!simulated) return s_log.Error("Failed to find player card: {0}", cardId);
  // This simulation is a mere trial and is thrown away. The queued action is played again at the
  // next TryGetSimulatedCard.
  if (!Simulation(simulated->card, simulated->coins, *MetaServer::Config()).TryApply(action)) return;
  _actions->Add(cardId, action);
}

Task<> UnitCardUpgrader::ForceCardsUpgrade() {
  const auto sent = co_await _actions->Send([](auto batch) -> Task<bool> {
    const auto isUpgraded = co_await MetaServer::BatchLevelUpCard(batch.key, std::move(batch.steps));
    if (!isUpgraded) TellOfFailure(isUpgraded.verdict);
    co_return isUpgraded;
  });
  // Nothing is raised when there was nothing to send.
  if (!sent.empty()) OnCardsUpgraded.Raise();
}

}  // namespace game::unit_info
