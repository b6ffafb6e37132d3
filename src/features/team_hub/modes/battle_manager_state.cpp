/*
 * Runs the battle mode window as a state of the state machine. Prepare gives the window its model
 * and picks the first tab, Show lets it appear and takes the loading screen away, and the two
 * callbacks in the model bring the player's actions back here. A chosen mode goes through the
 * start preparations and a collected reward through the backend; both may end the state with an
 * instruction that leads to the next screen. Registration makes the window's component classes and
 * the state known to the program.
 */
#include "features/team_hub/modes/battle_manager_state.h"

#include <memory>
#include <string>
#include <vector>

#include "features/team_hub/modes/active_contest_match_view.h"
#include "features/team_hub/modes/battle_mode_rules_popup.h"
#include "features/team_hub/modes/battles_manager_model.h"
#include "features/team_hub/modes/battles_manager_ui_window.h"
#include "features/team_hub/modes/start_preparations.h"
#include "features/team_hub/modes/ui_battles_manager_widget.h"
#include "framework/assets/asset_provider.h"
#include "framework/controllers_tree/controller_registration.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/logging/log_manager.h"
#include "framework/state_machine/instruction.h"
#include "framework/state_machine/state_runner.h"
#include "meta/events/meta_events.h"
#include "meta/items/item.h"
#include "meta/server/meta_server.h"
#include "platform/core/container.h"
#include "platform/core/object.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/ref.h"
#include "platform/tasks/one_at_a_time.h"
#include "platform/tasks/task.h"
#include "protomodel/events/contest_config.h"
#include "protomodel/events/contest_match_provider.h"
#include "services/guidance/tutorial_controller.h"
#include "services/guidance/tutorial_facade.h"
#include "services/guidance/tutorial_step_data.h"
#include "ui/popups/loading_screen.h"
#include "ui/popups/something_went_wrong.h"
#include "ui/routes/hub_states.h"
#include "ui/routes/notification_request_state.h"
#include "ui/routes/reward_states.h"
#include "ui/states/window_state.h"
#include "ui/windows/critical_service.h"
#include "ui/windows/ui_service.h"

namespace game::team_hub {
namespace {

// Declared ahead because the logger below is typed by the class that writes to it.
class BattleManagerState;
const LoggerOf<BattleManagerState> s_log;

class BattleManagerState final : public WindowState<BattlesManagerUIWindow, IBattleManagerState> {
 public:
  BattleManagerState(std::shared_ptr<Resolver> resolver, std::shared_ptr<INewTutorialFacade> tutorials,
                     std::shared_ptr<protomodel::events::IContestMatchProvider> contests,
                     std::shared_ptr<IStateRunner> stateRunner, std::shared_ptr<IAssetProvider> assetProvider,
                     std::shared_ptr<IFeatureFlags> featureFlags, StartPreparationHandlers preparations,
                     std::shared_ptr<IRewardStateResolver> rewards)
      : WindowState(std::move(resolver)),
        _tutorials(std::move(tutorials)),
        _contests(std::move(contests)),
        _stateRunner(std::move(stateRunner)),
        _assetProvider(std::move(assetProvider)),
        _featureFlags(std::move(featureFlags)),
        _preparations(std::move(preparations)),
        _rewards(std::move(rewards)) {}

 private:
  // Both tutorial answers are awaited first, so that Init and the choice of the tab follow each
  // other without a wait in between. Init has to run before the window is shown: it only stores
  // the model, and ShowView hands it to the tabs later.
  Task<> Prepare(BattleManagerStatePayload payload) override {
    Resources()->Attach(_assetProvider);
    const auto status = co_await _tutorials->GetNewTutorialRunStatus();
    const bool prefersBootcamp = co_await _tutorials->IsSwitchToBootcampOnBattlesManagerOpen(MetaServer::Profile());
    Window->Init(MakeModel(), _assetProvider);
    PrepareTabs(payload, status, prefersBootcamp);
    Listen(Window->OnBackClicked, [this] { End(StateMachineInstruction::GoBack); });
  }
  // The loading screen stays up until the window has appeared. Hidden earlier, it would uncover
  // whatever lies behind. The offer comes last, so it doesn't compete with either.
  Task<> Show() override {
    co_await WindowState::Show();
    co_await UIServiceCritical::Hide<LoadingScreenMainUIWindowCritical>(true);
    OfferToAnnounceRankedMatches();
  }
  // Starts hiding the window and reports completion at once, so the next screen doesn't wait for
  // the window to be gone.
  Task<> Hide() override {  // while the next screen comes
    WindowState::Hide().Forget();
    return CompletedTask();
  }
  bool CoversScene() const override { return false; }

  // The window outlasts this state.
  BattlesManagerModel MakeModel() {
    // The window stores copies of these callbacks, so a strong pointer here would keep the state
    // alive as long as the window. Once the state is gone, a late click finds nothing to lock and
    // gets a completed task.
    const std::weak_ptr self = SharedOf(this);
    // The braces fill the model by position: the art flag, the reward callback, the mode callback.
    // A field added to BattlesManagerModel between them has to be added here, too.
    return {_featureFlags->IsActive(FeatureNames::enableBattleModeArtLoading),
            [self](std::string rewardId, std::shared_ptr<const Item> item) {
              const auto state = self.lock();
              return state ? state->OnRewardCollected(std::move(rewardId), std::move(item)) : CompletedTask();
            },
            [self](BattleMode mode) {
              const auto state = self.lock();
              return state ? state->OnBattleModeClicked(mode) : CompletedTask();
            }};
  }

