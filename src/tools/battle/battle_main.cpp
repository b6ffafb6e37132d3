#include <iostream>
#include <vector>

#include "tools/battle/battle_program.h"

int main(int count, char** arguments) {
  const std::vector<std::string_view> all(arguments + 1, arguments + count);
  return game::simulation::RunBattleProgram(all, std::cout, std::cerr);
}
