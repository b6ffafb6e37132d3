// Asks before a battle for what the troops' screen asks for when the player leaves it. An invitation, for example,
// calls him away from a deck that he hasn't finished.
#pragma once

#include "platform/core/cancellation.h"
#include "platform/tasks/task.h"

namespace game::team_hub {

bool IsDeckFinished();
// Tells the player what his deck lacks, and says whether he goes to his troops for it. The token is that of Ask.
Task<bool> AskToFinishDeck(CancellationToken asker = {});

}  // namespace game::team_hub
