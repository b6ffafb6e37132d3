/*
 * Tests contests from the single play window up to the models that open a mode. The windows are
 * checked with tables of times close to their borders, the provider with a configuration whose
 * entries tie, and the models both through registered services and by direct construction. Where
 * the current time matters, a FakeClock has to live as long as the questions are asked, and a test
 * moves the time by writing to its fields.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "framework/testing/fake_clock.h"
#include "platform/core/errors.h"
#include "protomodel/events/contest_match_model.h"
#include "protomodel/events/contest_match_provider.h"
#include "protomodel/runtime/json.h"

namespace protomodel::events {
namespace {

constexpr std::int64_t kMinute = 60'000;
constexpr std::int64_t kDay = 1440 * kMinute;
constexpr std::int64_t kStart = 100 * kDay;
constexpr std::int64_t kEnd = kStart + 40 * kDay;

// A window opens every periodDays and stays open for durationMin, both of its ends included: with
// 1 day and 60 minutes, the contest is ready at 60 minutes and no longer a millisecond later. Both
// answers are cut at the end of the contest, so with a period of 30 days the window after day 31
// is given as day 40, not day 60. With period 0 there is one window and the next time stays the
// start; if the duration is 0 too, that window lasts for the whole contest.
TEST(ContestConfigTest, WindowsRepeatUntilTheEnd) {
  const struct {
    int periodDays, durationMin;
    std::int64_t now;  // from the start
    bool isActive, isReady;
    std::int64_t playableEnd, nextPlayable;  // from the start
  } cases[] = {
      {1, 60, -1, false, false, 0, 0},
      {1, 60, 0, false, false, 60 * kMinute, kDay},
      {1, 60, 1, true, true, 60 * kMinute, kDay},
      {1, 60, 60 * kMinute, true, true, 60 * kMinute, kDay},
      {1, 60, 60 * kMinute + 1, true, false, 60 * kMinute, kDay},
      {1, 60, kDay, true, true, kDay + 60 * kMinute, 2 * kDay},
      {1, 60, 40 * kDay, false, false, 40 * kDay, 40 * kDay},
      {0, 30, 30 * kMinute, true, true, 30 * kMinute, 0},
      {0, 30, 30 * kMinute + 1, true, false, 30 * kMinute, 0},
      {0, 0, 39 * kDay, true, true, 40 * kDay, 0},
      {1, 1440, 5 * kDay + 7, true, true, 6 * kDay, 6 * kDay},
      {1, 0, kDay, true, true, kDay, 2 * kDay},
      {1, 0, kDay + 1, true, false, kDay, 2 * kDay},
      {30, 60, kDay, true, false, 60 * kMinute, 30 * kDay},
      {30, 60, 31 * kDay, true, false, 30 * kDay + 60 * kMinute, 40 * kDay},
  };
  game::FakeClock clock;
  for (const auto& [periodDays, durationMin, now, isActive, isReady, playableEnd, nextPlayable] : cases) {
    ContestConfig contest;
    contest.startTime = kStart;
    contest.endTime = kEnd;
    contest.periodDays = periodDays;
    contest.durationMin = durationMin;
    // The contest is judged by the synchronized clock; the device clock stays at 0 throughout.
    clock.synchronized = kStart + now;
    SCOPED_TRACE(testing::Message() << periodDays << " days, " << durationMin << " minutes, at " << now);
    // At the very start a contest is neither featured nor active: the first ends there, the second
    // begins one millisecond later.
    EXPECT_EQ(contest.IsFeatured(), now < 0);
    EXPECT_EQ(contest.IsActive(), isActive);
    EXPECT_EQ(contest.IsReadyToPlay(), isReady);
    EXPECT_EQ(contest.GetPlayableEndTimeMilli() - kStart, playableEnd);
    EXPECT_EQ(contest.GetNextPlayableTimeMilli() - kStart, nextPlayable);
  }
}

// The window found begins strictly after the given time, so asking at the start gives the
// following day. A window that begins exactly at the end still counts, and one that would begin a
// millisecond after it doesn't. Without a period the answer is the start, even when that has
// passed. The last row guards the arithmetic: subtracting the start from the smallest 64-bit value
// would overflow.
TEST(ContestConfigTest, FindsTheWindowAfterATime) {
  const struct {
    int periodDays;
    std::int64_t end, time;
    std::optional<std::int64_t> next;
  } cases[] = {
      {1, kEnd, kStart - 5, kStart},
      {1, kEnd, kStart, kStart + kDay},
      {1, kStart + kDay, kStart + 1, kStart + kDay},
      {1, kStart + kDay - 1, kStart + 1, std::nullopt},
      {1, kStart - 1, kStart - 5, std::nullopt},
      {0, kEnd, kStart + 1, kStart},
      {1, std::numeric_limits<std::int64_t>::max(), std::numeric_limits<std::int64_t>::min(), kStart},
  };
  for (const auto& [periodDays, end, time, next] : cases) {
    ContestConfig contest;
    contest.startTime = kStart;
    contest.endTime = end;
    contest.periodDays = periodDays;
    EXPECT_EQ(contest.TryGetNextPlayableTime(time), next) << periodDays << " days, after " << time;
  }
}

// The keys run backwards through the alphabet, so the expected answers hold only if the contests
// keep the order of the text. Sorted by key, "second" would come before "first" and the ties would
// go the other way. "announced later" stands last but has a greater start time, which shows that
// position decides only between equal times.
TEST(ContestMatchProviderTest, EqualTimesGoToTheLastOne) {
  const game::FakeClock clock(kStart);
  auto config = std::make_shared<config::Config>(FromJson<config::Config>(R"({"contests": {
    "z": {"id": "first", "mode": "WhatIf", "endTime": "9999999999999"},
    "y": {"id": "second", "mode": "WhatIf", "endTime": "9999999999999"},
    "x": {"id": "announced first", "mode": "WhatIf", "startTime": "9999999999999"},
    "w": {"id": "announced second", "mode": "WhatIf", "startTime": "9999999999999"},
    "v": {"id": "announced later", "mode": "WhatIf", "startTime": "99999999999999"}}})"));
  // The variable is captured by reference, so that the provider sees the configuration vanish
  // further down.
  ContestMatchProvider contests([&] { return config; });
  const auto active = contests.TryFindActiveContest(ContestMode::WhatIf);
  EXPECT_EQ(contests.TryFindReadyToPlayContest(ContestMode::WhatIf), active);
  EXPECT_EQ(contests.TryFindNearestActiveContest(ContestMode::WhatIf)->id, "second");
  EXPECT_EQ(contests.TryFindFeatureContest(ContestMode::WhatIf)->id, "announced second");
  EXPECT_FALSE(contests.HasActive(ContestMode::Ranked));
  config = nullptr;
  // The contest found earlier keeps its own hold and can be read after the configuration is gone.
  EXPECT_EQ(active->id, "first");
  EXPECT_FALSE(contests.HasActive(ContestMode::WhatIf));
}

// The first row meets each condition, and the later ones take away one at a time. The rating limit
// is inclusive, 100 being enough and 99 not, while the contest is already closed at its end time,
// 20. A contest that is only announced opens the mode as well.
TEST(ContestMatchModelTest, OneMissingConditionClosesTheMode) {
  const std::string contests = R"("contests": {"x": {"startTime": "10", "endTime": "20"}})";
  const std::string flag = R"("featureFlags": {"feature_rankedMatches_enabled": {"isEnabled": true}})";
  const std::string unlock = R"("battleModeUnlockConditions": {"6": {"availableAtRating": 100}})";
  const struct {
    std::string config;
    int rating;
    std::int64_t now;
    bool isAvailable;
  } cases[] = {
      {contests + "," + flag + "," + unlock, 100, 15, true},
      {contests + "," + flag + "," + unlock, 100, 5, true},  // announced
      {contests + "," + flag + "," + unlock, 99, 15, false},
      {contests + "," + flag + "," + unlock, 100, 20, false},
      {contests + "," + unlock, 100, 15, false},
      {contests + "," + flag, 100, 15, false},
      {flag + "," + unlock, 100, 15, false},
  };
  // These are declared before the clock because the registered functions refer to them; the clock
  // is then destroyed first.
  std::shared_ptr<config::Config> config;
  auto profile = std::make_shared<player::Profile>();
  game::FakeClock clock(0, [&](game::ContainerBuilder& builder) {
    builder.RegisterFunction<std::shared_ptr<config::Config>()>([&] { return config; });
    builder.RegisterFunction<std::shared_ptr<player::Profile>()>([&] { return profile; });
    RegisterContestMatches(builder);
  });
  const auto models = game::GlobalServices::Get<IContestMatchModelProvider>();
  // The model is fetched once, while the configuration is still null, and has to follow each later
  // replacement.
  const auto ranked = models->GetContestMatchModel(ContestMode::Ranked);
  EXPECT_FALSE(ranked->IsModeAvailable());
  for (const auto& [text, rating, now, isAvailable] : cases) {
    config = std::make_shared<config::Config>(FromJson<config::Config>("{" + text + "}"));
    profile->ratingTotalMax = rating;
    clock.synchronized = now;
    EXPECT_EQ(ranked->IsModeAvailable(), isAvailable) << text << rating << now;
  }
  EXPECT_FALSE(ranked->IsEnoughTicketsForPlay());
  profile->currencies.Set(common::CurrencyId::SpecialTickets, 1);
  EXPECT_TRUE(ranked->IsEnoughTicketsForPlay());
  // A mode without a model is refused with an exception and not with null.
  EXPECT_THROW(models->GetContestMatchModel(ContestMode(2)), game::NotImplementedException);
}

// An ad pays while fewer free tickets are used than the day grants: 2 of 3 leaves one, 3 of 3
// leaves none, and 0 of 0 grants nothing.
TEST(ContestMatchModelTest, AdsPayForAFewRankedMatches) {
  const struct {
    bool isEnabled;
    int freeTickets, usedTickets;
    bool canPlay;
  } cases[] = {{true, 3, 2, true}, {true, 3, 3, false}, {true, 0, 0, false}, {false, 3, 0, false}};
  const auto config = std::make_shared<config::Config>();
  const auto profile = std::make_shared<player::Profile>();
  // The methods called here do without the third argument, so null is enough.
  RankedMatchModel ranked([&] { return profile; }, [&] { return config; }, nullptr);
  for (const auto& [isEnabled, freeTickets, usedTickets, canPlay] : cases) {
    config->featureFlags["feature_rankedMatches_ads_placment_enabled"].Set().isEnabled = isEnabled;
    config->common.Set().freeTicketsPerDay = freeTickets;
    profile->clientInfo.Set().viewedAdsCount = 100;  // for crates and coins
    profile->gameInfo.Set().usedFreeTickets = usedTickets;
    EXPECT_EQ(ranked.CanPlayForAds(), canPlay) << isEnabled << freeTickets << usedTickets;
  }
  // Without an entry for the ad, the placement is empty and nothing is thrown.
  EXPECT_EQ(ranked.AdsPlacementId(), "");
  config->ads["free_ranked_match"].Set().mediationAdsPlacement = "placement";
  EXPECT_EQ(ranked.AdsPlacementId(), "placement");
}

}  // namespace
}  // namespace protomodel::events
