// Strikes of generals' skills: where they hit, and the projectiles that fall there.
#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/buildings/building.h"
#include "simulation/buildings/building_data.h"
#include "simulation/combat/damageable.h"
#include "simulation/economy/capture_point.h"
#include "simulation/flow/teams.h"
#include "simulation/skills/skill_data.h"
#include "simulation/skills/skill_lookup.h"
#include "simulation/skills/skill_systems.h"

namespace game::simulation {
namespace {

// Turns the radians that Atan2 gives into the degrees that Yaw takes.
constexpr FP kRadiansToDegrees = FP(180) / FP::kPi;
// Used when the projectile info gives no height above 0. It also keeps the start apart from the
// target, so that the projectile has a way to fly along.
constexpr FP kDropHeight = 30;

bool IsStrike(SkillType type) {
  return type == SkillType::CapturePointShelling || type == SkillType::MissileStrike ||
         type == SkillType::CapturePointMining || type == SkillType::DirectStrike || type == SkillType::DivineWind;
}

// Whether the first strike waits for the skill's `value`.
bool IsDelayed(SkillType type) {
  return type == SkillType::MissileStrike || type == SkillType::CapturePointMining || type == SkillType::DirectStrike;
}

// Positions

FPVector3 GetRandomPositionInRadius(Random& random, FP radius, const SkillInput& input) {
  // Each draw has a statement of its own because C++ leaves the order of evaluation within one
  // expression open. The draws come from the simulation's generator, so changing their number or
  // order changes what every later draw returns.
  const auto a = random.NextInclusive();
  const auto b = random.NextInclusive();
  const bool isLeft = random.NextInclusive() > 0.5_fp;
  const bool isBehind = random.NextInclusive() > 0.5_fp;
  const auto distance = random.NextInclusive(0, radius);
  const auto x = isLeft ? -Cos(a) : Cos(a);
  const auto z = isBehind ? -Sin(b) : Sin(b);
  return input.position + FPVector3{x * distance, 0, z * distance};
}

FPVector3 GetRandomPositionInRect(Random& random, const SkillZoneRectangle& zone, const SkillInput& input) {
  // Draws across the aimed direction first, then along it, both around the aimed position. With a
  // width of 10, a draw of 0.25 gives 2.5 - 5 = -2.5. The offset is built unrotated, with width on
  // x and length on z, and then turned by the yaw.
  const auto direction = input.direction.Normalized();
  const auto angle = Atan2(direction.y, direction.x) * kRadiansToDegrees;
  const auto across = zone.width * random.NextInclusive() - zone.width / 2;
  const auto along = zone.length * random.NextInclusive() - zone.length / 2;
  return input.position + FPQuaternion::Yaw(angle) * FPVector3{across, 0, along};
}

FPVector3 GetRandomPositionInZone(Random& random, const SkillZone& zone, const SkillInput& input) {
  switch (zone.Field) {
    case SkillZone::None: break;
    case SkillZone::CIRCLE: return GetRandomPositionInRadius(random, zone.Circle.radius, input);
    case SkillZone::RECTANGLE: return GetRandomPositionInRect(random, zone.Rectangle, input);
  }
  // A skill without a zone hits exactly where it was aimed, and draws nothing.
  return input.position;
}

// The bombs share the length of the rectangle; each falls into the middle of its part.
FPVector3 GetPositionForCarpetBombing(const SkillZone& zone, const SkillInput& input, std::int32_t count,
                                      std::int32_t number) {
  if (zone.Field != SkillZone::RECTANGLE) return input.position;
  const auto forward = FPVector3::FromXZ(input.direction.Normalized());
  // The row starts at the aimed position and runs forward from there. With a length of 40 and 4
  // bombs the step is 10, and bombs 0 to 3 fall 5, 15, 25 and 35 ahead. The count must not be 0.
  const auto step = zone.Rectangle.length / count;
  return input.position + forward * step / 2 + forward * step * number;
}

// Around a place, as if the skill had been aimed there.
bool IsNear(const SkillZone& zone, FPVector3 place, FPVector3 position) {
  // All that is not a circle is read as a rectangle, so callers have to rule out a zone of None
  // first. The rectangle lies along the x and z axes and ignores height, whereas the circle
  // measures in all three dimensions. An edge does not count: with a radius of 5, an offset of 3
  // and 4 gives 25 < 25, which is false.
  const auto way = position - place;
  return zone.Field == SkillZone::CIRCLE
             ? way.SquaredLength() < zone.Circle.radius * zone.Circle.radius
             : Abs(way.x) < zone.Rectangle.width / 2 && Abs(way.z) < zone.Rectangle.length / 2;
}

// Calls back with each capture point of the player's team, then with its headquarters.
template <class Visitor>
void VisitPointsOfInterest(const Frame& frame, PlayerRef player, const Visitor& visit) {
  for (const auto [entity, point, owner, transform] : frame.Filter<CapturePoint, PlayerComponent, Transform3D>())
    if (ArePlayersInSameTeam(frame, owner.value, player)) visit(transform.position);
  for (const auto [entity, building, owner, transform] : frame.Filter<Building, PlayerComponent, Transform3D>()) {
    // Buildings whose data is not found are passed over.
    const auto* const data = frame.Find(building.assetConf);
    if (data && data->buildingType == ConstructionType::Headquarters &&
        ArePlayersInSameTeam(frame, owner.value, player))
      visit(transform.position);
  }
}

// An enemy who is near to two points is visited twice.
template <class Visitor>
void VisitEnemiesNearPointsOfInterest(const Frame& frame, const SkillZone& zone, PlayerRef player,
                                      const Visitor& visit) {
  // Walks over everything damageable once per point, so the cost grows with both numbers. Entities
  // whose owner is unset are nobody's enemy here, though they would fail the team check too.
  VisitPointsOfInterest(frame, player, [&](FPVector3 point) {
    for (const auto [entity, damageable, owner, transform] : frame.Filter<Damageable, PlayerComponent, Transform3D>())
      if (IsNear(zone, point, transform.position) && IsAlive(damageable) && owner.value &&
          !ArePlayersInSameTeam(frame, owner.value, player))
        visit(transform.position);
  });
}

// Counts them, draws, and looks again: that takes no memory.
std::optional<FPVector3> TryGetRandomEnemyPositionAroundPointOfInterest(Frame& frame, const SkillZone& zone,
                                                                        PlayerRef player) {
  if (zone.Field == SkillZone::None) return std::nullopt;
  std::int32_t count = 0;
  VisitEnemiesNearPointsOfInterest(frame, zone, player, [&](FPVector3) { ++count; });
  if (count == 0) return std::nullopt;

  // Both walks must visit the same positions in the same order, so nothing may change the frame
  // between them. With 3 visits and a draw of 1, the first visit lowers it to 0, the second
  // matches, and the third sees -1. An enemy near two points has twice the chance.
  auto drawn = frame.Rng().Next(0, count);
  FPVector3 target;
  VisitEnemiesNearPointsOfInterest(frame, zone, player, [&](FPVector3 position) {
    if (drawn-- == 0) target = position;
  });
  return target;
}

std::optional<FPVector3> ChoosePosition(Frame& frame, const SkillData& data, const SkillInput& input, PlayerRef player,
                                        std::int32_t count, std::int32_t number) {
  // An empty result means that no projectile falls in this period: either no enemy is near a point
  // of interest, or all bombs of the carpet have fallen. Comparing the number with the count also
  // keeps a count of 0 from reaching the division.
  switch (data.targetType) {
    case SkillData::TargetType::None: return TryGetRandomEnemyPositionAroundPointOfInterest(frame, data.Zone, player);
    case SkillData::TargetType::CarpetBombing:
      return number < count ? std::optional(GetPositionForCarpetBombing(data.Zone, input, count, number))
                            : std::nullopt;
    case SkillData::TargetType::Aim:
    case SkillData::TargetType::CapturePointsSelectableAll: break;
  }
  return data.ignoreRandomPositionInRadius ? input.position : GetRandomPositionInZone(frame.Rng(), data.Zone, input);
}

// The caster stands for the player: the hits are his.
void SpawnProjectile(Frame& frame, EntityRef caster, const SkillData& data, const SkillInput& input, FPVector3 target) {
  const auto& info = data.projectileInfo;
  // A prototype without a Projectile component is of no use here, so the new entity is removed
  // again at once.
  const auto entity = frame.Create(info.projectile);
  auto* const projectile = frame.Get<Projectile>(entity);
  if (!projectile) return frame.Destroy(entity);

  const auto height = info.DropHeight > 0 ? info.DropHeight : kDropHeight;
  auto start = target + FPVector3{0, height, 0};
  // Moves the start back towards the aimed position, so that the projectile comes in at a slant.
  // At a height of 30, an angle whose tangent is 1 moves it by 30. With an angle of 0 it falls
  // straight down, and the division by Tan(0) is avoided.
  if (info.Angle != 0) start += (input.position - target).Normalized() * (height / Tan(info.Angle));
  const auto way = target - start;

  projectile->unit = caster;
  projectile->data = info.projectileData;
  projectile->damage = data.GetModifier(frame, caster) * info.damage;
  projectile->damageArmorPierce = info.damageArmorPierce;
  projectile->damageRadius = info.projectileData.damageRadius;
  projectile->criticalChance = info.criticalChance;
  projectile->mayMiss = false;
  projectile->startVelocity = projectile->kinematicBody.Velocity = way.Normalized() * info.Velocity;
  frame.Set(entity, Transform3D{start, FPQuaternion::LookRotation(way)});
}

}  // namespace

void RocketAttackSkillSystem::Update(Frame& frame) {
  // Strikes change the state and create entities, which happens in verified frames only.
  if (frame.IsPredicted()) return;
  const auto now = frame.GameTime();
  for (const auto [avatar, marker, owner, states] : frame.Filter<PlayerAvatar, PlayerComponent, SkillStates>())
    for (const auto [id, state] : frame.Resolve(states.skillStates)) {
      if (!IsStrike(state.type) || GetSkillState(frame, owner.value, id) != SkillStateType::Active) continue;
      const auto& data = *GetSkillDataByHashcode(frame, id);
      // Periods are counted from the start of the game, not from the activation. With a period of
      // 2, the time 6 lies in period 3, and activateCount lets each period strike once.
      const auto period = (now / data.period).ToInt();
      if (period == state.activateCount) continue;
      // Stands before the period is marked, so a waiting skill does not use it up. Activated at 10
      // with a value of 3 and a period of 5, it can strike at 13 and need not wait for 15.
      if (IsDelayed(state.type) && now < state.activateTime + data.value) continue;
      // Marked before a position is chosen: if there is none, the next try comes in the next
      // period, not in the next tick.
      state.activateCount = period;

      const auto count = (data.duration / data.period).ToInt();
      // Counts from 0 in the period of the activation. Activated at 4 with a period of 2, the
      // strike at 6 has the number 3 - 2 = 1.
      const auto number = period - (state.activateTime / data.period).ToInt();
      if (const auto target = ChoosePosition(frame, data, state.skillInput, owner.value, count, number))
        SpawnProjectile(frame, avatar, data, state.skillInput, *target);
    }
}

}  // namespace game::simulation
