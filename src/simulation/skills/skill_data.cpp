#include "simulation/skills/skill_data.h"

#include "simulation/flow/avatars.h"
#include "simulation/skills/skill_lookup.h"

namespace game::simulation {

bool SkillZone::IsInside(const SkillInput& input, FPVector3 point) const {
  switch (form) {
    case Form::None: return false;
    case Form::Circle: return radius < 0 || SquaredDistance(input.position, point) <= radius * radius;
    case Form::Rectangle: {
      const auto forward = input.direction.Normalized();
      const auto way = (point - input.position).XZ();
      const auto along = Dot(way, forward);
      return 0 <= along && along <= length && Abs(Cross(way, forward)) <= width / 2;
    }
  }
  return false;
}

SkillData::LeveledDuration SkillData::GetDuration(const Frame& frame, PlayerRef player) const {
  const bool isLeveled =
      durationModifableByLevel || type == SkillType::ImmortalityGlobal || type == SkillType::BuffsApply;
  const auto avatar = isLeveled ? TryGetPlayerAvatarRef(frame, player) : EntityRef();
  const auto modifier = avatar ? GetModifier(frame, avatar) : FP(1);
  return {duration * modifier, modifier};
}

FP SkillData::GetModifier(const Frame& frame, EntityRef entity) const {
  return GetSkillModifier(frame, entity, id.idHashcode);
}

}  // namespace game::simulation
