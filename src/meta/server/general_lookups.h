// Generals and their skills as the current profile and configuration have them.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "platform/lockstep/math/fp.h"

namespace protomodel::player {
struct Profile;
}
namespace protomodel::purchase {
enum class Store : std::int32_t;
}

namespace game {

// A general as a battle takes him. Ids are hashes; 0 for none.
struct BattleGeneral {
  struct PassiveSkill {
    std::int32_t idHashcode = 0;
    lockstep::FP modifier;
  };
  std::int32_t idHash = 0;
  std::int32_t level = 0;
  std::array<std::int32_t, 3> skillIds{};
  std::array<PassiveSkill, 2> passiveSkills;
};

// What isn't known is logged and answered with a neutral value: a modifier or level of 1, a general of zeros.
class GeneralLookups {
 public:
  static double GetGeneralSkillLevelModifier(std::string_view id, int level);
  static double GetPassiveSkillLevelModifier(std::string_view id, int level);
  static int GetGeneralSkillLevelsCount(std::string_view id);
  static int GetGeneralPassiveSkillLevelsCount(std::string_view id);

  struct FoundLevel {
    int level = 1;
    bool isFound = false;
  };
  static FoundLevel GetFirstModifiedPassiveSkillLevel(std::string_view id);
  static FoundLevel GetNextPassiveUnlockedLevel(std::string_view id, int currentLevel);  // where the modifier rises

  // Of the selected deck, unless the general is named; of the own profile, unless one is given.
  static BattleGeneral GetGeneral(std::shared_ptr<protomodel::player::Profile> overrideProfile = nullptr,
                                  const std::string& overrideGeneralCardId = {});

  // The store that has issued the receipt of a purchase.
  static protomodel::purchase::Store GetCurrentStoreFromReceipt(const std::string& receipt);
};

}  // namespace game
