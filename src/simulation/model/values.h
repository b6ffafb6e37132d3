// Small values that records of all kinds hold.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>

#include "simulation/model/engine.h"

namespace game::simulation {

// A text of at most 14 UTF-16 units. A longer one raises an ArgumentException.
class QString30 {
 public:
  constexpr QString30() = default;
  QString30(std::string_view text);  // NOLINT: stands for a text
  static QString30 Parse(std::string_view text);

  operator std::string_view() const { return _text.data(); }  // NOLINT
  friend bool operator==(const QString30&, const QString30&) = default;
  friend bool operator==(const QString30& a, std::string_view b) { return b == a._text.data(); }
  friend std::string ToString(const QString30& value) { return value._text.data(); }

 private:
  std::array<char, 48> _text{};  // UTF-8, the rest zero
};

// The number that stands for a card, general or skill in battles: the hash of its id. Data names the id.
struct IdHashcode {
  std::int32_t value = 0;

  static IdHashcode Parse(std::string_view id);
  constexpr operator std::int32_t() const { return value; }  // NOLINT
  friend std::string ToString(IdHashcode hash) { return std::to_string(hash.value); }
};

// Links configuration to a card, general or skill of the meta-game.
struct MetaConnector {
  std::string id;
  std::int32_t idHashcode = 0;  // follows from the id

  bool IsNone() const { return idHashcode == 0 || id == "None"; }
  void Visit(Fields& fields);
};

// A small value that takes 8 bytes, so that a large one can follow it in a record without a gap.
template <class T>
class Padded {
 public:
  constexpr Padded(T value = {}) : _value(value) {}  // NOLINT: stands for the value
  constexpr operator T() const { return _value; }    // NOLINT
  template <class Type = FieldType>
  static Type DescribeField() {
    return FieldTypeOf<T>();
  }

 private:
  T _value;
  std::array<std::uint8_t, 8 - sizeof(T)> _reserved{};
};

template <class T>
  requires std::is_class_v<T>
class Padded<T> : public T {
 public:
  using T::T;
  constexpr Padded(T value = {}) : T(value) {}  // NOLINT
  template <class Type = FieldType>
  static Type DescribeField() {
    return FieldTypeOf<T>();
  }

 private:
  std::array<std::uint8_t, 8 - sizeof(T)> _reserved{};
};

}  // namespace game::simulation
