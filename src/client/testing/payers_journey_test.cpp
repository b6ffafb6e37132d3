// Two players use one device, and with it one store, which doesn't say who has paid.
#include "backend/backend.h"
#include "client/testing/balance.h"
#include "client/testing/journey.h"
#include "client/testing/partner.h"
#include "client/testing/rewards.h"
#include "features/login/code_link.h"
#include "meta/server/meta_server.h"
#include "protomodel/player/profile.h"

namespace game {
namespace {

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
  Restart();  // The store delivers both payments at once.
  Until([&] { return Tokens() != ofSecond; }, "the second one's tokens");
  Wait(std::chrono::seconds(70));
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

}  // namespace
}  // namespace game
