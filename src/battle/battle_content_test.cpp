#include "battle/battle_content.h"

#include <gmock/gmock.h>

#include <fstream>

namespace game::simulation {
namespace {

TEST(BattleContentTest, HasNoMistakes) {
  try {
    LoadBattleContent();
  } catch (const std::exception& error) {
    FAIL() << error.what();
  }
}

}  // namespace
}  // namespace game::simulation
