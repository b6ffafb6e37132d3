// Values that the players of a room exchange through the relay: of properties, and in events.
//
//   client.SetPlayerProperties(actor, {{"ready", true}, {"profile", RelayValue::OfRecord(kProfileCode, profile)}});
//   const auto profile = player.properties.at("profile").AsRecord<RoomPlayerProfile>(kProfileCode);
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "net/relay/object_graph.h"
#include "platform/core/errors.h"
#include "platform/core/fields.h"

namespace game {

// Values come from other players, so every reader gives nothing for a value of another kind or a damaged record.
class RelayValue {
 public:
  RelayValue() = default;  // Setting a property to this removes it.
  RelayValue(bool value) : _kind(Kind::Bool), _number(value) {}
  RelayValue(std::uint8_t value) : _kind(Kind::Byte), _number(value) {}
  RelayValue(std::int32_t value) : _kind(Kind::Int), _number(value) {}
  RelayValue(std::string text) : _kind(Kind::Text), _texts{std::move(text)} {}
  RelayValue(const char* text) : RelayValue(std::string(text)) {}

  template <class T>
  static RelayValue OfRecord(std::uint8_t typeCode, const T& record) {
    return Of(Kind::Record, typeCode, std::span(&record, 1));
  }
  template <class T>
  static RelayValue OfRecords(std::uint8_t typeCode, const std::vector<T>& records) {
    return Of(Kind::Records, typeCode, std::span(records));
  }

  bool IsNone() const { return _kind == Kind::None; }
  std::optional<bool> AsBool() const { return As<bool>(Kind::Bool); }
  std::optional<std::uint8_t> AsByte() const { return As<std::uint8_t>(Kind::Byte); }
  std::optional<std::int32_t> AsInt() const { return As<std::int32_t>(Kind::Int); }
  std::optional<std::string> AsText() const {
    return _kind == Kind::Text && _texts.size() == 1 ? std::optional(_texts.front()) : std::nullopt;
  }
  template <class T>
  std::optional<T> AsRecord(std::uint8_t typeCode) const {
    auto records = Read<T>(Kind::Record, typeCode);
    return records && records->size() == 1 ? std::optional(std::move(records->front())) : std::nullopt;
  }
  template <class T>
  std::optional<std::vector<T>> AsRecords(std::uint8_t typeCode) const {
    return Read<T>(Kind::Records, typeCode);
  }

  std::size_t Size() const;    // About the memory that it takes.
  std::string ToText() const;  // For the log. Of records it tells only the size.
  bool operator==(const RelayValue&) const = default;
  void Visit(Fields& fields);

 private:
  enum class Kind : std::uint8_t { None, Bool, Byte, Int, Text, Record, Records };

  template <class T>
  static RelayValue Of(Kind kind, std::uint8_t typeCode, std::span<const T> records) {
    RelayValue value(typeCode);
    value._kind = kind;
    for (const auto& record : records) value._texts.push_back(WriteObjectGraph(&record, FieldTypeOf<T>()));
    return value;
  }

  template <class T>
  std::optional<T> As(Kind kind) const {
    return _kind == kind ? std::optional(static_cast<T>(_number)) : std::nullopt;
  }

  template <class T>
  std::optional<std::vector<T>> Read(Kind kind, std::uint8_t typeCode) const {
    if (_kind != kind || _number != typeCode) return std::nullopt;
    std::vector<T> records;
    try {
      for (const auto& bytes : _texts) ReadObjectGraph(bytes, &records.emplace_back(), FieldTypeOf<T>());
    } catch (const FormatException&) {
      return std::nullopt;
    }
    return records;
  }

  Kind _kind = Kind::None;
  std::int32_t _number = 0;         // For records this is their type code.
  std::vector<std::string> _texts;  // One text, or the bytes of each record.
};

using RelayProperties = std::map<std::string, RelayValue>;

// Sets the changed values, and removes the keys whose value is empty.
void Apply(const RelayProperties& changes, RelayProperties& properties);
std::size_t SizeOf(const RelayProperties& properties);
std::string ToText(const RelayProperties& properties);

}  // namespace game
