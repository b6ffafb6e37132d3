// What players buy, and what becomes of their money.
#include <gmock/gmock.h>

#include <cmath>
#include <map>
#include <regex>
#include <string_view>

#include "backend/backend.h"
#include "backend/game_content.h"
#include "client/testing/balance.h"
#include "client/testing/journey.h"
#include "client/testing/partner.h"
#include "client/testing/rewards.h"
#include "client/testing/seen_objects.h"
#include "client/testing/way_back.h"
#include "features/lobby/feature_control/feature_control_system.h"
#include "features/purchases/drop_chances.h"
#include "framework/controllers_tree/controller_registration.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/locators/global_services.h"
#include "meta/items/item_parser.h"
#include "meta/needs/need_checker.h"
#include "meta/rules/item_effects.h"
#include "meta/server/meta_server.h"
#include "meta/server/player_team.h"
#include "net/service/service_manager.h"
#include "net/transport/server_status.h"
#include "platform/input/mouse.h"
#include "platform/localisation/localisation.h"
#include "platform/storage/files.h"
#include "platform/storage/player_prefs.h"
#include "platform/ui/image.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/rect_transform.h"
#include "platform/ui/scroll_view.h"
#include "protomodel/all_messages.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/mail/mail.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/runtime/json.h"
#include "protomodel/shop/shop.proto.h"
#include "ui/routes/feature_control.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/routes/reward_states.h"
#include "ui/routes/shop_states.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using protomodel::common::CurrencyId;
using ::testing::Contains;
using ::testing::HasSubstr;
using ::testing::Not;
using ::testing::StartsWith;
using Trouble = Backend::Trouble;

// The client notes a purchase by its product before the store is asked, and the tests take zero
// notes as a sign that it is settled. A profile without clientInfo counts as zero, too.
std::size_t PendingPurchases() {
  return MetaServer::Profile()->clientInfo.OrEmpty().pendingPurchasesByProductId.size();
}

class ShopJourney : public Journey, public ::testing::WithParamInterface<bool> {
 protected:
  void StartInShop(Options options) {
    // Overrides whatever the caller has set, so that each test of this fixture runs once as a
    // phone and once as a desktop.
    options.isPhone = GetParam();
    Start(std::move(options));
    Click("ShopButton");
    Expect("ShopUIWindow");
  }
  void OpenTokens() {
    // After a restart the player stands in the menu, while at other times the shop is still open;
    // both are fine here.
    if (!Find("ShopUIWindow")) Click("ShopButton");
    Click("TokensTab");
    Expect("Tokens/List");
  }
  void SetBalances(int coins, int tokens) {
    StandIn().EditProfile(MetaServer::Profile()->Id(), [=](Profile& profile) {
      profile.currencies[CurrencyId::Coins] = coins;
      profile.currencies[CurrencyId::Tokens] = tokens;
    });
    Until([&] { return Coins() == coins && Tokens() == tokens; }, "the new balances");
  }
  // Through the reveal of what was bought, back to where it was bought.
  void TakeAll(const std::string& back = "ShopUIWindow") { TakeRewards(*this, back); }
  // What the shop has to say about a purchase, if anything.
  void CloseNotes() {
    // Gives a note the time to appear. Both windows are optional, and without either of them this
    // does nothing but wait.
    Wait(1s);
    if (Find("PayForPurchaseUIWindow")) Click("CloseButton");
    if (Find("PopupMessageUIWindow")) Click("ButtonGotIt");
  }
};

INSTANTIATE_TEST_SUITE_P(, ShopJourney, ::testing::Bool(), [](auto run) { return run.param ? "Phone" : "Desktop"; });

TEST_P(ShopJourney, TheTokensComeOnceHoweverThePurchaseBreaks) {
  struct Break {
    const char* name;
    const char* answer;               // in the store
    Trouble trouble = Trouble::None;  // from then on
    std::chrono::seconds lasts = 2s;
    bool isEnded = false;  // client and backend, in the middle of it
    bool isPaid = true;
  };
  // Fields that are left out take their defaults: "paid" means no trouble, a wait of 2 seconds, no
  // restart in the middle and 100 tokens more at the end. "declined" differs in the answer and in
  // isPaid, so that the balance has to stay as it was.
  const Break breaks[] = {
      {.name = "cancelled", .answer = "Cancel", .isPaid = false},
      {.name = "declined", .answer = "Be declined", .isPaid = false},
      {.name = "paid", .answer = "Pay"},
      {.name = "answer lost", .answer = "Pay", .trouble = Trouble::Silent, .lasts = 70s},
      {.name = "refused", .answer = "Pay", .trouble = Trouble::Refused, .lasts = 2s},
      {.name = "line cut", .answer = "Pay", .trouble = Trouble::Cut, .lasts = 2s},
      {.name = "ended before the answer", .answer = "Pay", .trouble = Trouble::Silent, .isEnded = true},
      {.name = "ended when paid", .answer = "Pay", .isEnded = true},
      {.name = "paid later", .answer = "Pay later", .lasts = 25s},
      {.name = "ended, and paid later", .answer = "Pay later", .isEnded = true},
  };
  StartInShop({.services = [](ContainerBuilder& builder) {
    builder.Register<CountedReveals>(Lifetime::Singleton).AsImplementedInterfaces();
  }});
  AllowError("Unable to buy item");
  // The balance is checked three times in each round: once the purchase is settled, 70 seconds
  // later, and after another restart. A credit that is repeated by a late answer or by a new login
  // would show up in one of the last two.
  for (const auto& [name, answer, trouble, lasts, isEnded, isPaid] : breaks) {
    SCOPED_TRACE(name);
    OpenTokens();
    const auto before = Tokens();
    Click("Tokens/Buy", 2);
    Expect("Sheet");
    // Set only when the store's sheet is open, so that noting the purchase still works and the
    // trouble hits what follows the payment.
    StandIn().SetTrouble(trouble);
    ClickText(answer);
    // Only "ended when paid" and "ended, and paid later" skip the wait: they have no trouble and
    // are to end at once. "ended before the answer" waits its 2 seconds while the backend is
    // silent.
    if (!isEnded || trouble != Trouble::None) Wait(lasts);  // until the backend has heard of it
    // Lifted before the restart, or the next login would meet the same trouble.
    StandIn().SetTrouble(Trouble::None);
    if (isEnded) Restart();
    if (isEnded) Expect(kMenu);
    CloseNotes();
    EXPECT_FALSE(isPaid && Find("UIWidgetPopupSomethingWentWrong"));
    // Both must hold at the same moment: the tokens have come, and no note is left that could
    // fetch them again. For an unpaid purchase only the note has to go.
    Until([&] { return Tokens() == before + (isPaid ? 100 : 0) && PendingPurchases() == 0; }, "the tokens");
    Wait(70s);
    EXPECT_FALSE(isPaid && Find("UIWidgetPopupSomethingWentWrong"));
    EXPECT_EQ(Tokens(), before + (isPaid ? 100 : 0));
    Restart();
    Expect(kMenu);
    Wait(2s);
    EXPECT_EQ(Tokens(), before + (isPaid ? 100 : 0));
    EXPECT_EQ(PendingPurchases(), 0);
    // The store keeps its open transactions in the preferences; an empty object means that each
    // one was finished. The default lets a key that was never written pass as well.
    EXPECT_EQ(PlayerPrefs::GetString("StandInStoreTransactions", "{}"), "{}") << "The store would pay it back.";
  }
  EXPECT_THAT(Log(), Not(HasSubstr("\"Payload\"")));
}

// The account's other devices don't know of this one's store. They may buy the same, or be started so often that the
// purchase counts as forgotten.
TEST_P(ShopJourney, WhatIsPaidLaterComesWhateverAnotherDeviceDoesMeanwhile) {
  // Clearing the notes does what another device of the account could do to them. The payment
  // arrives afterwards, and the 100 tokens must come without a note to go by.
  StartInShop({});
  OpenTokens();
  const auto before = Tokens();
  Click("Tokens/Buy", 2);
  ClickText("Pay later");
  CloseNotes();
  MetaServer::ModifyClientInfo([](auto& info) { info.pendingPurchasesByProductId.Clear(); });
  Until([&] { return Tokens() == before + 100; }, "the tokens");
}

// The smallest pack of tokens costs another one.
constexpr auto kOtherProduct = R"({"shopItems": {"tokens_1": {
  "enabled": true, "type": "Bank", "slot": 1, "productId": "tokens_medium", "reward": "Tokens#100",
  "visualType": "tokens_few"}}})";

TEST_F(Journey, WhoHasPaidForWhatIsGoneMeanwhileHearsOfIt) {
  Start({.player = "veteran"});
  AllowError("tokens_1");  // Of what he has paid for only the name is left.
  AllowError("Unable to buy item");
  // In the first round the pack has vanished from the shop, in the second its id stands for
  // another product. Either way the payment, made under the old configuration, no longer fits what
  // is on sale.
  for (const auto* const later : {R"({"shopItems": null})", kOtherProduct}) {
    SCOPED_TRACE(later);
    for (const auto* const step : {"ShopButton", "TokensTab", "Tokens/Buy"}) Click(step);
    ClickText("Pay later");
    Click("PayForPurchaseUIWindow/CloseButton");
    // The payment must still be open at this point, which is why "Pay later" is chosen: the
    // backend changes between the order and the money.
    RestartBackend(later);
    Expect("UIWidgetPopupSomethingWentWrong", "You can't get this any more. If you have been charged, write to us.");
    RestartBackend("");
    ReturnToMenu(*this);
  }
}

// Nor does the store open when that has come before the purchase was noted.
TEST_F(Journey, NobodyPaysForAProductThatBringsNothingAnyMore) {
  Start({.player = "veteran"});
  protomodel::config::Config otherPass;
  otherPass.battlePasses = MetaServer::Config()->battlePasses;
  // Each season gets the other product, so it doesn't matter which of them is running.
  for (auto& [id, season] : otherPass.battlePasses) season->productId = "tokens_medium";
  const std::tuple<std::vector<const char*>, const char*, std::string> sales[] = {
      {{"ShopButton", "TokensTab"}, "Tokens/Buy", kOtherProduct},
      {{"BattlePassButton", "BuyBattlePassButton"}, "NormalOption/BuyButton", protomodel::ToJson(otherPass)}};
  for (const auto& [way, button, later] : sales) {
    SCOPED_TRACE(button);
    for (const auto* const step : way) Click(step);
    Expect(button);
    // Only SaveClient is held up, the call that stores the note of the purchase. That keeps open
    // the gap between the press and the store's sheet, in which the configuration is then changed.
    StandIn().SetTrouble(Trouble::Late, RpcMethod::SaveClient);
    Click(button);
    // The call must be on its way before the backend restarts. Otherwise the new configuration
    // could arrive first and the press would be an ordinary one.
    Until([this] { return StandIn().HasMetTrouble(); }, "the note of the purchase");
    RestartBackend(later);
    // Waits for either outcome, so that a sheet that does open fails the next line instead of
    // running into a timeout.
    Until([this] { return Find("Sheet") || Find("UIWidgetPopupSomethingWentWrong"); }, "an answer");
    EXPECT_FALSE(Find("Sheet"));
    RestartBackend("");
    ReturnToMenu(*this);
  }
}

