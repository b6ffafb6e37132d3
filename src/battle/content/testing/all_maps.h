// The maps on which players fight, for tests that look at each.
#pragma once

#include <string>
#include <vector>

#include "battle/content/battle_content.h"
#include "battle/content/runtime_config_container.h"

namespace game::battle {

inline std::vector<std::string> AllMaps() {
  const auto assets = simulation::LoadBattleContent();
  std::vector<std::string> names;
  for (const auto& map : RuntimeConfigContainerAsset::Of(*assets).maps) names.push_back(map.SceneName(*assets));
  return names;
}

}  // namespace game::battle
