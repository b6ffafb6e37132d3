// Private battles in rooms that players make and fill themselves.
#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::custom_match {

void RegisterCustomMatches(ContainerBuilder& builder);

}  // namespace game::custom_match
