// The ways to the menu's screens, for tests that don't care how a player gets there.
#pragma once

#include <set>
#include <string>
#include <utility>
#include <vector>

#include "framework/state_machine/state_machine.h"

namespace game {

// Each with its name, about this unit, general, skin and map. Popups of the lobby are among them while they are due.
std::vector<std::pair<std::string, InstructionPtr>> Screens(const std::string& card, const std::string& general,
                                                            const std::string& skin, const std::string& map);

// Goes to one that hasn't been visited, and gives its name; empty when all have been. Popups that have been seen are no
// longer among them.
std::string GoToNextScreen(std::set<std::string>& visited);

}  // namespace game
