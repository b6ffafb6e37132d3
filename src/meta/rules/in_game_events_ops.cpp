/*
 * Starts, advances, pays out and removes the timed events of a profile. GenerateEvents picks the
 * events that a trigger starts and returns them without storing them, while ActivateEventById puts
 * one into the profile's activeEvents. Advance turns need reports into sprint progress, and
 * UpdateExpired pays what an ended sprint has earned before it drops the event. The lists of
 * collected thresholds in an event tie these steps together: the payout fills them, and
 * TryActivateNextEvent reads them to decide whether the sprint is finished.
 */
#include "meta/rules/in_game_events_ops.h"

#include <algorithm>
#include <limits>

#include "framework/logging/log_manager.h"
#include "meta/items/amounts.h"
#include "meta/rules/item_effects.h"
#include "meta/rules/lists.h"
#include "meta/rules/unit_skins.h"
#include "platform/storage/player_keys.h"
#include "platform/storage/player_prefs.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/events/draw.proto.h"
#include "protomodel/events/quest.proto.h"
#include "protomodel/events/sprint.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/quest/need_config.h"

namespace game {
namespace {

using namespace protomodel::events;
using protomodel::EndOf;
using protomodel::InCalendar;
using protomodel::SynchronizedNow;
using protomodel::quest::NeedType;
using SprintRewards = decltype(SprintConfig::rewards);

const LoggerOf<InGameEventsOps> s_log;

// The comparison is strict: an event whose end is at 1000 still runs at 1000 and has ended at
// 1001.
bool HasEnded(const InGameEvent& event, std::int64_t now) { return EndOf(event.startTime, event.lifetime) < now; }

// The start time is part of the key, so the mark of one run doesn't hide a later run with the same
// id.
std::string ShownKey(const InGameEvent& event) {
  return KeyOfPlayer(Format("InGameEventShown_{0}{1}", event.id, event.startTime));
}

// Events heed only these of the conditions.
bool MeetsConditions(const protomodel::common::ConditionsConfig& conditions, std::int64_t now, const Profile& profile,
                     const Config& config) {
  return ConditionChecker::SuiteLifeTimeRange(conditions.lifeTime, now) &&
         ConditionChecker::SuiteLeagueRange(conditions.leagueRange, profile, config) &&
         ConditionChecker::SuiteLeagueCondition(conditions.ratings, profile) &&
         SkinConditionsChecker::SuiteSkinConditions(conditions.offerSkinConditions, profile, config) &&
         ConditionChecker::SuiteCountryExpression(conditions.countryExpression, profile, config) &&
         ConditionChecker::SuitePurchasesPriceRange(conditions.purchasesRange, profile.gameInfo.OrEmpty()) &&
         ConditionChecker::SuiteLastLogicConditions(conditions.lastLoginConditions, profile, now) &&
         ConditionChecker::SuiteCardLevels(conditions.cardLevels, profile);
}

// The content is that of a quest event or of a sprint. Only the former's quests have rewards.
template <class Content>
bool AddQuests(const protomodel::Part<Content>& content, std::string_view kind, InGameEvent& event,
               const Config& config) {
  if (!content) {
    s_log.Error("Unable to generate event {0}: no {1} event config found", event.id, kind);
    return false;
  }
  // A failure halfway leaves the quests added so far in the event. CreateNew therefore throws the
  // whole event away when this returns false.
  for (const auto& entry : content->quests) {
    const auto& quest = config.quests.Get(entry->questId);
    if (!quest) {
      s_log.Error("Unable to generate event {0}: no quest config {1} found", event.id, entry->questId);
      return false;
    }
    std::string_view reward;
    // The choice is made at compile time, so the reward member is named only for quest events. A
    // sprint's quests are created with an empty reward.
    if constexpr (std::same_as<Content, QuestEventConfig>) reward = entry->reward;
    event.quests.emplace_back(Quests::CreateProgression(entry->questId, reward, quest->steps, false));
  }
  return true;
}

void GrantEarned(const SprintRewards& rewards, int progress, std::vector<int>& collected, Profile& profile,
                 const Config& config) {
  // AddOnce records the threshold and tells whether it was new, so each one pays once. With
  // progress 120, thresholds 50, 100 and 150, and 50 already collected, only 100 pays. Progress is
  // tested first, or thresholds not yet reached would be marked as collected.
  for (const auto& [threshold, reward] : rewards)
    if (progress >= threshold && AddOnce(threshold, collected)) GrantItems(reward->reward, profile, config);
}

bool AreCollected(const SprintRewards& rewards, const std::vector<int>& collected) {
  // A track without rewards counts as collected, because all_of holds for an empty range.
  return std::ranges::all_of(rewards, [&](const auto& reward) { return IsListed(reward.first, collected); });
}

// Lootboxes and Tokens earn the points for every full amount that the need names; all other needs earn them once.
std::int64_t PointsFor(const protomodel::quest::NeedConfig& need, int count, int points) {
  const auto type = static_cast<NeedType>(need.needType);
  if (type != NeedType::LootboxOpened && type != NeedType::HardMoneySpent) return count >= need.value ? points : 0;
  // The division comes first and drops the remainder: a count of 25 with a value of 10 and 3
  // points gives 2 * 3 = 6. For the other needs the same numbers give 3. The test for 0 prevents a
  // division by zero, and the wider type keeps the product from overflowing an int.
  return need.value != 0 ? std::int64_t{count} / need.value * points : 0;
}

}  // namespace

std::vector<InGameEvent> InGameEventsOps::GenerateEvents(TriggerType trigger, const TriggerParameters& parameters,
                                                         const Profile& profile, const Config& config) {
  // One reading of the clock serves both the checks and the start times, so an event begins at the
  // very moment for which it was found suitable.
  const auto now = SynchronizedNow();
  std::vector<InGameEvent> events;
  for (const auto& [id, eventConfig] : config.events)
    if (IsSuitable(trigger, parameters, now, *eventConfig, profile, config))
      if (auto event = CreateNew(*eventConfig, now, config)) events.push_back(std::move(*event));
  return events;
}

bool InGameEventsOps::IsSuitable(TriggerType trigger, const TriggerParameters& parameters, std::int64_t now,
                                 const InGameEventConfig& eventConfig, const Profile& profile, const Config& config) {
  const auto& events = profile.eventsCollection.OrEmpty();
  const auto hasRun = [&](std::string_view id) {
    return FindById(id, events.activeEvents) || IsListed(id, events.expiredEvents);
  };
  // The exclusion works in one direction: an event names those that block it, and they are blocked
  // by it only if they name it too.
  if (hasRun(eventConfig.id) || std::ranges::any_of(eventConfig.exceptingEventIds, hasRun)) return false;
  // Either of the two triggers is enough, each compared with its own parameters.
  if (!ConditionChecker::SuitableTrigger(trigger, eventConfig.trigger, parameters, eventConfig.triggerParams) &&
      !ConditionChecker::SuitableTrigger(trigger, eventConfig.triggerSecondary, parameters,
                                         eventConfig.triggerSecondaryParams))
    return false;
  // Events without a draw pass this test; a completed draw blocks its event only when it isn't
  // repeatable.
  const auto& draw = config.eventsCollection.OrEmpty().draws.Get(eventConfig.id);
  if (draw && !draw->repeatable && IsListed(eventConfig.id, events.completedDrawEvents)) return false;
  return MeetsConditions(eventConfig.conditions.OrEmpty(), now, profile, config);
}

std::optional<InGameEvent> InGameEventsOps::CreateNew(const InGameEventConfig& eventConfig, std::int64_t now,
                                                      const Config& config) {
  InGameEvent event;
  event.id = eventConfig.id;
  event.startTime = now;
  event.lifetime = CalculateNewLifetime(now, eventConfig);
  // Quest events and sprints need content from their own config. The other types are complete with
  // id, start and lifetime.
  if (eventConfig.type == InGameEventType::Quest &&
      !AddQuests(config.eventsCollection.OrEmpty().quests.Get(event.id), "quest", event, config))
    return std::nullopt;
  if (eventConfig.type == InGameEventType::Sprint &&
      !AddQuests(config.sprintEvents.Get(event.id), "sprint", event, config))
    return std::nullopt;
  return event;
}

std::int64_t InGameEventsOps::CalculateNewLifetime(std::int64_t now, const InGameEventConfig& eventConfig) {
  // A configured lifetime of 0 or more is taken as it is. A negative one means that the lifetime
  // follows from the time window in the conditions.
  if (eventConfig.lifeTime >= 0) return eventConfig.lifeTime;
  const auto& window = eventConfig.conditions.OrEmpty().lifeTime;
  if (window && window->periodDays >= 1 && window->durationMin > 0) {
    // In a recurring window only the rest of the current occurrence counts. With a period of 7
    // days, a duration of 2880 minutes and a start 15 days ago, 1 day of the period has passed and
    // 1 of the 2 days is left. Once the duration is over, the result is 0 instead of a negative
    // lifetime.
    const auto intoPeriod = (now - InCalendar(window->startTime)) % (window->periodDays * protomodel::kDay);
    return std::max<std::int64_t>(window->durationMin * protomodel::kMinute - intoPeriod, 0);
  }
  // The lifetime is measured from now, which CreateNew also stores as the start. The event thus
  // ends with the window, however late in it the player begins.
  const bool isOpenEnded = !window || window->endTime == -1;
  return InCalendar(isOpenEnded ? std::numeric_limits<std::int64_t>::max() : window->endTime) - now;
}

void InGameEventsOps::ActivateEventById(std::string_view eventId, Profile& profile, const Config& config) {
  auto& active = profile.eventsCollection.Set().activeEvents;
  const auto& eventConfig = config.events.Get(eventId);
  // Only an active event with the same id stands in the way. Trigger, conditions and earlier runs
  // aren't looked at, since IsSuitable isn't called here.
  if (FindById(eventId, active))
    s_log.Warning("ActivateEventById [{0}]: event {1} already activated", profile.Id(), eventId);
  else if (!eventConfig)
    s_log.Warning("ActivateEventById [{0}]: event {1} doesn't exist in config", profile.Id(), eventId);
  else if (auto event = CreateNew(*eventConfig, SynchronizedNow(), config))
    active.emplace_back(std::move(*event));
}

void InGameEventsOps::UpdateExpired(Profile& profile, const Config& config) {
  const auto now = SynchronizedNow();
  auto& active = profile.eventsCollection.Set().activeEvents;
  // The payout has to come before the erase, which discards the progress and the collected
  // thresholds. It runs while the active events are being walked, so granting a reward must not
  // add or remove any of them.
  for (auto& event : active)
    if (HasEnded(*event, now) && config.events.Get(event->id).OrEmpty().type == InGameEventType::Sprint)
      ProcessExpired(*event, profile, config);
  std::erase_if(active, [&](const auto& event) { return HasEnded(*event, now) || !config.events.Find(event->id); });
}

void InGameEventsOps::ProcessExpired(InGameEvent& event, Profile& profile, const Config& config) {
  const auto& sprint = config.sprintEvents.Get(event.id).OrEmpty();
  GrantEarned(sprint.rewards, event.progress, event.collectedRewards, profile, config);
  // The premium track keeps a list of its own, so the same threshold can pay once on each track.
  if (event.isPremium)
    GrantEarned(sprint.premiumRewards, event.progress, event.collectedPremiumRewards, profile, config);
}

bool InGameEventsOps::TryActivateNextEvent(const InGameEvent& currentEvent, Profile& profile, const Config& config) {
  // The next id is taken from the config and not from the event, so it can still be used after
  // CloseEvent has removed currentEvent from the list.
  const auto& nextEventId = config.events.Get(currentEvent.id).OrEmpty().nextEventId;
  const auto& sprint = config.sprintEvents.Get(currentEvent.id);
  if (nextEventId.empty() || !sprint || !IsAllRewardsCollected(currentEvent, *sprint)) return false;
  CloseEvent(currentEvent, profile);
  // The result is true once the current event has been closed, even if the activation only logs
  // that the next one is already active or not configured.
  ActivateEventById(nextEventId, profile, config);
  return true;
}

bool InGameEventsOps::IsAllRewardsCollected(const InGameEvent& event, const SprintConfig& sprintConfig) {
  return AreCollected(sprintConfig.rewards, event.collectedRewards) &&
         (!event.isPremium || AreCollected(sprintConfig.premiumRewards, event.collectedPremiumRewards));
}

void InGameEventsOps::CloseEvent(const InGameEvent& event, Profile& profile) {
  auto& active = profile.eventsCollection.Set().activeEvents;
  // The match is by equality of the events, not by id. If no active event is equal to the given
  // one, the list stays as it is.
  const auto found = std::ranges::find_if(active, [&](const auto& other) { return *other == event; });
  if (found != active.end()) active.erase(found);
}

bool InGameEventsOps::IsNew(const InGameEvent& event) { return !PlayerPrefs::HasKey(ShownKey(event)); }

// The stored 0 has no meaning of its own, as IsNew asks only whether the key exists.
void InGameEventsOps::MarkAsOld(const InGameEvent& event) { PlayerPrefs::SetInt(ShownKey(event), 0); }

void InGameEventsOps::Advance(const NeedReport& report, Profile& profile, const Config& config) {
  if (!profile.eventsCollection) return;
  const auto now = SynchronizedNow();
  for (auto& event : profile.eventsCollection->activeEvents) {
    const auto& sprint = config.sprintEvents.Get(event->id);
    const bool isSprint = sprint && config.events.Get(event->id).OrEmpty().type == InGameEventType::Sprint;
    if (!isSprint || HasEnded(*event, now) || event->progress >= sprint->maxProgress) continue;
    // The sum is kept in 64 bits until it has been limited to maxProgress, and only then narrowed
    // to int. With progress 90, a maximum of 100 and needs that give 6 and 8, the sum of 104 is
    // stored as 100.
    std::int64_t progress = event->progress;
    for (const auto& [needId, earning] : sprint->needs) {
      const auto& need = config.needs.Get(needId);
      // A need that isn't configured, or for which the report has no count, adds nothing.
      if (const auto count = need ? report.Count(*need, profile, config) : std::nullopt)
        AddWrapping(progress, PointsFor(*need, count->value, earning->points));
    }
    event->progress = static_cast<int>(std::min<std::int64_t>(progress, sprint->maxProgress));
  }
}

}  // namespace game
