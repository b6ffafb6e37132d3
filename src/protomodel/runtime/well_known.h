// The two messages of the wire format's own library that the protocol uses.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "protomodel/runtime/message.h"
#include "protomodel/runtime/part.h"

namespace protomodel {

// A message of any type, in bytes.
struct Any : Message {
  static const MessageType kType;

  UnknownFields unknownFields;
  String type_url;
  String value;

  template <IsMessage M>
  static Any Pack(const M& message) {
    Any any;
    any.type_url = "type.googleapis.com/" + std::string(M::kType.name);
    any.value = Serialize(message);
    return any;
  }

  // Nullopt when it holds a message of another type. Raises a FormatException when the bytes are broken.
  template <IsMessage M>
  std::optional<M> Unpack() const {
    return Holds(M::kType) ? std::optional(Parse<M>(value)) : std::nullopt;
  }

 private:
  bool Holds(const MessageType& type) const;
};

// A point in time since 1970, in UTC.
struct Timestamp : Message {
  static const MessageType kType;

  UnknownFields unknownFields;
  std::int64_t seconds = 0;
  std::int32_t nanos = 0;
};

extern template class Part<Any>;
extern template class Part<Timestamp>;

}  // namespace protomodel
