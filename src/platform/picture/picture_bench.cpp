/*
 * Measures how long the renderer takes to draw an interface of a thousand labelled boxes, once
 * standing still and once shifted before every draw. The game's own frame runs while the clock is
 * paused, so only Draw counts.
 */
#include <SDL.h>
#include <benchmark/benchmark.h>

#include "platform/picture/renderer.h"
#include "platform/scene/scenes.h"
#include "platform/testing/frames.h"
#include "platform/ui/canvas.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "platform/ui/picture.h"
#include "platform/ui/screen.h"

#include <SDL_syswm.h>  // last: it brings macros like None

namespace game {
namespace {

// A thousand boxes with a label in each. `moves` says whether the list of triangles is another one in every frame.
void DrawInterface(benchmark::State& state, bool moves) {
  SDL_VideoInit("x11");
  auto* const window = SDL_CreateWindow("Benchmark", 0, 0, 1920, 1080, 0);
  SDL_SysWMinfo system;
  // SDL fills in the window's data only if it is told the version first.
  SDL_VERSION(&system.version);
  SDL_GetWindowWMInfo(window, &system);
  {
    Screen::SetSize({1920, 1080});
    // The inner block ends the renderer before its window is destroyed.
    Renderer renderer(system.info.x11.window, 1920, 1080);
    const auto canvas = GameObject::Create("canvas")->AddComponent<Canvas>();
    const auto all = GameObject::Create("all", canvas->GetTransform())->GetTransform()->As<RectTransform>();
    for (int i = 0; i < 1000; ++i) {
      const auto box = GameObject::Create("box", all)->AddComponent<Image>();
      box->SetColor({0.2f, 0.25f, 0.3f});
      box->GetRect()->SetSizeDelta({90, 20});
      // Twenty columns and fifty rows: box 0 stands at (-900, -515) and box 999 at (905, 514).
      box->GetRect()->SetAnchoredPosition(
          {static_cast<float>(i % 20 * 95 - 900), static_cast<float>(i / 20 * 21 - 515)});
      const auto label = GameObject::Create("label", box->GetTransform())->AddComponent<Label>();
      label->SetFontSize(14);
      label->SetText("Row " + std::to_string(i));
    }
    float x = 0;
    for (auto _ : state) {
      state.PauseTiming();
      // x goes back and forth between 1 and 0, so everything moves by one unit without drifting
      // away.
      if (moves) all->SetAnchoredPosition({x = 1 - x, 0});
      Frames(1);
      state.ResumeTiming();
      renderer.Draw();
    }
    // Four vertices make a quad.
    state.counters["quads"] = static_cast<double>(UIPicture::Vertices().size()) / 4;
    Scenes::Clear();
  }
  SDL_DestroyWindow(window);
  SDL_VideoQuit();
}
BENCHMARK_CAPTURE(DrawInterface, Unchanged, false)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(DrawInterface, Moving, true)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace game
