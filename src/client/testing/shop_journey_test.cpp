// What players buy, and what becomes of their money.
#include <gmock/gmock.h>

#include "backend/backend.h"
#include "client/testing/journey.h"
#include "client/testing/rewards.h"
#include "framework/controllers_tree/controller_registration.h"
#include "meta/server/meta_server.h"
#include "protomodel/player/mail/mail.proto.h"
#include "protomodel/player/profile.h"
#include "ui/routes/reward_states.h"
#include "ui/routes/shop_states.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using protomodel::common::CurrencyId;
using ::testing::Contains;
using ::testing::HasSubstr;
using ::testing::Not;
using Trouble = Backend::Trouble;

constexpr auto kMenu = "MetaMainUIWindow";

std::int64_t Balance(CurrencyId currency) { return MetaServer::Profile()->GetCurrencyAmount(currency); }
std::int64_t Coins() { return Balance(CurrencyId::Coins); }
std::int64_t Tokens() { return Balance(CurrencyId::Tokens); }
std::size_t PendingPurchases() {
  return MetaServer::Profile()->clientInfo.OrEmpty().pendingPurchasesByProductId.size();
}

// Where only the money counts.
class NoReveal final : public Implements<IRewardStateResolver> {
 public:
  InstructionPtr Show(const GainedRewards&) override { return StateMachineInstruction::None; }
};

class ShopJourney : public Journey, public ::testing::WithParamInterface<bool> {
 protected:
  void StartInShop(Options options) {
    options.isPhone = GetParam();
    Start(std::move(options));
    Click("ShopButton");
    Expect("ShopUIWindow");
  }
  void OpenTokens() {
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
    builder.Register<NoReveal>(Lifetime::Singleton).AsImplementedInterfaces();
  }});
  AllowError("Unable to buy item");
  for (const auto& [name, answer, trouble, lasts, isEnded, isPaid] : breaks) {
    SCOPED_TRACE(name);
    OpenTokens();
    const auto before = Tokens();
    Click("Tokens/Buy", 2);
    Expect("Sheet");
    StandIn().SetTrouble(trouble);
    ClickText(answer);
    if (!isEnded) Wait(lasts);
    StandIn().SetTrouble(Trouble::None);
    if (isEnded) Restart();
    if (isEnded) Expect(kMenu);
    CloseNotes();
    Until([&] { return Tokens() == before + (isPaid ? 100 : 0) && PendingPurchases() == 0; }, "the tokens");
    Wait(70s);
    EXPECT_EQ(Tokens(), before + (isPaid ? 100 : 0));
    Restart();
    Expect(kMenu);
    Wait(2s);
    EXPECT_EQ(Tokens(), before + (isPaid ? 100 : 0));
    EXPECT_EQ(PendingPurchases(), 0);
  }
  EXPECT_THAT(Log(), Not(HasSubstr("\"Payload\"")));
}

