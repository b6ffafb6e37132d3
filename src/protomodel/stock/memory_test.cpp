/*
 * Compares the memory that parsing takes here with what the stock protobuf library takes for the
 * same bytes. The tests build wire bytes by hand or from random messages and give them to both
 * parsers through a Subject. One test grows single fields of each message type, one damages random
 * messages, and one repeats a few fields thousands of times. A check passes when both parsers
 * agree on whether the bytes are sound and the peak here is no higher.
 */
#include <google/protobuf/descriptor.h>
#include <gtest/gtest.h>

#include "protomodel/runtime/wire.h"
#include "protomodel/stock/memory_use.h"
#include "protomodel/testing/stock_messages.h"

namespace protomodel {
namespace {

using google::protobuf::FieldDescriptor;

::testing::AssertionResult TakesNoMoreThanStock(const Subject& subject, std::string_view bytes) {
  const auto ours = subject.Ours(bytes);
  const auto stock = subject.Stock(bytes);
  if (ours.isSound == stock.isSound && ours.peak <= stock.peak) return ::testing::AssertionSuccess();
  return ::testing::AssertionFailure() << subject.type.name << " takes " << ours.peak << " bytes, not " << stock.peak
                                       << ", and says " << ours.isSound << " to " << stock.isSound << " for "
                                       << bytes.size() << " bytes: " << ::testing::PrintToString(bytes.substr(0, 40));
}

// Writes the field straight to the wire, so tests can also use numbers that a message type doesn't
// know.
std::string Number(int field, std::uint64_t value) {
  Writer writer;
  writer.Number(static_cast<std::uint32_t>(field), value);
  return writer.Text();
}

// Texts, nested messages and map entries look alike on the wire, as a length with bytes behind it,
// so this serves for them all and can be nested.
std::string Bytes(int field, std::string_view bytes) {
  Writer writer;
  writer.Text(static_cast<std::uint32_t>(field), bytes);
  return writer.Text();
}

// The field with next to nothing in it. Texts have at least the size, and those of different numbers differ.
std::string Sparse(const FieldDescriptor& field, int number, std::size_t size) {
  // On the wire a map is a repeated message with a key and a value. The number goes into both, so
  // different numbers make different entries.
  if (field.is_map()) {
    const auto& entry = *field.message_type();
    return Bytes(field.number(), Sparse(*entry.map_key(), number, size) + Sparse(*entry.map_value(), number, size));
  }
  auto text = std::to_string(number);
  // Number 13 at size 8 becomes 13xxxxxx. The maximum keeps 65 whole at size 1, where cutting it
  // would make keys collide.
  text.resize(std::max(size, text.size()), 'x');
  switch (field.cpp_type()) {
    case FieldDescriptor::CPPTYPE_MESSAGE: return Bytes(field.number(), "");
    case FieldDescriptor::CPPTYPE_STRING: return Bytes(field.number(), text);
    case FieldDescriptor::CPPTYPE_DOUBLE:
      // Packed doubles take 8 bytes apiece, so this is a list of size elements. The length must be
      // a multiple of 8 to be sound.
      return field.is_repeated() ? Bytes(field.number(), std::string(8 * size, 'x')) : "";
    case FieldDescriptor::CPPTYPE_FLOAT: return "";
    default: return Number(field.number(), static_cast<std::uint64_t>(number));
  }
}

// Around the sizes at which texts move out of their objects, and just behind the counts at which lists and maps grow.
constexpr std::size_t kSizes[] = {1, 8, 15, 16, 40};
// Must stay sorted, as CheckGrowing searches it by halves.
constexpr int kCounts[] = {1, 2, 3, 5, 9, 13, 25, 33, 49, 65};

// Adds one field at a time but measures just at the listed counts and at the limit, since each
// measurement parses the whole text again twice. ASSERT_TRUE leaves the function at the first
// failure, which is why it returns nothing.
void CheckGrowing(const Subject& subject, int limit, const auto& makeField) {
  std::string bytes;
  for (int count = 1; count <= limit; ++count) {
    bytes += makeField(count);
    if (std::ranges::binary_search(kCounts, count) || count == limit) ASSERT_TRUE(TakesNoMoreThanStock(subject, bytes));
  }
}

TEST(MessageMemoryTest, SparseMessagesOfAllTypesTakeNoMoreThanInTheStockLibrary) {
  for (const auto& subject : Subjects()) {
    EXPECT_TRUE(TakesNoMoreThanStock(subject, ""));
    const auto& type = *NewStockMessage(subject.type)->GetDescriptor();
    for (int i = 0; i < type.field_count(); ++i) {
      const auto& field = *type.field(i);
      // A field that isn't repeated is sent twice, so the second occurrence meets a value that is
      // already there.
      for (const auto size : kSizes)
        CheckGrowing(subject, field.is_repeated() ? 65 : 2, [&](int number) { return Sparse(field, number, size); });
      // The number is fixed, so the nine entries share one key and the later ones meet an entry
      // that exists.
      if (field.is_map()) CheckGrowing(subject, 9, [&](int) { return Sparse(field, 1, 8); });
    }
  }
}

TEST(MessageMemoryTest, RandomAndTruncatedBytesOfAllTypesTakeNoMoreThanInTheStockLibrary) {
  // A fixed seed gives the same numbers in each run, so a failure can be repeated.
  std::mt19937 random(1);
  for (const auto& subject : Subjects()) {
    const auto message = NewStockMessage(subject.type);
    Fill(*message, random, {.levels = 3});
    // The extra field also keeps the text from being empty, which the two remainders below rely
    // on.
    auto bytes = message->SerializeAsString() + Number(9999, 1);
    EXPECT_TRUE(TakesNoMoreThanStock(subject, bytes));
    EXPECT_TRUE(TakesNoMoreThanStock(subject, bytes.substr(0, random() % bytes.size())));
    bytes[random() % bytes.size()] = static_cast<char>(random());
    EXPECT_TRUE(TakesNoMoreThanStock(subject, bytes));
  }
}

// What hides in the room that a small message saves would show in a large one.
TEST(MessageMemoryTest, FloodsTakeNoMoreThanInTheStockLibrary) {
  // The highest field number that protobuf allows, here with a value that fills the longest
  // varint, ten bytes.
  constexpr int kLongestNumber = (1 << 29) - 1;
  const std::pair<std::string_view, std::string (*)(int)> cases[] = {
      {"Empty", [](int) { return Number(9, 1); }},
      {"Empty", [](int) { return Number(kLongestNumber, ~0ull); }},
      {"Empty", [](int) { return Bytes(9, std::string(200, 'x')); }},
      {"Profile", [](int) { return Bytes(9, "an id of 15 ...."); }},
      {"Profile", [](int key) { return Bytes(5, Number(1, static_cast<std::uint64_t>(key))); }},
      {"Profile", [](int key) { return Bytes(12, Bytes(1, std::to_string(key))); }},
      {"Profile", [](int) { return Bytes(2, Bytes(3, "")); }},  // one list in many pieces
      {"Config", [](int key) { return Bytes(5, Bytes(1, std::to_string(key)) + Bytes(2, Bytes(7, ""))); }},
      {"Config", [](int key) { return Bytes(25, Bytes(1, std::to_string(key))); }},
      {"Config", [](int key) { return Bytes(88, Bytes(1, std::to_string(key))); }},
      {"Config", [](int) { return Bytes(15, ""); }},
  };
  for (const auto& [name, makeField] : cases) {
    // The dot in front makes the name match as a whole last part. The result is used without a
    // check, so each name in the table must exist.
    const auto subject = std::ranges::find_if(
        Subjects(), [&](const Subject& one) { return one.type.name.ends_with("." + std::string(name)); });
    // One more than 3 * 1024 and 4 * 1024, in line with the smaller counts in kCounts.
    for (const int count : {3073, 4097}) CheckGrowing(*subject, count, makeField);
  }
}

}  // namespace
}  // namespace protomodel
