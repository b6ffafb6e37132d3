// Names of nations outside the protocol.
#pragma once

#include <string>

#include "protomodel/cards/common.proto.h"

namespace protomodel::cards {

// "Ussr", "Usa" and "Uk", as assets, analytics and trigger words spell them; the protocol writes "USSR", "USA" and
// "UK".
std::string NationName(Nation nation);

}  // namespace protomodel::cards
