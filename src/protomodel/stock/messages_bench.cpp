// Our messages beside the stock library's classes of the same schemas, on content of the size that players have.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include "config/config.pb.h"
#include "player/profile.pb.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/testing/stock_messages.h"

namespace protomodel {
namespace {

// The seed is fixed, so both libraries read the same bytes in each run. They are made once for
// each of our types, at the first call, and the reference stays good from then on.
template <class M>
const std::string& FullSized() {
  static const std::string s_bytes = [] {
    std::mt19937 random(1);
    const auto message = NewStockMessage(M::kType);
    Fill(*message, random, {.items = 200, .strange = false});
    return message->SerializeAsString();
  }();
  return s_bytes;
}

template <class M>
M Read(const std::string& bytes) {
  if constexpr (IsMessage<M>) {
    return Parse<M>(bytes);
  } else {
    M message;
    message.ParseFromString(bytes);
    return message;
  }
}

template <class M>
std::string Written(const M& message) {
  if constexpr (IsMessage<M>)
    return Serialize(message);
  else
    return message.SerializeAsString();
}

// Ours names our type even when M is the stock class, because FullSized finds the schema through
// our kType.
template <class M, class Ours = M>
void ParseMessage(benchmark::State& state) {
  const auto& bytes = FullSized<Ours>();
  // Taken after FullSized, whose own allocations would otherwise count. The message must still be
  // alive at the second reading. The difference is heap only, without the object itself, which
  // lies on the stack.
  const auto before = mallinfo2().uordblks;
  const auto message = Read<M>(bytes);
  state.counters["KB"] = static_cast<double>(mallinfo2().uordblks - before) / 1024;
  state.counters["wire KB"] = static_cast<double>(bytes.size()) / 1024;
  // Each turn also destroys what it has read, so the time covers freeing as well as parsing.
  for (auto _ : state) benchmark::DoNotOptimize(Read<M>(bytes));
}

template <class M, class Ours = M>
void WriteMessage(benchmark::State& state) {
  const auto message = Read<M>(FullSized<Ours>());
  for (auto _ : state) benchmark::DoNotOptimize(Written(message));
}

template <class M, class Ours = M>
void CopyMessage(benchmark::State& state) {
  const auto message = Read<M>(FullSized<Ours>());
  for (auto _ : state) benchmark::DoNotOptimize(M(message));
}

// Registers the same measurement for our class and for the stock one, and puts the word stock into
// the second name to tell them apart in the report.
#define BENCHMARK_BOTH(CALL, TYPE)                                                             \
  BENCHMARK(CALL<protomodel::TYPE>)->Name(#CALL "<" #TYPE ">")->Unit(benchmark::kMicrosecond); \
  BENCHMARK(CALL<stockmodel::TYPE, protomodel::TYPE>)->Name(#CALL "<stock " #TYPE ">")->Unit(benchmark::kMicrosecond)

BENCHMARK_BOTH(ParseMessage, player::Profile);
BENCHMARK_BOTH(WriteMessage, player::Profile);
BENCHMARK_BOTH(CopyMessage, player::Profile);
BENCHMARK_BOTH(ParseMessage, config::Config);
BENCHMARK_BOTH(WriteMessage, config::Config);
BENCHMARK_BOTH(CopyMessage, config::Config);

}  // namespace
}  // namespace protomodel