  // The bootcamp opens only if it is enabled and no running tutorial needs the battles tab. Then a
  // request in the payload decides alone: with OpenSpecificTab set and another tab selected, even
  // fresh notifications don't open the bootcamp. Without a request, either the preference or a
  // notification is enough.
  void PrepareTabs(const BattleManagerStatePayload& payload, const NewTutorialStatus& status, bool prefersBootcamp) {
    const auto bootcamp = Window->Bootcamp();
    // False for a missing widget, which is what makes the use of bootcamp in the condition below
    // valid.
    const bool hasBootcamp = bootcamp && (status.IsNewFtueEnabled || status.IsBootcampEnabled);
    Window->SetBootcampTabEnabled(hasBootcamp);
    if (hasBootcamp && !ForceOpenBattleTabForTutorial() &&
        (payload.OpenSpecificTab ? payload.SelectedTab == BattleManagerStatePayload::Tab::Bootcamp
                                 : prefersBootcamp || bootcamp->HasNotifications()))
      Window->SelectBootcampTab();
    else
      Window->SelectBattlesTab();
  }

  // A tutorial counts if it is a meta tutorial in progress or the one the controller is running
  // now. FTUE2 is looked for only in the second way.
  bool ForceOpenBattleTabForTutorial() const {
    using enum simulation::TutorialId;
    if (_tutorials->IsMetaTutorialInProgress(BuyCards) || _tutorials->IsMetaTutorialInProgress(CardTraining))
      return true;
    const auto current = TutorialController::Instance()->CurrentTutorial;
    return current && (current->id == FTUE2 || current->id == BuyCards || current->id == CardTraining);
  }

  // Asks only if the ranked mode is open to this player while no ranked contest can be played. The
  // request runs on its own, so Show ends without waiting for the player's answer.
  void OfferToAnnounceRankedMatches() {
    if (MetaServer::Profile()->IsBattleModeAvailable(BattleMode::RankedMatches, *MetaServer::Config()) &&
        !_contests->HasReadyToPlay(protomodel::events::ContestMode::Ranked))
      RunNotificationEnableRequestState(*_stateRunner, Services,
                                        NotificationEnableRequestTrigger::OpenBattleManagerWithUnavailableRankedMatch)
          .Forget();
  }

  Task<> OnBattleModeClicked(BattleMode mode) {
    // The turn is empty while an earlier choice is still being handled, so a double tap starts one
    // flow and not two. It is a local of the coroutine and is thus held across the awaits below.
    const auto turn = _choice.TryEnter();
    if (!turn || UntilStop().IsCancelled()) co_return;
    // This mode goes through a controller that lets the player choose the match, not through
    // PrepareStart. If it ends without a result, None is used and the window stays.
    if (mode == BattleMode::AiMode1X1)
      Leave((co_await RunOver<ICustomMatchSelectModeController>()).value_or(StateMachineInstruction::None));
    else
      Leave(co_await PrepareStart(mode, _preparations, Resources(), Children(), UntilStop()));
  }

  Task<> OnRewardCollected(std::string rewardId, std::shared_ptr<const Item> item) {
    const auto self = SharedOf(this);  // The player may leave before the backend has answered.
    // Checked before the request, so nothing is claimed for an item that couldn't be shown
    // afterwards.
    if (!item) co_return s_log.Warning("[OnRewardCollected] item is null");
    s_log.Information("Collect reward '{0}'", rewardId);
    const auto added = co_await MetaServer::AddOneTimeReward(rewardId, ItemGainedEvent::SourceType::FtueChapter);
    // An empty answer counts as a failure. A player who has left gets no notice of it, only the
    // log does, so this check has to precede the next one. A reward that was added goes on to its
    // reveal even after a stop.
    if (added.empty() && UntilStop().IsCancelled())
      co_return s_log.Warning("[OnRewardCollected] the state has been stopped");
    if (added.empty()) co_return TellOfFailure(SomethingWentWrongSeverity::NonBlockingNotification);
    if (item->As<CurrencyItem>()) co_return s_log.Information("[OnRewardCollected] reward is Currency");
    const auto reveal = _rewards->Show({.addedItems = added,
                                        .sourceWidget = Type::Of<IBootcampWidget>(),
                                        .obtainSource = ObtainSource::OneTimeReward});
    // An open state ends with the reveal as its instruction. One that is no longer open can't lead
    // anywhere, so the reveal is awaited separately.
    if (!IsOpen()) co_return co_await Reveal(reveal);
    Leave(reveal);
  }

  // None means to stay, so a refused start or an abandoned match choice leaves the window as it
  // is.
  void Leave(InstructionPtr instruction) {
    if (instruction != StateMachineInstruction::None) End(std::move(instruction));
  }

  const std::shared_ptr<INewTutorialFacade> _tutorials;
  const std::shared_ptr<protomodel::events::IContestMatchProvider> _contests;
  const std::shared_ptr<IStateRunner> _stateRunner;
  const std::shared_ptr<IAssetProvider> _assetProvider;
  const std::shared_ptr<IFeatureFlags> _featureFlags;
  const StartPreparationHandlers _preparations;
  const std::shared_ptr<IRewardStateResolver> _rewards;

  // Guards the choice of a mode only. Collecting a reward takes no turn, so the two can overlap.
  OneAtATime _choice;
};

}  // namespace

void RegisterBattleManager(ContainerBuilder& builder) {
  // Several of these classes, such as RuleItem and ActiveContestMatchView, appear in this file
  // only here; their headers are included for the sake of this list.
  ComponentClasses::Register<BattlesManagerUIWindow, BootcampTab, UIBattlesManagerWidget, BattleModeButton,
                             BattleModeRulesPopup, WhatIfModeRuleView, RuleItem, RuleItemPool,
                             ActiveContestMatchView>();
  RegisterController<BattleManagerState>(builder);
}

}  // namespace game::team_hub
