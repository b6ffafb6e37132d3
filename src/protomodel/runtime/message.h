// The base of all messages of the backend's protocol. The messages themselves are generated from the schema files.
//
// No bytes make a message ask for more memory than the stock library's class would: a text, a part, a list, a map and
// an unknown field each take at most the room that they take there, empty, filled and while they grow.
#pragma once

#include <concepts>
#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "protomodel/runtime/string.h"

namespace protomodel {

struct Field;
class Writer;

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
  UnknownFields(const UnknownFields& other) : _fields(other._fields ? new std::vector(*other._fields) : nullptr) {}
  UnknownFields(UnknownFields&& other) noexcept : _fields(std::exchange(other._fields, nullptr)) {}
  UnknownFields& operator=(UnknownFields other) noexcept {
    std::swap(_fields, other._fields);
    return *this;
  }
  ~UnknownFields() { delete _fields; }

  void Add(std::string_view field);  // its tag and its value
  void Write(Writer& writer) const;

 private:
  // A number with its tag has at most 15 bytes, and so needs no room beside this.
  struct Bytes {
    std::uint64_t head = 0;  // the first eight of them; 0 when there are fewer
    String tail;
  };

  std::vector<Bytes>* _fields = nullptr;  // mostly null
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
