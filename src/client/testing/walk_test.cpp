// A player who goes every way once: from the main menu he presses every control of every screen, and from there every
// control of the next. From each he goes back as a player would, and when he has done with a screen, the menu has to
// answer as before. Chance doesn't find such ways: it misses one of four clicks for hours.
//
// The shop behind the menu is another place than the shop behind a unit, and there he presses each control once more.
// Behind a third screen he only tries the keys, and by which way he has come to that unit makes no difference, or there
// would be no end of ways. What leaves the screen open, a tab for example, needs no way back.
//
// He always walks for a while. A developer sets GAME_WALK_DEPTH, the most screens of a way, and has him walk to the
// end. With GAME_WALK_MISHAP, 1 to 8, something else happens with each click.
//
// On each screen he first presses the keys. Whatever they do has to be seen.
#include <algorithm>
#include <cctype>
#include <chrono>
#include <cstdlib>
#include <deque>
#include <functional>
#include <iostream>
#include <map>
#include <optional>
#include <set>
#include <thread>

#include "backend/backend.h"
#include "client/testing/beginnings.h"
#include "client/testing/held_profile.h"
#include "client/testing/number_from.h"
#include "client/testing/online_journey.h"
#include "client/testing/partner.h"
#include "client/testing/screens.h"
#include "client/testing/seen_objects.h"
#include "client/testing/unseen_changes.h"
#include "client/testing/way_back.h"
#include "features/team_hub/hub/team_hub_ui_windows.h"
#include "framework/locators/global_services.h"
#include "meta/server/meta_server.h"
#include "net/service/service_manager.h"
#include "platform/core/text.h"
#include "platform/localisation/localisation.h"
#include "platform/ui/canvas.h"
#include "platform/ui/keyboard.h"
#include "protomodel/player/profile.h"
#include "ui/popups/waiting_screen.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/stand_ins/stand_in_ad.h"
#include "ui/stand_ins/stand_in_sheet.h"
#include "ui/windows/ui_service.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

// The names of the controls that he presses, with all above them.
using Way = std::vector<std::string>;
// The screens that he has come through. One that he has come back to is there once.
using Place = std::vector<std::string>;

// They are seen on the way from one screen to the next.
constexpr std::string_view kCovers[] = {"Fade", "UIWaitingServerWidget", "ReconnectMetaUIWindowCritical"};

std::string TextOf(const Way& way) {
  std::string text;
  for (const auto& control : way) text += (text.empty() ? "" : " > ") + control;
  return text;
}

Way operator+(Way way, const Way& more) {
  way.insert(way.end(), more.begin(), more.end());
  return way;
}

// From its window on.
std::string PathOf(const GameObject& control) {
  std::string path = control.Name();
  for (auto above = control.GetTransform()->Parent(); above; above = above->Parent()) {
    path.insert(0, above->Name() + "/");
    if (const auto canvas = above->GetComponent<Canvas>(); canvas && canvas->IsRoot()) break;
  }
  return path;
}

// The cards of a list share their names or have those of their content, and one stands for all.
std::string KindOf(std::string_view path) {
  std::string kind;
  while (!path.empty()) {
    const std::string name(TakePart(path, '/'));
    kind += "/" + (std::islower(name[0]) ? "..." : name);
  }
  return kind;
}

class Walker : public OnlineJourney, public ::testing::WithParamInterface<Beginning> {
 protected:
  void Begin() {
    StartClient({.player = GetParam().player, .isPhone = GetParam().isPhone, .checksScreens = false}, true);
    ReturnToMenu(*this);
    _language = Localisation::Language();
    AllowError("pass already purchased");  // He pays later for one pass, and at once for another.
    if (_mishap == 0) return;
    std::cout << "With each click: " << kMishaps[_mishap - 1].first << '\n' << std::flush;
    AllowError("Try to open ShopState while ShopState is active");  // Of two clicks in one frame the first counts.
    AllowError("The deck already contains card");
  }

