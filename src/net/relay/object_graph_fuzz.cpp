#include <algorithm>
#include <cstdlib>

#include "net/testing/object_graph_samples.h"
#include "platform/core/errors.h"

using namespace game::samples;  // NOLINT: this is a program

// Whatever bytes come, they are refused or are exactly what the record that was read is written as.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  const std::string_view bytes(reinterpret_cast<const char*>(data), size);
  try {
    if (Write(Read<PlayerProfile>(bytes)) != bytes) std::abort();
  } catch (const game::FormatException&) {
  }
  return 0;
}

extern "C" std::size_t LLVMFuzzerMutate(std::uint8_t* data, std::size_t size, std::size_t maxSize);

// Begins with a sound record, so that the changes reach every part of the reader.
extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t maxSize, unsigned) {
  if (size > 1) return LLVMFuzzerMutate(data, size, maxSize);
  const auto sample = Write(SampleProfile());
  std::ranges::copy(sample, data);
  return sample.size();
}
