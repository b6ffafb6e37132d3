/*
 * Keeps a checklist of the kinds of things that battles should exercise. The constructor fills it
 * with names, and three kinds of sighting strike them off: events, sent commands, and the state of
 * a frame. Each sighting ends in Use, which builds the same text as the constructor did and erases
 * it, so what is left has not been seen yet. Names are never put back, so one object can follow
 * many battles.
 */
#include "battle/coverage.h"

#include "platform/core/format.h"
#include "platform/lockstep/command.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/combat/building.h"
#include "simulation/combat/building_data.h"
#include "simulation/combat/events.h"
#include "simulation/combat/void_zone.h"
#include "simulation/combat/weapon_data.h"
#include "simulation/covers/unit_deployment.h"
#include "simulation/flow/players.h"
#include "simulation/model/runtime_player.h"
#include "simulation/skills/events.h"
#include "simulation/skills/skill_data.h"
#include "simulation/skills/skill_lookup.h"
#include "simulation/squads/delayed_appearing.h"

namespace game::simulation {
namespace {

// These have to match what ClassNameOf gives, letter for letter. A misspelt name would stay
// missing for good, and a class left out here is never reported.
constexpr const char* kWeapons[] = {"RifleData",  "MachinegunData",      "SmallArmsData", "FlamethrowerData",
                                    "CannonData", "ArtilleryCannonData", "MortarData",    "RocketLauncherData"};
constexpr const char* kCommands[] = {
    // Of players
    "AttackOnArea", "AttackUnit", "MoveCommand", "StopCommand", "RetreatCommand", "DisbandCommand", "InCoverCommand",
    "OutOfCoverCommand", "RecruitSquadCommand", "RecruitAndMoveSquadCommand", "TargetedRecruitSquadCommand",
    "SurrenderCommand", "SetRallyPointCommand", "RepairSquad", "SwitchDeploymentModeCommand",
    "ActivateSquadSkillCommand", "GatherIntoCarrierCommand", "ConstructBuildingByIdCommand",
    "CancelConstructBuildingCommand", "TierUpgradeCommand", "TierUpgradeCancelCommand", "ActivateSkillCommand",
    // Of scenarios
    "FreezeBotLogicCommand", "FreezeVictoryPointsCommand", "SetMinSpeedForGroupCommand",
    "ActivateUnitSpawnPointCommand", "ActivateDetectionPropsSpawnPointCommand", "DestroyDetectionPropsCommand",
    "SetInvulnerabilityThresholdCommand", "SetDamagerTagRestrictionCommand", "MoveSquadWithTagCommand",
    "AttackUnitWithTag", "SetScoresCommand", "AddTagToSquadCommand", "ActivateCustomResourcePackageSpawnPoint",
    "TutorialAddResourceCommand"};
constexpr const char* kBuildings[] = {"CommandCenterBuildingData", "PillboxBuildingData", "WatchtowerBuildingData"};

// The group keeps equal kinds apart: "Weapon" and "RifleData" give "Weapon RifleData".
std::string NameOf(std::string_view group, std::string_view kind) { return Format("{0} {1}", group, kind); }

// The event, if it is of this very type.
template <class E>
const E* As(const EventTypes& types, const FrameEvent& event) {
  // Types are compared exactly, so an event of a class derived from E gives null. The cast relies
  // on this check.
  return types.TypeOf(event.id) == Type::Of<E>() ? static_cast<const E*>(&event) : nullptr;
}

}  // namespace

Coverage::Coverage() {
  // Takes both ends in, counting through int because an enum can't be incremented. A new
  // enumerator after the last one is not expected until the bounds below are moved.
  const auto addAll = [&]<class E>(std::string_view group, E first, E last) {
    for (auto kind = static_cast<int>(first); kind <= static_cast<int>(last); ++kind)
      _missing.insert(NameOf(group, ToString(static_cast<E>(kind))));
  };
  for (const auto* const weapon : kWeapons) _missing.insert(NameOf("Weapon", weapon));
  for (const auto* const command : kCommands) _missing.insert(NameOf("Command", command));
  for (const auto* const building : kBuildings) _missing.insert(NameOf("Building", building));
  for (const auto* const zone : {"VoidZoneData", "DamagingVoidZoneData"}) _missing.insert(NameOf("Zone", zone));
  for (const auto* const mode : {"deployed", "packed", "appearing"}) _missing.insert(NameOf("Unit", mode));
  // This is no DeathType: it is struck off by EventSelfExploded.
  _missing.insert(NameOf("Death", "by itself"));
  addAll("Death", DeathType::Default, DeathType::Explosive);
  addAll("Skill", SkillType::IncreaseVisibility, SkillType::SpawnEntityAtCasterPosition);
  addAll("Passive", PassiveSkillType::IncreaseHealth, PassiveSkillType::GeneralIncreaseMoveSpeed);
  addAll("Effect", EffectType::MaxSpeed, EffectType::SwitchDeployment);
  _missing.erase(NameOf("Effect", ToString(EffectType::InsideCarrier)));  // which no rule gives or reads
}

// Erasing a name that is absent does nothing, so repeated sightings and kinds that aren't on the
// list need no check.
void Coverage::Use(std::string_view group, std::string_view kind) { _missing.erase(NameOf(group, kind)); }

// Some effects are gone before anybody can look.
void Coverage::UseSkill(const SkillData& data) {
  // Effects are counted from the skill's data as soon as it is activated, whether or not a buff
  // then reached anyone.
  Use("Skill", ToString(data.type));
  for (const auto& buff : data.buffs)
    for (const auto& effect : buff.effects) Use("Effect", ToString(effect.type));
}

// An event matches at most one branch, and other types are ignored. Weapons and squad skills are
// looked up through the frame, so it must still hold their entities; when a lookup fails, nothing
// is counted.
void Coverage::Note(const Frame& frame, const EventTypes& types, const FrameEvent& event) {
  if (const auto* const fire = As<EventOnWeaponFire>(types, event)) {
    const auto* const weapon = frame.Get<Weapon>(fire->weapon);
    if (const auto* const data = weapon ? frame.Find(weapon->assetConfId) : nullptr) Use("Weapon", ClassNameOf(*data));
  } else if (const auto* const death = As<EventOnDeathProcessed>(types, event)) {
    Use("Death", ToString(DeathType(death->deathType)));
  } else if (As<EventSelfExploded>(types, event)) {
    Use("Death", "by itself");
  } else if (const auto* const skill = As<EventOnSkillActivated>(types, event)) {
    if (const auto* const data = GetSkillDataByHashcode(frame, skill->idHashcode)) UseSkill(*data);
  } else if (const auto* const squadSkill = As<EventSquadSkillActivated>(types, event)) {
    // The skill is found through the squad's applier, as it stands in this frame.
    const auto* const applier = frame.Get<SquadSkillApplier>(squadSkill->squadRef);
    if (const auto* const data = applier ? frame.Find(applier->skillDataRef) : nullptr) UseSkill(*data);
  }
}

void Coverage::NoteSent(const Command& command) { Use("Command", ClassNameOf(command)); }

// Looks only at the given frame, so a state that begins and ends between two calls goes unseen.
void Coverage::NoteState(const Frame& frame) {
  for (const auto [entity, building] : frame.Filter<Building>())
    if (const auto* const data = building.isBuilt ? frame.Find(building.assetConf) : nullptr)
      Use("Building", ClassNameOf(*data));
  for (const auto [entity, zone] : frame.Filter<VoidZone>())
    if (const auto* const data = frame.Find(zone.assetConf)) {
      // A damaging zone counts twice: once for its class and once for the effect in its data, even
      // if nobody stands in it.
      Use("Zone", ClassNameOf(*data));
      if (const auto* const damaging = dynamic_cast<const DamagingVoidZoneData*>(data))
        Use("Effect", ToString(damaging->effectType));
    }
  // A unit in the middle of switching counts as neither; it is noted once the switch is over.
  for (const auto [entity, deployment] : frame.Filter<UnitDeployment>())
    if (!deployment.isDeploying) Use("Unit", deployment.deployed ? "deployed" : "packed");
  for (const auto [entity, appearing] : frame.Filter<DelayedAppearingUnit>())
    if (appearing.assetConf) Use("Unit", "appearing");
  // Both lists live in the frame's memory and have to be resolved through it before they can be
  // walked.
  for (const auto [entity, buffs] : frame.Filter<BuffList>())
    for (const auto list : {buffs.timedBuffs, buffs.conditionalBuffs})
      for (const auto& buff : frame.Resolve(list))
        for (const auto& effect : buff.effects) Use("Effect", ToString(effect.type));
  // Having a passive skill counts as using it. Players without data are skipped.
  for (std::int32_t i = 0; i < frame.PlayerCount(); ++i)
    if (const auto* const player = frame.PlayerData<RuntimePlayer>(PlayerRef(i)))
      for (const auto& passive : player->general.passiveSkills)
        if (const auto* const data = GetPassiveSkillDataByHashcode(frame, passive.idHashcode))
          Use("Passive", ToString(data->type));
}

}  // namespace game::simulation
