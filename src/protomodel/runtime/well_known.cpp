#include "protomodel/runtime/well_known.h"

#include <cstddef>

#include "protomodel/runtime/codec.h"

namespace protomodel {
namespace {

constexpr Field kAnyFields[] = {
    FieldOf<std::string>(1, offsetof(Any, type_url)),
    FieldOf<std::string, detail::BytesCodec>(2, offsetof(Any, value)),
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
  return std::string_view(type_url).substr(type_url.rfind('/') + 1) == type.name;
}

}  // namespace protomodel
