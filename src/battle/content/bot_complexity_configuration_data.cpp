/*
 * Turns the bot tables into plain lists. Needs copies the conditions attached to a bot out of the
 * asset database, and Opponents collects the bot references of both tables behind the default bot.
 */
#include "battle/content/bot_complexity_configuration_data.h"

#include "platform/core/fields.h"
#include "simulation/scenario/need.h"

namespace game::battle {

std::vector<simulation::Need> BotComplexity::Needs(const lockstep::AssetDatabase& assets) const {
  std::vector<simulation::Need> needs;
  // A reference that resolves to nothing is skipped, so the result can be shorter than needAssets.
  for (const auto reference : needAssets)
    if (const auto* const need = assets.Find(reference)) needs.push_back(*need);
  return needs;
}

void BotComplexity::Visit(Fields& fields) {
  fields("bot", bot);
  fields("needAssets", needAssets);
}

std::vector<AssetRefEntityPrototype> BotComplexityConfigurationData::Opponents() const {
  // Starting with the default bot keeps the list from ever being empty. Duplicates stay: a bot in
  // both tables appears twice.
  std::vector opponents{defaultBot};
  for (const auto* const bots : {&settings, &dynamicComplexityBots})
    for (const auto& entry : *bots) opponents.push_back(entry.bot);
  return opponents;
}

void BotComplexityConfigurationData::Visit(Fields& fields) {
  fields("settings", settings);
  fields("dynamicComplexityBots", dynamicComplexityBots);
  fields("defaultBot", defaultBot);
  fields("hardTutorialBot", hardTutorialBot);
  fields("softTutorialBot", softTutorialBot);
}

void BotListData::Element::Visit(Fields& fields) {
  fields("name", name);
  fields("prototype", prototype);
}

void BotListData::Visit(Fields& fields) { fields("bots", bots); }

}  // namespace game::battle
