// Battles run for a long time on small devices: once warm, they must need no more memory.
#include <gtest/gtest.h>
#include <malloc.h>

#include <cstdint>
#include <cstdlib>
#include <new>

#include "battle/battle_content.h"
#include "battle/local_battle.h"

namespace {
// Counts calls of operator new and is never lowered, so a tick that allocates and frees again
// still shows.
std::int64_t s_allocations = 0;
// Bytes held now: raised by new, lowered by delete.
std::int64_t s_bytes = 0;
}  // namespace

// Counts the usable size of the block, not the requested one, because delete can ask for the same
// figure again without a stored size. A failed malloc adds 0 bytes, but still counts as a call.
void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
  void* const memory = std::malloc(size);
  ++s_allocations;
  s_bytes += static_cast<std::int64_t>(malloc_usable_size(memory));
  return memory;
}
// The standard array forms forward to this one by default, so they are counted too.
void* operator new(std::size_t size) {
  if (void* const memory = operator new(size, std::nothrow)) return memory;
  throw std::bad_alloc();
}
// Null is allowed: its usable size is 0 and free ignores it. The size is read before the block is
// freed.
void operator delete(void* memory) noexcept {
  s_bytes -= static_cast<std::int64_t>(malloc_usable_size(memory));
  std::free(memory);
}
void operator delete(void* memory, std::size_t) noexcept { operator delete(memory); }

namespace game::simulation {
namespace {

constexpr std::int32_t kWarmTick = 4000;
constexpr std::int32_t kLastTick = 8000;

TEST(BattleMemoryTest, WarmBattlesNeedNoMore) {
  const auto assets = LoadBattleContent();
  const Collection collection(ContentFolder());
  std::vector<Participant> participants;
  for (const auto* const nation : {"usa", "germany"}) {
    // Taken from the list before the push: 1 for the first nation, 2 for the second.
    const auto team = static_cast<std::uint8_t>(participants.size() + 1);
    participants.push_back({collection.MakePlayer(*assets, nation, collection.GeneralsOf(nation).front(), team)});
    participants.back().setup.activateBot = true;
  }
  LocalBattle battle(std::make_shared<const BattleRules>(assets),
                     BattleSettings::Of(*assets).MakeConfig("Coastlane", 1), participants);
  // Advances to `tick`, or until the battle can't go on, and returns how many ticks allocated, not
  // how many allocations there were. `before` is renewed after each tick, so a tick answers for
  // itself alone.
  const auto fightUntil = [&](std::int32_t tick) {
    std::int32_t allocatingTicks = 0;
    for (auto before = s_allocations; battle.State().Number() < tick && battle.Advance(); before = s_allocations)
      allocatingTicks += s_allocations != before;
    return allocatingTicks;
  };
  fightUntil(kWarmTick);
  const auto bytes = s_bytes;
  const auto bytesOfState = battle.BytesOfState();
  // Strikes of generals ask for some, and whatever has never held so much before.
  EXPECT_LT(fightUntil(kLastTick), (kLastTick - kWarmTick) / 50);
  // A battle that ended early would meet the limits with fewer ticks, so it must have reached the
  // last one.
  ASSERT_EQ(battle.State().Number(), kLastTick);
  // The heap may grow by less than 5 percent, the state below by less than 20.
  EXPECT_LT(s_bytes, bytes + bytes / 20);
  EXPECT_LT(battle.BytesOfState(), bytesOfState + bytesOfState / 5);
}

}  // namespace
}  // namespace game::simulation
