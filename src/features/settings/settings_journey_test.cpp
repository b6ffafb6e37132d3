// Every setting has its effect, at once and in the next run.
#include <gmock/gmock.h>

#include <algorithm>
#include <cstdlib>

#include "client/testing/battle_journey.h"
#include "features/settings/settings_pages.h"
#include "framework/locators/global_services.h"
#include "meta/server/meta_server.h"
#include "platform/device/display.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/scenes.h"
#include "platform/storage/player_prefs.h"
#include "platform/ui/keyboard.h"
#include "protomodel/player/profile.h"
#include "services/app/quality_preset_controller.h"
#include "services/integrations/web_pages.h"
#include "services/settings/language_extensions.h"
#include "services/settings/settings_controller.h"
#include "simulation/flow/commands.h"
#include "simulation/flow/globals.h"
#include "simulation/flow/teams.h"
#include "ui/input/input_actions.h"
#include "ui/popups/popup_message.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/routes/progress_states.h"

namespace game::settings {
namespace {

using namespace std::chrono_literals;
using ::testing::AnyOf;
using ::testing::Contains;
using ::testing::Not;

// Looks at the first binding only. An empty text means that the action has lost its key.
std::string KeyOf(InputAction& action) { return action.Bindings()[0].EffectivePath(); }
InputActions& Actions() { return *GlobalServices::Get<InputActions>(); }

class SettingsJourney : public BattleJourney {
 protected:
  // The row with this title.
  void OpenTab(const std::string& tab) {
    // Opens the window only if it isn't on top yet, so a test may call this again for another tab.
    if (TopWindow() != "StandaloneSettingsUIWindow") Click("SettingsButton");
    Click(tab);
  }

