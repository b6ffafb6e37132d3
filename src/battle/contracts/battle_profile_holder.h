// The participants of a battle, and the bots that may fill its empty places. It is a battle service.
#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "battle/content/room_player_profile.h"
#include "framework/locators/battle_services.h"

namespace game::battle {

class BattleModeProvider;

using BattleProfiles = std::vector<std::shared_ptr<IBattleProfileData>>;

class BattleProfileHolder final : public Implements<IBattleService> {
 public:
  // The local player's comes first, the others in the order in which they were first cached.
  const BattleProfiles& CachedBattleProfiles() const { return _cachedBattleProfiles; }
  std::shared_ptr<IBattleProfileData> PlayerProfile() const;  // null until the local player is cached
  int PlayerIndex() const { return _playerProfileIndex; }     // -1 likewise
  int IndexOf(std::string_view id) const;                     // -1 for nobody's id

  // A profile with a known id takes the old one's place.
  void CacheProfile(std::shared_ptr<IBattleProfileData> profile, bool isPlayer);
  std::shared_ptr<IBattleProfileData> CacheProfile(const protomodel::player::Profile& profile,
                                                   const protomodel::config::Config& config, std::uint8_t teamIndex,
                                                   bool isPlayer);
  void ClearCachedProfiles();  // the bots' pool stays

  // In a room, all players use the pool of its master.
  const std::vector<RoomPlayerProfile>& BotProfilesPool() const { return _botProfilesPool; }
  void SetBotProfilesPool(std::vector<RoomPlayerProfile> pool) { _botProfilesPool = std::move(pool); }
  // Fills team 1, then team 2, for as long as the pool lasts.
  void RefillCachedProfilesWithBots(const BattleModeProvider& provider);

 private:
  BattleProfiles _cachedBattleProfiles;
  int _playerProfileIndex = -1;
  std::vector<RoomPlayerProfile> _botProfilesPool;
};

// The battle profile of a meta profile, under the feature flags that are on now.
RoomPlayerProfile MakeBattleProfile(const protomodel::player::Profile& profile,
                                    const protomodel::config::Config& config);

}  // namespace game::battle
