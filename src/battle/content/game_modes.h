// Game modes, which change the rules of their battles by sets of modifiers.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "simulation/model/battle_modifiers.h"

namespace game::battle {

struct BattleModifierCollections {
  simulation::GlobalBattleModifiers Modifiers;
  std::string Key;
  void Visit(Fields& fields);
};

class GameModes {
 public:
  static constexpr const char* AddressedKey = "BattleModesConfig";  // also the name of the file

  // The default modifiers, with those of the first mode of that key merged into them.
  simulation::GlobalBattleModifiers GetMode(std::string_view key) const;
  const BattleModifierCollections* FindMode(std::string_view key) const;  // null for an unknown key
  const std::vector<BattleModifierCollections>& All() const { return _battleModes; }
  void Visit(Fields& fields);

 private:
  simulation::GlobalBattleModifiers _defaultMode;
  std::vector<BattleModifierCollections> _battleModes;
};

}  // namespace game::battle
