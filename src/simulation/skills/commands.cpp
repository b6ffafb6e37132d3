#include "simulation/skills/commands.h"

#include <algorithm>

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"
#include "simulation/flow/avatars.h"
#include "simulation/flow/players.h"
#include "simulation/model/runtime_player.h"
#include "simulation/movement/position_utils.h"
#include "simulation/scenario/need_events.h"
#include "simulation/skills/events.h"
#include "simulation/skills/skill_effects.h"

namespace game::simulation {

void ActivateSkillCommand::Execute(Frame& frame, PlayerRef player) {
  const auto* const data = frame.PlayerData<RuntimePlayer>(player);
  if (!data || std::ranges::find(data->general.skillIds, skillHashCode) == data->general.skillIds.end()) return;
  skillInput.position = ClampToMap(frame, skillInput.position);
  if (TryActivateSkill(frame, player, TryGetPlayerAvatarRef(frame, player), skillHashCode, skillInput))
    SendNeedEvent(frame, NeedType::SkillActivated,
                  {.value = 1, .value2 = data->general.idHash, .value3 = data->nation, .playerRef = player});
}

void ActivateSquadSkillCommand::Execute(Frame& frame, PlayerRef player) {
  const auto* const owner = frame.IsValid(entityRef) ? frame.Get<PlayerComponent>(entityRef) : nullptr;
  auto* const skill = frame.Get<SquadSkillApplier>(entityRef);
  if (!owner || owner->value != player || !TryGetPlayerAvatarRef(frame, player) || !skill || skill->cooldown > 0)
    return;
  const auto* const data = frame.Find(skill->skillDataRef);
  // Carriers have a command of their own.
  if (!data || data->type == SkillType::CarrierAbility) return;
  skillInput.position = ClampToMap(frame, skillInput.position);
  // Buffs count by the time of the frame. The battle's clock starts later: by it, they would begin too early.
  ActivateSkillInstantly(frame, *data, {player, entityRef, skillInput, frame.GameTime()},
                         GetModifiers(frame, entityRef).totalDamage);
  skill->cooldown = data->cooldown;
  frame.Raise<EventSquadSkillActivated>(entityRef);
}

void ActivateSkillCommand::Visit(Fields& fields) {
  fields("skillHashCode", skillHashCode);
  fields("skillInput", skillInput);
}

void ActivateSquadSkillCommand::Visit(Fields& fields) {
  fields("entityRef", entityRef);
  fields("skillInput", skillInput);
}

}  // namespace game::simulation
