/*
 * Decides whether a chosen battle mode may start and where the choice leads. PrepareStart takes
 * the handlers that match the mode one after the other through their whole life as controllers,
 * and stops at the first that refuses or redirects. A mode without a handler, or one whose
 * handlers all agree, leads to its hub. The ranked and what-if handlers ask for a contest that can
 * be played, while the training handler depends on a flag kept in the player's client info.
 */
#include "features/team_hub/modes/start_preparations.h"

#include "features/team_hub/ranked_popups.h"
#include "framework/assets/asset_references.h"
#include "framework/controllers_tree/controller_registration.h"
#include "framework/locators/global_services.h"
#include "meta/needs/need_event_sender.h"
#include "meta/rules/check.h"
#include "meta/server/meta_server.h"
#include "protomodel/events/contest_config.h"
#include "protomodel/events/contest_match_provider.h"
#include "services/guidance/tutorial_controller.h"
#include "services/guidance/tutorial_step_data.h"
#include "ui/guidance/window_closer.h"
#include "ui/routes/hub_states.h"

namespace game::team_hub {
namespace {

using Mode = protomodel::requests::BattleMode;
using protomodel::events::ContestMode;
using protomodel::events::IContestMatchProvider;

// Has three outcomes: a refusal without an instruction, which leaves the player in the window; a
// redirection chosen by the entry check; and the go-ahead.
class StartRankedMatchPreparationHandler final : public Implements<IStartBattlePreparationHandler> {
 public:
  StartRankedMatchPreparationHandler(std::shared_ptr<Resolver> resolver,
                                     std::shared_ptr<IContestMatchProvider> contests,
                                     std::shared_ptr<RankedEntry> entry)
      : _resolver(std::move(resolver)), _contests(std::move(contests)), _entry(std::move(entry)) {}

  Mode BattleMode() const override { return Mode::RankedMatches; }

  Task<StartPreparation> Execute(ResourcesPtr, ChildrenPtr children, CancellationToken token) override {
    // Both local conditions come before the entry check, so that one runs only for a player who
    // could really play. The default result carries None and canPrepare as false.
    if (!_contests->HasReadyToPlay(ContestMode::Ranked) ||
        !MetaServer::Profile()->IsBattleModeAvailable(BattleMode(), *MetaServer::Config()))
      co_return StartPreparation();
    const auto refusal = co_await _entry->Check(children, _resolver, token);
    // An empty refusal lets the player in. Otherwise canPrepare stays false, and PrepareStart
    // returns the instruction as it is.
    co_return refusal ? StartPreparation{.instruction = refusal} : StartPreparation{.canPrepare = true};
  }

 private:
  const std::shared_ptr<Resolver> _resolver;
  const std::shared_ptr<IContestMatchProvider> _contests;
  const std::shared_ptr<RankedEntry> _entry;
};

// On the very first choice the hint is shown and canPrepare is false, so the player stays. From
// the second choice on, the hint function returns false and the start goes ahead.
class StartTrainingPreparationHandler final : public Implements<IStartBattlePreparationHandler> {
 public:
  Mode BattleMode() const override { return Mode::AiMode1X1; }

  Task<StartPreparation> Execute(ResourcesPtr, ChildrenPtr, CancellationToken) override {
    const bool isFirstTime = TryShowFirstTrainingHint();
    if (isFirstTime) NeedEventSender::Subscribe(New<WindowCloser>());
    return FromResult(StartPreparation{.canPrepare = !isFirstTime});
  }
};

// Without a contest that is ready it refuses and gives no instruction, so nothing opens.
class StartWhatIfPreparationHandler final : public Implements<IStartBattlePreparationHandler> {
 public:
  explicit StartWhatIfPreparationHandler(std::shared_ptr<IContestMatchProvider> contests)
      : _contests(std::move(contests)) {}

  Mode BattleMode() const override { return Mode::WhatIf; }

  Task<StartPreparation> Execute(ResourcesPtr, ChildrenPtr, CancellationToken) override {
    return FromResult(StartPreparation{.canPrepare = _contests->HasReadyToPlay(ContestMode::WhatIf)});
  }

 private:
  const std::shared_ptr<IContestMatchProvider> _contests;
};

}  // namespace

// The handlers and pointers are taken by value, so the coroutine owns them across its waits.
Task<InstructionPtr> PrepareStart(Mode mode, StartPreparationHandlers handlers, ResourcesPtr resources,
                                  ChildrenPtr children, CancellationToken token) {
  for (const auto& handler : handlers) {
    if (handler->BattleMode() != mode) continue;
    // The life of the controller is run by hand here, in this order. Stop and dispose come before
    // the result is examined, so a handler that refuses is wound up like one that agrees.
    co_await handler->OnInitialize(resources, token);
    co_await handler->OnStart({}, resources, children, token);
    const auto preparation = co_await handler->Execute(resources, children, token);
    co_await handler->OnStop(token);
    co_await handler->OnDispose(token);
    // An instruction outweighs canPrepare: a handler that sets one is followed even if it also
    // agrees. A refusal without one returns None, which the caller takes as a wish to stay.
    if (preparation.instruction != StateMachineInstruction::None || !preparation.canPrepare)
      co_return preparation.instruction;
  }
  co_return GoTo<ITeamHubState>(GlobalServices::Get<Resolver>(), {mode})->DontAwaitStopAndDispose();
}

bool TryShowFirstTrainingHint() {
  // A profile without client info counts as one that has not clicked yet.
  if (MetaServer::Profile()->clientInfo.OrEmpty().battleManagerAiClicked) return false;
  // Set before the hint is loaded, so it isn't offered a second time even if it couldn't be shown.
  MetaServer::ModifyClientInfo([](auto& clientInfo) { clientInfo.battleManagerAiClicked = true; });
  TutorialController::Instance()->TryShowTutorialWidget(
      AssetReferenceAdapter<TutorialStepData>("Hub/FirstTrainingStep").Load(), nullptr);
  return true;
}

void RegisterStartPreparations(ContainerBuilder& builder) {
  // A new handler takes part only once it is registered here, too. Without one, its mode goes
  // straight to the hub.
  RegisterController<StartRankedMatchPreparationHandler>(builder);
  RegisterController<StartTrainingPreparationHandler>(builder);
  RegisterController<StartWhatIfPreparationHandler>(builder);
}

}  // namespace game::team_hub
