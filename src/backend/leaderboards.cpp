/*
 * Ranks the accounts that take part in a sprint together with invented rivals, shows a player his
 * part of the list, and mails him his reward when the sprint is over. StatusOf and PayLeaderboards
 * both build the list anew through Rank; no standings are stored. Rivals are computed from hashes
 * of the sprint's id and of their names, so they look the same on each call. The letters that
 * PayLeaderboards writes are also a record: PointsOf reads them back, so that an account still
 * counts in other players' lists after its own round has gone.
 */
#include "backend/leaderboards.h"

#include <algorithm>
#include <cstdlib>
#include <nlohmann/json.hpp>
#include <random>

#include "framework/utils/stable_sort.h"
#include "meta/rules/lists.h"
#include "platform/core/format.h"
#include "platform/core/id_hash.h"
#include "protomodel/clock.h"
#include "protomodel/customization/customization.proto.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/events/sprint.proto.h"
#include "protomodel/leaderboard/event_leaderboard_config.h"
#include "protomodel/leaderboard/leaderboard.proto.h"
#include "protomodel/player/mail/mail.proto.h"

namespace game {
namespace {

using protomodel::events::InGameEvent;
using protomodel::events::SprintConfig;
using protomodel::leaderboard::EventLeaderboardConfig;
using protomodel::leaderboard::LeaderboardMember;
using protomodel::leaderboard::LeaderboardStatus;
using protomodel::player::mail::ParcelType;

// Places count from 0, so the top holds places 0 to 49.
constexpr int kTop = 50;
constexpr int kNeighbours = 5;  // on each side

struct Standing {
  std::vector<LeaderboardMember> members;  // the best first
  int place = -1;                          // of the player
};

// Marks an id as a rival's. RivalProfile cuts it off again to get the name that the hashes are
// made from.
constexpr std::string_view kRival = "rival_";

std::string IconOf(std::string_view rival) { return IdHash(rival) % 2 ? "avatar_soldier" : "avatar_tanker"; }
std::string TagOf(std::string_view rival) { return Format("{0:X8}", static_cast<std::uint32_t>(IdHash(rival))); }

// Gives 75 to 1499. The hash is made unsigned first, so that the remainder can't be negative.
int RatingOf(std::string_view rival) { return 75 + static_cast<int>(static_cast<std::uint32_t>(IdHash(rival)) % 1425); }

// Adds invented players. Their points grow while the sprint runs; at its end one has a few, another all that there are.
void AddRivals(const SprintConfig& sprint, const InGameEvent& event, std::vector<LeaderboardMember>& members) {
  static constexpr const char* kNames[] = {
      "Ironside",  "Falcon",   "NightOwl",  "Marta",     "OldBear", "Quickstep", "Volkov",     "Lumen",
      "Ptarmigan", "Sgt_Bean", "Kestrel",   "Anouk",     "RedFox",  "Halibut",   "Brightley",  "Osprey",
      "Tinker",    "Juniper",  "Longshot",  "Mikkel",    "Dynamo",  "Saltmarsh", "Pathfinder", "Wren",
      "Corporal",  "Sable",    "Thunderer", "Birchwood", "Zofia",   "Marmot",    "Bulwark",    "Ember"};
  // The share of the sprint that is over, from 0 to 1. A lifetime of 0 counts as 1, which avoids a
  // division by zero.
  const double passed = std::clamp(
      static_cast<double>(Now() - event.startTime) / static_cast<double>(std::max<std::int64_t>(event.lifetime, 1)),
      0.0, 1.0);
  // Seeded by the sprint's id, so a rival keeps his strength between calls and for all players.
  // Each name takes the next number in turn: putting a new name in the middle would change the
  // strength of those after it.
  std::mt19937 chance(static_cast<std::uint32_t>(IdHash(event.id)));
  for (const auto* const name : kNames) {
    const double strength = 0.05 + 0.95 * static_cast<double>(chance() % 1000) / 1000;
    LeaderboardMember rival;
    // With a maxProgress of 1000 and a strength of 0.525, a rival has 52 points at the start and
    // 288 halfway through. The threshold is his minimum, so he is on the list from the beginning.
    rival.points =
        std::max(static_cast<int>(sprint.maxProgress * strength * (0.1 + 0.9 * passed)), sprint.thresholdPoints);
    auto& preview = rival.preview.Set();
    preview.id = Format("{0}{1}", kRival, name);
    preview.name = name;
    preview.icon = IconOf(name);
    preview.frame = "frame_plain";
    preview.tag = TagOf(name);
    preview.rating = RatingOf(name);
    members.push_back(std::move(rival));
  }
}

// What the ids of all letters about a sprint begin with. Its start follows.
std::string LettersAbout(std::string_view sprintId) { return Format("leaderboard_{0}_", sprintId); }

// 0 for who hasn't taken part. The same sprint comes back after a while, and begins for each player with a login of
// his: what counts is that round of his which has most time in common with this one. Of those that are over he has
// letters.
int PointsOf(const Player& player, const InGameEvent& sprint) {
  int points = 0;
  std::int64_t longest = 0;
  const auto compare = [&](std::int64_t start, std::int64_t lifetime, int reached) {
    using protomodel::EndOf;
    // The time that both rounds share, 0 or less if they don't overlap. For a sprint from 100 to
    // 200, a round from 150 to 250 shares 50, and one from 0 to 100 shares nothing and is passed
    // over.
    const auto common = std::min(EndOf(start, lifetime), EndOf(sprint.startTime, sprint.lifetime)) -
                        std::max<std::int64_t>(start, sprint.startTime);
    if (common <= longest) return;
    longest = common;
    points = reached;
  };
  if (const auto* const own = FindById(sprint.id, player.profile.eventsCollection.OrEmpty().activeEvents))
    compare(own->startTime, own->lifetime, own->progress);
  const auto letters = LettersAbout(sprint.id);
  const auto& mailbox = player.profile.mailbox.OrEmpty();
  // Letters count in either half of the mailbox.
  for (const auto* const mail : {&mailbox.new_, &mailbox.old})
    for (const auto& [id, letter] : *mail) {
      if (!id.starts_with(letters)) continue;
      // With exceptions off, a message that isn't JSON gives a value that is no object, and the
      // letter is skipped.
      const auto told = nlohmann::json::parse(std::string(letter->message), nullptr, false);
      // The start is read from the end of the letter's id. A letter doesn't hold the lifetime, so
      // that of the given sprint stands in for it.
      if (told.is_object()) compare(std::atoll(id.c_str() + letters.size()), sprint.lifetime, told.value("points", 0));
    }
  return points;
}

Standing Rank(const SprintConfig& sprint, const InGameEvent& event, const Player& player,
              const std::map<std::string, Player>& players) {
  Standing standing;
  auto& members = standing.members;
  for (const auto& [id, other] : players) {
    const int points = PointsOf(other, event);
    // At least 1 point is needed even if the threshold is 0; otherwise each account that never
    // took part would be listed.
    if (other.isDeleted || points < std::max(sprint.thresholdPoints, 1)) continue;
    members.emplace_back();
    members.back().points = points;
    members.back().preview = Preview(other);
  }
  AddRivals(sprint, event, members);
  // Negated to put the most points first. Accounts were added before the rivals, so a stable sort
  // keeps an account ahead of a rival with equal points.
  StableSortBy(members, [](const LeaderboardMember& member) { return -member.points; });
  for (int place = 0; place < std::ssize(members); ++place) {
    members[place].place = place;
    if (members[place].preview->id == player.id) standing.place = place;
  }
  return standing;
}

std::string RewardOf(int place, const EventLeaderboardConfig& leaderboard) {
  // The keys are the last places of each band, counted from 1, while place counts from 0. With
  // keys 1, 3 and 10, place 0 gets the reward of 1, place 2 that of 3 and place 3 that of 10.
  // Place 10 is beyond them all and leaves this at 0.
  int nearest = 0;
  for (const auto& [last, reward] : leaderboard.rewardsByPlace)
    if (last > place && (nearest == 0 || last < nearest)) nearest = last;
  return leaderboard.rewardsByPlace.Get(nearest).OrEmpty().rewards;
}

}  // namespace

LeaderboardStatus StatusOf(const std::string& key, const Player& player, const Config& config,
                           const std::map<std::string, Player>& players) {
  LeaderboardStatus status;
  status.playerPlace = -1;
  // Without a '|' this is the whole key, which then fails the comparison below, as that expects
  // one.
  const auto eventId = key.substr(key.find('|') + 1);
  const auto& sprint = config.sprintEvents.Get(eventId);
  const auto* const event = FindById(eventId, player.profile.eventsCollection.OrEmpty().activeEvents);
  if (!sprint || !event || key != sprint->leaderboardId + "|" + eventId) return status;

  const auto [members, place] = Rank(*sprint, *event, player, players);
  status.playerPlace = place;
  status.playerPoints = event->progress;
  for (const auto& member : members) {
    if (member.place < kTop) status.top[member.place] = member;
    // Place 60 gets 55 to 65, place 2 gets 0 to 7. A member may be both here and in the top.
    if (place >= 0 && std::abs(member.place - place) <= kNeighbours) status.neighborhood[member.place] = member;
  }
  return status;
}

bool IsRival(const std::string& id) { return id.starts_with(kRival); }

std::optional<Profile> RivalProfile(const std::string& id, const Profile& like) {
  if (!IsRival(id)) return std::nullopt;
  const auto name = id.substr(kRival.size());
  // Whatever isn't overwritten below remains as in the profile passed in.
  auto profile = like;
  auto& info = profile.info.Set();
  info.id = id;
  info.name = name;
  info.playerTag = TagOf(name);
  profile.customization.Set().avatars.Set().selected = IconOf(name);
  const int rating = RatingOf(name);
  // Drops the ratings of the other nations, so that the total is that of the one nation set next.
  profile.rating.Clear();
  profile.rating[like.SelectedNation()] = profile.ratingTotalMax = rating;
  auto& games = profile.gameInfo.Set();
  // The numbers have to fit together: a rating of 400 gives 120 won and 76 lost, thus 196 started,
  // and the same 196 for the nation.
  games.battlesWon = 20 + rating / 4;
  games.battlesLost = 10 + rating / 6;
  games.battlesStarted = games.battlesWon + games.battlesLost;
  games.battleStatistics.Set().battleEndedByNation.Clear();
  games.battleStatistics->battleEndedByNation[like.SelectedNation()] = games.battlesStarted;
  return profile;
}

void PayLeaderboards(Player& player, const Config& config, const std::map<std::string, Player>& players) {
  for (const auto& event : player.profile.eventsCollection.OrEmpty().activeEvents) {
    const auto& sprint = config.sprintEvents.Get(event->id);
    const auto& leaderboard = config.leaderboards.Get(sprint.OrEmpty().leaderboardId);
    // A sprint is also over when the config no longer has its event, even if its time isn't up.
    const bool isOver = protomodel::EndOf(event->startTime, event->lifetime) < Now() || !config.events.Find(event->id);
    if (!sprint || !leaderboard || !isOver) continue;
    const auto place = Rank(*sprint, *event, player, players).place;
    if (place < 0) continue;
    // The start makes the id unique to this round, and PointsOf reads it back from there. Another
    // call for the same round writes to the same entry of new letters instead of adding a second.
    const auto id = LettersAbout(event->id) + std::to_string(event->startTime);
    auto& parcel = player.profile.mailbox.Set().new_[id].Set();
    parcel.id = id;
    parcel.timestamp = Now();
    parcel.type = ParcelType::EventLeaderboard;
    parcel.items = RewardOf(place, *leaderboard);
    // PointsOf needs "points" from here once the event is gone. The place is written counting from
    // 0.
    parcel.message =
        nlohmann::json{{"eventId", std::string(event->id)}, {"place", place}, {"points", event->progress}}.dump();
  }
}

}  // namespace game
