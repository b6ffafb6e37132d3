// Measures how long the player has really spent in a battle: real time, while the application has the focus.
#pragma once

#include <optional>

#include "framework/scene/component_singleton.h"

namespace game::lockstep {
class Session;
}

namespace game::session {

class IGameplayStopwatch : public virtual Object {
 public:
  virtual void Run() = 0;
  virtual bool Stop() = 0;                 // says whether it was counting
  virtual float GetResult(bool stop) = 0;  // in seconds
  virtual bool IsEasyGame() = 0;           // stops it, and says whether the battle was short
};

// Stands in the battle's scene, and so measures one battle.
class GameplayStopwatch final : public ComponentSingleton<GameplayStopwatch, IGameplayStopwatch>,
                                public Implements<IGameplayStopwatch> {
 public:
  void Run() override;
  bool Stop() override;
  float GetResult(bool stop) override;
  bool IsEasyGame() override { return GetResult(true) < _easyGameLimit; }

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnFocus(bool hasFocus) override;

 private:
  void OnGameStarted(lockstep::Session& game);

  float _easyGameLimit = 690;        // seconds
  std::optional<double> _timestamp;  // since when it has been counting
  float _time = 0;
};

}  // namespace game::session
