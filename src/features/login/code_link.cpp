/*
 * Moves a player to an account by means of a short code. One screen requests a code and shows it.
 * Another takes a code, has the server activate it and signs in to the account named in the
 * answer, asking first if the present account might be lost. On desktop a newly created account
 * gets a question at startup, which leads to the code entry or to a suggestion. The states reach
 * their windows through view interfaces, and RegisterCodeLink ties the two together. Signing in
 * goes through SwitchAccount, which reconnects with other credentials.
 */
#include "features/login/code_link.h"

#include <algorithm>

#include "features/login/login.h"
#include "features/login/social_accounts.h"
#include "framework/controllers_tree/controllers_tree.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/localisation/localized_time.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/runners/controller_runner_decorators.h"
#include "framework/services/platform_utils.h"
#include "framework/state_machine/state_runner.h"
#include "framework/time/time_service.h"
#include "meta/server/meta_server.h"
#include "net/auth/authenticator.h"
#include "net/service/service_manager.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/one_at_a_time.h"
#include "platform/ui/input_field.h"
#include "protomodel/player/profile.h"
#include "ui/input/ui_input_actions.h"
#include "ui/popups/confirmation.h"
#include "ui/popups/loading_screen.h"
#include "ui/popups/something_went_wrong.h"
#include "ui/popups/waiting_screen.h"
#include "ui/routes/social.h"
#include "ui/states/overlay_state.h"
#include "ui/states/run_above.h"
#include "ui/windows/register_screen.h"
#include "ui/windows/ui_input_controller.h"

namespace game::login {

// All that the state needs of its window, so that it knows nothing of labels or fields.
class IGenerateCodeLinkView : public Implements<IUISystem> {
 public:
  virtual void ShowCodeLink(const std::string& codeLink) = 0;
  virtual void ShowExpireIn(TimeSpan expireIn) = 0;
};

class GenerateCodeLinkView final : public RawLightUIWindow<GenerateCodeLinkView>,
                                   public Implements<IGenerateCodeLinkView> {
 public:
  void ShowCodeLink(const std::string& codeLink) override { _codeLinkText->SetText(codeLink); }
  void ShowExpireIn(TimeSpan expireIn) override { _expireInText->SetText(GetLocalizedTime(expireIn)); }
  void Visit(Fields& fields) override {
    RawLightUIWindow::Visit(fields);
    fields("_codeLinkText", _codeLinkText);
    fields("_expireInText", _expireInText);
  }

 private:
  Ref<Label> _codeLinkText;
  Ref<Label> _expireInText;
};

// The window raises the event only for a code of full length, so the listener needn't check that
// again.
class ICodeLinkInputView : public Implements<IUISystem> {
 public:
  Event<const std::string&> OnInputCode;  // in capitals
  virtual void ActivateInputField() = 0;
};

class CodeLinkInputView final : public RawLightUIWindow<CodeLinkInputView>, public Implements<ICodeLinkInputView> {
 public:
  void ActivateInputField() override { _codeInput->Focus(); }
  void Visit(Fields& fields) override {
    RawLightUIWindow::Visit(fields);
    fields("_codeInput", _codeInput);
    fields("_confirmCodeButton", _confirmCodeButton);
  }

 protected:
  void OnAwake() override {
    RawLightUIWindow::OnAwake();
    _codeInput->SetCharacterLimit(static_cast<int>(kCodeLength));
    _codeInput->ValueChanged.Subscribe(this, &CodeLinkInputView::OnChanged);
    _codeInput->Submitted.Subscribe(this, &CodeLinkInputView::OnSubmitted);
    _confirmCodeButton->Clicked.Subscribe(this, &CodeLinkInputView::Confirm);
    // The field starts without a full code, so the button stays hidden until OnChanged counts
    // enough characters.
    _confirmCodeButton->GetGameObject()->SetActive(false);
  }

 private:
  static constexpr std::size_t kCodeLength = 6;

  // Only letters and digits stay.
  void OnChanged(const std::string& text) {
    auto code = text;
    // The character is taken as unsigned because std::isalnum is undefined for negative values,
    // which bytes of non-ASCII text can have.
    std::erase_if(code, [](unsigned char c) { return !std::isalnum(c); });
    // Counts what is left after the removal: "AB-12C" has six characters but only five that stay,
    // so the button is hidden.
    _confirmCodeButton->GetGameObject()->SetActive(code.size() == kCodeLength);
    // Text that is already in order isn't set again, so a change event raised by SetText would
    // find nothing more to do and the calls would end.
    if (code != text) _codeInput->SetText(code);
  }
  void OnSubmitted(const std::string&) { Confirm(); }
  // Reached from the button and from submitting the field. The latter works even while the button
  // is hidden, so the length is checked here too. Letters are raised by their distance in ASCII,
  // so "ab12cd" is passed on as "AB12CD".
  void Confirm() {
    auto code = _codeInput->GetText();
    for (auto& c : code)
      if (c >= 'a' && c <= 'z') c = static_cast<char>(c - 'a' + 'A');
    if (code.size() == kCodeLength) OnInputCode.Raise(code);
  }

