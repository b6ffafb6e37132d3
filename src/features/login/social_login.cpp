/*
 * Lets the player bind his account to a social network and, when that network already has another
 * account, choose between the two. A tap on a network button travels as an event from the window
 * to SocialLoginState, which locks the window, signs in to the network and asks the backend to
 * bind its credential. On a conflict it runs MultipleAccountState above itself and reads the
 * answer from a flag that both share.
 */
#include "features/login/social_login.h"

#include "features/login/code_link.h"
#include "features/login/login.h"
#include "features/login/login_on_startup.h"
#include "features/login/social_accounts.h"
#include "framework/controllers_tree/controllers_tree.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "meta/server/meta_server.h"
#include "net/auth/authenticator.h"
#include "net/service/service_manager.h"
#include "platform/ui/label.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "ui/profile/player_portrait_controller.h"
#include "ui/states/overlay_state.h"
#include "ui/states/run_above.h"
#include "ui/windows/register_screen.h"

namespace game::login {

using protomodel::player::Profile;
using protomodel::social::SocialNetworkBindResult;

class ISocialLoginWindow : public Implements<IUISystem> {
 public:
  Event<SocialNetworkType> OnNetworkChosen;
  virtual void UpdateButtons() = 0;
  virtual void SetInteractable(bool isInteractable) = 0;
};

class SocialLoginUIWindow final : public RawLightUIWindow<SocialLoginUIWindow>, public Implements<ISocialLoginWindow> {
 public:
  void UpdateButtons() override {
    for (const auto& network : _networks) network->UpdateState();
  }
  void SetInteractable(bool isInteractable) override { _controls->SetInteractable(isInteractable); }
  void Visit(Fields& fields) override {
    RawLightUIWindow::Visit(fields);
    fields("_controls", _controls);
    fields("_networks", _networks);
  }

 protected:
  void OnAwake() override {
    RawLightUIWindow::OnAwake();
    for (const auto& network : _networks) network->OnClick.Subscribe(this, &SocialLoginUIWindow::Choose);
  }

 private:
  Task<> Choose(SocialNetworkType network) {
    OnNetworkChosen.Raise(network);
    return CompletedTask();
  }

  Ref<CanvasGroup> _controls;
  std::vector<Ref<UISocialLoginButton>> _networks;
};

// One of the accounts that the player can go on with.
class UIMultipleAccountsPopupItem final : public Component {
 public:
  void Set(const Profile& profile) {
    const auto& game = profile.gameInfo.OrEmpty();
    _playerIcon->SetUp(profile);
    _nickname->SetUp(profile.Name());
    SetText(_rating, profile.RatingTotalCurrent());
    SetText(_battles, game.battlesWon + game.battlesLost);
  }
  void Visit(Fields& fields) override {
    fields("_playerIcon", _playerIcon);
    fields("_nickname", _nickname);
    fields("_rating", _rating);
    fields("_battles", _battles);
  }

 private:
  Ref<PlayerPortraitController> _playerIcon;
  Ref<PlayerNameController> _nickname;
  Ref<Label> _rating;
  Ref<Label> _battles;
};

class IMultipleAccountsWindow : public Implements<IUISystem> {
 public:
  Event<bool> OnChosen;  // whether it is the other account
  virtual void ShowAccounts(const Profile& own, const Profile& other) = 0;
};

class MultipleAccountsUIWindow final : public RawLightUIWindow<MultipleAccountsUIWindow>,
                                       public Implements<IMultipleAccountsWindow> {
 public:
  // The own account goes first and the other second. The buttons wired in OnAwake rely on this
  // order, as the first reports false and the second true.
  void ShowAccounts(const Profile& own, const Profile& other) override {
    _account1->Set(own);
    _account2->Set(other);
  }
  void Visit(Fields& fields) override {
    RawLightUIWindow::Visit(fields);
    fields("_account1", _account1);
    fields("_account2", _account2);
    fields("_selectAccount1", _selectAccount1);
    fields("_selectAccount2", _selectAccount2);
  }

 protected:
  void OnAwake() override {
    RawLightUIWindow::OnAwake();
    _selectAccount1->Clicked.Subscribe(this, &MultipleAccountsUIWindow::ChooseOwn);
    _selectAccount2->Clicked.Subscribe(this, &MultipleAccountsUIWindow::ChooseOther);
  }

 private:
  void ChooseOwn() { OnChosen.Raise(false); }
  void ChooseOther() { OnChosen.Raise(true); }

  Ref<UIMultipleAccountsPopupItem> _account1;
  Ref<UIMultipleAccountsPopupItem> _account2;
  Ref<UIButton> _selectAccount1;
  Ref<UIButton> _selectAccount2;
};

namespace {

// The state takes this by value, so the flag sits behind a shared pointer: what the state writes
// there is seen through the copy that BindProfileToNetwork keeps.
struct MultipleAccountStatePayload {
  std::shared_ptr<Profile> profile;  // of the other account
  std::shared_ptr<bool> wantsOther;  // what the player has chosen; closing the window keeps his account
};

// Accounts from before portraits are shown with the first one.
void ModifyNotMigratedProfile(Profile& profile) {
  auto& customization = profile.customization.Set();
  // Both must be chosen for the profile to stay as it is: one with an avatar but no frame loses
  // that avatar to the config's first as well, if the config has one.
  if (!customization.avatars.OrEmpty().selected.empty() && !customization.frames.OrEmpty().selected.empty()) return;
  const auto& avatars = MetaServer::Config()->profileAvatars;
  if (!avatars.empty()) customization.avatars.Set().selected = avatars.begin()->first;
  customization.frames = protomodel::customization::AppearanceCollection{};
  customization.frames->selected = "Frame0";
}

class MultipleAccountState final
    : public OverlayState<IMultipleAccountsWindow, IStateController<MultipleAccountStatePayload>> {
 public:
  using OverlayState::OverlayState;

 private:
  Task<> Prepare(MultipleAccountStatePayload payload) override {
    // A copy, because the portrait filled in next is for display and must not reach the profile
    // that the payload shares.
    auto other = *payload.profile;
    ModifyNotMigratedProfile(other);
    Window->ShowAccounts(*MetaServer::Profile(), other);
    Listen(Window->OnChosen, [this, payload](bool isOther) {
      *payload.wantsOther = isOther;
      End(StateMachineInstruction::GoBack);
    });
    return CompletedTask();
  }
};

class SocialLoginState final : public OverlayState<ISocialLoginWindow, IStateController<>> {
 public:
  using OverlayState::OverlayState;

