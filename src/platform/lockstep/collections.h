// Lists, dictionaries, hash sets and single values in the memory of a frame.
//
// A component holds a reference, which the frame resolves:
//
//   struct Squad { ListRef<EntityRef> units; ... };
//   auto units = frame.Allocate(squad.units);             // makes the list unless there is one
//   for (const auto unit : frame.Resolve(squad.units)) ...
//
// A reference without a collection, or to a freed one, resolves to an empty collection that reads as false. References
// are copied with the component: two copies name one collection. It goes with the component that holds it.
//
// Elements move when a collection grows: keep an index or a key, not an address. While a collection is walked, elements
// may be changed in place, and entries of dictionaries and sets removed; new ones may not be added.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <new>
#include <string>
#include <string_view>
#include <type_traits>

#include "platform/lockstep/storage.h"

namespace game {
struct FieldType;
template <class T>
const FieldType& FieldTypeOf();
}  // namespace game

namespace game::lockstep {

namespace detail {

[[noreturn]] void ThrowNoCollection();
[[noreturn]] void ThrowNoElement();
[[noreturn]] void ThrowChangedWhileWalked();

// For lists of fields: how to count, reach and add elements, given the reference that a component holds. They work on
// the storage of the VisitScope in which they are called.
std::size_t CountElements(const void* reference);
void* ElementAt(void* reference, std::size_t index);
void* KeyAt(void* reference, std::size_t index);
std::string KeyTextAt(const void* reference, std::size_t index, const FieldType& keyType);
void ClearElements(void* reference);
void* AddElement(void* reference, std::size_t size);
void* AddEntry(void* reference, std::string_view keyText, void* key, const FieldType& keyType, std::size_t keySize,
               std::size_t valueSize);

// The base of the views below. They notice when the collection is freed.
class CollectionView {
 public:
  explicit operator bool() const { return Get() != nullptr; }

 protected:
  CollectionView() = default;
  // The storage of a constant frame is only ever read: its views have constant elements.
  CollectionView(const Storage& storage, CollectionHandle handle)
      : _storage(const_cast<Storage*>(&storage)), _collection(storage.Find(handle)), _version(handle.version) {}
  Collection* Get() const { return _collection && _collection->version == _version ? _collection : nullptr; }
  Collection& Require() const {
    auto* const collection = Get();
    if (!collection) ThrowNoCollection();
    return *collection;
  }
  void RemoveAll() const {
    if (Get()) _storage->Clear(*Get());
  }

  // Of dictionaries and hash sets. An entry is below 0 when the key is missing.
  std::int32_t CountKeys() const { return Get() ? Get()->count - Get()->holes : 0; }
  std::int32_t FindEntry(const void* key) const { return Get() ? _storage->FindKey(*Get(), key) : -1; }
  bool RemoveKey(const void* key) const {
    const auto entry = FindEntry(key);
    if (entry >= 0) _storage->RemoveEntry(*Get(), entry);
    return entry >= 0;
  }

  Storage* _storage = nullptr;

 private:
  Collection* _collection = nullptr;
  std::uint32_t _version = 0;
};

// Goes through the entries of a dictionary or hash set, in the order in which they were added.
class EntryWalk {
 public:
  EntryWalk(const Storage* storage, const Collection* collection) : _storage(storage), _collection(collection) {
    if (collection) {
      _data = collection->data;
      Next();
    }
  }
  void Next() {
    if (_collection->data != _data) ThrowChangedWhileWalked();
    _entry = _storage->NextEntry(*_collection, _entry);
  }
  bool HasEntry() const { return _entry >= 0; }
  template <class K>
  const K& Key() const {
    return reinterpret_cast<const K*>(_storage->Keys(*_collection))[_entry];
  }
  template <class V>
  V& Value() const {
    return reinterpret_cast<V*>(_storage->Values(*_collection))[_entry];
  }

 private:
  const Storage* _storage;
  const Collection* _collection;
  Offset _data = 0;
  std::int32_t _entry = -1;
};

struct End {};

}  // namespace detail

template <class T>
struct ListRef {
  detail::CollectionHandle handle;