  // Presses whatever can be pressed there, and gives the places that this leads to for the first time.
  std::vector<Place> Visit(const Place& place, const std::function<bool()>& isOver) {
    std::vector<Place> further;
    const auto& screen = place.back();
    const auto below = place.size() > 1 ? place[place.size() - 2] : "";  // to which the screen leads back
    if (_visited.contains({below, screen}) || !GoTo(place)) return further;
    _visited.emplace(below, screen);
    std::map<std::string, Way> shownBy;  // what has to be pressed here before the control is seen
    std::deque<std::string> controls;
    const auto lookAround = [&](const Way& pressed) {
      for (const auto& control : FreeControls())
        if (shownBy.emplace(control, pressed).second) controls.push_back(control);
    };
    bool isHere = _mishap > 0 || GetParam().isPhone || PressKeys();
    if (!isHere) GoBack(WayTo(place));
    if (!std::exchange(isHere, true) && !GoTo(place)) return further;
    lookAround({});
    for (; !controls.empty() && !isOver(); controls.pop_front()) {
      const auto& control = controls.front();
      auto& pressedAbove = _pressed[screen + " > " + KindOf(control)];
      if (pressedAbove.size() == kMostTimes || !pressedAbove.insert(below).second) continue;
      const auto before = shownBy[control];
      std::optional<Place> afterDoubleClick;
      for (const int mishap : _rounds) {
        if (!std::exchange(isHere, true) && !GoTo(place)) return further;
        std::string profile;
        const auto pressIt = [&] {
          if (!IsFree(control))
            for (const auto& other : before) Press(other);
          if (mishap > 0) profile = SharedProfile();
          return Press(control, mishap);
        };
        if (!pressIt()) {  // What he has pressed since may hide it, as another tab does.
          GoBack(WayTo(place));
          if (!GoTo(place)) return further;
          if (!pressIt()) continue;
        }
        const auto whole = WayTo(place) + before + Way{control};
        std::cout << TextOf(whole) << (mishap > 0 ? " (mishap)\n" : "\n") << std::flush;
        const auto next = IsBattleOpen() ? Place{} : Behind(place);
        // The second half of a double click presses nothing that the first has brought.
        if (mishap == 0 && afterDoubleClick && !IsCovered())
          EXPECT_EQ(TextOf(*afterDoubleClick), TextOf(next)) << "after a double click on " << TextOf(whole);
        const bool isDoubleClick = mishap > 0 && kMishaps[mishap - 1].second == &Walker::ClickOnceMore;
        if (isDoubleClick && !IsCovered() && !IsAskedOnce() && profile == SharedProfile()) afterDoubleClick = next;
        if (next == place) {
          lookAround(before + Way{control});
          continue;
        }
        if (mishap == 0 && !next.empty()) {
          auto& ways = _waysTo[next];
          if (ways.empty()) further.push_back(next);
          if (ways.size() < kMostWays) ways.push_back(whole);
        }
        isHere = place.size() > 1 && GoBackTo(place, whole);
        if (!isHere) GoBack(whole);
      }
    }
    if (isHere) GoBack(WayTo(place));
    return further;
  }

  // False when they have led away from the screen. The close key leads away from most, and so comes last.
  bool PressKeys() {
    Settle();
    const auto screen = Screen();
    for (const auto key : {Key::Tab, Key::RightArrow, Key::LeftArrow, Key::UpArrow, Key::DownArrow, Key::Digit1,
                           Key::Digit2, Key::Enter, Key::Escape}) {
      const auto press = [&] {
        return UnseenChanges(*this, [&] {
          Journey::Press(key);
          Settle();
        });
      };
      auto changes = press();
      if (!changes.empty() && Screen() == screen) changes = press();  // Once it may have been the backend's doing.
      EXPECT_EQ(changes, "") << "by the key " << static_cast<int>(key) << " on the screen " << screen;
      if (Screen() != screen) return false;
    }
    return true;
  }

  std::size_t PressedControls() const { return _pressed.size(); }

  // From the end of the way. False when it isn't open any more: a battle, for example, ends in the menu.
  bool GoBackTo(const Place& place, const Way& way) {
    SCOPED_TRACE(TextOf(way));
    const auto isThere = [&] { return Screen() == place.back(); };
    try {
      GoBackUntil(*this, isThere);
      Settle();
    } catch (const std::exception& error) {
      ADD_FAILURE() << error.what();
      Recover();
    }
    ExpectCleanLog();
    return isThere();
  }

  void GoBack(const Way& way) {
    SCOPED_TRACE(TextOf(way));
    try {
      ReturnToMenu(*this);
      bool isAtRest = IsMenuAtRest();
      for (int tries = 0; tries < 10 && !isAtRest; ++tries) {
        ReturnToMenu(*this);
        isAtRest = IsMenuAtRest();
      }
      EXPECT_TRUE(isAtRest) << "The menu stands there and hears nothing.";
      ExpectMenuToAnswer();
      Localisation::SetLanguage(_language);  // Otherwise he wouldn't know the questions any more.
    } catch (const std::exception& error) {
      ADD_FAILURE() << error.what();
      Recover();
    }
    ExpectCleanLog();
  }

 private:
  static constexpr std::size_t kMostWays = 4;
  static constexpr std::size_t kMostTimes = 2;  // that a control is pressed