TEST_F(Journey, WhatIsBoughtIsShownBeforeAGiftThatCameMeanwhile) {
  Start({.player = "veteran"});
  Click("ShopButton");
  Click("TokensTab");
  Expect("Tokens/List");
  // The gift lies in the mailbox before anything is bought, so both could be revealed next. Its 71
  // coins can't be mistaken for the 100 tokens that the reveal has to show.
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](Profile& profile) {
    auto& gift = profile.mailbox.Set().new_["gift"].Set();
    gift.id = "gift";
    gift.type = protomodel::player::mail::ParcelType::AdminMessage;
    gift.items = "Coins#71";
  });
  Until([] { return MetaServer::Profile()->mailbox.OrEmpty().new_.Find("gift") != nullptr; }, "the gift");
  Click("Tokens/Buy");
  ClickText("Pay");
  Expect("RewardReceiveUIWindow", "100");
  TakeRewards(*this, "ShopUIWindow");
  // It is still among the new parcels: the reveal of the purchase hasn't collected it along the
  // way.
  EXPECT_TRUE(MetaServer::Profile()->mailbox.OrEmpty().new_.Find("gift"));
}

// Whatever a purchase can bring, as text.
std::string Goods() {
  const auto profile = MetaServer::Profile();
  // Whole parts of the profile are compared as JSON, so a card, a used-up daily offer or a level
  // of the pass shows up without being named. Parts that the profile lacks count as empty ones.
  return ToJson(profile->inventory.OrEmpty()) + ToJson(profile->dailyOffers.OrEmpty()) +
         ToJson(profile->battlePass.OrEmpty()) + Format("{0} {1}", Coins(), Balance(CurrencyId::SkillPoints));
}

// One way to spend coins or tokens, shared by the tests below. They click through the way from the
// menu, read the price, and press the button; the call tells which request to the backend carries
// the purchase and can be disturbed by itself.
struct Sale {
  const char* name;
  std::vector<const char*> way;  // from the menu
  const char* button;
  const char* price;  // where it stands, or the price itself
  RpcMethod call = RpcMethod::Purchase;
};
// The name of a control may be unique only below its tab, hence paths such as "Coins/Buy". The
// offer for tokens gives its price as a number, since no object is called "300" and PriceOf then
// falls back to the text itself.
const Sale kSales[] = {
    {"coins", {"ShopButton", "CoinsTab", "Coins/Buy"}, "YesButton", "ConfirmPurchaseUIWindow/SlotPrice"},
    {"skill points",
     {"ShopButton", "SkillPointsTab", "SkillPoints/Buy"},
     "YesButton",
     "ConfirmPurchaseUIWindow/SlotPrice"},
    {"one crate", {"ShopButton", "CratesTab", "Lootboxes/SlotCurrencyImage"}, "BuySingle", "SingleCost"},
    {"several crates", {"ShopButton", "CratesTab", "Lootboxes/SlotCurrencyImage"}, "BuyMultiple", "MultipleCost"},
    {"a daily offer",
     {"ShopButton", "DailyTab", "DailyOffers/SlotCurrencyImage"},
     "YesButton",
     "ConfirmPurchaseUIWindow/SlotPrice"},
    {"new daily offers",
     {"ShopButton", "DailyTab"},
     "RefreshDailyOffersButton",
     "RefreshDailyOffersButtonText",
     RpcMethod::RefreshDailyOffers},
    {"an offer for tokens", {"ShopButton", "OffersTab"}, "SpecialOffers/CurrencyIcon", "300", RpcMethod::PurchaseOffer},
    {"a level of the pass",
     {"BattlePassButton", "BuyNextLevelButton"},
     "BattlePassBuyLevelPopup/Button",
     "CostText",
     RpcMethod::BuyBattlePassLevel},
};

// Takes the last text below the given object, or the given string when there is none, and drops
// the signs between thousands: "1,200" becomes 1200. It must be called while the price is on the
// screen, and throws if the text doesn't begin with a number.
int PriceOf(const Journey& journey, const Sale& sale) {
  const auto texts = journey.Texts(sale.price);
  auto price = texts.empty() ? sale.price : texts.back();
  std::erase_if(price, [](char sign) { return sign == ',' || sign == '.'; });  // between thousands
  return std::stoi(price);
}

TEST_F(Journey, EveryPriceIsPaidOnceOrNotAtAll) {
  Start({.player = "veteran", .services = [](ContainerBuilder& builder) {
           builder.Register<CountedReveals>(Lifetime::Singleton).AsImplementedInterfaces();
         }});
  for (const auto& sale : kSales) {
    // The three cases stand for a purchase that works, one that the backend refuses, and one whose
    // line breaks. After a cut it may have gone through or not, so the checks below accept both,
    // as long as money and goods agree.
    for (const auto trouble : {Trouble::None, Trouble::Refused, Trouble::Cut}) {
      SCOPED_TRACE(Format("{0}, {1}", sale.name, static_cast<int>(trouble)));
      for (const auto* const step : sale.way) Click(step);
      Expect(sale.button);
      const int price = PriceOf(*this, sale);
      const auto goods = Goods();
      const auto before = std::pair(Coins(), Tokens());
      // Limited to the call of this sale, so that other requests made meanwhile go through
      // untouched.
      StandIn().SetTrouble(trouble, sale.call);
      Click(sale.button, 2);
      if (trouble != Trouble::None) Until([&] { return StandIn().HasMetTrouble(); }, "the call");
      Wait(2s);
      if (trouble == Trouble::Refused) EXPECT_TRUE(Find("UIWidgetPopupSomethingWentWrong"));
      StandIn().SetTrouble(Trouble::None);
      // After a cut the client starts anew, so that balances and goods are those that the backend
      // has kept.
      if (trouble == Trouble::Cut) Restart();
      ReturnToMenu(*this);
      // Counts only what has become less. When tokens buy coins, the coins rise, and without max()
      // that gain would be set off against the price: 1,000 coins more and 50 tokens less are 50
      // paid.
      const auto paid = std::max(before.first - Coins(), 0L) + std::max(before.second - Tokens(), 0L);
      if (trouble == Trouble::None || paid != 0) {
        // With a price of 300 and 40 coins found in the crate, 260 are counted, which lies above
        // 150 and not above 300. Paid twice, it would be 520 and fail.
        EXPECT_TRUE(paid > price / 2 && paid <= price) << paid << " for " << price;  // Crates hold coins themselves.
        EXPECT_NE(Goods(), goods);
      } else {
        EXPECT_EQ(Goods(), goods);
      }
    }
  }
}

// A file of the configuration in which all costs ten times as much.
std::string Dearer(const char* file) {
  // Puts a zero behind whole numbers that follow one of these keys: "priceAmount": 300 becomes
  // 3000. Zeros are left alone, and so are amounts like 4.99 or 12.5: the lookahead forbids a
  // following point, and a following digit too, or 12.5 would match with its 1 alone.
  static const std::regex s_price(
      "(priceAmount|firstPriceAmountInt|refreshPrice|levelUpCost|nameChangePrice|skillBuyCost|supplyCost|\\d+)\": "
      "[1-9]\\d*(?![\\d.])");
  return std::regex_replace(ReadFile(GameContentFolder() / file), s_price, "$&0");
}

void LogInAgain(Journey& journey, const std::string& config) {
  // A login brings a configuration object of its own, so a changed one tells that the client has
  // logged in again. The window about the lost line must be gone as well, or it would lie above
  // what the test presses next.
  const auto before = MetaServer::Config();
  journey.RestartBackend(config);
  journey.Until([&] { return MetaServer::Config() != before && !journey.Find("ReconnectMetaUIWindowCritical"); },
                "the next login");
  journey.Wait(1s);
}

// At once, and without a word of the line.
void LogInWith(protomodel::config::Config config) {
  // Raises the event that follows a login by hand, with the whole configuration as its content.
  // The backend isn't restarted and knows nothing of the change, so this suits tests in which the
  // change has to fall between two clicks.
  const auto login = std::make_shared<protomodel::rpc::LoginResponse>();
  login->configPartial = std::move(config);
  login->time = protomodel::DeviceNow();
  MetaServer::Instance()->Services()->OnAuthenticatedSuccess.Raise(login);
}

TEST_F(Journey, NobodyPaysANewPriceWithoutSeeingIt) {
  Start({.player = "veteran"});
  for (const auto& sale : kSales) {
    SCOPED_TRACE(sale.name);
    for (const auto* const step : sale.way) Click(step);
    Expect(sale.button);
    // The levels of the pass have their cost in a file of their own; the other sales get theirs
    // from the shop's.
    LogInAgain(*this, Dearer(sale.call == RpcMethod::BuyBattlePassLevel ? "battle_pass.json" : "shop.json"));
    const bool isOffer = sale.call == RpcMethod::PurchaseOffer;
    // Ten times the 300 that kSales gives. Waiting for it makes sure that the offer already shows
    // the new price when the button is pressed.
    if (isOffer) Expect("SpecialOffers", "3000");
    const auto before = std::pair(Coins(), Tokens());
    // The sale may have closed its window because of the new prices, which is just as good. If the
    // button is still there, the price is read again after the login, and the click may cost no
    // more than that.
    if (Find(sale.button)) {
      const int price = isOffer ? 3000 : PriceOf(*this, sale);
      Click(sale.button);
      Wait(3s);
      EXPECT_LE(before.first - Coins(), price);
      EXPECT_LE(before.second - Tokens(), price);
    }
    RestartBackend("");
    ReturnToMenu(*this);
  }
}

