// Handles to objects of the scene, which may be destroyed while others still know them.
//
//   Ref<HealthBar> _bar;                         // HealthBar may be only declared
//   if (_bar) _bar->SetValue(0.5f); // null once the bar is destroyed
//   _bar->SetValue(1);                           // raises a MissingReferenceException when there is none
#pragma once

#include <compare>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <type_traits>

#include "platform/core/fields.h"
#include "platform/core/type.h"

namespace game {

// Tells one object of the scene from every other that ever was.
using InstanceId = std::uint64_t;

namespace detail {

// An id is a place in this table and, above it, how often the place had been given up when the object took it.
extern const std::uint32_t* s_generations;

[[noreturn]] void ThrowMissing(Type type);

}  // namespace detail

// A handle of any type. Handles are equal when they were made for the same object, also after it is destroyed.
class AnyRef {
 public:
  AnyRef() = default;
  // `object` points to it as the type that the handle names.
  AnyRef(void* object, InstanceId id) : _object(object), _id(id) {}

  explicit operator bool() const { return detail::s_generations[static_cast<std::uint32_t>(_id)] == _id >> 32; }
  InstanceId Id() const { return _id; }
  void* Pointer() const { return *this ? _object : nullptr; }

  friend bool operator==(const AnyRef& a, const AnyRef& b) { return a._id == b._id; }
  friend auto operator<=>(const AnyRef& a, const AnyRef& b) { return a._id <=> b._id; }
  friend bool operator==(const AnyRef& a, std::nullptr_t) { return !a; }

 protected:
  void* _object = nullptr;

 private:
  InstanceId _id = 0;
};

// May name a class or an interface.
template <class T>
class Ref : public AnyRef {
 public:
  Ref() = default;
  Ref(std::nullptr_t) {}  // NOLINT: an argument may say that there is none
  Ref(T* object) : AnyRef(object, object ? object->GetInstanceId() : 0) {}  // NOLINT: like a pointer
  // A part of an object, which lives as long as it does.
  Ref(T* part, InstanceId whole) : AnyRef(part, part ? whole : 0) {}
  template <class U>
    requires(!std::is_same_v<U, T> && std::is_convertible_v<U*, T*>)
  Ref(const Ref<U>& other) : AnyRef(static_cast<T*>(other.Get()), other.Id()) {}  // NOLINT: like a pointer

  T* Get() const { return static_cast<T*>(Pointer()); }
  T* operator->() const {
    if (!*this) [[unlikely]]
      detail::ThrowMissing(Type::Of<T>());
    return static_cast<T*>(_object);
  }
  T& operator*() const { return *operator->(); }

  static constexpr Reference Refers() { return {Type::Of<AnyRef>(), Type::Of<T>()}; }
};

}  // namespace game

template <class T>
struct std::hash<game::Ref<T>> {
  std::size_t operator()(const game::Ref<T>& ref) const { return std::hash<game::InstanceId>()(ref.Id()); }
};
