// Systems that run only while the state of the battle is Battle.
#pragma once

namespace game::simulation {

class IBattleStateSystem {
 public:
  virtual ~IBattleStateSystem() = default;
};

}  // namespace game::simulation
