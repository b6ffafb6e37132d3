#include "features/collection/troops/meta_cards_window.h"
#include "features/collection/troops/troops.h"
#include "framework/controllers_tree/controller_registration.h"
#include "meta/events/meta_events.h"
#include "meta/server/meta_server.h"
#include "platform/scene/component_classes.h"
#include "platform/tasks/combine.h"
#include "platform/tasks/completion_source.h"
#include "platform/tasks/frame_loop.h"
#include "services/guidance/game_triggers.h"
#include "ui/input/ui_input_actions.h"
#include "ui/routes/card_states.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/routes/lobby_scene.h"
#include "ui/routes/progress_states.h"
#include "ui/screens/screen_events.h"
#include "ui/states/child_states.h"
#include "ui/windows/ui_service.h"

namespace game::collection {
namespace {

class MetaCardsState final : public Implements<IMetaCardsState> {
 public:
  MetaCardsState(std::shared_ptr<ILegacyStateSwitcherObserver> requests,
                 std::shared_ptr<ILobbySceneObjectsActivenessManipulator> scene, std::shared_ptr<Resolver> resolver,
                 std::shared_ptr<IUIInputActions> inputActions, std::shared_ptr<ChildStates> nationInfo)
      : _requests(std::move(requests)),
        _scene(std::move(scene)),
        _resolver(std::move(resolver)),
        _inputActions(std::move(inputActions)),
        _nationInfo(std::move(nationInfo)) {}

  Task<> OnStart(EmptyPayloadType, ResourcesPtr, ChildrenPtr children, CancellationToken token) override {
    _children = children;
    _token = token;
    _subscriptions.push_back(_requests->OnStateRequested.Subscribe(
        [this](InstructionPtr instruction) { Leave(instruction->DontAwaitStopAndDispose()); }));
    _window = co_await UIService::PreloadWindow<MetaCardsUIWindow>();
    co_await NextFrame();  // The window and its cards are made in a frame each.
    _window->SetUsedInState(true);
    _window->SetUp(&_inputActions->ScrollAction(), [state = std::weak_ptr(SharedOf(this))](const std::string& eventId) {
      if (const auto self = state.lock()) self->GoToEvents(eventId);
    });
    co_await UIService::OpenWindow<MetaCardsUIWindow>(true);
    _subscriptions.push_back(_window->OnCloseClick.Subscribe([this] { Leave(StateMachineInstruction::GoBack); }));
    _subscriptions.push_back(
        _window->OnGoToNationInfo().Subscribe([this](protomodel::cards::Nation nation) { GoToNationInfo(nation); }));
    co_await UIService::RaiseEventAsync(UIService::GetEvent<MetaCardsOpened>());
    ReportButtonClick(UIElementId::MainMenu_TroopsManagementBtn);
    MetaServer::Subscribe<NationLevelGainedEvent>(this, &MetaCardsState::OnNationLevelGained);
    _scene->SendDisableObjectsIntention();
  }

  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) override {
    return WithCancellation(_stateResult.Task(), std::move(token));
  }

  Task<> OnStop(CancellationToken) override {
    _scene->SendEnableObjectsIntention();
    _subscriptions.clear();
    MetaServer::UnsubscribeListener(this);
    if (!_window) co_return;
    co_await _window->SaveCurrentDeck();
    co_await WaitUntil([] { return !UIService::IsBusy(); });  // also when cancelled: the window has to go
    _window->SetUsedInState(false);
    co_await UIService::CloseWindow<MetaCardsUIWindow>(true);
  }

 private:
  // While the nation's screen lies above, requests are for that one.
  void Leave(InstructionPtr instruction) {
    if (!_nationInfo->IsRunning()) _stateResult.TrySetResult(std::move(instruction));
  }

  void GoToEvents(const std::string& eventId) {
    Leave(GoTo<IInGameEventsState>(
        _resolver, {.GameEventsUIWindowMode = InGameEventsUIWindowMode::Other, .ActiveEventId = eventId}));
  }

  void GoToNationInfo(protomodel::cards::Nation nation) {
    _nationInfo->Run(GoTo<INationInfoState>(_resolver, nation), _children.lock(), _token).Forget();
  }

  void OnNationLevelGained(const NationLevelGainedEvent& event) {
    _stateResult.TrySetResult(
        GoTo<INationLevelUpState>(_resolver, {event.nation, event.startLevel, event.finalLevel})->IgnoreInHistory());
  }

  const std::shared_ptr<ILegacyStateSwitcherObserver> _requests;
  const std::shared_ptr<ILobbySceneObjectsActivenessManipulator> _scene;
  const std::shared_ptr<Resolver> _resolver;
  const std::shared_ptr<IUIInputActions> _inputActions;
  const std::shared_ptr<ChildStates> _nationInfo;

  TaskCompletionSource<InstructionPtr> _stateResult;
  Ref<MetaCardsUIWindow> _window;
  std::weak_ptr<IControllerChildren> _children;
  CancellationToken _token;
  std::vector<Subscription> _subscriptions;
};

}  // namespace

void RegisterTroops(ContainerBuilder& builder) {
  RegisterController<MetaCardsState>(builder);
  ComponentClasses::Register<MetaCardsUIWindow, CardCollectionScreen, DeckView, DeckSwitcher, DeckSwitch, InventoryView,
                             SortButton, NationSwitcher, NationSwitch>();
}

}  // namespace game::collection
