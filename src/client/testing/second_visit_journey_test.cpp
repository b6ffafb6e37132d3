// Windows outlive a visit, and whatever the next one doesn't set anew stays as it was: where it was scrolled to, in the
// language of that time, and with the things of another player.
#include <algorithm>
#include <cmath>
#include <map>
#include <regex>

#include "backend/backend.h"
#include "backend/game_content.h"
#include "client/testing/journey.h"
#include "client/testing/partner.h"
#include "client/testing/seen_objects.h"
#include "client/testing/way_back.h"
#include "features/login/code_link.h"
#include "meta/server/meta_server.h"
#include "platform/core/format.h"
#include "platform/scene/scenes.h"
#include "platform/scene/transform.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "platform/ui/scroll_view.h"
#include "protomodel/battlepass/battlePass.proto.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/runtime/json.h"
#include "ui/widgets/tabs.h"
#include "ui/widgets/toggle_buttons.h"

namespace game {
namespace {

using namespace std::chrono_literals;

using Look = std::map<std::string, std::string>;

// Kept in milliseconds because ManySeasons adds its count() straight to startTime and endTime; the
// last test converts it to seconds before it lets that time pass.
constexpr std::chrono::milliseconds kSeason = 28 * 24h;

// What each object shows, by its path. Countdowns go on between two visits.
void Note(const Transform& object, const std::string& path, Look& look) {
  // Returns before look[path] makes an entry, so neither the banner nor anything below it is
  // compared.
  if (object.Name() == "OffersBanner") return;  // where offers take turns
  auto& shown = look[path];
  shown = object.GetGameObject()->IsActive() ? "shown" : "hidden";
  // Nothing below a hidden object is noted, so what it still holds from before can't make two
  // looks differ.
  if (!object.GetGameObject()->IsActive()) return;
  // "2d 5h left" becomes "(time)left", since the space behind a unit belongs to the match.
  static const std::regex s_countdown(R"((\d+ ?(d|h|m|s|T\.|Std\.|min|Sek\.) ?)+)");
  if (const auto label = object.GetComponent<Label>())
    shown += Format(" \"{0}\"", std::regex_replace(label->GetText(), s_countdown, "(time)"));
  if (const auto image = object.GetComponent<Image>(); image && image->GetSprite())
    shown += Format(" {0}", image->GetSprite()->Name());
  if (const auto graphic = object.GetComponent<Graphic>()) {
    const auto& color = graphic->GetColor();
    // Rounded to steps of 1/255, so that 0.5 is noted as 128 and smaller differences don't count.
    for (const float part : {color.r, color.g, color.b, color.a}) shown += Format(" {0}", std::lround(part * 255));
  }
  if (const auto rect = object.GetComponent<RectTransform>()) {
    const auto corner = rect->WorldCorners()[0];
    shown += Format(" at {0}, {1}", std::lround(corner.x), std::lround(corner.y));
  }
  // Numbers siblings of one name so that each keeps its own entry: two called Slot become Slot1
  // and Slot2.
  std::map<std::string, int> namesakes;
  for (const auto* const child : object.ChildList())
    Note(*child, Format("{0}/{1}{2}", path, child->Name(), ++namesakes[child->Name()]), look);
}

// Cuts from the first quotation mark to the last, so that a text with quotation marks of its own
// stays whole. Objects without a label drop out.
Look TextsOf(const Look& look) {
  Look texts;
  for (const auto& [path, shown] : look)
    if (const auto begin = shown.find('"'); begin != shown.npos)
      texts[path] = shown.substr(begin, shown.rfind('"') + 1 - begin);
  return texts;
}

class SecondVisit : public Journey, public ::testing::WithParamInterface<bool> {
 protected:
  static constexpr const char* kButtons[] = {
      "BattleButton",         "TroopsButton",        "ShopButton",        "DrawButton",
      "EventsButton",         "GachaButton",         "BattlePassButton",  "RatingRoadButton",
      "NewbieMarathonButton", "LeaderboardStatus",   "RearSupportBanner", "SubscriptionButton",
      "CustomPopupBanner",    "OffersBanner/Offer1", "AvatarButton",      "FriendsButton"};

  static bool IsPhone() { return GetParam(); }

