// Questions that stand open when the time of what they are about is over: they go with it, and so does the bank that
// was opened from there. Nobody pays for what comes in its place, and nothing counts as a fault.
#include <string>
#include <vector>

#include "backend/backend.h"
#include "client/testing/balance.h"
#include "client/testing/journey.h"
#include "client/testing/passing_time.h"
#include "client/testing/way_back.h"
#include "meta/server/meta_server.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/shop.proto.h"

namespace game {
namespace {

using namespace std::chrono_literals;

// One row of the table: the buttons that lead to a question, the window it opens, and how long it
// takes until its matter is over. With isPoor the player has no currencies, so that the same
// buttons lead on to an exchange or to the bank. The rows are filled in by position and taken
// apart in the same order by the loop below, so a new member has to fit both.
struct Question {
  const char* name;
  std::vector<const char*> way;  // from the menu
  const char* window;
  std::chrono::hours time;
  bool isPoor = false;
};
// The longest wait, 1080 hours, for what outlasts a day or an offer.
constexpr auto kSeason = 45 * 24h;
const Question kQuestions[] = {
    {"a daily offer", {"ShopButton", "DailyTab", "DailyOffers/SlotCurrencyImage"}, "ConfirmPurchaseUIWindow", 24h},
    {"its price in the bank",
     {"ShopButton", "DailyTab", "DailyOffers/SlotCurrencyImage", "ExchangeCurrencyWindow/Confirm"},
     "BuyCurrencyWindow",
     24h,
     true},
    {"that of a crate",
     {"ShopButton", "CratesTab", "Lootboxes/SlotCurrencyImage", "BuySingle"},
     "ExchangeCurrencyWindow",
     24h,
     true},
    {"that of new daily offers",
     {"ShopButton", "DailyTab", "RefreshDailyOffersButton"},
     "BuyCurrencyWindow",
     24h,
     true},
    {"an offer", {"ShopButton", "OffersTab", "SpecialOffers/InfoButton"}, "OfferSceneUIWindow", 73h},
    {"that of another one",
     {"ShopButton", "OffersTab", "SpecialOffers/CurrencyIcon"},
     "BuyCurrencyWindow",
     kSeason,
     true},
    {"a level of the pass", {"BattlePassButton", "BuyNextLevelButton"}, "BattlePassBuyLevelPopup", kSeason},
    {"its price", {"BattlePassButton", "BuyNextLevelButton"}, "BuyCurrencyWindow", kSeason, true},
    {"a daily quest", {"BattlePassButton", "DailyTab", "SkipQuestButton"}, "BattlePassSkipDailyQuestPopup", 24h},
    {"a draw", {"DrawButton", "ButtonsContainer/PayButton"}, "ConfirmPopupUIWindow", kSeason},
    {"its price",
     {"DrawButton", "ButtonsContainer/PayButton", "ConfirmPopupUIWindow/Cancel"},
     "BuyCurrencyWindow",
     kSeason,
     true},
    {"its unit", {"DrawButton", "SelectButton"}, "SelectFeaturedUnitView", kSeason},
    {"a supply drop", {"GachaButton", "OpenLootbox"}, "ConfirmPurchaseUIWindow", kSeason, true},
    {"the pass of an event", {"EventsButton", "SprintPage/BuyButton"}, "BuyEventPassPopupView", kSeason},
};

TEST_F(Journey, QuestionsEndWithWhatTheyAreAbout) {
  PassingTime time;
  time.Begin();
  Start({.player = "veteran", .isPhone = true, .services = [&](ContainerBuilder& builder) {
           builder.RegisterInstance(time.Device());
         }});
  ExpectMenu();
  // A copy and not the pointer, since each question starts again from this state, whatever the one
  // before has changed.
  const auto untouched = *MetaServer::Profile();
  // Brings back the time and the player for the next question.
  const auto begin = [&](bool isPoor) {
    const auto before = MetaServer::Profile();
    // Passing the negative of what has passed returns to the beginning: after an offer's 73 hours,
    // the clock goes back by 73.
    time.Pass(-time.Passed());
    StandIn().EditProfile(before->Id(), [&](Profile& profile) {
      profile = untouched;
      if (isPoor) profile.currencies.Clear();
    });
    // A new profile object alone isn't enough, as it may still be one from before the edit. The
    // coins have to fit too: none for the poor player, some for the other.
    Until([&] { return MetaServer::Profile() != before && (Coins() == 0) == isPoor; }, "the player as he was");
  };
  for (const auto& [name, way, window, lasts, isPoor] : kQuestions) {
    SCOPED_TRACE(name);
    begin(isPoor);
    for (const auto* const step : way) Click(step);
    Expect(window);
    const auto before = std::pair(Coins(), Tokens());
    time.Pass(lasts);
    ExpectGone(window);
    // An error that comes a little after the window has gone would still be seen.
    Wait(1s);
    EXPECT_FALSE(Find("UIWidgetPopupSomethingWentWrong"));
    EXPECT_GE(std::pair(Coins(), Tokens()), before);
    ReturnToMenu(*this);
  }

  // Nor when he presses before the client has heard of the new day, which brings him new offers for nothing.
  for (const auto* const button : {"DailyOffers/SlotCurrencyImage", "RefreshDailyOffersButton"}) {
    SCOPED_TRACE(button);
    begin(false);
    for (const auto* const step : {"ShopButton", "DailyTab"}) Click(step);
    // The pointer is there before the day changes, so that the press comes as soon as possible
    // after it.
    Hover(button);
    const auto before = MetaServer::Profile();
    time.Pass(24h);
    Click(button);
    // The time of the refresh differs once the new day's offers are there, even if they should be
    // the same ones.
    Until([&] { return MetaServer::Profile()->dailyOffers->refreshed != before->dailyOffers->refreshed; },
          "the new day");
    // Time for a purchase or a question that the press might have set off; the shop has to remain
    // on top.
    Wait(2s);
    EXPECT_EQ(TopWindow(), "ShopUIWindow");
    EXPECT_EQ(Tokens(), before->GetCurrencyAmount(protomodel::common::CurrencyId::Tokens));
    ReturnToMenu(*this);
  }
}

}  // namespace
}  // namespace game
