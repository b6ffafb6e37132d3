/*
 * Runs the troops window as a state: it sets the window up, shows it, and saves the decks when the
 * window is left. The window's requests come back as callbacks and turn into other states, the
 * nation's details as a child and the events as a request to move on. Show and OnRequest leave
 * flags behind that Hide reads to decide whether to save and whether to cover the screen.
 */
#include "features/collection/troops/meta_cards_window.h"
#include "features/collection/troops/troops.h"
#include "framework/controllers_tree/controller_registration.h"
#include "meta/events/meta_events.h"
#include "meta/server/meta_server.h"
#include "platform/scene/component_classes.h"
#include "platform/tasks/frame_loop.h"
#include "services/guidance/game_triggers.h"
#include "ui/input/ui_input_actions.h"
#include "ui/routes/card_states.h"
#include "ui/routes/progress_states.h"
#include "ui/screens/screen_events.h"
#include "ui/states/window_state.h"
#include "ui/windows/fade_screen.h"
#include "ui/windows/ui_service.h"

namespace game::collection {
namespace {

class MetaCardsState final : public WindowState<MetaCardsUIWindow, IMetaCardsState> {
 public:
  MetaCardsState(std::shared_ptr<Resolver> resolver, std::shared_ptr<IUIInputActions> inputActions)
      : WindowState(std::move(resolver)), _inputActions(std::move(inputActions)) {}

 private:
  Task<> Prepare(EmptyPayloadType) override {
    co_await NextFrame();  // The window and its cards are made in a frame each.
    // The weak pointer keeps the window's callback from holding the state alive, and from calling
    // one that is gone.
    Window->SetUp(&_inputActions->ScrollAction(), [state = std::weak_ptr(SharedOf(this))](const std::string& eventId) {
      if (const auto self = state.lock()) self->GoToEvents(eventId);
    });
    Listen(Window->OnGoToNationInfo(),
           [this](protomodel::cards::Nation nation) { RunChild(GoTo<INationInfoState>(Services, nation)).Forget(); });
    Hold(MetaServer::Listen<NationLevelGainedEvent>(this, [this](const auto& event) { OnNationLevelGained(event); }));
  }

  Task<> Show() override {
    co_await WindowState::Show();
    // Set only after the window has been shown, so that a state stopped earlier doesn't save.
    _wasShown = true;
    co_await UIService::RaiseEventAsync(UIService::GetEvent<MetaCardsOpened>());
    ReportButtonClick(UIElementId::MainMenu_TroopsManagementBtn);
  }

  bool OnRequest(InstructionPtr instruction) override {
    // The next state would show the window that this one is still closing.
    if (instruction->GetTypeOfState() == Type::Of<IMetaCardsState>()) return true;
    // Hide doesn't get the instruction, so the kind of target is noted here for it.
    _leadsToUnit = instruction->GetTypeOfState() == Type::Of<IUnitInfoState>();
    return WindowState::OnRequest(instruction->DontAwaitStopAndDispose());
  }

  Task<> Hide() override {
    if (_wasShown) co_await Window->SaveCurrentDeck();  // otherwise it still has those of the last visit
    // Declared outside of the block so that it lives until the end of Hide: the cover is taken
    // away only after the window has been hidden.
    Subscription uncover;
    if (_leadsToUnit) {  // The camp would be seen for a moment.
      co_await UIFadeScreen::Instance()->Show().Ended();
      uncover = UIFadeScreen::HideAtEnd();
    }
    co_await WaitUntil([] { return !UIService::IsBusy(); });
    co_await WindowState::Hide();
  }

  // Goes through OnRequest like a request from elsewhere, so that _leadsToUnit is set for this
  // target too.
  void GoToEvents(const std::string& eventId) {
    OnRequest(GoTo<IInGameEventsState>(
        Services, {.GameEventsUIWindowMode = InGameEventsUIWindowMode::Other, .ActiveEventId = eventId}));
  }

  void OnNationLevelGained(const NationLevelGainedEvent& event) {
    End(GoTo<INationLevelUpState>(Services, {event.nation, event.startLevel, event.finalLevel})->IgnoreInHistory());
  }

  const std::shared_ptr<IUIInputActions> _inputActions;
  bool _wasShown = false;
  bool _leadsToUnit = false;
};

}  // namespace

void RegisterTroops(ContainerBuilder& builder) {
  RegisterController<MetaCardsState>(builder);
  ComponentClasses::Register<MetaCardsUIWindow, CardCollectionScreen, DeckView, DeckSwitcher, DeckSwitch, InventoryView,
                             SortButton, NationSwitcher, NationSwitch>();
}

}  // namespace game::collection
