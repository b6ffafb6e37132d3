/*
 * Keeps a table of kinds by group, each with a flag that turns true once a battle has used it, so
 * that Missing can list the rest. The constructor fills in the expected kinds and Expect adds
 * further weapon classes; this has to happen before the battle, because Use passes over kinds that
 * aren't listed. Note learns from events, NoteSent from commands and NoteState from the frame
 * itself. NoteState also remembers which units aim a disbanding weapon, and Note consults that
 * list when a unit explodes.
 */
#include "tools/battle/coverage.h"

#include <algorithm>

#include "platform/core/format.h"
#include "platform/lockstep/command.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/buildings/building.h"
#include "simulation/buildings/building_data.h"
#include "simulation/combat/events.h"
#include "simulation/combat/void_zone.h"
#include "simulation/covers/unit_deployment.h"
#include "simulation/covers/unit_deployment_data.h"
#include "simulation/economy/capture_point.h"
#include "simulation/flow/players.h"
#include "simulation/model/runtime_player.h"
#include "simulation/skills/events.h"
#include "simulation/skills/skill_data.h"
#include "simulation/skills/skill_lookup.h"
#include "simulation/squads/delayed_appearing.h"
#include "simulation/squads/events.h"
#include "simulation/weapons/weapon_data.h"

namespace game::simulation {
namespace {

// These names are matched against what ClassNameOf returns. A name that differs from its class
// would stay missing for good, while the real class would go unrecorded.
constexpr const char* kWeapons[] = {"RifleData",        "MachinegunData",     "SmallArmsData",
                                    "FlamethrowerData", "CannonData",         "ArtilleryCannonData",
                                    "MortarData",       "RocketLauncherData", "DisbandWeaponData"};
constexpr const char* kCommands[] = {
    // Players send these.
    "AttackOnArea", "AttackUnit", "MoveCommand", "StopCommand", "RetreatCommand", "DisbandCommand", "InCoverCommand",
    "OutOfCoverCommand", "RecruitSquadCommand", "RecruitAndMoveSquadCommand", "TargetedRecruitSquadCommand",
    "SurrenderCommand", "SetRallyPointCommand", "RepairSquad", "SwitchDeploymentModeCommand",
    "ActivateSquadSkillCommand", "GatherIntoCarrierCommand", "ConstructBuildingByIdCommand",
    "CancelConstructBuildingCommand", "TierUpgradeCommand", "TierUpgradeCancelCommand", "ActivateSkillCommand",
    // Scenarios send these.
    "FreezeBotLogicCommand", "FreezeVictoryPointsCommand", "SetMinSpeedForGroupCommand",
    "ActivateUnitSpawnPointCommand", "ActivateDetectionPropsSpawnPointCommand", "DestroyDetectionPropsCommand",
    "SetInvulnerabilityThresholdCommand", "SetDamagerTagRestrictionCommand", "MoveSquadWithTagCommand",
    "AttackUnitWithTag", "SetScoresCommand", "AddTagToSquadCommand", "ActivateCustomResourcePackageSpawnPoint",
    "TutorialAddResourceCommand"};
constexpr const char* kBuildings[] = {"CommandCenterBuildingData", "CommonBuildingData", "PillboxBuildingData",
                                      "WatchtowerBuildingData"};

// The event, if it is of this very type.
template <class E>
const E* As(const EventTypes& types, const FrameEvent& event) {
  // The cast is sound only because the registered type was compared first. An event of a derived
  // type doesn't match.
  return types.TypeOf(event.id) == Type::Of<E>() ? static_cast<const E*>(&event) : nullptr;
}

// Reads the mode that the unit has now, so it is meant for the moment when a switch has finished.
// A unit without deployment settings gives an empty name, which is no listed kind and so is
// ignored by Use.
const char* KindOfSwitch(const Frame& frame, EntityRef unit) {
  const auto* const deployment = frame.Get<UnitDeployment>(unit);
  const auto* const data = deployment ? frame.Find(deployment->settings) : nullptr;
  if (!data) return "";
  if (deployment->deployed) return "Deployed";
  return data->defaultMode.isManualDeployEnabled ? "Packed" : "PackedByItself";
}

}  // namespace

Coverage::Coverage() {
  const auto add = [&](const char* group, std::span<const char* const> kinds) {
    for (const auto* const kind : kinds) _kinds[group][kind] = false;
  };
  // Walks the numeric values from first to last, both included. An enumerator added after the last
  // one isn't expected until the call below is extended.
  const auto addAll = [&]<class E>(const char* group, E first, E last) {
    for (auto kind = static_cast<int>(first); kind <= static_cast<int>(last); ++kind)
      _kinds[group][ToString(static_cast<E>(kind))] = false;
  };
  add("Weapon", kWeapons);
  add("Command", kCommands);
  add("Building", kBuildings);
  add("Zone", std::array{"VoidZoneData", "DamagingVoidZoneData"});
  add("Deployment", std::array{"Deployed", "Packed", "PackedByItself"});
  add("Arrival", std::array{"DelayedAppearing"});
  // Not a DeathType: it is noted from an event of its own. The next call adds to the same group
  // instead of replacing it.
  add("Death", std::array{"SelfExplosion"});
  addAll("Death", DeathType::Default, DeathType::Explosive);
  addAll("Skill", SkillType::IncreaseVisibility, SkillType::SpawnEntityAtCasterPosition);
  addAll("Passive", PassiveSkillType::IncreaseHealth, PassiveSkillType::GeneralIncreaseMoveSpeed);
  addAll("Effect", EffectType::MaxSpeed, EffectType::SwitchDeployment);
  _kinds["Effect"].erase(ToString(EffectType::InsideCarrier));  // which no rule gives or reads
}

void Coverage::Expect(const AssetDatabase& assets) {
  // try_emplace leaves a listed kind alone, so one already used isn't set back to false.
  for (const auto* const asset : assets.All())
    if (dynamic_cast<const WeaponData*>(asset)) _kinds["Weapon"].try_emplace(ClassNameOf(*asset), false);
}

std::vector<std::string> Coverage::Missing() const {
  // Both maps are sorted, so the list comes out by group and then by kind.
  std::vector<std::string> missing;
  for (const auto& [group, kinds] : _kinds)
    for (const auto& [kind, isUsed] : kinds)
      if (!isUsed) missing.push_back(Format("{0} {1}", group, kind));
  return missing;
}

// The group must be one from the constructor, or at() throws. An unlisted kind is skipped
// silently, as happens with the effect InsideCarrier that the constructor removes.
void Coverage::Use(const std::string& group, const std::string& kind) {
  auto& kinds = _kinds.at(group);
  if (const auto found = kinds.find(kind); found != kinds.end()) found->second = true;
}

// At most one branch applies, since As compares exact types. What an event refers to is looked up
// in the frame given here, and if the weapon or its data isn't found there, nothing is noted.
void Coverage::Note(const Frame& frame, const EventTypes& types, const FrameEvent& event) {
  if (const auto* const fire = As<EventOnWeaponFire>(types, event)) {
    const auto* const weapon = frame.Get<Weapon>(fire->weapon);
    if (const auto* const data = weapon ? frame.Find(weapon->assetConfId) : nullptr) Use("Weapon", ClassNameOf(*data));
  } else if (const auto* const death = As<EventOnDeathProcessed>(types, event)) {
    Use("Death", ToString(DeathType(death->deathType)));
  } else if (const auto* const explosion = As<EventSelfExploded>(types, event)) {
    Use("Death", "SelfExplosion");
    // Counts the weapon only if the unit was aiming it at the last NoteState, so calls that are
    // too far apart can miss it.
    if (std::ranges::count(_aimingMines, explosion->unit) > 0) Use("Weapon", "DisbandWeaponData");
  } else if (const auto* const change = As<EventUnitDeploymentModeSwitchFinished>(types, event)) {
    Use("Deployment", KindOfSwitch(frame, change->unitRef));
  } else if (const auto* const skill = As<EventOnSkillActivated>(types, event)) {
    NoteSkill(frame, GetSkillDataByHashcode(frame, skill->idHashcode), skill->skillInput.targetRef);
  } else if (const auto* const squadSkill = As<EventSquadSkillActivated>(types, event)) {
    // The event names the squad and not the skill, so the skill comes from the squad's applier. No
    // target is passed on, hence capture point effects aren't noted for squad skills.
    const auto* const applier = frame.Get<SquadSkillApplier>(squadSkill->squadRef);
    NoteSkill(frame, applier ? frame.Find(applier->skillDataRef) : nullptr, {});
  }
}

// Some buffs are gone before the next look, and those of capture points in their very tick.
void Coverage::NoteSkill(const Frame& frame, const SkillData* data, EntityRef target) {
  if (!data) return;
  Use("Skill", ToString(data->type));
  // Looks at the buffs of the whole frame at once instead of waiting for the next NoteState.
  NoteBuffs(frame);
  for (const auto& buff : data->buffs)
    if (buff.type == SkillBuffsData::BuffType::CapturePointTarget && frame.Has<CapturePoint>(target))
      for (const auto& effect : buff.effects) Use("Effect", ToString(effect.type));
}

void Coverage::NoteSent(const Command& command) { Use("Command", ClassNameOf(command)); }

void Coverage::NoteState(const Frame& frame) {
  // Buildings still under construction don't count.
  for (const auto [entity, building] : frame.Filter<Building>())
    if (const auto* const data = building.isBuilt ? frame.Find(building.assetConf) : nullptr)
      Use("Building", ClassNameOf(*data));
  for (const auto [entity, zone] : frame.Filter<VoidZone>())
    if (const auto* const data = frame.Find(zone.assetConf)) {
      Use("Zone", ClassNameOf(*data));
      if (const auto* const damaging = dynamic_cast<const DamagingVoidZoneData*>(data))
        Use("Effect", ToString(damaging->effectType));
    }
  for (const auto [entity, appearing] : frame.Filter<DelayedAppearingUnit>())
    if (appearing.assetConf) Use("Arrival", "DelayedAppearing");
  // Rebuilt on each call, so it holds just the units that aim in this frame.
  _aimingMines.clear();
  for (const auto [entity, weapon] : frame.Filter<Weapon>())
    if (weapon.target && dynamic_cast<const DisbandWeaponData*>(frame.Find(weapon.assetConfId)))
      _aimingMines.push_back(weapon.owner);
  NoteBuffs(frame);
  NotePassiveSkills(frame);
}

void Coverage::NoteBuffs(const Frame& frame) {
  // An effect counts as used as soon as some entity holds a buff with it, whether or not the buff
  // changes anything.
  for (const auto [entity, buffs] : frame.Filter<BuffList>())
    for (const auto list : {buffs.timedBuffs, buffs.conditionalBuffs})
      for (const auto& buff : frame.Resolve(list))
        for (const auto& effect : buff.effects)
          if (effect.type != EffectType::None) Use("Effect", ToString(effect.type));
}

// A general's second one does something only if it gives health.
void Coverage::NotePassiveSkills(const Frame& frame) {
  for (std::int32_t i = 0; i < frame.PlayerCount(); ++i) {
    const auto* const player = frame.PlayerData<RuntimePlayer>(PlayerRef(i));
    if (!player) continue;
    bool isFirst = true;
    for (const auto& passive : player->general.passiveSkills) {
      const auto* const data = GetPassiveSkillDataByHashcode(frame, passive.idHashcode);
      if (!data) continue;
      // The exchange is true for the first passive skill whose data is found; one without data
      // doesn't take that place. For skills A and B, A is noted in any case and B only if one of
      // its effects is HpIncrease.
      if (std::exchange(isFirst, false) || std::ranges::count(data->effects, EffectType::HpIncrease, &Effect::type) > 0)
        Use("Passive", ToString(data->type));
    }
  }
}

}  // namespace game::simulation
