/*
 * Works out in how many minutes each configured notification is due. FindDueNotifications walks
 * the trigger table and, for each configured notification with that trigger and a matching league,
 * calls the trigger's rule. A rule reads the shared Situation and returns a list of delays: empty
 * when there is nothing to announce, several when there are several matches or draws. The result
 * points into the configuration, which therefore has to outlive it.
 */
#include "services/notifications/notification_triggers.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "framework/feature_flags/feature_names.h"
#include "framework/logging/log_manager.h"
#include "framework/time/time_service.h"
#include "meta/rules/daily_rewards_ops.h"
#include "protomodel/dailyrewards/dailyRewards.proto.h"
#include "protomodel/events/contest_config.h"
#include "protomodel/events/draw.proto.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/features/feature.proto.h"
#include "protomodel/notifications/notifications.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/mail/mail.proto.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using protomodel::notifications::Notification;
using protomodel::notifications::NotificationDelayDatum;
using Trigger = protomodel::notifications::NotificationTrigger;
using Delays = std::vector<std::int64_t>;  // in minutes

const LoggerOf<struct NotificationTriggers> s_log;

struct Situation {
  const protomodel::player::Profile& profile;
  const protomodel::config::Config& config;
  DateTime now;
};

// Cuts towards zero: 119 s gives 1, and 59 s gives 0, which IfAhead then drops.
std::int64_t WholeMinutes(TimeSpan span) { return std::chrono::duration_cast<std::chrono::minutes>(span).count(); }

Delays IfAhead(std::int64_t minutes) { return minutes > 0 ? Delays{minutes} : Delays{}; }

Delays DailyRewards(const Notification&, const Situation& it) {
  const auto& feature = it.config.features.Get(FeatureNames::dailyReward);
  const bool isInMenu = it.profile.ratingTotalMax >= feature.OrEmpty().openingRating;
  if (!isInMenu || !DailyRewardsOps::HasAvailableRewardToCollect(it.profile, it.config)) return {};
  // The next reward comes a day after the last generation, so one generated 23 hours ago gives 60.
  // The notification's own delay isn't used.
  const auto next = FromEpochMilli(it.profile.dailyRewardsKeeper.OrEmpty().generationTimestamp) + 24h;
  return IfAhead(WholeMinutes(next - it.now));
}

Delays OnLogin(const Notification& notification, const Situation& it) {
  const std::chrono::minutes delay(notification.delayInMinAfterTrigger);
  // Counted from now, this delay is returned as configured, without IfAhead.
  if (notification.delayDatum == NotificationDelayDatum::TriggerActivationTime) return {delay.count()};
  if (notification.delayDatum != NotificationDelayDatum::ProfileCreationTime)
    throw ArgumentOutOfRangeException("DelayDatum");
  const auto due = FromEpochMilli(it.profile.info.OrEmpty().created) + delay;
  // Rounding up keeps what is due in under a minute: 30 s left gives 1, where WholeMinutes would
  // give 0 and lose it.
  return IfAhead(std::chrono::ceil<std::chrono::minutes>(due - it.now).count());
}

Delays RearSupport(const Notification&, const Situation& it) {
  return IfAhead(it.profile.inventory.OrEmpty().GetHornOfPlentyMinutesLeft(it.config, it.now));
}

using protomodel::events::ContestMode;

template <ContestMode kMode>
Delays Matches(const Notification&, const Situation& it) {
  const int configured =
      it.config.common.OrEmpty().localNotificationsConfig.OrEmpty().maxContestMatchNotificationsCount;
  // This limits the periods asked about in each contest, not the delays found.
  const int most = configured < 1 ? 2 : configured;
  Delays delays;
  for (const auto& [id, contest] : it.config.contests) {
    std::optional<std::int64_t> last;
    for (int periods = 0; contest->mode == kMode && periods < most; ++periods) {
      // Each turn asks from one period later. With periods of 3 days and the next one opening in 2
      // days, asking from now gives day 2 and asking from day 3 gives day 5, so the delays are
      // 2880 and 7200.
      const auto next = contest->TryGetNextPlayableTime(ToEpochMilli(it.now + 24h * periods * contest->periodDays));
      if (!next) break;
      // Before its start it answers that, maybe several times. One without periods always does, even when it is over.
      if (std::exchange(last, next) != next && FromEpochMilli(*next) > it.now)
        delays.push_back(WholeMinutes(FromEpochMilli(*next) - it.now));
    }
  }
  return delays;
}

