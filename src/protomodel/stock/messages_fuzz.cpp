// Reads any bytes as any message: ours takes what the stock library takes, keeps what it keeps, and at no time needs
// more memory than its class.
#include <google/protobuf/stubs/logging.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "protomodel/stock/memory_use.h"
#include "protomodel/testing/stock_messages.h"

extern "C" std::size_t LLVMFuzzerMutate(std::uint8_t* data, std::size_t size, std::size_t capacity);

namespace protomodel {
namespace {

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

std::string ThroughOurs(const Subject& subject, std::string_view bytes) {
  std::string sorted;
  subject.parse(bytes, &sorted);
  return sorted;
}

void Check(const Subject& subject, const std::string& bytes) {
  const auto ours = subject.Ours(bytes);
  const auto stock = subject.Stock(bytes);
  Expect(ours.isSound == stock.isSound, "only one of the libraries reads it", subject);
  Expect(ours.peak <= stock.peak, "it takes more memory", subject);
  if (!ours.isSound) return;

  // Through ours once more: the stock library keeps unknown fields of map entries, ours doesn't.
  const auto expected = ThroughOurs(subject, ThroughStock(subject, bytes));
  Expect(ThroughStock(subject, ThroughOurs(subject, bytes)) == ThroughStock(subject, expected),
         "they read different fields", subject);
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
