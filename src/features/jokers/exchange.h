// Leads a player with jokers through what becomes of them.
#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "features/jokers/exchange_window.h"
#include "framework/controllers_tree/any_controller.h"
#include "platform/tasks/one_at_a_time.h"
#include "ui/states/overlay_state.h"

namespace game::jokers {

struct JokersExchangeViewPayload {
  JokerType Type{};
  std::vector<JokersTargets> Jokers;
};

// Spends the jokers one rarity after another, all of one rarity on one card. There is no way out before, unless an
// exchange has failed.
class IJokersExchangeViewController : public Implements<IStateController<JokersExchangeViewPayload>> {};

class JokersExchangeViewController final : public OverlayState<IJokersExchangeWindow, IJokersExchangeViewController> {
 public:
  using OverlayState::OverlayState;

 private:
  bool CanShow(const JokersExchangeViewPayload& payload) override;
  Task<> Prepare(JokersExchangeViewPayload payload) override;
  Task<> Show() override;
  void OnLeaving() override;
  Task<> Hide() override;

  void RefreshList(Nation nation, bool isAnimating);
  void RefreshMeta();
  void OnCardItemSelected(const std::string& cardId);
  void OnNationClicked(Nation nation);
  void OnInfoClicked();
  Task<> Exchange();
  Task<bool> Convert();
  bool HasJokers() const;  // the pile that is offered
  JokersExchangeWindowData WindowData() const;

  std::unique_ptr<JokerQueue> _queue;
  std::string _selectedCardId;
};

// Asks the backend what the jokers can become, shows what they have become by themselves, and lets the player spend the
// rest.
template <JokerType kType>
class IJokersExchangeStateOf : public Implements<IStateController<>, IOnDemandController<InstructionPtr>> {};
using IJokersExchangeState = IJokersExchangeStateOf<JokerType::Shards>;
using IMasteryJokersExchangeState = IJokersExchangeStateOf<JokerType::Mastery>;

void RegisterJokerExchange(ContainerBuilder& builder);

}  // namespace game::jokers
