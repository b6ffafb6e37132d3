// The screen that the player sees from a battle's launch to its beginning: the search, the opponents, the map's
// tutorial. The launch drives it; it is a global service.
#pragma once

#include <functional>
#include <string>

#include "battle/content/battle_mode.h"
#include "battle/contracts/battle_profile_holder.h"
#include "platform/core/cancellation.h"
#include "platform/tasks/task.h"

namespace game::battle {

class IBattleLoadingScreen : public virtual Object {
 public:
  // The window around it.
  virtual Task<> Show(bool isAnimated) = 0;
  virtual Task<> Hide(bool isAnimated) = 0;

  // For each launch, and again when its search ends with bots: that goes on counting. It also works before the window
  // is shown. Without search seconds, or in a tutorial, there is no search to be seen.
  virtual void Setup(bool isTutorial, BattleMode battleMode, bool matchmakingPoolWasSplit, int searchSeconds) = 0;
  virtual void Setup(int searchSeconds) = 0;  // the search begins again with a new estimate
  virtual void EnableCancelButton(bool isEnabled) = 0;
  virtual void SetOnClickCancel(std::function<Task<>()> onClickCancel) = 0;

  virtual Task<> ShowOpponents(std::string mapName, BattleProfiles players, int localPlayerIndex,
                               BattleMode battleMode) = 0;
  // Holds the battle until the player has finished. The time is in real seconds since start-up.
  virtual Task<> ShowMapTutorial(double timeBeforeVersusScreen, CancellationToken token) = 0;
};

}  // namespace game::battle
