// The memory of a frame: entities, components and collections as plain data in one block. It holds offsets and no
// addresses, so that a copy of its bytes is a copy of the frame. Game code uses it through Frame.
#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "platform/lockstep/scratch.h"
#include "platform/lockstep/values.h"

namespace game::lockstep::detail {

using Offset = std::uint32_t;  // from the beginning of the memory; 0 is none

// A list, dictionary, hash set or single value. Its elements move when it grows, this record never does.
struct Collection {
  std::uint32_t version;  // odd while in use
  std::int32_t count;     // of a dictionary: holes included
  std::int32_t capacity;
  std::int32_t holes;
  Offset data;
  std::uint32_t keySize;
  std::uint32_t valueSize;
  Offset nextFree;
};

struct CollectionHandle {
  Offset collection = 0;
  std::uint32_t version = 0;
  friend bool operator==(const CollectionHandle&, const CollectionHandle&) = default;
};

std::uint32_t HashOf(const void* key, std::size_t size);
// Returns the checksum of a storage's bytes, which doesn't depend on their address.
std::uint64_t ChecksumOf(std::span<const std::byte> bytes, std::int32_t seed);

class Storage {
 public:
  // Component types are numbered from 1; `componentSizes` begins with a 0 for type 0, which no entity has. The root is
  // a record of the owner's, zero at first.
  Storage(std::span<const std::uint32_t> componentSizes, std::size_t rootSize);
  ~Storage();
  Storage(const Storage&) = delete;
  Storage& operator=(const Storage&) = delete;

  void CopyFrom(const Storage& other);
  std::span<const std::byte> Bytes() const { return {_memory, Head().used}; }
  void SetBytes(std::span<const std::byte> bytes);
  std::byte* Root() const { return _memory + _root; }

  // Entities
  EntityRef Create();
  bool Exists(EntityRef entity) const {
    return static_cast<std::uint32_t>(entity.index) < static_cast<std::uint32_t>(Head().capacity) &&
           At<std::int32_t>(Head().versions)[entity.index] == entity.version && (entity.version & 1);
  }
  bool IsDoomed(EntityRef entity) const { return Bit(Head().doomed, entity.index); }
  void Doom(EntityRef entity);     // from now on filters pass it over
  void Release(EntityRef entity);  // its number goes to the next one that is made
  std::int32_t EntityLimit() const { return Head().entityLimit; }
  std::int32_t NextDoomed(std::int32_t from) const;  // -1 behind the last one
  EntityRef EntityAt(std::int32_t index) const { return {index, At<std::int32_t>(Head().versions)[index]}; }

  // Components. Their addresses stay as long as they have them, and after Detach until Reclaim.
  void* Find(std::uint32_t type, EntityRef entity) const {
    if (!Exists(entity)) return nullptr;
    const auto slot = At<Offset>(Types()[type].slots)[entity.index];
    return slot ? _memory + slot : nullptr;
  }
  bool HasType(std::uint32_t type, std::int32_t index) const { return Bit(Types()[type].bits, index); }
  void* Attach(std::uint32_t type, EntityRef entity);
  void Detach(std::uint32_t type, EntityRef entity);
  // Calls back for each component that was detached. Then its place, and the memory that collections have given up, can
  // be used again; until then old addresses there do no harm.
  template <class Visitor>
  void Reclaim(Visitor visit) {
    for (std::size_t i = 0; i < _detached.size(); ++i) visit(_detached[i].type, _memory + _detached[i].slot);
    ReuseWaste();
  }
  bool HasWaste() const { return !_detached.empty() || !_discarded.empty(); }
  bool IsWalked() const { return _walkCount > 0; }

  // Collections
  Collection* Find(CollectionHandle handle) const {
    auto* const collection = At<Collection>(handle.collection);
    return handle.collection && collection->version == handle.version ? collection : nullptr;
  }
  CollectionHandle Allocate(std::uint32_t keySize, std::uint32_t valueSize, std::int32_t capacity);
  void Free(CollectionHandle handle);

  std::byte* Values(const Collection& collection) const { return _memory + collection.data; }
  void* Append(Collection& list);  // room for one more element
  void RemoveAt(Collection& list, std::int32_t index);

