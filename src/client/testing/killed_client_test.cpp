// A client that ends without a word, as on a device whose power fails, at any moment of a player who buys tokens.
// GAME_KILLS says how often.
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <fstream>
#include <optional>
#include <random>
#include <thread>

#include "client/testing/journey.h"
#include "client/testing/number_from.h"
#include "client/testing/rewards.h"
#include "meta/server/meta_server.h"
#include "platform/core/container.h"
#include "platform/storage/files.h"
#include "platform/testing/temporary_folder.h"
#include "protomodel/player/profile.h"

namespace game {
namespace {

using namespace std::chrono_literals;

constexpr auto kMenu = "MetaMainUIWindow";
constexpr auto kDataFolder = "GAME_KILLED_CLIENT";  // Also for the process that is killed.
constexpr std::int64_t kTokensInAPack = 100;

class KilledClient : public Journey {
 protected:
  // The process that is killed comes here too, and takes the folder that it is told.
  KilledClient() {
    if (!std::getenv(kDataFolder)) setenv(kDataFolder, _folder.emplace().Path().c_str(), /*replace=*/1);
  }
  ~KilledClient() override { unsetenv(kDataFolder); }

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

  static std::filesystem::path Data() { return std::getenv(kDataFolder); }
  static std::int64_t Tokens() {
    return MetaServer::Profile()->GetCurrencyAmount(protomodel::common::CurrencyId::Tokens);
  }

  // What outlasts the process: a letter for each event.
  static void Note(char event) { std::ofstream(Data() / "notes", std::ios::app) << event << std::flush; }
  static std::int64_t Noted(char event) {
    return std::ranges::count(exists(Data() / "notes") ? ReadFile(Data() / "notes") : "", event);
  }

  void BuyUntilKilled(std::chrono::milliseconds end) {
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
      Note('a');  // asked
      ClickText("Pay");
      Note('p');  // paid
      Wait(1s);
      while (TopWindow() != kMenu) {
        Close();
        Wait(400ms);
      }
    }
  }

 private:
  std::optional<TemporaryFolder> _folder;
};

TEST_F(KilledClient, IsTheSamePlayerAgainAndHasWhatHeHasPaidFor) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  if (!exists(Data() / "client")) {
    Begin();
    ReplaceFile(Data() / "player", Format("{0} {1}", MetaServer::Profile()->Id(), Tokens()));
    TearDown();
  }
  std::mt19937 chance(7);
  for (int i = NumberFrom("GAME_KILLS", 3); i > 0; --i) {
    const std::chrono::milliseconds end(chance() % 10'000);
    EXPECT_EXIT(BuyUntilKilled(end), ::testing::KilledBySignal(SIGKILL), "");
  }

  Begin();
  std::string id;
  std::int64_t before = 0;
  std::ifstream(Data() / "player") >> id >> before;
  EXPECT_EQ(MetaServer::Profile()->Id(), id);
  const auto isDelivered = [&] { return Tokens() >= before + Noted('p') * kTokensInAPack; };
  Until(isDelivered, "the tokens that were paid for");
  Wait(5s);
  EXPECT_LE(Tokens(), before + Noted('a') * kTokensInAPack);
}

}  // namespace
}  // namespace game
