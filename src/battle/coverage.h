// Which kinds of things battles have used, out of all that the rules know.
#pragma once

#include <set>
#include <string>
#include <string_view>

#include "platform/lockstep/event.h"
#include "platform/lockstep/event_types.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {

using namespace lockstep;

struct SkillData;

class Coverage {
 public:
  Coverage();

  void Note(const Frame& frame, const EventTypes& types, const FrameEvent& event);
  void NoteSent(const Command& command);
  // What no event tells: to be called now and then.
  void NoteState(const Frame& frame);

  const std::set<std::string>& Missing() const { return _missing; }

 private:
  void Use(std::string_view group, std::string_view kind);
  void UseSkill(const SkillData& data);

  std::set<std::string> _missing;  // "Weapon Rifle"
};

}  // namespace game::simulation
