// The cost of a screen of 300 objects, with the game's own theme.
#include <benchmark/benchmark.h>

#include "platform/assets/assets.h"
#include "platform/assets/content_theme.h"
#include "platform/core/json_document.h"
#include "platform/scene/scenes.h"
#include "platform/scene/template.h"
#include "platform/screen_check/screen_check.h"
#include "platform/testing/frames.h"
#include "platform/ui/ui_classes.h"

namespace game {
namespace {

// Keys such as "base", "each" and "$icon" are for the theme: Expand works on the text before the
// reader gets it.
constexpr std::string_view kScreen = R"({ "Canvas": {}, "pad": 40, "grid": [240, 190, 16], "children": { "Tile": {
  "base": "panel", "each": 28, "column": 4, "pad": 8, "children": {
    "Unit": { "base": "portrait", "$picture": "Icons/Infantry.svg", "$class": "Icons/Infantry.svg", "$level": "4" },
    "Price": { "base": "amount", "$icon": "Icons/Coins.svg", "children": { "Value": { "Label": { "text": "1200" } } } },
    "Shards": { "base": "bar", "$sample": "12/40", "children": { "Value": { "Label": { "text": "12/40" } } } } } } } })";

// From the template's text to the screen's first frame. Pictures and fonts are loaded the first time.
Ref<GameObject> MakeScreen(std::vector<AssetOperation>& assets) {
  // Has to come first, since the reader finds classes by name and throws for one it doesn't know.
  RegisterUIClasses();
  TemplateReader reader("Screen", ContentTheme().Expand(ParseJson(kScreen)));
  std::vector<AssetOperation> needed;
  reader.Read([&](Type type, const std::string& address) {
    const AssetHandle<Object> asset(needed.emplace_back(Assets::Load(AssetTypes::Get(type), address)));
    // Waiting here means that the finder doesn't answer with null for an asset still loading, so a
    // single Read will do.
    asset.Wait();
    return AnyRef(asset.Result());
  });
  // The operations of the screen before are replaced only now, when those for this one exist, so
  // assets used by both stay in use.
  assets = std::move(needed);
  const auto original = reader.Finish();
  const auto screen = Instantiate(original);
  Destroy(original);
  // Brings the first frame into the measured time.
  Frames(1);
  return screen;
}

void ScreenFromItsTemplate(benchmark::State& state) {
  std::vector<AssetOperation> assets;
  // The time includes destroying the screen. The list lives outside the loop, so the assets
  // outlast each screen.
  for (auto _ : state) Destroy(MakeScreen(assets));
  // The objects go before the list of assets does at the end of the function.
  Scenes::Clear();
}
BENCHMARK(ScreenFromItsTemplate)->Unit(benchmark::kMillisecond);

void ScreenAtRest(benchmark::State& state) {
  std::vector<AssetOperation> assets;
  // Built before the loop and so not timed. Every object has one transform, so their number is
  // that of the objects.
  state.counters["objects"] = static_cast<double>(MakeScreen(assets)->GetComponentsInChildren<Transform>().size());
  for (auto _ : state) Frames(1);
  Scenes::Clear();
}
BENCHMARK(ScreenAtRest)->Unit(benchmark::kMicrosecond);

void ScreenCheck(benchmark::State& state) {
  std::vector<AssetOperation> assets;
  MakeScreen(assets);
  // Keeps the compiler from dropping a result that nobody reads.
  for (auto _ : state) benchmark::DoNotOptimize(CheckScreen());
  Scenes::Clear();
}
BENCHMARK(ScreenCheck)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace game
