// Timed events: draws, gachas and sprints with their leaderboards, and where a card can be had.
//
// The events window (window/) shows one event at a time. Its state holds what a player can do there; the pages of draws
// and leaderboards stand in folders of their own.
#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::events {

void RegisterEvents(ContainerBuilder& builder);

}  // namespace game::events