  Ref<InputField> _codeInput;
  Ref<UIButton> _confirmCodeButton;
};

class IOldOrNewUserView : public Implements<IUISystem> {
 public:
  Event<> OnOldUser;
  Event<> OnNewUser;
};

class OldOrNewUserView final : public RawLightUIWindow<OldOrNewUserView>, public Implements<IOldOrNewUserView> {
 public:
  void Visit(Fields& fields) override {
    RawLightUIWindow::Visit(fields);
    fields("_oldUserButton", _oldUserButton);
    fields("_newUserButton", _newUserButton);
  }

 protected:
  void OnAwake() override {
    RawLightUIWindow::OnAwake();
    // The clicks are passed on as the interface's events, so the state can listen without knowing
    // the buttons.
    _oldUserButton->Clicked.PassTo(this, OnOldUser);
    _newUserButton->Clicked.PassTo(this, OnNewUser);
  }

 private:
  Ref<UIButton> _oldUserButton;
  Ref<UIButton> _newUserButton;
};

class ISuggestInstallMobileView : public Implements<IUISystem> {
 public:
  Event<> OnContinueClick;
};

class SuggestInstallMobileView final : public RawLightUIWindow<SuggestInstallMobileView>,
                                       public Implements<ISuggestInstallMobileView> {
 public:
  void Visit(Fields& fields) override {
    RawLightUIWindow::Visit(fields);
    fields("_continueButton", _continueButton);
  }

 protected:
  void OnAwake() override {
    RawLightUIWindow::OnAwake();
    _continueButton->Clicked.PassTo(this, OnContinueClick);
  }

 private:
  Ref<UIButton> _continueButton;
};

namespace {

// Declared ahead of its definition because the logger takes it as its type.
class SignInWithCodeLinkState;
const LoggerOf<SignInWithCodeLinkState> s_log;

constexpr auto kFeatureFlag = "feature_codeLink_enabled";
constexpr std::chrono::minutes kNewAccountAge{2};
// Only shown to the player. It isn't sent with the request for a code.
constexpr std::chrono::minutes kCodeLinkLifetime{15};

// The limit itself still counts as new: an account made 120 seconds ago is new, one made 121
// seconds ago is not. A creation time of 0 would lie in 1970 and count as old.
bool IsNewAccount(Resolver& services) {
  const auto created = FromEpochMilli(MetaServer::Profile()->info.OrEmpty().created);
  return services.Resolve<ITimeService>()->GetCurrentUtcTime() - created <= kNewAccountAge;
}

class GenerateNewCodeLinkState final : public OverlayState<IGenerateCodeLinkView, IStateController<>> {
 public:
  using OverlayState::OverlayState;

 private:
  Task<> Prepare(EmptyPayloadType) override {
    Window->ShowExpireIn(kCodeLinkLifetime);
    // Holds the place of the six characters until the answer comes.
    Window->ShowCodeLink("- - - - - -");
    // Not awaited, so that the window opens at once while the request is under way.
    ShowCode().Forget();
    return CompletedTask();
  }

  // Without an answer the place stays empty.
  Task<> ShowCode() {
    const auto code = co_await MetaServer::CreateCodeLink();
    // The player may have closed the window during the request, and then there is nothing to write
    // to.
    if (IsOpen()) Window->ShowCodeLink(code.value_or(""));
  }
};

// Opened with the id of an account that nobody has played yet, if the present one may be that.
class SignInWithCodeLinkState final : public OverlayState<ICodeLinkInputView, IStateController<std::string>> {
 public:
  SignInWithCodeLinkState(std::shared_ptr<Resolver> resolver, std::shared_ptr<ISocialWindows> windows)
      : OverlayState(std::move(resolver)), _windows(std::move(windows)) {}

 private:
  Task<> Prepare(std::string unplayedAccount) override {
    _unplayedAccount = std::move(unplayedAccount);
    Listen(Window->OnInputCode, [this](const std::string& code) { TryLoginWithCode(code).Forget(); });
    return CompletedTask();
  }
  void OnShown() override { Window->ActivateInputField(); }

