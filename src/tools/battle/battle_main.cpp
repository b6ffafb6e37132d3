/*
 * Hands the arguments after the program's own name to RunBattleProgram, once an ErrorLog has taken
 * over the log.
 */
#include <iostream>
#include <vector>

#include "tools/battle/battle_program.h"
#include "tools/battle/error_log.h"

int main(int count, char** arguments) {
  game::LogManager::SetImplementation(game::New<game::simulation::ErrorLog>());
  const std::vector<std::string_view> all(arguments + 1, arguments + count);
  return game::simulation::RunBattleProgram(all, std::cout, std::cerr);
}
