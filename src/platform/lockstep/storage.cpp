/*
 * Carves tables, component slots and collections out of one zeroed block, in pieces whose sizes
 * are powers of two. The header at its front holds the free lists, so they are copied along with
 * the rest. Component slots and collection blocks that are given up wait in _detached and
 * _discarded until ReuseWaste, which keeps old addresses readable; outgrown tables go back at
 * once. Changes to components, doom marks or the place of tables raise _changes, which tells a
 * running Walk to check its noted entities again.
 */
#include "platform/lockstep/storage.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <new>
#include <utility>

#include "platform/core/errors.h"

namespace game::lockstep::detail {
namespace {

// Address space; what isn't used costs no memory.
constexpr std::size_t kMemorySize = std::size_t{64} << 20;
constexpr std::size_t kMostSlotBytes = 32 << 10;  // added to a component type at once
// An offset of 4 bytes and one bit, rounded up.
constexpr std::size_t kMostTableBytes = 5;        // that an entity takes in the tables of one component type
constexpr std::int32_t kHole = -1;

constexpr std::size_t RoundUp(std::size_t size, std::size_t unit) { return (size + unit - 1) / unit * unit; }

// The exponent of the smallest power of two that holds the size, from 16 on: 16 gives 4, 17 gives
// 5, and 100 gives 7, a block of 128 bytes.
int SizeClass(std::size_t size) { return static_cast<int>(std::bit_width(std::max<std::size_t>(size, 16) - 1)); }

// A free slot stores the offset of the next one in itself, so slots are multiples of 4 bytes.
std::size_t SlotSize(std::size_t componentSize) { return RoundUp(componentSize, sizeof(Offset)); }

// A list's block is its values. A dictionary's holds its values, its keys, the entry after each in its bucket, and the
// first entry of each bucket; entries are named by their place + 1.
std::size_t KeysAt(std::uint32_t valueSize, std::int32_t capacity) {
  return RoundUp(std::size_t{valueSize} * static_cast<std::size_t>(capacity), 8);
}
std::size_t LinksAt(std::uint32_t keySize, std::uint32_t valueSize, std::int32_t capacity) {
  return KeysAt(valueSize, capacity) + RoundUp(std::size_t{keySize} * static_cast<std::size_t>(capacity), 4);
}
// A key size of 0 marks a list. With values of 1 byte, keys of 2 and a capacity of 4, the values
// take bytes 0 to 7, the keys 8 to 15, the links 16 to 31 and the buckets 32 to 47: 48 in all.
std::size_t BlockSize(std::uint32_t keySize, std::uint32_t valueSize, std::int32_t capacity) {
  if (keySize == 0) return std::size_t{valueSize} * static_cast<std::size_t>(capacity);
  return LinksAt(keySize, valueSize, capacity) + 2 * sizeof(std::int32_t) * static_cast<std::size_t>(capacity);
}

// Up to 8 bytes of a key. Those of 4 and 8 bytes, which nearly all are, take one instruction and no call.
std::uint64_t WordOf(const void* key, std::size_t size, std::size_t at) {
  const auto* const bytes = static_cast<const std::uint8_t*>(key) + at;
  std::uint64_t word = 0;
  // A key of 11 bytes gives a word of 8 and then one of 3, which the loop puts together from its
  // last byte down.
  if (size - at >= 8)
    std::memcpy(&word, bytes, 8);
  else if (size - at == 4)
    std::memcpy(&word, bytes, 4);
  else
    for (auto i = size - at; i-- > 0;) word = word << 8 | bytes[i];
  return word;
}

bool AreEqual(const void* a, const void* b, std::size_t size) {
  for (std::size_t at = 0; at < size; at += 8)
    if (WordOf(a, size, at) != WordOf(b, size, at)) return false;
  return true;
}

}  // namespace

std::uint32_t HashOf(const void* key, std::size_t size) {
  std::uint64_t hash = 0;
  for (std::size_t at = 0; at < size; at += 8) {
    hash = (hash ^ WordOf(key, size, at)) * 0x9E3779B97F4A7C15;
    // A multiplication carries upwards only, and Bucket uses the lowest bits, so the upper half is
    // folded into them.
    hash ^= hash >> 32;
  }
  return static_cast<std::uint32_t>(hash);
}

std::uint64_t ChecksumOf(std::span<const std::byte> bytes, std::int32_t seed) {
  constexpr std::uint64_t kFactor = 0x9E3779B97F4A7C15;
  // Different starting values keep equal words in different sums from giving equal results.
  std::uint64_t sums[4] = {static_cast<std::uint64_t>(seed), 1, 2, 3};
  const auto mix = [&](std::size_t at, int sum) {
    std::uint64_t word = 0;
    std::memcpy(&word, bytes.data() + at, sizeof(word));
    sums[sum] = std::rotl(sums[sum] ^ word, 29) * kFactor;
  };
  std::size_t at = 0;
  for (; at + 32 <= bytes.size(); at += 32)
    for (int i = 0; i < 4; ++i) mix(at + static_cast<std::size_t>(i) * 8, i);
  // Of 48 bytes, the loop above takes 32; the words at 32 and 40 go into sums 0 and 1.
  for (int i = 0; at + 8 <= bytes.size(); at += 8, ++i) mix(at, i);  // a storage's size is a multiple of 16
  std::uint64_t checksum = 0;
  for (const auto sum : sums) checksum = std::rotl(checksum ^ sum, 29) * kFactor;
  return checksum ^ checksum >> 32;
}

Storage::Storage(std::span<const std::uint32_t> componentSizes, std::size_t rootSize)
    : _memory(static_cast<std::byte*>(std::calloc(kMemorySize, 1))),
      _root(RoundUp(sizeof(Header) + componentSizes.size() * sizeof(Type), 64)),
      _sizes(componentSizes.begin(), componentSizes.end()) {
  if (!_memory) throw std::bad_alloc();
  // The header, the types and the root lie below this mark, so it must be set before the first
  // block is taken.
  Head().used = static_cast<std::uint32_t>(RoundUp(_root + rootSize, 64));
  // A real block, because Find takes slot 0 for a component that is missing.
  Head().nothing = AllocateBlock(16);
  EnlargeTables();
}

Storage::~Storage() { std::free(_memory); }

void Storage::CopyFrom(const Storage& other) {
  if (&other != this) SetBytes(other.Bytes());
}

void Storage::SetBytes(std::span<const std::byte> bytes) {
  // Stays zero when the size is out of range, so that the check below refuses this too, before
  // anything is changed.
  Header head{};
  if (bytes.size() > _root && bytes.size() <= kMemorySize) std::memcpy(&head, bytes.data(), sizeof(head));
  if (head.used == 0 || head.used != bytes.size()) throw FormatException("This is no frame.");
  // Read first, since the copy overwrites the header.
  const auto used = Head().used;
  std::memcpy(_memory, bytes.data(), bytes.size());
  // What isn't in use yet is always zero: the next block that is taken from there must be equal on every device.
  if (used > bytes.size()) std::memset(_memory + bytes.size(), 0, used - bytes.size());
  // Both lists name places in the old contents. Kept, they would put these into the free lists of
  // the new ones.
  _detached.clear();
  _discarded.clear();
  ++_changes;
}

void Storage::RequireRoom(std::size_t size) const {
  if (Head().used + size > kMemorySize) throw InvalidOperationException("The frame is full.");
}

// A reused block still has its old contents, and only one from the end is zero. Callers clear what
// they rely on.
Offset Storage::AllocateBlock(std::size_t size) {
  const auto sizeClass = SizeClass(size);
  auto& head = Head();
  if (const auto block = head.freeBlocks[sizeClass]) {
    head.freeBlocks[sizeClass] = *At<Offset>(block);
    return block;
  }
  RequireRoom(std::size_t{1} << sizeClass);
  return std::exchange(head.used, head.used + (Offset{1} << sizeClass));
}

// The size must fall into the class that the block was allocated with. The link to the next free
// block overwrites its first 4 bytes.
void Storage::FreeBlock(Offset block, std::size_t size) {
  if (!block) return;
  auto& first = Head().freeBlocks[SizeClass(size)];
  *At<Offset>(block) = std::exchange(first, block);
}

Offset Storage::Enlarged(Offset table, std::size_t oldSize, std::size_t newSize) {
  const auto enlarged = AllocateBlock(newSize);
  if (table) std::memcpy(At<std::byte>(enlarged), At<std::byte>(table), oldSize);
  // The new block may be a reused one, and a stray bit or offset would count as a component.
  std::memset(At<std::byte>(enlarged) + oldSize, 0, newSize - oldSize);
  FreeBlock(table, oldSize);
  return enlarged;
}

void Storage::EnlargeTables() {
  auto& head = Head();
  const auto from = static_cast<std::size_t>(head.capacity);
  // From 1024 to 2048 entities, versions grow from 4096 to 8192 bytes and doomed from 128 to 256.
  const auto to = from ? from * 2 : 1024;
  RequireRoom((_sizes.size() + 2) * kMostTableBytes * to);  // all of them grow, or none
  head.versions = Enlarged(head.versions, from * 4, to * 4);
  head.links = Enlarged(head.links, from * 4, to * 4);
  head.doomed = Enlarged(head.doomed, from / 8, to / 8);

  // Types that no entity has had yet share the empty tables of type 0.
  const auto none = Types()[0];
  Types()[0].bits = Enlarged(none.bits, from / 8, to / 8);
  Types()[0].slots = Enlarged(none.slots, from * 4, to * 4);
  for (std::size_t i = 1; i < _sizes.size(); ++i) {
    auto& type = Types()[i];
    if (type.bits == none.bits) {
      type.bits = Types()[0].bits;
      type.slots = Types()[0].slots;
    } else {
      type.bits = Enlarged(type.bits, from / 8, to / 8);
      type.slots = Enlarged(type.slots, from * 4, to * 4);
    }
  }
  head.capacity = static_cast<std::int32_t>(to);
  ++_changes;
}

EntityRef Storage::Create() {
  auto& head = Head();
  // freeEntity is an index + 1, so 0 becomes -1: no number to use again.
  std::int32_t index = head.freeEntity - 1;
  if (index >= 0) {
    head.freeEntity = At<std::int32_t>(head.links)[index];
  } else {
    if (head.entityLimit == head.capacity) EnlargeTables();
    index = head.entityLimit++;
  }
  // Creating makes the version odd and releasing makes it even. An index used twice goes from 1
  // over 2 to 3, so references with version 1 no longer match.
  return {index, ++At<std::int32_t>(head.versions)[index]};
}

// Once per entity: a second call would raise the count again, but Release lowers it once. Index 70
// is bit 6 of word 1.
void Storage::Doom(EntityRef entity) {
  At<std::uint64_t>(Head().doomed)[entity.index >> 6] |= std::uint64_t{1} << (entity.index & 63);
  ++Head().doomedCount;
  ++_changes;
}

std::int32_t Storage::NextDoomed(std::int32_t from) const {
  const auto& head = Head();
  if (head.doomedCount == 0) return -1;
  while (++from < head.entityLimit)
    if (Bit(head.doomed, from)) return from;
  return -1;
}

// For a doomed entity whose components are detached already. The tables aren't touched here, so a
// bit left behind would pass to the next entity with this index.
void Storage::Release(EntityRef entity) {
  auto& head = Head();
  At<std::uint64_t>(head.doomed)[entity.index >> 6] &= ~(std::uint64_t{1} << (entity.index & 63));
  --head.doomedCount;
  ++At<std::int32_t>(head.versions)[entity.index];
  At<std::int32_t>(head.links)[entity.index] = std::exchange(head.freeEntity, entity.index + 1);
}

void Storage::AddSlots(std::uint32_t type) {
  const auto size = SlotSize(_sizes[type]);
  const auto most = std::max<std::size_t>(kMostSlotBytes / size, 1);
  // As many as there are already, so the total doubles: for slots of 100 bytes 4, 4, 8, 16 and so
  // on, up to 327 at once. A component above 32 KiB gets one at a time.
  const auto count = std::clamp<std::size_t>(Types()[type].slotCount, std::min<std::size_t>(4, most), most);
  const auto block = AllocateBlock(size * count);
  // Backwards, so that the lowest slot ends up first in the list.
  for (auto i = count; i-- > 0;) {
    const auto slot = static_cast<Offset>(block + i * size);
    *At<Offset>(slot) = std::exchange(Types()[type].free, slot);
  }
  Types()[type].slotCount += static_cast<std::uint32_t>(count);
}

// The entity must not have the component yet, or its old slot would be lost. The memory returned
// isn't cleared, as it may have held a link or an earlier component.
void* Storage::Attach(std::uint32_t type, EntityRef entity) {
  auto& record = Types()[type];
  // Still on the shared empty tables, which must stay empty, so the type gets its own before the
  // first bit is set.
  if (record.bits == Types()[0].bits) {
    const auto capacity = static_cast<std::size_t>(Head().capacity);
    RequireRoom(kMostTableBytes * capacity);
    record.bits = Enlarged(0, 0, capacity / 8);
    record.slots = Enlarged(0, 0, capacity * 4);
  }
  Offset slot = Head().nothing;
  // Taken before the bit is set, so that a full frame throws while the entity is still without the
  // component.
  if (_sizes[type] > 0) {
    if (!record.free) AddSlots(type);
    slot = record.free;
    record.free = *At<Offset>(slot);
  }
  At<std::uint64_t>(record.bits)[entity.index >> 6] |= std::uint64_t{1} << (entity.index & 63);
  At<Offset>(record.slots)[entity.index] = slot;
  ++_changes;
  return _memory + slot;
}

void Storage::Detach(std::uint32_t type, EntityRef entity) {
  auto& record = Types()[type];
  // With 0 here Find returns null at once, while the slot keeps its contents for Reclaim.
  const auto slot = std::exchange(At<Offset>(record.slots)[entity.index], 0);
  At<std::uint64_t>(record.bits)[entity.index >> 6] &= ~(std::uint64_t{1} << (entity.index & 63));
  // Components without fields share one place, which must not get into a free list.
  if (_sizes[type] > 0) _detached.push_back({type, slot});
  ++_changes;
}

void Storage::ReuseWaste() {
  // Writes the link over the component's first bytes, so whoever still wants to read it must have
  // done so.
  for (const auto& [type, slot] : _detached) *At<Offset>(slot) = std::exchange(Types()[type].free, slot);
  _detached.clear();
  for (const auto& [block, size] : _discarded) FreeBlock(block, size);
  _discarded.clear();
}

CollectionHandle Storage::Allocate(std::uint32_t keySize, std::uint32_t valueSize, std::int32_t capacity) {
  auto& head = Head();
  if (!head.freeCollections) {
    constexpr std::size_t kCount = 32;
    const auto block = AllocateBlock(kCount * sizeof(Collection));
    // Versions begin at 0, which is even and so means free.
    std::memset(At<std::byte>(block), 0, kCount * sizeof(Collection));
    for (auto i = kCount; i-- > 0;) {
      const auto offset = static_cast<Offset>(block + i * sizeof(Collection));
      At<Collection>(offset)->nextFree = std::exchange(head.freeCollections, offset);
    }
  }
  const auto offset = head.freeCollections;
  auto& collection = *At<Collection>(offset);
  head.freeCollections = collection.nextFree;

  // Enlarge doubles the capacity, which would get a list of 0 nowhere. Dictionaries need a power
  // of two for the mask in Bucket: 5 becomes 8.
  capacity = std::max(capacity, 1);
  if (keySize > 0)
    capacity = static_cast<std::int32_t>(std::bit_ceil(static_cast<std::uint32_t>(std::max(capacity, 4))));
  collection = {collection.version + 1, 0, capacity, 0, 0, keySize, valueSize, 0};
  collection.data = AllocateBlock(BlockSize(keySize, valueSize, capacity));
  Clear(collection);
  return {offset, collection.version};
}

Storage::Block Storage::BlockOf(const Collection& collection) const {
  return {collection.data, BlockSize(collection.keySize, collection.valueSize, collection.capacity)};
}

// A handle that is out of date does nothing, so freeing twice is harmless. The record can be used
// again at once, its block only after ReuseWaste.
void Storage::Free(CollectionHandle handle) {
  auto* const collection = Find(handle);
  if (!collection) return;
  _discarded.push_back(BlockOf(*collection));
  ++collection->version;
  collection->nextFree = std::exchange(Head().freeCollections, handle.collection);
}

// Empty buckets are enough: AddKey writes an entry's link before anything follows it.
void Storage::Clear(Collection& collection) {
  collection.count = collection.holes = 0;
  if (collection.keySize > 0)
    std::memset(Links(collection) + collection.capacity, 0,
                sizeof(std::int32_t) * static_cast<std::size_t>(collection.capacity));
}

void* Storage::Append(Collection& list) {
  if (list.count == list.capacity) Enlarge(list);
  return Values(list) + static_cast<std::size_t>(list.count++) * list.valueSize;
}

void Storage::RemoveAt(Collection& list, std::int32_t index) {
  auto* const element = Values(list) + static_cast<std::size_t>(index) * list.valueSize;
  --list.count;
  // The count is lowered already: removing index 1 of 5 moves 3 elements, and removing the last
  // moves none.
  std::memmove(element, element + list.valueSize, static_cast<std::size_t>(list.count - index) * list.valueSize);
}

std::byte* Storage::Keys(const Collection& dictionary) const {
  return Values(dictionary) + KeysAt(dictionary.valueSize, dictionary.capacity);
}

std::int32_t* Storage::Links(const Collection& dictionary) const {
  return reinterpret_cast<std::int32_t*>(Values(dictionary) +
                                         LinksAt(dictionary.keySize, dictionary.valueSize, dictionary.capacity));
}

std::int32_t* Storage::Bucket(const Collection& dictionary, const void* key) const {
  const auto place = HashOf(key, dictionary.keySize) & static_cast<std::uint32_t>(dictionary.capacity - 1);
  return Links(dictionary) + dictionary.capacity + place;
}

std::int32_t Storage::FindKey(const Collection& dictionary, const void* key) const {
  const auto* const keys = Keys(dictionary);
  const auto* const links = Links(dictionary);
  for (auto entry = *Bucket(dictionary, key); entry; entry = links[entry - 1])
    if (AreEqual(keys + static_cast<std::size_t>(entry - 1) * dictionary.keySize, key, dictionary.keySize))
      return entry - 1;
  return -1;
}

// Goes through the entries in the order in which they were added. Begin with -1; removing the
// entry just returned doesn't disturb the next step.
std::int32_t Storage::NextEntry(const Collection& dictionary, std::int32_t from) const {
  const auto* const links = Links(dictionary);
  do ++from;
  while (from < dictionary.count && links[from] == kHole);
  return from < dictionary.count ? from : -1;
}

// Holes aren't filled, so entries stay in order. The new one becomes the first of its bucket, and
// the caller writes its value.
std::int32_t Storage::AddKey(Collection& dictionary, const void* key) {
  if (dictionary.count == dictionary.capacity) Enlarge(dictionary);
  const auto entry = dictionary.count++;
  std::memcpy(Keys(dictionary) + static_cast<std::size_t>(entry) * dictionary.keySize, key, dictionary.keySize);
  Links(dictionary)[entry] = std::exchange(*Bucket(dictionary, key), entry + 1);
  return entry;
}

void Storage::RemoveEntry(Collection& dictionary, std::int32_t entry) {
  auto* const links = Links(dictionary);
  // Points at the link itself, so the first entry of a bucket needs no case of its own. Removing
  // entry 1 from the chain 5, 2, 0 sets the link of 5 to 0.
  auto* link = Bucket(dictionary, Keys(dictionary) + static_cast<std::size_t>(entry) * dictionary.keySize);
  while (*link != entry + 1) link = &links[*link - 1];
  *link = std::exchange(links[entry], kHole);
  // With nothing but holes left, all buckets are empty and places can start from 0 again.
  if (++dictionary.holes == dictionary.count) dictionary.count = dictionary.holes = 0;
}

void Storage::Enlarge(Collection& collection) {
  const auto old = collection;
  const auto* const oldValues = Values(old);
  const auto valueSize = std::size_t{old.valueSize};
  // Many holes make room by themselves. At a capacity of 16, up to 4 of them lead to 32; with 5
  // the entries are just packed together in a new block of 16.
  const auto capacity = old.holes <= old.capacity / 4 ? old.capacity * 2 : old.capacity;
  collection.data = AllocateBlock(BlockSize(old.keySize, old.valueSize, capacity));
  collection.capacity = capacity;
  if (old.keySize == 0) {
    std::memcpy(Values(collection), oldValues, static_cast<std::size_t>(old.count) * valueSize);
  } else {
    // Needs the new data and capacity, which tell where the buckets are.
    Clear(collection);
    for (auto entry = NextEntry(old, -1); entry >= 0; entry = NextEntry(old, entry)) {
      const auto place = AddKey(collection, Keys(old) + static_cast<std::size_t>(entry) * old.keySize);
      std::memcpy(Values(collection) + static_cast<std::size_t>(place) * valueSize,
                  oldValues + static_cast<std::size_t>(entry) * valueSize, valueSize);
    }
  }
  // Not freed at once, since callers may still hold addresses in it, such as the key that AddKey
  // is about to copy.
  _discarded.push_back(BlockOf(old));
}

Walk::Walk(const Storage& storage, std::span<const std::uint32_t> types, std::span<const std::uint32_t> without)
    : _storage(storage),
      _types(types),
      _without(without),
      _begin(storage._walks.size()),
      _wordCount(static_cast<std::size_t>(storage.EntityLimit() + 63) / 64),
      _changesAtBegin(storage._changes) {
  // Starts with every bit set, and KeepMatching takes away what doesn't match. A limit of 64
  // entities needs one word, 65 need two.
  storage._walks.resize(_begin + _wordCount, ~std::uint64_t{0});
  ++storage._walkCount;
  KeepMatching(0, std::span(storage._walks).subspan(_begin));
}

Walk::~Walk() {
  // Cuts off everything from its own beginning on, so nested walks must end before the outer one.
  _storage._walks.resize(_begin);
  --_storage._walkCount;
}

Walk::Word Walk::Next(std::size_t first, std::uint64_t open) const {
  const auto* const noted = _storage._walks.data() + _begin;
  // The open bits count for the first word only. After index 70, a caller goes on with 64 and the
  // bits from 7 up.
  for (auto word = first / 64; word < _wordCount; ++word, open = ~std::uint64_t{0}) {
    auto bits = noted[word] & open;
    // Can only take bits away: an entity that begins to match during the walk isn't visited.
    if (bits != 0 && _storage._changes != _changesAtBegin) KeepMatching(word, {&bits, 1});
    if (bits != 0) return {word * 64, bits};
  }
  return {0, 0};
}

void Walk::KeepMatching(std::size_t firstWord, std::span<std::uint64_t> words) const {
  // All ones in `inverted` turn the table around: of the word 1110, the table 0110 keeps 0110 as
  // it is and 1000 when inverted.
  const auto keep = [&](Offset table, std::uint64_t inverted) {
    const auto* bits = _storage.At<std::uint64_t>(table) + firstWord;
    for (auto& word : words) word &= *bits++ ^ inverted;
  };
  keep(_storage.Head().doomed, ~std::uint64_t{0});
  for (const auto type : _types) keep(_storage.Types()[type].bits, 0);
  for (const auto type : _without) keep(_storage.Types()[type].bits, ~std::uint64_t{0});
}

}  // namespace game::lockstep::detail
