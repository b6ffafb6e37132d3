/*
 * Gives the generic field code access to collections, whose values are only handles into a
 * storage. VisitScope sets the storage for the current thread, and the functions that count, find,
 * add and clear elements work in it, so they need a living scope. FreeCollections and Settle open
 * one themselves and go down through records, arrays and collections. Settle runs on a bytewise
 * copy whose handles still belong to the other storage.
 */
#include "platform/lockstep/fields.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <utility>

#include "platform/core/errors.h"
#include "platform/lockstep/collections.h"

namespace game::lockstep::detail {
namespace {

thread_local Storage* s_storage = nullptr;

CollectionHandle& HandleIn(void* reference) { return *static_cast<CollectionHandle*>(reference); }

Collection* Find(const void* reference) { return s_storage->Find(*static_cast<const CollectionHandle*>(reference)); }

// Dictionaries can have holes, so the entry is found by walking from the first one; the time grows
// with the index.
std::int32_t EntryAt(const Collection& dictionary, std::size_t index) {
  auto entry = s_storage->NextEntry(dictionary, -1);
  for (; index > 0; --index) entry = s_storage->NextEntry(dictionary, entry);
  return entry;
}

void* AddressOf(std::byte* elements, std::int32_t index, std::uint32_t size) {
  return elements + static_cast<std::size_t>(index) * size;
}

// Widens a key of up to 8 bytes. A signed one byte key of -2 is read as 254; shifting it up by 56
// bits and back down brings its sign along and gives -2.
std::int64_t NumberOf(const void* key, const FieldType& type) {
  std::int64_t number = 0;
  std::memcpy(&number, key, type.size);
  if (type.kind == FieldKind::Unsigned) return number;
  const int spare = 64 - type.size * 8;
  return static_cast<std::int64_t>(static_cast<std::uint64_t>(number) << spare) >> spare;
}

std::string KeyText(const void* key, const FieldType& type) {
  return type.kind == FieldKind::Value ? type.toText(key) : std::to_string(NumberOf(key, type));
}

void ParseKey(std::string_view text, void* key, const FieldType& type) {
  if (type.kind == FieldKind::Value) return type.fromText(key, text);
  std::int64_t number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  // The whole text must be a number. Otherwise the type's own reading of text gets its turn, if it
  // has one.
  if (error != std::errc() || end != text.data() + text.size()) {
    if (!type.fromText) throw FormatException("\"" + std::string(text) + "\" is no key.");
    return type.fromText(key, text);
  }
  std::memcpy(key, &number, type.size);
  // Reading the key back shows whether bits were cut off: 300 in one unsigned byte comes back as
  // 44 and is refused.
  if (NumberOf(key, type) != number) throw FormatException("The key " + std::string(text) + " doesn't fit its type.");
}

// Adds the handles of the collections that a value names itself, but not of those within them.
void AddHandles(const FieldType& type, void* value, std::vector<CollectionHandle>& handles) {
  if (IsCollection(type)) return handles.push_back(HandleIn(value));
  ForEachPart(type, value, [&](const FieldType& part, void* field) { AddHandles(part, field, handles); });
}

// Inner collections go first, since their handles lie in the elements of the outer one. A kept
// collection is left whole, with what its elements hold.
void FreeAllBut(const std::vector<CollectionHandle>& kept, const FieldType& type, void* value) {
  if (IsCollection(type) && std::find(kept.begin(), kept.end(), HandleIn(value)) != kept.end()) return;
  ForEachPart(type, value, [&](const FieldType& part, void* field) { FreeAllBut(kept, part, field); });
  if (IsCollection(type)) ClearElements(value);
}

}  // namespace

// The counting function serves as the mark of collections; plain arrays have elements too, but
// another count.
bool IsCollection(const FieldType& type) { return type.count == &CountElements; }

// Scopes may nest: each one remembers the storage before it and puts it back at its end.
VisitScope::VisitScope(Storage& storage) : _outer(std::exchange(s_storage, &storage)) {}
VisitScope::~VisitScope() { s_storage = _outer; }

std::size_t CountElements(const void* reference) {
  const auto* const collection = Find(reference);
  // Removed entries still count as used places: 5 with 2 holes are 3 elements. A handle that names
  // nothing counts as empty.
  return collection ? static_cast<std::size_t>(collection->count - collection->holes) : 0;
}

void* ElementAt(void* reference, std::size_t index) {
  const auto& collection = *Find(reference);
  // A key size of 0 marks a list, whose index is the place itself; in a dictionary the index
  // counts entries without the holes.
  const auto entry = collection.keySize ? EntryAt(collection, index) : static_cast<std::int32_t>(index);
  return AddressOf(s_storage->Values(collection), entry, collection.valueSize);
}

void* KeyAt(void* reference, std::size_t index) {
  const auto& collection = *Find(reference);
  return AddressOf(s_storage->Keys(collection), EntryAt(collection, index), collection.keySize);
}

std::string KeyTextAt(const void* reference, std::size_t index, const FieldType& keyType) {
  return KeyText(KeyAt(const_cast<void*>(reference), index), keyType);
}

void ClearElements(void* reference) {
  s_storage->Free(HandleIn(reference));
  HandleIn(reference) = {};
}

void* AddElement(void* reference, std::size_t size) {
  auto& handle = HandleIn(reference);
  // A handle that names nothing gets a new list with room for one element.
  if (!s_storage->Find(handle)) handle = s_storage->Allocate(0, static_cast<std::uint32_t>(size), 1);
  return s_storage->Append(*s_storage->Find(handle));
}

void* AddEntry(void* reference, std::string_view keyText, void* key, const FieldType& keyType, std::size_t keySize,
               std::size_t valueSize) {
  auto& handle = HandleIn(reference);
  if (!s_storage->Find(handle))
    handle = s_storage->Allocate(static_cast<std::uint32_t>(keySize), static_cast<std::uint32_t>(valueSize), 1);
  ParseKey(keyText, key, keyType);
  auto& dictionary = *s_storage->Find(handle);
  auto entry = s_storage->FindKey(dictionary, key);
  // A key that is there already gives back its entry, so the value read next goes over the old
  // one.
  if (entry < 0) entry = s_storage->AddKey(dictionary, key);
  return AddressOf(s_storage->Values(dictionary), entry, dictionary.valueSize);
}

void ThrowNoCollection() { throw InvalidOperationException("The collection hasn't been allocated, or was freed."); }
void ThrowNoElement() { throw IndexOutOfRangeException("There is no element with this index."); }
void ThrowChangedWhileWalked() { throw InvalidOperationException("The collection was enlarged while it was walked."); }

bool HasCollections(const FieldType& type, void* value) {
  if (IsCollection(type)) return true;
  bool found = false;
  ForEachPart(type, value, [&](const FieldType& part, void* field) { found = found || HasCollections(part, field); });
  return found;
}

void FreeCollections(Storage& storage, const FieldType& type, void* value, const void* kept) {
  const VisitScope scope(storage);
  std::vector<CollectionHandle> handles;
  // Gathers the handles that the other value names directly; FreeAllBut stops at these.
  if (kept) AddHandles(type, const_cast<void*>(kept), handles);
  FreeAllBut(handles, type, value);
}

void Settle(Storage& storage, const Storage& from, const FieldType& type, void* value, const FindOnMap& findOnMap) {
  if (&type == &FieldTypeOf<EntityRef>()) {
    auto& entity = *static_cast<EntityRef*>(value);
    // The version tells a number on the map from a real reference, which stays as it is.
    if (entity.version == EntityRef::OnMap(1).version) entity = findOnMap(entity.index);
    return;
  }
  if (IsCollection(type)) {
    // The handle was copied along with the value, so it is looked up in the old storage and then
    // replaced by one of the new.
    const auto* const source = from.Find(HandleIn(value));
    HandleIn(value) = source ? storage.Allocate(source->keySize, source->valueSize, source->count) : CollectionHandle();
    if (!source) return;
    auto& copy = *storage.Find(HandleIn(value));
    const auto copyValue = [&](void* to, std::int32_t entry) {
      // Handles within the copied bytes still belong to the old storage; the walk at the end
      // settles them in place.
      std::memcpy(to, AddressOf(from.Values(*source), entry, source->valueSize), source->valueSize);
    };
    if (source->keySize == 0) {
      for (std::int32_t i = 0; i < source->count; ++i) copyValue(storage.Append(copy), i);
    } else {
      for (auto entry = from.NextEntry(*source, -1); entry >= 0; entry = from.NextEntry(*source, entry)) {
        void* key = AddressOf(from.Keys(*source), entry, source->keySize);
        EntityRef entity;
        // Keys are settled before they are added, as the dictionary finds entries by them. This is
        // done in a local copy, which leaves the source untouched.
        if (&type.key() == &FieldTypeOf<EntityRef>()) {
          entity = *static_cast<EntityRef*>(key);
          Settle(storage, from, FieldTypeOf<EntityRef>(), &entity, findOnMap);
          key = &entity;
        }
        // Two keys may become the same reference; the first entry is kept.
        if (storage.FindKey(copy, key) >= 0) continue;
        copyValue(AddressOf(storage.Values(copy), storage.AddKey(copy, key), source->valueSize), entry);
      }
    }
  }
  // From here on collections are looked up in the new storage, so the walk goes through the copies
  // and not the source.
  const VisitScope scope(storage);
  ForEachPart(type, value, [&](const FieldType& part, void* field) { Settle(storage, from, part, field, findOnMap); });
}

}  // namespace game::lockstep::detail
