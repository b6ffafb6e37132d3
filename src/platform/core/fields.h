// One list of fields a class, from which loading, saving, comparing and printing all derive.
//
//   struct Reward {
//     std::string Id;
//     int Amount = 1;
//     void Visit(Fields& fields) {
//       fields("id", Id);
//       fields("amount", Amount);
//     }
//   };
#pragma once

#include <array>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "platform/core/enum_names.h"
#include "platform/core/type.h"

namespace game {

struct FieldType;

// What a handle in a field is, and what it points to: tells loaders which of them sets it.
struct Reference {
  Type handle;
  Type target;
};

// The visitor to which a class shows its fields.
class Fields {
 public:
  // `plain` says what the field holds in a default template: see platform/scene/plain_template.h.
  template <class T>
  void operator()(const char* name, T& value, const char* plain = nullptr);
  // A field of a type that only the program's data names.
  void operator()(const char* name, void* value, const FieldType& type) { Field(name, value, type); }

 protected:
  ~Fields() = default;
  const char* Plain() const { return _plain; }  // of the field that has just been shown

 private:
  virtual void Field(const char* name, void* value, const FieldType& type) = 0;

  const char* _plain = nullptr;
};

enum class FieldKind : std::uint8_t {
  Bool,
  Signed,
  Unsigned,
  Single,
  Double,
  Text,
  Value,
  Enum,
  Record,
  List,
  Map,
  Optional,
  Reference
};

// How to reach into a value whose C++ type is not known. Only the members that its kind needs are set.
struct FieldType {
  FieldKind kind;
  std::uint8_t size;  // in bytes, of numbers, values and enumerations

  // Value: a type that says itself how it is written. Enumerations are read from texts too.
  std::string (*toText)(const void* value) = nullptr;
  void (*fromText)(void* value, std::string_view text) = nullptr;

  // Enum
  const std::string_view* names = nullptr;
  std::size_t nameCount = 0;

  // Enum and Record: the class
  Type self = {};

  // Record
  void (*visit)(void* record, Fields& fields) = nullptr;

  // List, Map and Optional: their elements, in order. A map's keys are seen as texts; one with other keys says of which
  // type they are. A list without `add` has a fixed length.
  const FieldType& (*element)() = nullptr;
  const FieldType& (*key)() = nullptr;
  std::size_t (*count)(const void* all) = nullptr;
  void* (*at)(void* all, std::size_t index) = nullptr;
  std::string (*keyAt)(const void* map, std::size_t index) = nullptr;
  void (*clear)(void* all) = nullptr;
  void* (*add)(void* all, std::string_view key) = nullptr;

  // Reference
  Reference reference = {};

  // References, and values that are more than their bytes
  bool (*equal)(const void* a, const void* b) = nullptr;
  void (*copy)(const void* from, void* to) = nullptr;