  Task<> TryLoginWithCode(std::string code) {
    // Lets one attempt through at a time. A code confirmed while another is being handled is
    // dropped, and the turn is given back when this method ends, whichever way it does.
    const auto turn = _login.TryEnter();
    if (!turn) co_return;
    const auto answer = co_await Activate(std::move(code));
    // Without an answer the code may well be right.
    if (answer.result == rpc::ActivateCodeLinkResponse::Result::Failed)
      co_return _windows->ShowWarning(WarningPopupType::UniversalError).Forget();
    // The server did answer here, so the code itself is to blame, and the window stays open for
    // another one.
    if (answer.result != rpc::ActivateCodeLinkResponse::Result::Success)
      co_return TellOfFailure(SomethingWentWrongSeverity::WrongCodeLinkCode);
    // Perhaps only this device can sign in to the present account.
    const auto& present = MetaServer::Profile()->Id();
    // All four conditions must hold: the code leads to another account, the present one wasn't
    // handed over as unplayed, it is more than two minutes old, and no social network is bound to
    // it. An hour-old account without a network brings up the question, while the same account
    // with one is left without asking.
    const bool mayLoseAccount = answer.playerId != present && _unplayedAccount != present && !IsNewAccount(*Services) &&
                                !SocialAccountUtils::BoundNetworkType();
    // The question is opened only if the account may be lost. Declining leaves the code entry
    // open.
    if (mayLoseAccount && !co_await WantsToLeaveAccount()) co_return;
    const auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
    // Only a successful connection closes the window. After a failed one it stays, so that the
    // player can try again.
    if (co_await SwitchAccount(answer.playerId, answer.secret)) End(StateMachineInstruction::Exit);
  }

  // The code itself stays out of the log.
  static Task<Answered<rpc::ActivateCodeLinkResponse>> Activate(std::string code) {
    // Lives only as long as this method, so the waiting screen is already on its way out when the
    // caller shows a warning or a question.
    const auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
    auto answer = co_await MetaServer::ActivateCodeLink(std::move(code));
    s_log.Information("Code link activation: {0}", answer.result);
    co_return answer;
  }

  // The answer to accept is the one that costs nothing.
  Task<bool> WantsToLeaveAccount() {
    // Shared with the button's handler, which may outlive this coroutine. It starts as false, so
    // that closing the question in any other way keeps the account.
    const auto wants = std::make_shared<bool>(false);
    co_await RunOver<ConfirmationState>(
        {.TitleText = Translate("Login/LEAVE_ACCOUNT"),
         .ContentText = TranslateWith("Login/LEAVE_ACCOUNT_TEXT", MetaServer::Profile()->Name()),
         .AcceptButton = {Translate("Login/KEEP")},
         .CancelButton = ButtonConfig::Of("Login/SWITCH", [wants] { *wants = true; })});
    co_return *wants;
  }

  const std::shared_ptr<ISocialWindows> _windows;
  std::string _unplayedAccount;
  OneAtATime _login;
};

class SuggestToPlayMobileState final : public OverlayState<ISuggestInstallMobileView, IStateController<>> {
 public:
  using OverlayState::OverlayState;

