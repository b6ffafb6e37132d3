// Two players use one device, and with it one store. It doesn't say who has paid, and what was refused it delivers
// again at each start. What may befall their payments in which order is tried in features/purchases/payments_test.cpp.
#include "backend/backend.h"
#include "client/testing/balance.h"
#include "client/testing/journey.h"
#include "client/testing/partner.h"
#include "client/testing/rewards.h"
#include "client/testing/way_back.h"
#include "features/login/code_link.h"
#include "framework/locators/global_services.h"
#include "meta/server/meta_server.h"
#include "net/service/service_manager.h"
#include "platform/storage/player_prefs.h"
#include "platform/testing/full_disk.h"
#include "protomodel/player/profile.h"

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

// The store would have forgotten it if the game had been closed then.
TEST_F(PayersJourney, APaymentForWhichTheDiskHasNoRoomIsNotTaken) {
  AllowError("Can't write");
  const auto before = Tokens();
  Order();
  {
    const FullDisk disk(0);
    ClickText("Pay");
    Expect("UIWidgetPopupSomethingWentWrong");
  }
  Restart();
  ExpectMenu();
  EXPECT_EQ(Tokens(), before);
  Order();
  ClickText("Pay");
  Until([&] { return Tokens() == before + 100; }, "the tokens");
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

TEST_F(PayersJourney, AnOrderThatWaitsForTheLineEndsWithItsPlayer) {
  const std::string second = Partner(Settings()).Id;
  for (const auto* const step : {"ShopButton", "TokensTab"}) Click(step);
  StandIn().SetTrouble(Backend::Trouble::Silent);
  Click("Tokens/Buy");
  login::SwitchAccount(second, StandIn().SecretOf(second).value()).Forget();
  Until([] { return GlobalServices::Get<ServiceManager>()->IsDisconnected(); }, "the end of the first player's line");
  StandIn().SetTrouble(Backend::Trouble::None);
  Until([&] { return MetaServer::Profile()->Id() == second; }, "the other player");
  Wait(20s);  // Until then it would have waited.
  EXPECT_FALSE(Find("Sheet"));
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

}  // namespace
}  // namespace game
