// For tests: a battle in full swing on a small field. In its middle lies a point that pays, with a site for buildings;
// beside it one that decides the battle.
#pragma once

#include <memory>
#include <string>

#include "platform/lockstep/transform.h"
#include "simulation/economy/resource_system.h"
#include "simulation/flow/events.h"
#include "simulation/flow/players.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/squad.h"
#include "simulation/testing/test_battle.h"
#include "simulation/testing/test_events.h"

namespace game::simulation::test {

// The capture points of Field/Map stand at these two places, but the map text spells out their X
// values, 0 and 30, by itself. Move a point in both places, or tests will send squads to empty
// ground.
inline constexpr FPVector3 kPoint{0, 1, 0};
inline constexpr FPVector3 kStrategicPoint{30, 1, 0};
// Neutral ground: 40 away from the nearer capture point, whose trigger has a radius of 6, and 20
// away from the closest package location at [-40, 1, 20].
inline constexpr FPVector3 kAside{-40, 1, 0};

// Each call loads the whole set into a new database, on top of what LoadAssets gives. The entries
// below lean on that base for paths such as Units/Rifleman and Buildings/Base.
inline std::shared_ptr<AssetDatabase> LoadField() {
  const auto assets = LoadAssets();
  // Makes the map entity of a capture point at X. The position is filled in before the components,
  // so a letter X within the components' text stays as it is.
  const auto point = [](const char* x, const char* components) {
    return Replaced(Replaced(R"({"components": {"PlayerComponent": {}, "TeamComponent": {}, "Transform3D": {"position":
        [X, 1, 0]}, "Collider3D": {"shape": {"type": "Sphere", "radius": 6}, "isTrigger": true, "layer": 1}, MORE}})",
                             "X", x),
                    "MORE", components);
  };
  // The entries aren't sorted by dependency: Field/Tower names Field/Turret and Field/Gun, which
  // come later. The JSON is held as std::string since Field/Map is put together at run time. In
  // that map the building site at [12, 2, 0] belongs to the point at X 0 through the id "myB", so
  // the two ids must change together. The site's filter names the types of Field/Bunker,
  // Field/Ghost and Field/Tower, but not Headquarters, the type of Field/Base.
  const std::pair<const char*, std::string> all[] = {
      {"Field/Capture", R"({"type": "CapturePointData", "timerMax": 10, "timerIncreaseSpeed": 5,
          "timerDecreaseSpeed": 2, "timerRecaptureSpeed": 4, "timeRecoveredSpeed": 2})"},
      {"Field/PerPoint", R"({"type": "VictoryPointData", "autoDeductPerSec": 1, "useNewSystem": true})"},
      {"Field/Debuff", R"({"type": "DebuffStagesData", "stages": [
          {"teampointsAmount": 20, "supplyDecreaseMultiplier": 0.25},
          {"teampointsAmount": 40, "supplyDecreaseMultiplier": 0.5}]})"},
      {"Field/Tiers", R"({"type": "TierData", "data": [{"supplyPerSecond": 2, "teamPoints": 20},
          {"supplyPerSecond": 4, "teamPoints": 30}]})"},
      {"Field/BattlePoints", R"({"type": "BattlePointsData", "captureResourcePoint": 7, "killPillbox": 3,
          "killWatchtower": 4, "killWithTier1": 6, "dieWithTier1": 2, "battlePointsPerVictoryPoint": 2,
          "battlePointsPerTime": [{"time": 4, "points": 2}, {"time": 0, "points": 1}]})"},
      {"Field/Takers", R"({"type": "EntityPrototype", "components": {"MetaInfo": {"idHashcode": "rifles"},
          "Squad": {"assetConf": "Squads/Rifles/Data"}, "Conqueror": {}, "Coverable": {}}})"},
      {"Field/Package", R"({"type": "EntityPrototype", "components": {"Transform3D": {}, "ResourcePackagePoint": {},
          "Collider3D": {"shape": {"type": "Sphere", "radius": 6}, "isTrigger": true, "layer": 1}}})"},
      {"Field/Package/Speeds", R"({"type": "ResourcePackagePointBalanceConfig", "captureSpeed": 0.5,
          "invadeSpeed": 0.5, "recoverSpeed": 0.5})"},
      {"Field/Packages/Conditions", R"({"type": "ResourcePackagePointsSpawnConditionsConfig",
          "spawnConditions": [{"type": "VictoryPointsDelta", "value": 200, "score": 1}]})"},
      {"Field/Packages", R"({"type": "ResourcePackagePointsManagerConfig", "pointPrototype": "Field/Package",
          "startPointPrototype": "Field/Package", "startPointBalanceConfig": "Field/Package/Speeds",
          "starterPackData": {"supply": 5}, "minimumDistanceFromUnits": 5, "spawnConditions": "Field/Packages/Conditions",
          "checkpoints": [{"seconds": 1, "tresholdScore": 1, "supply": 50}, {"seconds": 2, "tresholdScore": 1,
          "supply": 60}, {"seconds": 3, "tresholdScore": 1, "supply": 70}],
          "points": [{"location": [-40, 1, 20], "starterPackageSpawnZone": "StartZone1"},
                     {"location": [0, 1, 30], "balanceConfig": "Field/Package/Speeds"},
                     {"location": [40, 1, 40], "spawnZone": "Zone2", "balanceConfig": "Field/Package/Speeds"}]})"},
      {"Field/Bunker/Health", R"({"type": "DamageableData", "maxHealth": 100})"},
      {"Field/Bunker/Entity", R"({"type": "EntityPrototype", "components": {"Building": {}, "PlayerComponent": {},
          "Transform3D": {}, "Damager": {}, "ViewRange": {}, "TeamPointsHolder": {"value": 5},
          "Damageable": {"assetRef": "Field/Bunker/Health", "health": 100, "maxHealthBase": 100}}})"},
      {"Field/Bunker", R"({"type": "PillboxBuildingData", "buildingType": "Fortification", "id": {"id": "post"},
          "prototype": "Field/Bunker/Entity", "cost": 60, "buildingTime": 2, "startHealthPercent": 0.1,
          "reconstructionTime": 4, "vicinityRadius": 3})"},
      {"Field/Tower", R"({"type": "WatchtowerBuildingData", "buildingType": "Infrastructure", "id": {"id": "tower"},
          "prototype": "Field/Bunker/Entity", "cost": 40, "buildingTime": 2, "reconstructionTime": 4,
          "weaponsSpawns": [{"assetConf": "Field/Turret", "weaponAssetConf": "Field/Gun"}]})"},
      {"Field/Ghost/Entity", R"({"type": "EntityPrototype", "components": {"Building": {}}})"},
      {"Field/Ghost", R"({"type": "CommonBuildingData", "buildingType": "Fortification", "id": {"id": "ghost"},
          "prototype": "Field/Ghost/Entity", "cost": 10})"},
      {"Field/Base", R"({"type": "CommandCenterBuildingData", "buildingType": "Headquarters", "id": {"id": "base"},
          "prototype": "Buildings/Base/Entity", "cost": 10})"},
      {"Field/Turret", R"({"type": "TurretData", "TurretTurnRate": 90, "BarrelTurnRate": 90})"},
      {"Field/Gun", R"({"type": "MachinegunData", "Damage": 10, "FireRangeMax": 25, "ClipAmmoMax": 5})"},
      {"Field/Truck/Data", R"({"type": "SquadData", "UnitType": "LightVehicle", "Units": ["Units/Rifleman"]})"},
      {"Field/Truck", R"({"type": "EntityPrototype", "components": {"Squad": {"assetConf": "Field/Truck/Data"}}})"},
      {"Field/Ruin", R"({"type": "EntityPrototype", "components": {"MapObject": {}, "Transform3D": {}}})"},
      {"Field/House", R"({"type": "CoverData", "brokenCover": "Field/Ruin", "defaultDamageAbsorption": 0.5})"},
      {"Field/Tank/Data", R"({"type": "SquadData", "UnitType": "HeavyVehicle", "Units": ["Units/Rifleman"]})"},
      {"Field/Tank", R"({"type": "EntityPrototype", "components": {"Squad": {"assetConf": "Field/Tank/Data"}}})"},
      {"Field/Modes", R"({"type": "UnitDeploymentData", "deploymentTimeSeconds": 1,
          "defaultMode": {"isManualDeployEnabled": true, "movementSettings": {"movableDataRef":
          "Units/Soldier/Movement"}}, "deployedMode": {"isManualDeployEnabled": true, "movementSettings":
          {"disabled": true}, "unitDataAssetRef": "Units/Soldier"}})"},
      {"Field/Modes/Automatic", R"({"type": "UnitDeploymentData", "deploymentTimeSeconds": 1, "defaultMode":
          {"requirements": {"deployCooldown": 1, "requiredMaxHealth": true}}})"},
      {"Field/Repair", R"({"type": "RepairerData", "repairEffect": {"type": "RelativeRepairPerSec", "value": 0.1},
          "repairEffectTime": 5, "repairReloadDelay": 3, "repairRadius": 5, "repairDamageLockdown": 1,
          "autoRepairRange": 30})"},
      {"Field/Construction", R"({"type": "ConstructionData",
          "availableBuildings": ["Field/Bunker", "Field/Tower", "Field/Ghost", "Field/Base"],
          "constructionCancellationCooldownSeconds": 1,
          "headquartersInfo": {"headquartersRef": "Buildings/Base", "hqPillboxRef": "Buildings/Bunker"},
          "tiers": [{"priceTime": 2, "startPrice": 50, "endPrice": 80, "startTime": 1, "stepTime": 1,
          "numberOfSteps": 3}]})"},
      {"Field/Map", R"({"type": "Map", "geometry": {"size": 128, "navMeshes": [{"name": "NavMeshHuman"},
          {"name": "NavMeshTank"}]}, "entities": [)" +
                        EntitiesOf("1", "-50") + "," + EntitiesOf("2", "50") + "," +
                        point("0", R"("CapturePoint": {"idForFirstPlayer": "myB", "idForSecondPlayer": "enemyB"},
                                      "ResourceGenerator": {"supplyPerSecond": 3, "enabled": true})") +
                        "," + point("30", R"("CapturePoint": {"idForFirstPlayer": "strategyA", "idForSecondPlayer":
                                       "strategyA"}, "StrategyPoint": {}, "VictoryPointsDebiting": {})") +
                        "," + R"({"components": {"PlayerComponent": {}, "TeamComponent": {}, "Transform3D":
                            {"position": [12, 2, 0]}, "ConstructionPoint": {"capturePointId": "myB",
                            "constructionsFilter": "Fortification, Infrastructure"}}},
                            {"components": {"ResourcePackagePointsManager": {}}}]})"},
  };
  for (const auto& [path, json] : all) assets->Load(path, json);
  return assets;
}

