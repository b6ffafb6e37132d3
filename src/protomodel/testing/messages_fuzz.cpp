// Reads any bytes as any message: ours takes what the stock library takes, keeps what it keeps, and needs no more
// memory than its larger texts and maps explain.
#include <google/protobuf/stubs/logging.h>
#include <sanitizer/allocator_interface.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <optional>
#include <vector>

#include "platform/core/errors.h"
#include "protomodel/all_messages.h"
#include "protomodel/testing/stock_messages.h"

extern "C" std::size_t LLVMFuzzerMutate(std::uint8_t* data, std::size_t size, std::size_t capacity);

namespace protomodel {
namespace {

struct Result {
  std::size_t memory;
  std::optional<std::string> bytes;  // none when the input is broken
};

struct Subject {
  const MessageType& type;
  Result (*read)(std::string_view bytes);
};

template <class M>
Result Read(std::string_view bytes) {
  const auto before = __sanitizer_get_current_allocated_bytes();
  try {
    const auto message = std::make_unique<M>(Parse<M>(bytes));
    return {__sanitizer_get_current_allocated_bytes() - before, detail::WriteSorted(*message, M::kType)};
  } catch (const game::FormatException&) {
    return {};
  }
}

const std::vector<Subject>& Subjects() {
  static const auto s_all = [] {
    std::vector<Subject> all;
    VisitMessages([&]<class M>() { all.push_back({M::kType, &Read<M>}); });
    return all;
  }();
  return s_all;
}

// The first two bytes of the input choose the type.
std::size_t TypeOf(const std::uint8_t* data) { return (data[0] | data[1] << 8) % Subjects().size(); }

void Expect(bool condition, const char* what, const Subject& subject) {
  if (condition) return;
  std::fprintf(stderr, "%s: %s\n", std::string(subject.type.name).c_str(), what);
  std::abort();
}

// The bytes as the stock library writes what it reads of them.
std::string ThroughStock(const Subject& subject, const std::string& bytes) {
  const auto message = NewStockMessage(subject.type);
  Expect(message->ParseFromString(bytes), "it was written wrongly", subject);
  return SortedBytes(*message);
}

void Check(const Subject& subject, std::string_view bytes) {
  const auto ours = subject.read(bytes);
  const auto stock = NewStockMessage(subject.type);
  const auto before = __sanitizer_get_current_allocated_bytes();
  const bool isSound = stock->ParseFromArray(bytes.data(), static_cast<int>(bytes.size()));
  const auto stockMemory = __sanitizer_get_current_allocated_bytes() - before;
  Expect(ours.bytes.has_value() == isSound, "only one of the libraries reads it", subject);
  if (!isSound) return;
  Expect(ours.memory <= 8 * (stockMemory + bytes.size()) + 8192, "too much memory", subject);

  // Through ours once more: the stock library keeps unknown fields of map entries, ours doesn't.
  const auto expected = subject.read(SortedBytes(*stock)).bytes;
  Expect(ThroughStock(subject, *ours.bytes) == ThroughStock(subject, *expected), "they read different fields", subject);
}

}  // namespace
}  // namespace protomodel

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace protomodel;
  static const google::protobuf::LogSilencer s_silencer;
  if (size >= 2) Check(Subjects()[TypeOf(data)], {reinterpret_cast<const char*>(data) + 2, size - 2});
  return 0;
}

// Starts from sound messages now and then: few random bytes get far.
extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t capacity,
                                               unsigned seed) {
  using namespace protomodel;
  std::mt19937 random(seed);
  if (size >= 2 && random() % 8 != 0) return LLVMFuzzerMutate(data, size, capacity);
  const auto index = random() % Subjects().size();
  const auto message = NewStockMessage(Subjects()[index].type);
  Fill(*message, random);
  const auto bytes = message->SerializeAsString();
  if (bytes.size() + 2 > capacity) return size;
  data[0] = static_cast<std::uint8_t>(index);
  data[1] = static_cast<std::uint8_t>(index >> 8);
  std::copy(bytes.begin(), bytes.end(), data + 2);
  return bytes.size() + 2;
}
