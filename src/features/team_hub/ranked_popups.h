// Popups that keep a player from a ranked battle: for a short deck, or a lack of tickets.
#pragma once

#include <memory>

#include "framework/state_machine/state_machine.h"
#include "meta/rules/check.h"
#include "meta/server/of_player.h"
#include "platform/core/cancellation.h"
#include "platform/core/container.h"
#include "platform/core/object.h"
#include "platform/tasks/task.h"
#include "protomodel/events/contest_match_model.h"

namespace game::team_hub {

// Both end with the screen that mends the lack, or with None.
class IWrongDeckPopupStateRunner : public Implements<IStateController<>> {};
class INotEnoughRankedTicketsPopupStateRunner : public Implements<IStateController<>> {};

// There is one for the whole client.
class RankedEntry final : public Object {
 public:
  explicit RankedEntry(std::shared_ptr<protomodel::events::IContestMatchModelProvider> models)
      : _models(std::move(models)) {}

  OfPlayer<bool> adsWatchedForPlay;  // Lets one ranked battle start without a ticket.
  // Not once the day's ads are used up: a battle that was given up may have counted the one that was watched.
  bool IsPaidByAd() const;

  // Shows the popup of the first lack and gives its result; null when the player may start.
  Task<InstructionPtr> Check(ChildrenPtr children, std::shared_ptr<Resolver> resolver, CancellationToken token);

 private:
  const std::shared_ptr<protomodel::events::IContestMatchModelProvider> _models;
};

void RegisterRankedPopups(ContainerBuilder& builder);

}  // namespace game::team_hub
