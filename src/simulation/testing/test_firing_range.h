// For tests: a range where squads and guns shoot at each other by themselves.
#pragma once

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "platform/lockstep/physics/physics_system.h"
#include "platform/lockstep/transform.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/buildings/building.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/detection.h"
#include "simulation/flow/avatars.h"
#include "simulation/flow/globals.h"
#include "simulation/flow/players.h"
#include "simulation/skills/modifiers.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/squad.h"
#include "simulation/testing/test_battle.h"
#include "simulation/testing/test_events.h"

namespace game::simulation::test {

// The extra fields land right behind the last number, so a text that isn't empty must begin with a
// comma: ", \"horizontalSpread\": 10" continues the object after "FireRangeMax": 40. They are put
// in after the type, so the word TYPE within them stays untouched.
inline std::string WeaponOf(std::string_view type, std::string_view fields = "") {
  return Replaced(Replaced(R"({"type": "TYPE", "Damage": 20, "CriticalDamage": 1, "FireRateMax": 0.5,
      "ReloadTimeMax": 1, "ClipAmmoMax": 4, "FireRangeMax": 40FIELDS})",
                           "TYPE", type),
                  "FIELDS", fields);
}

// A squad whose units shoot by themselves at all enemies that they see.
inline std::vector<std::pair<const char*, std::string>> SquadOf(const char* const (&paths)[3], std::string_view weapon,
                                                                std::string_view units) {
  // The paths are, in order, the unit's prototype, the squad's data and the squad's prototype,
  // which is tied to the data through the second path. The units are the inside of a JSON list,
  // with quotes and commas, and should name the first path for the squad to consist of these
  // units. The result keeps the path pointers, so they should be string literals. Both prototypes
  // carry the id "rifles", by which CardOf finds their modifiers.
  return {
      {paths[0], Replaced(R"({"type": "EntityPrototype", "components": {
              "MetaInfo": {"idHashcode": "rifles"}, "Unit": {"assetConf": "Fight/UnitData"}, "ViewRange": {"assetRef": "Fight/Eyes"},
              "Damageable": {"assetRef": "Fight/Flesh"}, "Collider3D": {"shape": {"type": "Box", "extents": [1, 2, 1]}},
              "Damager": {"automatic": true, "weaponSpawns": [{"assetConf": "Fight/Turret", "weaponAssetConf": "WEAPON",
                  "turretLength": 1}]}}})",
                          "WEAPON", weapon)},
      {paths[1], Replaced(R"({"type": "SquadData", "UnitType": "Infantry", "Units": [UNITS]})", "UNITS", units)},
      {paths[2],
       Replaced(
           R"({"type": "EntityPrototype", "components": {"Squad": {"assetConf": "DATA"}, "MetaInfo": {"idHashcode": "rifles"},
              "Coverable": {}}})",
           "DATA", paths[1])}};
}

