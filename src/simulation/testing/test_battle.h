// For tests: a small battle with a map, four seats and a bit of everything that battles need, and players who send
// whatever comes to their minds.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/core/id_hash.h"
#include "platform/core/text.h"
#include "platform/lockstep/bit_stream.h"
#include "platform/lockstep/fields.h"
#include "platform/lockstep/simulation.h"
#include "simulation/flow/battle_rules.h"
#include "simulation/flow/commands.h"
#include "simulation/flow/players.h"
#include "simulation/model/runtime_config.h"
#include "simulation/model/runtime_player.h"
#include "simulation/scenario/commands.h"
#include "simulation/skills/commands.h"
#include "simulation/squads/commands.h"
#include "simulation/squads/recruiter.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/unit.h"

namespace game::simulation::test {

using game::Replaced;

template <class T>
AssetRef<T> Named(std::string_view path) {
  return {AssetIdOf(path)};
}

// The entities on a team's half of the map.
inline std::string EntitiesOf(std::string_view team, std::string_view z) {
  // The x position is the length of the text so far modulo 40: 0 for the first entity, at most 39
  // for later ones. Two entities can still share a place. The comma goes before each entity except
  // the first, so the result is a list without its brackets.
  std::string entities;
  const auto add = [&](std::string_view components) {
    entities += std::string(entities.empty() ? "" : ",") + R"({"components": {"PlayerComponent": {},
        "TeamComponent": {"index": TEAM}, "Transform3D": {"position": [)" +
                std::to_string(entities.size() % 40) + R"(, 0, Z], "rotation": "0, -90, 0"}, )" +
                std::string(components) + "}}";
  };
  add(R"("ConstructionPoint": {"constructionsFilter": "Headquarters, Fortification"})");
  add(R"("RallyPoint": {})");
  // Two seats for a team, as RandomInputs puts four players into two teams. With three entities
  // for each seat, a half of the map has 2 + 2 * 3 + 3 = 11 entities.
  for (const auto* const seat : {"0", "1"}) {
    add(Replaced(R"("RetreatPoint": {}, "TeamPlayerSpawnSpot": {"index": SEAT})", "SEAT", seat));
    add(Replaced(R"("SpawnPoint": {"type": "DefaultSoldier"}, "TeamPlayerSpawnSpot": {"index": SEAT})", "SEAT", seat));
    add(Replaced(R"("SpawnPoint": {"type": "DefaultPillbox"}, "TeamPlayerSpawnSpot": {"index": SEAT})", "SEAT", seat));
  }
  add(R"("CapturePoint": {"idForFirstPlayer": "myA", "idForSecondPlayer": "enemyA"}, "VictoryPointsDebiting": {})");
  // Guesser sends the texts guards and tower, so the tags here and below have to keep these names
  // for its commands to name a real one.
  add(R"("TaggedSpawnPoint": {"squadAsset": "Squads/Rifles", "tag": "guards", "TeamType": "Enemy"})");
  add(R"("PropsForDetectionSpawnPoint": {}, "TutorialStringTag": {"tag": "tower"}, "ViewRange": {})");
  // TEAM and Z are marks in the text until now, so no component above may contain either for
  // another reason, not even a capital Z in a name. With 1 and -50 the first entity gets team
  // index 1 and position 0, 0, -50.
  return Replaced(Replaced(entities, "TEAM", team), "Z", z);
}

inline std::shared_ptr<AssetDatabase> LoadAssets() {
  auto assets = MakeAssetDatabase();
  // Assets refer to one another by the path in the first column, and some name a later one, as
  // Skills/Barrage does its Shell. The id rifles links the unit, the squad, its data and the
  // recruit entry with the card and modifiers in MakePlayer, so rename it in all of them.
  const std::pair<const char*, std::string> all[] = {
      {"Players", R"({"type": "InitialPlayerState", "supply": 100, "victoryPoints": 1000})"},
      {"VictoryPoints", R"({"type": "VictoryPointData", "autoDeductPerSec": 1, "chargePerSec": 10,
          "tutorialProtectedTreshold": 10, "thresholdsByTeams": [{"teamIndex": 2, "threshold": 5}]})"},
      {"Tiers", R"({"type": "TierData", "data": [{"supplyPerSecond": 2, "teamPoints": 20}]})"},
      {"Settings", R"({"type": "SimulationConfig"})"},
      {"Harmless", R"({"type": "BlockedWeaponsToDamagePropsData", "blockedWeapons": ["Weapons/Pistol"]})"},
      {"Formations", R"({"type": "FormationData", "groupSize": 30, "formations": [
          {"type": "HorizontalLine", "maxDistanceBetweenSquads": 10, "minDistanceBetweenSquads": 4},
          {"type": "Triangle", "maxDistanceBetweenSquads": 10, "minDistanceBetweenSquads": 6},
          {"type": "Quad", "maxDistanceBetweenSquads": 10, "minDistanceBetweenSquads": 6},
          {"type": "Spiral", "maxDistanceBetweenSquads": 8, "minDistanceBetweenSquads": 8}]})"},
      {"Units/Soldier", R"({"type": "SoldierData", "AgroRange": 20})"},
      {"Units/Soldier/Movement", R"({"type": "HumanMovableData", "navMeshSurface": "Human", "forwardMovement": {
          "moveMaxSpeed": 4, "moveAcceleration": 8, "moveDeceleration": 8, "rotationMaxSpeed": 360,
          "rotationDeceleration": 360, "minDecelerationSpeed": 1}})"},
      {"Units/Soldier/Agent", R"({"type": "NavAgentConfig"})"},
      {"Units/Soldier/Health",
       R"({"type": "DamageableData", "maxHealth": 100, "armorFront": 10, "colliderTag": "Human"})"},
      {"Units/Rifleman", R"({"type": "EntityPrototype", "components": {"MetaInfo": {"idHashcode": "rifles"},
          "Transform3D": {}, "PathFinder": {"config": "Units/Soldier/Agent"}, "Steering": {},
          "Movable": {"assetMovable": "Units/Soldier/Movement"}, "Unit": {"assetConf": "Units/Soldier"}, "Damager": {},
          "Damageable": {"assetRef": "Units/Soldier/Health", "health": 100, "maxHealthBase": 100},
          "Collider3D": {"shape": {"type": "Sphere", "radius": 0.5}, "layer": 14}}})"},
      {"Squads/Rifles/Data", R"({"type": "SquadData", "UnitType": "Infantry", "metaConnector": {"id": "rifles"},
          "Units": ["Units/Rifleman", "Units/Rifleman", "Units/Rifleman"], "TeamPointsCost": 3})"},
      {"Squads/Rifles", R"({"type": "EntityPrototype", "components": {"MetaInfo": {"idHashcode": "rifles"},
          "Squad": {"assetConf": "Squads/Rifles/Data"}, "Damageable": {"health": 50, "maxHealthBase": 100}}})"},
      {"Recruits/Rifles", R"({"type": "RecruitConfig", "info": {"idHashcode": "rifles", "tier": 1,
          "price": {"supply": 40, "time": 5}, "squadAsset": "Squads/Rifles",
          "descriptionAsset": "Squads/Rifles/Data"}})"},
      {"Recruits/Tank", R"({"type": "RecruitConfig", "info": {"idHashcode": "tank", "tier": 2,
          "squadAsset": "Squads/Rifles"}})"},
      {"Recruits", R"({"type": "RecruiterConfig", "info": {"squads": ["Recruits/Tank", "Recruits/Rifles"]}})"},
      {"Buildings/Base/Entity", R"({"type": "EntityPrototype", "components": {"Building": {}, "PlayerComponent": {},
          "Transform3D": {}, "DefeatIfLost": {}, "Damageable": {"health": 1000, "maxHealthBase": 1000}}})"},
      {"Buildings/Base", R"({"type": "CommandCenterBuildingData", "buildingType": "Headquarters",
          "prototype": "Buildings/Base/Entity"})"},
      {"Buildings/Bunker/Entity", R"({"type": "EntityPrototype", "components": {"Building": {}, "PlayerComponent": {},
          "Transform3D": {}}})"},
      {"Buildings/Bunker", R"({"type": "CommonBuildingData", "buildingType": "HQFortification", "id": {"id": "bunker"},
          "prototype": "Buildings/Bunker/Entity"})"},
      {"Construction", R"({"type": "ConstructionData", "availableBuildings": ["Buildings/Bunker"],
          "headquartersInfo": {"headquartersRef": "Buildings/Base", "hqPillboxRef": "Buildings/Bunker"}})"},
      {"Skills/Barrage", R"({"type": "SkillData", "skillType": "MissileStrike", "id": {"id": "barrage"}, "duration": 2,
          "period": 1, "targetType": "Aim", "projectileInfo": {"projectile": "Skills/Barrage/Shell", "damage": 5},
          "Zone": {"Field": "CIRCLE", "Circle": {"radius": 9}}})"},
      {"Skills/Barrage/Shell", R"({"type": "EntityPrototype", "components": {"Projectile": {}}})"},
      {"Skills", R"({"type": "SkillsContainer", "info": [{"skillConnector": {"id": "barrage"},
          "refSkillData": "Skills/Barrage"}]})"},
      {"Bots/Bot", R"({"type": "EntityPrototype", "components": {"PlayerComponent": {}, "InfluenceMap": {},
          "Bot": {"aipData": "Bots/Mind", "damageScale": 1, "healthScale": 1, "battlePointsIncomeScale": 1,
                  "retreatSettings": {"retreatMinHealth": 20, "retreatMaxHealth": 50}},
          "ScheduledDefensiveMap": {}, "EntityBuildingManager": {"buildingOrderData": "Bots/Order"}}})"},
      {"Bots/Mind", R"({"type": "AIPData", "personalities": [{"strategicPointStrategicValue": 500,
          "damagerStrategicValue": 100, "distancePriority": 1, "minMatchingForceRatio": 1}]})"},
      {"Bots/Order", R"({"type": "BuildingOrderData", "buildingsOrder": [{"unitType": "Infantry"},
          {"unitType": "Infantry"}, {"unitType": "Infantry"}, {"buildingType": "HQFortification",
          "buildingEntityCount": 1}]})"},
      {"Map", R"({"type": "Map", "geometry": {"size": 128, "regions": ["fence"], 
          "navMeshes": [{"name": "NavMeshHuman"}, {"name": "NavMeshTank"}],
          "colliders": [{"name": "fence", "tag": "DamageableProp", "shape": {"type": "Box", "extents": [9, 2, 1]}}]},
          "entities": [)" +
                  EntitiesOf("1", "-50") + "," + EntitiesOf("2", "50") + "]}"},
  };
  for (const auto& [path, json] : all) assets->Load(path, json);
  return assets;
}

