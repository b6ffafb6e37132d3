/*
 * Shows the choice of a sign-in on the loading screen and holds up its caller until the player has
 * decided. A network's button raises OnClick with its network, and the screen answers with an
 * attempt to sign in. Its success, or the confirmed wish to play as a guest, completes _decision,
 * for which WaitForSocialLoginDecision waits. The guest sees a warning first and can go back from
 * it.
 */
#include "features/login/login_on_startup.h"

#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "platform/device/application.h"
#include "platform/ui/canvas.h"
#include "services/settings/settings_controller.h"
#include "telemetry/metrics/loading_funnel.h"
#include "ui/popups/loading_screen.h"
#include "ui/widgets/button.h"

namespace game::login {

void UISocialLoginButton::OnWake() {
  _signIn->ClickedAsync.Subscribe(this, &UISocialLoginButton::SignIn);
  UpdateState();
}

void UISocialLoginButton::UpdateState() {
  // Without a bound network the optional is empty and equals no network, so isBound is false.
  const bool isBound = SocialAccountUtils::BoundNetworkType() == _network;
  SetVisible(_loggedState, isBound);
  // A network that is neither bound nor available shows nothing at all.
  SetVisible(_signIn, !isBound && SocialAccountUtils::IsAvailable(_network));
}

void UISocialLoginButton::Visit(Fields& fields) {
  fields("_loggedState", _loggedState);
  fields("_signIn", _signIn);
  fields("_network", _network);
}

Task<> WaitForSocialLoginDecision() {
  const auto screen = UIServiceCritical::Get<LoadingScreenMainUIWindowCritical>();
  return screen->GetComponentInChildren<UISocialLoginOnStartup>(true)->WaitForSocialLoginDecision();
}

void UISocialLoginOnStartup::OnWake() {
  using Self = UISocialLoginOnStartup;
  for (const auto& network : _networks) network->OnClick.Subscribe(this, &Self::OnSocialLogin);
  _guestLogin->Clicked.Subscribe(this, &Self::AskGuest);
  _guestConfirm->Clicked.Subscribe(this, &Self::ConfirmGuest);
  _guestCancel->Clicked.Subscribe(this, &Self::StayOnChoice);
  _privacy->Clicked.Subscribe(this, &Self::OpenPrivacyPolicy);
  _tos->Clicked.Subscribe(this, &Self::OpenTermsOfService);
}

// Without any network to sign in with there is nothing to choose.
Task<> UISocialLoginOnStartup::WaitForSocialLoginDecision() {
  if (!SocialAccountUtils::IsAnyAvailable()) co_return;
  GlobalServices::Get<ILoadingFunnelStageSetter>()->SetCurrentStage(LoadingFunnelStage::LoginChoosing);
  SetVisible(this, true);
  // Begins with the choice, whatever the scene shows at first.
  ShowWarning(false);
  _choiceStart = GameTime::SinceStart();
  co_await _decision.Task();
  SetVisible(this, false);
}

// After a failure the player may try again, or play as a guest.
Task<> UISocialLoginOnStartup::OnSocialLogin(SocialNetworkType network) {
  ReportChoice();
  // Blocks the whole screen during the attempt, so that neither a second network nor the guest's
  // button can be pressed meanwhile.
  _canvasGroup->SetInteractable(false);
  // Unlocks the screen on every way out, a failure included. The component may be gone by then,
  // hence the check of self.
  const Subscription unlock([self = Ref(this)] {
    if (self) self->_canvasGroup->SetInteractable(true);
  });
  if (co_await SocialAccountUtils::Authenticate(network, false)) _decision.TrySetResult();
}

void UISocialLoginOnStartup::ConfirmGuest() {
  ReportChoice();
  _decision.TrySetResult();
}

// The first choice counts, also when its sign-in fails.
void UISocialLoginOnStartup::ReportChoice() {
  // Taking the start away makes every later call return at once. For a choice shown at 12 s and a
  // press at 15.5 s, 3500 ms are reported.
  const auto start = std::exchange(_choiceStart, std::nullopt);
  if (!start) return;
  const auto time = std::chrono::duration_cast<std::chrono::milliseconds>(GameTime::SinceStart() - *start);
  GlobalServices::Get<ILoadingFunnelStageSetter>()->AddTime(LoadingFunnelStage::UserChooseLoginOption, time.count());
}

void UISocialLoginOnStartup::ShowWarning(bool isShown) {
  // The choice and the warning take turns: one of them is hidden whenever the other is shown.
  SetVisible(_choice, !isShown);
  SetVisible(_guestWarning, isShown);
}

void UISocialLoginOnStartup::OpenPrivacyPolicy() {
  Application::OpenUrl(SettingsController::CompanyWebLinks()->privacyPolicy);
}

void UISocialLoginOnStartup::OpenTermsOfService() {
  Application::OpenUrl(SettingsController::CompanyWebLinks()->termsOfService);
}

void UISocialLoginOnStartup::Visit(Fields& fields) {
  fields("_canvasGroup", _canvasGroup, ".");
  fields("_networks", _networks);
  fields("_guestLogin", _guestLogin);
  fields("_privacy", _privacy);
  fields("_tos", _tos);
  fields("_choice", _choice);
  fields("_guestWarning", _guestWarning);
  fields("_guestConfirm", _guestConfirm);
  fields("_guestCancel", _guestCancel);
}

}  // namespace game::login
