/*
 * Measures relay values, describes them for the log, hands their fields to a reader or writer, and
 * merges changes into a map of properties.
 */
#include "net/relay/relay_value.h"

#include "platform/core/format.h"

namespace game {

std::size_t RelayValue::Size() const {
  std::size_t size = sizeof(*this);
  for (const auto& text : _texts) size += sizeof(std::string) + text.size();
  return size;
}

std::string RelayValue::ToText() const {
  switch (_kind) {
    case Kind::None: return "none";
    case Kind::Bool: return _number != 0 ? "true" : "false";
    case Kind::Byte:
    case Kind::Int: return std::to_string(_number);
    // A value that was read from bytes may be marked as text without holding exactly one. It shows
    // as empty.
    case Kind::Text: return AsText().value_or("");
    case Kind::Record:
    case Kind::Records: break;
  }
  return Format("{0} bytes", Size());
}

void RelayValue::Visit(Fields& fields) {
  // Every kind uses the same three fields, so a reader needs no branch on the kind.
  fields("kind", _kind);
  fields("number", _number);
  fields("texts", _texts);
}

void Apply(const RelayProperties& changes, RelayProperties& properties) {
  for (const auto& [key, value] : changes) {
    // The two maps must be different ones, or erase would invalidate the loop's own iterator.
    if (value.IsNone())
      properties.erase(key);
    else
      properties[key] = value;
  }
}

std::size_t SizeOf(const RelayProperties& properties) {
  std::size_t size = 0;
  for (const auto& [key, value] : properties) size += key.size() + value.Size();
  return size;
}

std::string ToText(const RelayProperties& properties) {
  std::string text;
  for (const auto& [key, value] : properties)
    text += Format("{0}{1}: {2}", text.empty() ? "" : ", ", key, value.ToText());
  return text;
}

}  // namespace game
