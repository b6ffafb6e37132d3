/*
 * Runs PlayerTeam on a test backend, with events raised by hand in the order in which a slow
 * connection could bring them. The first test follows one team from its naming through an
 * unanswered leaving to a new team with the same id. The second lets a push overtake the answer to
 * a login.
 */
#include "meta/server/player_team.h"

#include <gmock/gmock.h>

#include "meta/testing/test_messages.h"
#include "meta/testing/test_meta.h"
#include "platform/testing/frames.h"
#include "protomodel/lobbymember/lobbymember.proto.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

PlayerTeam::Lobby LobbyOf(const std::string& id, std::int64_t created, std::int64_t modified) {
  const auto lobby = std::make_shared<protomodel::lobby::Lobby>();
  // Id and master are the same, so that a player logged in as "anna" leads the team.
  lobby->id = lobby->masterId = id;
  lobby->created = created;
  lobby->modified = modified;
  return lobby;
}

TEST(PlayerTeamTest, TheBackendNamesItAndHearsOfTheLeavingInTheEnd) {
  TestMeta meta;
  meta.meta->Initialize();
  meta.SetLogin(MessageFrom<protomodel::player::Profile>(R"({"info": {"id": "anna"}})"), protomodel::config::Config());
  MetaServer::Connect().Forget();
  Frames(2, 1s);
  const auto team = meta.container->Resolve<PlayerTeam>();
  std::vector<std::string> news;
  const auto listener = team->Changed.Subscribe([&](const PlayerTeam::News& change) {
    news.push_back(!change.now ? "none" : (change.IsNewTeam() ? "new " : "same ") + change.now->id);
  });
  const auto take = [&] { return std::exchange(news, {}); };

  MetaServer::Raise<TeamInviteAppliedInfo>(nullptr, LobbyOf("anna", 1, 1));
  MetaServer::Raise<LobbyChangedEvent>(LobbyOf("anna", 1, 2), 0);
  EXPECT_THAT(take(), ElementsAre("new anna", "same anna"));
  EXPECT_TRUE(team->IsLed());

  // The backend doesn't answer, and what was on its way still names the team.
  team->Leave().Forget();
  EXPECT_FALSE(team->Current());
  // It is newer than what was known (3 after 2), and is dropped only because the team is being
  // left.
  MetaServer::Raise<LobbyChangedEvent>(LobbyOf("anna", 1, 3), 0);
  EXPECT_THAT(take(), ElementsAre("none"));
  const auto countCalls = [&] {
    return std::ranges::count(meta.client->requests, RpcMethod::RemoveLobbyMember,
                              [](const auto& one) { return one.first; });
  };
  Frames(10, 1s);
  const auto calls = countCalls();
  // Leave itself calls once; more than that shows the repeating.
  EXPECT_GT(calls, 1);

  MetaServer::Raise<LobbyRemovedEvent>();
  Frames(10, 1s);
  // The removal clears _left, which ends the loop at its next check. One further call is
  // tolerated, as it may have been due already.
  EXPECT_LE(countCalls(), calls + 1);
  EXPECT_THAT(take(), IsEmpty());
  // Created at 5 and not at 1, so it counts as another team in spite of the equal id.
  MetaServer::Raise<LobbyChangedEvent>(LobbyOf("anna", 5, 5), 0);  // with the same friend
  EXPECT_THAT(take(), ElementsAre("new anna"));
}

// Calls are answered, and news come, while the configuration of a login is still on its way.
TEST(PlayerTeamTest, ALoginDoesntTakeBackWhatWasHeardAfterIt) {
  TestMeta meta;
  meta.meta->Initialize();
  meta.SetLogin(MessageFrom<protomodel::player::Profile>(R"({"info": {"id": "anna"}})"), protomodel::config::Config());
  const auto team = meta.container->Resolve<PlayerTeam>();
  for (const bool hadTeam : {true, false}) {
    meta.client->login.response->lobby = hadTeam ? LobbyOf("anna", 1, 1) : nullptr;
    MetaServer::Connect().Forget();
    EXPECT_EQ(team->Current() != nullptr, hadTeam);
    meta.client->OnLoginAccepted.Raise();
    // This comes between the accepted login and its full answer. The push says the opposite of the
    // login's lobby in both rounds, and has to win in both.
    MetaServer::Raise<LobbyChangedEvent>(hadTeam ? nullptr : LobbyOf("anna", 2, 2), 0);
    meta.client->OnAuthenticationSuccess.Raise(meta.client->login.response);
    EXPECT_EQ(team->Current() != nullptr, !hadTeam);
  }
}

}  // namespace
}  // namespace game
