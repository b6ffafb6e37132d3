/*
 * Checks the triggers' rules through FindDueNotifications alone, with a table of cases. Each case
 * starts from a fresh profile and a configuration with one notification, lets its own function add
 * what the trigger needs, and compares the delays. The same data is then asked again with a league
 * the player isn't in, which has to leave nothing.
 */
#include "services/notifications/notification_triggers.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <limits>

#include "framework/testing/fake_clock.h"
#include "protomodel/dailyrewards/dailyRewards.proto.h"
#include "protomodel/events/contest_config.h"
#include "protomodel/events/draw.proto.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/features/feature.proto.h"
#include "protomodel/notifications/notifications.proto.h"
#include "protomodel/player/mail/mail.proto.h"

namespace game {
namespace {

using namespace protomodel;
using Trigger = notifications::NotificationTrigger;

// Times are in Unix milliseconds but the expected delays in minutes, so a day is kDay in the one
// and 1440 in the other.
constexpr std::int64_t kMinute = 60'000;
constexpr std::int64_t kDay = 1440 * kMinute;
constexpr std::int64_t kNow = 1000 * kDay;

// The contest began a day ago and has periods of 3 days, so the next ones begin in 2 and 5 days,
// provided that `end` is later.
void AddContest(config::Config& config, std::int64_t end) {
  auto& contest = config.contests["ranked"].Set();
  contest.mode = events::ContestMode::Ranked;
  contest.startTime = kNow - kDay;
  contest.endTime = end;
  contest.periodDays = 3;
}

TEST(NotificationTriggersTest, EachIsDueWhenItsThingBecomesAvailable) {
  // The free draws' rule asks for the cooldown and the event's remaining time without passing a
  // time, so the clock has to stand at kNow as well.
  const FakeClock clock(kNow);
  const struct {
    Trigger trigger;
    std::function<void(player::Profile&, config::Config&)> arrange;
    std::vector<std::int64_t> delays;
  } cases[] = {
      {Trigger::DailyRewardsAvailable,
       [](auto& p, auto&) { p.dailyRewardsKeeper.Set().generationTimestamp = kNow - kDay + 59'000; },
       {}},
      {Trigger::DailyRewardsAvailable,
       [](auto& p, auto& c) {
         // 61 s are left, which is cut to 1 minute.
         p.dailyRewardsKeeper.Set().generationTimestamp = kNow - kDay + 61'000;
         c.dailyRewardByDays[1] = "Coins#1";
       },
       {1}},
      {Trigger::DailyRewardsAvailable,
       [](auto& p, auto& c) {
         p.dailyRewardsKeeper.Set().generationTimestamp = kNow - kDay + 61'000;
         c.dailyRewardByDays[1] = "Coins#1";
         c.features["DailyReward"].Set().openingRating = 1;  // the menu doesn't have them yet
       },
       {}},
      {Trigger::OnLogin, [](auto& p, auto&) { p.info.Set().created = kNow - kDay + 30'000; }, {1}},
      {Trigger::OnLogin, [](auto& p, auto&) { p.info.Set().created = kNow - kDay; }, {}},
      {Trigger::OnRankedMatchAvailable, [](auto&, auto& c) { AddContest(c, kNow + 30 * kDay); }, {2 * 1440, 5 * 1440}},
      {Trigger::OnRankedMatchAvailable, [](auto&, auto& c) { AddContest(c, kNow + kDay); }, {}},
      {Trigger::OnRankedMatchAvailable,
       [](auto&, auto& c) {
         AddContest(c, kNow + kDay);
         // Without periods the contest answers its start, which is a day past and so isn't
         // announced.
         for (auto& [id, contest] : c.contests) contest->periodDays = 0;
       },
       {}},
      {Trigger::OnRankedMatchAvailable,
       [](auto&, auto& c) {
         AddContest(c, kNow + 30 * kDay);
         // Asking from now and from day 3 both give this start, which must be announced only once.
         for (auto& [id, contest] : c.contests) contest->startTime = kNow + 5 * kDay;  // more than a period ahead
       },
       {5 * 1440}},
      {Trigger::OnFreeDrawAvailable,
       [](auto& p, auto& c) {
         c.eventsCollection.Set().draws["draw"].Set();
         auto& event = p.eventsCollection.Set().activeEvents.emplace_back().Set();
         event.id = "draw";
         event.startTime = kNow;
         // Adding this to startTime would overflow, yet the cooldown of 60 minutes has to count as
         // shorter than what remains.
         event.lifetime = std::numeric_limits<std::int64_t>::max();  // it never ends
         auto& cooldown = p.timers["draw"].Set();
         cooldown.started = kNow;
         cooldown.value = 60 * kMinute;
       },
       {60}},
      {Trigger::AghanimDailyRewardAvailable, [](auto&, auto&) {}, {}},
      {Trigger::AghanimDailyRewardAvailable,
       [](auto& p, auto&) {
         auto& parcel = p.mailbox.Set().old["claim"].Set();
         parcel.message = R"({"trigger": "hub.daily_reward_claim"})";
         // A day after this claim is 60 minutes from now.
         parcel.timestamp = kNow - 23 * 60 * kMinute;
       },
       {60}},
  };
  for (const auto& [trigger, arrange, delays] : cases) {
    player::Profile profile;
    config::Config config;
    auto& settings = config.localNotificationsConfig.Set().notificationConfigs.emplace_back().Set();
    auto& notification = settings.notificationConfig.Set();
    notification.trigger = trigger;
    // One day, for the triggers that use it: a profile created 30 s less than a day ago is due in
    // 30 s, rounded up to 1.
    notification.delayInMinAfterTrigger = 1440;
    notification.delayDatum = notifications::NotificationDelayDatum::ProfileCreationTime;
    arrange(profile, config);

    std::vector<std::int64_t> found;
    for (const auto& due : FindDueNotifications(profile, config, FromEpochMilli(kNow)))
      found.push_back(due.delayInMinutes);
    EXPECT_EQ(found, delays) << ToString(trigger);
    // The empty list admitted the fresh profile above, but its league isn't 3.
    settings.leagueIdToApply = {"3"};
    EXPECT_THAT(FindDueNotifications(profile, config, FromEpochMilli(kNow)), testing::IsEmpty());
  }
}

}  // namespace
}  // namespace game
