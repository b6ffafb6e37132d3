/*
 * Spells out the three nations whose names differ from the protocol's and leaves the others to the
 * general enum names.
 */
#include "protomodel/cards/nation_name.h"

#include "platform/core/enum_names.h"

namespace protomodel::cards {

std::string NationName(Nation nation) {
  switch (nation) {
    case Nation::USSR: return "Ussr";
    case Nation::USA: return "Usa";
    case Nation::UK: return "Uk";
    default: return game::ToString(nation);
  }
}

}  // namespace protomodel::cards
