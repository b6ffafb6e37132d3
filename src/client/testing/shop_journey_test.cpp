// What players buy, and what becomes of their money.
#include <gmock/gmock.h>

#include "backend/backend.h"
#include "client/testing/journey.h"
#include "framework/controllers_tree/controller_registration.h"
#include "meta/server/meta_server.h"
#include "protomodel/player/profile.h"
#include "ui/routes/reward_states.h"
#include "ui/routes/shop_states.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using protomodel::common::CurrencyId;
using ::testing::HasSubstr;
using ::testing::Not;
using Trouble = Backend::Trouble;

constexpr auto kMenu = "MetaMainUIWindow";

std::int64_t Balance(CurrencyId currency) { return MetaServer::Profile()->GetCurrencyAmount(currency); }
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

}  // namespace
}  // namespace game
