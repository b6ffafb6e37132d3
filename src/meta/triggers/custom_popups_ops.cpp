/*
 * Compares the configured popups with the player's entries at each trigger and writes the
 * difference back as one edit. Update takes one snapshot of profile, configuration and time, has
 * the two static methods work out from it what to remove and what to start, and only then changes
 * the client's part of the profile. Those two methods change nothing themselves, so they can be
 * called on their own.
 */
#include "meta/triggers/custom_popups_ops.h"

#include "framework/logging/log_manager.h"
#include "meta/rules/lists.h"
#include "meta/server/meta_server.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/player/profile.h"

namespace game {
namespace {

using namespace protomodel::custompopup;

const LoggerOf<CustomPopupsOps> s_log;

// A popup without a bound event passes. With one, it is valid only while that event is among the
// player's active events.
bool SuiteByEventBound(const CustomPopupTriggerConfig& popup, const Profile& profile) {
  return popup.eventBoundId.empty() || FindById(popup.eventBoundId, profile.eventsCollection.OrEmpty().activeEvents);
}

// Either of the two triggers may start the popup, each with its own parameters. An entry under its
// id rules it out, whatever state the entry is in.
bool IsSuitable(TriggerType trigger, const TriggerParameters& param, std::int64_t now,
                const CustomPopupTriggerConfig& popup, const Profile& profile, const Config& config) {
  return (ConditionChecker::SuitableTrigger(trigger, popup.trigger, param, popup.triggerParams) ||
          ConditionChecker::SuitableTrigger(trigger, popup.triggerSecondary, param, popup.triggerSecondaryParams)) &&
         !profile.clientInfo.OrEmpty().customPopups.OrEmpty().popups.Find(popup.id) &&
         SuiteByEventBound(popup, profile) &&
         ConditionChecker::SuiteConditions(popup.conditions.OrEmpty(), now, profile, config);
}

// A start or end of 0 or less is open.
bool IsOutdated(const std::string& id, const Profile& profile, const Config& config, std::int64_t now) {
  const auto& popup = config.customPopupTriggers.Get(id);
  if (!popup) {
    s_log.Warning("Custom popup {0} is not exist in config anymore. Marked it as outdated", id);
    return true;
  }
  if (!SuiteByEventBound(*popup, profile)) return true;
  const auto& window = popup->conditions.OrEmpty().lifeTime.OrEmpty();
  // Both bounds belong to the window. With a start of 100 and an end of 200, 99 is early, 100 and
  // 200 are inside, and 201 is late.
  const bool isEarly = window.startTime > 0 && now < window.startTime;
  const bool isLate = window.endTime > 0 && window.endTime < now;
  if (isEarly || isLate)
    s_log.Information(isEarly ? "Custom popup {0} has not started yet" : "Custom popup {0} is outdated", id);
  return isEarly || isLate;
}

}  // namespace

Task<> CustomPopupsOps::Update(TriggerType trigger, TriggerParameters param) {
  const auto profile = MetaServer::Profile();
  const auto config = MetaServer::Config();
  if (!profile || !config) {
    s_log.Error("Unable to get out date custom popups: {0} is null", profile ? "config" : "profile");
    s_log.Error("Unable to generate custom popups: {0} is null", profile ? "config" : "profile");
    co_return;
  }
  const auto now = protomodel::SynchronizedNow();
  const auto outdated = GetOutDatedCustomPopups(*profile, *config, now);
  // Works on the profile as it was before the removal. A popup that is outdated now still has its
  // entry here, so it can't be removed and started by the same trigger; a later one may start it
  // again.
  const auto started = GeneratePopups(trigger, param, now, *profile, *config);
  // Without this, a trigger that changes nothing would still cause an edit of the client's part of
  // the profile.
  if (outdated.empty() && started.empty()) co_return;
  MetaServer::ModifyClientInfo([&](protomodel::player::ClientInfo& clientInfo) {
    // Set makes the collection if the player has none yet. The ids to remove have an entry and
    // those to add have none, so the two loops never touch the same id.
    auto& popups = clientInfo.customPopups.Set().popups;
    for (const auto& id : outdated) popups.Remove(id);
    for (const auto& popup : started) popups.Set(popup.id, popup);
  });
}

std::vector<std::string> CustomPopupsOps::GetOutDatedCustomPopups(const Profile& profile, const Config& config,
                                                                  std::int64_t now) {
  const auto& entries = profile.clientInfo.OrEmpty().customPopups;
  // The missing collection is only logged. It then counts as empty, so nothing is outdated and new
  // popups can still start.
  if (!entries) s_log.Error("CustomPopups is null in ClientInfo");
  std::vector<std::string> outdated;
  for (const auto& [id, popup] : entries.OrEmpty().popups)
    if (IsOutdated(id, profile, config, now)) outdated.push_back(id);
  return outdated;
}

std::vector<CustomPopupState> CustomPopupsOps::GeneratePopups(TriggerType trigger, const TriggerParameters& param,
                                                              std::int64_t now, const Profile& profile,
                                                              const Config& config) {
  std::vector<CustomPopupState> popups;
  for (const auto& [id, popup] : config.customPopupTriggers) {
    if (!IsSuitable(trigger, param, now, *popup, profile, config)) continue;
    auto& entry = popups.emplace_back();
    entry.id = id;
    entry.state = CustomPopupStateType::Active;
  }
  return popups;
}

}  // namespace game
