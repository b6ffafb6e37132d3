// The lists of fields of the records that a battle is set up with.
#include "platform/core/fields.h"
#include "platform/core/format.h"
#include "simulation/model/entity_prewarm_config.h"
#include "simulation/model/map.h"
#include "simulation/model/runtime_config.h"
#include "simulation/model/runtime_player.h"
#include "simulation/model/simulation_config.h"

namespace game::simulation {

// A visitor sees only the fields listed here, in this order and under these names. A new member of
// the record needs a line of its own, or it is passed over without an error.
void RuntimeConfig::Visit(Fields& fields) {
  fields("Seed", Seed);
  fields("Map", Map);
  fields("SimulationConfig", SimulationConfig);
  fields("initialPlayerStateRef", initialPlayerStateRef);
  fields("conditionalBuffData", conditionalBuffData);
  fields("victoryPointData", victoryPointData);
  fields("capturePointDataRef", capturePointDataRef);
  fields("resourcePackagePointsManagerConfigRef", resourcePackagePointsManagerConfigRef);
  fields("botPrototypeRef", botPrototypeRef);
  fields("chosenBotBuildingOrderIndexes", chosenBotBuildingOrderIndexes);
  // May refer to nothing: the check for damaged props then treats no weapon as blocked.
  fields("blockedWeaponsData", blockedWeaponsData);
  fields("activateBotCooldown", activateBotCooldown);
  fields("mapSize", mapSize);
  fields("mapGroundLevel", mapGroundLevel);
  fields("formationDataRef", formationDataRef);
  fields("isTutorial", isTutorial);
  fields("isSoftTutorial", isSoftTutorial);
  fields("debugMode", debugMode);
  fields("logsType", logsType);
  fields("isNewTutorial", isNewTutorial);
  fields("skillsContainer", skillsContainer);
  fields("currentTutorialId", currentTutorialId);
  fields("teamCount", teamCount);
  fields("GlobalBattleModifiers", GlobalBattleModifiers);
  fields("MovementCheats", MovementCheats);
}

// The card, its skin and its modifier are given as hashes, not as readable names.
void RuntimePlayerCard::Visit(Fields& fields) {
  fields("idHash", idHash);
  fields("skinIdHash", skinIdHash);
  fields("idModifierHash", idModifierHash);
  fields("level", level);
  fields("masteryLevel", masteryLevel);
  fields("subLevel", subLevel);
  fields("isSkill", isSkill);
  fields("skills", skills);
}

// Gives only what identifies a player, in one line: id 7, name Ann and rating 1200 become
// "RuntimePlayer(id: 7, name: Ann, rating: 1200)".
std::string RuntimePlayer::ToString() const {
  return Format("RuntimePlayer(id: {0}, name: {1}, rating: {2})", id, name, rating);
}

void RuntimePlayer::Visit(Fields& fields) {
  fields("id", id);
  fields("name", name);
  fields("icon", icon);
  fields("frame", frame);
  fields("rating", rating);
  fields("constructionData", constructionData);
  fields("battlePointsData", battlePointsData);
  fields("modifiers", modifiers);
  fields("nation", nation);
  fields("defaultSquadIdHash", defaultSquadIdHash);
  fields("general", general);
  // The cards of squads and skills are apart from those of buildings, which come last.
  fields("cards", cards);
  fields("skillModifiers", skillModifiers);
  fields("buildingsModifiers", buildingsModifiers);
  fields("buildingsLevel", buildingsLevel);
  fields("tierData", tierData);
  fields("recruiterConfig", recruiterConfig);
  fields("team", team);
  fields("activateBot", activateBot);
  fields("winStreak", winStreak);
  fields("nationLevel", nationLevel);
  fields("buildingCards", buildingCards);
}

void Map::Visit(Fields& fields) {
  fields("scene", scene);
  // Hits name a static collider by its index in this geometry, and the list of destroyed props
  // keeps the same index. The order of the colliders must therefore stay fixed during a battle.
  fields("geometry", geometry);
  fields("entities", entities);
  // The name in quotes differs from the member's, here and in the two prewarm records below.
  // Renaming the member mustn't change the quoted name, by which the visitor knows the field.
  fields("_additionalEntityPrewarmConfig", AdditionalEntityPrewarmConfig);
}

void EntityAssetPrewarmData::Visit(Fields& fields) {
  fields("_viewCount", ViewCount);
  fields("_squadViewAssetId", SquadViewAssetId);
  fields("_unitViewGuids", UnitViewGuids);
}

void EntityPrewarmConfig::Visit(Fields& fields) { fields("_squadPrototypes", SquadPrototypes); }

void SimulationConfig::Visit(Fields& fields) {
  fields("physics", physics);
  fields("unitIds", unitIds);
}

}  // namespace game::simulation
