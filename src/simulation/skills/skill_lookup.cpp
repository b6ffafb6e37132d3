#include "simulation/skills/skill_lookup.h"

#include "platform/lockstep/frame.h"
#include "simulation/flow/avatars.h"
#include "simulation/flow/players.h"
#include "simulation/model/runtime_config.h"
#include "simulation/skills/skill_data.h"
#include "simulation/squads/unit.h"

namespace game::simulation {

const SkillData* GetSkillDataByHashcode(const Frame& frame, std::int32_t idHashcode) {
  const auto* const container = frame.Find(frame.Setup<RuntimeConfig>().skillsContainer);
  if (!container) return nullptr;
  for (const auto& skill : container->info)
    if (skill.skillConnector.idHashcode == idHashcode) return frame.Find(skill.refSkillData);
  return nullptr;
}

std::optional<EntityTag> TryGetTag(const Frame& frame, EntityRef entity) {
  const auto* const card = frame.Get<MetaInfo>(entity);
  const auto* const owner = frame.Get<PlayerComponent>(entity);
  if (!card || !owner) return std::nullopt;
  const auto* const deck = frame.Get<PlayerMetaModifiers>(TryGetPlayerAvatarRef(frame, owner->value));
  if (!deck) return std::nullopt;
  const auto* const upgraded = frame.Get<MetaModifiersIdHash>(entity);
  const auto* const found = frame.Resolve(deck->byHashcode).Find(upgraded ? upgraded->idHashcode : card->idHashcode);
  return found ? std::optional(found->tags) : std::nullopt;
}

}  // namespace game::simulation
