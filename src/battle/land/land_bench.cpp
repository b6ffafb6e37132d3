// With GALLIUM_NOOP=1 the software driver drops all drawing: what remains is the main thread's share on a real card.
#include <SDL.h>
#include <benchmark/benchmark.h>

#include "battle/land/ground_painting.h"
#include "battle/land/land_meshes.h"
#include "battle/land/testing/stage.h"
#include "platform/picture/renderer.h"
#include "platform/picture/window.h"
#include "platform/ui/screen.h"
#include "platform/world/model_pictures.h"
#include "platform/world/models.h"
#include "platform/world/noise.h"
#include "platform/world/particle_system.h"

#include <SDL_syswm.h>  // last: it brings macros like None

namespace game::land {
namespace {

Vector2 AnywhereInView(const Camera& camera, unsigned seed) {
  const auto ray = camera.ViewportPointToRay({HashChance(seed, 1) * 0.94f + 0.03f, HashChance(seed, 2) * 0.9f + 0.03f});
  // The result is used without a check, so the camera must look down steeply enough for each of
  // these rays to meet the ground.
  const auto point = ray.GetPoint(*Plane().Raycast(ray));
  return {point.x, point.z};
}

// All units are in view and move. Each fire has about 35 particles.
void Fight(benchmark::State& state, Renderer& renderer, unsigned units, unsigned fires) {
  const char* const kinds[] = {"soldier", "soldier",   "gunner",       "soldier",       "bazookaman",
                               "tank",    "scout_car", "repair_truck", "anti_tank_gun", "carrier"};
  Stage stage("ThreeBridges");
  const auto& camera = stage.Look({-6, -3}, 125);
  stage.Fog({-6, -20}, 60);
  std::vector<Ref<Transform>> army;
  for (unsigned i = 0; i < units; ++i) {
    // The first 77 percent are drawn from the five kinds on foot or with a gun in the upper half
    // of the list, the rest from the lower half: of 300 units, those from 231 on. Sides alternate.
    const auto name = std::string(i % 2 ? "usa_" : "germany_") + kinds[i % 5 + (i * 100 >= units * 77 ? 5 : 0)];
    army.push_back(stage.Put(name, AnywhereInView(camera, i))->GetTransform());
  }
  for (unsigned i = 0; i < fires; ++i) {
    // Seeds from 1000 on keep the fires' places apart from those of the units, which count from 0.
    const auto point = AnywhereInView(camera, 1000 + i);
    stage.Effect("Fire", {point.x, 1, point.y});
  }
  // Lets the fires fill up before the clock starts. The draw after it keeps the first frame's
  // extra work out of the measurement.
  Frames(300);
  renderer.Draw();
  for (auto _ : state) {
    // Each unit turns in every frame, so that none can be treated as standing still.
    for (const auto& unit : army) unit->SetLocalAngles({0, static_cast<float>(GameTime::Now() * 30), 0});
    Frames(1);
    renderer.Draw();
  }
  state.counters["draws"] = renderer.WorldDrawCount();
  // Read once after the loop, so it is the number at the end and not a sum over frames.
  for (const auto& system : Scenes::FindComponents<ParticleSystem>())
    state.counters["particles"] += static_cast<double>(system->Particles().size());
}

void DrawBattle(benchmark::State& state, WorldQuality quality, unsigned units, unsigned fires) {
  // The driver is named because the window's handle is read from the X11 part of the system data
  // below.
  SDL_VideoInit("x11");
  auto* const window = SDL_CreateWindow("Benchmark", 0, 0, 1280, 720, 0);
  SDL_SysWMinfo system;
  // SDL wants the version filled in before it is asked for the window's data.
  SDL_VERSION(&system.version);
  SDL_GetWindowWMInfo(window, &system);
  {
    Screen::SetSize({1280, 720});
    WorldSettings::SetQuality(quality);
    // Lives in a block of its own, so that it is gone before its window is destroyed.
    Renderer renderer(system.info.x11.window, 1280, 720);
    Fight(state, renderer, units, fires);
  }
  SDL_DestroyWindow(window);
  SDL_VideoQuit();
}

void AllThreads(benchmark::internal::Benchmark* one) {
  // Counts the processor time of all threads, not just the one that runs the loop. The fixed
  // number of rounds gives each setting the same frames to draw.
  one->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->Iterations(30);
}
BENCHMARK_CAPTURE(DrawBattle, High300, WorldQuality::High, 300, 57)->Apply(AllThreads);
BENCHMARK_CAPTURE(DrawBattle, Medium300, WorldQuality::Medium, 300, 57)->Apply(AllThreads);
BENCHMARK_CAPTURE(DrawBattle, Low300, WorldQuality::Low, 300, 57)->Apply(AllThreads);
BENCHMARK_CAPTURE(DrawBattle, Low60, WorldQuality::Low, 60, 9)->Apply(AllThreads);

// Models are built once, so only a run with this benchmark alone measures all of them.
void BuildAllModels(benchmark::State& state) {
  const auto names = Models::Names();
  for (auto _ : state)
    for (const auto& name : names) Models::Shape(name);
  state.counters["models"] = static_cast<double>(names.size());
}
// A second round would only find the models ready.
BENCHMARK(BuildAllModels)->Unit(benchmark::kMillisecond)->Iterations(1);

void PrepareLand(benchmark::State& state) {
  for (auto _ : state) {
    // Made anew in each round, so reading the layout is part of the measured time.
    const auto land = LandLayout::Of("ThreeBridges");
    benchmark::DoNotOptimize(WithShadows(GroundPainting::Of(land, land.Reach(), 2048).plain, land, land.Reach()));
    benchmark::DoNotOptimize(LandMeshes::ToHorizon(land, land.Reach()));
  }
}
BENCHMARK(PrepareLand)->Unit(benchmark::kMillisecond)->Iterations(3);

void DrawCard(benchmark::State& state) {
  const auto window = Window::OpenHidden();
  // A first picture of another model takes the one-time setup out of the loop.
  PictureOfModel("germany_tank");
  for (auto _ : state) {
    benchmark::DoNotOptimize(PictureOfModel("usa_tank"));
    Frames(1);
  }
  Scenes::Clear();
}
BENCHMARK(DrawCard)->Apply(AllThreads);

}  // namespace
}  // namespace game::land
