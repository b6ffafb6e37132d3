// Settings that say which details of a card's growth go to the log. The whole program shares these switches, and each
// run begins with all of them off.
#pragma once

#include <cstdint>

#include "simulation/model/flags.h"

namespace game {

struct MasteryLogsSettings {
  static inline bool IsMasteryLogsEnabled = false;
  static void ToggleEnabledState() { IsMasteryLogsEnabled = !IsMasteryLogsEnabled; }
};

enum class LogsType : std::uint8_t {
  None = 0,
  Mastery = 1,
  GeneralSkills = 2,
  GeneralPassiveSkills = 4,
  GeneralAllSkills = GeneralSkills | GeneralPassiveSkills,
};
constexpr bool IsFlags(LogsType) { return true; }

class GeneralSkillsLogsSettings {
 public:
  static LogsType SkillLogsType() { return s_type; }
  static void SetLogsType(LogsType type) { s_type = simulation::operator|(s_type, type); }  // adds to the others
  static void DisableLogs() { s_type = simulation::operator&(s_type, LogsType::Mastery); }  // of skills

 private:
  static inline LogsType s_type{};
};

}  // namespace game