// Built at the first call and then shared by every Field of the process that isn't given its own
// rules, so the JSON is parsed once. The rules are const, so one test can't change them for the
// next; a test that needs other assets passes its own rules to the constructor.
inline const std::shared_ptr<const BattleRules>& FieldRules() {
  static const auto rules = std::make_shared<const BattleRules>(LoadField());
  return rules;
}

// Returns a copy that a test may change before it builds a Field. Both references name assets that
// LoadField adds, so rules passed along with this config must hold Field/Map and Field/Capture
// too.
inline RuntimeConfig FieldConfig() {
  auto config = MakeConfig();
  config.Map = {AssetIdOf("Field/Map")};
  config.capturePointDataRef = {AssetIdOf("Field/Capture")};
  return config;
}

// Owns one battle and drives it tick by tick. A test spawns or moves squads, sends commands, runs
// some time and then looks at the frame, the events and the errors. The log callback keeps a
// pointer to this object, so a Field has to stay where it was built.
class Field {
 public:
  // The players join the teams in turn.
  explicit Field(const RuntimeConfig& config = FieldConfig(), std::int32_t playerCount = 2,
                 std::shared_ptr<const BattleRules> rules = FieldRules())
      : _rules(std::move(rules)),
        _simulation(_rules, {playerCount, ToBytes(config)},
                    [this](Severity severity, const std::string& text) {
                      // Lower severities are dropped. Errors gather over the whole battle, one per
                      // line, so a test can compare the text with an empty string at its end.
                      if (severity == Severity::Error) errors += text + "\n";
                    }),
        frame(_simulation) {
    // One tick runs without inputs, and the next brings the data of all players at once, so two
    // ticks have passed when a test gets its Field. A list asked from the event log later doesn't
    // hold the events of these ticks.
    Advance();
    std::vector<Input> inputs;
    for (std::int32_t i = 0; i < playerCount; ++i) {
      // Teams are numbered from 1 while players are numbered from 0: players 0 and 2 get team 1,
      // players 1 and 3 get team 2.
      auto player = MakePlayer(static_cast<std::uint8_t>(i % 2 + 1));
      player.constructionData = {AssetIdOf("Field/Construction")};
      player.battlePointsData = {AssetIdOf("Field/BattlePoints")};
      player.tierData = {AssetIdOf("Field/Tiers")};
      inputs.push_back(PlayerDataOf(i, player));
    }
    Advance(inputs);
  }