  // Leaves the windows filled with the things of another account. LookEverywhere is called for its
  // effect here and its looks are dropped; at the end the first player is back in his menu.
  void LetAnotherPlayerLook() {
    const std::string first = MetaServer::Profile()->Id();
    const Partner other(Settings());
    StandIn().EditProfile(other.Id, [](auto& profile) {
      for (auto& [currency, amount] : profile.currencies) amount += 1'234;
      // Wraps round after 5, so that the level differs from the old one: 3 becomes 4, and 5
      // becomes 1.
      for (auto& [id, card] : profile.inventory->cards) card->level = card->level % 5 + 1;
      for (auto& event : profile.eventsCollection->activeEvents) event->progress += 3;
    });
    ChangeTo(other.Id);
    LookEverywhere(true);
    ChangeTo(first);
  }
  void BeginWinter() {
    StandIn().EditProfile(MetaServer::Profile()->Id(), [](auto& profile) {
      auto& event = profile.eventsCollection->activeEvents.emplace_back().Set();
      event.id = "sprint_winter";
      event.startTime = protomodel::SynchronizedNow();
      event.lifetime = protomodel::kDay;
    });
  }
  void ChangeTo(const std::string& id) {
    login::SwitchAccount(id, StandIn().SecretOf(id).value()).Forget();
    Until([&] { return MetaServer::Profile()->Id() == id; }, "the other player");
    // Without this wait ExpectMenu could be content with the lobby of the player who is just
    // leaving.
    Until([&] { return TopWindow() != kMenu; }, "the end of the first player's lobby");
    ExpectMenu();
  }

  // The menu, the screens behind its buttons with their pages, and those of the settings.
  std::map<std::string, Look> LookEverywhere(bool scrollsAway = false) {
    // Pages get the button and the tab as their key, such as "ShopButton/TokensTab", while the
    // tabs of the settings stand under their bare names.
    std::map<std::string, Look> looks = {{"menu", LookAround()}};
    for (const std::string button : kButtons) {
      Open(button);
      looks[button] = LookAround();
      // The names are gathered once, before the first press. Where none of a tab's objects is
      // free, PressAnyOf presses nothing and the screen is noted as it stands.
      for (const auto& tab : Tabs()) {
        if (scrollsAway) ScrollAway();
        PressAnyOf(SeenObjects(tab));
        looks[button + "/" + tab] = LookAround();
      }
      if (scrollsAway) ScrollAway();
      ReturnToMenu(*this);
      ExpectMenu();
    }
    Open("SettingsButton");
    looks.merge(LookAtSettings());
    Close();
    ExpectMenu();
    return looks;
  }
  std::map<std::string, Look> LookAtSettings() {
    std::map<std::string, Look> looks;
    for (const std::string tab : {"AccountTab", "SoundTab", "GameTab", "LanguageTab", "ControlsTab", "MainTab"}) {
      // Not every device has all of these; ChooseGerman, for one, presses LanguageTab on phones
      // only.
      if (!Find(tab)) continue;
      Click(tab);
      looks[tab] = LookAround();
    }
    return looks;
  }
  // The texts with which the menu comes back.
  Look CloseSettings() {
    Look first;
    Close();
    const auto isBack = [&] {
      Look look;
      if (const auto menu = Find(kMenu)) Note(*menu->GetTransform(), "", look);
      // merge() adds only the paths that aren't there yet, so each object keeps the text that it
      // was first seen with, even if a later poll finds another one.
      first.merge(TextsOf(look));
      return HearsRequests();
    };
    Until(isBack, "the menu");
    return first;
  }
  // Leaves the settings open, since LookAtSettings and CloseSettings go on from there.
  void ChooseGerman() {
    Open("SettingsButton");
    if (IsPhone()) Click("LanguageTab");
    if (!IsPhone()) ClickText("English");
    ClickText("Deutsch");
    Expect("Title", "Einstellungen");
  }

  void Open(const std::string& button) {
    Click(button);
    // LookAround reads the uppermost window, which could otherwise still be the menu.
    Until([&] { return TopWindow() != kMenu; }, button + " to open its screen");
  }
  Look LookAround() {
    Mouse::Leave();
    Wait(3s);
    Look look;
    const auto hasAllPictures = [&] {  // Portraits are drawn beside the game, which is faster here than the clock.
      look.clear();
      Note(*SeenWindows().front()->GetTransform(), "", look);
      return std::ranges::none_of(look, [](const auto& object) {
        return object.first.find("/LoadingObj") != std::string::npos && object.second.starts_with("shown");
      });
    };
    Until(hasAllPictures, "the pictures");
    for (const auto pause : {700ms, 200ms}) {  // What pulses may look the same again after one of them.
      Look later;
      Wait(pause);
      Note(*SeenWindows().front()->GetTransform(), "", later);
      // An object that is gone in the later look reads as an empty string there and is dropped
      // like one that has changed. What remains looked the same at about 0, 700 and 900 ms.
      std::erase_if(look, [&](const auto& object) { return later[object.first] != object.second; });
    }
    return look;
  }

