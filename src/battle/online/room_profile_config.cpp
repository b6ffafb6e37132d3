/*
 * Builds the data for entering a room and keeps it in the player's preferences as JSON under one
 * key. For fills in a new record, Save stamps and stores it, and TryLoad returns it while it is
 * fresh enough.
 */
#include "battle/online/room_profile_config.h"

#include "battle/online/relay_access.h"
#include "framework/locators/global_services.h"
#include "framework/time/time_service.h"
#include "net/settings/server_settings.h"
#include "platform/core/format.h"
#include "platform/core/json.h"
#include "platform/storage/player_prefs.h"

namespace game::online {
namespace {

constexpr const char* kKey = "BattleRoom";

std::int64_t Now() { return ToEpochMilli(GlobalServices::Get<ITimeService>()->GetCurrentUtcTime()); }

}  // namespace

RoomProfileConfig RoomProfileConfig::For(std::string playerId, std::string country, battle::BattleMode mode) {
  const auto environment = GlobalServices::Get<Resolver>()->Resolve<ServerSettings>()->Server();
  // Room, MatchmakingRegion and Saved stay at their defaults. Until a matchmaking region is set,
  // Region() gives the fixed one.
  return {.ServerFixedRegion = kRelayRegion,
          .AppVersion = Format("{0}{1}{2}", BattleVersion(), environment, mode),
          .PlayerId = std::move(playerId),
          .Country = std::move(country)};
}

std::optional<RoomProfileConfig> RoomProfileConfig::TryLoad() {
  try {
    auto record = FromJson<RoomProfileConfig>(PlayerPrefs::GetString(kKey));
    if (record.IsValid()) return record;
    Reset();
  } catch (const FormatException&) {
    // There is no record.
  }
  return std::nullopt;
}

void RoomProfileConfig::Reset() { PlayerPrefs::SetString(kKey, ""); }

void RoomProfileConfig::Save() {
  // The stamp has to be set before the record is written, or the stored copy would carry the old
  // time.
  Saved = Now();
  PlayerPrefs::SetString(kKey, ToJson(*this));
}

// The limit is 60 * 1000 = 60000 ms. A record saved at 1000000 is valid up to and including
// 1060000.
bool RoomProfileConfig::IsValid() const { return Saved >= Now() - RoomLifetimeSec * 1000; }

// These names are the keys of the stored record, so renaming one cuts it off from records already
// saved.
void RoomProfileConfig::Visit(Fields& fields) {
  fields("room", Room);
  fields("matchmakingRegion", MatchmakingRegion);
  fields("serverFixedRegion", ServerFixedRegion);
  fields("appVersion", AppVersion);
  fields("playerId", PlayerId);
  fields("country", Country);
  fields("saved", Saved);
}

}  // namespace game::online
