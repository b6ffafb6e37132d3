// Gives a bot what a player would own: cards with their levels, a deck that serves its build order, a general and
// buildings.
#pragma once

#include <cstdint>

#include "battle/content/bot_build_orders.h"
#include "battle/content/bot_strength.h"

namespace protomodel::cards {
struct CardConfig;
}
namespace protomodel::config {
struct Config;
}
namespace protomodel::player {
struct Profile;
}

namespace game::launch {

// Draws the levels of one deck's cards. They scatter around the level for the rating, and their average is steered back
// to it.
class BotCardLevelGenerator {
 public:
  struct Levels {
    std::int32_t level = 0;
    std::int32_t subLevel = 0;
    std::int32_t masteryLevel = 0;
  };

  // The configuration must outlive the generator.
  BotCardLevelGenerator(std::int32_t rating, const protomodel::config::Config& metaConfig);
  Levels GetRandomLevel(const protomodel::cards::CardConfig& card);

 private:
  float DrawOffset() const;

  const protomodel::config::Config& _metaConfig;
  const battle::BotStrength _strength;
  float _sumLevel = 0;
  std::int32_t _cardsCount = 0;
};

struct BotDeckGenerator {
  struct Request {
    battle::BuildOrders buildOrders;
    std::int32_t deckSize = 0;  // see CalculateBotDeckSize
    std::int64_t nowMilli = 0;  // only cards that are available then are drawn
  };

  // The bot's profile must have its nation and its rating.
  static void Generate(protomodel::player::Profile& botProfile, const protomodel::config::Config& metaConfig,
                       const Request& request);

  // The prototype's own size where it has one. Otherwise a full deck, but in the first league one of about the player's
  // size. At least 1.
  static std::int32_t CalculateBotDeckSize(const protomodel::player::Profile& playerProfile,
                                           const protomodel::config::Config& metaConfig, std::int32_t prototypeDeckSize,
                                           bool isFirstBattleCompleted);
};

}  // namespace game::launch