 private:
  static std::vector<std::string> Tabs() {
    std::vector<std::string> tabs;
    for (const auto& control : SeenControls())
      if ((control->GetComponentInParent<TabToggle>() || control->GetComponentInParent<UIToggleButton>()) &&
          std::ranges::count(tabs, control->Name()) == 0)
        tabs.push_back(control->Name());
    return tabs;
  }
  static void ScrollAway() {
    for (const auto& list : SeenWindows().front()->GetComponentsInChildren<ScrollView>())
      list->SetNormalizedPosition({1, 0});
  }
};

// Walks through the expected looks only: an object that the others lack fails against an empty
// text, while one that only they have goes unnoticed. They are taken by value because operator[]
// adds entries.
void ExpectSame(const std::map<std::string, Look>& expected, std::map<std::string, Look> looks) {
  for (const auto& [screen, look] : expected)
    for (const auto& [path, shown] : look)
      if (const auto& other = looks[screen][path]; other != shown)
        ADD_FAILURE() << screen << path << ": " << other << " instead of " << shown;
}

// The same windows serve two players and two languages before they are noted, and the screens
// after a restart are the measure. For the settings the sides are swapped, since they hold only a
// few of the keys in fresh.
TEST_P(SecondVisit, ScreensLookAsOnTheFirstAndSpeakTheLanguageChosenMeanwhile) {
  Start({.player = "veteran", .isPhone = IsPhone(), .checksScreens = false});
  LookEverywhere(true);
  LetAnotherPlayerLook();
  BeginWinter();
  ChooseGerman();
  const auto settings = LookAtSettings();
  const auto menu = CloseSettings();
  const auto screens = LookEverywhere();
  Restart();
  const auto fresh = LookEverywhere();
  ExpectSame(settings, fresh);
  ExpectSame({{"menu", menu}}, {{"menu", TextsOf(fresh.at("menu"))}});  // It is still on its way to its place.
  ExpectSame(fresh, screens);
}

// BeginWinter ends the first round, so the second one enters the same hub again and must find the
// other sprite there.
TEST_P(SecondVisit, TheHubsMapsAreSeenInThePresentSeason) {
  Start({.player = "veteran", .isPhone = IsPhone(), .checksScreens = false});
  for (const std::string season : {"Summer", "Winter"}) {
    Click("BattleButton");
    Click("MapsButton");
    const auto isSeen = [&](const auto& image) {
      return image->GetSprite() && image->GetSprite()->Name() == "map:Coastlane+" + season;
    };
    Until([&] { return std::ranges::any_of(Scenes::FindComponents<Image>(), isSeen); }, season);
    ReturnToMenu(*this);
    BeginWinter();
    ExpectMenu();
  }
}

// Seasons for years to come. A client that knows no running one logs in again at its next ping, which may come between
// any two looks.
std::string ManySeasons() {
  const auto known = LoadGameContent();
  protomodel::config::Config config;
  // Round 1 lies 56 days after the known dates and round 19 lies 1,064 days after them. The test
  // that uses this passes a season for at most 16 buttons, which is 448 days.
  for (int round = 0; round < 20; ++round) {
    for (const auto& [id, season] : known.battlePasses) {
      // Key and id get the same suffix, without which each round would overwrite the one before
      // it.
      auto& later = config.battlePasses[id + std::to_string(round)].Set();
      later = *season;
      later.id = id + std::to_string(round);
      later.startTime += (2 * round * kSeason).count();
      later.endTime += (2 * round * kSeason).count();
    }
  }
  return protomodel::ToJson(config);
}

// For each button the window stays open through a whole season and is noted, then closed, opened
// again and noted once more. The second look is the expected one.
TEST_P(SecondVisit, WhatHasStayedOpenForWeeksLooksAsIfItWereOpenedNow) {
  Start({.player = "veteran", .isPhone = IsPhone(), .config = ManySeasons(), .checksScreens = false});
  ExpectMenu();
  for (const std::string button : kButtons) {
    if (!Find(button)) continue;  // Marathons and offers have their time.
    SCOPED_TRACE(button);
    Open(button);
    Wait(1s);  // The loading or the waiting screen may still lie above it.
    const auto window = TopWindow();
    Pass(std::chrono::duration_cast<std::chrono::seconds>(kSeason));
    for (int i = 0; i < 20; ++i) Wait(4s);
    const auto look = LookAround();
    EXPECT_EQ(TopWindow(), window);
    ReturnToMenu(*this);
    ExpectMenu();
    // The button may have left the menu in the weeks that were passed, and then there is nothing
    // to compare with.
    if (!Find(button)) continue;
    Open(button);
    const auto reopened = LookAround();
    if (TopWindow() == window) ExpectSame({{button, reopened}}, {{button, look}});  // An offer may lie above it.
    ReturnToMenu(*this);
    ExpectMenu();
  }
}

INSTANTIATE_TEST_SUITE_P(, SecondVisit, ::testing::Bool(), [](auto run) { return run.param ? "Phone" : "Desktop"; });

}  // namespace
}  // namespace game
