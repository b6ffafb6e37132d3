/*
 * Describes Any and Timestamp to the codec by tables of fields, in ascending order of their
 * numbers, and compiles their Part members once for all users.
 */
#include "protomodel/runtime/well_known.h"

#include <cstddef>

#include "protomodel/runtime/codec.h"

namespace protomodel {
namespace {

constexpr Field kAnyFields[] = {
    FieldOf<String>(1, offsetof(Any, type_url)),
    FieldOf<String, detail::BytesCodec>(2, offsetof(Any, value)),
};
constexpr Field kTimestampFields[] = {
    FieldOf<std::int64_t>(1, offsetof(Timestamp, seconds)),
    FieldOf<std::int32_t>(2, offsetof(Timestamp, nanos)),
};

}  // namespace

constinit const MessageType Any::kType{"google.protobuf.Any", kAnyFields, offsetof(Any, unknownFields), nullptr};
constinit const MessageType Timestamp::kType{"google.protobuf.Timestamp", kTimestampFields,
                                             offsetof(Timestamp, unknownFields), nullptr};

bool Any::Holds(const MessageType& type) const {
  // "type.googleapis.com/a.B" leaves "a.B". Without a slash, rfind gives npos, which wraps to 0
  // when 1 is added, and the whole text is compared.
  const std::string_view url = type_url;
  return url.substr(url.rfind('/') + 1) == type.name;
}

template class Part<Any>;
template class Part<Timestamp>;

}  // namespace protomodel
