// Leads a player with jokers through what becomes of them.
#pragma once

#include <memory>
#include <vector>

#include "features/jokers/exchange_window.h"
#include "framework/controllers_tree/any_controller.h"
#include "platform/tasks/one_at_a_time.h"
#include "ui/states/basic_view_state.h"

namespace game::jokers {

struct JokersExchangeViewPayload {
  JokerType Type{};
  std::vector<JokersTargets> Jokers;
};

// Spends the jokers one rarity after another, all of one rarity on one card. Those who leave earlier keep the rest.
class IJokersExchangeViewController : public Implements<IStateController<JokersExchangeViewPayload>> {};

class JokersExchangeViewController final : public BasicViewState<IJokersExchangeWindow, JokersExchangeViewPayload>,
                                           public virtual IJokersExchangeViewController {
 public:
  JokersExchangeViewController(std::shared_ptr<ISharedViewLoader<IJokersExchangeWindow>> loader,
                               std::shared_ptr<IUIContainer> container, std::shared_ptr<Resolver> resolver)
      : BasicViewState(std::move(loader), std::move(container)), _resolver(std::move(resolver)) {}

  Task<> OnStart(JokersExchangeViewPayload payload, ResourcesPtr resources, ChildrenPtr children,
                 CancellationToken token) override;

 private:
  Task<> SetInitialViewState(JokersExchangeViewPayload payload, Ref<IJokersExchangeWindow> view,
                             CancellationToken token) override;
  void SubscribeOnInput(Ref<IJokersExchangeWindow> view) override;
  void UnsubscribeOnInput(Ref<IJokersExchangeWindow> view) override;
  Task<> ShowView(CancellationToken token) override;
  Task<> HideView(CancellationToken token) override;
  void OnCloseButtonPressed() override;

  void RefreshList(Nation nation, bool isAnimating);
  void RefreshMeta();
  void OnCardItemSelected(const std::string& cardId);
  void OnNationClicked(Nation nation);
  void OnInfoClicked();
  void OnExchangeClicked() { Exchange().Forget(); }
  Task<> Exchange();
  Task<bool> Convert();
  bool HasJokers() const;  // the pile that is offered
  JokersExchangeWindowData WindowData() const;

  const std::shared_ptr<Resolver> _resolver;
  std::unique_ptr<JokerQueue> _queue;
  std::string _selectedCardId;
  OneAtATime _exchange;
};

// Asks the backend what the jokers can become, shows what they have become by themselves, and lets the player spend the
// rest.
template <JokerType kType>
class IJokersExchangeStateOf : public Implements<IStateController<>, IOnDemandController<InstructionPtr>> {};
using IJokersExchangeState = IJokersExchangeStateOf<JokerType::Shards>;
using IMasteryJokersExchangeState = IJokersExchangeStateOf<JokerType::Mastery>;

void RegisterJokerExchange(ContainerBuilder& builder);

}  // namespace game::jokers
