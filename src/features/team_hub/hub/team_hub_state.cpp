#include "features/team_hub/hub/team_hub_state.h"

#include <algorithm>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "features/team_hub/hub/player_slots.h"
#include "features/team_hub/hub/start_handlers.h"
#include "features/team_hub/hub/team_hub_ui_windows.h"
#include "features/team_hub/hub/teammate_search_view.h"
#include "framework/controllers_tree/controller.h"
#include "framework/controllers_tree/controller_registration.h"
#include "framework/controllers_tree/controller_runner.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/state_machine/instruction.h"
#include "framework/state_machine/state_machine.h"
#include "meta/events/meta_events.h"
#include "meta/server/player_team.h"
#include "platform/core/cancellation.h"
#include "platform/core/container.h"
#include "platform/core/errors.h"
#include "platform/core/object.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/class_reference.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/ref.h"
#include "platform/tasks/frame_loop.h"
#include "platform/tasks/one_at_a_time.h"
#include "platform/tasks/task.h"
#include "ui/routes/battle_states.h"
#include "ui/routes/card_states.h"
#include "ui/routes/custom_match_room_model.h"
#include "ui/routes/hub_states.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/routes/lobby_states.h"
#include "ui/routes/mail.h"
#include "ui/routes/social.h"
#include "ui/states/window_state.h"
#include "ui/windows/fade_screen.h"
#include "ui/windows/ui_service.h"

namespace game::team_hub {
namespace {

using protomodel::lobby::LobbyStatus;

class TeamHubState;
const LoggerOf<TeamHubState> s_log;

std::string GetStartButtonTextByMode(BattleMode mode) {
  switch (mode) {
    case BattleMode::AiMode1X1: return Translate("BattlesManager/START_BUTTON_AI");
    case BattleMode::PvpMode1X1: return Translate("BattlesManager/START_BUTTON_1V1");
    case BattleMode::PvpMode2X2: return Translate("BattlesManager/START_BUTTON_2V2");
    case BattleMode::CommunityTournaments: return Translate("BattlesManager/START_BUTTON_COMMUNITY_TOURNAMENTS");
    case BattleMode::RankedMatches: return Translate("BattlesManager/START_BUTTON_RANKED");
    case BattleMode::WhatIf: return Translate("BattlesManager/START_BUTTON_WHAT_IF");
    default: s_log.Error("There is no start button text for {0}", mode); return "START";
  }
}

// A team forms when the player accepts an invitation, and when another player accepts his.
Subscription ListenToNewTeams(PlayerTeam& team, std::function<void()> handler) {
  return team.Changed.Subscribe([handler = std::move(handler)](const PlayerTeam::News& news) {
    if (news.IsNewTeam()) handler();
  });
}

Task<> CloseRewardWindow() {
  const auto type = ClassReference("LootboxRewardUIWindow").Get();
  return type && UIService::TryGetLoadedWindow(type) ? UIService::CloseWindow(type, false) : CompletedTask();
}

class TeamHubState final : public WindowState<TeamHubUIWindows, ITeamHubState> {
 public:
  TeamHubState(std::shared_ptr<Resolver> resolver, std::shared_ptr<PlayerTeam> team,
               std::vector<std::shared_ptr<IStartBattleHandler>> startBattleHandlers,
               std::shared_ptr<IFriendsListCacher> friends)
      : WindowState(std::move(resolver)),
        _team(std::move(team)),
        _startBattleHandlers(std::move(startBattleHandlers)),
        _friends(std::move(friends)) {}

  // The screen before is still closing, and the menu would be seen for a moment.
  Task<> OnStart(TeamHubPayload payload, ResourcesPtr resources, ChildrenPtr children,
                 CancellationToken token) override {
    _token = token;
    _friends->RefreshFriends().Forget();
    co_await CloseRewardWindow();
    const auto uncover = UIFadeScreen::HideAtEnd();
    UIFadeScreen::Instance()->Show().Forget();
    co_await WindowState::OnStart(payload, std::move(resources), std::move(children), std::move(token));
  }

