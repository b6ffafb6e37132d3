// What every message of the backend's protocol can do. The messages themselves are generated from the schema files.
#pragma once

#include <concepts>
#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <utility>

namespace protomodel {

struct Field;

// How the codec sees the class of a message.
struct MessageType {
  std::string_view name;  // with its package, as the schema writes it
  std::span<const Field> fields;
  std::size_t unknownFields;        // where the message keeps them
  const std::string_view* schemas;  // the serialised descriptors of all schema files that belong together
};

// The base of all messages.
struct Message {};

template <class M>
concept IsMessage = std::derived_from<M, Message>;

// Fields that the client's schema doesn't know, as they were read. They are written back behind the known ones.
class UnknownFields {
 public:
  UnknownFields() = default;
  UnknownFields(const UnknownFields& other) : _bytes(other._bytes ? new std::string(*other._bytes) : nullptr) {}
  UnknownFields(UnknownFields&& other) noexcept : _bytes(std::exchange(other._bytes, nullptr)) {}
  UnknownFields& operator=(UnknownFields other) noexcept {
    std::swap(_bytes, other._bytes);
    return *this;
  }
  ~UnknownFields() { delete _bytes; }

  std::string_view Bytes() const { return _bytes ? std::string_view(*_bytes) : std::string_view(); }
  void Append(std::string_view bytes);

 private:
  std::string* _bytes = nullptr;  // mostly none
};

// State that a hand-written member keeps beside the fields of its message: a copy of the message starts without it.
template <class T>
struct NotCopied : T {
  NotCopied() = default;
  NotCopied(const NotCopied&) : T() {}
  NotCopied(NotCopied&&) noexcept = default;
  NotCopied& operator=(const NotCopied&) { return *this = NotCopied(); }
  NotCopied& operator=(NotCopied&&) noexcept = default;
  ~NotCopied() = default;
};

namespace detail {
void Read(std::string_view bytes, Message& message, const MessageType& type);
std::string Write(const Message& message, const MessageType& type);
// The same for equal messages: entries of maps are sorted by their keys.
std::string WriteSorted(const Message& message, const MessageType& type);
}  // namespace detail

template <IsMessage M>
std::string Serialize(const M& message) {
  return detail::Write(message, M::kType);
}

// Reads the fields on top of those that the message has: parts are merged, lists grow, other values are replaced.
// Raises a FormatException, and may have set some fields, when the bytes are broken.
template <IsMessage M>
void Merge(std::string_view bytes, M& message) {
  detail::Read(bytes, message, M::kType);
}

template <IsMessage M>
M Parse(std::string_view bytes) {
  M message;
  Merge(bytes, message);
  return message;
}

// Messages are equal when their fields are, unknown ones included: numbers by their bits, maps in any order.
template <IsMessage M>
bool operator==(const M& a, const M& b) {
  return detail::WriteSorted(a, M::kType) == detail::WriteSorted(b, M::kType);
}

}  // namespace protomodel

template <protomodel::IsMessage M>
struct std::hash<M> {
  std::size_t operator()(const M& message) const {
    return std::hash<std::string>()(protomodel::detail::WriteSorted(message, M::kType));
  }
};
