/*
 * Finds the first forbidden circle held by a team the local player isn't in, tests positions
 * against it and shows it as a disc. Skill aiming and bomber selection are two flags that
 * SetReason merges into one request. That request and the direct Show and Hide calls share one
 * counter, which spawns the disc when it leaves zero and despawns it on its return.
 */
#include "battle/views/prohibited_zone.h"

#include "battle/contracts/owner_type.h"
#include "battle/contracts/skill_events.h"
#include "battle/views/view_helpers.h"
#include "framework/logging/log_manager.h"
#include "platform/lockstep/transform.h"
#include "platform/lockstep_view/session_runner.h"
#include "simulation/flow/teams.h"
#include "simulation/movement/forbidden_zone.h"
#include "simulation/skills/skill_data.h"
#include "ui/windows/ui_service.h"

namespace game::views {

using namespace simulation;

namespace {

const LoggerOf<SkillVisualZonesUtils> s_log;

}  // namespace

SkillVisualZonesUtils::BlockZone SkillVisualZonesUtils::GetSkillBlockZone() {
  const auto* const game = RunningGame();
  if (!game) return {};
  const auto& frame = game->VerifiedFrame();
  for (const auto [entity, zone, transform, team] : frame.Filter<ForbiddenZone, Transform3D, TeamComponent>())
    if (!IsPlayerInTeam(frame, battle::LocalPlayerOf(*game), team.index))
      return {ToVector3(transform.position), ToFloat(zone.radius)};
  s_log.Error("Forbidden zone not found");
  return {};
}

bool SkillVisualZonesUtils::IsPositionBlocked(const Vector3& position) {
  if (!RunningGame()) return true;
  const auto [center, radius] = GetSkillBlockZone();
  // Squared lengths spare the root, and height counts as well. The edge itself is free: with
  // radius 5 an offset of (3, 0, 4) gives 25 < 25. A battle without a zone has radius 0, so
  // nothing is blocked.
  return Dot(position - center, position - center) < radius * radius;
}

void SkillProhibitedZoneActivator::Visit(Fields& fields) { fields("_template", _template); }

void SkillProhibitedZoneActivator::OnWake() {
  using Self = SkillProhibitedZoneActivator;
  lockstep::SessionRunner::Events()->destroyed.Subscribe(this, &Self::OnGameDestroyed);
  UIService::Subscribe<battle::OnGeneralSkillUseClick>(this, &Self::OnGeneralSkillUseClick);
  UIService::Subscribe<battle::OnGeneralSkillCancelClick>(this, &Self::OnSkillCancelled);
  UIService::Subscribe<battle::OnGeneralSkillConfirmed>(this, &Self::OnSkillConfirmed);
  BattleServices::Register<IBomberProhibitedZoneService>(SharedOf(this));
  BattleServices::Register<ITargetedRecruitProhibitedZoneService>(SharedOf(this));
}

void SkillProhibitedZoneActivator::OnGeneralSkillUseClick(const battle::OnGeneralSkillUseClick& event) {
  const auto target = event.skillData->targetType;
  if (target == SkillData::TargetType::Aim || target == SkillData::TargetType::CarpetBombing)
    SetReason(_isSkillSetting, true);
}

// Aiming a skill and having a bomber selected count as one request.
void SkillProhibitedZoneActivator::SetReason(bool& reason, bool value) {
  const auto wasWanted = _isSkillSetting || _isBomberChosen;
  reason = value;
  // Acts only when the merged request flips. If a bomber is already chosen and aiming starts, both
  // sides are true and the counter stays as it is.
  if (wasWanted != (_isSkillSetting || _isBomberChosen)) wasWanted ? Hide() : Show();
}

void SkillProhibitedZoneActivator::Show() {
  // Counts before spawning, so a failed spawn still needs its Hide.
  if (_instanceCounter++ > 0) return;
  _instance = Spawn(_template, GetTransform());
  if (!_instance) return;
  const auto [center, radius] = SkillVisualZonesUtils::GetSkillBlockZone();
  _instance->GetTransform()->SetPosition(center);
  // The scale is the diameter: radius 10 gives 20 along x and z.
  _instance->GetTransform()->SetLocalScale({2 * radius, 1, 2 * radius});
}

void SkillProhibitedZoneActivator::Hide() {
  if (_instanceCounter > 0 && --_instanceCounter == 0) Despawn(_instance);
}

void SkillProhibitedZoneActivator::OnGameDestroyed(Session& /*game*/) {
  // Must come before SetReason. With three open requests and aiming the only flag set, the counter
  // goes 3, 1, 0 and the disc is despawned; without the cap it would stop at 2.
  _instanceCounter = std::min(_instanceCounter, 1);
  SetReason(_isSkillSetting, false);
}

}  // namespace game::views
