#include <benchmark/benchmark.h>

#include "simulation/bot/bot.h"
#include "simulation/bot/influence_map.h"
#include "simulation/testing/test_field.h"

namespace game::simulation {
namespace {

// Four bots with 16 free squads each decide in the same tick, while all of the map is worth something and only many
// squads together are enough.
void AllBotsSendSquads(benchmark::State& state) {
  const auto assets = test::LoadField();
  assets->Load("Mind", R"({"type": "AIPData", "personalities": [{"minMatchingForceRatio": 1}]})");
  test::Field field(test::FieldConfig(), 4, std::make_shared<const BattleRules>(assets));
  auto& frame = field.frame;
  for (std::int32_t player = 0; player < 4; ++player) {
    for (int i = 0; i < 16; ++i) field.Spawn(player, {i * 6 - 48, 1, player * 20 - 30});
    const auto bot = frame.Create();
    frame.Set(bot, PlayerComponent{PlayerRef(player)});
    frame.Set(bot, Bot{.aipData = {AssetIdOf("Mind")}, .isBot = true});
    frame.Set(bot, InfluenceMap{});
  }
  while (frame.Number() % 110 != 109) field.Advance();
  for (auto [entity, map] : frame.Filter<InfluenceMap>()) {
    map.strategicValueMap.fill(1);
    map.offensiveMap.fill(static_cast<std::int32_t>(state.range(0)));
  }
  test::Field copy(test::FieldConfig(), 4, std::make_shared<const BattleRules>(assets));
  for (auto _ : state) {
    state.PauseTiming();
    copy.frame.CopyFrom(frame);
    state.ResumeTiming();
    copy.Advance();
  }
}
BENCHMARK(AllBotsSendSquads)->Arg(0)->Arg(1000)->Arg(2000)->Arg(3000)->Arg(4000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace game::simulation
