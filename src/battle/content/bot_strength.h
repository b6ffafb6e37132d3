// The strength of bots. The device that makes them for a room and those that meet them there go by the same figures.
#pragma once

#include <cstdint>
#include <span>

namespace protomodel::config {
struct Config;
}
namespace game::lockstep {
class AssetDatabase;
}

namespace game::battle {

struct RoomPlayerProfile;

// The strength of a bot of some rating.
struct BotStrength {
  static constexpr float kVariance = 2;             // levels by which a card may differ from the average
  static constexpr float kRatingVariance = 0.05f;   // the part of a player's rating by which his bots' may differ
  static constexpr int kMostLevelsBelowNation = 3;  // of the general

  double level = 0;  // of its cards, on average
  double masteryLevel = 0;
  double buildingLevel = 0;  // of its nation; the fraction is the chance of one level more

  static BotStrength For(std::int32_t rating, const protomodel::config::Config& config);
};

// Whether one of these players could have made the bot. A bot from another device must be asked first: it may be an
// ally.
bool IsPossibleBot(const RoomPlayerProfile& bot, std::span<const RoomPlayerProfile> players,
                   const protomodel::config::Config& config, const lockstep::AssetDatabase& assets);

}  // namespace game::battle
