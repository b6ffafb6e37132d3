// Part of every test program and benchmark. It begins at noon of a Wednesday in the middle of a season, whatever day it
// is, and so does the time of the programs that it starts. None of them asks for the developer's keyring, or writes
// into it.
#include <chrono>
#include <cstdlib>
#include <string>

namespace game {

[[maybe_unused]] const bool s_beginsOnItsDay = [] {
  using namespace std::chrono;
  constexpr auto kBeginning = sys_days(2027y / 2 / 24) + 12h;
  const auto shift = floor<seconds>(kBeginning - system_clock::now());
  setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", /*replace=*/1);
  return setenv("GAME_CLOCK_SHIFT", std::to_string(shift.count()).c_str(), /*replace=*/0) == 0;
}();

}  // namespace game
