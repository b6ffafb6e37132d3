// Generals and their skills as the current profile and configuration have them.
#pragma once

#include <memory>
#include <string>
#include <string_view>

namespace protomodel::player {
struct Profile;
}

namespace game::simulation {
struct General;
}

namespace game {

// An unknown id is logged and answered with a neutral value: a modifier or level of 1, a general of zeros.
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

  // Returns the selected deck's general unless one is named. It reads the player's own profile unless one is given.
  static simulation::General GetGeneral(std::shared_ptr<protomodel::player::Profile> overrideProfile = nullptr,
                                        const std::string& overrideGeneralCardId = {});
};

}  // namespace game
