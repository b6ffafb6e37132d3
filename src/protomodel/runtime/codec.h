// Codecs, which read and write the members of messages. Only generated sources include this.
#pragma once

#include <algorithm>
#include <type_traits>
#include <utility>
#include <variant>
#include <vector>

#include "protomodel/runtime/doubles.h"
#include "protomodel/runtime/map.h"
#include "protomodel/runtime/message.h"
#include "protomodel/runtime/part_members.h"
#include "protomodel/runtime/wire.h"

namespace protomodel {

// One field in the table of its message.
struct Field {
  std::uint32_t number;
  std::uint32_t offset;  // of the member
  // Says no, and reads nothing, when the member doesn't take this type of value.
  bool (*read)(Reader& reader, WireType type, void* member);
  // Writes nothing when the member is absent, empty or 0.
  void (*write)(Writer& writer, std::uint32_t number, const void* member);
};

namespace detail {

void Read(Reader& reader, Message& message, const MessageType& type);
void Write(Writer& writer, const Message& message, const MessageType& type);

template <class T>
concept IsNumber = std::is_arithmetic_v<T> || std::is_enum_v<T>;

// Single values: what stands behind one tag.

template <class T>
inline constexpr WireType kWireType = WireType::Bytes;
template <IsNumber T>
inline constexpr WireType kWireType<T> = WireType::Varint;
template <>
inline constexpr WireType kWireType<float> = WireType::Fixed32;
template <>
inline constexpr WireType kWireType<double> = WireType::Fixed64;

template <IsNumber T>
void ReadValue(Reader& reader, T& value) {
  if constexpr (std::is_floating_point_v<T>)
    value = reader.Fixed<T>();
  else if constexpr (std::is_same_v<T, bool>)
    value = reader.Varint() != 0;
  else
    value = static_cast<T>(reader.Varint());
}
inline void Replace(String& value, std::string_view text) {
  value = {};  // the old text goes before the new one comes
  value = text;
}
inline void ReadValue(Reader& reader, String& value) { Replace(value, reader.Text()); }
template <class K>
void ReadValue(Reader& reader, MapKey<K>& key) {
  if constexpr (std::is_same_v<K, std::string>)
    key.value = reader.Text();
  else
    ReadValue(reader, key.value);
}
template <class T>
T& MakePart(Reader& reader, Part<T>& part) {
  if (!part) reader.Claim(sizeof(T) + 2 * sizeof(part));
  return part.Set();
}
template <class T>
void ReadValue(Reader& reader, Part<T>& part) {
  auto nested = reader.Nested();
  Read(nested, MakePart(reader, part), T::kType);
}

// Negative numbers of any width take all 64 bits.
template <IsNumber T>
std::uint64_t ToVarint(T value) {
  return static_cast<std::uint64_t>(static_cast<std::int64_t>(value));
}

template <IsNumber T>
void WriteValue(Writer& writer, T value) {
  if constexpr (std::is_floating_point_v<T>)
    writer.Fixed(value);
  else
    writer.Varint(ToVarint(value));
}

template <IsNumber T>
void WriteTagged(Writer& writer, std::uint32_t number, T value) {
  if constexpr (std::is_floating_point_v<T>) {
    writer.Fixed(value);
    writer.WriteTag({number, kWireType<T>});
  } else {
    writer.Number(number, ToVarint(value));
  }
}
inline void WriteTagged(Writer& writer, std::uint32_t number, std::string_view value) { writer.Text(number, value); }
template <class T>
void WriteTagged(Writer& writer, std::uint32_t number, const Part<T>& part) {
  const auto behind = writer.Size();
  if (part) Write(writer, *part, T::kType);
  writer.Enclose(number, behind);
}

template <IsNumber T>
bool IsSet(T value) {
  if constexpr (std::is_same_v<T, double>)
    return std::bit_cast<std::uint64_t>(value) != 0;
  else if constexpr (std::is_same_v<T, float>)
    return std::bit_cast<std::uint32_t>(value) != 0;
  else
    return value != T{};
}
inline bool IsSet(const String& value) { return !value.empty(); }
template <class T>
bool IsSet(const Part<T>& part) {
  return static_cast<bool>(part);
}

// Members: a value, a list or a map.

template <class T>
struct Codec {
  static bool Read(Reader& reader, WireType type, T& member) {
    if (type != kWireType<T>) return false;
    ReadValue(reader, member);
    return true;
  }
  static void Write(Writer& writer, std::uint32_t number, const T& member) {
    if (IsSet(member)) WriteTagged(writer, number, member);
  }
};

// Numbers are written behind one tag, and read in both forms.
template <class List, class T = typename List::value_type>
struct ListCodec {
  static bool Read(Reader& reader, WireType type, List& member) {
    if (type == kWireType<T>) {
      if constexpr (std::is_same_v<T, String>) member.reserve(2);  // more would exceed the stock list of one text
      ReadValue(reader, member.emplace_back());
      return true;
    }
    if constexpr (IsNumber<T>) {
      if (type == WireType::Bytes) {
        const auto bytes = reader.Bytes();
        if constexpr (std::is_same_v<List, Doubles>) member.reserve(member.size() + bytes.size() / sizeof(T));
        for (Reader packed(bytes); !packed.AtEnd();) ReadValue(packed, member.emplace_back());
        return true;
      }
    }
    return false;
  }
  static void Write(Writer& writer, std::uint32_t number, const List& member) {
    if constexpr (IsNumber<T>) {
      if (member.empty()) return;
      const auto behind = writer.Size();
      for (auto value = member.end(); value != member.begin();) WriteValue(writer, *--value);
      writer.Enclose(number, behind);
    } else {
      for (auto value = member.end(); value != member.begin();) WriteTagged(writer, number, *--value);
    }
  }
};
template <class T>
struct Codec<std::vector<T>> : ListCodec<std::vector<T>> {};
template <>
struct Codec<Doubles> : ListCodec<Doubles> {};

// The entries of a map without their type: one function sorts those of all maps with such keys.
template <class K>
using EntryByKey = std::pair<decltype(MapKey<K>::value), const void*>;
template <class K>
void SortFromTheLast(std::vector<std::pair<K, const void*>>& entries) {
  std::sort(entries.begin(), entries.end(), [](const auto& a, const auto& b) { return a.first > b.first; });
}

// Each entry is a message of its own, with the key as field 1 and the value as field 2.
template <class K, class V>
struct Codec<Map<K, V>> {
  static bool Read(Reader& reader, WireType type, Map<K, V>& member) {
    if (type != WireType::Bytes) return false;
    MapKey<K> key;
    V value{};
    for (auto entry = reader.Nested(); !entry.AtEnd();) {
      const auto tag = entry.ReadTag();
      if (tag == Tag(1, kWireType<K>))
        ReadValue(entry, key);
      else if (tag == Tag(2, kWireType<V>))
        ReadValue(entry, value);
      else
        entry.Skip(tag);
    }
    if constexpr (requires { value.Set(); })
      MakePart(reader, value);  // an entry without a value holds an empty message
    member.Set(key, std::move(value));
    return true;
  }
  static void Write(Writer& writer, std::uint32_t number, const Map<K, V>& member) {
    if (!writer.Sorted()) {
      for (auto entry = member.end(); entry != member.begin();) WriteEntry(writer, number, *--entry);
      return;
    }
    std::vector<EntryByKey<K>> entries;
    for (const auto& entry : member) entries.push_back({entry.first, &entry});
    SortFromTheLast(entries);
    for (const auto& [key, entry] : entries)
      WriteEntry(writer, number, *static_cast<const typename Map<K, V>::Entry*>(entry));
  }

