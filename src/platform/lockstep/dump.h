// Frames as text, to find out where two devices came apart.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace game {
struct FieldType;
}

namespace game::lockstep {

class Frame;

struct PrintOptions {
  bool rawValues = false;           // the bytes of records in place of their fields
  bool componentChecksums = false;  // behind each component
};

// The sections of a dump, one record a line.
class FramePrinter {
 public:
  explicit FramePrinter(const Frame& frame, PrintOptions options = {}) : _frame(frame), _options(options) {}

  std::string Globals() const;         // "globals {...}"
  std::string Entities() const;        // "12.3 Unit {...}" for each component, entities by index
  std::string AssetChecksums() const;  // "#NUMBER path: checksum"
  std::string Heap() const;            // all memory of the frame, 32 bytes behind their offset; no lines of zeros

 private:
  std::string Record(const void* record, std::size_t size, const FieldType& (*fields)()) const;

  const Frame& _frame;
  const PrintOptions _options;
};

// Globals and entities, behind a line with the frame's number and checksum.
std::string DumpFrame(const Frame& frame);

// The records that differ, "- " before those of the first dump and "+ " before those of the second. When only the first
// line does, the difference lies in what isn't printed: the random numbers' state, who is connected, which systems are
// on, or memory that nothing uses any more.
std::string CompareDumps(std::string_view first, std::string_view second);

}  // namespace game::lockstep