  void ExpectCleanLog() {
    for (const auto& error : Errors()) {
      ADD_FAILURE() << "Error in the log: " << error;
      AllowError(error);
    }
    const auto log = Log();
    // A request of ours may come between two screens, and is refused with this warning.
    const bool isExpected = _mishap > 0 && kMishaps[_mishap - 1].second == &Walker::AskForAnotherScreen;
    for (auto at = log.find("No state follows", _read); at != log.npos && !isExpected;
         at = log.find("No state follows", at + 1))
      ADD_FAILURE() << log.substr(at, log.find('\n', at) - at);
    _read = log.size();
  }

  const Way& WayTo(const Place& place) const { return _waysTo.at(place).front(); }

  // A way may be closed by now, for example one by a unit that has left the deck. The open one comes first.
  bool GoTo(const Place& place) {
    auto& ways = _waysTo.at(place);
    for (auto way = ways.begin(); way != ways.end(); ++way) {
      if (Follow(*way) == place) {
        std::rotate(ways.begin(), way, way + 1);
        return true;
      }
      GoBack(*way);
    }
    std::cout << "No way leads any more to " << TextOf(place) << '\n' << std::flush;
    return false;
  }

  // Where the way leads; nowhere when it is closed, as for a reward that is collected.
  Place Follow(const Way& way) {
    Place place{Screen()};
    for (const auto& control : way) {
      if (!Press(control) || IsBattleOpen()) return {};
      place = Behind(place);
    }
    return place;
  }

  // The present screen's place, for one who comes from there.
  Place Behind(Place place) const {
    const auto screen = Screen();
    const auto known = std::ranges::find(place, screen);
    if (known != place.end()) place.erase(known, place.end());
    place.push_back(screen);
    return place;
  }

  // Questions share a window, and differ by their title.
  std::string Screen() const {
    auto window = TopWindow();
    const auto title = window + "/Panel/TitleText";
    for (const auto& object : SeenObjects(title))
      if (PathOf(*object) == title) return window + " \"" + Join(SeenTexts(*object), " ") + "\"";
    return window;
  }

  std::vector<std::string> FreeControls() const {
    std::vector<std::string> controls;
    const auto window = TopWindow();
    for (const auto& control : SeenControls()) {
      const auto path = PathOf(*control);
      if (path.starts_with(window + "/") && FreePointOf(control)) controls.push_back(path);
    }
    return controls;
  }
  bool IsCovered() const { return std::ranges::count(kCovers, TopWindow()) > 0; }
  // A permission, for example, or an explanation.
  bool IsAskedOnce() const { return TopWindow() == "Sheet" || TopWindow().ends_with("TutorialInfoPanel"); }

  bool IsFree(const std::string& path) const { return std::ranges::count(FreeControls(), path) > 0; }

  bool Press(const std::string& path, int mishap = 0) {
    for (int tries = 0; tries < 12; ++tries, Wait(80ms)) {
      if (UIService::IsBusy()) continue;
      for (const auto& control : SeenControls()) {
        if (PathOf(*control) != path || !PressAnyOf({control})) continue;
        if (mishap > 0) {
          SCOPED_TRACE(path);
          (this->*kMishaps[mishap - 1].second)();
        }
        Settle();
        return true;
      }
    }
    return false;
  }

  // Between two screens nobody hears requests, and the next one is being read by threads in real time. Some screens
  // never hear any.
  void Settle() {
    Wait(200ms);
    const auto start = Clock::now();
    const auto isOnTheWay = [&] {
      const bool isCovered = IsCovered();
      return Clock::now() - start < (isCovered ? 30s : 300ms) && (isCovered || UIService::IsBusy() || !HearsRequests());
    };
    for (; isOnTheWay(); Wait(40ms)) std::this_thread::sleep_for(4ms);
    for (int i = 0; i < 50 && UIService::IsBusy(); ++i) Wait(40ms);
    Wait(200ms);
  }

  bool IsMenuAtRest() {
    Settle();
    return TopWindow() == kMenu && HearsRequests();
  }

  // What is paid later brings its reward at any moment, or is refused because he has paid for the same at once, too.
  bool CloseWhatComesLater() {
    const auto window = TopWindow();
    return (window == "RewardReceiveUIWindow" && PressFirst({"InvisibleBackgroundButton"})) ||
           (window == "SocialWidgetsUIWindow" && PressFirst({"SocialWidgetsUIWindow/DenyButton"})) ||
           (window == "UIWidgetPopupSomethingWentWrong" && PressFirst({"AcceptButton"}));
  }

  bool IsInMenu() {
    CloseWhatComesLater();
    return TopWindow() == kMenu && HearsRequests();
  }

