// Two players use one device, and with it one store. It doesn't say who has paid, and what was refused it delivers
// again at each start.
#include "backend/backend.h"
#include "client/testing/balance.h"
#include "client/testing/journey.h"
#include "client/testing/partner.h"
#include "client/testing/rewards.h"
#include "client/testing/way_back.h"
#include "features/login/code_link.h"
#include "framework/locators/global_services.h"
#include "meta/server/meta_server.h"
#include "platform/storage/player_prefs.h"
#include "protomodel/player/profile.h"
#include "services/store/in_app_store.h"

namespace game {
namespace {

using namespace std::chrono_literals;

constexpr auto kTransactions = "StandInStoreTransactions";

class PayersJourney : public Journey {
 protected:
  void SetUp() override {
    Start({.player = "veteran", .services = [](ContainerBuilder& builder) {
             builder.Register<CountedReveals>(Lifetime::Singleton).AsImplementedInterfaces();
           }});
    AllowError("Unable to find cached purchase");
    First = MetaServer::Profile()->Id();
  }
  void Order() {
    for (const auto* const step : {"ShopButton", "TokensTab", "Tokens/Buy"}) Click(step);
    Expect("Sheet");
  }
  void PayLater() {
    Order();
    ClickText("Pay later");
    Click("PayForPurchaseUIWindow/CloseButton");
  }
  // The shop doesn't sell it when it is paid, but then again. Returns what the store goes on delivering.
  std::string HaveAPaymentRefused() {
    AllowError("tokens_1");
    AllowError("Unable to buy item");
    PayLater();
    RestartBackend(R"({"shopItems": null})");
    Expect("UIWidgetPopupSomethingWentWrong");
    RestartBackend("");
    ReturnToMenu(*this);
    return PlayerPrefs::GetString(kTransactions, "");
  }
  void ChangeTo(const std::string& id) {
    login::SwitchAccount(id, StandIn().SecretOf(id).value()).Forget();
    Until([&] { return MetaServer::Profile()->Id() == id; }, "the other player");
    Until([&] { return TopWindow() != kMenu; }, "the end of the first player's lobby");
    ExpectMenu();
  }

