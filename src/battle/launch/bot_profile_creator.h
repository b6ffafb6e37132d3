// Bots as opponents: which one the player meets, and a profile like a person's for it.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "battle/content/bot_complexity_configuration_data.h"
#include "battle/content/room_player_profile.h"

namespace game::launch {

struct BotSettingsContainer {
  static inline bool IsFTUE = false;  // whether the last battle's bot was one for new players
};

struct BotComplexityController {
  struct Choice {
    battle::AssetRefEntityPrototype bot;
    bool isFtue = false;
  };
  // The first necessary bot whose needs are met; else the hardest such bot up to the player's index; else the default.
  static Choice GetBot(const battle::BotComplexityConfigurationData& data, std::int32_t botIndex);
};

struct BotProfileCreator {
  struct Request {
    battle::AssetRefEntityPrototype botPrototype;
    bool isTraining = false;
    protomodel::cards::Nation botNation{};  // NoNation leaves the choice to the creator
    std::vector<std::uint8_t> chosenBotBuildingOrderIndexes;

    // With newly drawn build orders.
    static Request For(battle::AssetRefEntityPrototype botPrototype, bool isTraining,
                       protomodel::cards::Nation botNation = {});
  };

  // A bot of about the player's strength.
  static protomodel::player::Profile CreateBotProfile(const protomodel::player::Profile& playerProfile,
                                                      const protomodel::config::Config& metaConfig,
                                                      const Request& request);
  // Such bots for a battle's empty places. They share their build orders.
  static std::vector<battle::RoomPlayerProfile> GenerateBotProfilesPool(
      const protomodel::player::Profile& playerProfile, const protomodel::config::Config& metaConfig,
      const Request& request, int maxPlayers);

  // A bot's profile for the profile window after the battle.
  static protomodel::player::Profile CreateFakeProfileForBot(const simulation::RuntimePlayer& bot);
};

}  // namespace game::launch