  // The key is for the screen, and not for what has just come above it.
  void CloseScreen() {
    Until([this] { return !UIService::IsBusy() && !CloseWhatComesLater(); }, "the screen to be uncovered");
    Close();
  }

  void ExpectMenuToAnswer() {
    constexpr int kOrderOfTheOnlyWindow = 10;
    EXPECT_EQ(UIService::CurrentSortingOrder(), kOrderOfTheOnlyWindow) << "Another window is open below the menu.";
    const auto isInMenu = [this] { return IsInMenu(); };
    // One after the other: each way meets one of them, and the close key.
    static constexpr const char* kAnswers[] = {"TroopsButton", "ShopButton", "SettingsButton", "BattleButton"};
    const auto* const button = kAnswers[_ways++ % std::size(kAnswers)];
    Until([&] { return IsInMenu() && !UIService::IsBusy() && PressFirst({button}); }, button);
    Until([this] { return TopWindow() != kMenu; }, "the menu to answer");
    Settle();
    if (Find("WarningNoConqueror"))
      return ReturnToMenu(*this);  // He was called away from a deck that he has to finish.
    CloseScreen();
    Until(isInMenu, "the close key to lead back");
    if (GetParam().isPhone) return;
    CloseScreen();
    Until([this] { return TopWindow() != kMenu; }, "the close key to ask whether to end the game");
    Settle();
    CloseScreen();
    Until(isInMenu, "the question to go");
  }

  void Recover() {
    _friend = nullptr;  // His line ends with the backend.
    Restart();
    ServeMatches();
    ReturnToMenu(*this);
  }

  void ClickAgain() { PressAt(Mouse::Position()); }
  void ClickOnceMore() {
    Wait(240ms);
    PressAt(Mouse::Position());
  }
  void PressTheCloseKey() {
    Wait(80ms);
    Keyboard::Press(Key::Escape);
    Wait(40ms);
    Keyboard::Release(Key::Escape);
  }
  void AskForAnotherScreen() { GlobalServices::Get<ILegacyStateSwitcher>()->GoToMetaCards(); }
  void Invite() {
    if (!_friend) _friend = std::make_unique<Partner>(Settings());
    _friend->Ask(calls::SendFriendInvite, MetaServer::Profile()->Id());
  }
  // What is under way goes on after the next login, as it would not for another account.
  void LoseTheLine() { MetaServer::Instance()->Services()->Disconnect(); }
  void ChangeTheProfile() {
    StandIn().EditProfile(MetaServer::Profile()->Id(), [](auto& profile) { ++profile.gameInfo.Set().battlesWon; });
  }
  // A friend joins the player's team, and its hub takes the place of what is open: nothing of that stays above it.
  void FormATeam() {
    constexpr auto kHub = "TeamHubUIWindows";
    // Stores, ads and friends belong to no screen, nor does the news of a payment.
    constexpr std::string_view kOthers[] = {"Sheet", "Ad", "UIWaitingServerWidget", "PayForPurchaseUIWindow",
                                            "SocialWidgetsUIWindow"};
    Settle();
    const auto hub = UIService::TryGetLoadedWindow(Type::Of<team_hub::TeamHubUIWindows>());
    if (IsBattleOpen() || (hub && hub->IsUsedInState())) return;  // In an open hub the team forms below its screens.
    constexpr int kMostInvitations = 8;  // that the backend lets a player send in a minute, and some to spare
    if (!_friend || ++_teams % kMostInvitations == 0) _friend = std::make_unique<Partner>(Settings());
    _friend->Ask(calls::RemoveLobbyMember, _friend->Id);
    std::set<std::string> open;
    for (const auto& window : SeenWindows()) open.insert(window->Name());
    _friend->Ask(calls::SendTeamInvite, MetaServer::Profile()->Id(), {});
    MetaServer::ApplyTeamInvite(_friend->Id, _friend->Id, {}).Forget();
    Until([&] { return Find(kHub) || TopWindow().ends_with("TutorialInfoPanel"); }, "the team's hub");
    Settle();
    for (const auto& window : SeenWindows()) {
      if (window->Name() == kHub) break;
      if (std::ranges::count(kOthers, window->Name()) == 0)
        EXPECT_FALSE(open.contains(window->Name())) << window->Name() << " lies above the hub.";
    }
    PressFirst({"SocialWidgetsUIWindow/DenyButton"});  // The invitation has been accepted without it.
  }
  void TearDown() override {
    _friend = nullptr;
    OnlineJourney::TearDown();
  }

