// Events of a battle, for views, sounds and the HUD.
//
// An event is a plain record; families share a base. Raised by Frame::Raise, heard through EventDispatcher.
//
//   struct SquadEvent : FrameEvent { EntityRef squad; };
//   struct EventOnSquadDeath : SquadEvent { static constexpr bool kVerifiedOnly = true; };
//   frame.Raise<EventOnSquadDeath>(squad);
#pragma once

#include <cstdint>

namespace game::lockstep {

class Session;

struct FrameEvent {
  std::int32_t tick = 0;
  std::int32_t id = -1;        // place in the list of event types
  Session* session = nullptr;  // the battle that raised it

  // Whether it is raised only by verified ticks, not by predicted ones.
  static constexpr bool kVerifiedOnly = false;
};

}  // namespace game::lockstep