// Nor after the maintenance that begins as he presses, and refuses another call first.
TEST_F(Journey, NobodyPaysForWhatAMaintenanceHasPutOff) {
  Start({.player = "veteran"});
  for (const auto* const step : {"ShopButton", "CratesTab", "Lootboxes/SlotCurrencyImage"}) Click(step);
  Expect("BuySingle");
  const auto before = std::pair(Coins(), Tokens());
  // The maintenance is announced for the next 60 seconds, given in milliseconds from now. The
  // restart further down ends it sooner.
  StandIn().SetStatus({ServerStatus::Mode::Maintenance, protomodel::DeviceNow() + 60'000});
  Click("BuySingle");
  // This second request follows the purchase directly, so that the maintenance is noticed while
  // the purchase is still on its way. Its answer isn't needed.
  MetaServer::GetProfile().Forget();
  Expect("MaintenancePopup");
  Wait(5s);
  // The backend comes back with tenfold prices. If the purchase that was put off were simply sent
  // again, the player would pay an amount that he has never seen.
  RestartBackend(Dearer("shop.json"));
  ExpectGone("MaintenancePopup");
  Wait(3s);
  EXPECT_EQ(std::pair(Coins(), Tokens()), before);
  EXPECT_TRUE(Find("UIWidgetPopupSomethingWentWrong"));
}

TEST_F(Journey, AMaintenanceCutsTheLineOnce) {
  Start({.player = "veteran"});
  int losses = 0;
  // Counts each loss that the network layer reports, from before the maintenance until 6 seconds
  // after its end. A refused request and the restart of the backend might each be reported;
  // together they must make one.
  const auto onLoss = MetaServer::Instance()->Services()->OnDisconnected.Subscribe([&] { ++losses; });
  StandIn().SetStatus({ServerStatus::Mode::Maintenance, protomodel::DeviceNow() + 60'000});
  MetaServer::GetProfile().Forget();
  Expect("MaintenancePopup");
  RestartBackend("");
  ExpectGone("MaintenancePopup");
  Wait(6s);
  EXPECT_EQ(losses, 1);
}

// While he makes up the price in the bank, which is all that he has agreed to.
TEST_F(Journey, WhoLacksTokensDoesNotPayANewPriceWithoutSeeingItEither) {
  Start({.player = "veteran", .services = [](ContainerBuilder& builder) {
           builder.Register<CountedReveals>(Lifetime::Singleton).AsImplementedInterfaces();
         }});
  for (const auto& sale : kSales) {
    const bool isOfPass = sale.call == RpcMethod::BuyBattlePassLevel;
    // Both rounds log in again while the bank is open, but only one of them finds higher prices.
    // The first proves that the purchase goes on by itself after the payment, the second that it
    // then doesn't.
    for (const bool isDearer : {false, true}) {
      SCOPED_TRACE(Format("{0}, dearer {1}", sale.name, isDearer));
      // With empty pockets each sale has to lead to the bank, and what is there at the end can
      // only come from the payment.
      StandIn().EditProfile(MetaServer::Profile()->Id(), [](Profile& profile) {
        profile.currencies[CurrencyId::Coins] = profile.currencies[CurrencyId::Tokens] = 0;
      });
      Until([] { return Coins() + Tokens() == 0; }, "empty pockets");
      for (const auto* const step : sale.way) Click(step);
      const auto asksForMoney = [this] { return Find("BuyCurrencyWindow") || Find("ExchangeCurrencyWindow"); };
      Until([&] { return asksForMoney() || Find(sale.button); }, "the price");
      // Some sales ask for money as soon as they are opened, others only when their button is
      // pressed.
      if (!asksForMoney()) Click(sale.button);
      Until(asksForMoney, "the bank");
      // A price in coins leads through the exchange first. As there are no tokens either,
      // confirming it opens the bank.
      if (Find("ExchangeCurrencyWindow")) Click("ExchangeCurrencyWindow/Confirm");
      Expect("BuyCurrencyWindow/Buy");
      LogInAgain(*this, isDearer ? Dearer(isOfPass ? "battle_pass.json" : "shop.json") : "");
      if (Find("BuyCurrencyWindow/Buy")) {  // It goes with what it was opened for.
        Click("BuyCurrencyWindow/Buy");
        ClickText("Pay");
        Until([] { return Tokens() > 0; }, "the tokens");
      }
      Wait(3s);
      // Where prices rose, either all 1,300 tokens that were paid for are still there, or the bank
      // closed before the payment and there are none; coins have not come in either case. Where
      // they stayed, the same condition must be false, because the sale went through and used some
      // of them.
      EXPECT_EQ((Tokens() == 1300 || Tokens() == 0) && Coins() == 0, isDearer);
      RestartBackend("");
      ReturnToMenu(*this);
    }
  }
}

// Crates have the prices of their day.
TEST_F(Journey, NorDoesHeForACrateWhenTheDayEndsMeanwhile) {
  Start({.player = "veteran", .services = [](ContainerBuilder& builder) {
           builder.Register<CountedReveals>(Lifetime::Singleton).AsImplementedInterfaces();
         }});
  // Waits for another profile object, not for a certain value, so that it can be used for any
  // change. Without the wait the next step could still meet the old profile.
  const auto edit = [this](void (*change)(Profile&)) {
    const auto before = MetaServer::Profile();
    StandIn().EditProfile(before->Id(), change);
    Until([&] { return MetaServer::Profile() != before; }, "the change");
  };
  // Without coins the press on the crate ends at the question whether to exchange tokens, and that
  // is where the price changes.
  edit([](Profile& profile) { profile.currencies[CurrencyId::Coins] = 0; });
  for (const auto* const step : {"ShopButton", "CratesTab", "Lootboxes/SlotCurrencyImage", "BuySingle"}) Click(step);
  Expect("ExchangeCurrencyWindow/Confirm");
  edit([](Profile& profile) {
    for (auto& crate : profile.dailyLootboxes->items) crate->priceAmount -= 10;
  });
  ExpectGone("ExchangeCurrencyWindow");
  // The price was 300 and each crate has become cheaper by 10. The question that was asked for the
  // old price must be gone, even though the new one is lower, and the coins stay at 0.
  Expect("SingleCost", "290");
  Wait(1s);
  EXPECT_EQ(Coins(), 0);
}

TEST_F(Journey, OtherScreensShowTheirNewPricesToo) {
  Start({.player = "veteran"});
  // With the free changes of the name used up, the popup has a price to show.
  StandIn().EditProfile(MetaServer::Profile()->Id(),
                        [](Profile& profile) { profile.gameInfo->usedFreeNameChangesCount = 100; });
  // Opens the choice of a skill for a card without going through the menu. The last place needs
  // another card, from whose list a skill is bought.
  const auto choosesSkill = [&](const char* card = "usa_infantry") {
    GlobalServices::Get<ILegacyStateSwitcher>()->GoToUnitInfo({}, card, false, "");
    Click("Skills/ManageButton");
    Click("SkillViews1/Choose");
  };
  struct Place {
    const char* button;
    const char* file;
    std::function<void()> open;
  };
  // Each place names the button that bears the price, the file from which it comes, and the way
  // there. The last one first takes away the skill points, so that the press on a skill opens the
  // bank for them.
  const Place places[] = {
      {"ConfirmAvailableMoney", "common.json",
       [&] {
         for (const auto* const step : {"AvatarButton", "ChangeNameButton", "PopupChangeNickname/InputField"})
           Click(step);
         Type("Oakfield");
       }},
      {"OfferSceneUIWindow/BuyButton", "shop.json",
       [&] {
         GlobalServices::Get<ILegacyStateSwitcher>()->GoToState(GoTo<IOffersState>(
             GlobalServices::Get<Resolver>(), {.Model = MetaServer::Profile()->GetOffer("officer")}));
       }},
      {"Signs/Supply", "cards.json",
       [] { GlobalServices::Get<ILegacyStateSwitcher>()->GoToUnitInfo({}, "usa_infantry", false, ""); }},
      {"ItemsScrollView/BuyButton", "skills.json", choosesSkill},
      {"SpinButton", "skills.json", choosesSkill},
      {"ReRollButton", "skills.json",
       [&] {
         choosesSkill();
         Click("SpinButton");
       }},
      {"BuyCurrencyWindow/Buy", "shop.json",
       [&] {
         StandIn().EditProfile(MetaServer::Profile()->Id(),
                               [](Profile& profile) { profile.currencies[CurrencyId::SkillPoints] = 0; });
         choosesSkill("usa_machine_gun");
         Click("ItemsScrollView/BuyButton");
       }},
  };
  for (const auto& place : places) {
    SCOPED_TRACE(place.button);
    place.open();
    Expect(place.button);
    // Dearer() appends a zero to the number, so the expected new text is the old one with a zero
    // behind it. It is read before the restart, while the old price still stands there.
    const auto price = Texts(place.button).back();
    RestartBackend(Dearer(place.file));
    Expect(place.button, price + "0");
    RestartBackend("");
    ReturnToMenu(*this);
  }
}

// The store hears of their products only then, too.
TEST_F(Journey, NewPlansOfASubscriptionAreShownAndSold) {
  Start({.player = "veteran"});
  Click("SubscriptionButton");
  Expect("Plan1", "7 days");
  // The item subscription_7 keeps its id but gets a product that didn't exist before and 5 days
  // instead of 7. The plan has to change in the open window, and the sheet shows that the store
  // can sell the new product.
  RestartBackend(R"({
    "products": {"subscription_new": {"price": 1.23, "googlePlay": "store.subscription_new"}},
    "shopItems": {"subscription_7": {
      "enabled": true, "type": "Subscription", "productId": "subscription_new", "reward": "SubsDay#5", "slot": 1}}})");
  Expect("Plan1", "5 days");
  Click("Plan1/BuyButton");
  Expect("Sheet");
  ClickText("Cancel");
}

TEST_F(Journey, ATrialMayBeTakenBackAsItIsPressed) {
  Start({.player = "veteran"});
  Click("SubscriptionButton");
  Click("TrialButton");
  // No wait stands between the press and the login, so the trial is withdrawn while the press is
  // still being dealt with. The button must go, and the second after it leaves time for a late
  // failure.
  auto config = *MetaServer::Config();
  config.shopItems.Remove("subscription_trial");
  LogInWith(std::move(config));
  ExpectGone("TrialButton");
  Wait(1s);
}

TEST_F(Journey, CoinsAreExchangedAtTheRateThatIsShown) {
  Start({.player = "veteran"});
  const auto edit = [&](void (*change)(Profile&)) {
    const auto before = MetaServer::Profile();
    StandIn().EditProfile(before->Id(), change);
    Until([&] { return MetaServer::Profile() != before; }, "the new profile");
  };
  // 200 of the 300 coins are missing. The window asks 9 tokens for them, and 10 once the profile
  // has lost its rating.
  edit([](Profile& profile) { profile.currencies[CurrencyId::Coins] = 100; });  // of 300
  for (const auto* const step : {"ShopButton", "CratesTab", "Lootboxes/SlotCurrencyImage", "BuySingle"}) Click(step);
  Expect("ExchangeCurrencyWindow", "9");
  const auto tokens = Tokens();
  edit([](Profile& profile) { profile.rating = {}; });  // In a lower league they are dearer.
  // This press may fall on the old rate. It must not exchange anything then: the window stays, now
  // with 10, and the tokens are the same as before.
  Click("ExchangeCurrencyWindow/Confirm");
  Expect("ExchangeCurrencyWindow", "10");
  EXPECT_EQ(Tokens(), tokens);
}

TEST_F(Journey, WhoeverPressesUntilHeSeesWhatHeHasBoughtPaysOnce) {
  Start({.player = "veteran"});
  for (const auto& sale : kSales) {
    if (sale.call == RpcMethod::RefreshDailyOffers) continue;  // nothing is revealed
    // The second round shows that the first has left nothing behind that would block or double the
    // next purchase.
    for (int round = 0; round < 2; ++round) {
      SCOPED_TRACE(sale.name);
      for (const auto* const step : sale.way) Click(step);
      Expect(sale.button);
      const auto before = std::pair(Coins(), Tokens());
      const int price = PriceOf(*this, sale);
      // Evaluated anew at each call, because the balances change while the loop below is pressing.
      const auto paid = [&] { return std::max(before.first - Coins(), 0L) + std::max(before.second - Tokens(), 0L); };
      // Until() calls this again and again, and each call presses the button once more if it is
      // free. It ends only when money has gone and the reveal is there or the button has
      // disappeared.
      Until([&] {
        PressFirst({sale.button});
        return paid() != 0 && (Find("RewardReceiveUIWindow") || Find("LootboxRewardUIWindow") || !Find(sale.button));
      });
      Wait(1s);
      EXPECT_TRUE(paid() > price / 2 && paid() <= price) << paid() << " for " << price;
      ReturnToMenu(*this);
    }
  }
}

TEST_F(Journey, TheSecondHalfOfADoubleClickBuysNothing) {
  Start({.player = "veteran"});
  for (const auto& sale : kSales) {
    // Only these two buy at the first press. The others ask for a confirmation or open a window of
    // their own first.
    if (sale.call != RpcMethod::PurchaseOffer && sale.call != RpcMethod::RefreshDailyOffers) continue;  // they ask
    SCOPED_TRACE(sale.name);
    for (const auto* const step : sale.way) Click(step);
    Expect(sale.button);
    const auto before = Tokens();
    const int price = PriceOf(*this, sale);
    Click(sale.button);
    Until([&] { return Tokens() != before; }, "the purchase");
    if (sale.call == RpcMethod::PurchaseOffer) {  // The click that closes the reveal is made on the button, too.
      Expect("RewardReceiveUIWindow");
      Wait(1s);
      // The pointer hasn't moved since the purchase, so this press hits whatever lies there now.
      PressAt(Mouse::Position());
      ExpectGone("RewardReceiveUIWindow");
    }
    Wait(200ms);
    // The second half of the double click: 200 ms after the first it meets the button again, which
    // must not answer yet. The balance may have dropped by one price only.
    PressAt(Mouse::Position());
    Wait(2s);
    EXPECT_EQ(Tokens(), before - price);
    ReturnToMenu(*this);
  }
}

TEST_P(ShopJourney, WhoLacksCoinsIsLedThroughExchangeAndBankAndGetsTheGoods) {
  StartInShop({});
  // Both balances are empty, so that the crate can be had only by way of the exchange and then the
  // bank.
  SetBalances(0, 0);
  Click("CratesTab");
  // The rarest cards stand first, also after a look at the others.
  const auto list = [&] { return Expect("LootboxContentsUIWindow/Cards")->GetComponent<ScrollView>(); };
  Click("Lootboxes/InfoButton");
  // Scrolled to the far end and closed. Opened again, the same window must stand at 1 once more,
  // which is the top.
  list()->SetVerticalNormalizedPosition(0);
  Click("LootboxContentsUIWindow/Back");
  ExpectGone("LootboxContentsUIWindow");
  Click("Lootboxes/InfoButton");
  EXPECT_EQ(list()->VerticalNormalizedPosition(), 1);
  Click("LootboxContentsUIWindow/InfoButton");
  Click("ButtonGotIt");
  Click("LootboxContentsUIWindow/Back");
  Click("Lootboxes/SlotCurrencyImage", 2);  // those for an ad have no price
  // A player who turns back at any step has paid nothing.
  for (const int steps : {0, 1, 2}) {
    // At step 0 the player refuses the exchange, at step 1 he leaves the bank, and at step 2 he
    // cancels in the store and then leaves the bank. Each time he is back at the crate with
    // nothing in his pockets.
    Click("BuySingle", 2);
    if (steps == 0) {
      Click("ExchangeCurrencyWindow/Cancel");
    } else {
      Click("ExchangeCurrencyWindow/Confirm", 2);
      if (steps == 2) {
        Click("BuyCurrencyWindow/Buy", 2);
        ClickText("Cancel");
      }
      Click("BuyCurrencyWindow/Back");
    }
    Expect("LootboxInfoUIWindow");
    EXPECT_EQ(Coins() + Tokens(), 0);
  }
  // When the currency comes from elsewhere, the question for more goes by itself, and nothing is bought unasked.
  Click("BuySingle");
  Expect("ExchangeCurrencyWindow");
  // Both currencies now suffice, so the question has lost its reason. The balances must still be
  // exactly these 2 seconds later: that there is enough now is no consent to buy.
  SetBalances(100000, 1000);
  ExpectGone("ExchangeCurrencyWindow");
  Wait(2s);
  EXPECT_EQ(std::pair(Coins(), Tokens()), std::pair(100000L, 1000L));
  SetBalances(0, 0);
  Click("BuySingle");
  Click("ExchangeCurrencyWindow/Confirm");
  Expect("BuyCurrencyWindow");
  const int missing = std::stoi(Texts("BuyCurrencyWindow/NotEnoughAmountText").front());
  SetBalances(0, 1);
  // One token of the missing ones has come, and the open bank has to count one less instead of
  // keeping the number from its opening.
  Expect("BuyCurrencyWindow/NotEnoughAmountText", Format("{0}", missing - 1));
  SetBalances(0, 1000);
  ExpectGone("BuyCurrencyWindow");
  Expect("LootboxInfoUIWindow");
  Wait(2s);
  EXPECT_EQ(std::pair(Coins(), Tokens()), std::pair(0L, 1000L));
  SetBalances(0, 0);

  Click("BuySingle", 2);
  Expect("ExchangeCurrencyWindow");
  // The tokens that the exchange will take. They are read before it is confirmed, as the window
  // goes then.
  const int price = std::stoi(Texts("ExchangeCurrencyWindow/SpendAmount").front());
  Click("ExchangeCurrencyWindow/Confirm", 2);
  Click("BuyCurrencyWindow/Buy", 2);
  ClickText("Pay");
  TakeAll("LootboxInfoUIWindow");
  const auto left = std::pair(Coins(), Tokens());
  // The balance was 0, so what is left is the 1,430 tokens of the payment less what the exchange
  // took. Coins aren't checked against a number, because crates may hold some; they only have to
  // survive the restart.
  EXPECT_EQ(Tokens(), 1430 - price);
  Restart();
  EXPECT_EQ(std::pair(Coins(), Tokens()), left);
}

// Adds up the numbers on the badges, such as those of all tabs. No badge at all gives 0, while a
// text that isn't a number throws.
int SumOf(const std::vector<std::string>& numbers) {
  int sum = 0;
  for (const auto& number : numbers) sum += std::stoi(number);
  return sum;
}

// Or he would pay for nothing, or look for what the badges promise.
TEST_P(ShopJourney, AnOfferOfACardThatIsGoneIsNotShown) {
  StartInShop({.player = "veteran"});
  Expect("SpecialOffers", "Officer's pack");
  // One without an end is shown for as long as it is there.
  StandIn().EditProfile(MetaServer::Profile()->Id(),
                        [](Profile& profile) { profile.GetOffer("officer")->lifetime = -1; });
  // The edit must have arrived before the check, or the pack would be seen with its old lifetime
  // and prove nothing.
  Until([] { return MetaServer::Profile()->GetOffer("officer")->lifetime < 0; }, "an offer without an end");
  Wait(1s);
  Expect("SpecialOffers", "Officer's pack");
  const auto shown = SeenObjects("DailyOffers/Info").size();
  const auto free = SumOf(Texts("Tabs/Counter"));
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](Profile& profile) {
    // Both places get a card that the configuration doesn't know, so two offers disappear. The sum
    // of the badges sinks by only one, since the second of them costs something and was not
    // counted.
    for (const int place : {0, 1}) profile.dailyOffers->items[place]->reward = "usa_gone#8";  // The first one is free.
    profile.GetOffer("officer")->reward = "usa_gone#8";
  });
  Until([&] { return SeenObjects("DailyOffers/Info").size() == shown - 2; }, "two offers less");
  Until([&] { return std::ranges::count(Texts("SpecialOffers"), "Officer's pack") == 0; }, "its pack to go");
  EXPECT_EQ(SumOf(Texts("Tabs/Counter")), free - 1);
  Close();
  ExpectMenu();
  // The menu's badge is worked out apart from the tabs and has to agree with them.
  EXPECT_EQ(SumOf(Texts("ShopButton/Notification")), free - 1);
}

// A release may have lowered their number to what he has bought, or to none, and the backend refuses any more.
TEST_F(Journey, NobodyPaysForAnOfferWhenHeHasBoughtAllThatThereAre) {
  Start({.player = "veteran"});
  StandIn().EditProfile(MetaServer::Profile()->Id(),
                        [](Profile& profile) { profile.purchasedOfferAmountById["tank"] = 1; });
  Click("ShopButton");
  Click("OffersTab");
  Expect("SpecialOffers", "Officer's pack");
  protomodel::config::Config later;
  later.offers = MetaServer::Config()->offers;
  // The officer's pack is taken away by the configuration, with a number of 0, while the tank's
  // offer counts as bought once in the profile. Neither may be on sale after the login.
  later.offers.At("officer")->quantity = 0;
  RestartBackend(protomodel::ToJson(later));
  Until([&] { return std::ranges::count(Texts("SpecialOffers"), "Officer's pack") == 0; }, "its pack to go");
  EXPECT_THAT(Texts("SpecialOffers"), Not(Contains("Steel fist")));
}

// Places in the shop are used again.
TEST_P(ShopJourney, AnOfferWithoutAPictureDoesNotShowThatOfAnother) {
  // Builds a configuration with a single offer; the doubled braces are those of the JSON, since
  // Format() takes single ones for its places. The offer lives for 3,600,000 ms, which is an hour.
  const auto onlyOffer = [](std::string_view id, std::string_view picture) {
    return Format(R"({{"dynamicOffers": null, "offers": {{"{0}": {{
      "trigger": "OnLogin", "triggerParams": {{}}, "triggerSecondary": "NoneTrigger", "lifeTime": 3600000,
      "composition": ["officer_pack"], "visualization": "Compact", "title": "Offers/OFFICER", "back": "{1}", "quantity": 1,
      "conditions": {{"lifeTime": {{"startTime": -1, "endTime": -1}}, "leagueRange": {{"max": 4}}}}}}}}}})",
                  id, picture);
  };
  const auto expectPicture = [&](const std::string& name) {
    Click("ShopButton");
    Click("OffersTab");
    const auto picture = Expect("CompactOffer/Background")->GetComponent<Image>();
    Until([&] { return picture->GetSprite() && picture->GetSprite()->Name() == name; }, name);
    Close();
    ExpectMenu();
  };
  Start({.player = "veteran", .isPhone = GetParam(), .config = onlyOffer("officer", "model:coin_hoard")});
  expectPicture("model:coin_hoard");
  // Four days are far more than the first offer's hour, so only the later one can fill the place
  // in the shop.
  Pass(4 * 24h);
  RestartBackend(onlyOffer("later", ""));
  Until([] { return MetaServer::Profile()->GetOffer("later") != nullptr; }, "the later offer");
  // The later offer names no picture and gets the one that stands in for it. Were the place used
  // again without being reset, the hoard of coins would still be there.
  expectPicture("model:lootbox_large");
}

