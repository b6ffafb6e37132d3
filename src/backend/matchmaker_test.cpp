/*
 * Checks whom StartBattles brings together and which scene the room gets. Players are made in a
 * temporary folder, and their searches are set directly in the lobby or in searchedBattle. Pushes
 * are ignored, and the callback that opens a room notes what the test looks at. Both search times
 * are zero, so one call starts a match even when seats are left.
 */
#include "backend/matchmaker.h"

#include <gmock/gmock.h>

#include <set>

#include "backend/answers.h"
#include "backend/players.h"
#include "meta/testing/test_messages.h"
#include "net/relay/match_room.h"
#include "platform/core/format.h"
#include "platform/testing/temporary_folder.h"
#include "protomodel/config/config.h"
#include "protomodel/lobby/lobby.proto.h"
#include "protomodel/maps/map.proto.h"
#include "protomodel/player/inventory/inventory.h"

namespace game {
namespace {

using protomodel::requests::BattleMode;

// Two players make one full side of a 2X2 battle and nobody opposes them. The count is 2 of 4, so
// the longest search time applies, and as it is zero the room opens at once.
TEST(MatchmakerTest, ATeamFightsOnTheMapOfItsChoiceOrOnAnyOfItsLeaders) {
  Config config;
  const std::pair<const char*, BattleMode> maps[] = {{"Alps", BattleMode::PvpMode2X2},
                                                     {"Beach", BattleMode::PvpMode2X2},
                                                     {"City", BattleMode::PvpMode2X2},
                                                     {"Dunes", BattleMode::PvpMode1X1}};
  for (const auto& [id, mode] : maps) {
    auto& map = config.maps[id].Set();
    map.id = id;
    // The scene's name differs from the id, so the test notices if the id is sent to the room
    // instead.
    map.sceneName = std::string(id) + "Scene";
    map.battleMode = mode;
  }

  const TemporaryFolder folder;
  Players players(folder.Path());
  const auto create = [&](const char* id) -> Player& {
    return players.Create(MessageFrom<Profile>(Format(R"({{"info": {{"id": "{0}"}} }})", id)));
  };
  auto& leader = create("anna");
  leader.lobby = std::make_shared<protomodel::lobby::Lobby>();
  leader.lobby->masterId = leader.id;
  leader.lobby->battleMode = BattleMode::PvpMode2X2;
  for (auto* const member : {&leader, &create("boris")}) leader.lobby->members.emplace_back().Set().id = member->id;

  std::set<std::string> scenes;
  const Matchmaker matchmaker{config,
                              [](auto&&...) {},
                              [&](const auto&, const auto&, const RelayProperties& room) {
                                scenes.insert(*relay::ValueOf(room, relay::kRoomMapNameKey).AsText());
                              },
                              {},
                              {}};
  // The first wish wins though the leader doesn't own that map. Without a wish only his own 2X2
  // maps are drawn. Dunes is a 1X1 map, so it counts neither as a wish nor as owned, and all three
  // others may come.
  const struct {
    std::vector<protomodel::String> owned;
    const char* wish;
    std::set<std::string> expected;
  } cases[] = {{{"Alps", "City", "Dunes"}, "BeachScene", {"BeachScene"}},
               {{"Alps", "City", "Dunes"}, "", {"AlpsScene", "CityScene"}},
               {{"Dunes"}, "DunesScene", {"AlpsScene", "BeachScene", "CityScene"}}};
  for (const auto& [owned, wish, expected] : cases) {
    leader.profile.inventory.Set().maps = owned;
    leader.lobby->mapId = wish;
    scenes.clear();
    // The scenes are drawn at random. With three of them and an even draw, one given scene stays
    // out of 60 battles with a chance of (2/3)^60, about 3 in 100 billion.
    for (int battle = 0; battle < 60; ++battle) {
      // The match before has set the status to Battle, which would end the search for good.
      leader.lobby->status = protomodel::lobby::LobbyStatus::Searching;
      matchmaker.StartBattles(players);
    }
    EXPECT_EQ(scenes, expected) << wish;
  }
}

// His friend has accepted an invitation meanwhile.
TEST(MatchmakerTest, WhoSearchesAloneFindsAnOpponentAlsoWhenATeamFormsMeanwhile) {
  const Config config;
  const TemporaryFolder folder;
  Players players(folder.Path());
  for (const char* const id : {"anna", "boris", "clara"})
    players.Create(MessageFrom<Profile>(Format(R"({{"info": {{"id": "{0}"}} }})", id)));
  // The lobby isn't searching, so it makes no party of its own, and only the search of the single
  // player counts.
  const auto team = std::make_shared<protomodel::lobby::Lobby>();
  team->masterId = "anna";
  team->status = protomodel::lobby::LobbyStatus::NotReady;
  for (const char* const id : {"anna", "clara"}) {
    team->members.emplace_back().Set().id = id;
    players.Find(id)->lobby = team;
  }
  for (const char* const id : {"anna", "boris"}) players.Find(id)->searchedBattle = BattleMode::PvpMode1X1;
  std::vector<std::string> found;
  Matchmaker{config, [](auto&&...) {}, [&](const auto&, const auto& ids, const auto&) { found = ids; }, {}, {}}
      .StartBattles(players);
  // Clara is in the team but hasn't searched, so she mustn't be drawn into the battle. Both
  // searches began at the same time, so the order of the two isn't fixed.
  EXPECT_THAT(found, ::testing::UnorderedElementsAre("anna", "boris"));
  EXPECT_EQ(team->status, protomodel::lobby::LobbyStatus::NotReady);
  EXPECT_TRUE(MayHaveMissedMatch(*players.Find("anna"))) << "her line may have broken just then";
  EXPECT_EQ(TeamOf(*players.Find("anna"))->status, team->status);
}

}  // namespace
}  // namespace game
