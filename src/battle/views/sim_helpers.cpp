/*
 * Answers questions about the running session: the time from the predicted frame, the local
 * player's resources from the verified one, and skill assets by their id. Absence is part of the
 * answers, as 0, nullopt or null.
 */
#include "battle/views/sim_helpers.h"

#include <cmath>

#include "battle/contracts/owner_type.h"
#include "battle/views/view_helpers.h"
#include "platform/lockstep_view/session_runner.h"
#include "simulation/economy/player_state.h"
#include "simulation/economy/resource_system.h"
#include "simulation/skills/skill_data.h"

namespace game::views {
namespace {

// Serves both skill lists, whose entries share the connector and asset reference fields. The id is
// hashed once and compared by hash; the first match wins.
template <class Infos>
auto FindSkill(const lockstep::AssetDatabase& assets, const Infos& infos, std::string_view id) {
  const auto hash = simulation::IdHashcode::Parse(id);
  const auto found =
      std::ranges::find_if(infos, [&](const auto& info) { return info.skillConnector.idHashcode == hash; });
  return found == infos.end() ? nullptr : assets.Find(found->refSkillData);
}

}  // namespace

int SimRunnerExtensions::GetTimeInBattleInSeconds(Ref<lockstep::SessionRunner> runner) {
  if (!runner || !runner->IsRunning()) return 0;
  // 61.2 seconds become 62.
  return static_cast<int>(std::ceil(ToFloat(runner->Game().PredictedFrame().GameTime())));
}

std::optional<int> SimPlayerDataHelper::TryGetPlayerResourceAmount(PriceResource resourceType) {
  const auto* const game = RunningGame();
  const auto* const state =
      game ? simulation::TryGetPlayerState(game->VerifiedFrame(), battle::LocalPlayerOf(*game)) : nullptr;
  if (!state) return std::nullopt;
  switch (resourceType) {
    // This is the room left below the maximum, not the points themselves: a maximum of 10 with 7
    // points gives 3.
    case PriceResource::TEAM_POINTS: return state->teamPointsMax - state->teamPoints;
    // Rounded down so that a fraction can't pay for anything: 4.9 counts as 4 and doesn't cover a
    // price of 5.
    case PriceResource::SUPPLY: return static_cast<int>(std::floor(lockstep::ToDouble(state->supply)));
    case PriceResource::AMMO: return 0;
    default: throw ArgumentOutOfRangeException("resourceType");
  }
}

// Without a player state the answer is false even for an amount of 0. AMMO is reported as 0, so it
// covers no positive amount.
bool SimPlayerDataHelper::HasEnoughResources(int amount, PriceResource resourceType) {
  const auto available = TryGetPlayerResourceAmount(resourceType);
  return available && *available >= amount;
}

const simulation::SkillData* SkillsContainerAssetExtension::TryGetSkillData(
    const lockstep::AssetDatabase& assets, const simulation::SkillsContainer& container, std::string_view skillId) {
  return FindSkill(assets, container.info, skillId);
}

const simulation::SkillPassiveData* SkillsContainerAssetExtension::TryGetPassiveSkillData(
    const lockstep::AssetDatabase& assets, const simulation::SkillsContainer& container,
    std::string_view passiveSkillId) {
  return FindSkill(assets, container.passiveSkillInfo, passiveSkillId);
}

}  // namespace game::views