TEST_P(ShopJourney, DailyOffersAreBoughtOnceAndMadeNewForTokens) {
  Start({.isPhone = GetParam()});
  Expect("ShopButton/Notification");
  const auto free = SumOf(Texts("ShopButton/Notification"));
  Click("ShopButton");
  Expect("ShopUIWindow");
  EXPECT_EQ(SumOf(Texts("Tabs/Counter")), free);
  // A daily offer stays in its place when it has been bought and is only switched off, so places
  // can be compared before and after.
  const auto isBought = [](int place) { return !MetaServer::Profile()->dailyOffers->items[place]->enabled; };
  Click("DailyTab");
  Click("DailyOffers/Buy", 2);  // the free one
  TakeAll();
  EXPECT_TRUE(isBought(0));
  Picture("ShopWithABoughtOffer");

  // A card's count is the new one at once.
  SetBalances(1000, 50);
  Click("DailyOffers/SlotCurrencyImage");
  Expect("ConfirmPurchaseUIWindow");
  // The offers change while he is asked, and he thinks twice.
  StandIn().EditProfile(MetaServer::Profile()->Id(),
                        [](Profile& profile) { profile.dailyOffers->items.back()->enabled = false; });
  Until([&] { return isBought(static_cast<int>(MetaServer::Profile()->dailyOffers->items.size()) - 1); }, "the change");
  Wait(1s);
  Close();
  ExpectGone("ConfirmPurchaseUIWindow");
  Click("DailyOffers/SlotCurrencyImage");
  Expect("ConfirmPurchaseUIWindow");
  Wait(1s);
  Picture("Confirmation");
  Click("YesButton", 2);
  TakeAll();
  // Place 1 holds the offer that was bought for currency. Its reward is parsed to find the card,
  // and the bar in the shop has to begin with the number of shards that the inventory now holds,
  // such as "12/".
  const auto card = ItemParser::Parse(MetaServer::Profile()->dailyOffers->items[1]->reward, *MetaServer::Config());
  const auto owned = MetaServer::Profile()->inventory->cards.At(card.front()->Id)->shards;
  EXPECT_THAT(Texts("DailyOffers/ShardsBar").front(), StartsWith(Format("{0}/", owned)));

  const auto tokens = Tokens();
  // A refused renewal costs nothing. The same press is then repeated without trouble, takes 10
  // tokens, and makes the free first offer available again.
  StandIn().SetTrouble(Trouble::Refused);
  AllowError("RefreshDailyOffers");
  Click("RefreshDailyOffersButton", 2);
  Click("UIWidgetPopupSomethingWentWrong/AcceptButton");
  StandIn().SetTrouble(Trouble::None);
  EXPECT_EQ(Tokens(), tokens);
  Click("RefreshDailyOffersButton", 2);
  Until([&] { return !isBought(0); }, "new offers");
  EXPECT_EQ(Tokens(), tokens - 10);

  if (!GetParam()) return;  // Only phones have ads.
  Click("CratesTab");
  Click("Lootboxes/Buy", 2);
  ClickText("Agree");
  TakeAll();
  Expect("Lootboxes/Cooldown");
}

