/*
 * Puts a shared pointer's count, its ObjectRoom and the object itself into one allocation, and
 * tells the object its owner while it is still being constructed. New calls Make first and holds a
 * NextOwner while the constructor runs; Object's constructor takes the owner from there.
 */
#include "platform/core/object.h"

#include <cstring>

namespace game::detail {

namespace {

// Asks for one piece of memory that holds a T and, behind it, zeros for an object.
template <class T>
struct RoomAllocator {
  using value_type = T;

  std::size_t objectSize;
  void** place;  // told by allocate

  RoomAllocator(std::size_t size, void** toldPlace) : objectSize(size), place(toldPlace) {}
  // allocate_shared converts the allocator to one for its own, larger type, so the size and the
  // place must come along.
  template <class U>
  explicit RoomAllocator(const RoomAllocator<U>& other) : objectSize(other.objectSize), place(other.place) {}

  T* allocate(std::size_t /*count*/) {
    constexpr auto kStep = alignof(std::max_align_t);
    // Rounded up so that the object behind T is aligned too: with a step of 16, a T of 40 bytes
    // takes 48.
    constexpr auto kRoomSize = (sizeof(T) + kStep - 1) / kStep * kStep;
    auto* const memory = static_cast<std::byte*>(::operator new(kRoomSize + objectSize));
    *place = std::memset(memory + kRoomSize, 0, objectSize);
    return reinterpret_cast<T*>(memory);
  }
  void deallocate(T* memory, std::size_t /*count*/) { ::operator delete(memory); }
  bool operator==(const RoomAllocator&) const = default;
};

}  // namespace

std::shared_ptr<ObjectRoom> ObjectRoom::Make(std::size_t size) {
  void* place = nullptr;
  auto room = std::allocate_shared<ObjectRoom>(RoomAllocator<ObjectRoom>(size, &place));
  // Copied only now, because ObjectRoom's constructor runs after allocate and sets its place to
  // null.
  room->place = place;
  return room;
}

constinit thread_local NextOwner* NextOwner::s_next = nullptr;

NextOwner::NextOwner(std::weak_ptr<void> owner) : _owner(std::move(owner)), _outer(std::exchange(s_next, this)) {}
NextOwner::~NextOwner() { s_next = _outer; }
// Empties the entry, so that a further Object built within the same constructor, such as a member,
// doesn't get this owner as well.
std::weak_ptr<void> NextOwner::Take() { return s_next ? std::exchange(s_next->_owner, {}) : std::weak_ptr<void>(); }

}  // namespace game::detail
