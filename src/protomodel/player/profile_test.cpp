/*
 * Checks the profile's derived values: ratings and leagues, win rate, battles, timers,
 * subscriptions, battle modes, factions and the comparison of sim versions. Profiles and configs
 * are mostly read from JSON, so absent records are tested simply by leaving them out. Tables list
 * the inputs beside the expected results, with values on both sides of the limits. Timers and
 * contest modes need a fake clock, which is created before the calls that read it.
 */
#include "protomodel/player/profile.h"

#include <gtest/gtest.h>

#include <climits>

#include "framework/testing/fake_clock.h"
#include "platform/core/errors.h"
#include "protomodel/config/config.h"
#include "protomodel/events/contest_match_model.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile_preview.h"
#include "protomodel/runtime/json.h"

namespace protomodel::player {
namespace {

// The leagues start at 100, 1000 and 2000 points, so totals of 1999 and 2000 fall on either side
// of the last threshold. The final row would overflow an int and has to stop at INT_MAX.
TEST(ProfileTest, RatingsAndLeagues) {
  const auto config = FromJson<config::Config>(R"({"leagues": [{"points": 100}, {"points": 1000}, {"points": 2000}]})");
  const struct {
    const char* ratings;
    int total, league;
  } cases[] = {
      {"{}", 0, -1},
      {R"({"1": 50})", 50, -1},
      {R"({"1": 1200, "2": 799})", 1999, 1},
      {R"({"1": 1200, "2": 800})", 2000, 2},
      {R"({"1": 2147483647, "2": 1})", INT_MAX, 2},
  };
  for (const auto& [ratings, total, league] : cases) {
    auto profile =
        FromJson<Profile>(R"({"inventory": {"deckSet": {"selected": "USA"}}, "rating": )" + std::string(ratings) + "}");
    EXPECT_EQ(profile.RatingTotalCurrent(), total) << ratings;
    EXPECT_EQ(profile.LeagueIdx(config), league) << ratings;
    EXPECT_EQ(profile.League(config) != nullptr, league >= 0) << ratings;
    // USA is selected but has no rating in the tables. Asking for it gives 0 and inserts the
    // entry, and the checks below make sure that this leaves the total unchanged.
    EXPECT_EQ(profile.CurrentRating(), 0) << ratings;
    EXPECT_NE(profile.rating.Find(cards::Nation::USA), nullptr) << ratings;
    EXPECT_EQ(profile.RatingTotalCurrent(), total) << ratings;
  }
}

TEST(ProfileTest, WinRateIsSinglePrecision) {
  const struct {
    // 53 of 100 gives 52 because of single precision, which double arithmetic would not reproduce.
    // The -1 counts as 0 losses, and two INT_MAX counts show that the sum does not overflow.
    int won, lost, percentage;
  } cases[] = {{0, 0, 0},  {1, 0, 100},  {0, 5, 0},    {1, 2, 33},
               {2, 1, 66}, {53, 47, 52}, {1, -1, 100}, {INT_MAX, INT_MAX, 50}};
  for (const auto& [won, lost, percentage] : cases) {
    Profile profile;
    profile.gameInfo.Set().battlesWon = won;
    // Set in the line above has created the record, which the arrow needs.
    profile.gameInfo->battlesLost = lost;
    EXPECT_EQ(profile.WinRatePercentage(), percentage) << won << " won, " << lost << " lost";
  }
}

TEST(ProfileTest, BattlesAreCountedByNation) {
  // The keys are nations as numbers, and 3 is USA. The rows remove one layer at a time: no
  // gameInfo, no statistics, no entry for the nation, and finally an entry with 7 battles.
  const std::pair<const char*, int> cases[] = {
      {"{}", 0},
      {R"({"gameInfo": {}})", 0},
      {R"({"gameInfo": {"battleStatistics": {"battleEndedByNation": {"1": 4}}}})", 0},
      {R"({"gameInfo": {"battleStatistics": {"battleEndedByNation": {"1": 4, "3": 7}}}})", 7},
  };
  for (const auto& [profile, battles] : cases)
    EXPECT_EQ(FromJson<Profile>(profile).BattlesByNation(cards::Nation::USA), battles) << profile;
}

TEST(ProfileTest, TimersRunByTheSynchronizedClock) {
  // Not const, because the loop moves the synchronized time from case to case.
  game::FakeClock clock;
  const auto profile = FromJson<Profile>(R"({"timers": {"ad": {"started": 1000, "value": 60000}, "": {"value": 5}}})");
  const struct {
    const char* id;
    // The ad timer ends at 1000 + 60000 = 61000. At 62000 the time left stops at 0 while the
    // cooldown goes on to -1000; the end itself does not depend on now.
    std::int64_t now, left, ended, cooldown;
  } cases[] = {{"ad", 60'000, 1'000, 61'000, 1'000},
               {"ad", 61'000, 0, 61'000, 0},
               {"ad", 62'000, 0, 61'000, -1'000},
               {"", 5, 0, 0, 0},
               {"other", 62'000, 0, 0, 0}};
  for (const auto& [id, now, left, ended, cooldown] : cases) {
    clock.synchronized = now;
    EXPECT_EQ(profile.GetTimeLeftMilli(id), left);
    EXPECT_EQ(profile.GetTimeEndedMilli(id), ended);
    EXPECT_EQ(profile.GetAdCooldown(id), std::chrono::milliseconds(cooldown));
  }
}

TEST(ProfileTest, SubscriptionsCanBeHidden) {
  const auto active = FromJson<Profile>(R"({"subscription": {"endTime": 100}})");
  auto hidden = active;
  hidden.clientInfo.Set().privateSubscriptionStatus = true;
  const struct {
    // A reference, so the profiles are not copied. The temporary Profile() in the last row lives
    // as long as the table, since brace initialization of an aggregate extends its lifetime.
    const Profile& profile;
    std::int64_t now;
    bool respectPrivacy, expected;
  } cases[] = {
      {active, 99, true, true},  {active, 100, true, false},   {hidden, 99, false, true},
      {hidden, 99, true, false}, {Profile(), 0, false, false},
  };
  for (const auto& [profile, now, respectPrivacy, expected] : cases)
    EXPECT_EQ(profile.GetSubscriptionStatus(now, respectPrivacy), expected) << now << respectPrivacy;
}

// The clock stands at 15, inside the Ranked contest from 10 to 20, so that mode is open. WhatIf
// has its feature flag but no contest and stays closed.
TEST(ProfileTest, BattleModesOpenThroughRatingsMapsAndRewards) {
  auto config = std::make_shared<config::Config>(FromJson<config::Config>(R"({
    "battleModeUnlockConditions": {"2": {"visibleOnRating": 100, "availableAtRating": 150}, "6": {}},
    "maps": {"a": {"battleMode": "PvpMode1X1"}, "b": {"battleMode": "PvpMode2X2"}, "c": {"battleMode": "PvpMode2X2"}},
    "ratingRewards": [{"id": "r1", "points": 300, "reward": "a"}, {"id": "r2", "points": 900, "reward": "b"}],
    "featureFlags": {"feature_communityTournaments_enabled": {"isEnabled": true},
                     "feature_rankedMatches_enabled": {"isEnabled": true}, "feature_whatIf_enabled": {"isEnabled": true}},
    "contests": {"x": {"mode": "Ranked", "startTime": "10", "endTime": "20"}}})"));
  auto profile = std::make_shared<Profile>();
  // The registered functions capture config and profile by reference. Both are declared before the
  // clock and so outlive it. They return the same objects that the loop edits, so the services see
  // the changes.
  const game::FakeClock clock(15, [&](game::ContainerBuilder& builder) {
    builder.RegisterFunction<std::shared_ptr<config::Config>()>([&] { return config; });
    builder.RegisterFunction<std::shared_ptr<Profile>()>([&] { return profile; });
    events::RegisterContestMatches(builder);
  });

  using Mode = requests::BattleMode;
  // AiMode1X1 becomes visible at 100 and opens at 150, which the rows test from just below.
  // PvpMode2X2 with only map a points to r2 at 900, since r1 gives a map of another mode; owning
  // map c opens it directly.
  const struct {
    Mode mode;
    int rating;
    const char* map;
    bool isVisible, isAvailable;
    int opensAt;
    const char* reward;
  } cases[] = {
      {Mode::AiMode1X1, 99, "a", false, false, 150, ""}, {Mode::AiMode1X1, 149, "a", true, false, 150, ""},
      {Mode::AiMode1X1, 150, "a", true, true, 150, ""},  {Mode::PvpMode2X2, 0, "a", true, false, 900, "r2"},
      {Mode::PvpMode2X2, 0, "c", true, true, 0, ""},     {Mode::CommunityTournaments, 0, "a", true, true, 0, ""},
      {Mode::RankedMatches, 0, "a", true, true, 0, ""},  {Mode::WhatIf, 0, "a", true, false, 0, ""},
  };
  for (const auto& [mode, rating, map, isVisible, isAvailable, opensAt, reward] : cases) {
    profile->ratingTotalMax = rating;
    profile->inventory.Set().maps = {map};
    const auto available = profile->IsBattleModeAvailable(mode, *config);
    EXPECT_EQ(profile->IsBattleModeVisible(mode, *config), isVisible) << game::ToString(mode) << rating;
    EXPECT_EQ(available.isAvailable, isAvailable) << game::ToString(mode) << rating;
    EXPECT_EQ(available.battleModeRating, opensAt) << game::ToString(mode) << rating;
    EXPECT_EQ(available.rewardId, reward) << game::ToString(mode) << rating;
  }
  // Map b is the only 2X2 map owned, so it is the first of its mode although it is already in the
  // inventory. Map c is not, because b shares its mode.
  profile->inventory->maps = {"a", "b"};
  EXPECT_TRUE(profile->IsFirstBattleModeMap("b", *config));
  EXPECT_FALSE(profile->IsFirstBattleModeMap("c", *config));
  EXPECT_FALSE(profile->IsFirstBattleModeMap("unknown", *config));
}

TEST(ProfileTest, FactionsAndVersions) {
  EXPECT_EQ(Profile::ResolveFactionByNation(cards::Nation::USA), cards::Faction::Allies);
  EXPECT_EQ(Profile::ResolveFactionByNation(cards::Nation::Germany), cards::Faction::Axis);
  EXPECT_THROW(Profile::ResolveFactionByNation(cards::Nation::Japan), game::ArgumentOutOfRangeException);

  const auto profile = FromJson<Profile>(R"({"info": {"simVersion": "1.2a"}})");
  ProfilePreview other;
  // Versions must match exactly: a different case or a trailing space makes them unequal.
  for (const auto& [version, isEqual] : {std::pair("1.2a", true), {"1.2A", false}, {"1.2a ", false}, {"", false}}) {
    other.simVersion = version;
    EXPECT_EQ(profile.IsSimEquals(other), isEqual) << version;
  }
}

}  // namespace
}  // namespace protomodel::player
