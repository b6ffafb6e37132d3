/*
 * Checks which sections a dump has under various flags and what some of their lines look like. The
 * tests share a fixture that starts a battle and advances it once, and they compare titles,
 * patterns or the difference of two dumps.
 */
#include "simulation/model/frame_dump.h"

#include <gmock/gmock.h>

#include <sstream>

#include "platform/lockstep/dump.h"
#include "simulation/testing/test_battle.h"

namespace game::simulation {
namespace {

using ::testing::ContainsRegex;
using ::testing::HasSubstr;

class FrameDumpTest : public ::testing::Test {
 protected:
  // One tick makes this frame 1. Of the two players only player 1 sends data, so player 0 is
  // missing from the dump.
  FrameDumpTest() { _simulation.Advance(_frame, std::vector{test::PlayerDataOf(1, test::MakePlayer(2))}); }
  // Takes a plain number, so that tests can add flags up.
  std::string Dump(std::int32_t flags) const { return DumpFrame(_frame, static_cast<DumpFlags>(flags)); }

  // Has to be declared before the frame, which is built from it; members are initialised in this
  // order.
  Simulation _simulation{std::make_shared<BattleRules>(test::LoadAssets()), {2, ToBytes(test::MakeConfig())}};
  Frame _frame{_simulation};
};

TEST_F(FrameDumpTest, HoldsTheSectionsThatWereAskedFor) {
  // The expected titles are joined without line breaks. The second case adds up every flag that
  // removes a section, and only globals and entities remain.
  const std::pair<std::int32_t, const char*> cases[] = {
      {0,
       "#### FRAME DUMP FOR 1 IsVerified=True ####"
       "# SimulationConfig# RuntimeConfig# SessionConfig# PLAYERS# GLOBALS# ENTITIES# DYNAMICDB# HEAP"},
      {2 + 8 + 16 + 32 + 64 + 1, "#### FRAME DUMP FOR 1 IsVerified=True ##### GLOBALS# ENTITIES"},
      {2 + 16 + 1024 + 2048 + 1,
       "#### FRAME DUMP FOR 1 ##### RuntimeConfig# PLAYERS# GLOBALS# ENTITIES# ASSETDB CHECKSUMS# DYNAMICDB"},
  };
  for (const auto& [flags, expected] : cases) {
    std::istringstream lines(Dump(flags));
    std::string titles;
    // The space after # matters: lines of asset checksums begin with # and a digit, and must not
    // count as titles.
    for (std::string line; std::getline(lines, line);)
      if (line.starts_with("# ") || line.starts_with("####")) titles += line;
    EXPECT_EQ(titles, expected) << flags;
  }
  EXPECT_THAT(Dump(1), HasSubstr("\n# PLAYERS\n[1] {\"id\":"));
  EXPECT_THAT(Dump(1 + 256 + 512), ContainsRegex("\n0.1 [A-Za-z0-9]+ \\{[0-9A-F]+\\} [0-9A-F]{16}\n"));
  EXPECT_THAT(Dump(1 + 1024), ContainsRegex("\n#[0-9A-F]{16} Squads/Rifles: [0-9A-F]{16}\n"));
}

TEST_F(FrameDumpTest, HeapShowsWhatNoRecordDoes) {
  const auto before = Dump(0);
  // Drawing a number changes nothing but the generator, so the first difference must be a line of
  // the heap.
  _frame.Rng().Next();
  EXPECT_THAT(lockstep::CompareDumps(before, Dump(0)), ContainsRegex("^- [0-9A-F]{8} \\{[0-9A-F]{64}\\}\n\\+ "));
}

}  // namespace
}  // namespace game::simulation
