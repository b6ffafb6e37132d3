/*
 * Measures what it costs to take an event, raise it to ten listeners and give it back, once with
 * plain methods and once with coroutines that end without waiting.
 */
#include <benchmark/benchmark.h>

#include "framework/events/dispatcher.h"

namespace game {
namespace {

class Moved final : public IDispatchableEvent {
 public:
  int distance = 0;
  void Reset() override { distance = 0; }
};

class Watcher final : public Object {
 public:
  void OnMoved(const Moved& event) { _sum += event.distance; }
  Task<> OnMovedTask(const Moved* event) {
    _sum += event->distance;
    co_return;
  }

 private:
  int _sum = 0;
};

template <auto kMethod>
void RaiseToTenListeners(benchmark::State& state) {
  const auto bus = New<Dispatcher<Moved>>(std::vector{std::make_shared<Moved>()});
  // Keeps the watchers alive, since the bus doesn't call a listener that has ended.
  std::vector<std::shared_ptr<Watcher>> watchers;
  for (int i = 0; i < 10; ++i) {
    watchers.push_back(New<Watcher>());
    bus->Subscribe<Moved>(watchers.back().get(), kMethod);
  }
  for (auto _ : state) {
    auto& event = bus->Get<Moved>();
    // Set anew in each round, because the bus resets the event to 0 after Invoke.
    event.distance = 1;
    bus->Invoke(event).Forget();
  }
}
BENCHMARK(RaiseToTenListeners<&Watcher::OnMoved>);
BENCHMARK(RaiseToTenListeners<&Watcher::OnMovedTask>);

}  // namespace
}  // namespace game