 private:
  Task<> Prepare(EmptyPayloadType) override {
    Listen(Window->OnContinueClick, [this] { End(StateMachineInstruction::Exit); });
    return CompletedTask();
  }
};

// The question makes sense only where all three hold: a desktop build, the feature switched on,
// and an account too new to have been played much.
bool IsNewAccountOfDesktop(Resolver& services) {
  return services.Resolve<IPlatformUtils>()->IsStandalone() && IsCodeLinkActive() && IsNewAccount(services);
}

// Runs again each time that the player returns to the question, because he may have signed in to another account.
class FirstTimeStandaloneAuthState final
    : public OverlayState<IOldOrNewUserView, IStateController<>, IOnDemandController<InstructionPtr>> {
 public:
  using OverlayState::OverlayState;

  // Asked before each run. Once the player has signed in to an older account this is false, the
  // window doesn't open, and the default result leaves the machine.
  bool ShouldControllerRun() override { return IsNewAccountOfDesktop(*Services); }
  InstructionPtr GetDefaultResult() override { return StateMachineInstruction::Exit; }

 private:
  Task<> Prepare(EmptyPayloadType) override {
    Listen(Window->OnOldUser, [this] {
      // The account is known to be new at this moment, so its id is handed on as unplayed. Finding
      // and typing a code may take longer than two minutes, after which IsNewAccount alone would
      // say no and the player would be warned about losing an empty account.
      const std::string account = MetaServer::Profile()->Id();
      End(GoTo<SignInWithCodeLinkState>(Services, account)->DontAwaitStopAndDispose());
    });
    Listen(Window->OnNewUser, [this] { End(GoTo<SuggestToPlayMobileState>(Services)->DontAwaitStopAndDispose()); });
    return CompletedTask();
  }
  void OnCloseClick() override {}  // it wants an answer
};

}  // namespace

bool IsCodeLinkActive() { return GlobalServices::Get<IFeatureFlags>()->IsActive(kFeatureFlag); }
void ShowCodeLink() { RunAbove<GenerateNewCodeLinkState>().Forget(); }
void EnterCodeLink() { RunAbove<SignInWithCodeLinkState>().Forget(); }

// Each state is registered with its window and with the interface through which it sees that
// window, so the three types in a row must belong together.
void RegisterCodeLink(ContainerBuilder& builder) {
  RegisterScreen<GenerateNewCodeLinkState, GenerateCodeLinkView, IGenerateCodeLinkView>(builder);
  RegisterScreen<SignInWithCodeLinkState, CodeLinkInputView, ICodeLinkInputView>(builder);
  RegisterScreen<FirstTimeStandaloneAuthState, OldOrNewUserView, IOldOrNewUserView>(builder);
  RegisterScreen<SuggestToPlayMobileState, SuggestInstallMobileView, ISuggestInstallMobileView>(builder);
}

// Returns at once unless the account is a new one on desktop. Otherwise it takes the loading
// screen away, runs the question in a state machine of its own until that exits, and puts the
// loading screen back. It has to set up the popups and the keys itself, because the lobby isn't
// running yet.
Task<> AskForOldAccount(Resolver& services, CancellationToken token) {
  if (!IsNewAccountOfDesktop(services)) co_return;
  // Keeps the resolver alive through all the waits below.
  const auto resolver = SharedOf(&services);
  co_await UIServiceCritical::Hide<LoadingScreenMainUIWindowCritical>(true);
  CancellationTokenSource end;  // before the root state runs, popups need a runner
  // Started here but awaited only at the end, so that popups can open while the question is on the
  // screen.
  const auto popups = RunToDispose(ControllersTreeBootstrap::Create<EmptyPayloadType, EmptyPayloadType>(
                                       New<StateRunnerController>(resolver->Resolve<IStateRunner>())),
                                   {}, end.Token());
  const auto machine = ControllersTreeBootstrap::Create<StateMachinePayload, InstructionPtr>(
      resolver->Resolve<StateMachineController>(), New<CustomControllerSettings>(resolver));
  const auto keys = resolver->Resolve<IUIInputActions>();
  keys->Enable();
  const Subscription disable([keys] { keys->Disable(); });  // The lobby knows when newcomers get them.
  // Kept in a variable because the key is listened to only as long as the subscription lives.
  const auto closeKey = keys->OnCloseWindow(&PressCloseKeyOfTopWindow);
  co_await RunToDispose(machine, StateMachinePayload(GoTo<FirstTimeStandaloneAuthState>(resolver)), token);
  // The runner of the popups is ended through this token, so the cancellation must come before the
  // wait for it.
  end.Cancel();
  co_await popups;
  co_await UIServiceCritical::Show<LoadingScreenMainUIWindowCritical>(true);
}

void TellProfileOfPlatform(Resolver& services) {
  const auto platform = services.Resolve<ServiceManager>()->GetAuthenticator()->GetClientInfo().platform;
  // Compared first, so that an unchanged platform causes no edit of the profile.
  if (MetaServer::Profile()->clientInfo.OrEmpty().platform != platform)
    MetaServer::ModifyClientInfo([&](auto& clientInfo) { clientInfo.platform = platform; });
}

// The order matters. Edits are saved while the connection still belongs to the former player, and
// the credentials are changed before connecting, so that the new connection uses them. The result
// is false if no connection was made.
Task<bool> SwitchAccount(std::string playerId, std::string secret) {
  co_await MetaServer::SavePendingEdits();  // what the former player has just seen
  GlobalServices::Get<ServiceManager>()->GetAuthenticator()->ChangeAuthenticationData(playerId, secret);
  MetaServer::Disconnect();
  co_await NextFrame();
  co_return (co_await MetaServer::Connect()).isConnected;
}

}  // namespace game::login