  // Until the window closes, and whatever takes its place has come, no click or key reaches the battle.
  void ExpectCoverUntil(const std::function<bool()>& isSo) {
    // The condition is asked first, so the round in which it comes true makes no demands on the
    // keys. Returning HasFailure ends the wait at the first miss instead of repeating it until the
    // time runs out.
    Until([&] {
      if (isSo()) return true;
      EXPECT_FALSE(Actions().Gameplay.CallExitMenu.IsEnabled());
      EXPECT_TRUE(Actions().UI.CloseExitMenu.IsEnabled());
      return HasFailure();
    });
  }
};

// Changes one setting of each kind, then restarts and looks for the same values, so both the
// effect at once and the storage are covered.
TEST_F(SettingsJourney, TheDesktopKeepsWhatWasChosen) {
  Start({.player = "veteran", .language = "English"});
  OpenTab("MainTab");
  Wait(500ms);
  Picture("DesktopGame");
  const bool wasHigh = QualityPresetController::CurrentTier() == PresetTier::High;  // depends on the device
  // Whichever tier the device starts with, the other one is chosen, so that the check can't pass
  // without a change.
  const auto chosen = wasHigh ? PresetTier::Low : PresetTier::High;
  // The first click opens the list by its chosen entry, the second picks the other. From High,
  // that is High and then Low.
  ClickText(wasHigh ? "High" : "Low");
  ClickText(wasHigh ? "Low" : "High");
  EXPECT_EQ(QualityPresetController::CurrentTier(), chosen);
  // BuildMainPage puts the sound before the music, so this is the sound's slider. A click lands
  // near its middle, hence 0.5 with some tolerance.
  Click("MainPage/Slider");
  EXPECT_NEAR(SettingsController::SfxVol(), 0.5f, 0.1f);
  // Closing while the list is open must shut the list alone; the next click still needs the
  // window.
  ClickText("English");
  Close();
  ClickText("English");
  ClickText("Deutsch");
  Expect("Title", "Einstellungen");
  Picture("German");
  Close();
  ExpectMenu();
  EXPECT_THAT(Texts("OfferTimerPlate"), ::testing::Contains(::testing::HasSubstr("Std.")));  // not "1d 4h"
  // Puts the texts back to English behind the back of the settings, so that the next call has to
  // find German in what was remembered.
  Localisation::SetLanguage("English");
  LanguageExtensions::ShowRememberedOrSystems();  // as a start does before the login
  EXPECT_EQ(Localisation::Language(), "German");

  Restart();
  EXPECT_NEAR(SettingsController::SfxVol(), 0.5f, 0.1f);
  EXPECT_EQ(Localisation::Language(), "German");
  OpenTab("MainTab");
  ClickText("Deutsch");
  ClickText("English");
  Expect("Title", "Settings");
  EXPECT_EQ(QualityPresetController::CurrentTier(), chosen);
  Click("AccountTab");
  Wait(500ms);
  Picture("DesktopAccount");
  // The row asks whether the subscription is visible, while the profile stores whether it is
  // private, so Off must end as true.
  ClickText("Off");
  Until([] { return MetaServer::Profile()->clientInfo->privateSubscriptionStatus; }, "the hidden subscription");
}

TEST_F(SettingsJourney, TheFirstStartSpeaksTheSystemsLanguage) {
  using enum protomodel::player::Language;
  // The region counts for Chinese, where zh_TW means the traditional script. "C" names no
  // language, and "den" must not pass for German because of its first two letters.
  const std::pair<const char*, protomodel::player::Language> cases[] = {{"de_AT.UTF-8", German},
                                                                        {"en", English},
                                                                        {"zh_TW", ChineseTraditional},
                                                                        {"C.UTF-8", Undefined},
                                                                        {"den", Undefined}};
  for (const auto& [locale, language] : cases)
    EXPECT_EQ(LanguageExtensions::GetLanguageOfLocale(locale), language) << locale;

  setenv("LC_ALL", "de_AT.UTF-8", 1);
  Start();
  // By the second start the system names no language any more. German can then only come from what
  // the first start remembered.
  setenv("LC_ALL", "C.UTF-8", 1);
  Expect("TroopsButton", "Truppen");
  Restart();
  Expect("TroopsButton", "Truppen");
}

TEST_F(SettingsJourney, WhatIsChosenForTheDisplayShowsInEachOfItsRows) {
  // Fixed resolutions make the texts of the rows the same on each machine; the last argument is
  // the one in use.
  Display::SetResolutions({{1280, 720, 60}, {1920, 1080, 60}}, {1920, 1080, 60});
  Start({.player = "veteran"});
  OpenTab("MainTab");
  // The second round begins with the same click, which works only if the change to a window has
  // put the resolution row back to 1920 x 1080.
  for (int round = 0; round < 2; ++round) {
    ClickText("1920 x 1080 @ 60Hz");
    ClickText("1280 x 720 @ 60Hz");
    // Choosing a resolution also sets the mode, so the row of the screen mode must show full
    // screen next, without having been touched.
    EXPECT_EQ(Display::Current().mode, FullScreenMode::ExclusiveFullScreen);
    ClickText("Full screen");
    Expect("ChosenEntry", "Full screen");
    ClickText("Window");
    EXPECT_EQ(Display::Current().mode, FullScreenMode::Windowed);
  }

  Display::Change({.width = 1280, .height = 720});  // The window has this size, which is also a resolution.
  const auto page = BuildMainPage();
  const auto row = std::ranges::find(page, "Settings/BORDERLESS", &SettingsModel::titleTerm);
  // Calls the callback directly, on and then off. Turning it on from a window takes the size of
  // the display first, so the picture ends at 1920 x 1080 and not at the window's 1280 x 720.
  for (const bool isBorderless : {true, false}) std::get<ToggleModel>(row->element).onStateChanged(isBorderless);
  EXPECT_EQ(Display::PictureResolution(), Display::CurrentResolution());
  // The display is shared by the whole process, so the change is taken back for the tests that
  // follow.
  Display::Change({});
}

TEST_F(SettingsJourney, AKeyIsMovedAlsoWhenItIsTaken) {
  Start({.player = "veteran"});
  OpenTab("ControlsTab");
  Wait(500ms);
  Picture("DesktopControls");
  // R is the default key of Retreat, and the row is found by the key it shows.
  ClickText("R");
  Expect("KeyBindingNotification");
  Expect("AwaitsKey");  // the row that was clicked
  Picture("AwaitsKey");
  Press(Key::G);
  ExpectGone("KeyBindingNotification");
  ExpectGone("AwaitsKey");
  EXPECT_EQ(KeyOf(Actions().Gameplay.Retreat), "<Keyboard>/g");

  // Whoever goes to another page has given it up.
  ClickText("G");
  Click("AccountTab");
  ExpectGone("KeyBindingNotification");
  Press(Key::H);
  // Nothing visible would tell that the key was ignored, so the test gives it time to do harm
  // before looking.
  Wait(500ms);
  EXPECT_EQ(KeyOf(Actions().Gameplay.Retreat), "<Keyboard>/g");
  Click("ControlsTab");

  // Q belongs to the first general skill. The move therefore needs a yes, and afterwards that
  // skill has no key at all.
  ClickText("G");
  Press(Key::Q);
  Expect("ConfirmPopupUIWindow", "This key is taken");
  Click("ConfirmPopupUIWindow/Accept");
  Until([] { return KeyOf(Actions().Gameplay.Retreat) == "<Keyboard>/q"; }, "the new key");
  EXPECT_EQ(KeyOf(Actions().GeneralSkillApply.Skill1), "");

  Restart();
  EXPECT_EQ(KeyOf(Actions().Gameplay.Retreat), "<Keyboard>/q");
  OpenTab("ControlsTab");
  ClickText("Reset the controls");
  Click("ConfirmPopupUIWindow/Accept");
  // The reset must give back both keys: the one that was changed and the one that was lost through
  // it.
  Until([] { return KeyOf(Actions().Gameplay.Retreat) == "<Keyboard>/r"; }, "the old key");
  EXPECT_EQ(KeyOf(Actions().GeneralSkillApply.Skill1), "<Keyboard>/q");

  // He has chosen keys before a release has given them to other actions, one of which always has the same key.
  Actions().Gameplay.Retreat.ApplyBindingOverride(0, "<Keyboard>/q");
  Actions().TeamSignalization.Attack.ApplyBindingOverride(0, "<Keyboard>/f10");
  // Stores the overrides without the rebinder, as an earlier run could have left them, with two
  // pairs of actions sharing a key.
  PlayerPrefs::SetString("StandaloneControls", Actions().SaveBindingOverridesAsJson());
  Restart();
  // Loading settles both pairs. Retreat has Q by choice and the skill only by default, so the
  // skill loses it. F10 belongs to the exit menu, whose key is fixed, so there the chosen key
  // gives way and Attack ends with none.
  EXPECT_EQ(KeyOf(Actions().Gameplay.Retreat), "<Keyboard>/q");
  EXPECT_EQ(KeyOf(Actions().GeneralSkillApply.Skill1), "");
  EXPECT_EQ(KeyOf(Actions().TeamSignalization.Attack), "");
  EXPECT_EQ(KeyOf(Actions().Gameplay.CallExitMenu), "<Keyboard>/f10");
}

TEST_F(SettingsJourney, TheMenuOfABattleLeadsOut) {
  Start({.player = "veteran"});
  StartBattle(battle::BattleMode::PvpMode2X2, "ThreeBridges");
  // F10 opens the menu in both rounds; the first closes it with the same key, the second with
  // Escape.
  for (const auto closing : {Key::F10, Key::Escape}) {
    Press(Key::F10);
    Expect("BattleMenuUIWindow");
    Wait(500ms);
    Picture("BattleMenu");
    Press(closing);
    Until([] { return Actions().Gameplay.CallExitMenu.IsEnabled(); });
    ExpectGone("BattleMenuUIWindow");
  }

  Press(Key::F10);
  Click("ControlsButton");
  Expect("StandaloneSettingsUIWindow");
  Expect("ControlsPage", "Retreat");
  Wait(500ms);
  Picture("BattleControls");
  Close();
  ExpectGone("StandaloneSettingsUIWindow");
  // Closing the controls must lead back to the battle menu, or this button couldn't be found.
  Click("SurrenderButton");
  ExpectCoverUntil([this] { return Find("ExitWindow") && !Find("BattleMenuUIWindow"); });
  Expect("ExitWindow");
  Close();
  Until([] { return Actions().Gameplay.CallExitMenu.IsEnabled() && !Actions().UI.CloseExitMenu.IsEnabled(); });
  // Leaving the question without an answer must not surrender.
  EXPECT_THAT(Commands<simulation::SurrenderCommand>(), testing::IsEmpty());

  Press(Key::F10);
  Click("SurrenderButton");
  // Clicked twice in a row, yet the checks below allow a single command.
  Click("ConfirmButton", 2);
  Until([] { return !Commands<simulation::SurrenderCommand>().empty(); }, "the command");
  EXPECT_THAT(Commands<simulation::SurrenderCommand>(), testing::SizeIs(1));
  ExpectLobby();
  Click("ShopButton");  // The close key works again, though the battle went on without the player.
  Expect("ShopUIWindow");
  Close();
  ExpectMenu();
}

TEST_F(SettingsJourney, TheMenuOfABattleLeavesItsEndInSight) {
  // Each pair is a button of the battle menu and the window it opens; the battle has to end while
  // that window is up.
  for (const auto& [button, window] :
       {std::pair("ControlsButton", "StandaloneSettingsUIWindow"), std::pair("SurrenderButton", "ExitWindow")}) {
    StartBattle();
    Press(Key::F10);
    Click(button);
    Expect(window);
    // Leaves the team a single point, so that the end comes soon instead of after a whole battle.
    simulation::GetTeam(Stage(), 1).state.victoryPoints = 1;
    Until([] { return Frame().Globals<simulation::Globals>().gameState == simulation::GameState::Ending; }, "the end");
    Wait(1s);
    for (const auto* const open : {window, "BattleMenuUIWindow"}) EXPECT_FALSE(Find(open)) << open;
    ExpectLobby();
  }
}

TEST_F(SettingsJourney, NothingLeadsToASupportThatTheBackendLacks) {
  for (const bool isPhone : {false, true}) {
    // Replaces the web pages with settings that name none, which stands for a backend without
    // support.
    Start({.player = "veteran", .isPhone = isPhone, .services = [](ContainerBuilder& services) {
             services.RegisterInstance(std::make_shared<WebPageSettings>());
           }});
    Click("SettingsButton");
    // The phone's widget goes to its account tab by itself in OnEnable; the desktop needs the
    // click.
    if (!isPhone) Click("AccountTab");
    const auto* const window = isPhone ? "SettingsUIWindow" : "StandaloneSettingsUIWindow";
    // Shows that the page has come up. Without this, the absence of the other texts would prove
    // nothing.
    Expect(window, "Terms of use");
    EXPECT_THAT(Texts(window), Not(AnyOf(Contains("Delete my data"), Contains("Write to us"))));
    Picture(isPhone ? "PhoneWithoutSupport" : "DesktopWithoutSupport");
  }
}

TEST_F(SettingsJourney, APhoneHasPagesOfItsOwn) {
  Start({.player = "veteran", .isPhone = true});
  Click("SettingsButton");
  Wait(500ms);
  Picture("PhoneAccount");
  Click("CopyIdButton", 2);
  Expect("PopupMessageUIWindow", "Copied.");
  Wait(1s);
  // Two clicks on the copy button must not stack two messages.
  EXPECT_EQ(Scenes::FindComponents<PopupMessageUIWindow>().size(), 1u);
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToState(
      GoTo<INewbieMarathonState>(GlobalServices::Get<Resolver>()));  // as an accepted invitation leads away
  // The message has to go with the state that showed it.
  ExpectGone("PopupMessageUIWindow");
  Close();
  Click("SoundTab");
  Click("MusicSlider");
  EXPECT_NEAR(SettingsController::MusicVol(), 0.5f, 0.1f);
  Picture("PhoneSound");
  Click("GameTab");
  Picture("PhoneGame");
  Click("OfficerStyle");
  // The edit reaches the profile by way of MetaServer, so the test waits for it instead of
  // checking at once.
  Until([] { return MetaServer::Profile()->clientInfo->settings->oldGeneralsEnabled; }, "the old portraits");
  Click("SubscriptionVisible");
  Until([] { return MetaServer::Profile()->clientInfo->privateSubscriptionStatus; }, "the hidden subscription");
  Click("Notifications");
  Expect("Sheet");
  Close();
  ExpectGone("Sheet");
  Click("LanguageTab");
  Click("German");
  Expect("Title", "Einstellungen");
  Restart();
  EXPECT_EQ(Localisation::Language(), "German");
  EXPECT_NEAR(SettingsController::MusicVol(), 0.5f, 0.1f);
}

}  // namespace
}  // namespace game::settings