TEST_P(ShopJourney, WhoLacksCoinsIsLedThroughExchangeAndBankAndGetsTheGoods) {
  StartInShop({});
  SetBalances(0, 0);
  Click("CratesTab");
  Click("Lootboxes/InfoButton");
  Click("LootboxContentsUIWindow/InfoButton");
  Click("ButtonGotIt");
  Click("LootboxContentsUIWindow/Back");
  Click("Lootboxes/SlotCurrencyImage", 2);  // those for an ad have no price
  // Whoever turns back, and wherever, has paid nothing.
  for (const int steps : {0, 1, 2}) {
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

  Click("BuySingle", 2);
  Click("ExchangeCurrencyWindow/Confirm", 2);
  Click("BuyCurrencyWindow/Buy", 2);
  ClickText("Pay");
  TakeAll("LootboxInfoUIWindow");
  const auto left = std::pair(Coins(), Tokens());
  EXPECT_GT(Tokens(), 0);
  EXPECT_LT(Tokens(), 1430);
  Restart();
  EXPECT_EQ(std::pair(Coins(), Tokens()), left);
}

TEST_P(ShopJourney, DailyOffersAreBoughtOnceAndMadeNewForTokens) {
  StartInShop({});
  const auto isBought = [](int place) { return !MetaServer::Profile()->dailyOffers->items[place]->enabled; };
  Click("DailyTab");
  Click("DailyOffers/Buy", 2);  // the free one
  TakeAll();
  EXPECT_TRUE(isBought(0));
  Picture("ShopWithABoughtOffer");

  const auto tokens = Tokens();
  StandIn().SetTrouble(Trouble::Refused);
  AllowError("RefreshDailyOffers");
  Click("RefreshDailyOffersButton", 2);
  CloseNotes();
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

TEST_P(ShopJourney, AnOfferIsBoughtFromItsPopupAndLeavesTheShop) {
  Start({.isPhone = GetParam()});
  Click("OffersBanner/Offer1");
  Expect("OfferUIWindow");
  const auto before = std::pair(Coins(), Tokens());
  Click("OfferUIWindow/BuyButton", 2);
  ClickText("Pay");
  TakeAll(kMenu);
  EXPECT_EQ(std::pair(Coins(), Tokens()), std::pair(before.first + 2000, before.second + 100));
  Click("ShopButton");
  Expect("ShopUIWindow");
  EXPECT_THAT(Texts("ShopUIWindow"), Not(Contains("Starter pack")));
}

TEST_P(ShopJourney, ASubscriptionIsTriedAndThenBought) {
  StartInShop({.player = "veteran"});
  Picture("ShopOfAVeteran");
  Click("SubscriptionTab");
  Click("Subscription/TrialButton", 2);
  TakeAll();
  Expect("Subscription/ActiveState");
  const auto end = [] { return MetaServer::Profile()->subscription.OrEmpty().endTime; };
  const auto endOfTrial = end();
  Click("Subscription/BuyButton", 2);
  ClickText("Pay");
  TakeAll();
  EXPECT_EQ(end() - endOfTrial, std::chrono::milliseconds(7 * 24h).count());
  Restart();
  Click("ShopButton");
  Click("SubscriptionTab");
  Expect("Subscription/ActiveState");
}

TEST_P(ShopJourney, PassAndFundsAreBoughtForMoney) {
  StartInShop({.player = "veteran"});
  Click("GrowthFundsTab");
  Wait(1s);
  Picture("GrowthFunds");
  Click("GrowthFunds/NonPremiumCollectRewardButton");
  Expect("RatingRewardUIWindow");
  Click("NationsTab");
  Click("BuyGrowthFund", 2);
  ClickText("Pay");
  Expect("GrowthFundBought");
  Until([&] { return PendingPurchases() == 0; }, "the fund's purchase to be settled");
  Restart();
  Click("BattlePassButton");
  Click("BuyBattlePassButton");
  Click("SuperbOption/BuyButton", 2);
  ClickText("Pay");
  Expect("CustomizationPreviewWindow");  // of the skin that comes with it
  Picture("SkinOfThePass");
  Close();
  Expect("BattlePassUIWindow");
  EXPECT_EQ(PendingPurchases(), 0);
  Restart();
  EXPECT_TRUE(MetaServer::Profile()->battlePass->purchased);
  EXPECT_TRUE(MetaServer::Profile()->growthFunds.Get("USA").OrEmpty().isPremium);
}

TEST_P(ShopJourney, AnOfferWithAUnitShowsItInTheHangar) {
  StartInShop({.player = "veteran"});
  Click("InfoButton");
  Expect("OfferSceneUIWindow");
  Wait(2s);
  Picture("OfferScene");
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
  Click("OfferSceneUIWindow/BuyButton", 2);
  ClickText("Pay");
  TakeAll();
  EXPECT_EQ(Tokens(), tokens + 200);
  Close();
  Expect(kMenu);
}

TEST_P(ShopJourney, APaymentInTheBrowserIsRevealedWhenItsMailComes) {
  StartInShop({.config = R"({"featureFlags": {"feature_yoomoney_forced_enabled": {"isEnabled": true}}})"});
  OpenTokens();
  Click("Tokens/Buy", 2);
  Expect("PayForPurchaseUIWindow");
  ASSERT_EQ(OpenedLinks().size(), 1u);
  EXPECT_THAT(OpenedLinks().front(), HasSubstr("store.tokens_small"));
  Click("CloseButton");
  Close();
  Expect(kMenu);
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](Profile& profile) {
    profile.currencies[CurrencyId::Tokens] += 100;
    protomodel::player::mail::Parcel parcel;
    parcel.id = "payment";
    parcel.type = protomodel::player::mail::ParcelType::Yoomoney;
    parcel.items = "Tokens#100";
    parcel.message =
        R"({"itemId": "tokens_1", "purchaseResult": "Success", "platformSpecificProductId": "store.tokens_small"})";
    parcel.applied = true;
    profile.mailbox.Set().new_.Set(parcel.id, parcel);
  });
  TakeAll(kMenu);
  Restart();
  EXPECT_EQ(Tokens(), 200);
}

}  // namespace
}  // namespace game
