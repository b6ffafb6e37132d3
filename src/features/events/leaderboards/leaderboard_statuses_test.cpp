/*
 * Feeds sequences of statuses to the storage and checks which reward line it reports afterwards.
 * The leaderboard comes from the real game content, so the expected numbers depend on its reward
 * places. The preferences are shared by the whole process; each test therefore opens its own file
 * in a temporary folder before it uses the storage.
 */
#include "features/events/leaderboards/leaderboard_statuses.h"

#include <gtest/gtest.h>

#include "backend/game_content.h"
#include "meta/testing/test_messages.h"
#include "platform/storage/player_prefs.h"
#include "platform/testing/temporary_folder.h"

namespace game::events {
namespace {

// Rewards end at the places 1, 3 and 10. Places count from 0 here, and lines from 1.
TEST(LeaderboardStatusStorageTest, TellsTheLineThatThePlayerHasCrossedUntilHeLooks) {
  const TemporaryFolder folder;
  PlayerPrefs::Open(folder.Path() / "preferences.json");
  const auto config = std::make_shared<Config>(LoadGameContent());
  // The start never changes in this test, so only the points can tell one round from the next.
  const auto profile = std::make_shared<Profile>(
      MessageFrom<Profile>(R"({"eventsCollection": {"activeEvents": [{"id": "sprint_victory"}]}})"));
  LeaderboardStatusStorage storage([&] { return config; }, [&] { return profile; });
  const auto key = LeaderboardConfigFacade([&] { return config; }).TryGetLeaderboardConfigs("sprint_victory")->Key();

  // Rises give the line that was passed, falls the next one after it: 2 to 5 leaves the first
  // three and lands in the reward up to 10. From 9 to 15 no reward is left, 5 to 4 stays within
  // one, and -1 is no place at all.
  const struct {
    int from, to, line;
    bool isUp;
  } cases[] = {
      {5, 2, 3, true},   {2, 0, 1, true},  {12, 9, 10, true}, {0, 2, 3, false},  {2, 5, 10, false},
      {9, 15, 0, false}, {5, 4, 0, false}, {-1, 0, 0, false}, {0, -1, 0, false},
  };
  // Asked before the loop, since each case ends by marking the leaderboard as watched.
  EXPECT_TRUE(storage.IsAnyLeaderboardNew());
  for (const auto& [from, to, line, isUp] : cases) {
    SCOPED_TRACE(std::to_string(from) + " to " + std::to_string(to));
    // Without this the first status of a case would be compared with the last one of the case
    // before.
    PlayerPrefs::DeleteAll();
    for (const int place : {from, to}) {
      // The points keep their default in both statuses. Equal points don't count as a new round,
      // so the places alone decide.
      LeaderboardStatus status;
      status.playerPlace = place;
      storage.SaveStatus(key, status);
    }
    EXPECT_EQ(storage.IsPlayerCrossedRewardLine(key), std::pair(line, isUp));
    EXPECT_EQ(storage.IsPlayerCrossedAnyLeaderboardRewardLine(), line > 0);
    storage.MarkLeaderboardWatched(key);
    EXPECT_FALSE(storage.IsPlayerCrossedAnyLeaderboardRewardLine());
    EXPECT_FALSE(storage.IsAnyLeaderboardNew());
  }

  // With the next week he begins anew, at home or in a battle.
  for (const int place : {-1, 12}) {
    for (const auto& [now, points] : {std::pair(5, 100), {2, 156}, {place, 10}}) {
      LeaderboardStatus status;
      status.playerPlace = now;
      status.playerPoints = points;
      storage.SaveStatus(key, status);
      EXPECT_EQ(storage.IsPlayerCrossedAnyLeaderboardRewardLine(), points == 156) << place;
    }
  }
}

// Before it is known how he stands, too, and however many points he has by then.
TEST(LeaderboardStatusStorageTest, NothingOfTheLastWeekCountsInTheNextOne) {
  const TemporaryFolder folder;
  PlayerPrefs::Open(folder.Path() / "preferences.json");
  const auto config = std::make_shared<Config>(LoadGameContent());
  const auto profile = std::make_shared<Profile>(
      MessageFrom<Profile>(R"({"eventsCollection": {"activeEvents": [{"id": "sprint_victory", "startTime": 1}]}})"));
  LeaderboardStatusStorage storage([&] { return config; }, [&] { return profile; });
  // Here the sprint and its leaderboard have the same id.
  const SprintAndLeaderboardCombinedKey key("sprint_victory", "sprint_victory");
  const auto save = [&](int place, int points) {
    LeaderboardStatus status;
    status.playerPlace = place;
    status.playerPoints = points;
    storage.SaveStatus(key, status);
  };
  // An earlier version has stored a status by itself.
  PlayerPrefs::SetString("LeaderboardStatus:sprint_victory|sprint_victory", R"({"playerPlace": 5, "playerPoints": 9})");
  // No start is stored beside this status, so it counts for the running round, and the save below
  // is compared with its place 5.
  EXPECT_EQ(storage.TryGetLastStatus(key)->playerPlace, 5);
  save(2, 10);
  EXPECT_EQ(storage.IsPlayerCrossedRewardLine(key), std::pair(3, true));
  // The storage gets this same profile from its getter, so the change acts as the beginning of the
  // next round.
  profile->eventsCollection->activeEvents[0]->startTime = 2;
  EXPECT_FALSE(storage.TryGetLastStatus(key));
  EXPECT_EQ(storage.IsPlayerCrossedRewardLine(key).first, 0);
  // The points have grown from 10 to 20, so they don't give the new round away. Only the stored
  // start keeps 2 to 5 from being reported as a fall.
  save(5, 20);
  EXPECT_EQ(storage.IsPlayerCrossedRewardLine(key).first, 0);
  // Within the new round crossings are found again, now compared with the 5 just saved.
  save(2, 20);
  EXPECT_EQ(storage.IsPlayerCrossedRewardLine(key).first, 3);
}

}  // namespace
}  // namespace game::events
