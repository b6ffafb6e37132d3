/*
 * Keeps a list of recent allies with the time of the last meeting, and stores it as JSON in the
 * player's preferences. A defeat in battle triggers the search for an ally, and whoever is found
 * and isn't a friend yet is added. Additions and removals save the whole list at once, while
 * Initialize only reads and filters it. Initialize has to run before the list is changed, or the
 * next save would replace what was stored.
 */
#include "features/friends/friends_recommendation_system.h"

#include <algorithm>
#include <nlohmann/json.hpp>

#include "framework/logging/log_manager.h"
#include "framework/time/time_service.h"
#include "framework/utils/display_text.h"
#include "framework/utils/stable_sort.h"
#include "meta/server/meta_server.h"
#include "platform/core/json_document.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/storage/player_keys.h"
#include "platform/storage/player_prefs.h"
#include "protomodel/player/profile.h"
#include "simulation/bot/bot.h"
#include "simulation/flow/events.h"
#include "simulation/flow/teams.h"
#include "simulation/model/runtime_player.h"

namespace game::friends {
namespace {

const LoggerOf<FriendsRecommendationSystem> s_log;
constexpr auto kKey = "FriendsRecommendations";
// Ticks of 100 ns from the year 1 to 1970: 719162 days of 864,000,000,000 ticks each. Added to a
// count since 1970, it gives the scale of the stored times.
constexpr std::int64_t kTicksUntilUnixEpoch = 621'355'968'000'000'000;

protomodel::Map<std::string, std::int64_t> ReadMeetings() {
  protomodel::Map<std::string, std::int64_t> meetings;
  const auto text = PlayerPrefs::GetString(KeyOfPlayer(kKey));
  if (!HasValue(text)) return meetings;
  try {
    const auto json = ParseJson(text);
    for (const auto& [id, ticks] : json.items()) meetings.Set(id, ticks.get<std::int64_t>());
  } catch (const std::exception& error) {
    s_log.Warning("The stored recommendations can't be read: {0}", error.what());
    // Entries read before the error are dropped too, so the result is either the complete list or
    // an empty one.
    return {};
  }
  return meetings;
}

// Null in a battle of one against one, and when a bot is on the player's side.
const simulation::RuntimePlayer* FindAlly(const lockstep::Session& game) {
  using namespace simulation;
  if (game.LocalPlayers().empty()) return nullptr;
  const auto local = game.LocalPlayers().front();
  const auto& frame = game.VerifiedFrame();
  // Looks for bots first, so one on the player's team ends the search before the slots are
  // considered.
  for (auto [entity, bot, owner] : frame.Filter<Bot, PlayerComponent>())
    if (ArePlayersInSameTeam(frame, owner.value, local)) return nullptr;
  for (const auto& slot : GetPlayerTeam(frame, local).slots) {
    if (!slot.filled || slot.player == local) continue;
    const auto* const player = frame.PlayerData<RuntimePlayer>(slot.player);
    // A player whose activateBot is set is passed over as well.
    if (player && !player->activateBot) return player;
  }
  return nullptr;
}

// Without a profile, as may be the case before the login, nobody counts as a friend.
bool IsFriendAlready(const std::string& id) {
  const auto profile = MetaServer::ProfileThatAvailableAfterInitialize();
  return profile && profile->gameInfo.OrEmpty().friends.Find(id);
}

}  // namespace

FriendsRecommendationSystem::FriendsRecommendationSystem(std::shared_ptr<ITimeService> timeService)
    : _timeService(std::move(timeService)) {
  lockstep::SessionRunner::Events()->Subscribe(this, &FriendsRecommendationSystem::OnPlayerDefeated);
}

void FriendsRecommendationSystem::Initialize() {
  _meetings = ReadMeetings();
  // Walks over a separate list of ids, so removing from _meetings doesn't disturb the loop. The
  // stored text stays as it is until the next Save.
  for (const auto& id : GetSortedRecommendations())
    if (IsFriendAlready(id)) _meetings.Remove(id);
}

std::vector<std::string> FriendsRecommendationSystem::GetSortedRecommendations() const {
  std::vector<std::pair<std::string, std::int64_t>> meetings(_meetings.begin(), _meetings.end());
  // The negated time puts the latest first: 300 and 100 become -300 and -100, and -300 sorts
  // ahead. Equal times keep the map's order.
  StableSortBy(meetings, [](const auto& meeting) { return -meeting.second; });
  std::vector<std::string> ids;
  for (auto& [id, ticks] : meetings) ids.push_back(std::move(id));
  return ids;
}

void FriendsRecommendationSystem::AddFriendRecommendation(const std::string& id, std::int64_t ticks) {
  _meetings.Set(id, ticks);
  Save();
}

void FriendsRecommendationSystem::RemoveFriendsRecommendation(const std::string& id) {
  _meetings.Remove(id);
  Save();
}

std::string FriendsRecommendationSystem::CurrentFriendsRecommendationsString() const {
  auto json = nlohmann::ordered_json::object();
  for (const auto& [id, ticks] : _meetings) json[id] = ticks;
  // Writes one compact line. Invalid UTF-8 in an id is replaced, where the default handler would
  // throw.
  return json.dump(-1, ' ', false, nlohmann::ordered_json::error_handler_t::replace);
}

void FriendsRecommendationSystem::OnPlayerDefeated(const simulation::EventOnPlayerDefeated& event) {
  const auto* const ally = FindAlly(*event.session);
  if (!ally || IsFriendAlready(ally->id)) return;
  // The clock's count must be in units of 100 ns since 1970 for the sum to be right.
  AddFriendRecommendation(ally->id,
                          _timeService->GetCurrentUtcTime().time_since_epoch().count() + kTicksUntilUnixEpoch);
}

void FriendsRecommendationSystem::Save() const {
  PlayerPrefs::SetString(KeyOfPlayer(kKey), CurrentFriendsRecommendationsString());
}

}  // namespace game::friends
