// Messages as JSON, with the schema's names, and as text for logs.
#pragma once

#include <string>
#include <string_view>

#include "protomodel/runtime/message.h"

namespace protomodel {

namespace detail {
std::string ToJson(const Message& message, const MessageType& type);
std::string FromJson(std::string_view json, const MessageType& type, bool ignoreUnknown);
std::string ToLogText(const Message& message, const MessageType& type);
}  // namespace detail

template <IsMessage M>
std::string ToJson(const M& message) {
  return detail::ToJson(message, M::kType);
}

// Raises a FormatException when the text isn't JSON or doesn't fit the message. Names that the schema doesn't know are
// an error unless they are to be ignored.
template <IsMessage M>
M FromJson(std::string_view json, bool ignoreUnknown = false) {
  return Parse<M>(detail::FromJson(json, M::kType, ignoreUnknown));
}

// The JSON without secrets and tokens. Logs take it by themselves: log.Information("{0}", response). Of a message
// that has none, as with an Any of an unknown type, only the name.
template <IsMessage M>
std::string ToString(const M& message) {
  return detail::ToLogText(message, M::kType);
}

}  // namespace protomodel