 private:
  Task<> Prepare(TeamHubPayload payload) override {
    _payload = payload;
    if (payload.IsForTeam && !_team->Current()) co_return End(StateMachineInstruction::GoBack);
    SetupWindow();
    Hold(ListenToNewTeams(*_team, [this] { UpdateTeamHubState(); }));
    Listen(Window->OnGoToMetaCards, [this] {
      if (_start.IsBusy()) return;  // The battle would begin without him.
      Window->SetEditingDeckStatus();
      RunOnTop(GoTo<IMetaCardsState>(Services)).Forget();
    });
    // He has been asked for the last time. The search would only be refused, and the team break up.
    Listen(Window->OnNotReady, [this] {
      if (!_launch.IsBusy()) Window->SetNotReadyStatus();
    });
    Listen(Window->OnCovered, [this] {  // by a profile, behind which he wouldn't hear that his team starts
      if (!_start.IsBusy()) Window->SetNotReadyStatus();
    });
  }
  void OnShown() override {
    _isShown = true;
    if (_isOutdated) RestartWindow().Forget();
  }
  Task<> Hide() override {
    UIService::CloseWindow<TeamHubUIWindows>(true).Forget();
    if (!_leadsToBattle) _team->Leave().Forget();
    return CompletedTask();
  }
  bool CoversScene() const override { return false; }
  void OnCloseClick() override { Leave(GoTo<ILobbyIdleState>(Services)); }
  bool OnRequest(InstructionPtr instruction) override {
    if (RevealsPurchase(*instruction)) return OnChildRequest(std::move(instruction));
    if (IsChildRunning()) return false;
    // Whoever calls his search alone off stays here, for the friend who has accepted meanwhile.
    const bool isSearchOver = _start.IsBusy() && instruction->GetTypeOfState() == Type::Of<ILobbyIdleState>();
    if (isSearchOver && _isOutdated && _team->Current()) return true;
    Leave(std::move(instruction));
    return true;
  }
  // What the player has gained lies over the hub, because whoever leaves it leaves his team. It waits until he has read
  // what the hub explains, and doesn't come between him and a battle that begins.
  bool OnChildRequest(InstructionPtr reveal) override {
    if (IsChildRunning() || _start.IsBusy() || !Window->IsAtRest()) return false;
    Window->SetNotReadyStatus();  // or his leader could start without him
    RunOnTop(std::move(reveal)).Forget();
    return true;
  }

  BattleMode Mode() const { return _team->Current() ? _team->Current()->battleMode : _payload.BattleMode; }

  void SetupWindow() {
    Window->Setup({Mode(), GetStartButtonTextByMode(Mode()), [self = std::weak_ptr(SharedOf(this))] {
                     const auto state = self.lock();
                     return state ? state->OnStartButtonClicked() : CompletedTask();
                   }});
  }

  // While the deck is edited, requests are for that screen.
  void Leave(InstructionPtr instruction) {
    if (IsChildRunning() || !IsOpen()) return;
    const auto exit = instruction->NestedInstruction();
    _leadsToBattle = (exit ? exit : instruction)->GetTypeOfState() == Type::Of<IRootBattleState>();
    End(std::move(instruction));
  }

  // A team that forms while the deck is edited is shown afterwards, and so is one that forms while the player searches
  // alone: who is in the hub searches no more.
  void UpdateTeamHubState() {
    _isOutdated = !_isShown || _start.IsBusy();
    if (!_isOutdated && !IsChildRunning()) RestartWindow().Forget();
  }

  Task<> RestartWindow() {
    s_log.Information("RestartWindow");
    _isOutdated = false;
    SetupWindow();
    Window->SetNotReadyStatus();
    const auto uncover = UIFadeScreen::HideAtEnd();
    co_await UIFadeScreen::Instance()->Show().Ended();
    if (IsOpen()) co_await Window->Reinitialize();
  }

  Task<> RunOnTop(InstructionPtr child) {
    const bool wasInTeam = _team->Current() != nullptr;
    const auto running = RunChild(std::move(child));
    co_await running.Ended();
    if (wasInTeam && !_team->Current()) Leave(GoTo<ILobbyIdleState>(Services));
    if (IsOpen() && !Window->Shown()) co_await Show();
    if (IsOpen()) co_await RestartWindow();
    co_await running;  // Raises its failure, now that the hub is back.
  }

  Task<> OnStartButtonClicked() {
    const StartLog log(s_log, "TeamHubState", this, "OnStartButtonClicked");
    log.Step("Starting, isBattleStarting: {0}", _start.IsBusy());
    const auto turn = _start.TryEnter();
    if (!turn) {
      _isAskedAgain = true;
      co_return log.Warning("Battle already starting, returning early");
    }
    if (IsChildRunning()) co_return log.Step("The troops' screen is still closing, and takes all requests");
    log.Step("Set _isBattleStarting=true");
    do {
      _isAskedAgain = false;
      try {
        co_await StartBattle(log);
      } catch (...) {
        const auto error = std::current_exception();
        if (!IsCausedByCancellation(error)) log.Error(error, "Exception occurred");
      }
    } while (_isAskedAgain && IsOpen() && IsTeamWaiting());
    log.Step("Set _isBattleStarting=false");
    if (_isOutdated && IsOpen()) RestartWindow().Forget();
  }

  // All may have got ready again before a start was called off because one of them wasn't.
  bool IsTeamWaiting() const { return _team->Current() && _team->Current()->status == LobbyStatus::Ready; }

