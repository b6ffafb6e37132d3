// Blockers, by which a tutorial keeps the player and the battle from doing things. The switches belong to one object of
// the battle's scene, and are all off again when it goes.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <vector>

#include "platform/scene/component.h"

namespace game::tutorial {

enum class BlockerType : std::uint8_t {
  HoldOfTapHoldTrigger,
  TapOfTapHoldTrigger,
  Notifications,
  Bot,
  BuildingSelection,
  BuildingSelectionEnemy,
  Camera,
  GroundClicking,
  HideTooltipSquad,
  MisclickClose,
  SquadSelection,
  SquadSelectionEnemy,
  VictoryPoints,
  GameTime,
  RectangleSelection,
};

// Switches one thing off for as long as it is set.
class IBlocker : public virtual Object {
 public:
  virtual void SetBlocked(bool isBlocked) = 0;
};
std::shared_ptr<IBlocker> MakeBlocker(BlockerType type);

class TutorialBlocker final : public Component {
 public:
  static Ref<TutorialBlocker> Instance();  // makes one when there is none

  void SetBlockers(const std::vector<BlockerType>& types);  // these, and no others
  void AddBlocker(BlockerType type) { _blockers.at(type)->SetBlocked(true); }
  void ResetAllBlockers();

 protected:
  void OnWake() override;
  void OnDestroy() override { ResetAllBlockers(); }

 private:
  std::map<BlockerType, std::shared_ptr<IBlocker>> _blockers;
};

// Stops the battle's time, after one more step, or lets it run.
void HoldBattle(bool isHeld);

}  // namespace game::tutorial