  explicit operator bool() const { return handle.collection != 0; }
  friend bool operator==(const ListRef&, const ListRef&) = default;
  // A template, so that only those who describe fields need to know FieldType.
  template <class Type = FieldType>
  static Type DescribeField() {
    Type type{};
    type.kind = decltype(type.kind)::List;
    type.element = &FieldTypeOf<T>;
    type.count = &detail::CountElements;
    type.at = &detail::ElementAt;
    type.clear = &detail::ClearElements;
    type.add = [](void* list, std::string_view) -> void* { return new (detail::AddElement(list, sizeof(T))) T{}; };
    return type;
  }
};

template <class K, class V>
struct DictionaryRef {
  detail::CollectionHandle handle;

  explicit operator bool() const { return handle.collection != 0; }
  friend bool operator==(const DictionaryRef&, const DictionaryRef&) = default;
  template <class Type = FieldType>
  static Type DescribeField() {
    Type type{};
    type.kind = decltype(type.kind)::Map;
    type.key = &FieldTypeOf<K>;
    type.element = &FieldTypeOf<V>;
    type.count = &detail::CountElements;
    type.at = &detail::ElementAt;
    type.keyAt = [](const void* all, std::size_t index) { return detail::KeyTextAt(all, index, FieldTypeOf<K>()); };
    type.clear = &detail::ClearElements;
    type.add = [](void* all, std::string_view text) -> void* {
      K key{};
      return new (detail::AddEntry(all, text, &key, FieldTypeOf<K>(), sizeof(K), sizeof(V))) V{};
    };
    return type;
  }
};

template <class T>
struct HashSetRef {
  detail::CollectionHandle handle;

  explicit operator bool() const { return handle.collection != 0; }
  friend bool operator==(const HashSetRef&, const HashSetRef&) = default;
  template <class Type = FieldType>
  static Type DescribeField() {
    Type type{};
    type.kind = decltype(type.kind)::List;
    type.element = &FieldTypeOf<T>;
    type.count = &detail::CountElements;
    type.at = &detail::KeyAt;
    type.clear = &detail::ClearElements;
    return type;
  }
};

template <class T>
struct PointerRef {
  detail::CollectionHandle handle;

  explicit operator bool() const { return handle.collection != 0; }
  friend bool operator==(const PointerRef&, const PointerRef&) = default;
  template <class Type = FieldType>
  static Type DescribeField() {
    auto type = ListRef<T>::template DescribeField<Type>();
    type.kind = decltype(type.kind)::Optional;
    return type;
  }
};

template <class T>
class List : public detail::CollectionView {
  static_assert(Plain<std::remove_const_t<T>>, "a frame holds plain values only; see Plain");

 public:
  using value_type = std::remove_const_t<T>;  // for the standard library
  using const_iterator = T*;

  List() = default;
  List(const detail::Storage& storage, detail::CollectionHandle handle) : CollectionView(storage, handle) {}

  std::int32_t Count() const { return Get() ? Get()->count : 0; }
  std::int32_t Capacity() const { return Get() ? Get()->capacity : 0; }
  T& operator[](std::int32_t index) const {
    if (static_cast<std::uint32_t>(index) >= static_cast<std::uint32_t>(Count())) detail::ThrowNoElement();
    return begin()[index];
  }
  std::int32_t IndexOf(const T& value) const {  // -1 when the list lacks it
    for (std::int32_t i = 0; i < Count(); ++i)
      if (begin()[i] == value) return i;
    return -1;
  }
  bool Contains(const T& value) const { return IndexOf(value) >= 0; }

  void Add(T value) const
    requires(!std::is_const_v<T>)
  {
    std::memcpy(_storage->Append(Require()), &value, sizeof(T));
  }
  void RemoveAt(std::int32_t index) const
    requires(!std::is_const_v<T>)
  {
    (*this)[index];
    _storage->RemoveAt(*Get(), index);
  }
  bool Remove(const T& value) const
    requires(!std::is_const_v<T>)
  {
    const auto index = IndexOf(value);
    if (index >= 0) _storage->RemoveAt(*Get(), index);
    return index >= 0;
  }
  void Clear() const
    requires(!std::is_const_v<T>)
  {
    RemoveAll();
  }