// The lambda runs at the first call only, and all firing ranges then share the result, so a test
// can't add an asset of its own later: it has to be in the list below.
inline const std::shared_ptr<const BattleRules>& FightRules() {
  static const auto rules = [] {
    constexpr std::string_view kProjectile =
        R"(, "ProjectileMaxSpeed": 30, "Projectile": "Fight/Shell",
            "ProjectileData": {"gravityModifier": 1, "damageRadius": 5})";
    // The same projectile without a maximum speed. The text cut out must match the one above to
    // the letter, so a new speed there has to be repeated here, or the mortar will keep it. The
    // leading comma that WeaponOf needs stays.
    const auto mortar = Replaced(std::string(kProjectile), R"("ProjectileMaxSpeed": 30, )", "");
    // Numbers to reckon with: Fight/Flesh has 100 health and WeaponOf sets a damage of 20, so
    // without modifiers five full hits bring it to zero, one more than the clip of 4 holds.
    // Fight/Fortress, with 100000 health, outlasts such fire.
    std::vector<std::pair<const char*, std::string>> assets = {
        {"Fight/Rifle", WeaponOf("RifleData")},
        {"Fight/Flamethrower", WeaponOf("FlamethrowerData")},
        {"Fight/Cannon", WeaponOf("CannonData", kProjectile)},
        {"Fight/Artillery", WeaponOf("ArtilleryCannonData", kProjectile)},
        {"Fight/Mortar", WeaponOf("MortarData", mortar)},
        {"Fight/Rockets", WeaponOf("RocketLauncherData", std::string(kProjectile) + R"(,
            "firePointPositions": [[0, 0, 1], [1, 0, 1], [2, 0, 1], [3, 0, 1]])")},
        {"Fight/Spread", WeaponOf("RifleData", R"(, "horizontalSpread": 10, "sightingShoots": 4,
            "sightedSpreadModifier": 0.2)")},
        {"Fight/Blocked", R"({"type": "BlockedWeaponsToDamagePropsData", "blockedWeapons": ["Fight/Mortar"]})"},
        {"Fight/Ranks", R"({"type": "RankExperienceData", "rankInfo": [{"AdditionalDamage": 1, "MaxHpBuff": 0.5},
            {"AdditionalDamage": 1.5, "SpreadDecrease": 0.5}]})"},
        {"Fight/Glow", R"({"type": "HighlightableData", "highlightTime": 1})"},
        {"Battle/EndOfFightHighlight", R"({"type": "EntityPrototype", "components": {"Transform3D": {},
            "TeamComponent": {}, "ViewRange": {"assetRef": "Fight/Eyes"}}})"},
        {"Fight/Shell", R"({"type": "EntityPrototype", "components": {"Projectile": {}}})"},
        {"Fight/Turret", R"({"type": "ArtilleryTurretData", "TurretTurnRate": 360, "BarrelTurnRate": 360,
            "TargetingAngleErrorMax": 1, "BarrelMinAngleMortar": -80, "BarrelMaxAngleMortar": -50})"},
        {"Fight/Turret/Rear", R"({"type": "TurretData", "TurretTurnRate": 360, "BarrelTurnRate": 360,
            "TargetingAngleErrorMax": 1, "LimitTraverse": true, "LeftTraverse": 45, "RightTraverse": 45})"},
        {"Fight/Eyes", R"({"type": "ViewRangeData", "radius": 60, "posYRadiusCoef": 0.25})"},
        {"Fight/UnitData", R"({"type": "SoldierData", "AgroRange": 50})"},
        {"Fight/Flesh", R"({"type": "DamageableData", "maxHealth": 100, "colliderTag": "Human"})"},
        {"Fight/Steel", R"({"type": "DamageableData", "maxHealth": 100, "armorFront": 150, "armorBack": 60,
            "armorTop": 30})"},
        {"Fight/Nimble", R"({"type": "DamageableData", "maxHealth": 100, "evasion": 1, "criticalDamageImmune": true})"},
        {"Fight/Fortress", R"({"type": "DamageableData", "maxHealth": 100000})"},
        {"Fight/Area", R"({"type": "DamageAreaData", "damage": 10, "lifeTime": 0.25})"},
        {"Fight/Low", R"({"type": "EntityFilterData", "filterType": "Health", "comparison": "Less", "value": 30,
            "not": true})"},
        {"Fight/Fleeing", R"({"type": "EntityFilterData", "filterType": "Retreating"})"},
        {"Fight/Staying", R"({"type": "EntityFilterData", "filterType": "Retreating", "not": true})"},
        {"Fight/House", R"({"type": "CoverData", "defaultDamageAbsorption": 0.75})"},
        {"Fight/Tower", R"({"type": "WatchtowerBuildingData", "buildingType": "Infrastructure"})"},
        {"Fight/Bomb", R"({"type": "DamageableData", "maxHealth": 1, "deathDataRef": "Fight/Bomb/Death"})"},
        {"Fight/Bomb/Death", R"({"type": "ExplosiveDeathData", "radius": 10, "damage": 30})"},
        {"Fight/Mine", R"({"type": "ExplosiveData", "radius": 10, "autoExplode": true, "waitForDelay": true,
            "delay": 1})"},
        {"Fight/Fire", R"({"type": "DamagingVoidZoneData", "voidZonePrototype": "Fight/Fire/Entity", "radius": 5,
            "lifetime": 2.5, "damage": 5, "period": 1,
            "voidZoneDelaySpawnPrototype": "Fight/Fire/Fuse"})"},
        {"Fight/Gas", R"({"type": "DamagingVoidZoneData", "voidZonePrototype": "Fight/Fire/Entity", "radius": 5,
            "lifetime": 2.5, "damage": 5, "period": 1, "playerTarget": "All"})"},
        {"Fight/Fire/Fuse", R"({"type": "EntityPrototype", "components": {"VoidZoneDelaySpawn": {},
            "PlayerComponent": {}}})"},
        {"Fight/Terror", R"({"type": "VoidZoneData", "voidZonePrototype": "Fight/Fire/Entity", "radius": 5,
            "lifetime": 2, "castFear": true})"},
        {"Fight/Fire/Entity", R"({"type": "EntityPrototype", "components": {"VoidZone": {}, "Transform3D": {},
            "PlayerComponent": {}, "TeamComponent": {}}})"},
    };
    // Appends the three assets of a squad. A further kind of squad takes another call with three
    // paths of its own.
    const auto add = [&](const auto& squad) { assets.insert(assets.end(), squad.begin(), squad.end()); };
    // Names the soldier three times, which makes a squad of three, each with a rifle.
    add(SquadOf({"Fight/Soldier", "Fight/Squad/Data", "Fight/Squad"}, "Fight/Rifle",
                R"("Fight/Soldier", "Fight/Soldier", "Fight/Soldier")"));
    const auto database = test::LoadAssets();
    for (const auto& [path, json] : assets) database->Load(path, json);
    // Made only after the last Load, so the rules get a database that already holds the whole
    // list.
    return std::make_shared<const BattleRules>(database);
  }();
  return rules;
}

