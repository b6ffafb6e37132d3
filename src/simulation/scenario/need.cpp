/*
 * Lists the members of a condition under their names in data, so that a Fields can go through them
 * one by one; a member added to Need has to be added here as well.
 */
#include "simulation/scenario/need.h"

#include "platform/core/fields.h"

namespace game::simulation {

void Need::Visit(Fields& fields) {
  fields("needType", needType);
  // The names differ because "not" is an operator word in C++ and can't name a member.
  fields("not", isNot);
  fields("value", value);
  fields("comparison", comparison);
  fields("count", count);
  fields("countComparison", countComparison);
  fields("fpValue", fpValue);
  fields("myPlayer", myPlayer);
  fields("flag", flag);
  fields("nation", nation);
  fields("rarity", rarity);
  fields("tier", tier);
  fields("tags", tags);
  fields("entityType", entityType);
  fields("unitType", unitType);
  fields("constructionType", constructionType);
  fields("isBuilt", isBuilt);
  fields("metaConnector", metaConnector);
  fields("squadData", squadData);
  fields("unitData", unitData);
  fields("entityFiltersOr", entityFiltersOr);
  fields("pointId", pointId);
  fields("points", points);
  fields("state", state);
  fields("gameState", gameState);
  fields("elementId", elementId);
  fields("shopGroup", shopGroup);
  fields("showingState", showingState);
  fields("tapMode", tapMode);
  fields("view", view);
  // CheckSkillActivated reads this too, as the id of a general.
  fields("stringValue", stringValue);
  fields("tutorialId", tutorialId);
  fields("vector2", vector2);
}

}  // namespace game::simulation
