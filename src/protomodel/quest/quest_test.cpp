/*
 * Checks the comparisons of needs, then the states, rewards and skips of a daily session. The
 * second test builds its configuration and session from JSON, so it also runs the JSON reader and
 * the maps. Its later expectations build on earlier changes to the profile and the session, so
 * their order matters.
 */
#include <gtest/gtest.h>

#include "framework/testing/fake_clock.h"
#include "platform/core/errors.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/quest/daily_quests_session.h"
#include "protomodel/quest/need_config.h"
#include "protomodel/quest/quest_progression.h"
#include "protomodel/runtime/json.h"
#include "protomodel/subscription/subscription.proto.h"

namespace protomodel::quest {
namespace {

// Each row of the table is one comparison, from 0 to 4, and each column one progress, at index
// progress - 4.
TEST(NeedConfigTest, Comparisons) {
  // for progress 4, 5 and 6 where 5 is needed
  const bool expected[][3] = {
      {false, true, false}, {false, false, true}, {false, true, true}, {true, false, false}, {true, true, false}};
  NeedConfig need;
  need.value = 5;
  for (; need.comparison < 5; ++need.comparison)
    for (int progress : {4, 5, 6})
      EXPECT_EQ(need.CompareValue(progress), expected[need.comparison][progress - 4]) << need.comparison << progress;
  // The loop has left comparison at 5, which has no case in CompareValue, so even an equal value
  // fails.
  EXPECT_FALSE(need.CompareValue(5));  // of a later version
}

TEST(DailyQuestsSessionTest, QuestsAndChests) {
  const game::FakeClock clock(50);
  // All three needs ask for "at least": 2, 3 and, as "none" sets no value, 0. The step "lost"
  // exists but names no need.
  const auto config = FromJson<config::Config>(R"({
    "needs": {"two": {"value": 2, "comparison": 2}, "three": {"value": 3, "comparison": 2}, "none": {"comparison": 2}},
    "questSteps": {"two": {"needId": "two"}, "three": {"needId": "three"}, "none": {"needId": "none"}, "lost": {}},
    "dailyQuests": {"done": {"isSkippable": true}, "subscription": {"complexity": 5}},
    "dailyQuestSettings": {"videoRefreshCount": 1}, "subscriptionSettings": {"freeDailyQuestsResets": 2},
    "dailyQuestSessionReward": [{"completedQuestsNumber": 1}, {"completedQuestsNumber": 3}]})");
  // Two quests are in takenRewardQuests, which is enough for the chest that asks for 1 and too few
  // for the one that asks for 3.
  auto session = FromJson<DailyQuestsSession>(R"({
    "quests": {
      "done": {"steps": {"1": {"stepId": "two", "param": 2}, "2": {"stepId": "three", "param": 3}}},
      "begun": {"isNew": true, "steps": {"1": {"stepId": "two", "param": 1}, "2": {"stepId": "three", "param": 3}}},
      "taken": {"steps": {"1": {"stepId": "two"}}},
      "subscription": {"steps": {"1": {"stepId": "none"}}},
      "broken": {"steps": {"1": {"stepId": "lost", "param": 9}}},
      "empty": {}},
    "takenRewardQuests": ["taken", "empty"], "skipQuestCount": 1})");
  // In "begun" the steps stand at 1 of 2 and 3 of 3, and the expected 0.75 is the mean of 0.5 and
  // 1. "empty" and "unknown" differ only in progression, 1 against 0.
  const struct {
    const char* id;
    QuestState state;
    float progression;
    std::pair<int, int> progress;
  } cases[] = {
      {"done", QuestState::Completed, 1, {3, 3}},          {"begun", QuestState::InProgress, 0.75, {3, 3}},
      {"taken", QuestState::RewardCollected, 0, {0, 2}},   {"subscription", QuestState::Completed, 1, {0, 0}},
      {"broken", QuestState::InProgress, 0, {9, 0}},       {"empty", QuestState::RewardCollected, 1, {0, 0}},
      {"unknown", QuestState::RewardCollected, 0, {0, 0}},
  };
  for (const auto& [id, state, progression, progress] : cases) {
    EXPECT_EQ(session.GetQuestState(id, config), state) << id;
    EXPECT_EQ(session.GetQuestProgression(id, config), progression) << id;
    EXPECT_EQ(session.GetQuestProgress(id, config), progress) << id;
  }
  EXPECT_EQ(session.GetNewQuestsCount(), 1);
  EXPECT_TRUE(session.quests.At("empty")->IsCompleted(config));
  // The step "lost" is found, but the lookup of its need raises; GetQuestState above takes the
  // same quest as in progress.
  EXPECT_THROW(session.quests.At("broken")->IsCompleted(config), game::KeyNotFoundException);

  // The session is the same in both calls, so the subscription flag alone turns the answer.
  EXPECT_FALSE(session.CanBeSkipped("done", false, config));
  EXPECT_TRUE(session.CanBeSkipped("done", true, config));
  EXPECT_THROW(session.CanBeSkipped("unknown", true, config), game::KeyNotFoundException);

  // the first chest and "done"; with a subscription its quest too
  player::Profile profile;
  EXPECT_EQ(session.GetReadyToTakeRewardCount(profile, config), 2);
  // The end, 51, is still ahead of the fake clock's 50, so the subscription is running.
  profile.subscription = FromJson<subscription::Subscription>(R"({"endTime": 51})");
  EXPECT_EQ(session.GetReadyToTakeRewardCount(profile, config), 3);
  // With the chest at index 0 taken, "done" and the subscription's quest remain.
  session.takenLootboxes = {0};
  EXPECT_EQ(session.GetReadyToTakeRewardCount(profile, config), 2);
  // Two chests are configured, so index 2 is the first one out of range.
  EXPECT_THROW(session.GetRewardStateByIndex(2, config), game::ArgumentOutOfRangeException);
}

}  // namespace
}  // namespace protomodel::quest