TEST_P(ShopJourney, TheFirstVisitStopsWhereTheLaterOnesDo) {
  Start({.isPhone = GetParam()});
  std::vector<float> places;
  // The first visit has to build and lay out the shop before it can scroll to the tickets, the
  // second finds it ready. The upper edge of the list must end at the same height in both, give or
  // take 1.
  for (int visit = 0; visit < 2; ++visit) {
    Click("HeaderTickets");
    Expect("ShopUIWindow");
    Wait(2s);
    EXPECT_TRUE(Find("TicketsTab/Selected"));
    places.push_back(Expect("Tickets/List")->GetComponent<RectTransform>()->WorldCorners()[1].y);
    Picture("ShopForTickets");
    // Leaves the group and comes back through the header with the shop already open, which has to
    // select the tab as well.
    Click("DailyTab");
    Click("HeaderTickets");
    Expect("TicketsTab/Selected");
    Close();
    ExpectMenu();
  }
  EXPECT_NEAR(places.front(), places.back(), 1);
}

// Their time is over, or others come with a login.
TEST_P(ShopJourney, WhatThePlayerLooksAtStaysInItsPlaceWhenOffersComeAndGo) {
  StartInShop({.player = "veteran"});
  Click("TokensTab");
  // The height of the list's upper edge on the screen, from which any jump of the content can be
  // read.
  const auto top = [this] { return Expect("Tokens/List")->GetComponent<RectTransform>()->WorldCorners()[1].y; };
  Wait(2s);
  const float place = top();
  const auto offers = MetaServer::Profile()->offersCollection;
  // First the offers vanish, then the same ones come back. They stand above the tokens, so the
  // shop has to make up for the change in height both times.
  for (const auto& present : {protomodel::Part<protomodel::shop::OffersCollection>(), offers}) {
    StandIn().EditProfile(MetaServer::Profile()->Id(),
                          [&](Profile& profile) { profile.offersCollection = protomodel::Part(present); });
    // True when the tab is missing and there are no offers, or when both are there, so one
    // condition serves both directions.
    Until([&] { return SeenObjects("OffersTab").empty() == present.OrEmpty().activeOffers.empty(); }, "the change");
    Wait(1s);
    EXPECT_NEAR(top(), place, 1);
    EXPECT_TRUE(Find("TokensTab/Selected"));
  }
}

TEST_P(ShopJourney, TheFirstGroupStaysInItsPlaceWhenOffersComeAboveIt) {
  StartInShop({.player = "veteran"});
  const auto offers = MetaServer::Profile()->offersCollection;
  // Sets the offers, waits until the tabs follow, and returns the height of the daily offers'
  // upper edge.
  const auto offer = [&](const protomodel::Part<protomodel::shop::OffersCollection>& present) {
    StandIn().EditProfile(MetaServer::Profile()->Id(),
                          [&](Profile& profile) { profile.offersCollection = protomodel::Part(present); });
    Until([&] { return SeenObjects("OffersTab").empty() == present.OrEmpty().activeOffers.empty(); }, "the change");
    Wait(1s);
    EXPECT_TRUE(Find("DailyTab/Selected"));
    return Expect("DailyOffers")->GetComponent<RectTransform>()->WorldCorners()[1].y;
  };
  // Without offers the daily ones are the first group, and the list stands at its beginning. When
  // offers are put above them, staying at the beginning would show those instead, so the list has
  // to move along.
  const float place = offer({});
  EXPECT_NEAR(offer(offers), place, 1);
}

TEST_P(ShopJourney, AnExplanationGoesWithWhatItExplains) {
  StartInShop({.player = "veteran"});
  // In one case the offer disappears altogether, in the other its place gets another reward. The
  // explanation must close both times, since it would now describe something that isn't there.
  const std::pair<const char*, void (*)(Profile&)> changes[] = {
      {"SpecialOffers/CompactReward", [](Profile& profile) { profile.offersCollection->activeOffers.clear(); }},
      {"DailyOffers/Info", [](Profile& profile) { profile.dailyOffers->items.front()->reward = "Coins#7"; }}};
  for (const auto& [thing, change] : changes) {
    Click(thing);
    Expect("SimpleTooltip");
    StandIn().EditProfile(MetaServer::Profile()->Id(), change);
    ExpectGone("SimpleTooltip");
  }
}

TEST_F(Journey, NobodyBuysWhatComesUnderThePointer) {
  Start({.player = "veteran"});
  const auto edit = [this](void (*change)(Profile&)) {
    const auto before = MetaServer::Profile();
    StandIn().EditProfile(before->Id(), change);
    Until([&] { return MetaServer::Profile() != before; }, "the change");
  };
  // Each entry gives a button, the way to it, and a change that puts other goods or another price
  // under it. The last one changes the bonus through LogInWith, because a restart of the backend
  // would not fit between press and release.
  const std::tuple<const char*, std::function<void()>, std::function<void()>> changes[] = {
      {"DailyOffers/Buy", [&] { Click("ShopButton"); },
       [&] { edit([](Profile& profile) { profile.dailyOffers->items.front()->reward = "Coins#7"; }); }},
      {"BuySingle",
       [&] {
         for (const auto* const step : {"ShopButton", "CratesTab", "Lootboxes/SlotCurrencyImage"}) Click(step);
       },
       [&] {
         edit([](Profile& profile) {
           for (auto& crate : profile.dailyLootboxes->items) crate->priceAmount = 600;
         });
       }},
      {"BuyCurrencyWindow/Buy",
       [&] {
         edit([](Profile& profile) { profile.currencies[CurrencyId::SkillPoints] = 0; });
         GlobalServices::Get<ILegacyStateSwitcher>()->GoToUnitInfo({}, "usa_machine_gun", false, "");
         for (const auto* const step : {"Skills/ManageButton", "SkillViews1/Choose", "ItemsScrollView/BuyButton"})
           Click(step);
       },
       [] {
         auto config = *MetaServer::Config();
         for (auto& [id, item] : config.shopItems) item->bonus = 7;
         LogInWith(std::move(config));
       }}};
  for (const auto& [button, open, change] : changes) {
    SCOPED_TRACE(button);
    open();
    Hover(button);
    // The button is held while the goods change and let go 100 ms later. The press was meant for
    // what stood there before, so the release must not buy what has taken its place.
    Mouse::Press();
    const auto before = std::pair(Coins(), Tokens());
    change();
    Wait(100ms);
    Mouse::Release();
    Wait(1s);
    EXPECT_EQ(std::pair(Coins(), Tokens()), before);
    ReturnToMenu(*this);
  }
}

