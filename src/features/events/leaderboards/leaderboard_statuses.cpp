/*
 * Fetches the statuses of the running leaderboards and keeps, per player and leaderboard, the last
 * status, the reward line crossed since the player looked, and whether he has looked at all. The
 * checker asks the server in a loop and passes each usable answer to the storage, which compares
 * it with the previous status before overwriting it. All of that state lives in PlayerPrefs, so
 * pages and badges read it without asking the server. Status and line are tied to the sprint's
 * start time and stop counting when it changes; the mark for having looked doesn't.
 */
#include "features/events/leaderboards/leaderboard_statuses.h"

#include <algorithm>
#include <chrono>

#include "framework/feature_flags/feature_names.h"
#include "framework/logging/log_manager.h"
#include "meta/rules/lists.h"
#include "meta/server/meta_server.h"
#include "platform/core/container.h"
#include "platform/core/text.h"
#include "platform/storage/player_keys.h"
#include "platform/storage/player_prefs.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/events/sprint.proto.h"
#include "protomodel/leaderboard/event_leaderboard_config.h"
#include "protomodel/runtime/json.h"

namespace game::events {
namespace {

constexpr auto kKeyIsNotValid = "[{0}] key: {1} is not valid";

const LoggerOf<LeaderboardStatusStorage> s_storageLog;
const LoggerOf<LeaderboardStatusChecker> s_checkerLog;

// The prefixes here and below are part of what is stored on the device. If one changes, the values
// saved under the old name are no longer found.
std::string LeaderboardStatusKey(const SprintAndLeaderboardCombinedKey& key) {
  return KeyOfPlayer("LeaderboardStatus:" + key.ToString());
}
// When the sprint had begun whose status it is. Earlier versions have noted none.
std::string StartOfStatusKey(const SprintAndLeaderboardCombinedKey& key) {
  return KeyOfPlayer("LeaderboardStatusStart:" + key.ToString());
}
std::string IsPlayerCrossedRewardLineKey(const SprintAndLeaderboardCombinedKey& key) {
  return KeyOfPlayer("IsPlayerCrossedRewardLine:" + key.ToString());
}
std::string IsPlayerCrossedRewardLineDirectionKey(const SprintAndLeaderboardCombinedKey& key) {
  return KeyOfPlayer("IsPlayerCrossedRewardLineDirection:" + key.ToString());
}
std::string IsLeaderboardOldKey(const SprintAndLeaderboardCombinedKey& key) {
  return KeyOfPlayer("IsLeaderboardOld:" + key.ToString());
}

// 0 for a sprint that isn't among the active events. One that ends between two calls therefore
// gives two different starts, just as one that begins anew does.
std::int64_t StartOf(const std::string& sprintId, const Profile& profile) {
  const auto* const sprint = FindById(sprintId, profile.eventsCollection.OrEmpty().activeEvents);
  return sprint ? sprint->startTime : 0;
}

}  // namespace

SprintAndLeaderboardCombinedKey::SprintAndLeaderboardCombinedKey(const std::string& leaderboardId,
                                                                 const std::string& sprintId)
    : _text(leaderboardId + "|" + sprintId), _leaderboardId(leaderboardId), _sprintId(sprintId) {}

SprintAndLeaderboardCombinedKey SprintAndLeaderboardCombinedKey::Create(std::string text) {
  SprintAndLeaderboardCombinedKey key;
  // "a|b" gives the ids a and b. Without a separator both ids stay empty, while the text is kept
  // for the log. The view points into the text, so the text may be moved only after the parts have
  // been taken.
  if (std::string_view rest = text; rest.find('|') != rest.npos) {
    key._leaderboardId = TakePart(rest, '|');
    key._sprintId = TakePart(rest, '|');
  }
  key._text = std::move(text);
  return key;
}

// Looks up each id by itself; whether this sprint is configured with this leaderboard isn't
// compared.
bool SprintAndLeaderboardCombinedKey::IsValid(const Config& config) const {
  return config.sprintEvents.Find(_sprintId) && config.leaderboards.Find(_leaderboardId);
}

SprintAndLeaderboardCombinedKey LeaderboardConfigFacade::Configs::Key() const {
  // The leaderboard comes first. Both ids are strings, so swapping them would compile and give a
  // different key.
  return {sprint->leaderboardId, sprint->id};
}

std::optional<LeaderboardConfigFacade::Configs> LeaderboardConfigFacade::TryGetLeaderboardConfigs(
    std::string_view sprintId) const {
  // Taken once, so that the sprint and its leaderboard come from the same configuration. The
  // result shares ownership of both entries.
  const auto config = _getConfig();
  auto sprint = config ? config->sprintEvents.Get(sprintId).Hold() : nullptr;
  if (!sprint) return std::nullopt;
  auto leaderboard = config->leaderboards.Get(sprint->leaderboardId).Hold();
  if (!leaderboard) return std::nullopt;
  return Configs{std::move(sprint), std::move(leaderboard)};
}

// The facade is built from the member because the parameter has been moved from by then. This
// relies on _getConfig being declared before _configs.
LeaderboardStatusStorage::LeaderboardStatusStorage(GetConfig getConfig, GetProfile getProfile)
    : _getConfig(std::move(getConfig)), _getProfile(std::move(getProfile)), _configs(_getConfig) {}

bool LeaderboardStatusStorage::IsKnown(const SprintAndLeaderboardCombinedKey& key, std::string_view operation) const {
  const auto config = _getConfig();
  if (config && key.IsValid(*config)) return true;
  s_storageLog.Warning(kKeyIsNotValid, operation, key.ToString());
  return false;
}

std::string LeaderboardStatusStorage::StartOfSprint(const SprintAndLeaderboardCombinedKey& key) const {
  const auto profile = _getProfile();
  return std::to_string(profile ? StartOf(key.SprintId(), *profile) : 0);
}

// A start stored as "1" no longer matches when the sprint has come back with 2, nor while it isn't
// running, which gives "0". Where no start was noted, the stored status is taken to be current.
bool LeaderboardStatusStorage::IsOfThisRound(const SprintAndLeaderboardCombinedKey& key) const {
  const auto start = PlayerPrefs::GetString(StartOfStatusKey(key));
  return start.empty() || start == StartOfSprint(key);
}

// The order matters. The crossing is worked out from the old status and the old start, so both
// must still be stored at that moment: with the new status in place there would be no difference
// to find, and with the new start a status of the last round would pass for a current one. Writing
// the preferences to disk is left to the caller.
void LeaderboardStatusStorage::SaveStatus(const SprintAndLeaderboardCombinedKey& key, const LeaderboardStatus& status) {
  if (!IsKnown(key, "SaveStatus")) return;
  ProcessTopCrossing(key, status);
  PlayerPrefs::SetString(LeaderboardStatusKey(key), protomodel::ToJson(status));
  PlayerPrefs::SetString(StartOfStatusKey(key), StartOfSprint(key));
}

std::optional<LeaderboardStatus> LeaderboardStatusStorage::TryGetLastStatus(
    const SprintAndLeaderboardCombinedKey& key) const {
  if (!IsKnown(key, "TryGetLastStatus")) return std::nullopt;
  // A status of another round is treated like a missing one. It stays stored until the next
  // SaveStatus overwrites it.
  const auto json = IsOfThisRound(key) ? PlayerPrefs::GetString(LeaderboardStatusKey(key)) : "";
  if (json.empty()) {
    s_storageLog.Information("Played doesn't have saved status. It is normal situation");
    return std::nullopt;
  }
  // Text that can't be parsed counts as no status, so the next SaveStatus starts afresh and
  // replaces it.
  try {
    return protomodel::FromJson<LeaderboardStatus>(json);
  } catch (const std::exception&) {
    s_storageLog.Warning("Failed to parse status.\n Error: {0}\n Json: {1}", std::current_exception(), json);
    return std::nullopt;
  }
}

// Records the first line, in the configuration's order, that lies between the last place and the new one.
void LeaderboardStatusStorage::ProcessTopCrossing(const SprintAndLeaderboardCombinedKey& key,
                                                  const LeaderboardStatus& status) {
  // Empty for the first status of a round. Equal points belong to the same round; only fewer
  // points reset the line. This check comes before the one on places, because a new round may
  // begin without a place, and then the old line would survive.
  const auto last = TryGetLastStatus(key);
  // What was crossed in the last round counts no longer. Points only grow, which tells of it where no start was noted.
  if (!last || status.playerPoints < last->playerPoints)
    return PlayerPrefs::SetInt(IsPlayerCrossedRewardLineKey(key), 0);
  // Without two real and different places nothing can be crossed. A line recorded earlier is left
  // as it is, so the player still gets to see it.
  if (last->playerPlace == status.playerPlace || std::min(last->playerPlace, status.playerPlace) == -1) return;
  const auto config = _getConfig();
  // SaveStatus has already checked that the configuration knows this leaderboard.
  const auto& rewards = config->leaderboards.At(key.LeaderboardId())->rewardsByPlace;
  const auto crossed = std::ranges::find_if(rewards, [&](const auto& entry) {
    return (entry.first <= last->playerPlace) != (entry.first <= status.playerPlace);
  });
  if (crossed == rewards.end()) return;

  // The old place was beyond the line and the new one is within it.
  const bool isUp = crossed->first <= last->playerPlace;
  // On a rise the line itself is reported, on a fall the nearest one after it. With lines at 1, 3
  // and 10, a fall from 2 to 5 crosses 3 and gives 10. A fall from 9 to 15 crosses 10, finds
  // nothing after it and stays at 0, which also clears a line recorded before.
  int line = isUp ? crossed->first : 0;
  if (!isUp)  // The player now belongs to the next worse reward.
    for (const auto& [place, reward] : rewards)
      if (place > crossed->first && (line == 0 || place < line)) line = place;
  PlayerPrefs::SetInt(IsPlayerCrossedRewardLineKey(key), line);
  // Stored as 1 or 0 and read back by comparing with 1. Line and direction belong together and are
  // written together.
  PlayerPrefs::SetInt(IsPlayerCrossedRewardLineDirectionKey(key), isUp);
}

// A line from another round is reported as none but not erased; the next SaveStatus clears it, as
// it finds no last status of this round.
std::pair<int, bool> LeaderboardStatusStorage::IsPlayerCrossedRewardLine(
    const SprintAndLeaderboardCombinedKey& key) const {
  if (!IsKnown(key, "IsPlayerCrossedRewardLine") || !IsOfThisRound(key)) return {0, false};
  return {PlayerPrefs::GetInt(IsPlayerCrossedRewardLineKey(key)),
          PlayerPrefs::GetInt(IsPlayerCrossedRewardLineDirectionKey(key)) == 1};
}

// Goes by the player's active events, so leaderboards that are configured but not running don't
// count for the "any" questions below.
std::vector<SprintAndLeaderboardCombinedKey> LeaderboardStatusStorage::RunningLeaderboards() const {
  std::vector<SprintAndLeaderboardCombinedKey> keys;
  const auto profile = _getProfile();
  if (!profile) return keys;
  using EventType = protomodel::events::InGameEventType;
  for (const auto& event : profile->eventsCollection.OrEmpty().activeEvents)
    if (const auto configs = _configs.TryGetLeaderboardConfigs(event->id);
        configs && _getConfig()->events.Get(event->id).OrEmpty().type == EventType::Sprint)  // others have no page
      keys.push_back(configs->Key());
  return keys;
}

bool LeaderboardStatusStorage::IsPlayerCrossedAnyLeaderboardRewardLine() const {
  return std::ranges::any_of(RunningLeaderboards(),
                             [&](const auto& key) { return IsPlayerCrossedRewardLine(key).first >= 1; });
}

// Clears the line and sets the mark that IsLeaderboardNew reads. The mark isn't tied to a start
// time, so a sprint that comes back isn't new again. Unlike SaveStatus this writes the preferences
// to disk itself.
void LeaderboardStatusStorage::MarkLeaderboardWatched(const SprintAndLeaderboardCombinedKey& key) {
  const auto config = _getConfig();
  if (!config || !key.IsValid(*config))
    return s_storageLog.Error(kKeyIsNotValid, "MarkLeaderboardWatched", key.ToString());
  // The stored direction may stay, since it means nothing without a line.
  PlayerPrefs::SetInt(IsPlayerCrossedRewardLineKey(key), 0);
  PlayerPrefs::SetInt(IsLeaderboardOldKey(key), 1);
  PlayerPrefs::Save();
}

bool LeaderboardStatusStorage::IsLeaderboardNew(const SprintAndLeaderboardCombinedKey& key) const {
  // A mark that was never set reads as 0, so an unknown leaderboard counts as new.
  return PlayerPrefs::GetInt(IsLeaderboardOldKey(key)) == 0;
}

bool LeaderboardStatusStorage::IsAnyLeaderboardNew() const {
  return std::ranges::any_of(RunningLeaderboards(), [&](const auto& key) { return IsLeaderboardNew(key); });
}

bool LeaderboardsFeature::IsEnabled() const { return _featureFlags->IsActive(FeatureNames::featureLeaderboards); }

LeaderboardStatusChecker::LeaderboardStatusChecker(GetConfig getConfig, GetProfile getProfile,
                                                   std::shared_ptr<LeaderboardsFeature> feature,
                                                   std::shared_ptr<LeaderboardStatusStorage> storage)
    : _getConfig(std::move(getConfig)),
      _getProfile(std::move(getProfile)),
      _feature(std::move(feature)),
      _storage(std::move(storage)),
      _configs(_getConfig) {}

// RunChecker looks at the settings again but not at the feature flag, so this has to be asked
// before starting it.
bool LeaderboardStatusChecker::CanRun() const {
  if (!_feature->IsEnabled()) return false;
  const auto config = _getConfig();
  return config && config->leaderboardSettings;
}

Task<> LeaderboardStatusChecker::RunChecker(CancellationToken token) {
  const auto config = _getConfig();
  if (!config || !config->leaderboardSettings) co_return;
  // Read once per run: a rate that changes later takes effect when the checker is started again.
  const std::chrono::seconds period(config->leaderboardSettings->refreshRateSec);
  co_await UpdateAllLeaderboardStatuses(token);
  // The first refresh has been made without waiting. A period of 0 ends it there, where the loop
  // would otherwise ask the server without a pause.
  while (period.count() > 0 && !token.IsCancelled()) {
    co_await Delay(period, token);
    co_await UpdateAllLeaderboardStatuses(token);
  }
}

TimeSpan LeaderboardStatusChecker::GetRemainingTime() const {
  const auto config = _getConfig();
  if (!config || !config->leaderboardSettings) return TimeSpan::zero();
  // With a refresh at 100 s and a rate of 60 s, 30 s remain at 130 s and -10 s at 170 s. Before
  // the first refresh the count runs from the start of the client.
  const auto next = _lastRefresh + config->leaderboardSettings->refreshRateSec;
  return std::chrono::duration_cast<TimeSpan>(std::chrono::duration<double>(next - GameTime::Now()));
}

// The period is counted from the end of the request, and a failed one counts as well, since
// UpdateFromServer then returns normally. After a cancellation the answers already saved remain,
// but listeners aren't told.
Task<> LeaderboardStatusChecker::UpdateAllLeaderboardStatuses(CancellationToken token) {
  co_await UpdateFromServer();
  if (token.IsCancelled()) co_return;
  OnUpdated.Raise();
  _lastRefresh = GameTime::Now();
}

Task<> LeaderboardStatusChecker::UpdateFromServer() {
  std::vector<std::string> sprintIds;
  // Held across the wait, to compare the starts at the time of asking with those at the time of
  // the answer.
  const auto asked = _getProfile();
  for (const auto& event : asked->eventsCollection.OrEmpty().activeEvents)
    if (_configs.TryGetLeaderboardConfigs(event->id)) sprintIds.push_back(event->id);
  if (sprintIds.empty()) co_return;

  const auto statuses = co_await MetaServer::GetLeaderboardsStatuses(std::move(sprintIds));
  // The statuses stored before stay in use.
  if (!statuses) co_return s_checkerLog.Information("Failed to get leaderboard statuses");
  // Fetched again, because configuration and profile may have been replaced during the wait.
  const auto config = _getConfig();
  const auto profile = _getProfile();
  for (const auto& [keyText, status] : *statuses) {
    const auto key = SprintAndLeaderboardCombinedKey::Create(keyText);
    // One unknown key is logged and skipped; the others are still saved. An answer is also dropped
    // when its sprint has started anew or ended since the request, as it would otherwise be stored
    // under the wrong start.
    if (!key.IsValid(*config))
      s_checkerLog.Warning(kKeyIsNotValid, "UpdateAllLeaderboardStatuses", keyText);
    else if (StartOf(key.SprintId(), *asked) == StartOf(key.SprintId(), *profile))  // The next round may have begun.
      _storage->SaveStatus(key, *status);
  }
  PlayerPrefs::Save();  // Once for all of them: the whole file is written each time.
}

int LeaderboardPlaceChangeCheckerFacade::IsPlayerCrossedRewardLine(const InGameEvent& event) const {
  // With the feature off a stored line isn't reported, though it stays stored.
  if (!_feature->IsEnabled()) return 0;
  const auto configs = _configs.TryGetLeaderboardConfigs(event.id);
  return configs ? _storage->IsPlayerCrossedRewardLine(configs->Key()).first : 0;
}

// Being listed among the active events isn't enough: the event must also say that it is active.
// The first match wins.
std::shared_ptr<const InGameEvent> TryFindActiveSeasonEvent(const Profile& profile, const Config& config) {
  for (const auto& event : profile.eventsCollection.OrEmpty().activeEvents)
    if (config.sprintEvents.Get(event->id).OrEmpty().isSeason && event->IsActive()) return event.Hold();
  return nullptr;
}

// One instance each matters most for the checker: the time of the last refresh and the listeners
// of OnUpdated live in the object, not in the preferences.
void RegisterLeaderboardStatuses(ContainerBuilder& builder) {
  builder.Register<LeaderboardsFeature>(Lifetime::Singleton);
  builder.Register<LeaderboardConfigFacade>(Lifetime::Singleton);
  builder.Register<LeaderboardStatusStorage>(Lifetime::Singleton);
  builder.Register<LeaderboardStatusChecker>(Lifetime::Singleton);
  builder.Register<LeaderboardPlaceChangeCheckerFacade>(Lifetime::Singleton);
}

}  // namespace game::events
