/*
 * Declares the phone's settings window and two components that hold its controls. Each component
 * names its widgets in Visit and connects them to the services in OnWake, so the references must
 * be filled before it wakes.
 */
#pragma once

#include <vector>

#include "features/settings/settings_ui_window_base.h"
#include "meta/events/meta_events.h"
#include "platform/tasks/one_at_a_time.h"

namespace game {
// Names are enough here, because the header holds these types only through Ref and shared_ptr.
class INotificationController;
class Label;
class Slider;
class ToggleController;
class UISwitcher;
class UITabController;
class UIToggleButton;
}  // namespace game

namespace game::settings {

// Volumes and vibration.
class UISoundSettingsPanel final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void SetMusicVolume(float volume);
  void SetSoundVolume(float volume);
  void SwitchVibration();

  Ref<Slider> _musicSlider;
  Ref<Label> _musicSliderValue;
  Ref<Slider> _soundSlider;
  Ref<Label> _soundSliderValue;
  Ref<UIButton> _vibration;
  // Only shows the state; the clicks come from _vibration.
  Ref<UISwitcher> _vibratorSwitcher;
};

// All else that a phone's settings hold.
class UISettingsWidget final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override;

 private:
  void UpdateFromProfile(const protomodel::player::Profile& profile);
  Task<> OpenSocialLogin();
  void OnLanguageToggleSwitch(Ref<UIToggleButton> button);
  void CopyId();
  void SwitchOfficerStyle();
  // An event handler can't wait, so the task is let go. _notificationRequest keeps a second click
  // from starting another one.
  void SwitchNotifications() { RequestChangeNotificationStatus().Forget(); }
  Task<> RequestChangeNotificationStatus();

  Ref<UITabController> _tabController;
  Ref<Label> _profileId;
  Ref<UIButton> _copyIdButton;
  Ref<UIButton> _linkAccountButton;
  Ref<UIButton> _linkedAccountButton;
  Ref<GameObject> _codeLinkBlock;
  Ref<UIButton> _codeLinkGenerateButton;
  Ref<UIButton> _codeLinkEnterButton;
  Ref<UIButton> _supportButton;
  std::vector<Ref<UIButton>> _socialButtons;  // in the order of SocialPages
  Ref<UIButton> _termsButton;
  Ref<UIButton> _privacyButton;
  Ref<UIButton> _deleteDataButton;
  Ref<UIButton> _officerStyle;
  Ref<UISwitcher> _officerStyleSwitcher;
  Ref<ToggleController> _languageToggle;
  Ref<UIButton> _notifications;
  Ref<UISwitcher> _notificationSwitcher;

  // Fetched in OnWake; OnEnable already needs it.
  std::shared_ptr<INotificationController> _notificationController;
  // Lets one change of the notifications run at a time; clicks in between are dropped, not queued.
  OneAtATime _notificationRequest;
  // For the buttons whose actions aren't methods of this class.
  std::vector<Subscription> _subscriptions;
  Subscription _onProfile;
};

class SettingsUIWindow final : public RawLightUIWindow<SettingsUIWindow, SettingsUIWindowBase> {
 public:
  void Init(SettingsMode) override {}  // battles on a phone have a window of their own
};

}  // namespace game::settings