  std::string First;
};

TEST_F(PayersJourney, WhoHavePaidForTheSameGetItOnceEach) {
  const auto ofFirst = Tokens();
  PayLater();
  ChangeTo(Partner(Settings()).Id);
  const auto ofSecond = Tokens();
  PayLater();
  // Earlier versions, and other devices, have noted a purchase in the account alone.
  PlayerPrefs::DeleteKey("StorePayments:tokens_small");
  Restart();  // The store delivers both payments at once.
  Until([&] { return Tokens() != ofSecond; }, "the second one's tokens");
  Wait(70s);
  EXPECT_EQ(Tokens(), ofSecond + 100);
  ChangeTo(First);
  Until([&] { return Tokens() != ofFirst; }, "the first one's tokens");
  EXPECT_EQ(Tokens(), ofFirst + 100);
}

TEST_F(PayersJourney, AnOpenStoreDoesNotHoldUpTheNextPlayer) {
  const auto ofFirst = Tokens();
  Order();
  ChangeTo(Partner(Settings()).Id);
  ClickText("Pay");
  Click("SettingsButton");
  Close();
  ChangeTo(First);
  Until([&] { return Tokens() == ofFirst + 100; }, "the tokens");
}

TEST_F(PayersJourney, WhatIsPaidLaterGoesToWhoeverHasPutItOff) {
  const auto ofFirst = Tokens();
  PayLater();
  ChangeTo(Partner(Settings()).Id);
  const auto ofSecond = Tokens();
  Order();
  Wait(30s);  // The first one pays meanwhile.
  ClickText("Cancel");
  ReturnToMenu(*this);
  EXPECT_EQ(Tokens(), ofSecond);
  ChangeTo(First);
  Until([&] { return Tokens() == ofFirst + 100; }, "the tokens");
}

// By then another player is there, who has ordered the same but not paid.
TEST_F(PayersJourney, WhatIsPaidAsTheClientEndsGoesToWhoeverHasOrderedIt) {
  const std::string second = Partner(Settings()).Id;
  ChangeTo(second);
  const auto ofSecond = Tokens();
  Order();
  Restart();
  ChangeTo(First);
  const auto ofFirst = Tokens();
  Order();
  ChangeTo(second);
  PlayerPrefs::SetString(kTransactions, R"({"paid": "tokens_small"})");
  Restart();
  ExpectMenu();
  Wait(2s);
  EXPECT_EQ(Tokens(), ofSecond);
  ChangeTo(First);
  Until([&] { return Tokens() == ofFirst + 100; }, "the tokens");
}

TEST_F(PayersJourney, ARefusedPaymentLeavesTheNextOneItsGoods) {
  const auto refused = HaveAPaymentRefused();
  for (const bool isAnother : {false, true}) {
    SCOPED_TRACE(isAnother);
    if (isAnother) ChangeTo(Partner(Settings()).Id);
    const auto before = Tokens();
    PayLater();
    const auto both = PlayerPrefs::GetString(kTransactions, "");
    PlayerPrefs::SetString(kTransactions, refused);  // The new one isn't paid yet.
    // For new products the store begins anew, and delivers all once more.
    RestartBackend(Format(R"({{"products": {{"new{0}": {{"price": 1, "googlePlay": "store.new"}}}}}})", isAnother));
    Wait(30s);
    Restart();
    ExpectMenu();
    Wait(2s);
    EXPECT_EQ(Tokens(), before);
    EXPECT_FALSE(Find("UIWidgetPopupSomethingWentWrong"));  // He has read it once.
    PlayerPrefs::SetString(kTransactions, both);
    Restart();
    Until([&] { return Tokens() == before + 100; }, "the tokens");
    EXPECT_EQ(PlayerPrefs::GetString(kTransactions, ""), refused);
  }
}

// It has noted a payment then that never comes.
TEST_F(PayersJourney, AClientThatEndsWhileTheStoreIsOpenDoesNotBlockTheProduct) {
  HaveAPaymentRefused();
  const auto before = Tokens();
  Order();
  Restart();
  Order();
  ClickText("Pay");
  Until([&] { return Tokens() == before + 100; }, "the tokens");
}

// Nor when the store opens only after the login that has brought new products.
TEST_F(PayersJourney, ARefusedPaymentIsNotTheOneThatTheStoreIsOpenFor) {
  const auto refused = HaveAPaymentRefused();
  for (const bool isOpen : {true, false}) {
    SCOPED_TRACE(isOpen);
    const auto before = Tokens();
    if (!isOpen) StandIn().SetTrouble(Backend::Trouble::Late, RpcMethod::SaveClient);
    for (const auto* const step : {"ShopButton", "TokensTab", "Tokens/Buy"}) Click(step);
    Until([&] { return isOpen ? static_cast<bool>(Find("Sheet")) : StandIn().HasMetTrouble(); }, "the order");
    RestartBackend(Format(R"({{"products": {{"new{0}": {{"price": 1, "googlePlay": "store.new"}}}}}})", isOpen));
    Expect("Sheet");
    if (isOpen) Wait(30s);
    ClickText("Pay");
    Until([&] { return Tokens() == before + 100; }, "the tokens");
    Wait(2s);
    EXPECT_EQ(PlayerPrefs::GetString(kTransactions, ""), refused);
    ReturnToMenu(*this);
  }
}

// As for something that is still owned.
TEST_F(PayersJourney, AStoreMayDeliverARefusedPaymentInPlaceOfANewOne) {
  HaveAPaymentRefused();
  const auto before = Tokens();
  Order();
  StandIn().SetTrouble(Backend::Trouble::Silent, RpcMethod::Purchase);
  GlobalServices::Get<IInAppStore>()->Initialize({});
  Until([this] { return StandIn().HasMetTrouble(); }, "the payment");
  Restart();
  Until([] { return PlayerPrefs::GetString(kTransactions, "") == "{}"; }, "the end of the purchase");
  EXPECT_EQ(Tokens(), before + 100);
}

}  // namespace
}  // namespace game
