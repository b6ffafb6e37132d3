#include <gmock/gmock.h>

#include <deque>

#include "backend/testing/memory_relay.h"
#include "client/testing/journey.h"
#include "features/custom_match/custom_room.h"
#include "net/relay/match_room.h"

namespace game::custom_match {
namespace {

using namespace std::chrono_literals;
using protomodel::lobbymember::LobbyMemberStatus;

class CustomRoomTest : public ::testing::Test {
 protected:
  void Settle() {
    for (int i = 0; i < 10; ++i) {
      relay.Advance(10ms);
      for (auto& client : clients) client.Service(relay.Now());
    }
  }

  void Enter(const std::string& id) {
    const auto prove = [](std::string_view challenge) { return relay::ProofOf("secret", challenge); };
    auto& client = clients.emplace_back(relay.Opener(weather), relay::RelayClient::Identity{id, "1", prove});
    client.Connect();
    Settle();
    client.JoinOrCreateRoom("1234");
    Settle();
  }

  CustomRoom Of(std::size_t client) { return CustomRoom(clients.at(client)); }

  // Each member with his team, by slot, as the last one who has entered sees them.
  std::string Roster() {
    Settle();
    std::string text;
    for (const auto& [index, member] : Of(clients.size() - 1).PlayersByIndex())
      text += Format("{0}:{1}{2} ", index, member.userId, int{GetTeamIndex(member)});
    return text;
  }

  const relay::MemoryRelay::Weather weather;
  relay::MemoryRelay relay{[](const std::string&) { return "secret"; }};
  std::deque<relay::RelayClient> clients;
};

TEST_F(CustomRoomTest, MembersAreSeatedSwappedAndReplaced) {
  for (const auto* const id : {"a", "b", "c", "d"}) Enter(id);
  Of(0).SetMode(BattleMode::CustomPvpMode2X2);
  Settle();
  Of(0).SeatNewcomers();
  Of(0).SeatNewcomers();
  EXPECT_EQ(Roster(), "0:a1 1:b1 2:c2 3:d2 ");
  Of(0).SwapPlayerTeam(3, 1);
  EXPECT_EQ(Roster(), "0:a1 1:d1 2:c2 3:b2 ");

  // The host leaves while the others get ready.
  Of(0).BeginReadiness();
  Of(2).SetReady();
  clients[0].Disconnect();
  Settle();
  EXPECT_EQ(GetLobbyMemberStatus(*clients[2].LocalPlayer()), LobbyMemberStatus::Ready);
  Of(1).AbandonReadiness();
  Enter("e");
  EXPECT_FALSE(Of(4).IsReadinessViewActive());
  EXPECT_EQ(GetLobbyMemberStatus(*clients[2].LocalPlayer()), LobbyMemberStatus::NotReady);
  Of(1).SeatNewcomers();
  EXPECT_EQ(Roster(), "0:e1 1:d1 2:c2 3:b2 ");

  Of(1).BeginReadiness();
  Of(1).RemovePlayer(2);
  Settle();
  const auto& properties = clients[4].CurrentRoom()->properties;
  EXPECT_FALSE(properties.contains("TEAM-INDEX:a"));
  EXPECT_EQ(relay::ValueOf(properties, "TEAM-INDEX:b").AsByte(), 2);
  EXPECT_TRUE(IsPlayerMarkedToDelete(*clients[2].LocalPlayer()));
  EXPECT_FALSE(IsPlayerMarkedToDelete(*clients[3].LocalPlayer()));
}

TEST_F(Journey, TrainingIsOneOfTheCustomMatches) {
  Start({.player = "veteran"});
  Click("BattleButton");
  Click("Training/Available");
  Click("VsAIButton");
  Expect("StartBattleButton");
}

}  // namespace
}  // namespace game::custom_match
