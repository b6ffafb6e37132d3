// Frames as messages of a websocket: a header in little-endian numbers, then the payload's bytes.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "protomodel/grpc/service.proto.h"
#include "protomodel/runtime/well_known.h"

namespace game {

std::string ToWebMessage(const protomodel::grpc::Frame& frame);

// Nullopt for a message of no known kind. The payload has no type. Raises a FormatException for one that is cut short.
std::optional<protomodel::grpc::Frame> FromWebMessage(std::string_view message);

}  // namespace game