// Works on an entity without buffs too, as GetOrAdd gives it a list first; later calls add to the
// same one. The single effect is passed as a span of length 1.
inline void GiveBuff(Frame& frame, EntityRef entity, EffectType type, FP value) {
  const Effect effect{.value = value, .type = type};
  AddBuff(frame, *frame.GetOrAdd<BuffList>(entity), {&effect, 1}, 100, 0);
}

// Two players on opposite teams, without a map of its own making: the tests put in what they need
// through Set, Place, PlaceTarget and PlaceSquad. Then they let time pass with Run or AdvanceUntil
// and compare health, events and errors. The log callback points to this object, so it must stay
// where it was built.
class FiringRange {
 public:
  explicit FiringRange(const RuntimeConfig& config = MakeConfig())
      : _simulation(FightRules(), {2, ToBytes(config)}, [this](Severity severity, const auto& text) {
          if (severity == Severity::Error) errors.push_back(text);
        }) {
    // Both players' data goes in with the very first tick. The loop then waits for the battle
    // without a limit, so the config must be one that leads to GameState::Battle.
    Advance({test::PlayerDataOf(0, test::MakePlayer(1)), test::PlayerDataOf(1, test::MakePlayer(2))});
    while (frame.Globals<Globals>().gameState != GameState::Battle) Advance();
    // The ground, centred at height -2, so that things placed at height 0 stand above it. It is
    // marked as terrain by its layer and is added only once the battle has begun.
    Set(Collider3D{.shape = Shape3D::Box({500, 1, 500}), .layer = static_cast<std::int32_t>(EngineLayers::Terrain)},
        Transform3D{{0, -2, 0}, {}});
  }

