/*
 * Measures what common scene work costs: running a frame, copying, destroying and hiding a tree,
 * using a handle, searching and computing world matrices. The benchmarks build their objects
 * before the timed loop and clear the scenes after it, so that one doesn't weigh on the next.
 */
#include <benchmark/benchmark.h>

#include "platform/scene/scenes.h"
#include "platform/scene/template.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

class Mover final : public Component {
 public:
  Vector3 Speed{1, 0, 0};
  Ref<Mover> Next;
  std::string Text = "moves";
  void Visit(Fields& fields) override {
    fields("speed", Speed);
    fields("next", Next);
    fields("text", Text);
  }
  // Counted in OnFrame, which gives the frame loop a callback to make for each Mover.
  int Steps = 0;

 protected:
  void OnFrame() override { ++Steps; }
};

void TenThousandComponentsAFrame(benchmark::State& state) {
  for (int i = 0; i < 10'000; ++i) GameObject::Create("mover")->AddComponent<Mover>();
  for (auto _ : state) FrameLoop::RunFrame({});
  Scenes::Clear();
}
BENCHMARK(TenThousandComponentsAFrame)->Unit(benchmark::kMicrosecond);

// Ten rows of ten objects, each with a component that refers to another.
Ref<GameObject> MakeHundredObjects() {
  const auto top = GameObject::Create("top");
  auto last = top->AddComponent<Mover>();
  // A row is one object with nine cells below it. With the top that makes 101 objects, 91 of which
  // have a Mover; Next chains these across the rows.
  for (int row = 0; row < 10; ++row) {
    const auto parent = GameObject::Create("row", top->GetTransform());
    for (int i = 0; i < 9; ++i) {
      const auto next = GameObject::Create("cell", parent->GetTransform())->AddComponent<Mover>();
      last->Next = next;
      last = next;
    }
  }
  return top;
}

void InstantiateHundredObjects(benchmark::State& state) {
  const auto original = MakeHundredObjects();
  for (auto _ : state) {
    const auto copy = Instantiate(original);
    // The copy is removed off the clock. Destroyed objects last until the frame ends, so without
    // RunFrame here the copies would pile up.
    state.PauseTiming();
    Destroy(copy);
    FrameLoop::RunFrame({});
    state.ResumeTiming();
  }
  Scenes::Clear();
}
BENCHMARK(InstantiateHundredObjects)->Unit(benchmark::kMicrosecond);

void DestroyHundredObjects(benchmark::State& state) {
  const auto original = MakeHundredObjects();
  for (auto _ : state) {
    state.PauseTiming();
    const auto copy = Instantiate(original);
    state.ResumeTiming();
    Destroy(copy);
    // Belongs to the measured time, since this is where the objects really end.
    FrameLoop::RunFrame({});
  }
  Scenes::Clear();
}
BENCHMARK(DestroyHundredObjects)->Unit(benchmark::kMicrosecond);

void HideAndShowHundredObjects(benchmark::State& state) {
  const auto top = MakeHundredObjects();
  for (auto _ : state) {
    // Switching off and on again brings each round back to the state in which it began.
    top->SetActive(false);
    top->SetActive(true);
  }
  Scenes::Clear();
}
BENCHMARK(HideAndShowHundredObjects)->Unit(benchmark::kMicrosecond);

void UseOfARef(benchmark::State& state) {
  const auto mover = GameObject::Create("mover")->AddComponent<Mover>();
  // The arrow checks the handle each time, and that check is part of what is measured.
  // DoNotOptimize keeps the loop from being dropped.
  for (auto _ : state) benchmark::DoNotOptimize(++mover->Steps);
  Scenes::Clear();
}
BENCHMARK(UseOfARef);

void FindComponentAmongHundred(benchmark::State& state) {
  const auto top = MakeHundredObjects();
  for (auto _ : state) benchmark::DoNotOptimize(top->GetComponentInChildren<IDisposable>());
  Scenes::Clear();
}
BENCHMARK(FindComponentAmongHundred);

// A tree of 10,000 objects, 100 deep: its top moves, then everything asks where it is.
void WorldMatricesAfterOneChange(benchmark::State& state) {
  std::vector<Ref<Transform>> all{GameObject::Create("top")->GetTransform()};
  // Parts 1, 101, 201 and so on hang from the top, and the others from the part made just before.
  // This gives chains of up to 100 that share one top, with parents ahead of their children in the
  // list.
  for (std::size_t i = 1; i < 10'000; ++i)
    all.push_back(GameObject::Create("part", all[i % 100 == 1 ? 0 : i - 1])->GetTransform());
  for (auto _ : state) {
    all[0]->SetLocalPosition({1, 2, 3});
    for (const auto& transform : all) benchmark::DoNotOptimize(transform->LocalToWorld());
  }
  Scenes::Clear();
}
BENCHMARK(WorldMatricesAfterOneChange)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace game
