// The player's progress before the battle and now: on the rating road, in the battle pass, in the daily quests
// and in the sprints that count battles.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/core/object.h"
#include "platform/scene/ref.h"

namespace protomodel::battlepass {
struct BattlePass;
struct BattlePassConfig;
}  // namespace protomodel::battlepass
namespace protomodel::events {
struct SprintConfig;
}
namespace protomodel::player {
struct Profile;
}

namespace game {
class IFeatureControlSystem;
class Sprite;
}  // namespace game

namespace game::game_over {

struct Progress {
  int value = 0;
  int maximum = 0;  // 0 when there is none
  int level = 0;    // for values that begin anew at each level

  bool operator==(const Progress&) const = default;
};

// All that one bar shows.
struct Progression {
  std::string id;
  std::string title;
  Ref<Sprite> icon;  // may be null
  Progress before;
  Progress now;
  int rewardsAmount = 0;  // that wait to be collected
};

Progress BattlePassProgress(const protomodel::battlepass::BattlePass& pass,
                            const protomodel::battlepass::BattlePassConfig& season);
// Towards the lowest threshold that isn't passed, or the last one. The sprint's first threshold is never the target.
Progress SprintProgress(int points, const protomodel::events::SprintConfig& sprint);

// From the given profile to the current one, with the most rewards waiting first.
std::vector<Progression> CalculateProgressions(const protomodel::player::Profile& before,
                                               IFeatureControlSystem& features);

}  // namespace game::game_over
