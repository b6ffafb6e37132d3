/*
 * Offers the ways into a custom match and registers their screens in the container. The player
 * chooses training against the computer, a room of his own for two or four, or the search for a
 * room by its number. A choice ends the controller with an instruction for the next state, so the
 * screens don't open each other themselves. In the search the view passes on the trimmed text and
 * the state decides whether it is a valid number; the state disables the submit button, and typing
 * enables it again.
 */
#include "features/custom_match/custom_match.h"

#include <unicode/uchar.h>
#include <unicode/unistr.h>

#include "features/custom_match/custom_match_views.h"
#include "features/custom_match/custom_matches_hub_state.h"
#include "features/team_hub/modes/start_preparations.h"
#include "meta/server/meta_server.h"
#include "platform/core/text.h"
#include "platform/ui/input_field.h"
#include "ui/states/basic_view_state.h"
#include "ui/states/overlay_state.h"
#include "ui/windows/register_screen.h"

namespace game::custom_match {

class IFindCustomMatchByRoomIdView : public Implements<IUISystem> {
 public:
  Event<const std::string&> OnRoomEntered;
  virtual void EnableSubmitButton(bool isEnabled) = 0;
};

class FindCustomMatchByRoomIdView final : public RawLightUIWindow<FindCustomMatchByRoomIdView>,
                                          public Implements<IFindCustomMatchByRoomIdView> {
 public:
  void EnableSubmitButton(bool isEnabled) override { _submitButton->GetGameObject()->SetActive(isEnabled); }

  void Visit(Fields& fields) override {
    RawLightUIWindow::Visit(fields);
    fields("_roomIdInput", _roomIdInput);
    fields("_submitButton", _submitButton);
    fields("_extraCloseBtns", _extraCloseBtns);
  }

 protected:
  void OnAwake() override {
    using Self = FindCustomMatchByRoomIdView;
    RawLightUIWindow::OnAwake();
    _submitButton->Clicked.Subscribe(this, &Self::HandleSubmit);
    _roomIdInput->Submitted.Subscribe(this, &Self::OnSubmitted);
    _roomIdInput->ValueChanged.Subscribe(this, &Self::OnTyped);
    for (const auto& button : _extraCloseBtns) button->Clicked.Subscribe(this, &Self::InvokeBackButton);
  }

 private:
  void HandleSubmit() {
    // Button and keyboard both end here. Blanks around the id are cut off, and an empty field
    // raises nothing, so the button keeps its state.
    const auto id = Trimmed(_roomIdInput->GetText());
    if (!id.empty()) OnRoomEntered.Raise(std::string(id));
  }
  void OnSubmitted(const std::string&) { HandleSubmit(); }
  void OnTyped(const std::string&) { EnableSubmitButton(true); }  // after a number that couldn't be one

  Ref<InputField> _roomIdInput;
  Ref<Button> _submitButton;
  std::vector<Ref<Button>> _extraCloseBtns;
};

namespace {

// In the digits of any script.
bool IsValidRoomId(const std::string& text) {
  // length() counts UTF-16 units and not bytes: four Arabic-Indic digits take 8 bytes in UTF-8 but
  // count as 4. So 1234 and 12345 pass, 123 and 12a4 don't.
  const auto id = icu::UnicodeString::fromUTF8(text);
  return (id.length() == 4 || id.length() == 5) &&
         std::all_of(id.getBuffer(), id.getBuffer() + id.length(), &u_isdigit);
}

// An id that names no room makes that room, so two friends may agree on one.
class FindCustomMatchByRoomIdState final : public BasicViewState<IFindCustomMatchByRoomIdView>,
                                           public UseBackgroundAttribute {
 public:
  using Payload = EmptyPayloadType;

  FindCustomMatchByRoomIdState(std::shared_ptr<ISharedViewLoader<IFindCustomMatchByRoomIdView>> loader,
                               std::shared_ptr<IUIContainer> container, std::shared_ptr<Resolver> resolver)
      : BasicViewState(std::move(loader), std::move(container)), _resolver(std::move(resolver)) {}

 protected:
  Task<> SetInitialViewState(Ref<IFindCustomMatchByRoomIdView>, CancellationToken) override { return CompletedTask(); }
  void SubscribeOnInput(Ref<IFindCustomMatchByRoomIdView> view) override {
    Listen(view->OnRoomEntered, [this](const std::string& roomId) { FindRoom(roomId); });
  }

 private:
  void FindRoom(const std::string& roomId) {
    // A refused id disables the button and leaves the window open; the next change of the text
    // enables it through OnTyped.
    View->EnableSubmitButton(IsValidRoomId(roomId));
    // The player enters a number and no mode, so CustomPvpMode1X1 goes along with whatever id he
    // gives.
    if (IsValidRoomId(roomId))
      CompletionSource.TrySetResult(GoTo<ICustomMatchesHubState>(_resolver, {BattleMode::CustomPvpMode1X1, roomId}));
  }

  const std::shared_ptr<Resolver> _resolver;
};

// The first choice counts.
class CustomMatchSelectModeController final
    : public OverlayState<ICustomMatchModeSelectionView, ICustomMatchSelectModeController> {
 public:
  CustomMatchSelectModeController(std::shared_ptr<Resolver> resolver, team_hub::StartPreparationHandlers preparations)
      : OverlayState(std::move(resolver)), _preparations(std::move(preparations)) {}

 private:
  Task<> Prepare(EmptyPayloadType) override {
    const auto profile = MetaServer::Profile();
    const auto config = MetaServer::Config();
    // Two against two has to be both visible and available for this player. The custom room
    // follows the rule of the ordinary PvpMode2X2 here.
    Window->Set2Vs2ModeActive(profile->IsBattleModeVisible(BattleMode::PvpMode2X2, *config) &&
                              profile->IsBattleModeAvailable(BattleMode::PvpMode2X2, *config));
    // The listener can't wait for a coroutine, so ChooseTraining runs on by itself and ends the
    // controller when it has a next state.
    Listen(Window->OnVsAIClick, [this] { ChooseTraining().Forget(); });
    Listen(Window->On1Vs1Click, [this] { OpenRoom(BattleMode::CustomPvpMode1X1); });
    Listen(Window->On2Vs2Click, [this] { OpenRoom(BattleMode::CustomPvpMode2X2); });
    Listen(Window->OnFindGameClick, [this] { End(GoTo<FindCustomMatchByRoomIdState>(Services)); });
    return CompletedTask();
  }
  void OnCloseClick() override { End(StateMachineInstruction::None); }

  void OpenRoom(BattleMode mode) { End(GoTo<ICustomMatchesHubState>(Services, {mode})); }

  Task<> ChooseTraining() {
    auto next =
        co_await team_hub::PrepareStart(BattleMode::AiMode1X1, _preparations, Resources(), Children(), UntilStop());
    // None means that the preparations led to no start. The selection then stays open for another
    // choice.
    if (next != StateMachineInstruction::None) End(std::move(next));
  }

  const team_hub::StartPreparationHandlers _preparations;
};

}  // namespace

void RegisterCustomMatches(ContainerBuilder& builder) {
  RegisterCustomMatchViews(builder);
  // One model for the whole container, so that whoever asks for it sees the same room.
  builder.Register<CustomMatchRoomModel>(Lifetime::Singleton);
  RegisterController<CustomMatchSelectModeController>(builder);
  RegisterController<CustomMatchesHubState>(builder);
  RegisterScreen<FindCustomMatchByRoomIdState, FindCustomMatchByRoomIdView, IFindCustomMatchByRoomIdView>(builder);
}

}  // namespace game::custom_match