  // For visitors and callers that only read.
  void Visit(const void* record, Fields& reader) const { visit(const_cast<void*>(record), reader); }
  const void* At(const void* all, std::size_t index) const { return at(const_cast<void*>(all), index); }
};

template <class T>
const FieldType& FieldTypeOf();

namespace detail {

template <class T>
concept HasFields = requires(T& value, Fields& fields) { value.Visit(fields); };

// A value that is written as one text or number has `static T Parse(std::string_view)` and a ToString beside it.
template <class T>
concept IsValue = requires(std::string_view text) {
  { T::Parse(text) } -> std::same_as<T>;
};

// Any other type can describe itself: `static FieldType DescribeField()`.
template <class T>
concept DescribesItself = requires { T::DescribeField(); };

// A handle to something else says `static constexpr Reference Refers()` and is set by the loader that knows it.
template <class T>
concept IsReference = requires { T::Refers(); };

template <class T>
concept IsList = requires(T& list) {
  list.emplace_back();
  list[0];
} && !std::is_same_v<T, std::string>;

template <class T>
concept IsArray = !IsList<T> && requires(T& array) {
  std::tuple_size<T>::value;
  array.fill(array[0]);
};

template <class T>
concept IsMap = requires(T& map) {
  typename T::mapped_type;
  map.try_emplace(std::string());
};

template <class T>
concept IsOptional = requires(T& optional) {
  optional.emplace();
  optional.reset();
  *optional;
};

template <class T>
constexpr FieldType NumberType() {
  if constexpr (std::is_same_v<T, bool>)
    return {FieldKind::Bool, 1};
  else if constexpr (std::is_same_v<T, float>)
    return {FieldKind::Single, 4};
  else if constexpr (std::is_same_v<T, double>)
    return {FieldKind::Double, 8};
  else
    return {std::is_signed_v<T> ? FieldKind::Signed : FieldKind::Unsigned, sizeof(T)};
}

template <class T>
FieldType RecordType() {
  FieldType type{FieldKind::Record, 0};
  type.self = Type::Of<T>();
  type.visit = [](void* record, Fields& fields) { static_cast<T*>(record)->Visit(fields); };
  return type;
}

template <class T>
FieldType EnumType() {
  FieldType type{FieldKind::Enum, sizeof(T)};
  type.self = Type::Of<T>();
  type.names = kEnumNames<T>.data();
  type.nameCount = kEnumNames<T>.size();
  type.fromText = [](void* value, std::string_view text) {
    *static_cast<T*>(value) = static_cast<T>(RequireEnumerators(NamesOf<T>(), text));
  };
  return type;
}

template <class T>
FieldType ListType() {
  FieldType type{FieldKind::List, 0};
  type.element = &FieldTypeOf<typename T::value_type>;
  type.count = [](const void* all) { return static_cast<const T*>(all)->size(); };
  type.at = [](void* all, std::size_t index) -> void* { return &(*static_cast<T*>(all))[index]; };
  type.clear = [](void* all) { static_cast<T*>(all)->clear(); };
  type.add = [](void* all, std::string_view) -> void* { return &static_cast<T*>(all)->emplace_back(); };
  return type;
}

template <class T>
FieldType ArrayType() {
  FieldType type{FieldKind::List, 0};
  type.element = &FieldTypeOf<typename T::value_type>;
  type.count = [](const void*) { return std::tuple_size<T>::value; };
  type.at = [](void* all, std::size_t index) -> void* { return &(*static_cast<T*>(all))[index]; };
  type.clear = [](void* all) { *static_cast<T*>(all) = T{}; };
  return type;
}

template <class T>
void SetCopy(FieldType& type) {
  type.equal = [](const void* a, const void* b) { return *static_cast<const T*>(a) == *static_cast<const T*>(b); };
  type.copy = [](const void* from, void* to) { *static_cast<T*>(to) = *static_cast<const T*>(from); };
}

template <class T>
FieldType ValueType() {
  FieldType type{FieldKind::Value, sizeof(T)};
  if constexpr (!std::is_trivially_copyable_v<T>) SetCopy<T>(type);
  type.toText = [](const void* value) { return ToString(*static_cast<const T*>(value)); };
  type.fromText = [](void* value, std::string_view text) { *static_cast<T*>(value) = T::Parse(text); };
  return type;
}

template <class T>
FieldType MapType() {
  FieldType type{FieldKind::Map, 0};
  type.element = &FieldTypeOf<typename T::mapped_type>;
  type.count = [](const void* all) { return static_cast<const T*>(all)->size(); };
  type.at = [](void* all, std::size_t index) -> void* {
    return &std::next(static_cast<T*>(all)->begin(), static_cast<std::ptrdiff_t>(index))->second;
  };
  type.keyAt = [](const void* all, std::size_t index) -> std::string {
    return std::next(static_cast<const T*>(all)->begin(), static_cast<std::ptrdiff_t>(index))->first;
  };
  type.clear = [](void* all) { static_cast<T*>(all)->clear(); };
  type.add = [](void* all, std::string_view key) -> void* {
    return &static_cast<T*>(all)->try_emplace(std::string(key)).first->second;
  };
  return type;
}

template <class T>
FieldType OptionalType() {
  FieldType type{FieldKind::Optional, 0};
  type.element = &FieldTypeOf<std::remove_reference_t<decltype(*std::declval<T&>())>>;
  type.count = [](const void* all) -> std::size_t { return static_cast<const T*>(all)->has_value(); };
  type.at = [](void* all, std::size_t) -> void* { return &**static_cast<T*>(all); };
  type.clear = [](void* all) { static_cast<T*>(all)->reset(); };
  type.add = [](void* all, std::string_view) -> void* { return &static_cast<T*>(all)->emplace(); };
  return type;
}

template <class T>
FieldType MakeFieldType() {
  if constexpr (std::is_arithmetic_v<T>)
    return NumberType<T>();
  else if constexpr (DescribesItself<T>)
    return T::DescribeField();
  else if constexpr (IsValue<T>)
    return ValueType<T>();
  else if constexpr (std::is_same_v<T, std::string>)
    return {FieldKind::Text, 0};
  else if constexpr (std::is_enum_v<T>)
    return EnumType<T>();
  else if constexpr (IsReference<T>) {
    FieldType type{FieldKind::Reference, 0};
    type.reference = T::Refers();
    SetCopy<T>(type);
    return type;
  } else if constexpr (HasFields<T>)
    return RecordType<T>();
  else if constexpr (IsMap<T>)
    return MapType<T>();
  else if constexpr (IsList<T>)
    return ListType<T>();
  else if constexpr (IsArray<T>)
    return ArrayType<T>();
  else if constexpr (IsOptional<T>)
    return OptionalType<T>();
  else
    static_assert(!sizeof(T), "a field is a number, a text, an enumeration, a record with Visit, or a collection");
}

}  // namespace detail

template <class T>
const FieldType& FieldTypeOf() {
  static const FieldType type = detail::MakeFieldType<T>();
  return type;
}

template <class T>
void Fields::operator()(const char* name, T& value, const char* plain) {
  _plain = plain;
  Field(name, &value, FieldTypeOf<T>());
}

// Whether two values of one type have equal fields, at every depth. Floating-point numbers are compared by value.
bool EqualFields(const void* a, const void* b, const FieldType& type);

template <class T>
bool EqualFields(const T& a, const T& b) {
  return EqualFields(&a, &b, FieldTypeOf<T>());
}

// Sets the fields of one value from another's of the same type, at every depth. `copied`, where there is one, hears of
// each reference that was copied and may change it.
using CopiedReference = std::function<void(void* reference, const FieldType& type)>;
void CopyFields(const void* from, void* to, const FieldType& type, const CopiedReference& copied = nullptr);

}  // namespace game
