/*
 * Turns a card's id into the combat numbers that are shown for it. CardFigures does the computing;
 * the functions here hand it the battle assets or the meta config. The one number added here is a
 * squad's cooldown, which comes from the recruiter of the card's nation. The battle facts and the
 * config are fetched anew on each call, so both must be available by then.
 */
#include "ui/items/unit_stats.h"

#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "meta/figures/card_figures.h"
#include "meta/server/meta_server.h"
#include "platform/core/id_hash.h"
#include "platform/lockstep/math/floating.h"
#include "platform/lockstep/prototype.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/config/config.h"
#include "simulation/squads/recruit_config.h"
#include "ui/items/higher_services.h"

namespace game {
namespace {

using lockstep::AssetRef;
using protomodel::cards::CombatValues;
using protomodel::mastery::UnitParameter;

const LoggerOf<UnitStatsUtils> s_log;

const lockstep::AssetDatabase& BattleAssets() { return GlobalServices::Get<IBattleFacts>()->Assets(); }

// Goes from the card to its nation, on to the recruiter config, and through its squads to the
// first whose hash equals that of the id. A squad without an asset is skipped. Without a recruiter
// or a match the result is 0, so callers can't tell that from a real cooldown of 0.
double SquadCooldownOf(const std::string& unitId) {
  const auto nation = MetaServer::Config()->cards.At(unitId)->nation;
  const auto reference = GlobalServices::Get<IBattleFacts>()->GetRecruiterConfigRef(nation);
  const auto* const recruiter = BattleAssets().Find(reference);
  if (!recruiter) {
    // Tells a reference with id 0 from one whose id leads to no asset.
    s_log.Information(reference.id == 0 ? "Cannot find recruiter config" : "Cannot find recruiterAsset");
    return 0;
  }
  for (const auto squad : recruiter->info.squads)
    if (const auto* const recruit = BattleAssets().Find(squad); recruit && recruit->info.idHashcode == IdHash(unitId))
      return lockstep::ToDouble(recruit->info.price.time);
  return 0;
}

}  // namespace

// The id is taken by value because it is needed again after the wait for the next frame, when a
// caller's string could be gone.
Task<CombatValues> UnitStatsUtils::GetBaseParameters(std::string unitId) {
  const CardFigures figures(BattleAssets());
  const auto [unit, building] = figures.Find(unitId);
  if (!unit && !building) s_log.Error("Cannot find unit prototype");
  // A building is answered without that wait and without a squad cooldown. If both are found, the
  // unit counts.
  if (!unit) co_return building ? figures.Of(*building) : CombatValues();
  const auto* const prototype = unit;
  co_await NextFrame();
  auto values = figures.Of(*prototype);
  values.SquadCooldown = SquadCooldownOf(unitId);
  co_return values;
}

CombatValues UnitStatsUtils::ValuesOf(const simulation::BuildingData& building) {
  return CardFigures(BattleAssets()).Of(building);
}

// The result is a new set of values; origin stays as it is and can be used again for another
// level.
CombatValues UnitStatsUtils::CalculateParameters(const CombatValues& origin, const std::string& id, int level,
                                                 int subLevel, int masteryLevel) {
  return CardFigures::WithLevels(origin, *MetaServer::Config(), id, level, subLevel, masteryLevel);
}

double UnitStatsUtils::GetValue(const CombatValues& values, UnitParameter type) {
  return CardFigures::ValueOf(values, type);
}

void UnitStatsUtils::FillDamageableData(AssetRef<simulation::DamageableData> asset, CombatValues& values) {
  CardFigures(BattleAssets()).Fill(asset, values);
}

void UnitStatsUtils::FillViewRangeData(AssetRef<simulation::ViewRangeData> asset, CombatValues& values) {
  CardFigures(BattleAssets()).Fill(asset, values);
}

void UnitStatsUtils::FillWeaponData(AssetRef<simulation::WeaponData> asset, CombatValues& values) {
  CardFigures(BattleAssets()).Fill(asset, values);
}

void UnitStatsUtils::FillBuffZoneData(AssetRef<simulation::BuffZoneData> asset, CombatValues& values) {
  CardFigures(BattleAssets()).Fill(asset, values);
}

double UnitStatsUtils::CalculateMasteryParameter(double baseValue, UnitParameter type,
                                                 const protomodel::cards::CardConfig& cardConfig,
                                                 int cardMasteryLevel) {
  return CardFigures::WithMastery(baseValue, type, cardConfig, cardMasteryLevel);
}

double UnitStatsUtils::CalculateMasteryParameterBonus(
    double baseValue, UnitParameter type, const protomodel::mastery::UnitMasteryLevelParameterBonusesConfig& bonuses) {
  return CardFigures::BonusOf(bonuses, type, baseValue);
}

}  // namespace game
