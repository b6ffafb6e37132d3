// A client that ends without a word, as on a device whose power fails, at any moment of a player who buys tokens.
// GAME_KILLS says how often, and GAME_RANDOM_SEED when.
#include <unistd.h>

#include <csignal>
#include <fstream>
#include <random>
#include <thread>

#include "client/testing/folder_of_killed_client.h"
#include "client/testing/journey.h"
#include "client/testing/number_from.h"
#include "client/testing/rewards.h"
#include "client/testing/way_back.h"
#include "meta/server/meta_server.h"
#include "platform/core/container.h"
#include "platform/storage/files.h"
#include "protomodel/player/profile.h"

namespace game {
namespace {

using namespace std::chrono_literals;

constexpr std::int64_t kTokensInAPack = 100;

class KilledClient : public Journey {
 protected:
  void Begin() {
    Start({.player = "veteran",
           .services =
               [](ContainerBuilder& builder) {
                 builder.Register<CountedReveals>(Lifetime::Singleton).AsImplementedInterfaces();
               },
           .checksScreens = false,
           .data = Data()});
    Expect(kMenu);
  }

  std::filesystem::path Data() const { return _folder.Path(); }
  static std::int64_t Tokens() {
    return MetaServer::Profile()->GetCurrencyAmount(protomodel::common::CurrencyId::Tokens);
  }

  // What outlasts the process: a letter for each event.
  void Note(char event) { std::ofstream(Data() / "notes", std::ios::app) << event << std::flush; }
  std::int64_t Noted(char event) const {
    return std::ranges::count(exists(Data() / "notes") ? ReadFile(Data() / "notes") : "", event);
  }

  void BuyUntilKilled(std::chrono::milliseconds end) {
    // The timer starts before the client does, so a short delay ends it in the middle of its
    // start. SIGKILL can't be caught: no destructor runs.
    std::thread([end] {
      std::this_thread::sleep_for(end);
      kill(getpid(), SIGKILL);
    }).detach();
    Begin();
    for (;;) {
      if (!Find("ShopUIWindow")) Click("ShopButton");
      Click("TokensTab");
      Click("Tokens/Buy");
      Expect("Sheet");
      // One letter goes before the press and one after it, because a kill between them leaves open
      // whether the purchase went through. The two counts are the bounds of the final check: three
      // 'a' and two 'p' allow 200 to 300 new tokens.
      Note('a');  // asked
      ClickText("Pay");
      Note('p');  // paid
      Wait(1s);
      ReturnToMenu(*this);
    }
  }

 private:
  FolderOfKilledClient _folder;
};

TEST_F(KilledClient, IsTheSamePlayerAgainAndHasWhatHeHasPaidFor) {
  // A folder that has been used before keeps its "player" file, since its notes count from that
  // first balance. A new balance beside old notes would spoil both bounds.
  if (!exists(Data() / "client")) {
    Begin();
    ReplaceFile(Data() / "player", Format("{0} {1}", MetaServer::Profile()->Id(), Tokens()));
    TearDown();
  }
  std::mt19937 chance(NumberFrom("GAME_RANDOM_SEED", 7));
  for (int i = NumberFrom("GAME_KILLS", 3); i > 0; --i) {
    const std::chrono::milliseconds end(chance() % 10'000);
    // The statement runs in a child process, so the signal spares the test itself. What the child
    // did is known here only through the files in the folder.
    EXPECT_EXIT(BuyUntilKilled(end), ::testing::KilledBySignal(SIGKILL), "");
  }

  Begin();
  std::string id;
  std::int64_t before = 0;
  std::ifstream(Data() / "player") >> id >> before;
  EXPECT_EQ(MetaServer::Profile()->Id(), id);
  const auto isDelivered = [&] { return Tokens() >= before + Noted('p') * kTokensInAPack; };
  Until(isDelivered, "the tokens that were paid for");
  // The lower bound is met by now. The pause gives a second delivery of the same pack time to show
  // before the upper bound is checked.
  Wait(5s);
  EXPECT_LE(Tokens(), before + Noted('a') * kTokensInAPack);
}

}  // namespace
}  // namespace game