  T* begin() const { return Get() ? reinterpret_cast<T*>(_storage->Values(*Get())) : nullptr; }
  T* end() const { return begin() + Count(); }
};

template <class K, class V>
class Dictionary : public detail::CollectionView {
  static_assert(Plain<K> && Plain<std::remove_const_t<V>>, "a frame holds plain values only; see Plain");

 public:
  struct Entry {
    const K& key;
    V& value;
  };

  Dictionary() = default;
  Dictionary(const detail::Storage& storage, detail::CollectionHandle handle) : CollectionView(storage, handle) {}

  std::int32_t Count() const { return CountKeys(); }
  V* Find(const K& key) const {  // null when the key is missing
    const auto entry = FindEntry(&key);
    return entry >= 0 ? &ValueAt(entry) : nullptr;
  }
  bool Contains(const K& key) const { return Find(key) != nullptr; }

  // Says whether the key was new; where it wasn't, its value stays.
  bool Add(K key, V value) const
    requires(!std::is_const_v<V>)
  {
    if (FindEntry(&key) >= 0) return false;
    const auto entry = _storage->AddKey(Require(), &key);
    std::memcpy(&ValueAt(entry), &value, sizeof(V));
    return true;
  }
  void Set(K key, V value) const
    requires(!std::is_const_v<V>)
  {
    if (auto* const found = Find(key))
      *found = value;
    else
      Add(key, value);
  }
  V& GetOrAdd(K key) const
    requires(!std::is_const_v<V>)
  {
    if (auto* const found = Find(key)) return *found;
    Add(key, V{});
    return *Find(key);
  }
  bool Remove(const K& key) const
    requires(!std::is_const_v<V>)
  {
    return RemoveKey(&key);
  }
  void Clear() const
    requires(!std::is_const_v<V>)
  {
    RemoveAll();
  }

  class Iterator : public detail::EntryWalk {
   public:
    using EntryWalk::EntryWalk;
    Entry operator*() const { return {Key<K>(), Value<V>()}; }
    Iterator& operator++() {
      Next();
      return *this;
    }
    bool operator!=(detail::End) const { return HasEntry(); }
  };
  Iterator begin() const { return {_storage, Get()}; }
  detail::End end() const { return {}; }

 private:
  V& ValueAt(std::int32_t entry) const { return reinterpret_cast<V*>(_storage->Values(*Get()))[entry]; }
};

template <class T>
class HashSet : public detail::CollectionView {
  static_assert(Plain<std::remove_const_t<T>>, "a frame holds plain values only; see Plain");

 public:
  HashSet() = default;
  HashSet(const detail::Storage& storage, detail::CollectionHandle handle) : CollectionView(storage, handle) {}

  std::int32_t Count() const { return CountKeys(); }
  bool Contains(const T& value) const { return FindEntry(&value) >= 0; }
  // Says whether it was new.
  bool Add(T value) const
    requires(!std::is_const_v<T>)
  {
    if (Contains(value)) return false;
    _storage->AddKey(Require(), &value);
    return true;
  }
  bool Remove(const T& value) const
    requires(!std::is_const_v<T>)
  {
    return RemoveKey(&value);
  }
  void Clear() const
    requires(!std::is_const_v<T>)
  {
    RemoveAll();
  }

  class Iterator : public detail::EntryWalk {
   public:
    using EntryWalk::EntryWalk;
    const T& operator*() const { return Key<T>(); }
    Iterator& operator++() {
      Next();
      return *this;
    }
    bool operator!=(detail::End) const { return HasEntry(); }
  };
  Iterator begin() const { return {_storage, Get()}; }
  detail::End end() const { return {}; }
};

}  // namespace game::lockstep