  std::byte* Keys(const Collection& dictionary) const;
  // The place of a key or of an entry after `from` that isn't a hole; -1 for none.
  std::int32_t FindKey(const Collection& dictionary, const void* key) const;
  std::int32_t NextEntry(const Collection& dictionary, std::int32_t from) const;
  std::int32_t AddKey(Collection& dictionary, const void* key);  // which it doesn't have
  void RemoveEntry(Collection& dictionary, std::int32_t entry);
  void Clear(Collection& collection);

 private:
  friend class Walk;

  struct Header {
    std::uint32_t used;
    std::int32_t capacity;     // entities for which the tables have room
    std::int32_t entityLimit;  // all indices in use lie below it
    std::int32_t freeEntity;   // its index + 1; the next one stands in `links`
    std::int32_t doomedCount;
    Offset versions, links, doomed;
    Offset freeCollections;
    Offset nothing;  // stands for every component without fields
    Offset freeBlocks[32];
  };
  struct Type {
    Offset bits;   // a bit an entity
    Offset slots;  // an offset an entity
    Offset free;   // slots to hand out; each names the next one
    std::uint32_t slotCount;
  };
  struct Detached {
    std::uint32_t type;
    Offset slot;
  };
  struct Block {
    Offset offset;
    std::size_t size;
  };

  template <class T>
  T* At(Offset offset) const {
    return reinterpret_cast<T*>(_memory + offset);
  }
  Header& Head() const { return *reinterpret_cast<Header*>(_memory); }
  Type* Types() const { return At<Type>(sizeof(Header)); }
  bool Bit(Offset bits, std::int32_t index) const { return At<std::uint64_t>(bits)[index >> 6] >> (index & 63) & 1; }

  void RequireRoom(std::size_t size) const;
  Offset AllocateBlock(std::size_t size);
  void FreeBlock(Offset block, std::size_t size);
  Offset Enlarged(Offset table, std::size_t oldSize, std::size_t newSize);
  void EnlargeTables();
  void AddSlots(std::uint32_t type);
  void ReuseWaste();

  std::int32_t* Links(const Collection& dictionary) const;
  std::int32_t* Bucket(const Collection& dictionary, const void* key) const;
  Block BlockOf(const Collection& collection) const;
  void Enlarge(Collection& collection);

  std::byte* _memory;
  std::size_t _root;
  std::vector<std::uint32_t> _sizes;
  Scratch<Detached, 4096> _detached;
  Scratch<Block, 4096> _discarded;

  // Holds the entities that the running walks set out to visit; those of a nested walk follow the outer one's.
  mutable Scratch<std::uint64_t> _walks;
  mutable std::int32_t _walkCount = 0;
  std::uint32_t _changes = 0;  // of what walks match, and of the place of tables
};

// The entities that have some component types and lack others, noted when the walk begins.
class Walk {
 public:
  Walk(const Storage& storage, std::span<const std::uint32_t> types, std::span<const std::uint32_t> without);
  ~Walk();
  Walk(const Walk&) = delete;
  Walk& operator=(const Walk&) = delete;

  struct Word {
    std::size_t first;   // a multiple of 64
    std::uint64_t bits;  // for the entities from this index on; none behind the last word
  };
  // The next word with noted entities that still match. Of the one that begins with `first`, only the `open` bits
  // count.
  Word Next(std::size_t first, std::uint64_t open) const;
  // That word without a search; 0 when something has changed since the walk began.
  std::uint64_t CertainMatches(std::size_t first) const {
    return first / 64 < _wordCount && Changes() == _changesAtBegin ? _storage._walks[_begin + first / 64] : 0;
  }

  // While this number stays, what matched still does, and tables don't move.
  const std::uint32_t& Changes() const { return _storage._changes; }
  std::byte* Memory() const { return _storage._memory; }
  const std::int32_t* Versions() const { return _storage.At<std::int32_t>(_storage.Head().versions); }
  const Offset* Slots(std::uint32_t type) const { return _storage.At<Offset>(_storage.Types()[type].slots); }

 private:
  void KeepMatching(std::size_t firstWord, std::span<std::uint64_t> words) const;

  const Storage& _storage;
  const std::span<const std::uint32_t> _types;
  const std::span<const std::uint32_t> _without;
  const std::size_t _begin;
  const std::size_t _wordCount;
  const std::uint32_t _changesAtBegin;
};

}  // namespace game::lockstep::detail
