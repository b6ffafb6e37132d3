/*
 * Matches the zones on the ground to the places where skills act, once for each new verified tick.
 * For each skill, ProcessSkill collects the places in _positions, MatchPositions hides zones
 * without a place and strikes out places already covered, and the remaining ones get new zones.
 * _positions is shared by all skills, so it must be cleared before each. A skill that isn't
 * showing takes the same path with an empty list, which is what hides its zones.
 */
#include "battle/views/skill_visual_zones_controller.h"

#include <algorithm>

#include "battle/views/view_helpers.h"
#include "battle/views/view_templates.h"
#include "framework/logging/log_manager.h"
#include "platform/lockstep/session.h"
#include "platform/lockstep/transform.h"
#include "simulation/buildings/building.h"
#include "simulation/buildings/building_data.h"
#include "simulation/economy/capture_point.h"
#include "simulation/flow/teams.h"
#include "simulation/skills/general.h"
#include "simulation/skills/skill_data.h"
#include "simulation/skills/skill_lookup.h"
#include "ui/visual/visual_config.h"

namespace game::views {

using namespace simulation;

namespace {

const LoggerOf<SkillVisualZonesController> s_log;

bool IsShowing(const Frame& frame, PlayerRef player, const SkillState& state, const SkillData& data) {
  // Buffs that aren't aimed show no zone, whatever their state.
  if (data.type == SkillType::BuffsApply && data.targetType != SkillData::TargetType::Aim) return false;
  return data.separatedZoneShowTime ? IsSkillVisualZoneActive(frame, state, data)
                                    : GetSkillState(frame, player, state.idHashcode) == SkillStateType::Active;
}

// Takes the points of the player's whole team. Only the position is filled in, so the rest of the
// input stays at its defaults and compares equal from tick to tick.
void AddCapturePoints(const Frame& frame, PlayerRef player, std::vector<SkillInput>& positions) {
  for (const auto [entity, point, owner, transform] : frame.Filter<CapturePoint, PlayerComponent, Transform3D>())
    if (ArePlayersInSameTeam(frame, owner.value, player)) positions.push_back({.position = transform.position});
}

void AddHeadquarters(const Frame& frame, PlayerRef player, std::vector<SkillInput>& positions) {
  for (const auto [entity, building, owner, transform] : frame.Filter<Building, PlayerComponent, Transform3D>()) {
    const auto* const data = frame.Find(building.assetConf);
    if (data && data->buildingType == ConstructionType::Headquarters &&
        ArePlayersInSameTeam(frame, owner.value, player))
      positions.push_back({.position = transform.position});
  }
}

}  // namespace

void SkillVisualZonesController::OnFrame() {
  const auto* const game = RunningGame();
  if (!game) return;
  const auto& frame = game->VerifiedFrame();
  // Several rendered frames can show the same tick. The exchange stores the new number and yields
  // the old: 40 against 40 returns, 40 against 41 goes on.
  if (std::exchange(_shownTick, frame.Number()) == frame.Number()) return;
  for (const auto [entity, owner, avatar, skills] : frame.Filter<PlayerComponent, PlayerAvatar, SkillStates>())
    for (const auto [idHashcode, state] : frame.Resolve(skills.skillStates)) ProcessSkill(*game, owner.value, state);
}

void SkillVisualZonesController::ProcessSkill(const Session& game, PlayerRef player, const SkillState& state) {
  const auto& frame = game.VerifiedFrame();
  const auto skill = TryGetSkillInfo(frame, player, state.idHashcode);
  if (!skill) return;
  _positions.clear();
  if (IsShowing(frame, player, state, *skill.data)) FindSkillZoneInput(frame, player, state, *skill.data);
  // The key holds the player too, so that two players with the same skill don't take over each
  // other's zones. A first use creates an empty list.
  auto& zones = _activeZones[{player.Index(), state.idHashcode}];
  MatchPositions(zones);
  for (const auto& position : _positions) {
    const auto zone = SpawnAt(GetTemplate(*skill.data), ToVector3(position.position));
    // Nothing was stored for this position, so it is still uncovered and is tried again at the
    // next tick.
    if (!zone) return;
    zone->Show(position, *skill.data, battle::GetOwnerType(game, player));
    zones.push_back(zone);
  }
}

void SkillVisualZonesController::FindSkillZoneInput(const Frame& frame, PlayerRef player, const SkillState& state,
                                                    const SkillData& data) {
  switch (state.type) {
    case SkillType::MissileStrike:
    case SkillType::DirectStrike:
    case SkillType::ImmortalityZoned:
    case SkillType::CapturePointMining:
    case SkillType::DivineWind:
    case SkillType::BuffsApply: return _positions.push_back(state.skillInput);
    case SkillType::IncreaseVisibility: return AddCapturePoints(frame, player, _positions);
    // An aimed skill has one place. One without a target covers the whole team's holdings: two
    // capture points and one headquarters give three zones.
    case SkillType::CapturePointShelling:
      if (data.targetType != SkillData::TargetType::None) return _positions.push_back(state.skillInput);
      AddCapturePoints(frame, player, _positions);
      return AddHeadquarters(frame, player, _positions);
    // Types not listed leave the list empty and so show no zone.
    default: return;
  }
}

// With zones at A and B and positions B and C, A is hidden, B stays and C is left for a new zone.
// An empty reference is dropped, and its position gets a new zone too.
void SkillVisualZonesController::MatchPositions(Zones& zones) {
  std::erase_if(zones, [this](const auto& zone) {
    if (!zone) return true;
    // The whole input is compared, not just the place.
    const auto position = std::ranges::find(_positions, zone->SkillZoneInput());
    const auto isGone = position == _positions.end();
    if (isGone)
      zone->Hide();
    else
      _positions.erase(position);
    return isGone;
  });
}

Ref<BaseSkillVisualZone> SkillVisualZonesController::GetTemplate(const SkillData& data) {
  // The entry is made before the lookup and stays null if that fails, so a skill without a zone is
  // searched and logged once rather than at each tick.
  const auto [place, isNew] = _loadedTemplates.try_emplace(data.id.idHashcode);
  if (!isNew) return place->second;
  const auto* const settings = VisualConfigProvider::SkillResourcesConfig().TryGetSkillSettings(data.id.id);
  if (!settings || !settings->visualZoneRef.IsValid()) {
    s_log.Error("There is no visual zone for skill: {0}", data.id.id);
    return nullptr;
  }
  place->second = ViewTemplates::Get<BaseSkillVisualZone>(settings->visualZoneRef.Reference());
  if (!place->second) s_log.Error("Can't find skill visual zone by id: {0}", data.id.id);
  return place->second;
}

}  // namespace game::views
