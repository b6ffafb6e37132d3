// A player who comes back when seasons have passed, and had left everything unfinished.
#include <gmock/gmock.h>

#include <nlohmann/json.hpp>
#include <regex>
#include <set>

#include "backend/backend.h"
#include "client/testing/journey.h"
#include "client/testing/screens.h"
#include "client/testing/seen_objects.h"
#include "client/testing/way_back.h"
#include "meta/server/meta_server.h"
#include "protomodel/events/draw.proto.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/events/marathon.proto.h"
#include "protomodel/growthfund/growthfund.proto.h"
#include "protomodel/player/mail/mail.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/quest/daily_quests_session.h"
#include "protomodel/runtime/json.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using nlohmann::json;
using protomodel::player::mail::ParcelType;

// Everything else in the shop and among the events ends some day.
constexpr auto kEndlessEvent = R"({"events": {"gacha_supplies": {
  "trigger": "OnLogin", "triggerParams": {}, "lifeTime": -1, "type": "Gacha",
  "conditions": {"lifeTime": {"startTime": -1, "endTime": -1}, "leagueRange": {"min": 0, "max": 4}},
  "bannerTitle": "Events/SUPPLIES", "bannerFront": "model:lootbox_small",
  "subScreenTitle": "Events/SUPPLIES", "subScreenImage": "model:lootbox_small"}}})";

constexpr auto kLostSections = R"({"events": null, "sprintEvents": null, "gachaEvents": null, "eventsCollection": null,
  "leaderboards": null, "contests": null, "offers": null, "subOffers": null, "dynamicOffers": null, "shopItems": null,
  "dailyOffersItems": null, "growthFund": null, "growthFunds": null, "marathonDays": null, "quests": null,
  "dailyQuests": null, "weeklyQuests": null, "battlePasses": null, "subscriptionSettings": null,
  "ratingRewards": null, "hornOfPlentyLeagues": null, "customPopupPages": null, "customPopupTriggers": null,
  "ads": null, "skillCollection": null, "products": null})";

json Account() { return json::parse(protomodel::ToJson(*MetaServer::Profile())); }

void Complete(auto& quests) {
  for (auto& [id, quest] : quests) quest->isComplete = true;
}

class LongAbsence : public Journey {
 protected:
  // What he has reached and paid for, and hasn't collected.
  void LeaveAllUnfinished() {
    StandIn().EditProfile(MetaServer::Profile()->Id(), [](auto& profile) {
      profile.battlePass->purchased = true;
      for (auto& [index, week] : profile.battlePass->weeks) Complete(week->quests);
      Complete(profile.dailyQuestsSession->quests);
      for (auto& [index, day] : profile.marathon->days) Complete(day->quests);
      auto& events = *profile.eventsCollection;
      for (auto& event : events.activeEvents) {
        event->progress = 110;
        event->isPremium = true;
      }
      for (auto& [type, draw] : events.drawInfos) draw->drawCount = 7;
      for (auto& [id, fund] : profile.growthFunds) fund->isPremium = true;
      profile.leagues->growthFund.Set().activated = true;
      for (int i = 0; i < 100; ++i) {
        auto& letter = profile.mailbox->old["letter" + std::to_string(i)].Set();
        letter.type = ParcelType::TextNotification;
      }
    });
    for (const auto* const step : {"ShopButton", "TokensTab", "Tokens/Buy"}) Click(step);
    ClickText("Pay later");
    Click("PayForPurchaseUIWindow/CloseButton");
    ReturnToMenu(*this);
  }

  void LookEverywhere() {
    static const std::regex s_nonsense(R"((^|\s)(-\d+|\d{5,}) ?(d|h|m|s)\b)");  // of a countdown
    std::set<std::string> visited;
    for (auto name = GoToNextScreen(visited); !name.empty(); name = GoToNextScreen(visited)) {
      Wait(2s);
      for (const auto& window : SeenWindows())
        for (const auto& text : SeenTexts(*window))
          EXPECT_FALSE(std::regex_search(text, s_nonsense)) << name << ", " << window->Name() << ": " << text;
      ReturnToMenu(*this);
    }
  }
};

TEST_F(LongAbsence, CostsNothingThatWasThePlayersHoweverLongItLasts) {
  std::set<json> gains;
  for (const auto absence : {30 * 24h, 366 * 24h}) {  // Both outlast the season.
    SCOPED_TRACE(absence / 24h);
    Start({.player = "veteran",
           .isPhone = true,
           .config = kEndlessEvent,
           .hasPopups = true,
           .checksScreens = false,
           .endsInMenu = false});
    ReturnToMenu(*this);
    LeaveAllUnfinished();
    const auto before = Account();
    Restart(absence);
    ReturnToMenu(*this);
    Until([] { return MetaServer::Profile()->gameInfo->purchasesCount == 1; }, "what was paid for meanwhile");
    Wait(1s);
    ReturnToMenu(*this);
    const auto after = Account();
    for (const auto* const kept : {"/rating", "/growthFunds", "/leagues", "/marathon", "/tutorialInfo",
                                   "/inventory/deckSet", "/eventsCollection/drawInfos", "/mailbox/old/letter99"}) {
      const json::json_pointer place(kept);
      EXPECT_EQ(after.at(place), before.at(place)) << kept;
    }
    auto balance = after["currencies"];
    balance.erase("0");  // Coins also come with the windows that he closes.
    gains.insert(balance);
    EXPECT_GT(std::stoll(balance["1"].get<std::string>()),
              std::stoll(before["currencies"]["1"].get<std::string>()) + 100)
        << "The pass and the sprint have paid nothing.";
  }
  EXPECT_EQ(gains.size(), 1u) << json(gains);

  // What was read long ago needn't go out with every answer, but a receipt is good for one purchase only.
  const auto isReceipt = [](const auto& one) { return one.second->type == ParcelType::DefaultStorePurchase; };
  Until([&] { return std::ranges::any_of(MetaServer::Profile()->mailbox->old, isReceipt); }, "the receipt");
  EXPECT_FALSE(MetaServer::Profile()->mailbox->old.Find("letter0"));

  LookEverywhere();
}

// A release may lose something by mistake, and the next one has it again.
TEST_F(LongAbsence, CostsNothingThatThePlayerHasThoughMuchHasGoneMeanwhile) {
  Start({.player = "veteran", .hasPopups = true, .checksScreens = false, .endsInMenu = false});
  ReturnToMenu(*this);
  LeaveAllUnfinished();
  // He would have to spend them on the way.
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](auto& profile) { profile.inventory->jokers.Clear(); });
  const auto before = Account();
  RestartBackend(kLostSections);
  Restart(400 * 24h);
  ReturnToMenu(*this);
  LookEverywhere();
  const auto after = Account();
  for (const auto* const kept : {"/rating", "/growthFunds", "/leagues", "/inventory/cards", "/inventory/generals",
                                 "/inventory/deckSet", "/eventsCollection/drawInfos", "/currencies/1"}) {
    const json::json_pointer place(kept);
    EXPECT_EQ(after.at(place), before.at(place)) << kept;
  }
  RestartBackend("");
  Restart(24h);
  Until([] { return MetaServer::Profile()->gameInfo->purchasesCount == 1; }, "what was paid for a year ago");
  for (const auto& error : Errors())
    if (error.find("Exception") == error.npos) AllowError(error);  // The log may tell what there isn't.
}

}  // namespace
}  // namespace game
