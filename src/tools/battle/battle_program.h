// The program game_battle: fights battles without a screen and tells how they went. "--help" lists its options.
#pragma once

#include <iosfwd>
#include <span>
#include <string_view>

namespace game::simulation {

// The exit code: 1 when the options, the content or a replay were refused, and when a battle has logged an error.
int RunBattleProgram(std::span<const std::string_view> arguments, std::ostream& out, std::ostream& errors);

}  // namespace game::simulation
