// The maps of messages.
#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "protomodel/runtime/chunked_list.h"

namespace protomodel {

namespace detail {
[[noreturn]] void RaiseMissingKey(std::string_view key);
[[noreturn]] void RaiseMissingKey(std::int64_t key);
}  // namespace detail

// The key with which a map is asked: a text, or a number that may be given as an enumerator.
template <class K>
struct MapKey {
  K value{};

  MapKey() = default;
  MapKey(K number) : value(number) {}
  template <class E>
    requires std::is_enum_v<E>
  MapKey(E enumerator) : value(static_cast<K>(enumerator)) {}

  std::size_t Hash() const { return (static_cast<std::uint64_t>(value) * 0x9E3779B97F4A7C15u) >> 32; }
};

template <>
struct MapKey<std::string> {
  std::string_view value;

  MapKey() = default;
  template <class Text>
    requires std::is_convertible_v<const Text&, std::string_view>
  MapKey(const Text& text) : value(text) {}

  std::size_t Hash() const { return std::hash<std::string_view>()(value); }
};

// Keeps its entries in the order in which their keys arrived: a key that is set again keeps its place.
template <class K, class V>
class Map {
 public:
  using Entry = std::pair<K, V>;  // the key of an entry must not be changed
  using Key = MapKey<K>;

  bool empty() const { return size() == 0; }
  std::size_t size() const { return _entries.size(); }
  auto begin() { return _entries.begin(); }
  auto end() { return _entries.end(); }
  auto begin() const { return _entries.begin(); }
  auto end() const { return _entries.end(); }

  // Null when the key is missing.
  V* Find(Key key) {
    const auto at = Position(key);
    return at < _entries.size() ? &_entries[at].second : nullptr;
  }
  const V* Find(Key key) const { return const_cast<Map&>(*this).Find(key); }

  // An empty value - 0, "", an absent part - when the key is missing.
  const V& Get(Key key) const {
    static const V s_empty{};
    const auto* const value = Find(key);
    return value ? *value : s_empty;
  }

  // Raises a KeyNotFoundException when the key is missing.
  V& At(Key key) {
    if (auto* const value = Find(key)) return *value;
    detail::RaiseMissingKey(key.value);
  }
  const V& At(Key key) const { return const_cast<Map&>(*this).At(key); }

  // Adds an empty value when the key is missing.
  V& operator[](Key key) {
    auto* const slot = _slots.empty() ? nullptr : &_slots[SlotOf(key)];
    if (slot && *slot != 0) return _entries[*slot - 1].second;
    if (auto* const value = slot ? nullptr : Find(key)) return *value;

    auto& entry = _entries.Add();
    entry.first = K(key.value);
    if (slot && size() * 4 <= _slots.size() * 3)
      *slot = static_cast<std::uint32_t>(size());
    else if (size() > kScanned)
      Reindex();
    return entry.second;
  }

  void Set(Key key, V value) { (*this)[key] = std::move(value); }

  bool Remove(Key key) {
    const auto at = Position(key);
    if (at == _entries.size()) return false;
    _entries.RemoveAt(at);
    Reindex();
    return true;
  }

  void Clear() { *this = {}; }

 private:
  static constexpr std::size_t kScanned = 8;  // as many entries are found without an index

  // The slot of the key, or the free one where it would go.
  std::size_t SlotOf(const Key& key) const {
    const auto mask = _slots.size() - 1;
    auto slot = key.Hash() & mask;
    while (_slots[slot] != 0 && _entries[_slots[slot] - 1].first != key.value) slot = (slot + 1) & mask;
    return slot;
  }

  // Where the key's entry is; the number of entries when it is missing.
  std::size_t Position(const Key& key) const {
    if (!_slots.empty()) {
      const auto slot = _slots[SlotOf(key)];
      return slot != 0 ? slot - 1 : size();
    }
    std::size_t at = 0;
    while (at < size() && _entries[at].first != key.value) ++at;
    return at;
  }

  void Reindex() {
    _slots = std::vector<std::uint32_t>();
    if (size() <= kScanned) return;
    _slots.resize(std::bit_ceil(size() * 4 / 3 + 1));
    const auto mask = _slots.size() - 1;
    for (std::uint32_t at = 0; at < size(); ++at) {
      auto slot = Key(_entries[at].first).Hash() & mask;
      while (_slots[slot] != 0) slot = (slot + 1) & mask;
      _slots[slot] = at + 1;
    }
  }

  detail::ChunkedList<Entry> _entries;
  std::vector<std::uint32_t> _slots;  // hashed positions of the entries, plus 1; a power of two of them, or none
};

}  // namespace protomodel
