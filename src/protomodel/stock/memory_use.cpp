/*
 * Measures the most memory that is in use at once while a message is parsed, by this library or by
 * the stock one. The global operators new and delete at the end report blocks to the Meter of
 * their thread, if there is one. Ours and Stock set up a Meter, parse and read its peak. Subjects
 * pairs each message type with its parser.
 */
#include "protomodel/stock/memory_use.h"

#include <google/protobuf/descriptor.h>
#include <google/protobuf/message.h>
#include <google/protobuf/stubs/logging.h>

#include <algorithm>
#include <cstdlib>
#include <new>
#include <unordered_map>

#include "platform/core/errors.h"
#include "protomodel/all_messages.h"

namespace protomodel {
namespace {

// Follows the blocks of its thread while it lives.
class Meter {
 public:
  // One meter per thread at a time: a second would replace the first, and its end would leave
  // none.
  Meter() { s_current = this; }
  Meter(const Meter&) = delete;
  ~Meter() { s_current = nullptr; }

  std::size_t Bytes() const { return _bytes; }
  std::size_t Peak() const { return _peak; }

  static void Made(void* block, std::size_t size) {
    Note([&](Meter& meter) {
      meter._bytes += meter._sizes[block] = size;
      meter._peak = std::max(meter._peak, meter._bytes);
    });
  }

  static void Freed(void* block) {
    Note([&](Meter& meter) {
      // Blocks made before the meter began aren't in the table; extract then returns an empty
      // handle and the count stays as it is.
      if (const auto entry = meter._sizes.extract(block)) meter._bytes -= entry.mapped();
    });
  }

 private:
  // The meter doesn't see its own blocks.
  static void Note(const auto& note) {
    // Taken away while the note runs, because the table allocates too and would otherwise call
    // back into Made without end.
    auto* const meter = std::exchange(s_current, nullptr);
    if (meter) note(*meter);
    s_current = meter;
  }

  static inline thread_local Meter* s_current = nullptr;
  std::unordered_map<void*, std::size_t> _sizes;
  std::size_t _bytes = 0;
  std::size_t _peak = 0;
};

template <class M>
void ParseAs(std::string_view bytes, std::string* sorted) {
  const auto message = std::make_unique<M>();
  Merge(bytes, *message);
  if (sorted) *sorted = detail::WriteSorted(*message, M::kType);
}

const google::protobuf::Message& StockClassOf(const MessageType& type) {
  // Replaces what stands before the first dot, so that x.shop.Offer becomes stockmodel.shop.Offer.
  const auto name = "stockmodel" + std::string(type.name.substr(type.name.find('.')));
  return *google::protobuf::MessageFactory::generated_factory()->GetPrototype(
      google::protobuf::DescriptorPool::generated_pool()->FindMessageTypeByName(name));
}

}  // namespace

MemoryUse Subject::Ours(std::string_view bytes) const {
  Meter meter;
  // The stock parser reports broken bytes by returning false. Here an exception does, so the room
  // for its text is taken off the peak to keep the two comparable.
  try {
    parse(bytes, nullptr);
    return {true, meter.Peak()};
  } catch (const game::FormatException& error) {
    // Only the error's text is left by now, and it was copied from a string.
    return {false, meter.Peak() - meter.Bytes() - (std::string_view(error.what()).size() + 1)};
  }
}

MemoryUse Subject::Stock(std::string_view bytes) const {
  const google::protobuf::LogSilencer silencer;
  // Looked up before the meter starts, so that what the library builds for its first use of a type
  // isn't counted.
  const auto& stockClass = StockClassOf(type);
  Meter meter;
  // The message is a temporary that is gone after this statement; the peak outlasts it.
  const bool isSound = std::unique_ptr<google::protobuf::Message>(stockClass.New())
                           ->ParseFromArray(bytes.data(), static_cast<int>(bytes.size()));
  return {isSound, meter.Peak()};
}

const std::vector<Subject>& Subjects() {
  // Built once and kept, so references and iterators into the list stay valid between calls.
  static const auto s_all = [] {
    std::vector<Subject> all;
    VisitMessages([&]<class M>() { all.push_back({M::kType, &ParseAs<M>}); });
    return all;
  }();
  return s_all;
}

}  // namespace protomodel

// The plain form below calls this one, and the standard array forms end up in these as well, so a
// block is noted once.
void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
  void* const block = std::malloc(size);
  protomodel::Meter::Made(block, size);
  return block;
}
void* operator new(std::size_t size) {
  if (void* const block = operator new(size, std::nothrow)) return block;
  throw std::bad_alloc();
}
// The meter's own table frees its nodes through here too; no meter is set at that moment, so they
// pass unnoted.
void operator delete(void* block) noexcept {
  protomodel::Meter::Freed(block);
  std::free(block);
}
void operator delete(void* block, std::size_t) noexcept { operator delete(block); }
