/*
 * Checks two rules of the hub: which single change CompareLobbies reports between two states of a
 * lobby, and in what order MapsOf lists the maps of a mode. The inputs are built in memory, so the
 * tests need no server.
 */
#include <gmock/gmock.h>

#include "features/team_hub/hub/lobby_change.h"
#include "features/team_hub/maps/map_element.h"
#include "protomodel/lobbymember/lobbymember.proto.h"
#include "protomodel/player/inventory/inventory.h"

namespace game::team_hub {
namespace {

using protomodel::lobby::Lobby;
using protomodel::lobby::LobbyStatus;
using protomodel::lobbymember::LobbyMemberStatus;
using ::testing::ElementsAre;

using Members = std::vector<std::pair<std::string, LobbyMemberStatus>>;

// The tests raise modified from 1 to 2 for a newer state; with an equal value the comparison gives
// Stale.
Lobby LobbyOf(const Members& members, LobbyStatus status, int modified) {
  Lobby lobby;
  lobby.status = status;
  lobby.modified = modified;
  for (const auto& [id, readiness] : members) {
    auto& member = lobby.members.emplace_back().Set();
    member.id = id;
    member.status = readiness;
  }
  return lobby;
}

TEST(LobbyChangeTest, TheWeightiestChangeCounts) {
  using enum LobbyMemberStatus;
  const auto before = LobbyOf({{"me", EditsDeck}, {"you", EditsDeck}}, LobbyStatus::NotReady, 1);
  // Several rows hold more than one change and name the one that wins. The first keeps modified at
  // 1, so it is Stale though a member left. A stranger in the place of "you" counts as joined, not
  // left. When both decks were edited the partner's comes first, whatever the order of the
  // members.
  const std::pair<Lobby, LobbyChange> cases[] = {
      {LobbyOf({{"me", Ready}}, LobbyStatus::Ready, 1), LobbyChange::Stale},
      {LobbyOf({{"me", Ready}, {"you", Ready}}, LobbyStatus::Ready, 2), LobbyChange::BecameReady},
      {LobbyOf({{"me", Ready}, {"you", Ready}}, LobbyStatus::Searching, 2), LobbyChange::BecameReady},
      {LobbyOf({{"me", Ready}}, LobbyStatus::NotReady, 2), LobbyChange::PartnerLeft},
      {LobbyOf({{"me", Ready}, {"stranger", Ready}}, LobbyStatus::NotReady, 2), LobbyChange::PartnerJoined},
      {LobbyOf({{"you", NotReady}, {"me", NotReady}}, LobbyStatus::NotReady, 2), LobbyChange::PartnerEditedDeck},
      {LobbyOf({{"me", NotReady}, {"you", EditsDeck}}, LobbyStatus::NotReady, 2), LobbyChange::OwnDeckEdited},
      {LobbyOf({{"me", EditsDeck}, {"you", EditsDeck}}, LobbyStatus::NotReady, 2), LobbyChange::Other},
  };
  for (const auto& [now, change] : cases) EXPECT_EQ(CompareLobbies(before, now, "me"), change);

  // A team that was ready doesn't start twice.
  const Members ready{{"me", Ready}, {"you", Ready}};
  for (const auto status : {LobbyStatus::Ready, LobbyStatus::Searching})
    EXPECT_EQ(CompareLobbies(LobbyOf(ready, LobbyStatus::Ready, 1), LobbyOf(ready, status, 2), "me"),
              LobbyChange::Other);
}

TEST(MapOrderTest, OwnedMapsComeAsTheyWereWonAndTheOthersByTheirRating) {
  protomodel::config::Config config;
  for (const std::string id : {"never", "late", "second", "early", "team", "first"}) {
    auto& map = config.maps[id].Set();
    map.id = id;
    // Only "team" is a PvpMode2X2 map, so it has to be missing from the list although the player
    // owns it.
    map.battleMode = id == "team" ? BattleMode::PvpMode2X2 : BattleMode::PvpMode1X1;
  }
  for (const auto& [map, points] : {std::pair("late", 900), {"early", 100}, {"first", 2000}}) {
    auto& reward = config.ratingRewards.emplace_back().Set();
    reward.reward = map;
    reward.points = points;
  }
  protomodel::player::Profile profile;
  profile.inventory.Set().maps = {"first", "team", "second"};

  std::vector<std::string> ids;
  // The mode asked for is AiMode1X1 while the maps carry PvpMode1X1: the two share their maps.
  // "first" leads by its place in the inventory in spite of its 2000 points, "early" at 100
  // precedes "late" at 900, and "never", which no reward gives, ends the list.
  for (const auto& map : MapsOf(BattleMode::AiMode1X1, profile, config)) ids.push_back(map->id);
  EXPECT_THAT(ids, ElementsAre("first", "second", "early", "late", "never"));
}

}  // namespace
}  // namespace game::team_hub