TEST_F(Journey, TheShopsTabFollowsTheArrowKeysToo) {
  Start({.player = "veteran"});
  Click("ShopButton");
  Click("TokensTab");
  Wait(2s);
  const auto scroll = [this] {
    // Held for a second, since the list scrolls for as long as the key is down.
    Keyboard::Press(Key::DownArrow);
    Wait(1s);
    Keyboard::Release(Key::DownArrow);
  };
  scroll();
  // The content has moved on from the tokens, and the selected tab has to follow as it does when
  // the list is dragged.
  EXPECT_FALSE(Find("TokensTab/Selected"));
  Click("WebshopTab");
  Wait(2s);
  scroll();
  EXPECT_TRUE(Find("WebshopTab/Selected")) << "Nothing has moved.";
}

TEST_P(ShopJourney, AnOfferIsBoughtFromItsPopupAndLeavesTheShop) {
  // A new player has no rating yet; with an opening rating of 0 the offers are open to him from
  // the start.
  Start({.isPhone = GetParam(), .config = R"({"features": {"Offers": {"openingRating": 0}}})"});
  Click("OffersBanner/Offer1");
  Expect("OfferUIWindow");
  const auto before = std::pair(Coins(), Tokens());
  Click("OfferUIWindow/BuyButton", 2);
  ClickText("Pay");
  TakeAll(kMenu);
  EXPECT_EQ(std::pair(Coins(), Tokens()), std::pair(before.first + 4000, before.second + 200));
  Click("ShopButton");
  Expect("ShopUIWindow");
  // The pack was there once and has been bought, so the shop drops it together with the tab of the
  // offers, and the daily ones are selected instead.
  EXPECT_THAT(Texts("ShopUIWindow"), Not(Contains("Starter pack")));
  EXPECT_FALSE(Find("OffersTab"));  // There are no others yet.
  EXPECT_TRUE(Find("DailyTab/Selected"));

  Press(Key::Tab);
  Wait(1s);
  EXPECT_TRUE(Find("CratesTab/Selected"));
  Close();
  // The choice of the crates doesn't outlast the shop: opened again, it begins with its first
  // group.
  Click("ShopButton");
  Wait(1s);
  EXPECT_TRUE(Find("DailyTab/Selected"));
}

// It ends while the player looks at it, or another one has taken its place.
TEST_F(Journey, AnOfferThatIsOverTakesItsWindowAlong) {
  Start({.player = "veteran", .isPhone = true});
  Restart();  // Offers for one kind of device wait until the player is known to have it.
  const auto edit = [this](void (*change)(Profile&)) {
    const auto before = MetaServer::Profile();
    StandIn().EditProfile(before->Id(), change);
    Until([&] { return MetaServer::Profile() != before; }, "the change");
  };
  // Four ways for an offer to end while its window is open: other goods, another product, a
  // lifetime that has run out, and the clock itself, which passes 73 hours. In each case the
  // button goes and the player is back in the menu.
  const std::tuple<const char*, const char*, std::function<void()>> ends[] = {
      {"officer", "BuyButton",
       [&] { edit([](Profile& profile) { profile.GetOffer("officer")->reward = "Coins#7"; }); }},
      {"tank", "BuyButton", [&] { edit([](Profile& profile) { profile.GetOffer("tank")->productId = "other"; }); }},
      {"scouts", "WatchAdsButton", [&] { edit([](Profile& profile) { profile.GetOffer("scouts")->lifetime = 1; }); }},
      {"starter", "BuyButton", [&] { Pass(73h); }},
  };
  const auto before = std::pair(Coins(), Tokens());
  for (const auto& [id, button, end] : ends) {
    SCOPED_TRACE(id);
    GlobalServices::Get<ILegacyStateSwitcher>()->GoToState(
        GoToOffer(GlobalServices::Get<Resolver>(), {.Model = MetaServer::Profile()->GetOffer(id)}));
    // Twenty changes of the profile, 40 ms apart, cover the first 800 ms of the window. Each one
    // makes it check whether its offer still stands.
    for (int i = 0; i < 20; ++i) {  // While the scene fades, the end of the last one mustn't close this.
      MetaServer::Raise<ProfileChangedEvent>(MetaServer::Profile());
      Wait(40ms);
    }
    Expect(button);
    end();
    ExpectGone(button);
    ExpectMenu();
  }
  // Pairs compare their first part first: coins may not have become fewer, and the tokens decide
  // only when the coins are equal.
  EXPECT_GE(std::pair(Coins(), Tokens()), before);
}

// The menu and the shop don't go on with what they showed before.
TEST_F(Journey, AnOfferThatGetsOtherGoodsIsShownWithThem) {
  Start({.player = "veteran"});
  const auto change = [this](void (*edit)(protomodel::shop::Offer&)) {
    const auto before = MetaServer::Profile();
    StandIn().EditProfile(before->Id(), [edit](Profile& profile) { edit(*profile.GetOffer("starter")); });
    Until([&] { return MetaServer::Profile() != before; }, "the change");
  };
  Expect("OffersBanner", "Starter pack");
  // The offer keeps its id and its place and gets only another reward. The banner's window, the
  // shop when it is opened, and the shop that is already open each have to show the present one.
  change([](auto& offer) { offer.reward = "Coins#17"; });
  Wait(1s);
  Click("OffersBanner/Offer1");
  Expect("OfferUIWindow", "17");
  Close();
  Click("ShopButton");
  Expect("SpecialOffers", "17");
  change([](auto& offer) { offer.reward = "Coins#18"; });
  Expect("SpecialOffers", "18");
}

// The lobby shows several in a row.
TEST_F(Journey, AnOfferThatEndsBehindAnotherIsNotShown) {
  Start({.player = "veteran"});
  std::vector<InstructionPtr> offers;
  for (const auto* const id : {"starter", "tank", "officer"})
    offers.push_back(GoToOffer(GlobalServices::Get<Resolver>(), {.Model = MetaServer::Profile()->GetOffer(id)}));
  // Hands over all three at once; each is shown when the one before it is closed. The instructions
  // were made while the tank's offer still existed.
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToState(StateMachineInstruction::GoToMany(offers));
  Expect("OfferUIWindow/BuyButton");
  // The second of the three ends while the first is on the screen. Closing the first must lead
  // straight to the officer's pack.
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](Profile& profile) {
    std::erase_if(profile.offersCollection->activeOffers, [](const auto& offer) { return offer->id == "tank"; });
  });
  Until([] { return !MetaServer::Profile()->GetOffer("tank"); }, "its end");
  Close();
  Expect("OfferSceneUIWindow", "Officer's pack");
  Close();
  ExpectMenu();

  // Nor does the pass's window stay, which would have nothing left to sell.
  const auto pass = MetaServer::Profile()->GetOffer("season");
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToState(GoToOffer(GlobalServices::Get<Resolver>(), {.Model = pass}));
  Expect("BuyBattlePassUIWindow/BuyButton");
  // The offer is struck from the configuration itself, not from the profile, and its open window
  // has to follow that too.
  RestartBackend(R"({"offers": {"season": null}})");
  ExpectGone("BuyBattlePassUIWindow");
}

TEST_F(Journey, BetweenTwoSeasonsTheShopOffersNoPass) {
  Start({.player = "veteran", .config = R"({"battlePasses": null})"});
  AllowError("BattlePass config is null");
  Click("ShopButton");
  Click("OffersTab");
  // This pack proves that the offers have been drawn, so that the missing one of the pass isn't
  // just late.
  Expect("SpecialOffers", "Officer's pack");
  Wait(1s);
  EXPECT_FALSE(Find("BattlePassOffer"));
}

// Its window doesn't know that the lobby has opened it.
TEST_F(Journey, AnOfferOfThePassPopsUpOnceAndSellsTheKindThatIsChosen) {
  Start({.player = "veteran"});
  // Only the season's offer is left, so the feature has no other one to propose.
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](Profile& profile) {
    std::erase_if(profile.offersCollection->activeOffers, [](const auto& offer) { return offer->id != "season"; });
  });
  Until([] { return MetaServer::Profile()->offersCollection->activeOffers.size() == 1; }, "a single offer");
  const auto offers = GlobalServices::Get<Resolver>()->ResolveAll<IPrioritizingFeature>();
  const auto feature = std::ranges::find(offers, FeatureNames::offers, &IPrioritizingFeature::FeatureName);
  const auto popup = (*feature)->TryGetStateMachineInstruction();
  ASSERT_TRUE(popup);
  // The first call has handed the popup out and counts it as shown; asked again, the feature has
  // nothing. The popup can still be opened afterwards from the instruction that was kept.
  EXPECT_FALSE((*feature)->TryGetStateMachineInstruction());
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToState(popup);
  Click("SuperbOption/BuyButton");
  ClickText("Pay");
  Until([] { return MetaServer::Profile()->battlePass->purchased; }, "the pass");
  // The window sells two kinds, and the offer that opened it must not decide which: the superb one
  // was pressed and has to be the one that is noted.
  EXPECT_EQ(MetaServer::Profile()->battlePass->purchasedType, protomodel::battlepass::PurchasedType::SuperbPurchase);
  ExpectGone("BuyBattlePassUIWindow");
}

TEST_P(ShopJourney, ASubscriptionIsTriedAndThenBought) {
  StartInShop({.player = "veteran"});
  Picture("ShopOfAVeteran");
  Click("SubscriptionTab");
  Wait(1s);
  Picture("Plans");
  Click("Subscription/TrialButton", 2);
  TakeAll();
  EXPECT_TRUE(Find("SubscriptionTab/Selected"));
  Expect("Subscription/ActiveState");
  const auto end = [] { return MetaServer::Profile()->subscription.OrEmpty().endTime; };
  const auto endOfTrial = end();
  Click("Subscription/BuyButton", 2);
  ClickText("Pay");
  TakeAll();
  // The bought week is added to the end of the trial and doesn't start from the moment of payment:
  // the two ends lie exactly 604,800,000 ms apart.
  EXPECT_EQ(end() - endOfTrial, std::chrono::milliseconds(7 * 24h).count());
  // The year's portrait and frame are offered until they are the player's.
  Expect("Subscription/Plan3/BonusNotCollected");
  Click("Subscription/Plan3/BuyButton");
  ClickText("Pay");
  TakeAll();
  Expect("Subscription/Plan3/BonusCollected");
  Restart();
  Click("SubscriptionButton");
  Expect("SubscriptionPopup/ActiveState");
  Picture("Subscribed");
}