  static constexpr std::pair<const char*, void (Walker::*)()> kMishaps[] = {
      {"a second click", &Walker::ClickAgain},
      {"the close key", &Walker::PressTheCloseKey},
      {"a request for another screen", &Walker::AskForAnotherScreen},
      {"an invitation", &Walker::Invite},
      {"a lost line", &Walker::LoseTheLine},
      {"a profile from outside", &Walker::ChangeTheProfile},
      {"a friend who joins the player's team", &Walker::FormATeam},
      {"the second half of a double click", &Walker::ClickOnceMore},
  };

  const int _mishap = NumberFrom("GAME_WALK_MISHAP", 0);
  // A mishap may close what the control opens, or cover it. So he presses it once more to learn where it leads.
  const std::vector<int> _rounds = _mishap > 0 ? std::vector{_mishap, 0} : std::vector{0};
  std::string _language;
  std::unique_ptr<Partner> _friend;
  int _teams = 0;
  std::set<std::pair<std::string, std::string>> _visited;  // screens, each behind the one below it
  std::map<std::string, std::set<std::string>> _pressed;   // the controls, and the screens below theirs
  std::map<Place, std::vector<Way>> _waysTo{{{kMenu}, {{}}}};
  std::size_t _read = 0;  // of the log
  int _ways = 0;
};

INSTANTIATE_TEST_SUITE_P(, Walker, ::testing::ValuesIn(Beginnings("GAME_WALK_DEPTH")), PlayerAndDevice);

TEST_P(Walker, EveryWayLeadsBack) {
  Begin();
  const auto depth = static_cast<std::size_t>(NumberFrom("GAME_WALK_DEPTH", 3));
  const bool isLong = std::getenv("GAME_WALK_DEPTH") != nullptr;
  const auto end = Clock::now() + 25s;
  const auto isOver = [&] { return !isLong && Clock::now() > end; };
  std::vector<Place> places{{kMenu}};
  for (std::size_t screens = 1; screens <= depth && !isOver(); ++screens) {
    std::vector<Place> further;
    for (const auto& place : places) std::ranges::move(Visit(place, isOver), std::back_inserter(further));
    std::cout << screens << " screens deep: " << PressedControls() << " controls\n" << std::flush;
    places = std::move(further);
  }
}

// Below many of them lie screens that have a use for the keys, too.
TEST_P(Walker, KeysActOnTheUppermostScreen) {
  if (GetParam().player != "veteran" || GetParam().isPhone) GTEST_SKIP() << "He needs skills to manage, and keys.";
  Begin();
  const Way ways[] = {
      {"TroopsButton", "Deck/UnitCardSlot1/AtRest", "Deck/UpgradeButton", "InfoTab", "Skills/ManageButton"},
      {"TroopsButton", "NationInfoButton"},
  };
  for (const auto& way : ways) {
    for (const auto& control : way) Click(control);
    Wait(2s);
    // An ad, the wait for an answer and a store's sheet lie above all windows.
    const auto pressBelow = [this](const char* cover) {
      Expect(cover);
      for (const auto key : {Key::Tab, Key::RightArrow, Key::Escape})
        EXPECT_EQ(UnseenChanges(*this, [&] { Journey::Press(key); }), "") << "below " << cover;
    };
    const auto ad = StandInAd::Play("shop");
    pressBelow("Ad");
    Until([&] { return ad.IsDone(); }, "the ad's end");
    const auto waiting = UIWaitingScreen::Show();
    pressBelow("UIWaitingServerWidget");
    UIWaitingScreen::Hide().Forget();
    ExpectGone("UIWaitingServerWidget");
    const auto sheet = StandInSheet::Show({"Store", "A tank", {"Cancel", "Pay"}});
    pressBelow("Sheet");
    Until([&] { return sheet.IsDone(); }, "the sheet's end");
    PressKeys();
    GoBack(way);
  }
  std::set<std::string> visited;
  for (auto name = GoToNextScreen(visited); !name.empty(); name = GoToNextScreen(visited)) {
    SCOPED_TRACE(name);
    std::cout << name << '\n' << std::flush;
    Wait(2s);
    PressKeys();
    GoBack({name});
  }
}

// After them the menu has once heard nothing, or another window was open below it.
TEST_P(Walker, WaysThatLeadToOneScreenTwiceLeadBack) {
  Begin();
  const Way ways[] = {
      {"RatingRoadButton", "NationsTab", "NationInfo", "NationInfoButton"},
      {"ShopButton", "CratesTab", "Lootboxes/SlotCurrencyImage", "BuySingle"},
  };
  for (const auto& way : ways) {
    for (const auto& control : way) Click(control);
    GoBack(way);
  }
}

}  // namespace
}  // namespace game