Delays FreeDraws(const Notification&, const Situation& it) {
  Delays delays;
  for (const auto& event : it.profile.eventsCollection.OrEmpty().activeEvents) {
    if (!it.config.eventsCollection.OrEmpty().draws.Find(event->id)) continue;
    const auto cooldown = it.profile.GetAdCooldown(event->id);
    // No cooldown means that the draw is free already. One that outlasts the event, say 60 minutes
    // against 30 left, would announce a draw that is gone.
    if (cooldown != TimeSpan() && cooldown < event->TimeRemaining()) delays.push_back(WholeMinutes(cooldown));
  }
  return delays;
}

Delays HubDailyReward(const Notification& notification, const Situation& it) {
  // The newest claim counts, whatever the mailbox's order. Without a claim there is nothing to
  // count from, and so no reminder.
  std::optional<std::int64_t> lastClaim;
  for (const auto& [id, parcel] : it.profile.mailbox.OrEmpty().old)
    if (std::string_view(parcel->message).find("hub.daily_reward_claim") != std::string_view::npos)
      lastClaim = std::max(lastClaim.value_or(parcel->timestamp), parcel->timestamp);
  if (!lastClaim) return {};
  // A claim 23 hours ago with a configured delay of 1440 gives 60.
  const auto due = FromEpochMilli(*lastClaim) + std::chrono::minutes(notification.delayInMinAfterTrigger);
  return IfAhead(WholeMinutes(due - it.now));
}

// In the order in which a batch asks them.
constexpr std::pair<Trigger, Delays (*)(const Notification&, const Situation&)> kTriggers[] = {
    {Trigger::DailyRewardsAvailable, &DailyRewards},
    {Trigger::OnLogin, &OnLogin},
    {Trigger::RearSupportRewardAvailableDay, &RearSupport},
    {Trigger::OnRankedMatchAvailable, &Matches<ContestMode::Ranked>},
    {Trigger::OnFreeDrawAvailable, &FreeDraws},
    {Trigger::AghanimDailyRewardAvailable, &HubDailyReward},
    {Trigger::OnWhatIfMatchAvailable, &Matches<ContestMode::WhatIf>},
};

}  // namespace

std::vector<DueNotification> FindDueNotifications(const protomodel::player::Profile& profile,
                                                  const protomodel::config::Config& config, DateTime now) {
  const Situation situation{profile, config, now};
  const auto league = std::to_string(profile.LeagueIdx(config));
  std::vector<DueNotification> due;
  // With the table as the outer loop, the result follows its order, and a configured trigger that
  // isn't in it yields nothing.
  for (const auto& [trigger, delaysOf] : kTriggers) {
    for (const auto& settings : config.localNotificationsConfig.OrEmpty().notificationConfigs) {
      const auto& notification = settings->notificationConfig.OrEmpty();
      const auto& leagues = settings->leagueIdToApply;
      // Leagues are listed as text, so index 3 is compared as "3". An empty list admits every
      // league.
      if (notification.trigger != trigger || (!leagues.empty() && std::ranges::count(leagues, league) == 0)) continue;
      try {
        // One configured notification may be due several times, once for each delay.
        for (const auto delay : delaysOf(notification, situation)) due.push_back({&notification, delay});
      } catch (...) {  // what was due before it is posted all the same
        // The first failure ends the search: no later notification or trigger is asked.
        s_log.Error(std::current_exception(), "The notification {0} can't be scheduled", notification.id);
        return due;
      }
    }
  }
  return due;
}

}  // namespace game