// Opens what journeys usually close because of its popups, such as the exchange of jokers and the road's own fund.
class WithAllFeatures final : public Implements<IFeatureControlSystem> {
 public:
  // Passes the question whether a feature is open on to the real system, but never proposes a
  // state to run. So no popup comes up by itself, and tests can reach features by their buttons.
  explicit WithAllFeatures(std::shared_ptr<lobby::FeatureControlSystem> features) : _features(std::move(features)) {}
  void Initialize() override { _features->Initialize(); }
  InstructionPtr TryGetStateToRun() override { return nullptr; }
  void UpdateLastPopupShowTime() override {}
  bool IsFeatureOpen(const std::string& featureName) override { return _features->IsFeatureOpen(featureName); }

 private:
  const std::shared_ptr<lobby::FeatureControlSystem> _features;
};

// The answer to an invitation may come later than the press on a button, and that to the press later still.
TEST_F(Journey, WhatIsGainedWhileATeamFormsIsShownAboveItsHub) {
  Start({.player = "veteran", .services = [](ContainerBuilder& builder) {
           builder.Register<WithAllFeatures>(Lifetime::Singleton).AsImplementedInterfaces();
         }});
  // Ways to gain something, each with the call that brings it. "Pay" is a text on the store's
  // sheet and not the name of an object, so it is pressed by its text.
  const std::pair<std::vector<const char*>, RpcMethod> presses[] = {
      {{"ShopButton", "TokensTab", "Tokens/Buy", "Pay"}, RpcMethod::Purchase},
      {{"ShopButton", "CoinsTab", "Coins/Buy", "YesButton"}, RpcMethod::Purchase},
      {{"ShopButton", "CratesTab", "Lootboxes/SlotCurrencyImage", "BuySingle"}, RpcMethod::Purchase},
      {{"BattlePassButton", "FreeSlot/Card"}, RpcMethod::TakeBattlePassReward},
      {{"GachaButton", "OpenLootbox"}, RpcMethod::BuyGacha},
  };
  // The partner accepts in the player's name as leader, which the backend allows only once the
  // invitation is there; hence the wait in between.
  const auto formTeam = [this](const Partner& partner) {
    const auto invitation = MetaServer::SendTeamInvite(partner.Id, {});
    Until([&] { return invitation.IsDone(); }, "the invitation");
    partner.Ask(calls::ApplyTeamInvite, MetaServer::Profile()->Id(), MetaServer::Profile()->Id(), {});
  };
  for (const auto& [way, call] : presses) {
    SCOPED_TRACE(way.back());
    // The answer to the press is late, so the team can form and open its hub before the goods
    // arrive. The reveal must then come above the hub and lead back to it.
    StandIn().SetTrouble(Trouble::Late, call);
    for (const std::string step : way) step == "Pay" ? ClickText(step) : Click(step);
    Until([this] { return StandIn().HasMetTrouble(); }, "the call");
    const Partner partner(Settings());
    formTeam(partner);
    Expect("TeamHubUIWindows");
    StandIn().SetTrouble(Trouble::None);
    if (way == presses[0].first) {  // The hub explains itself first, and once.
      Click("TutorialInfoPanel/Continue");
      Click("TutorialInfoPanel/Continue");
    }
    TakeRewards(*this, "TeamHubUIWindows");
    Wait(2s);
    EXPECT_EQ(TopWindow(), "TeamHubUIWindows");
    // The reveal and the return from it must not have broken up the team.
    EXPECT_TRUE(GlobalServices::Get<PlayerTeam>()->Current());
    Click("TeamHubUIWindows/Back");
    ExpectMenu();
  }

  // The other way round: the reveal lies over the hub before the team is there.
  for (const std::string step : {"BattleButton", "TwoAgainstTwo/Available"}) Click(step);
  Hover("StartBattleButton");
  // Shows a reward directly, without a purchase, so that the reveal is certain to be open when the
  // partner joins. The hub lies below it and has to change to that of a team unseen.
  GlobalServices::Get<IRewardsDisplayer>()->Show({.addedItems = ItemParser::Parse("Coins#10", *MetaServer::Config())},
                                                 true);
  Expect("RewardReceiveUIWindow");
  const Partner partner(Settings());
  formTeam(partner);
  Until([] { return GlobalServices::Get<PlayerTeam>()->Current() != nullptr; }, "the team");
  TakeRewards(*this, "TeamHubUIWindows");
  Hover("ReadyButton");
}

// A client that was killed leaves a note of what its player was about to buy.
TEST_P(ShopJourney, APackIsPendingOnlyWhileSomebodyPaysForIt) {
  StartInShop({.player = "veteran"});
  // Writes the note by hand, as it would remain if the client had died between noting the purchase
  // and being paid. No transaction in the store belongs to it.
  MetaServer::ModifyClientInfo([](auto& info) {
    auto& note = info.pendingPurchasesByProductId["tokens_small"].Set();
    note.itemId = "tokens_1";
    note.lifetime = 3;
  });
  Until([] { return PendingPurchases() == 1; }, "the note");
  Wait(10s);  // Until it is saved.
  Restart();
  // The note has survived the restart, and yet the next press on the pack must open the store,
  // because nobody is paying.
  EXPECT_EQ(PendingPurchases(), 1);
  OpenTokens();
  Click("Tokens/Buy");
  ClickText("Pay later");
  Click("PayForPurchaseUIWindow/CloseButton");
  // Now a payment is really under way. The same press shows that it is being waited for and opens
  // no second sheet.
  Click("Tokens/Buy");
  Expect("PayForPurchaseUIWindow");
  EXPECT_FALSE(Find("Sheet"));
  Click("PayForPurchaseUIWindow/CloseButton");
}

// Who has paid for nothing hears of it, and where he gets help.
TEST_F(Journey, ASecondPaymentForThePassIsNotTaken) {
  Start({.player = "veteran"});
  AllowError("pass already purchased");
  Click("BattlePassButton");
  Click("BuyBattlePassButton");
  Click("NormalOption/BuyButton");
  // The first payment stays open while the second, for the dearer kind, is made at once. When the
  // pass is there, one of the two has nothing left to bring.
  ClickText("Pay later");
  Click("PayForPurchaseUIWindow/CloseButton");
  Click("BuyBattlePassButton");
  Click("SuperbOption/BuyButton");
  ClickText("Pay");
  Until([] { return MetaServer::Profile()->battlePass->purchased; }, "the pass");
  Expect("UIWidgetPopupSomethingWentWrong", "You can't get this any more. If you have been charged, write to us.");
  Picture("RefusedGoods");
  // The payment that was refused stays in the store's list as unfinished, unlike settled ones,
  // after which the list is empty.
  EXPECT_THAT(PlayerPrefs::GetString("StandInStoreTransactions"), HasSubstr("battle_pass"));
}

TEST_P(ShopJourney, PassAndFundsAreBoughtForMoney) {
  Start({.player = "veteran", .isPhone = GetParam()});
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToShop(ShopGroup::GrowthFund, "", NavigationType::icon, "");
  Expect("GrowthFundsTab/Selected");
  Wait(1s);
  // The tab was selected by the code that opened the shop, not by a click, and must also have been
  // scrolled to where a pointer can reach it.
  EXPECT_TRUE(FreePointOf(Find("GrowthFundsTab")));
  Picture("GrowthFunds");
  Click("GrowthFunds/NonPremiumCollectRewardButton");
  Expect("RatingRewardUIWindow");
  Click("NationsTab");
  Click("BuyGrowthFund", 2);
  ClickText("Pay");
  Expect("GrowthFundBought");
  // The goods appear before the note is cleared. A restart in between would leave the purchase to
  // be settled after the next login, which is a matter for other tests.
  Until([&] { return PendingPurchases() == 0; }, "the fund's purchase to be settled");
  Restart();
  Click("BattlePassButton");
  Click("BuyBattlePassButton");
  Click("SuperbOption/BuyButton");
  ClickText("Cancel");
  // The pass's window closes however the purchase ends, so it has to be opened anew for each of
  // the three attempts: cancelled, declined and paid.
  ExpectGone("BuyBattlePassUIWindow");  // after any purchase
  Click("BuyBattlePassButton");
  Click("SuperbOption/BuyButton");
  ClickText("Be declined");
  Expect("UIWidgetPopupSomethingWentWrong");
  Wait(3s);
  Click("UIWidgetPopupSomethingWentWrong/AcceptButton");
  ExpectGone("BuyBattlePassUIWindow");
  Click("BuyBattlePassButton");
  Click("SuperbOption/BuyButton", 2);
  ClickText("Pay");
  const std::string_view gift =
      MetaServer::Config()->battlePasses.At(MetaServer::Profile()->battlePass->id)->superbAdvReward;
  // Which gift the superb pass brings depends on the season, so the preview is expected only when
  // its reward ends with the skin of this tank.
  if (gift.ends_with("usa_tank_winter")) {  // Every other season brings no skin.
    Expect("CustomizationPreviewWindow");
    Picture("SkinOfThePass");
    Close();
  }
  Expect("BattlePassUIWindow");
  EXPECT_EQ(PendingPurchases(), 0);
  Restart();
  EXPECT_TRUE(MetaServer::Profile()->battlePass->purchased);
  EXPECT_TRUE(MetaServer::Profile()->growthFunds.Get("USA").OrEmpty().isPremium);
}

TEST_P(ShopJourney, TheRoadsOwnFundIsBoughtOnce) {
  Start({.player = "veteran", .isPhone = GetParam(), .services = [](ContainerBuilder& builder) {
           builder.Register<WithAllFeatures>(Lifetime::Singleton).AsImplementedInterfaces();
         }});
  Click("RatingRoadButton");
  Expect("RatingRewardUIWindow");
  Wait(2s);
  if (Find("GrowthFundPopupView")) Close();  // The road offers one fund or another by itself.
  Click("BuyGrowthFund");
  Expect("GrowthFundPopupView");
  Picture("RoadFund");
  Click("GrowthFundPopupView/PurchaseButton");
  Expect("Sheet");
  // The fund gets another product while the store's sheet for the old one is open. After
  // cancelling, the popup must show the price of the new product, and that is the one bought.
  RestartBackend(R"({"growthFund": {"productId": "tokens_medium", "discount": 1}})");
  Until([&] { return MetaServer::Config()->growthFund->productId == "tokens_medium"; }, "another price");
  ClickText("Cancel");
  Expect("GrowthFundPopupView/PurchaseButton", "$4.99");
  Click("GrowthFundPopupView/PurchaseButton", 2);
  ClickText("Pay");
  Expect("GrowthFundBought");
  EXPECT_EQ(PendingPurchases(), 0);
  Restart();
  EXPECT_TRUE(MetaServer::Profile()->leagues->growthFund->activated);
}

