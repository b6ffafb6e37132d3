// The coverage of battles: the kinds of things that they have used, out of all that the rules know.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "platform/lockstep/asset.h"
#include "platform/lockstep/event.h"
#include "platform/lockstep/event_types.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {

using namespace lockstep;

struct SkillData;

class Coverage {
 public:
  Coverage();

  // Adds the kinds of weapons that these assets have beside the known ones.
  void Expect(const AssetDatabase& assets);
  void Note(const Frame& frame, const EventTypes& types, const FrameEvent& event);
  void NoteSent(const Command& command);
  // Notes the kinds that no event tells of. Call it now and then.
  void NoteState(const Frame& frame);

  // By group and kind: whether it was used.
  using Kinds = std::map<std::string, std::map<std::string, bool>>;
  const Kinds& All() const { return _kinds; }
  std::vector<std::string> Missing() const;  // "Weapon RifleData"

 private:
  void Use(const std::string& group, const std::string& kind);
  void NoteSkill(const Frame& frame, const SkillData* data, EntityRef target);
  void NoteBuffs(const Frame& frame);
  void NotePassiveSkills(const Frame& frame);

  Kinds _kinds;
  std::vector<EntityRef> _aimingMines;  // units whose weapon ends them: no event tells of its shot
};

}  // namespace game::simulation