  // Run and AdvanceUntil step through here as well, so the event log gets each tick while its
  // events are still at hand.
  void Advance(const std::vector<Input>& inputs = {}) {
    _simulation.Advance(frame, inputs);
    events.Read(_simulation);
  }
  void Run(FP seconds) {
    // A condition that is never met leaves the time as the only end. Zero or negative seconds run
    // no tick.
    AdvanceUntil([] { return false; }, seconds);
  }
  template <class Condition>
  bool AdvanceUntil(Condition condition, FP seconds = 60) {
    // Goes by game time and not by a count of ticks, so it holds at other tick rates. The
    // condition is tested before each tick: if it's true at the start, nothing advances.
    for (const auto end = frame.GameTime() + seconds; frame.GameTime() < end; Advance())
      if (condition()) return true;
    // Looks once more after the last tick, which the loop hasn't tested. False means that the time
    // ran out.
    return condition();
  }

  // Sets the components from left to right on a new entity; with no arguments the entity stays
  // bare.
  template <class... T>
  EntityRef Set(const T&... components) {
    const auto entity = frame.Create();
    (frame.Set(entity, components), ...);
    return entity;
  }
  // Something of a player that can be damaged.
  EntityRef Place(std::int32_t player, std::string_view data, FPVector3 position) {
    // Player 0 belongs to team 1 and player 1 to team 2, the same teams that the constructor gives
    // them. There is no collider yet; PlaceTarget adds one.
    return Set(PlayerComponent{PlayerRef(player)}, TeamComponent{static_cast<std::uint8_t>(player + 1)},
               Transform3D{position, {}}, Damageable{.assetRef = Named<DamageableData>(data)});
  }
  // Something of the second player to shoot at.
  EntityRef PlaceTarget(FPVector3 position, std::string_view data = "Fight/Flesh") {
    // Player 1 is on team 2, which makes the target an enemy of player 0's squads.
    const auto target = Place(1, data, position);
    frame.Set(target, Building{});
    frame.Set(target, ViewRange{});
    frame.Set(target, Collider3D{.shape = Shape3D::Box({1, 1, 1})});
    return target;
  }
  // Its units stand side by side.
  EntityRef PlaceSquad(std::int32_t player, FPVector3 position) {
    const auto entity = InstantiateUnitSquad(frame, Named<EntityPrototype>("Fight/Squad"),
                                             {.player = PlayerRef(player), .position = position});
    // Spawning doesn't fix where each unit stands, so they're set by hand, 3 apart along X: from
    // {0, 0, 0} the three stand at 0, 3 and 6. The parameter is a copy, so the caller's position
    // doesn't change.
    for (const auto unit : Units(entity)) {
      frame.Get<Transform3D>(unit)->position = position;
      position.x += 3;
    }
    return entity;
  }
  List<EntityRef> Units(EntityRef squad) { return frame.Resolve(frame.Get<Squad>(squad)->units); }
  // Takes a unit or a target, not a squad: Fight/Squad has no Damageable, its soldiers have. The
  // entity must still exist.
  FP HealthOf(EntityRef entity) { return frame.Get<Damageable>(entity)->health; }
  // Returns the modifiers of the player's squads.
  MetaModifiers& CardOf(std::int32_t player) {
    // The modifiers hang on the player's avatar, keyed by the hash of the id that SquadOf writes,
    // so another id there needs the same change here. The result is a reference, so a test can
    // write its modifiers straight into the deck.
    const auto& deck = *frame.Get<PlayerMetaModifiers>(TryGetPlayerAvatarRef(frame, PlayerRef(player)));
    return *frame.Resolve(deck.byHashcode).Find(IdHash("rifles"));
  }

 private:
  // Declared before the frame, which is built from it. The rules need no member here, since
  // FightRules keeps them until the process ends.
  Simulation _simulation;

 public:
  Frame frame{_simulation};
  std::vector<std::string> errors;
  EventLog events;
};

}  // namespace game::simulation::test
