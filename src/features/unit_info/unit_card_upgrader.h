// Trainings and level-ups take effect at a tap, and reach the backend in batches.
//
//   _upgrader->SendCardUpgradeIntention(cardId, UpgradeAction::SubLevelUpCard);
//   ShowLevel(_upgrader->TryGetSimulatedCard(cardId)->card);
//   co_await _upgrader->ForceCardsUpgrade();
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "meta/server/tapped_steps.h"
#include "platform/core/event.h"
#include "platform/tasks/task.h"
#include "protomodel/cards/card.proto.h"

namespace game::unit_info {

using protomodel::cards::Card;
using protomodel::cards::UpgradeAction;

// How things stand once the backend has heard of all taps.
struct SimulatedCard {
  Card card;
  std::int64_t coins = 0;
  std::int64_t pendingExperience = 0;  // that the taps give the card's nation
};

// There is one for the whole client. A batch that the backend refuses is gone: the profile's card is what counts.
class UnitCardUpgrader final : public Object {
 public:
  Event<> OnCardsUpgraded;  // after every batch, also a refused one

  // Ignores a tap for which the card isn't ready.
  void SendCardUpgradeIntention(const std::string& cardId, UpgradeAction action);
  // Nullopt when the player lacks the card.
  std::optional<SimulatedCard> TryGetSimulatedCard(const std::string& cardId) const;
  // Ends when all taps so far have been answered.
  Task<> ForceCardsUpgrade();
  void ClearUpgradeActions() { _actions->Clear(); }

 private:
  using Actions = TappedSteps<std::string, UpgradeAction>;  // by card

  const std::shared_ptr<Actions> _actions = New<Actions>();
};

}  // namespace game::unit_info