// The paths have to match those in LoadAssets, since a reference is made from the text alone.
// mapSize repeats the size in the Map asset, and teamCount the two teams for which EntitiesOf is
// called there. Only Seed differs from call to call.
inline RuntimeConfig MakeConfig(std::int32_t seed = 1) {
  RuntimeConfig config;
  config.Seed = seed;
  config.Map = {AssetIdOf("Map")};
  config.SimulationConfig = {AssetIdOf("Settings")};
  config.initialPlayerStateRef = {AssetIdOf("Players")};
  config.victoryPointData = {AssetIdOf("VictoryPoints")};
  config.skillsContainer = {AssetIdOf("Skills")};
  config.formationDataRef = {AssetIdOf("Formations")};
  config.botPrototypeRef = {AssetIdOf("Bots/Bot")};
  config.blockedWeaponsData = {AssetIdOf("Harmless")};
  config.activateBotCooldown = 2;
  config.mapSize = 128;
  config.mapGroundLevel = 1;
  config.teamCount = 2;
  return config;
}

// Everything but the team and what is made from it is fixed, so two players of team 1 get equal
// data, down to the id player-1.
inline RuntimePlayer MakePlayer(std::uint8_t team) {
  RuntimePlayer player;
  player.id = "player-" + std::to_string(team);
  player.name = "Åsa";
  player.team = team;
  player.nation = 1;
  player.constructionData = {AssetIdOf("Construction")};
  player.tierData = {AssetIdOf("Tiers")};
  player.recruiterConfig = {AssetIdOf("Recruits")};
  player.defaultSquadIdHash = IdHash("rifles");
  player.general.idHash = IdHash("general");
  player.general.skillIds = {IdHash("barrage"), 7, 0};
  player.buildingsModifiers.modifier = team;
  auto& rifles = player.modifiers.emplace_back(MetaModifiers::Default());
  rifles.idHashcode = IdHash("rifles");
  rifles.tags = EntityTag::Fast | EntityTag::Cheap;
  auto& card = player.cards.emplace_back();
  card.idHash = IdHash("rifles");
  card.skinIdHash = 2;
  card.idModifierHash = 3;
  card.skills.push_back({.IdHash = 4,
                         .TriggerType = CardSkillTriggerType::Always,
                         .Effects = {{.value = 0.5_fp, .type = EffectType::BlackMark}}});
  return player;
}

