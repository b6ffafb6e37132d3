// Short questions that screens and analytics ask about the running battle.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "framework/utils/enums.h"
#include "platform/scene/ref.h"

namespace game::lockstep {
class AssetDatabase;
class SessionRunner;
}  // namespace game::lockstep
namespace game::simulation {
struct SkillData;
struct SkillPassiveData;
struct SkillsContainer;
}  // namespace game::simulation

namespace game::views {

// Where a view stands between its entity's first tick and its own end.
enum class ManualDestroyEntityStatus : std::uint8_t {
  None = 1,
  Initialized = 2,
  SimDestroyEventReceived = 4,
  DeathEventReceived = 8,
  AwaitingDestroy = 12,
  Destroyed = 16,
};
constexpr bool IsFlags(ManualDestroyEntityStatus) { return true; }

enum class PriceResource : std::uint8_t { UNDEFINED, SUPPLY, AMMO, TEAM_POINTS };

struct SimRunnerExtensions {
  // Rounded up; 0 without a running battle.
  static int GetTimeInBattleInSeconds(Ref<lockstep::SessionRunner> runner);
};

struct SimPlayerDataHelper {
  // The local player's amount; nullopt outside a battle. Raises an error for UNDEFINED.
  static std::optional<int> TryGetPlayerResourceAmount(PriceResource resourceType);
  static bool HasEnoughResources(int amount, PriceResource resourceType);
};

// Null for an id that the container doesn't list.
struct SkillsContainerAssetExtension {
  static const simulation::SkillData* TryGetSkillData(const lockstep::AssetDatabase& assets,
                                                      const simulation::SkillsContainer& container,
                                                      std::string_view skillId);
  static const simulation::SkillPassiveData* TryGetPassiveSkillData(const lockstep::AssetDatabase& assets,
                                                                    const simulation::SkillsContainer& container,
                                                                    std::string_view passiveSkillId);
};

}  // namespace game::views