  Task<> StartBattle(StartLog log) {
    if (_team->Current()) {
      log.Step("Lobby exists, updating lobby status");
      if (!co_await Window->UpdateLobbyStatus()) co_return log.Warning("UpdateLobbyStatus returned false, aborting");
      if (!_team->Current()) co_return log.Warning("The team has broken up, aborting");  // or he would search alone
    }
    log.Step("Using battleMode: {0}", Mode());
    const auto found = std::ranges::find(_startBattleHandlers, Mode(), &IStartBattleHandler::BattleMode);
    if (found == _startBattleHandlers.end() || !IsOpen()) co_return;

    auto& handler = **found;
    const auto turn = _launch.TryEnter();
    const auto resources = Resources();
    const auto children = Children();
    const StartBattlePayload payload{_team->Current()};
    log.Step("Found handler for battleMode {0}: {1}", Mode(), ClassNameOf(handler));
    co_await handler.OnInitialize(resources, _token);
    log.Step("Handler initialized");
    co_await handler.OnStart(payload, resources, children, _token);
    log.Step("Handler started");
    const auto instruction = co_await handler.Execute(resources, children, _token);
    log.Step("Handler executed, instruction: {0}",
             instruction->NextStateFactory() ? instruction->GetTypeOfState().Name() : "None");
    co_await handler.OnStop(_token);
    log.Step("Handler stopped");
    co_await handler.OnDispose(_token);
    log.Step("Handler disposed");
    if (instruction != StateMachineInstruction::None) {
      log.Step("Setting instruction result");
      Leave(instruction);
    }
    log.Step("Completed successfully");
  }

  const std::shared_ptr<PlayerTeam> _team;
  const std::vector<std::shared_ptr<IStartBattleHandler>> _startBattleHandlers;
  const std::shared_ptr<IFriendsListCacher> _friends;

  TeamHubPayload _payload;
  CancellationToken _token;  // of a battle's start, which goes on when it has led away from here
  OneAtATime _start;
  OneAtATime _launch;          // the last part of a start, which begins with another look at the team
  bool _isAskedAgain = false;  // while a start was under way
  bool _isShown = false;
  bool _isOutdated = false;  // A team has formed while the window opened, or during a search.
  bool _leadsToBattle = false;
};

class HubOpenDecorator final : public Implements<IHubOpenDecorator> {
 public:
  HubOpenDecorator(std::shared_ptr<Resolver> resolver, std::shared_ptr<PlayerTeam> team,
                   std::shared_ptr<ISocialInvitations> invitations, std::shared_ptr<CustomMatchRoomModel> room)
      : _resolver(std::move(resolver)),
        _team(std::move(team)),
        _invitations(std::move(invitations)),
        _room(std::move(room)) {}

  Task<> OnStart(std::shared_ptr<IStateMachineInternalApi> machine, ResourcesPtr, ChildrenPtr,
                 CancellationToken) override {
    _machine = machine;
    _subscriptions.push_back(
        ListenToNewTeams(*_team, [this] { Open<ITeamHubState>("TeamHubState", {BattleMode::PvpMode2X2, true}); }));
    _subscriptions.push_back(
        _invitations->OnCustomMatchInviteApplied.Subscribe([this](const CustomMatchInviteReceived& invitation) {
          if (invitation.roomId == _room->RoomId) return;  // Two of its members may have invited him.
          Open<ICustomMatchesHubState>("CustomMatchesHubState", {invitation.mode, invitation.roomId});
        }));
    return CompletedTask();
  }

  Task<EmptyPayloadType> Execute(ResourcesPtr, ChildrenPtr, CancellationToken) override {
    return FromResult(EmptyPayloadType());
  }

  Task<> OnStop(CancellationToken) override {
    _subscriptions.clear();
    return CompletedTask();
  }

 private:
  template <class THub>
  void Open(std::string_view name, typename THub::Payload payload) {
    const LoggerOf<HubOpenDecorator> log;
    const auto machine = _machine.lock();
    if (!machine) return;
    if (const auto current = machine->GetCurrentInstruction()) {
      const bool isTeamHub = current->GetTypeOfState() == Type::Of<ITeamHubState>();
      if (isTeamHub && Type::Of<THub>() == Type::Of<ITeamHubState>())
        return log.Information("Current state is {0}, Not restart {0}, it should be updated inside", name);
      // The way back never leads to a room or a team that the player has left for another.
      if (isTeamHub ? _team->Current() != nullptr : current->GetTypeOfState() == Type::Of<ICustomMatchesHubState>())
        current->IgnoreInHistory();
    }
    log.Information("ChangeActiveState to {0}", name);
    try {
      machine->ChangeActiveState(GoTo<THub>(_resolver, std::move(payload))->DontAwaitStopAndDispose());
    } catch (const ControllerException&) {
      // Between two states there is none to end, and the hub comes next all the same.
    }
  }

  const std::shared_ptr<Resolver> _resolver;
  const std::shared_ptr<PlayerTeam> _team;
  const std::shared_ptr<ISocialInvitations> _invitations;
  const std::shared_ptr<CustomMatchRoomModel> _room;
  std::weak_ptr<IStateMachineInternalApi> _machine;
  std::vector<Subscription> _subscriptions;
};

}  // namespace

void RegisterTeamHubState(ContainerBuilder& builder) {
  ComponentClasses::Register<TeamHubUIWindows, TeamHubPlayerView, RecommendedPlayerView, EditDeckButton,
                             TeammateSearchView>();
  RegisterController<TeamHubState>(builder);
  RegisterController<HubOpenDecorator>(builder);
}

}  // namespace game::team_hub
