// Brings what a battle will show into memory before it starts.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "battle/contracts/battle_profile_holder.h"
#include "platform/tasks/task.h"

namespace game::simulation {
struct EntityPrewarmConfig;
}

namespace game::session {

struct BattleResourcesLoadUtils {
  using CardLabels = std::map<std::string, int>;

  // Loads the templates of the battle content's views that have one of the labels, or all of them. The labels of a view
  // are the parts of its path. They stay until Release; unless `additive`, an earlier preload must have been released.
  static Task<> PreloadAssets(std::vector<std::string> labels, bool additive, bool assetShouldContainAllLabels);
  static void Release();

  // Fills the pools of entity views for the participants' nations and cards. The prewarm configuration may be null.
  static Task<> PreloadAndWarmup(battle::BattleProfiles players,
                                 const simulation::EntityPrewarmConfig* additivePrewarmConfig, bool isTutorial);
  // Counts each known card of the deck, and adds the squads of the general's skills that aren't counted yet.
  static void CollectCardsLabels(const std::vector<std::string>& deck, const std::string& generalId, CardLabels& cards);
};

}  // namespace game::session
