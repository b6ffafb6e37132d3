// How long a player waits for his own order to act, and how often his battle stands still, over lines of all kinds.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <vector>

#include "backend/testing/memory_relay.h"
#include "battle/content/engine_db.h"
#include "battle/content/runtime_config_container.h"
#include "battle/online/online_game.h"
#include "net/relay/relay_client.h"
#include "platform/lockstep/bit_stream.h"
#include "platform/tasks/frame_loop.h"
#include "simulation/squads/commands.h"

namespace game::online {
namespace {

using namespace std::chrono_literals;
using relay::ClientState;
using Time = relay::MemoryRelay::Time;

constexpr Time kFrame = 16ms;
constexpr Time kStep = 4ms;

class OnlineBattle {
 public:
  explicit OnlineBattle(relay::MemoryRelay::Weather weather) : _weather(weather) {
    _client.Connect();
    Until([this] { return _client.State() == ClientState::ConnectedToMasterServer; });
    _client.JoinOrCreateRoom("room");
    Until([this] { return _client.State() == ClientState::Joined; });
    const auto& container = battle::RuntimeConfigContainerAsset::Of(battle::EngineDB::Assets());
    auto config = container.Config;
    config.Map = container.maps.at(0).AssetGuid;
    const lockstep::BattleStart start{2, lockstep::ToBytes(config)};
    _inputs = _client.JoinBattle(start);
    Until([this] { return _inputs->HasStarted(); });
    _runner = StartOnlineRunner(_inputs, {.start = start});
  }
  ~OnlineBattle() { _runner->Shutdown(); }

  void RunFrame(Time elapsed = kFrame) {
    for (auto left = elapsed; left > Time(); left -= kStep) _relay.Advance(kStep);
    _client.Service(_relay.Now());
    FrameLoop::RunFrame(elapsed);
    if (_runner && _runner->Game().IsStalling())
      stalledFor += elapsed;
    else
      stalledFor = {};
    if (stalledFor > elapsed && stalledFor <= 2 * elapsed) ++stalls;
  }

  // Sends an order and waits until its tick has run.
  double MillisecondsToEffect() {
    const auto known = _inputs->Record().inputs.size();
    const auto sent = _relay.Now();
    _runner->Game().SendCommand(simulation::MoveCommand());
    Until([&] {
      const auto& inputs = _inputs->Record().inputs;
      return inputs.size() > known && _runner->Game().VerifiedFrame().Number() >= inputs[known].tick;
    });
    return std::chrono::duration<double, std::milli>(_relay.Now() - sent).count();
  }

  int stalls = 0;  // of more than a frame
  Time stalledFor{};

 private:
  template <class Predicate>
  void Until(Predicate isSo) {
    while (!isSo()) RunFrame();
  }

  relay::MemoryRelay::Weather _weather;
  relay::MemoryRelay _relay{[](const std::string&) { return "secret"; }};
  relay::RelayClient _client{_relay.Opener(_weather), {"me", "1", [](std::string_view challenge) {
                                                         return relay::ProofOf("secret", challenge);
                                                       }}};
  std::shared_ptr<relay::RelayInputSource> _inputs;
  Ref<lockstep::SessionRunner> _runner;
};

void OrderToEffect(benchmark::State& state, relay::MemoryRelay::Weather weather) {
  std::vector<double> delays;
  double minutes = 0;
  int stalls = 0;
  for (auto _ : state) {
    OnlineBattle battle(weather);
    battle.RunFrame(500ms);  // a hitch, whose lag has to drain
    for (int frame = 0; frame < 1000; ++frame) battle.RunFrame();
    battle.stalls = 0;
    constexpr int kOrders = 500;
    for (int order = 0; order < kOrders; ++order) {
      delays.push_back(battle.MillisecondsToEffect());
      for (int frame = 0; frame < 7 + order % 5; ++frame) battle.RunFrame();
    }
    stalls += battle.stalls;
    minutes += kOrders * 0.3 / 60;
  }
  std::ranges::sort(delays);
  state.counters["median ms"] = delays[delays.size() / 2];
  state.counters["99% ms"] = delays[delays.size() * 99 / 100];
  state.counters["stalls a minute"] = stalls / minutes;
}
BENCHMARK_CAPTURE(OrderToEffect, clean, {})->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(OrderToEffect, bad, {.delay = 45ms, .jitter = 10ms, .loss = 0.05})
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace game::online