inline Input PlayerDataOf(std::int32_t player, const RuntimePlayer& data) {
  return {.player = PlayerRef(player), .kind = InputKind::PlayerData, .actor = 10 + player, .bytes = ToBytes(data)};
}

// The shortest record of zeros that is a command of this number; null where no command has it.
inline std::unique_ptr<Command> EmptyCommand(const CommandTypes& types, std::int32_t number) {
  // Tries the number followed by one zero, then by two, and so on until Read accepts the record.
  // The longest try has 99 bytes, and a command that needs more gives null as well. The number has
  // to fit into a byte: 256 would be tried as 0.
  for (std::vector<std::uint8_t> bytes{static_cast<std::uint8_t>(number), 0}; bytes.size() < 100; bytes.push_back(0))
    if (auto command = types.Read(bytes)) return command;
  return nullptr;
}

// Fills the fields of any command: mostly with what means something in the battle, now and then with the impossible.
class Guesser {
 public:
  // Holds both by reference, so neither may go before the Guesser. The guesses draw from the
  // caller's generator; adding, dropping or reordering draws changes what follows for the same
  // seed.
  Guesser(const Frame& frame, Random& random) : _frame(frame), _random(random) {}

  void Fill(const FieldType& type, void* value) {
    // Drawn anew in each call, about one in 30, so that an impossible value usually stands among
    // plausible ones. The draw is made even for types that do not use it.
    const bool isWild = _random.Next(0, 30) == 0;
    if (auto* const entity = As<EntityRef>(type, value)) {
      *entity = isWild ? OneOf<EntityRef>({{}, {-1, 1}, {INT32_MAX, 1}, {3, -1}}) : Entity();
    } else if (auto* const entities = As<std::vector<EntityRef>>(type, value)) {
      // Gives 0 to 11 entities. They are guessed one by one, so the list can hold duplicates,
      // empty references and wild ones.
      entities->resize(static_cast<std::size_t>(_random.Next(0, 12)));
      for (auto& one : *entities) Fill(FieldTypeOf<EntityRef>(), &one);
    } else if (auto* const amount = As<FP>(type, value)) {
      *amount = isWild ? OneOf<FP>({FP::kMin, FP::kMax, FP::kUsableMax, 0}) : _random.Next(FP(-60), FP(60));
    } else if (auto* const number = As<std::int32_t>(type, value)) {
      *number = isWild ? OneOf({INT32_MIN, INT32_MAX, -1})
                       : OneOf({0, 3, IdHash("rifles"), IdHash("barrage"), IdHash("bunker")});
    } else if (auto* const text = As<std::string>(type, value)) {
      *text = isWild ? OneOf({"", "a tag that is too long", "\xF0"}) : OneOf({"guards", "tower"});
    } else if (auto* const byte = As<std::uint8_t>(type, value)) {
      *byte = OneOf<std::uint8_t>({0, 1, 2, 255});
    } else if (auto* const flag = As<bool>(type, value)) {
      *flag = OneOf({false, true});
    } else {
      // Any other type is taken apart and its parts come back to Fill with their own descriptors,
      // so nested records are filled down to the types named above.
      lockstep::detail::ForEachPart(type, value, [this](const FieldType& part, void* field) { Fill(part, field); });
    }
  }

