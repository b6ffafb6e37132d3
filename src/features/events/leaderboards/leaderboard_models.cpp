/*
 * Turns the last known status of a leaderboard, the configuration and the profile into models for
 * the pages. CreateLeaderboardModel merges the status into one ordered list of rows. The creator
 * finds the configuration by the sprint's id and reads statuses from the storage, asking the
 * server only when none is stored. Statuses count places from 0, and the models add 1.
 */
#include "features/events/leaderboards/leaderboard_models.h"

#include <algorithm>
#include <map>

#include "framework/logging/log_manager.h"
#include "meta/items/item_parser.h"
#include "meta/rules/lists.h"
#include "meta/rules/profile_preview.h"
#include "protomodel/clock.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/events/sprint.proto.h"
#include "protomodel/player/profile_preview.h"

namespace game::events {
namespace {

using protomodel::leaderboard::LeaderboardMember;

const LoggerOf<LeaderboardModelCreator> s_log;

// The place stays counted from 0 here, like those of the backend's members, since the caller adds
// 1 to all alike.
LeaderboardMember OwnMember(const LeaderboardStatus& status, const Profile& profile) {
  LeaderboardMember member;
  member.place = status.playerPlace;
  member.points = status.playerPoints;
  member.preview = PreviewOf(profile, protomodel::SynchronizedNow());
  return member;
}

}  // namespace

LeaderboardModel CreateLeaderboardModel(int eventPoints, int thresholdPoints, const LeaderboardStatus& status,
                                        const Profile& profile) {
  // The map sorts by place and holds each place once. A top of 0, 1, 2 and neighbours 2, 3, 4 give
  // five rows. Emplace keeps what is there already, so the neighbourhood's entry wins for place 2.
  std::map<int, std::shared_ptr<const LeaderboardMember>> members;
  for (const auto* const part : {&status.neighborhood, &status.top})
    for (const auto& [place, member] : *part) members.emplace(place, member.Hold());
  // Place 0 is the first place and counts as valid; a negative one means that the player isn't on
  // the leaderboard.
  if (status.playerPlace >= 0 && !members.contains(status.playerPlace))
    members[status.playerPlace] = std::make_shared<LeaderboardMember>(OwnMember(status, profile));

  LeaderboardModel model;
  // Never negative: with a threshold of 100, 130 points leave 0 to gain.
  model.RemainPointsToParticipate = std::max(0, thresholdPoints - eventPoints);
  for (const auto& [place, member] : members) {
    const auto preview = member->preview.Hold();
    if (!preview) continue;
    const bool isMine = preview->Id() == profile.Id();
    // The index is a position in the list and not a place, as there may be gaps and members
    // without a preview are skipped. With rows for places 0, 1, 2 and 50, the player at 50 has
    // index 3 and is shown as 51. It must be taken before the row is added.
    if (isMine) model.MyPlayerIndex = static_cast<int>(model.Places.size());
    model.Places.emplace_back(PlayerPlaceModel{place + 1, member->points, preview, isMine});
  }
  return model;
}

TournamentInfoPlayerPlaceModel LeaderboardModelCreator::CreatePlayerPlace(const std::string& sprintId) const {
  const auto configs = _configs.TryGetLeaderboardConfigs(sprintId);
  if (!configs) return {};
  const auto profile = _getProfile();
  const auto* const event = FindById(sprintId, profile->eventsCollection.OrEmpty().activeEvents);
  const auto status = _storage->TryGetLastStatus(configs->Key());
  // No status and a playerPlace of -1 both give 0, which stands for no place. An event that isn't
  // active counts as 0 points.
  return {.Place = status ? status->playerPlace + 1 : 0,
          .RemainingPoints = std::max(configs->sprint->thresholdPoints - (event ? event->progress : 0), 0)};
}

RewardItems LeaderboardModelCreator::CreatePreviewRewards(const std::string& sprintId) const {
  const auto configs = _configs.TryGetLeaderboardConfigs(sprintId);
  if (!configs) return {};
  const auto items = ItemParser::Parse(configs->leaderboard->previewRewards, *_getConfig());
  return {items.begin(), items.end()};
}

Task<LeaderboardStatus> LeaderboardModelCreator::GetLeaderboardStatus(LeaderboardConfigFacade::Configs configs) const {
  const auto key = configs.Key();
  if (auto status = _storage->TryGetLastStatus(key)) co_return std::move(*status);
  s_log.Information("Doesn't have cached leaderboard status. Going to update from server");
  co_await _checker->UpdateFromServer();  // Whoever hears of a refresh loads this page anew, which would ask again.
  // The update's result is read back from the storage under the same key, so a refresh that
  // brought nothing for this leaderboard ends up below.
  if (auto status = _storage->TryGetLastStatus(key)) co_return std::move(*status);
  s_log.Warning("Failed to update leaderboard status for key: {0}", key.ToString());
  LeaderboardStatus nobody;
  // With -1 no own row is made for the player. This stand-by status isn't stored here, so a later
  // call asks the server again if there is still none.
  nobody.playerPlace = -1;
  co_return nobody;
}

}  // namespace game::events
