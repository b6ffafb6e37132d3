#include "platform/lockstep/dump.h"

#include <map>

#include "platform/core/format.h"
#include "platform/core/json.h"
#include "platform/lockstep/fields.h"
#include "platform/lockstep/simulation.h"

namespace game::lockstep {
namespace {

// The lines of a dump by what stands before their fields.
std::map<std::string_view, std::string_view> RecordsOf(std::string_view dump) {
  std::map<std::string_view, std::string_view> records;
  while (!dump.empty()) {
    const auto line = dump.substr(0, dump.find('\n'));
    records[line.substr(0, line.find(" {"))] = line;
    dump.remove_prefix(std::min(dump.size(), line.size() + 1));
  }
  return records;
}

}  // namespace

std::string DumpGlobals(const Frame& frame) {
  const auto& globals = frame._simulation.GameRules().globals;
  if (!globals.fields) return "";
  const detail::VisitScope scope(const_cast<detail::Storage&>(frame._storage));
  return "globals " + ToJson(frame.GlobalsOf(globals.typeIndex), globals.fields()) + "\n";
}

std::string DumpEntities(const Frame& frame) {
  const detail::VisitScope scope(const_cast<detail::Storage&>(frame._storage));
  const auto types = frame._simulation.GameRules().components.All();
  std::string text;
  for (const auto entity : frame.Entities())
    for (std::uint32_t type = 1; type < types.size(); ++type) {
      const auto* const component = frame._storage.Find(type, entity);
      if (!component) continue;
      const auto fields = types[type].fields ? ToJson(component, types[type].fields()) : "{}";
      text += Format("{0} {1} {2}\n", entity, types[type].type.Name(), fields);
    }
  return text;
}

std::string DumpFrame(const Frame& frame) {
  return Format("frame {{\"number\":{0},\"checksum\":\"{1:X16}\"}}\n", frame.Number(), frame.Checksum()) +
         DumpGlobals(frame) + DumpEntities(frame);
}

std::string CompareDumps(std::string_view first, std::string_view second) {
  const auto before = RecordsOf(first);
  const auto after = RecordsOf(second);
  std::string text;
  const auto add = [&](const char* mark, std::string_view line) { text.append(mark).append(line).append("\n"); };
  for (const auto& [record, line] : before) {
    const auto other = after.find(record);
    if (other != after.end() && other->second == line) continue;
    add("- ", line);
    if (other != after.end()) add("+ ", other->second);
  }
  for (const auto& [record, line] : after)
    if (!before.contains(record)) add("+ ", line);
  return text;
}

}  // namespace game::lockstep
