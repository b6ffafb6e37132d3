/*
 * Looks up a unit's values by name and falls back to zero where one is missing, so that behaviour
 * goes on with incomplete data. The blackboard stores hashes of the names, while the configuration
 * is searched by the names themselves. A miss in either leaves an entry in the blackboard to keep
 * it from being logged again, so even reading can change the frame.
 */
#include "platform/lockstep/behaviour/blackboard.h"

#include <algorithm>

#include "platform/core/fields.h"
#include "platform/core/format.h"
#include "platform/lockstep/behaviour/state_machine.h"
#include "platform/lockstep/frame.h"

namespace game::lockstep {

// "1, 2.5, -3" fills x, y and z in turn; numbers that aren't given stay 0, and a truth becomes 1
// or 0. A comma after the third number ends the loop and raises the exception.
AIValue AIValue::Parse(std::string_view text) {
  if (text == "true" || text == "false") return text == "true";
  AIValue value;
  for (auto* const number : {&value._numbers.x, &value._numbers.y, &value._numbers.z}) {
    const auto comma = text.find(',');
    *number = FP::Parse(text.substr(0, comma));
    if (comma == std::string_view::npos) return value;
    // With nothing but spaces after the comma the search gives npos, which is more than may be
    // removed; the limit leaves an empty text for the next turn.
    text.remove_prefix(std::min(text.find_first_not_of(' ', comma + 1), text.size()));
  }
  throw FormatException("A behaviour value has three numbers at most.");
}

std::string ToString(const AIValue& value) {
  const auto [x, y, z] = value.As<FPVector3>();
  return ToString(x) + ", " + ToString(y) + ", " + ToString(z);
}

void AIValues::Visit(Fields& fields) { fields("values", values); }

Blackboard Blackboard::From(Frame& frame, AssetRef<AIValues> initial) {
  Blackboard blackboard;
  // Made before the initial values are looked up, so a unit without any still gets its dictionary.
  const auto entries = frame.Allocate(blackboard.entries);
  if (const auto* const values = frame.Find(initial))
    for (const auto& [key, value] : values->values) entries.Set(AssetIdOf(key), value);
  return blackboard;
}

AIValue Blackboard::Find(Frame& frame, EntityRef entity, std::string_view key) {
  const auto* const blackboard = frame.Get<Blackboard>(entity);
  if (!blackboard) return {};
  const auto entries = frame.Resolve(blackboard->entries);
  if (const auto* const value = entries.Find(AssetIdOf(key))) return *value;
  frame.Log(Severity::Warning, Format("The blackboard of {0} lacks \"{1}\".", entity, key));
  Set(frame, entity, key, {});
  return {};
}

void Blackboard::Set(Frame& frame, EntityRef entity, std::string_view key, const AIValue& value) {
  if (auto* const blackboard = frame.Get<Blackboard>(entity))
    frame.Allocate(blackboard->entries).Set(AssetIdOf(key), value);
}

void Blackboard::Visit(Fields& fields) { fields("entries", entries); }

AIValue FindConfigValue(Frame& frame, EntityRef entity, std::string_view key) {
  const auto* const agent = frame.Get<StateMachineAgent>(entity);
  const auto* const config = agent ? frame.Find(agent->config) : nullptr;
  if (config)
    if (const auto found = config->values.find(key); found != config->values.end()) return found->second;
  // The blackboard remembers what was logged, under a key that no name has: theirs are odd.
  auto* const blackboard = frame.Get<Blackboard>(entity);
  // Add tells whether the entry is new, so a second miss stays silent. Without a blackboard there
  // is nowhere to note it, and each miss is logged.
  if (!blackboard || frame.Allocate(blackboard->entries).Add(~AssetIdOf(key), {}))
    frame.Log(Severity::Warning, Format("The behaviour configuration of {0} lacks \"{1}\".", entity, key));
  return {};
}

// Unlike a missing name, a missing function is noted nowhere and so is logged at each call.
AIValue Evaluate(Frame& frame, EntityRef entity, AssetRef<AIFunction> function) {
  if (const auto* const found = frame.Find(function)) return found->Evaluate(frame, entity);
  frame.Log(Severity::Error, Format("The behaviour of {0} names {1}, which isn't there.", entity, function));
  return {};
}

}  // namespace game::lockstep
