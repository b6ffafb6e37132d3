// The table of what each mastery level adds to a unit, and the screen that shows it.
#pragma once

#include <string>
#include <vector>

#include "features/mastery/parameter_rows.h"
#include "framework/state_machine/state_machine.h"

namespace game {
class ContainerBuilder;
}

namespace game::mastery {

// A gain of one level: the value before it, and the difference.
struct MasteryGain {
  UnitParameter Type{};
  double BaseValue = 0;
  double Increment = 0;
  bool operator==(const MasteryGain&) const = default;
};
struct MasteryLevelGains {
  int Level = 0;
  std::vector<MasteryGain> Gains;  // two, of which some may be empty
  bool operator==(const MasteryLevelGains&) const = default;
};

// For the unit's own values, whatever its level is.
std::vector<MasteryLevelGains> GetMasteryProgression(const CombatValues& base, const CardConfig& card);

struct MasteryProgressionStatePayload {
  std::string CardId;
  int CardMasteryLevel = 0;
};

class IMasteryProgressionState : public Implements<IStateController<MasteryProgressionStatePayload>> {};

void RegisterMasteryProgression(ContainerBuilder& builder);

}  // namespace game::mastery