TEST_P(ShopJourney, AllThatAnOfferBringsIsSeenInIt) {
  StartInShop({.player = "veteran", .config = R"({"subOffers": {"officer_pack": {
                   "firstCurrencyId": "Tokens", "firstPriceAmountInt": 300, "slots": {
                       "1": "Coins#10000", "2": "usa_general_scout#10", "3": "Tokens#200", "4": "SkillPoints#100",
                       "5": "joker_uncommon#20"}}}})"});
  Expect("CompactOffer/CompactReward");
  // The five rewards are found by their path, and the offer's frame is two levels above each of
  // them. The corners 0 and 2 are the lower left and the upper right one.
  const auto rewards = SeenObjects("CompactOffer/CompactReward");
  ASSERT_GE(rewards.size(), 5u);
  std::vector<std::array<Vector3, 4>> seen;
  for (const auto& reward : rewards) {
    const auto own = reward->GetComponent<RectTransform>()->WorldCorners();
    const auto offer = reward->GetTransform()->Parent()->Parent()->GetComponent<RectTransform>()->WorldCorners();
    EXPECT_TRUE(own[0].x > offer[0].x && own[0].y > offer[0].y && own[2].x < offer[2].x && own[2].y < offer[2].y);
    // Two rectangles are apart when one ends before the other begins, to the side or in height.
    // Comparing each with those seen before it covers every pair once.
    for (const auto& other : seen)
      EXPECT_TRUE(own[0].x > other[2].x || own[2].x < other[0].x || own[0].y > other[2].y || own[2].y < other[0].y);
    seen.push_back(own);
  }
  Picture("OfferOfMany");
}

TEST_P(ShopJourney, AnOfferWithAUnitShowsItInTheHangar) {
  Start({.player = "veteran", .isPhone = GetParam(), .language = "German"});  // whose words take more room
  Pass(48h);  // The longest times are those of an offer's last day.
  Click("ShopButton");
  Click("InfoButton");
  Expect("OfferSceneUIWindow");
  Wait(2s);
  Picture("OfferScene");
  Click("ShowClueButton");
  Expect("Clues/PlayButton");
  Picture("OfferSceneClue");
  Click("Clues/CloseButton");
  Click("NextReward");
  Wait(1s);
  Picture("OfferSceneNext");
  Click("PreviousReward");
  Click("DetailsButton");
  Wait(2s);
  Picture("OfferSceneDetails");
  Close();
  Expect("OfferSceneUIWindow");
  const auto tokens = Tokens();
  // The window is pressed again after the clue, the other reward and the details have been opened
  // and closed, so none of them may have left it out of order.
  Click("OfferSceneUIWindow/BuyButton", 2);
  ClickText("Pay");
  TakeAll();
  EXPECT_EQ(Tokens(), tokens + 200);
  Close();
  Expect(kMenu);
}

TEST_P(ShopJourney, EveryKindOfOfferCostsWhatItSays) {
  StartInShop({.player = "veteran"});
  Restart();  // Offers for one kind of device wait until the player is known to have it.
  Click("ShopButton");
  Click("OffersTab");
  Wait(1s);
  Picture("OffersOfAVeteran");

  // This offer was made for the player.
  const auto before = std::pair(Coins(), Tokens());
  // Kept before the purchase, because the offer is gone afterwards. Its text has the form
  // "Coins#...,Tokens#...", so it can be compared with one made from the two differences.
  const std::string supplies = MetaServer::Profile()->GetOffer("supplies")->reward;
  ClickText("$3.99");
  Expect("Sheet");
  EXPECT_THAT(Texts("Sheet"), Contains(HasSubstr("$3.99")));
  ClickText("Pay");
  TakeAll();
  EXPECT_EQ(Format("Coins#{0},Tokens#{1}", Coins() - before.first, Tokens() - before.second), supplies);

  if (GetParam()) {  // Only phones have ads.
    const auto coins = Coins();
    GlobalServices::Get<ILegacyStateSwitcher>()->GoToState(
        GoToOffer(GlobalServices::Get<Resolver>(), {.Model = MetaServer::Profile()->GetOffer("scouts")}));
    for (int i = 0; i < 3; ++i) {
      // The credit for an ad comes from the backend. Without waiting for it, the next press could
      // meet a button that is still out of use, or an ad could be counted late.
      Until([i] { return MetaServer::Profile()->GetOffer("scouts")->watchedAds == i; }, "the last ad's credit");
      // The first ad is started from the offer's own window, which is then closed; the other two
      // are started from the shop. The reward comes only after the third.
      Click(i == 0 ? "OfferSceneUIWindow/WatchAdsButton" : "SpecialOffers/WatchAdsButton", 2);
      if (i > 0) continue;
      ClickText("Agree");
      Until([] { return MetaServer::Profile()->GetOffer("scouts")->watchedAds > 0; });
      Hover("OfferSceneUIWindow/WatchAdsButton");  // The ad may still be ending, and keeps the keys until then.
      Picture("OfferForAds");
      Close();
    }
    TakeAll();
    EXPECT_EQ(Coins(), coins + 500);
  }

  // The season's pass, which is chosen in its own window.
  Click("BattlePassOffer/BuyButton");
  Expect("BuyBattlePassUIWindow");
  Picture("PassFromAnOffer");
  EXPECT_THAT(Texts("SuperbOption"), Contains("$8.99"));
  // Its price must be the same in the window and on the store's sheet, as it was for the offer
  // made for the player.
  Click("SuperbOption/BuyButton", 2);
  Expect("Sheet");
  EXPECT_THAT(Texts("Sheet"), Contains(HasSubstr("$8.99")));
  ClickText("Pay");
  Until([] { return MetaServer::Profile()->battlePass->purchased; }, "the pass");
  EXPECT_EQ(PendingPurchases(), 0);
}

TEST_P(ShopJourney, APaymentInTheBrowserIsRevealedWhenItsMailComes) {
  StartInShop({.config = R"({"featureFlags": {"feature_yoomoney_forced_enabled": {"isEnabled": true}}})"});
  OpenTokens();
  Click("Tokens/Buy", 2);
  Expect("PayForPurchaseUIWindow");
  ASSERT_EQ(OpenedLinks().size(), 1u);
  const auto link = OpenedLinks().front();
  // The last part of the link names the payment, with the slash included: a link ending in "/abc"
  // leads to "/page/pay/abc".
  const auto page = "/page/pay" + link.substr(link.rfind('/'));
  EXPECT_THAT(StandIn().Outside().Page(page).body, HasSubstr(Translate("Products/tokens_small")));
  Click("CloseButton");
  Close();
  Expect(kMenu);
  // Confirmed only when the shop is closed and the player is in the menu, so the reveal can't
  // depend on the window where he began.
  StandIn().Outside().Page(page + "/confirm");
  TakeAll(kMenu);
  Restart();
  EXPECT_EQ(Tokens(), 200);
}

// Tutorials ask so before they point at anything there.
TEST_F(Journey, NeedsKnowWhichGroupOfTheShopIsChosen) {
  const auto isChosen = [](ShopGroup group) {
    simulation::Need need;
    need.needType = simulation::NeedType::ShopGroupSelected;
    need.shopGroup = static_cast<int>(group);
    return EngineNeedChecker::CheckNeed(need, nullptr);
  };
  Start({.player = "veteran"});
  EXPECT_FALSE(isChosen(ShopGroup::Tokens));
  Click("ShopButton");
  // Polls for the window alone and then asks at once, so that the answer is tested before the shop
  // has had time to settle.
  Until([&] { return static_cast<bool>(Find("ShopUIWindow")); }, "the shop");
  EXPECT_TRUE(isChosen(ShopGroup::SpecialOffers));  // from the first moment on
  Click("TokensTab");
  Expect("Tokens/List");
  EXPECT_TRUE(isChosen(ShopGroup::Tokens));
  EXPECT_FALSE(isChosen(ShopGroup::SpecialOffers));
}

TEST_F(Journey, TheChancesShownAreThoseOfTheDraw) {
  Start({.player = "veteran"});
  const auto config = MetaServer::Config();
  for (const auto& [box, ignored] : config->lootboxes) {
    // Draws go into a copy, so the player's own profile stays as it was. It is one copy for each
    // box, which keeps what the 4,000 draws have brought.
    auto profile = *MetaServer::Profile();
    std::map<std::string, int> drawn;
    for (int i = 0; i < 4000; ++i)
      for (const auto& item : GrantItems(box, profile, *config)) ++drawn[item->Id];

    // The entries of one list follow each other, and one of them is drawn for certain.
    const auto shown = purchases::ChanceGetter::GetChanceCollection(box);
    EXPECT_FALSE(shown.empty()) << box;
    for (std::size_t first = 0, end = 0; first < shown.size(); first = end) {
      double sum = 0;
      int draws = 0;
      // Splits the flat list into its groups: entries are added up until their chances make 1,
      // with a little room for rounding. Of 0.7, 0.3, 0.5 and 0.5 the first two form one group and
      // the last two the next.
      for (; end < shown.size() && sum < 0.999; ++end) {
        sum += shown[end].chance;
        draws += drawn[shown[end].item->Id];
      }
      for (; first < end; ++first) {
        const double chance = shown[first].chance;
        // Allows five standard deviations. With a chance of 0.25 and 4,000 draws one is about
        // 0.0068, so shares between 0.216 and 0.284 pass. The tiny addition is for a chance of 1,
        // where the deviation is 0.
        EXPECT_NEAR(static_cast<double>(drawn[shown[first].item->Id]) / draws, chance,
                    5 * std::sqrt(chance * (1 - chance) / draws) + 1e-9)
            << box << " " << shown[first].item->Id;
      }
    }
  }
}

// Whether a second touch asks for another explanation or closes the first depends on how far that has appeared.
TEST_F(Journey, ExplanationsOfOffersNeverStandSideBySide) {
  Start({.player = "veteran", .isPhone = true});
  Click("ShopButton");
  Click("DailyTab");
  Hover("DailyOffers/Info");
  // The pause between the two touches grows from 0 to 280 ms in steps of 40, so that the second
  // one meets the first explanation at different stages of its appearing.
  for (int frames = 0; frames < 8; ++frames) {
    const auto offers = SeenObjects("DailyOffers/Info");
    ASSERT_GE(offers.size(), 2u);
    PressAnyOf({offers[0]});
    Wait(frames * 40ms);
    PressAnyOf({offers[1]});
    Wait(1s);
    EXPECT_FALSE(Find("SimpleTooltip") && Find("CardTooltip")) << "after " << frames << " frames";
    // A press in the corner of the screen, away from the offers, closes whichever explanation is
    // left, so that each round begins without one.
    if (Find("TooltipSystemMobile")) PressAt({1, 1});
    ExpectGone("TooltipSystemMobile");
  }
}

}  // namespace
}  // namespace game
