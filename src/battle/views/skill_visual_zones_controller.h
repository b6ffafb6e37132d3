// Keeps a zone on the ground wherever a general's skill acts, for all players.
#pragma once

#include <map>
#include <utility>
#include <vector>

#include "battle/views/skill_visual_zone.h"

namespace game::simulation {
struct SkillState;
}

namespace game::views {

class SkillVisualZonesController final : public Component {
 protected:
  void OnFrame() override;

 private:
  using Zones = std::vector<Ref<BaseSkillVisualZone>>;

  void ProcessSkill(const lockstep::Session& game, lockstep::PlayerRef player, const simulation::SkillState& state);
  void FindSkillZoneInput(const lockstep::Frame& frame, lockstep::PlayerRef player, const simulation::SkillState& state,
                          const simulation::SkillData& data);
  // Hides the zones whose position is gone, and leaves only the positions that have no zone yet.
  void MatchPositions(Zones& zones);
  Ref<BaseSkillVisualZone> GetTemplate(const simulation::SkillData& data);

  std::map<std::pair<int, int>, Zones> _activeZones;  // by player and skill
  std::map<int, Ref<BaseSkillVisualZone>> _loadedTemplates;
  std::vector<simulation::SkillInput> _positions;
  std::int32_t _shownTick = -1;
};

}  // namespace game::views
