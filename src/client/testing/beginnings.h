// Beginnings of the tests that go wherever a player may.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <string>
#include <vector>

namespace game {

struct Beginning {
  std::string player;
  bool isPhone = false;
};

// All of them when a developer has set the environment variable, which asks for a long run.
inline std::vector<Beginning> Beginnings(const char* variable) {
  if (!std::getenv(variable)) return {{"veteran"}, {"climber", true}};
  return {{"recruit"},       {"climber", true}, {"veteran"},       {"returning", true},
          {"recruit", true}, {"climber"},       {"veteran", true}, {"returning"}};
}

inline std::string PlayerAndDevice(const ::testing::TestParamInfo<Beginning>& run) {
  return run.param.player + (run.param.isPhone ? "Phone" : "Desktop");
}

}  // namespace game
