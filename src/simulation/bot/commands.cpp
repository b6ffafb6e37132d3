/*
 * Lets a scripted battle switch bot logic off and on by copying the command's flag into Globals,
 * where the bot systems check it before they choose any squads.
 */
#include "simulation/bot/commands.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"
#include "simulation/flow/globals.h"
#include "simulation/model/runtime_config.h"

namespace game::simulation {

bool FreezeBotLogicCommand::CanExecute(const Frame& frame) const { return frame.Setup<RuntimeConfig>().IsScripted(); }

void FreezeBotLogicCommand::Execute(Frame& frame, PlayerRef) {
  frame.Globals<Globals>().freezeBotLogic = freezeBotLogic;
}

void FreezeBotLogicCommand::Visit(Fields& fields) { fields("freezeBotLogic", freezeBotLogic); }

}  // namespace game::simulation
