#include "net/relay/relay_value.h"

namespace game {

std::size_t RelayValue::Size() const {
  std::size_t size = sizeof(*this);
  for (const auto& text : _texts) size += sizeof(text) + text.size();
  return size;
}

void RelayValue::Visit(Fields& fields) {
  fields("kind", _kind);
  fields("number", _number);
  fields("texts", _texts);
}

void Apply(const RelayProperties& changes, RelayProperties& properties) {
  for (const auto& [key, value] : changes) {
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

}  // namespace game