 private:
  Task<> Prepare(EmptyPayloadType) override {
    Window->UpdateButtons();
    // The handler doesn't wait for the task. LogIn locks the window first, which keeps a second
    // tap from starting another sign-in meanwhile.
    Listen(Window->OnNetworkChosen, [this](SocialNetworkType network) { LogIn(network).Forget(); });
    return CompletedTask();
  }

  Task<> LogIn(SocialNetworkType network) {
    const auto view = Window;
    view->SetInteractable(false);
    // Runs on leaving the coroutine, whether the sign-in worked or not, and refreshes the buttons
    // since the bound network may have changed. The window may be gone by then, hence the check.
    const Subscription unlock([view] {
      if (!view) return;
      view->UpdateButtons();
      view->SetInteractable(true);
    });
    // The backend is asked once the network has signed the player in. False from either step
    // leaves the window open for another try.
    if (co_await SocialAccountUtils::Authenticate(network, false) && co_await BindProfileToNetwork(network))
      End(StateMachineInstruction::GoBack);
  }

  // Whether there is nothing left to do here.
  Task<bool> BindProfileToNetwork(SocialNetworkType network) {
    // Read before UpdateBoundNetwork replaces it, for the sign-out of the former network needs the
    // old value.
    const auto before = SocialAccountUtils::BoundNetworkType();
    const auto answer = co_await MetaServer::BindSocialNetwork(co_await SocialAccountUtils::GetCredential(network));
    if (!answer) co_return false;
    if (answer->result == SocialNetworkBindResult::Success) {
      // Binding to the same network again must not sign out of the account that has just been
      // bound.
      if (before && *before != network) SocialAccountUtils::LogOut(*before);
      SocialAccountUtils::UpdateBoundNetwork(answer->boundNetwork.OrEmpty());
      co_return true;
    }
    // There is nothing to choose when the network belongs to this very player, and nothing to show
    // without the other profile. These cases and the remaining failures keep the login window
    // open.
    if (answer->result != SocialNetworkBindResult::AlreadyBound || MetaServer::Profile()->Id() == answer->playerId ||
        !answer->profile)
      co_return false;

    const MultipleAccountStatePayload choice{answer->profile.Hold(), std::make_shared<bool>(false)};
    // Returns when the choice is over. The flag starts as false, so a window closed without a
    // button counts as keeping the own account.
    co_await RunOver<MultipleAccountState>(choice);
    if (*choice.wantsOther) co_return co_await SwitchAccount(answer->playerId, answer->secret);
    // Authenticate has signed in to a network account that is bound elsewhere. It is let go, and
    // true closes the login window although nothing was bound.
    SocialAccountUtils::LogOut(network);
    co_return true;
  }
};

}  // namespace

Task<> OpenSocialLogin() { return RunAbove<SocialLoginState>(); }

void RegisterSocialLogin(ContainerBuilder& builder) {
  ComponentClasses::Register<UISocialLoginButton, UISocialLoginOnStartup, UIMultipleAccountsPopupItem>();
  RegisterScreen<SocialLoginState, SocialLoginUIWindow, ISocialLoginWindow>(builder);
  RegisterScreen<MultipleAccountState, MultipleAccountsUIWindow, IMultipleAccountsWindow>(builder);
}

}  // namespace game::login
