// Timed events: draws, gachas and sprints with their leaderboards, and where a card can be had.
//
// The events window (window/) shows one event at a time. Its state holds what a player can do there; the pages of the
// single kinds stand beside it, in draw/ and leaderboards/.
#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::events {

void RegisterEvents(ContainerBuilder& builder);

}  // namespace game::events
