// The list of bots, with the players that each of them is for.
#pragma once

#include <string>
#include <vector>

#include "simulation/model/engine.h"

namespace game::simulation {
struct Need;
}

namespace game::battle {

using AssetRefEntityPrototype = lockstep::AssetRef<lockstep::EntityPrototype>;

struct BotComplexity {
  AssetRefEntityPrototype bot;
  std::vector<lockstep::AssetRef<simulation::Need>> needAssets;  // all must be met

  std::vector<simulation::Need> Needs(const lockstep::AssetDatabase& assets) const;
  void Visit(Fields& fields);
};

struct BotComplexityConfigurationData {
  std::vector<BotComplexity> settings;               // the first whose needs are met goes before all others
  std::vector<BotComplexity> dynamicComplexityBots;  // by the player's bot index, from the easiest on
  AssetRefEntityPrototype defaultBot;
  AssetRefEntityPrototype hardTutorialBot;
  AssetRefEntityPrototype softTutorialBot;

  // All that players may meet outside the tutorial.
  std::vector<AssetRefEntityPrototype> Opponents() const;
  void Visit(Fields& fields);
};

// Names for bots, as notes for content editors.
struct BotListData : lockstep::Asset {
  struct Element {
    std::string name;
    AssetRefEntityPrototype prototype;
    void Visit(Fields& fields);
  };
  std::vector<Element> bots;
  void Visit(Fields& fields);
};

}  // namespace game::battle
