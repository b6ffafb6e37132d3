/*
 * Turns a frame into text, one record a line, and compares two such texts. FramePrinter takes
 * sizes and field lists from the simulation's rules and the bytes from the frame's storage; Record
 * then writes one record as JSON or hex. DumpFrame puts a line with number and checksum before
 * globals and entities. CompareDumps splits both texts into lines again and pairs them by what
 * stands before the fields, so the order of lines doesn't matter.
 */
#include "platform/lockstep/dump.h"

#include <algorithm>
#include <boost/crc.hpp>
#include <map>

#include "platform/core/format.h"
#include "platform/core/json.h"
#include "platform/core/text.h"
#include "platform/lockstep/fields.h"
#include "platform/lockstep/simulation.h"

namespace game::lockstep {
namespace {

// The lines of a dump by what stands before their fields.
std::map<std::string_view, std::string_view> RecordsOf(std::string_view dump) {
  // Keys and values are views into the dump, so its text must outlive the map.
  std::map<std::string_view, std::string_view> records;
  while (!dump.empty()) {
    const auto line = TakePart(dump, '\n');
    // "12.3 Unit {...}" gets the key "12.3 Unit". A line without " {" is its own key, and of two
    // lines with the same key the later one stays.
    records[line.substr(0, line.find(" {"))] = line;
  }
  return records;
}

std::string Hex(const void* bytes, std::size_t size) {
  std::string text;
  for (const auto byte : std::span(static_cast<const std::uint8_t*>(bytes), size))
    text += {"0123456789ABCDEF"[byte >> 4], "0123456789ABCDEF"[byte & 15]};
  return text;
}

std::string Crc64(const void* bytes, std::size_t size) {
  boost::crc_optimal<64, 0x42F0E1EBA9EA3693, ~0ULL, ~0ULL, true, true> crc;
  crc.process_bytes(bytes, size);
  return Format("{0:X16}", static_cast<std::uint64_t>(crc.checksum()));
}

}  // namespace

std::string FramePrinter::Record(const void* record, std::size_t size, const FieldType& (*fields)()) const {
  if (!fields) return "{}";
  if (_options.rawValues) return "{" + Hex(record, size) + "}";
  // Collection fields hold only handles; the scope has them looked up in this frame's storage
  // while ToJson visits the record.
  const detail::VisitScope scope(const_cast<detail::Storage&>(_frame._storage));
  return ToJson(record, fields());
}

std::string FramePrinter::Globals() const {
  const auto& globals = _frame._simulation.GameRules().globals;
  if (!globals.fields) return "";
  return "globals " + Record(_frame.GlobalsOf(globals.typeIndex), globals.size, globals.fields) + "\n";
}

std::string FramePrinter::Entities() const {
  const auto types = _frame._simulation.GameRules().components.All();
  std::string text;
  for (const auto entity : _frame.Entities())
    for (std::uint32_t type = 1; type < types.size(); ++type) {
      const auto* const component = _frame._storage.Find(type, entity);
      if (!component) continue;
      const auto& info = types[type];
      text += Format("{0} {1} {2}", entity, info.type.Name(), Record(component, info.size, info.fields));
      text += _options.componentChecksums ? " " + Crc64(component, info.size) + "\n" : "\n";
    }
  return text;
}

std::string FramePrinter::AssetChecksums() const {
  std::string text;
  for (const auto* const asset : _frame._simulation.GameRules().assets->All()) {
    const auto json = asset->Json();
    text += Format("{0}: {1}\n", AssetIdText(asset->Id()) + " " + asset->Path(), Crc64(json.data(), json.size()));
  }
  return text;
}

std::string FramePrinter::Heap() const {
  constexpr std::size_t kLine = 32;
  const auto bytes = _frame._storage.Bytes();
  std::string text;
  for (std::size_t at = 0; at < bytes.size(); at += kLine) {
    const auto line = bytes.subspan(at, std::min(kLine, bytes.size() - at));
    // Offsets stay true although lines are left out: after 00000000 the next may be 00000040 if
    // the 32 bytes at 00000020 are zeros.
    if (std::ranges::any_of(line, [](std::byte byte) { return byte != std::byte{}; }))
      text += Format("{0:X8} {{{1}}}\n", at, Hex(line.data(), line.size()));
  }
  return text;
}

std::string DumpFrame(const Frame& frame) {
  const FramePrinter printer(frame);
  return Format("frame {{\"number\":{0},\"checksum\":\"{1:X16}\"}}\n", frame.Number(), frame.CalculateChecksum()) +
         printer.Globals() + printer.Entities();
}

std::string CompareDumps(std::string_view first, std::string_view second) {
  const auto before = RecordsOf(first);
  const auto after = RecordsOf(second);
  std::string text;
  const auto add = [&](const char* mark, std::string_view line) { text.append(mark).append(line).append("\n"); };
  for (const auto& [record, line] : before) {
    const auto other = after.find(record);
    // A record in both dumps with the same text is left out; with another text its two lines stand
    // together, "- " first.
    if (other != after.end() && other->second == line) continue;
    add("- ", line);
    if (other != after.end()) add("+ ", other->second);
  }
  // What only the second dump has comes last, in the order of the keys as text, where "10.1"
  // stands before "9.1".
  for (const auto& [record, line] : after)
    if (!before.contains(record)) add("+ ", line);
  return text;
}

}  // namespace game::lockstep
