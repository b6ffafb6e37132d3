// Battles run for a long time on small devices: once under way, they must need no more memory.
#include "platform/testing/test_allocations.h"
#include "tools/battle/arena.h"

namespace game::simulation {
namespace {

constexpr std::int32_t kWarmTick = 1200;

using BattleMemoryTest = AllocationTest;

TEST_F(BattleMemoryTest, TicksAskForNone) {
  const Arena arena;
  for (const auto* const map : {"Coastlane", "ThreeBridges"}) {
    auto battle = arena.Start({.map = map});
    while (battle.State().Number() < kWarmTick) battle.Advance();
    const auto bytesOfState = battle.BytesOfState();
    for (const auto before = s_allocations; battle.Advance();)
      ASSERT_EQ(s_allocations, before) << map << ", tick " << battle.State().Number();
    EXPECT_GT(battle.State().Number(), 4 * kWarmTick) << map;
    EXPECT_LT(battle.BytesOfState(), 2 * bytesOfState) << map;
  }
}

}  // namespace
}  // namespace game::simulation