 private:
  template <class T>
  static T* As(const FieldType& type, void* value) {
    // Compares the addresses of descriptors, which needs FieldTypeOf to give one object per type.
    // The cast from void is valid only if value really points to an object of the type described.
    return &type == &FieldTypeOf<T>() ? static_cast<T*>(value) : nullptr;
  }
  template <class T>
  T OneOf(std::initializer_list<T> all) {
    // The upper bound is exclusive: four entries give an index from 0 to 3. The list must not be
    // empty, and an entry listed twice is twice as likely.
    return all.begin()[_random.Next(0, static_cast<std::int32_t>(all.size()))];
  }
  template <class Kind>
  EntityRef AnyWith() {
    // Picks evenly in one pass without knowing the count. The first entity is taken for certain,
    // the second replaces it with a chance of 1/2, the third with 1/3; after three, the first is
    // left with 1/2 * 2/3 = 1/3, like the others. With no such entity the reference stays empty.
    EntityRef chosen;
    std::int32_t count = 0;
    for (const auto [entity, component] : _frame.Filter<Kind>())
      if (_random.Next(0, ++count) == 0) chosen = entity;
    return chosen;
  }
  EntityRef Entity() {
    // The kind is chosen before the entity, so a single recruiter is named about as often as all
    // units together. Squads are listed twice and get two picks in five. If the chosen kind has no
    // entities, no other is tried and the result is empty.
    const auto choose =
        OneOf<EntityRef (Guesser::*)()>({&Guesser::AnyWith<Squad>, &Guesser::AnyWith<Squad>, &Guesser::AnyWith<Unit>,
                                         &Guesser::AnyWith<Recruiter>, &Guesser::AnyWith<PlayerComponent>});
    return (this->*choose)();
  }

