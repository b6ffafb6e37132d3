// The root of all services, controllers and components, and how they are made.
#pragma once

#include <cstddef>
#include <memory>
#include <new>
#include <type_traits>
#include <utility>

namespace game {

namespace detail {

// Storage for one object; its shared pointer exists before the object does. It isn't a template, so that the compiler
// doesn't make shared pointers anew for each class.
struct ObjectRoom {
  void* place = nullptr;
  void (*end)(void* object) = nullptr;  // set once there is an object

  ObjectRoom() = default;
  ObjectRoom(const ObjectRoom&) = delete;
  ~ObjectRoom() {
    if (end) end(place);
  }

  static std::shared_ptr<ObjectRoom> Make(std::size_t size);
};

// Names the owner of the object that is made next on this thread.
class NextOwner {
 public:
  explicit NextOwner(std::weak_ptr<void> owner);
  ~NextOwner();
  NextOwner(const NextOwner&) = delete;

  static std::weak_ptr<void> Take();

 private:
  static constinit thread_local NextOwner* s_next;
  std::weak_ptr<void> _owner;
  NextOwner* _outer;
};

}  // namespace detail

// Base of everything that has tasks, is injected, or subscribes to events. Always inherited virtually, so that a class
// may join any interfaces. Objects are made with New<T>; then a task of the object keeps it alive until its body ends.
class Object {
 public:
  virtual ~Object() = default;
  Object(const Object&) = delete;
  Object& operator=(const Object&) = delete;

  // The object's owner; null for an object that New didn't make, or whose last owner has gone.
  std::shared_ptr<void> Self() const { return _owner.lock(); }
  const std::weak_ptr<void>& WeakSelf() const { return _owner; }

 protected:
  Object() : _owner(detail::NextOwner::Take()) {}

 private:
  const std::weak_ptr<void> _owner;
};

// Makes an object that is owned from its constructor on.
template <class T, class... Arguments>
std::shared_ptr<T> New(Arguments&&... arguments) {
  static_assert(alignof(T) <= alignof(std::max_align_t));
  auto room = detail::ObjectRoom::Make(sizeof(T));
  T* object;
  {
    const detail::NextOwner owner(std::is_base_of_v<Object, T> ? room : nullptr);
    object = new (room->place) T(std::forward<Arguments>(arguments)...);
  }
  room->end = [](void* ended) { static_cast<T*>(ended)->~T(); };
  return {std::move(room), object};
}

// A shared pointer to an object that New made, for code that has only its address; null once the last owner has gone.
template <class T>
std::shared_ptr<T> SharedOf(T* object) {
  const auto owner = object->Self();
  return owner ? std::shared_ptr<T>(owner, object) : nullptr;
}

// Says once, in the list of bases, which interfaces a class implements; the container reads them from here. An
// interface that extends others says so in the same way.
template <class... Interfaces_>
class Implements : public virtual Interfaces_... {
 public:
  using Interfaces = void(Interfaces_...);
};

// Something that is released by one call.
class IDisposable : public virtual Object {
 public:
  virtual void Dispose() = 0;
};

}  // namespace game
