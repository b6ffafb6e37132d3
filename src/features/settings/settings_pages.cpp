/*
 * Builds the rows of the desktop's settings pages as plain data. Building reads the present values
 * from the controllers, the display and the profile; the callbacks placed in the rows later write
 * the player's changes back there. The rows don't watch one another, so a value changed elsewhere
 * appears only when the page is built again. Terms are wrapped in functions or left untranslated,
 * which lets a built page follow a change of language.
 */
#include "features/settings/settings_pages.h"

#include <algorithm>

#include "features/login/login.h"
#include "features/settings/company_pages.h"
#include "features/settings/settings_rows.h"
#include "framework/locators/global_services.h"
#include "meta/server/meta_server.h"
#include "platform/core/enum_names.h"
#include "platform/device/display.h"
#include "platform/localisation/localisation.h"
#include "protomodel/player/profile.h"
#include "services/app/quality_preset_controller.h"
#include "services/notifications/notification_controller.h"
#include "services/settings/settings_controller.h"
#include "ui/input/input_actions.h"

namespace game::settings {
namespace {

using protomodel::player::Language;

// Translate runs at each call and not here, so the text is in the language of that moment.
std::function<std::string()> Term(std::string term) {
  return [term = std::move(term)] { return Translate(term); };
}

SettingsModel ButtonRow(std::string titleTerm, std::string buttonTerm, std::function<void()> onClicked,
                        SettingsMode mode = SettingsMode::Any) {
  return {std::move(titleTerm), ButtonsModel{{Term(std::move(buttonTerm)), std::move(onClicked)}}, mode};
}

// On is the right side of the toggle, so its isRight can go to onChanged as it is.
SettingsModel OnOff(std::string titleTerm, bool isOn, std::function<void(bool)> onChanged,
                    SettingsMode mode = SettingsMode::Any) {
  return {std::move(titleTerm), ToggleModel{"Settings/OFF", "Settings/ON", isOn, std::move(onChanged)}, mode};
}

// The same as Term for a whole list. The order is kept, because a dropdown reports its choice by
// index.
std::function<std::vector<std::string>()> Terms(std::vector<std::string> terms) {
  return [terms = std::move(terms)] {
    std::vector<std::string> texts;
    for (const auto& term : terms) texts.push_back(Translate(term));
    return texts;
  };
}

// The index of a value, or 0 if it isn't there, which makes a dropdown show its first entry. In
// {60, 120, 144}, 144 gives 2, and 75 gives 0.
template <class T>
int PlaceOf(const std::vector<T>& values, const T& value) {
  const auto found = std::ranges::find(values, value);
  return found == values.end() ? 0 : static_cast<int>(found - values.begin());
}

SettingsModel LanguageRow() {
  std::vector<Language> languages;
  std::vector<std::string> terms;
  for (const auto& [value, name] : EnumeratorsOf(Language())) {
    const auto language = static_cast<Language>(value);
    // Both lists are filled only after this filter, so an index means the same language in each.
    // If the first of three languages is unavailable, the second becomes entry 0; the enumerator's
    // own value must not be used as the index.
    if (language == Language::Undefined || !LanguageExtensions::IsLanguageAvailable(language)) continue;
    languages.push_back(language);
    terms.push_back(Format("Settings/LANGUAGE_{0}", name));
  }
  // The callback keeps its own copy of the list, as it runs long after this function has returned.
  return {
      "Settings/LANGUAGE",
      DropdownModel{Terms(terms), PlaceOf(languages, SettingsController::Language()),
                    [languages](int i) { SettingsController::SwitchLanguage(languages[static_cast<std::size_t>(i)]); }},
      SettingsMode::Meta};
}

SettingsModel GraphicsRow() {
  const auto presets = QualityPresetController::Instance();
  const auto names = presets->AvailablePresets();
  std::vector<std::string> terms;
  for (const auto& name : names) {
    const auto* const preset = presets->TryGetPresetByName(name);
    // A preset that can't be looked up is listed under its raw name, so that the entries still
    // match the names by index.
    terms.push_back(Format("Settings/QUALITY_{0}", preset ? ToString(preset->Tier) : name));
  }
  return {"Settings/GRAPHICS",
          DropdownModel{Terms(terms), PlaceOf(names, presets->CurrentPreset()),
                        [names](int i) {
                          QualityPresetController::Instance()->ApplyAndSavePreset(names[static_cast<std::size_t>(i)]);
                        }},
          SettingsMode::Meta};
}

// Edits a copy of the present settings and applies it in one call. Fields that the edit leaves
// alone keep their values, and a new size and mode take effect together.
void ChangeDisplay(const std::function<void(DisplaySettings&)>& edit) {
  auto settings = Display::Current();
  edit(settings);
  Display::Change(settings);
}

void TakeSizeOfDisplay(DisplaySettings& settings) {
  settings.width = Display::CurrentResolution().width;
  settings.height = Display::CurrentResolution().height;
}

SettingsModel ResolutionRow() {
  // Read once and copied into both functions: the index from the dropdown must refer to the very
  // list that gave the texts, even if the display offers others later.
  const auto all = Display::Resolutions();
  const auto texts = [all] {
    std::vector<std::string> texts;
    for (const auto& one : all) texts.push_back(ToString(one));
    return texts;
  };
  return {"Settings/RESOLUTION",
          DropdownModel{texts, PlaceOf(all, Display::PictureResolution()),
                        [all](int i) {
                          const auto& one = all[static_cast<std::size_t>(i)];
                          ChangeDisplay([&](auto& settings) {
                            settings.width = one.width;
                            settings.height = one.height;
                            // A chosen size always brings exclusive full screen with it, also from
                            // a window or from borderless.
                            settings.mode = FullScreenMode::ExclusiveFullScreen;
                          });
                        }},
          SettingsMode::Meta};
}

SettingsModel ScreenModeRow() {
  return {"Settings/SCREEN_MODE",
          DropdownModel{Terms({"Settings/FULL_SCREEN", "Settings/WINDOWED"}), Display::IsFullScreen() ? 0 : 1,
                        [](int i) {
                          ChangeDisplay([i](auto& settings) {
                            // Either choice drops a size picked in the resolution row. After 1280
                            // x 720 on a display of 1920 x 1080, both full screen and window start
                            // from 1920 x 1080.
                            TakeSizeOfDisplay(settings);
                            settings.mode = i == 0 ? FullScreenMode::ExclusiveFullScreen : FullScreenMode::Windowed;
                          });
                        }},
          SettingsMode::Meta};
}

void SetBorderless(bool isBorderless) {
  ChangeDisplay([isBorderless](auto& settings) {
    // Where turning borderless off leads: full screen stays full screen, and a window stays a
    // window.
    const auto without = Display::IsFullScreen() ? FullScreenMode::ExclusiveFullScreen : FullScreenMode::Windowed;
    if (!Display::IsFullScreen()) TakeSizeOfDisplay(settings);  // The window's isn't a resolution that he has chosen.
    settings.mode = isBorderless ? FullScreenMode::FullScreenWindow : without;
  });
}

void SetVSync(bool hasVSync) {
  ChangeDisplay([hasVSync](auto& settings) { settings.hasVSync = hasVSync; });
}

// The profile stores the old style, while the toggle has the new one on its right, so the value is
// negated on the way in and on the way out. An old style of true shows the left side; moving to
// the right stores false.
SettingsModel OfficerStyleRow() {
  const bool isOld = MetaServer::Profile()->clientInfo.OrEmpty().settings.OrEmpty().oldGeneralsEnabled;
  const auto change = [](bool isRight) {
    MetaServer::ModifyClientInfo([isRight](auto& info) { info.settings.Set().oldGeneralsEnabled = !isRight; });
  };
  return {"Settings/OFFICER_STYLE", ToggleModel{"Settings/GENERALS", "Settings/OFFICERS", !isOld, change},
          SettingsMode::Meta};
}

SettingsModel NotificationsRow() {
  const auto notifications = GlobalServices::Get<INotificationController>();
  // Asks for the state that the toggle was moved to, whereas the phone's button asks for the
  // opposite of the present one. The callback shares ownership of the controller, so it can be
  // used as long as the row exists.
  return OnOff(
      "Settings/NOTIFICATIONS", notifications->IsNotificationEnabled(),
      [notifications](bool isOn) { notifications->RequestChangeNotificationStatus(isOn).Forget(); },
      SettingsMode::Meta);
}

// The profile holds the reverse of what the row shows, hence the negation both in reading and in
// writing.
SettingsModel SubscriptionVisibleRow() {
  const bool isVisible = !MetaServer::Profile()->clientInfo.OrEmpty().privateSubscriptionStatus;
  return OnOff("Settings/SUBSCRIPTION_VISIBLE", isVisible, [](bool isOn) {
    MetaServer::ModifyClientInfo([isOn](auto& info) { info.privateSubscriptionStatus = !isOn; });
  });
}

}  // namespace

// The order here is the order of the rows. All that concern the device or the profile are bound to
// SettingsMode::Meta; the hotkey hints and the two volumes keep Any.
SettingsPageModel BuildMainPage() {
  using S = SettingsController;
  return {
      LanguageRow(),
      GraphicsRow(),
      ResolutionRow(),
      OnOff("Settings/VSYNC", Display::Current().hasVSync, SetVSync, SettingsMode::Meta),
      ScreenModeRow(),
      OnOff("Settings/BORDERLESS", Display::Current().mode == FullScreenMode::FullScreenWindow, SetBorderless,
            SettingsMode::Meta),
      OfficerStyleRow(),
      NotificationsRow(),
      OnOff("Settings/HOTKEY_HINTS", S::IsHotkeysHelpActive(), &S::SetHotkeysHintVisibility),
      {"Settings/SOUND_VOLUME", SliderModel{S::SfxVol(), S::DefaultSfxVolume(), &S::SetSfxVolume, "Settings/OFF"}},
      {"Settings/MUSIC_VOLUME",
       SliderModel{S::MusicVol(), S::DefaultMusicVolume(), &S::SetMusicVolume, "Settings/OFF"}},
  };
}

// The rows keep pointers and references to the actions, so these must outlive the page. The rebind
// function is copied into each row and may go out of scope.
SettingsPageModel BuildControlsPage(InputActions& actions, const Rebind& rebind, std::function<void()> reset) {
  using S = SettingsController;
  constexpr bool kBlocked = true;
  SettingsPageModel page;
  const auto subtitle = [&](std::string term) { page.push_back({std::move(term), SubtitleModel()}); };
  // Unless told otherwise, a row stands for the action's first binding and may be changed. Blocked
  // rows get the same callback as the others; it is isBlocked that marks them as only shown.
  const auto key = [&](std::string term, InputAction& action, std::size_t bindingIndex = 0, bool isBlocked = false,
                       std::string additionalTitle = {}, std::string additionalText = {}) {
    const auto onClicked = [rebind, &action, bindingIndex] { rebind(action, bindingIndex); };
    page.push_back({std::move(term),
                    KeyBindingModel{&action, bindingIndex, isBlocked, std::move(additionalText), onClicked},
                    SettingsMode::Any, std::move(additionalTitle)});
  };
  // Unlike the volumes, these sliders name no term for 0, so nothing there says that the movement
  // is off.
  const auto speed = [&](std::string term, float value, float defaultValue, void (*change)(float)) {
    page.push_back({std::move(term), SliderModel{value, defaultValue, change}});
  };
  auto& game = actions.Gameplay;

  subtitle("Settings/MAIN_CONTROLS");
  key("Settings/RETREAT", game.Retreat);
  key("Settings/HIDE_HUD", game.HideBattleHud);
  key("Settings/EXIT_MENU", game.CallExitMenu, 0, kBlocked);

  subtitle("Settings/CAMERA");
  speed("Settings/MOUSE_PAN", S::MousePanModifier(), S::DefaultMousePanModifier(), &S::SetMousePanModifier);
  speed("Settings/KEYBOARD_PAN", S::KeyboardPanModifier(), S::DefaultKeyboardPanModifier(), &S::SetKeyboardPanModifier);
  speed("Settings/EDGE_PAN", S::ScreenEdgePanModifier(), S::DefaultScreenEdgePanModifier(),
        &S::SetScreenEdgePanModifier);
  // The arrows come first in the action's bindings, then the other keys.
  std::size_t direction = 1;
  // Up has bindings 1 and 1 + 5 = 6, down 2 and 7, left 3 and 8, right 4 and 9. Indexes 0 and 5
  // get no row. A change in the order of the action's bindings has to be followed here.
  for (const auto* const term :
       {"Settings/CAMERA_UP", "Settings/CAMERA_DOWN", "Settings/CAMERA_LEFT", "Settings/CAMERA_RIGHT"}) {
    constexpr std::size_t kToOthers = 5;
    // The arrow is fixed, and only its alternative can be changed, so the camera can be moved
    // whatever the player does to the other key.
    key(term, game.CameraMove, direction, kBlocked);
    key(term, game.CameraMove, direction + kToOthers, false, "Settings/ALTERNATIVE");
    ++direction;
  }
  key("Settings/ZOOM_IN", game.CameraKeyboardZoom, 1, kBlocked);
  key("Settings/ZOOM_OUT", game.CameraKeyboardZoom, 2, kBlocked);

  subtitle("Settings/ABILITIES");
  key("Settings/CANCEL_AIM", game.CancelCurrentAction, 1, kBlocked);
  // The three rows share one term and are told apart by the number behind it.
  key("Settings/GENERAL_SKILL", actions.GeneralSkillApply.Skill1, 0, false, "1");
  key("Settings/GENERAL_SKILL", actions.GeneralSkillApply.Skill2, 0, false, "2");
  key("Settings/GENERAL_SKILL", actions.GeneralSkillApply.Skill3, 0, false, "3");

  subtitle("BattlesManager/SOCIAL_SIGNALS");
  key("TroopsControls/TEAM_SIGNAL_ATTACK", actions.TeamSignalization.Attack);
  key("TroopsControls/TEAM_SIGNAL_NEED_HELP", actions.TeamSignalization.NeedHelp);
  key("TroopsControls/TEAM_SIGNAL_ATTENTION", actions.TeamSignalization.Attention);

  subtitle("Settings/TROOPS");
  key("Settings/DESELECT", actions.UnitSelect.DeselectAll, 0, kBlocked);
  for (std::size_t slot = 0; slot < UnitSelectActions::kSlots; ++slot) {
    auto& action = actions.UnitSelect.Actions()[slot];
    // Slots count from 0, the player from 1: slot 0 is squad 1.
    const auto number = std::to_string(slot + 1);
    key("Settings/SELECT_SQUAD", action, 0, false, number, " [x1]");  // pressed once
    // The same action and binding as the row above, told apart by the double press. It is blocked
    // because a new key for selecting the squad already moves this one too.
    key("Settings/FOCUS_SQUAD", action, 0, kBlocked, number, " [x2]");
  }
  page.push_back(ButtonRow("", "Settings/RESET_CONTROLS", std::move(reset)));
  return page;
}

SettingsPageModel BuildAccountPage() {
  // A copy goes into the callbacks, so the page shows and copies the tag from the time it was
  // built.
  std::string tag = MetaServer::Profile()->Tag();
  SettingsPageModel page;
  page.push_back({"Settings/OTHER_DEVICE", ButtonsModel{{Term("Settings/MAKE_CODE"), &login::ShowCodeLink},
                                                        {Term("Settings/ENTER_CODE"), &login::EnterCodeLink}}});
  // The text of the button is the tag itself and no term, so it doesn't pass through Translate.
  page.push_back({"Settings/YOUR_TAG", ButtonsModel{{[tag] { return tag; }, [tag] { CopyTag(tag); }}}});
  page.push_back(SubscriptionVisibleRow());
  // Without support this row and the one for deleting data are left out altogether, while the
  // phone hides its buttons.
  if (HasSupport()) page.push_back(ButtonRow("Settings/SUPPORT", "Settings/WRITE", &OpenSupport));
  ButtonsModel social;
  // All the social pages share one row, with a button for each, in the order of SocialPages.
  for (const auto& [term, open] : SocialPages()) social.push_back({Term(term), open});
  page.push_back({"Settings/COMMUNITY", std::move(social)});
  page.push_back(ButtonRow("Settings/TERMS", "Settings/READ", &OpenTermsOfService));
  page.push_back(ButtonRow("Settings/PRIVACY", "Settings/READ", &OpenPrivacyPolicy));
  if (HasSupport()) page.push_back(ButtonRow("Settings/DELETE_DATA", "Settings/DELETE", &OpenDataDeletion));
  return page;
}

}  // namespace game::settings