  const Frame& _frame;
  Random& _random;
};

// For a number that no command has, only the number.
inline std::vector<std::uint8_t> RandomCommand(const CommandTypes& types, std::int32_t number, const Frame& frame,
                                               Random& random) {
  const auto command = EmptyCommand(types, number);
  if (!command) return {static_cast<std::uint8_t>(number), 0};
  // EmptyCommand has already made the right class, so only its fields are set here. The descriptor
  // of Command needs a pointer to Command; one to a derived class could have another address once
  // it is void.
  Guesser(frame, random).Fill(FieldTypeOf<Command>(), command.get());
  return types.Write(*command);
}

// Input of four players for the next tick. No command ends the battle before the given tick.
inline std::vector<Input> RandomInputs(const CommandTypes& types, const Frame& frame, std::int32_t earliestEnd,
                                       Random& random) {
  const auto numberOf = [&](const Command& command) { return std::int32_t{types.Write(command).front()}; };
  const auto surrender = numberOf(SurrenderCommand());
  const auto setScores = numberOf(SetScoresCommand());
  std::vector<Input> inputs;
  for (std::int32_t i = 0; i < 4; ++i) {
    const PlayerRef player(i);
    // Seats send their data in ticks 3, 8, 13 and 18, for teams 1, 2, 1 and 2. The test is for
    // equality, so a caller that skips such a tick leaves that player without data. Commands do
    // not wait for it.
    if (frame.Number() == 3 + i * 5)
      inputs.push_back(PlayerDataOf(i, MakePlayer(static_cast<std::uint8_t>(i % 2 + 1))));
    // With ten command types this gives 0 to 11, so about one draw in six names no command.
    const auto number = random.Next(0, types.Count() + 2);  // the first and the last are no command's
    // A number that is held back is not drawn again, so that player sends no command in this tick.
    if (frame.Number() >= earliestEnd || (number != surrender && number != setScores))
      inputs.push_back({.player = player, .bytes = RandomCommand(types, number, frame, random)});
    // About once in 50 ticks a player's connection is switched, judged by the frame before this
    // tick's inputs. It can follow a command of the same player.
    if (random.Next(0, 50) == 0)
      inputs.push_back(
          {.player = player, .kind = frame.IsConnected(player) ? InputKind::Disconnected : InputKind::Connected});
  }
  return inputs;
}

}  // namespace game::simulation::test
