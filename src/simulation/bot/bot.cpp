/*
 * Names the fields of the bots' components for a Fields visitor and allocates what a Bot keeps
 * outside itself. Bot passes its retreat settings on as a whole, and they name their own two
 * limits.
 */
#include "simulation/bot/bot.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {

void BotRetreatSettings::Visit(Fields& fields) {
  fields("retreatMaxHealth", retreatMaxHealth);
  fields("retreatMinHealth", retreatMinHealth);
}

void Bot::Visit(Fields& fields) {
  fields("aipData", aipData);
  fields("battlePointsIncomeScale", battlePointsIncomeScale);
  fields("buildingHealthScale", buildingHealthScale);
  fields("damageScale", damageScale);
  fields("healthScale", healthScale);
  fields("activateTimer", activateTimer);
  fields("pillboxDestroyedInPointCooldown", pillboxDestroyedInPointCooldown);
  fields("watchtowerDestroyedInPointCooldown", watchtowerDestroyedInPointCooldown);
  fields("retreatSettings", retreatSettings);
  fields("deckSize", deckSize);
  fields("isBot", isBot);
  fields("isReplacingPlayer", isReplacingPlayer);
  fields("debugAIP", debugAIP);
  fields("debugBuildingOrder", debugBuildingOrder);
  fields("debugTroopAllocation", debugTroopAllocation);
}

void BotGeneralSkillsUser::Visit(Fields& fields) {
  fields("generalSkillsUsageData", generalSkillsUsageData);
  fields("lastCheckAttemptSeconds", lastCheckAttemptSeconds);
}

void BotSquadRetreatHealth::Visit(Fields& fields) { fields("value", value); }

// The component holds only references to its two dictionaries, whose contents live in the frame.
// BotBuilder resolves them without asking whether they exist, so they have to be allocated before
// a bot starts to build.
void Bot::Prepare(Frame& frame) {
  frame.Allocate(pillboxDestroyedInPointCooldown);
  frame.Allocate(watchtowerDestroyedInPointCooldown);
}

}  // namespace game::simulation
