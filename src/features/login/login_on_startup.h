#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "features/login/social_accounts.h"
#include "platform/scene/component.h"
#include "platform/tasks/async_event.h"
#include "platform/tasks/completion_source.h"
#include "platform/tasks/frame_loop.h"

namespace game {
class CanvasGroup;
class UIButton;
}  // namespace game

namespace game::login {

// One network: its sign-in, or the word that the account is bound to it.
class UISocialLoginButton final : public Component {
 public:
  AsyncEvent<SocialNetworkType> OnClick;

  void UpdateState();  // hidden where the client lacks the network
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  Task<> SignIn() { return OnClick.Raise(_network); }

  Ref<GameObject> _loggedState;
  Ref<UIButton> _signIn;
  SocialNetworkType _network{};
};

// Asks on the loading screen how a new player wants to have his account.
class UISocialLoginOnStartup final : public Component {
 public:
  Task<> WaitForSocialLoginDecision();
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  Task<> OnSocialLogin(SocialNetworkType network);
  void ShowWarning(bool isShown);
  void OpenPrivacyPolicy();
  void OpenTermsOfService();
  void AskGuest() { ShowWarning(true); }
  void StayOnChoice() { ShowWarning(false); }
  void ConfirmGuest();
  void ReportChoice();

  Ref<CanvasGroup> _canvasGroup;
  std::vector<Ref<UISocialLoginButton>> _networks;
  Ref<UIButton> _guestLogin;
  Ref<UIButton> _privacy;
  Ref<UIButton> _tos;
  Ref<GameObject> _choice;
  Ref<GameObject> _guestWarning;
  Ref<UIButton> _guestConfirm;
  Ref<UIButton> _guestCancel;
  TaskCompletionSource<> _decision;
  std::optional<GameTime::Duration> _choiceStart;  // absent once the player has chosen
};

// Ends with a sign-in, or when the player plays as a guest.
Task<> WaitForSocialLoginDecision();

}  // namespace game::login
