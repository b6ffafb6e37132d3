// The ways to the menu's screens, for tests that don't care how a player gets there.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "framework/state_machine/state_machine.h"

namespace game {

// Each with its name, about this unit, general, skin and map. Popups of the lobby are among them while they are due.
std::vector<std::pair<std::string, InstructionPtr>> Screens(const std::string& card, const std::string& general,
                                                            const std::string& skin, const std::string& map);

}  // namespace game
