/*
 * Measures with Google Benchmark what it costs to raise an event with ten listeners and to resolve
 * a transient object that takes eight singletons. Setup stays outside the timed loops.
 */
#include <benchmark/benchmark.h>

#include "platform/core/container.h"
#include "platform/core/event.h"

namespace game {
namespace {

class Listener : public Object {
 public:
  void OnRaised(int value) { sum += value; }
  std::int64_t sum = 0;
};

void EventWithTenListeners(benchmark::State& state) {
  Event<int> event;
  std::vector<std::shared_ptr<Listener>> listeners;
  // The vector keeps the listeners alive for the whole run, as a subscription ends with its owner.
  // When it grows, only the shared pointers move, so the raw pointers stay valid.
  for (int i = 0; i < 10; ++i) event.Subscribe(listeners.emplace_back(New<Listener>()).get(), &Listener::OnRaised);
  for (auto _ : state) event.Raise(1);
}
BENCHMARK(EventWithTenListeners);

template <int Number>
class Service : public Object {
 public:
  Service() = default;
};
template <int Number>
using ServicePtr = std::shared_ptr<Service<Number>>;

class Controller : public Object {
 public:
  Controller(ServicePtr<0> a, ServicePtr<1>, ServicePtr<2>, ServicePtr<3>, ServicePtr<4>, ServicePtr<5>, ServicePtr<6>,
             ServicePtr<7>)
      : _first(std::move(a)) {}

 private:
  ServicePtr<0> _first;
};

template <int... Numbers>
void RegisterServices(ContainerBuilder& builder, std::integer_sequence<int, Numbers...>) {
  (builder.Register<Service<Numbers>>(Lifetime::Singleton), ...);
}

void ResolveWithEightDependencies(benchmark::State& state) {
  ContainerBuilder builder;
  RegisterServices(builder, std::make_integer_sequence<int, 8>());
  builder.Register<Controller>(Lifetime::Transient);
  const auto container = builder.Build();
  // The first round also makes the eight singletons; later ones find them kept and make only the
  // controller.
  for (auto _ : state) benchmark::DoNotOptimize(container->Resolve<Controller>());
}
BENCHMARK(ResolveWithEightDependencies);

}  // namespace
}  // namespace game