  // Each tick of a Field goes through here, from the constructor, Run and Send alike. Reading the
  // events right after the tick matters, as the simulation hands out those of the last tick only;
  // a tick run without it would leave a gap in the log.
  void Advance(const std::vector<Input>& inputs = {}) {
    _simulation.Advance(frame, inputs);
    events.Read(_simulation);
  }
  void Run(FP seconds) {
    // Counts on 20 ticks a second, which isn't read from the simulation: 1.5 seconds give 30
    // ticks. The product is rounded to whole ticks, so 0.01 seconds make 0.2 and run none, as do
    // zero and negative times.
    for (auto ticks = Round(seconds * 20).ToInt(); ticks > 0; --ticks) Advance();
  }
  void Send(std::int32_t player, const Command& command) {
    // Writes the command with the registry of the same rules that the simulation reads it by, and
    // runs exactly one tick, so Count sees that tick's events right after. Two calls mean two
    // ticks; commands that must share a tick go into one list for Advance.
    Advance({{.player = PlayerRef(player), .bytes = _rules->commands.Write(command)}});
  }
  // Returns the last tick's events of this class.
  template <class E>
  int Count() {
    // After Run this sees just the final tick. To count over a longer time, take a list from
    // events.Of before running.
    int count = 0;
    _simulation.ForEachEvent(
        [&](const FrameEvent& event) { count += _rules->events.TypeOf(event.id) == Type::Of<E>(); });
    return count;
  }

