// A message inside another one.
#pragma once

#include <memory>
#include <string_view>
#include <utility>

namespace protomodel {

namespace detail {
[[noreturn]] void RaiseMissing(std::string_view type);
}

// Absent until it is set, and copied with the message that it belongs to. Whoever needs the object for longer than one
// call holds it: it lives on when its list changes or its message is replaced. A held object that is assigned to
// another part is shared, not copied.
template <class T>
class Part {
 public:
  Part() = default;
  Part(T message) : _message(std::make_shared<T>(std::move(message))) {}
  Part(std::shared_ptr<T> held) : _message(std::move(held)) {}
  Part(const Part& other);
  Part(Part&&) noexcept = default;
  Part& operator=(const Part& other) { return *this = Part(other); }
  Part& operator=(Part&&) noexcept = default;
  ~Part() = default;

  explicit operator bool() const { return _message != nullptr; }

  // Raise a MissingReferenceException when the part is absent.
  T* operator->() { return &**this; }
  const T* operator->() const { return &**this; }
  T& operator*() {
    if (!_message) detail::RaiseMissing(T::kType.name);
    return *_message;
  }
  const T& operator*() const { return *const_cast<Part&>(*this); }

  // The part, or an empty message in place of an absent one.
  const T& OrEmpty() const {
    static const T s_empty;
    return _message ? *_message : s_empty;
  }

  // The part, made when it was absent.
  T& Set();
  void Clear() { _message = nullptr; }

  const std::shared_ptr<T>& Hold() const { return _message; }

  friend bool operator==(const Part& a, const Part& b) {
    return a._message == b._message || (a && b && *a._message == *b._message);
  }

 private:
  std::shared_ptr<T> _message;
};

// Not inline: they are compiled once, with the message, and not wherever a part is used.

template <class T>
Part<T>::Part(const Part& other) : _message(other._message ? std::make_shared<T>(*other._message) : nullptr) {}

template <class T>
T& Part<T>::Set() {
  if (!_message) _message = std::make_shared<T>();
  return *_message;
}

}  // namespace protomodel
