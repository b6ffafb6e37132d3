/*
 * Joins the phone's settings widgets to the services that hold the values. The sound panel reads
 * its values once on waking and from then on writes each change straight through. The main widget
 * wires its buttons on waking and shows the present state when it is enabled, when the profile
 * changes and after a social login. Its switches don't keep a state of their own: they are set
 * from the profile or from the notification controller.
 */
#include "features/settings/phone_settings.h"

#include "features/login/login.h"
#include "features/login/social_accounts.h"
#include "features/settings/company_pages.h"
#include "features/settings/settings_rows.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/http/analytic_tech_stream.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/core/enum_names.h"
#include "platform/localisation/localisation.h"
#include "platform/ui/label.h"
#include "platform/ui/slider.h"
#include "protomodel/player/profile.h"
#include "services/app/taptic_manager.h"
#include "services/notifications/notification_controller.h"
#include "services/notifications/notification_scheduler.h"
#include "services/settings/settings_controller.h"
#include "telemetry/analytics/battle_analytics.h"
#include "ui/widgets/switcher.h"
#include "ui/widgets/toggle_buttons.h"

namespace game::settings {
namespace {

// NewValue has to stay the first member, since the event is built as {isEnabled} and the name is
// left to its default.
struct LocalNotificationSettingsChangeEvent {
  bool NewValue = false;
  std::string Name = "localNotificationSettingsChange";
  void Visit(Fields& fields) {
    fields("name", Name);
    fields("newValue", NewValue);
  }
};

// Client info and its settings may each be absent from the profile, hence OrEmpty at both steps.
bool IsOfficerStyleOld() { return MetaServer::Profile()->clientInfo.OrEmpty().settings.OrEmpty().oldGeneralsEnabled; }

}  // namespace

void UISoundSettingsPanel::OnWake() {
  using Self = UISoundSettingsPanel;
  // The values go in silently and before the subscriptions, so that opening the panel doesn't
  // write them back as if the player had moved a slider.
  _musicSlider->SetValueSilently(SettingsController::MusicVol());
  _soundSlider->SetValueSilently(SettingsController::SfxVol());
  _musicSliderValue->SetText(PercentText(_musicSlider->Value()));
  _soundSliderValue->SetText(PercentText(_soundSlider->Value()));
  _musicSlider->ValueChanged.Subscribe(this, &Self::SetMusicVolume);
  _soundSlider->ValueChanged.Subscribe(this, &Self::SetSoundVolume);
  _vibratorSwitcher->SetState(TapticManager::TapticOn());
  _vibration->Clicked.Subscribe(this, &Self::SwitchVibration);
}

void UISoundSettingsPanel::SetMusicVolume(float volume) {
  SettingsController::SetMusicVolume(volume);
  _musicSliderValue->SetText(PercentText(volume));
}

void UISoundSettingsPanel::SetSoundVolume(float volume) {
  SettingsController::SetSfxVolume(volume);
  _soundSliderValue->SetText(PercentText(volume));
}

// Inverts the stored value, not the look of the switcher. With vibration on, isOn becomes false,
// vibrationOff is counted up by one, and the switcher is set to off after the value is saved.
void UISoundSettingsPanel::SwitchVibration() {
  const bool isOn = !TapticManager::TapticOn();
  auto& clicks = BattleAnalytics::BattleStats().buttonClicked;
  ++(isOn ? clicks.vibrationOn : clicks.vibrationOff);
  TapticManager::TapticOn().SetValue(isOn);
  TapticManager::TapticOn().Save();
  _vibratorSwitcher->SetState(isOn);
}

void UISoundSettingsPanel::Visit(Fields& fields) {
  fields("_musicSlider", _musicSlider);
  fields("_musicSliderValue", _musicSliderValue);
  fields("_soundSlider", _soundSlider);
  fields("_soundSliderValue", _soundSliderValue);
  fields("_vibration", _vibration);
  fields("_vibratorSwitcher", _vibratorSwitcher);
}

void UISettingsWidget::OnWake() {
  using Self = UISettingsWidget;
  // These actions are free functions and lambdas, not methods of the widget, so their
  // subscriptions are collected in _subscriptions and last as long as it does.
  const auto open = [this](Ref<UIButton> button, std::function<void()> action) {
    _subscriptions.push_back(button->Clicked.Subscribe(std::move(action)));
  };
  // Both account buttons start the same login; UpdateFromProfile shows at most one of them.
  const auto openSocialLogin = [this] { OpenSocialLogin().Forget(); };
  open(_linkAccountButton, openSocialLogin);
  open(_linkedAccountButton, openSocialLogin);
  open(_codeLinkGenerateButton, &login::ShowCodeLink);
  open(_codeLinkEnterButton, &login::EnterCodeLink);
  open(_supportButton, &OpenSupport);
  open(_termsButton, &OpenTermsOfService);
  open(_privacyButton, &OpenPrivacyPolicy);
  open(_deleteDataButton, &OpenDataDeletion);
  // Writing to support and deleting data both hang on HasSupport, as they do on the desktop's
  // account page.
  for (const auto& button : {_supportButton, _deleteDataButton}) SetVisible(button, HasSupport());
  const auto pages = SocialPages();
  // Buttons and pages are matched by index: page 0 goes to button 0, and so on. With fewer buttons
  // than pages, at() throws; surplus buttons simply get no action.
  for (std::size_t i = 0; i < pages.size(); ++i) open(_socialButtons.at(i), pages[i].second);

  _copyIdButton->Clicked.Subscribe(this, &Self::CopyId);
  _officerStyle->Clicked.Subscribe(this, &Self::SwitchOfficerStyle);
  _notifications->Clicked.Subscribe(this, &Self::SwitchNotifications);
  _languageToggle->OnToggleButtonSwitchEvent.Subscribe(this, &Self::OnLanguageToggleSwitch);
  _notificationController = GlobalServices::Get<INotificationController>();
  SetVisible(_notifications,
             GlobalServices::Get<IFeatureFlags>()->IsActive(FeatureNames::featureLocalNotificationEnabled));
  _onProfile = FollowProfile(this, [this] { UpdateFromProfile(*MetaServer::Profile()); });
}

// Runs at each showing, so it returns to the account tab and picks up what may have changed while
// the widget was hidden, such as the permission for notifications.
void UISettingsWidget::OnEnable() {
  SetVisible(_codeLinkBlock, login::IsCodeLinkActive());
  _tabController->SwitchTab("Account");
  _notificationSwitcher->SetState(_notificationController->IsNotificationEnabled());
  UpdateFromProfile(*MetaServer::Profile());
}

// Only the tag comes from the argument. The language, the officer style and the bound network are
// read from their own sources, so another profile passed in would change nothing but the tag.
void UISettingsWidget::UpdateFromProfile(const protomodel::player::Profile& profile) {
  _languageToggle->SwitchButton(ToString(SettingsController::Language()), true);
  _profileId->SetText(profile.Tag());
  _officerStyleSwitcher->SetState(IsOfficerStyleOld());
  const bool isBound = login::SocialAccountUtils::BoundNetworkType().has_value();
  SetVisible(_linkedAccountButton, isBound);
  // Bound accounts show only the linked button. Unbound ones show the link button if some network
  // is available, and otherwise neither.
  SetVisible(_linkAccountButton, !isBound && login::SocialAccountUtils::IsAnyAvailable());
}

Task<> UISettingsWidget::OpenSocialLogin() {
  // Taken before the wait, because the widget may be disabled while the login is open; in that
  // case nothing is refreshed, and the next OnEnable does it.
  const auto disabled = DisableToken();
  co_await login::OpenSocialLogin();
  if (!disabled.IsCancelled()) UpdateFromProfile(*MetaServer::Profile());
}

void UISettingsWidget::OnLanguageToggleSwitch(Ref<UIToggleButton> button) {
  // A parameter that names no language is ignored, and the language stays as it is.
  if (const auto language = ParseEnum<protomodel::player::Language>(button->Param()))
    SettingsController::SwitchLanguage(*language);
}

void UISettingsWidget::CopyId() { CopyTag(_profileId->GetText()); }

// The opposite of the present style is worked out at the click and captured by the edit. The
// switcher isn't touched here; it follows when the changed profile comes back through
// UpdateFromProfile.
void UISettingsWidget::SwitchOfficerStyle() {
  MetaServer::ModifyClientInfo(
      [isOld = !IsOfficerStyleOld()](auto& info) { info.settings.Set().oldGeneralsEnabled = isOld; });
}

// The switch follows what the device allows. The player may have left the settings before answering its question.
Task<> UISettingsWidget::RequestChangeNotificationStatus() {
  // Clicks made while a request is open end here. The turn is a local, so it is held across the
  // wait until the coroutine finishes.
  const auto turn = _notificationRequest.TryEnter();
  if (!turn) co_return;
  co_await _notificationController->RequestChangeNotificationStatus(!_notificationController->IsNotificationEnabled())
      .Ended();
  // Asked anew, because the request may be refused. If notifications were off and the player says
  // no, this is false, the switcher stays off and the event reports false.
  const bool isEnabled = _notificationController->IsNotificationEnabled();
  if (_notificationSwitcher) _notificationSwitcher->SetState(isEnabled);
  GlobalServices::Get<IAnalyticTechStream>()->Send(LocalNotificationSettingsChangeEvent{isEnabled});
}

// Lists the widgets only. The controller, the guard of the request and the subscriptions arise at
// run time and stay out.
void UISettingsWidget::Visit(Fields& fields) {
  fields("_tabController", _tabController);
  fields("_profileId", _profileId);
  fields("_copyIdButton", _copyIdButton);
  fields("_linkAccountButton", _linkAccountButton);
  fields("_linkedAccountButton", _linkedAccountButton);
  fields("_codeLinkBlock", _codeLinkBlock);
  fields("_codeLinkGenerateButton", _codeLinkGenerateButton);
  fields("_codeLinkEnterButton", _codeLinkEnterButton);
  fields("_supportButton", _supportButton);
  fields("_socialButtons", _socialButtons);
  fields("_termsButton", _termsButton);
  fields("_privacyButton", _privacyButton);
  fields("_deleteDataButton", _deleteDataButton);
  fields("_officerStyle", _officerStyle);
  fields("_officerStyleSwitcher", _officerStyleSwitcher);
  fields("_languageToggle", _languageToggle);
  fields("_notifications", _notifications);
  fields("_notificationSwitcher", _notificationSwitcher);
}

}  // namespace game::settings
