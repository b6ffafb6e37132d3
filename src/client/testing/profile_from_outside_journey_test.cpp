// The player's account changes while a screen is open: a gift, another device, a payment in the browser. A moment later
// the screen shows what it would show if it were opened now.
#include <gmock/gmock.h>

#include <algorithm>
#include <set>

#include "backend/backend.h"
#include "client/testing/beginnings.h"
#include "client/testing/journey.h"
#include "client/testing/screens.h"
#include "client/testing/way_back.h"
#include "features/battle_pass/battle_pass_progress.h"
#include "features/events/window/event_pass.h"
#include "framework/locators/global_services.h"
#include "meta/rules/lists.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/battlepass/battlePass.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/events/marathon.proto.h"
#include "protomodel/growthfund/growthfund.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/quest/daily_quests_session.h"
#include "protomodel/shop/offer.h"
#include "protomodel/shop/shop.proto.h"
#include "ui/routes/legacy_state_switcher.h"

namespace game {
namespace {

using namespace std::chrono_literals;

constexpr auto kTank = "usa_tank";
constexpr auto kScout = "usa_general_scout";

// That a screen may show, and again each time.
void ChangeEverything(Profile& profile) {
  // The additions have no upper limit and differ after each call, so a screen that missed an edit
  // shows an old number.
  for (auto& [currency, amount] : profile.currencies) amount += 12'000;
  for (auto& [id, card] : profile.inventory->cards) {
    card->shards += 3;
    // Goes round from 1 to 5, so the level changes each time but stays in range: 3 becomes 4, and
    // 5 becomes 1. Mastery goes round to 3 and the generals' level to 10 in the same way.
    card->level = card->level % 5 + 1;
    card->masteryLevel = card->masteryLevel % 3 + 1;
    for (auto& [slot, skill] : card->skillBySlot) ++skill->level;
  }
  if (auto* const tank = profile.inventory->cards.Find(kTank))  // puts a skin on, or off again
    (*tank)->skin = (*tank)->skin.empty() ? "usa_tank_desert" : "";
  for (auto& [id, general] : profile.inventory->generals) {
    general->shards += 7;
    general->level = general->level % 10 + 1;
  }
  for (auto& [id, points] : profile.inventory->masteryPointsByCard) points->amount += 5;
  // The switches here and below turn back with every second call, so a screen meets both states
  // over the test.
  for (auto& [id, fund] : profile.growthFunds) fund->isPremium = !fund->isPremium;
  auto& pass = profile.battlePass.Set();
  pass.purchased = !pass.purchased;
  for (auto& item : profile.dailyOffers->items) item->enabled = !item->enabled;
  for (auto& [id, quest] : profile.dailyQuestsSession->quests)
    for (auto& [stepId, step] : quest->steps) step->param += 1;
  for (auto& event : profile.eventsCollection->activeEvents) event->progress += 3;
  for (const auto& offer : profile.offersCollection->activeOffers) {
    auto& amount = profile.purchasedOfferAmountById[offer->id];
    // 0 becomes 1 and 1 becomes 0, so an offer is bought and available by turns.
    amount = 1 - amount;
  }
}

// What runs by itself isn't compared, the numbers of clocks, nor what is new until it has been seen.
bool IsClock(const std::string& text) {
  // Needs a digit as well as a unit or a colon: "2h 15m" and "12:30" count, "Level 5" doesn't. The
  // parameter is an unsigned char because isdigit isn't defined for the negative values that bytes
  // of UTF-8 may have as char.
  return std::ranges::any_of(text, [](unsigned char c) { return std::isdigit(c); }) &&
         (text.find("h ") != text.npos || text.find("m ") != text.npos || text.find("d ") != text.npos ||
          text.ends_with("s") || text.ends_with("m") || text.ends_with("h") || text.find(':') != text.npos);
}

std::multiset<std::string> TextsOfTop(const Journey& journey) {
  // Sorted, as set_difference requires, and a text that is shown twice counts twice.
  std::multiset<std::string> texts;
  for (auto& text : journey.Texts(journey.TopWindow()))
    if (!IsClock(text) && text != "New") texts.insert(std::move(text));
  return texts;
}

// These show something else each time, or nothing of the account. Whoever leaves the daily rewards has collected one.
bool IsAboutSomethingElse(const std::string& screen) {
  constexpr const char* kKinds[] = {"new ",     "popup ",        "hub ",         "daily rewards", "notifications",
                                    "settings", "mastery guide", "nation level", "map selection", "custom match"};
  // Compares beginnings, so the space in "new " matters: without it a name such as "newbie" would
  // be skipped too.
  return std::ranges::any_of(kKinds, [&](const char* kind) { return screen.starts_with(kind); });
}

class AccountJourney : public Journey, public ::testing::WithParamInterface<Beginning> {};

// PlayerAndDevice has to give each case a name of its own, since GoogleTest refuses duplicates.
INSTANTIATE_TEST_SUITE_P(, AccountJourney, ::testing::ValuesIn(Beginnings("GAME_ALL_PLAYERS")), PlayerAndDevice);

// Needs no expected texts: each screen is read after an edit made while it is open, then opened
// again and read once more, and the second reading is the measure for the first.
TEST_P(AccountJourney, AnOpenScreenFollowsTheAccount) {
  Start({.player = GetParam().player, .isPhone = GetParam().isPhone, .checksScreens = false});
  ExpectMenu();
  // Which screens there are depends on the account too.
  const auto screens = [] { return Screens(kTank, kScout, "usa_tank_winter", "ThreeBridges"); };
  // Looks the name up in a fresh list, because the edit may have changed which screens there are.
  // If the name is gone, nothing is opened, the menu stays on top and the caller skips the
  // comparison.
  const auto open = [&](const std::string& name) {
    ExpectMenu();
    Wait(1s);  // The last screen may still hear requests while it ends.
    for (const auto& [screen, way] : screens())
      if (screen == name) GlobalServices::Get<ILegacyStateSwitcher>()->GoToState(way);
    const auto isOnItsWay = [&] { return TopWindow() == kMenu || TopWindow() == "UIWaitingServerWidget"; };
    // Gives the screen up to 6 s to appear, then 2.5 s more to fill.
    for (int i = 0; i < 60 && isOnItsWay(); ++i) Wait(100ms);
    Wait(2500ms);
  };
  const auto sprint = events::InGameEventUtils::TryFindActiveEventById(*MetaServer::Profile(), "sprint_victory");
  if (sprint) events::PremiumEventPassBuyProposalSaver::RewardWatched(*sprint, 1000);  // It would be offered by itself.
  for (const auto& [name, way] : screens()) {
    if (IsAboutSomethingElse(name)) continue;
    SCOPED_TRACE(name);
    open(name);
    const auto before = MetaServer::Profile();
    // Changes what the backend holds, not the client's copy, so the news has to reach the client
    // by itself.
    StandIn().EditProfile(before->Id(), &ChangeEverything);
    // The profile is replaced as a whole, so another pointer shows that the edit has arrived.
    Until([&] { return MetaServer::Profile() != before; }, "the new profile");
    Wait(1500ms);
    const auto followed = TextsOfTop(*this);
    // Has to be asked before ReturnToMenu, after which the menu is on top in any case.
    bool isComparable = TopWindow() != kMenu;  // Some are shown once, or have nothing more to sell.
    ReturnToMenu(*this);
    open(name);
    const auto reopened = TextsOfTop(*this);
    isComparable = isComparable && TopWindow() != kMenu;
    ReturnToMenu(*this);
    if (!isComparable) continue;
    std::vector<std::string> stale;
    std::vector<std::string> missing;
    // Followed {"5", "Gold"} and reopened {"6", "Gold"} leave "5" as stale and "6" as missing. One
    // direction alone would overlook texts that were only added or only left over.
    std::ranges::set_difference(followed, reopened, std::back_inserter(stale));
    std::ranges::set_difference(reopened, followed, std::back_inserter(missing));
    // EXPECT rather than ASSERT, so that one failing screen doesn't keep the rest from being
    // tried.
    EXPECT_THAT(stale, ::testing::IsEmpty());
    EXPECT_THAT(missing, ::testing::IsEmpty());
  }
}

TEST_F(Journey, AScreenShowsWhatComesWhileItOpens) {
  Start({.player = "veteran"});
  int points = 0;
  // The texts are functions because they are built at the check, after the edit; points is
  // captured by reference for the same reason.
  const std::pair<std::string, std::function<std::string()>> screens[] = {
      {"EventsButton", [&] { return TranslateWith("Events/POINTS_COLLECTED", points); }},
      {"RatingRoadButton", [] { return Format("{0} / ", MetaServer::Profile()->RatingTotalCurrent()); }},
      {"BattlePassButton", [] { return Format("{0} / ", battle_pass::LevelProgress::OfPlayer().points); }},
      {"NewbieMarathonButton", [&] { return Format("{0}/", points); }}};
  // Each delay lets the edit arrive at another moment of the opening.
  for (const auto delay : {40ms, 80ms, 120ms, 200ms}) {
    for (const auto& [button, text] : screens) {
      Click(button);
      Wait(delay);
      // Rises before every edit and isn't reset between the delays, so no earlier text can pass
      // for the new one: the marathon expects "4/" in the first round and "8/" in the second.
      ++points;
      const auto before = MetaServer::Profile();
      StandIn().EditProfile(before->Id(), [&](Profile& profile) {
        // Each edit touches what all four screens show, whichever is open. The player must have
        // the sprint event and the marathon's days[1], as neither is checked.
        profile.rating[profile.SelectedNation()] += 1;
        FindById("sprint_victory", profile.eventsCollection->activeEvents)->progress = points;
        ++profile.battlePass->points;
        for (auto& [id, quest] : profile.marathon->days[1]->quests)
          for (auto& [step, progress] : quest->steps) progress->param = points;
      });
      Until([&] { return MetaServer::Profile() != before; }, "the new profile");
      Wait(1s);
      // Only the beginning is compared, which leaves the goal after the slash open: "4/" fits
      // "4/10" but not "14/10".
      EXPECT_THAT(Texts(TopWindow()), ::testing::Contains(::testing::StartsWith(text()))) << button << delay.count();
      Close();
    }
  }
}

TEST_F(Journey, MarksAndModesGoWithWhatTheyStandFor) {
  Start({.player = "veteran"});
  // Takes a plain function pointer, so the lambdas passed to it can't capture anything.
  const auto edit = [&](void (*change)(Profile&)) { StandIn().EditProfile(MetaServer::Profile()->Id(), change); };
  // The mark has to be seen first, or its absence later would prove nothing. The same goes for
  // Ranked/Available below.
  Expect("TroopsButton/Mark");
  edit([](Profile& profile) {
    // Currencies, shards and mastery points go together, so that none of them is left to keep the
    // mark alive.
    profile.currencies.Clear();
    for (auto& [id, card] : profile.inventory->cards) card->shards = 0;
    profile.inventory->masteryPointsByCard.Clear();
  });
  ExpectGone("TroopsButton/Mark");
  Click("BattleButton");
  Expect("Ranked/Available");
  // Edited while the window with the modes is open, so it has to follow without being opened
  // again.
  edit([](Profile& profile) { profile.ratingTotalMax = 0; });
  ExpectGone("Ranked/Available");
}

}  // namespace
}  // namespace game
