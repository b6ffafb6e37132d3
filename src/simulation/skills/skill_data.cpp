#include "simulation/skills/skill_data.h"

#include "simulation/flow/avatars.h"
#include "simulation/skills/skill_lookup.h"

namespace game::simulation {
namespace {

template <class Info>
auto FindSkill(const std::vector<Info>& skills, std::int32_t idHashcode) -> decltype(Info::refSkillData) {
  for (const auto& skill : skills)
    if (skill.skillConnector.idHashcode == idHashcode) return skill.refSkillData;
  return {};
}

}  // namespace

bool SkillZone::IsInside(const SkillInput& input, FPVector3 point) const {
  switch (Field) {
    case None: return false;
    case CIRCLE: return Circle.radius < 0 || SquaredDistance(input.position, point) <= Circle.radius * Circle.radius;
    case RECTANGLE: {
      const auto forward = input.direction.Normalized();
      const auto way = (point - input.position).XZ();
      const auto along = Dot(way, forward);
      return 0 <= along && along <= Rectangle.length && Abs(Cross(way, forward)) <= Rectangle.width / 2;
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

AssetRef<SkillData> SkillsContainer::TryGetSkillData(std::int32_t idHashcode) const {
  return FindSkill(info, idHashcode);
}

AssetRef<SkillPassiveData> SkillsContainer::TryGetPassiveSkillData(std::int32_t idHashcode) const {
  return FindSkill(passiveSkillInfo, idHashcode);
}

}  // namespace game::simulation
