/*
 * Keeps one cached profile per id, and the index of the local player's, which is -1 or 0. Both
 * CacheProfile overloads end in the same step that replaces or appends an entry, and the refill
 * with bots goes through it too. Participants have to be cached before the refill, since it counts
 * each team's members to find the empty places.
 */
#include "battle/contracts/battle_profile_holder.h"

#include <algorithm>

#include "battle/contracts/battle_mode_provider.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"

namespace game::battle {
namespace {

const LoggerOf<BattleProfileHolder> s_log;

}  // namespace

RoomPlayerProfile MakeBattleProfile(const protomodel::player::Profile& profile,
                                    const protomodel::config::Config& config) {
  std::shared_ptr<IFeatureFlags> featureFlags;
  GlobalServices::TryGet(featureFlags);
  RoomPlayerProfile made;
  made.Fill(profile, config, featureFlags.get());
  return made;
}

std::shared_ptr<IBattleProfileData> BattleProfileHolder::PlayerProfile() const {
  // The sign is tested before the cast, since -1 as a size_t would be a huge index.
  return _playerProfileIndex < 0 ? nullptr : _cachedBattleProfiles[static_cast<std::size_t>(_playerProfileIndex)];
}

void BattleProfileHolder::CacheProfile(std::shared_ptr<IBattleProfileData> profile, bool isPlayer) {
  auto place = std::ranges::find(_cachedBattleProfiles, profile->id, &IBattleProfileData::id);
  if (place == _cachedBattleProfiles.end()) {
    place = _cachedBattleProfiles.insert(place, std::move(profile));
  } else {
    s_log.Information("Updated {0} in Cache. teamIndex {1}", profile->id, int{profile->teamIdx});
    *place = std::move(profile);
  }
  if (!isPlayer) return;
  // Moves the player's entry to the front and shifts those before it back by one: A, B, P becomes
  // P, A, B. Other profiles are appended or replaced in place, so index 0 stays right.
  std::rotate(_cachedBattleProfiles.begin(), place, place + 1);
  _playerProfileIndex = 0;
}

int BattleProfileHolder::IndexOf(std::string_view id) const {
  const auto found = std::ranges::find(_cachedBattleProfiles, id, &IBattleProfileData::id);
  return found == _cachedBattleProfiles.end() ? -1 : static_cast<int>(found - _cachedBattleProfiles.begin());
}

std::shared_ptr<IBattleProfileData> BattleProfileHolder::CacheProfile(const protomodel::player::Profile& profile,
                                                                      const protomodel::config::Config& config,
                                                                      std::uint8_t teamIndex, bool isPlayer) {
  auto made = std::make_shared<RoomPlayerProfile>(MakeBattleProfile(profile, config));
  made->teamIdx = teamIndex;
  CacheProfile(made, isPlayer);
  return made;
}

void BattleProfileHolder::ClearCachedProfiles() {
  _cachedBattleProfiles.clear();
  _playerProfileIndex = -1;
}

void BattleProfileHolder::RefillCachedProfilesWithBots(const BattleModeProvider& provider) {
  // One iterator serves all teams, so no pool entry is used twice in a refill.
  auto next = _botProfilesPool.begin();
  for (std::uint8_t team = 1; team <= provider.TeamCount(); ++team) {
    auto members = std::ranges::count(_cachedBattleProfiles, team, &IBattleProfileData::teamIdx);
    // With three places and one member, two bots join.
    for (; members < provider.GetPlayersPerTeam() && next != _botProfilesPool.end(); ++members) {
      // The copy takes the team number, which leaves the pool unchanged for the next refill.
      auto bot = std::make_shared<RoomPlayerProfile>(*next++);
      bot->teamIdx = team;
      CacheProfile(std::move(bot), false);
    }
  }
}

}  // namespace game::battle