  // By itself, one that can capture.
  EntityRef Spawn(std::int32_t player, FPVector3 position, std::string_view squad = "Field/Takers") {
    // The destination equals the position and no free place is searched for, so the squad starts
    // where the test says and has nowhere to march. Of the squads in LoadField, Field/Takers has a
    // Conqueror component, while Field/Truck and Field/Tank don't.
    return InstantiateUnitSquad(
        frame, {AssetIdOf(squad)},
        {.player = PlayerRef(player), .position = position, .destination = position, .findFreeSpawnPoint = false});
  }
  void Put(EntityRef squad, FPVector3 position) {
    // Moves the units and not the squad entity, and sets them all on the very same spot. Orders
    // stay as they were. The entity must have a Squad, and its units a Transform3D.
    for (const auto unit : frame.Resolve(frame.Get<Squad>(squad)->units))
      frame.Get<Transform3D>(unit)->position = position;
  }
  // Gives the state itself and not a copy, so a test can also set it up by writing to it. The
  // player must be one of those in the battle.
  PlayerState& StateOf(std::int32_t player) { return *TryGetPlayerState(frame, PlayerRef(player)); }
  template <class T>
  std::vector<EntityRef> All() {
    // Collected first, so that the caller can create or destroy entities while it goes through the
    // result.
    std::vector<EntityRef> all;
    for (const auto [entity, component] : frame.Filter<T>()) all.push_back(entity);
    return all;
  }
  // The entity that has this component at this place.
  template <class T>
  EntityRef Find(FPVector3 position) {
    // Height is left out and anything nearer than 1 counts, so {12, 0, 0} finds the building site
    // at height 2. With several matches the first in filter order wins.
    for (const auto [entity, component, transform] : frame.Filter<T, Transform3D>())
      if (Distance(transform.position.XZ(), position.XZ()) < 1) return entity;
    // An empty reference stands for "nothing there", which a test can check for after a building
    // or package should be gone.
    return {};
  }

 private:
  // Members are built in the order of their declaration: the simulation needs the rules, and the
  // frame needs the simulation. That is why the public members come after these, and why they
  // can't be moved up.
  const std::shared_ptr<const BattleRules> _rules;
  Simulation _simulation;

 public:
  Frame frame;
  std::string errors;
  EventLog events;
};

// Allows for the rounding that adds up over many ticks. The bound itself is outside: 2.99 is near
// 3, but 2.95 isn't.
inline bool IsNear(FP a, FP b) { return Abs(a - b) < 0.02_fp; }

}  // namespace game::simulation::test
