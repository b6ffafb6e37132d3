// A message inside another one.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <utility>

namespace protomodel {

namespace detail {
[[noreturn]] void RaiseMissing(std::string_view type);
}

// Absent until it is set, and copied with the message that it belongs to. To keep the object for longer than one call,
// Hold it: it lives on when its list changes or its message is replaced. A held object that is assigned to another part
// is shared, not copied.
//
// It is a shared pointer in the room of a plain one. What isn't inline here stands in part_members.h.
template <class T>
class Part {
 public:
  Part() = default;
  Part(T message);
  Part(std::shared_ptr<T> held);
  Part(const Part& other) : _address(other ? other.Copy() : 0) {}
  Part(Part&& other) noexcept : _address(std::exchange(other._address, 0)) {}
  Part& operator=(Part other) noexcept {
    std::swap(_address, other._address);
    return *this;
  }
  ~Part() {
    if (*this) Release();
  }

  explicit operator bool() const { return _address != 0; }

  // Raise a MissingReferenceException when the part is absent.
  T* operator->() { return &**this; }
  const T* operator->() const { return &**this; }
  T& operator*() {
    if (!*this) detail::RaiseMissing(T::kType.name);
    return *Get();
  }
  const T& operator*() const { return *const_cast<Part&>(*this); }

  // The part, or an empty message in place of an absent one.
  const T& OrEmpty() const {
    static const T s_empty;
    return *this ? *Get() : s_empty;
  }

  // The part, made when it was absent.
  T& Set();
  void Clear() { *this = Part(); }

  // Null when it is absent. Each call gives an owner of its own: a weak pointer ends with that one and its copies.
  std::shared_ptr<T> Hold() const;

  friend bool operator==(const Part& a, const Part& b) {
    return a.Get() == b.Get() || (a && b && *a.Get() == *b.Get());
  }

 private:
  struct Counted;
  static constexpr std::uintptr_t kHeld = 1;

  // NOLINTBEGIN(performance-no-int-to-ptr): they were pointers
  Counted* AsCounted() const { return reinterpret_cast<Counted*>(_address); }
  std::shared_ptr<T>* AsHeld() const { return reinterpret_cast<std::shared_ptr<T>*>(_address - kHeld); }
  T* Get() const { return _address & kHeld ? AsHeld()->get() : reinterpret_cast<T*>(_address); }
  // NOLINTEND(performance-no-int-to-ptr)
  std::uintptr_t Copy() const;
  void Release();

  // Points to a message with the count of its owners behind it, or, with kHeld added, to an assigned shared pointer.
  std::uintptr_t _address = 0;
};

}  // namespace protomodel