 private:
  static void WriteEntry(Writer& writer, std::uint32_t number, const typename Map<K, V>::Entry& entry) {
    const auto behind = writer.Size();
    WriteTagged(writer, 2, entry.second);
    WriteTagged(writer, 1, entry.first);
    writer.Enclose(number, behind);
  }
};

// A text that may hold any bytes.
struct BytesCodec {
  static bool Read(Reader& reader, WireType type, String& member) {
    if (type != WireType::Bytes) return false;
    Replace(member, reader.Bytes());
    return true;
  }
  static void Write(Writer& writer, std::uint32_t number, const String& member) {
    Codec<String>::Write(writer, number, member);
  }
};

// One alternative of a member that holds at most one of several fields.
template <class Variant, std::size_t Index>
struct AlternativeCodec {
  static bool Read(Reader& reader, WireType type, Variant& member) {
    if (type != kWireType<std::variant_alternative_t<Index, Variant>>) return false;
    ReadValue(reader, member.index() == Index ? *std::get_if<Index>(&member) : member.template emplace<Index>());
    return true;
  }
  static void Write(Writer& writer, std::uint32_t number, const Variant& member) {
    if (const auto* const value = std::get_if<Index>(&member)) WriteTagged(writer, number, *value);
  }
};

}  // namespace detail

template <class Member, class Codec = detail::Codec<Member>>
constexpr Field FieldOf(std::uint32_t number, std::size_t offset) {
  return {number, static_cast<std::uint32_t>(offset),
          [](Reader& reader, WireType type, void* member) {
            return Codec::Read(reader, type, *static_cast<Member*>(member));
          },
          [](Writer& writer, std::uint32_t number, const void* member) {
            Codec::Write(writer, number, *static_cast<const Member*>(member));
          }};
}

}  // namespace protomodel
