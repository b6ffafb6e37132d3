// What players buy, and what becomes of their money.
#include <gmock/gmock.h>

#include "backend/backend.h"
#include "client/testing/journey.h"
#include "meta/server/meta_server.h"
#include "protomodel/player/profile.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using protomodel::common::CurrencyId;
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

class ShopJourney : public Journey, public ::testing::WithParamInterface<bool> {
 protected:
  void StartInShop(const std::string& player, const std::string& config = "") {
    Start({.player = player, .isPhone = GetParam(), .config = config});
    Click("ShopButton");
    Expect("ShopUIWindow");
  }
  void OpenTokens() {
    if (!Find("ShopUIWindow")) Click("ShopButton");
    Click("TokensTab");
    Expect("Tokens/List");
  }
  void SkipReveals() {
    while (TopWindow() != "ShopUIWindow" && TopWindow() != kMenu) {
      Wait(500ms);
      if (Find("FinalButton")) Click("FinalButton");
    }
  }
};

INSTANTIATE_TEST_SUITE_P(, ShopJourney, ::testing::Bool(), [](auto run) { return run.param ? "Phone" : "Desktop"; });

TEST_P(ShopJourney, TheTokensComeOnceHoweverThePurchaseBreaks) {
  struct Break {
    const char* name;
    const char* answer;                    // in the store
    Trouble trouble = Trouble::None;       // from then on
    std::chrono::seconds lasts = 2s;
    bool isEnded = false;                  // client and backend, in the middle of it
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
  StartInShop("recruit");
  AllowError("Unable to buy item");
  for (const auto& [name, answer, trouble, lasts, isEnded, isPaid] : breaks) {
    SCOPED_TRACE(name);
    OpenTokens();
    const auto before = Tokens();
    Click("Tokens/Buy", 2);
    Expect("StandInSheet");
    StandIn().SetTrouble(trouble);
    ClickText(answer);
    if (!isEnded) Wait(lasts);
    StandIn().SetTrouble(Trouble::None);
    if (isEnded) Restart();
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
