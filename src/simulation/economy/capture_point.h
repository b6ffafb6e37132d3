// Points on the map that teams fight for.
#pragma once

#include "simulation/economy/capture_state.h"
#include "simulation/model/engine.h"

namespace game::simulation {

struct CapturePointData;

struct CapturePoint {
  AssetRef<CapturePointData> capturePointData;
  ListRef<PlayerRef> capturePlayers;  // who stands in it in this tick, once for each contact
  FP timer;                           // progress
  PlayerRef capturingPlayer;          // whose progress it is
  CaptureState state = CaptureState::Neutral;
  ConquerState lastConquerState = ConquerState::NoConquer;
  CapturePointId idForFirstPlayer{};  // its name for team 1
  CapturePointId idForSecondPlayer{};
  std::int32_t reserved = 0;
  void Visit(Fields& fields);
};

// One of the points that decide the battle.
struct StrategyPoint {};

// Marks a point whose owner makes the other team lose victory points.
struct VictoryPointsDebiting {};

// A squad that captures, and what it is capturing in this tick.
struct Conqueror {
  EntityRef capturePoint;
  EntityRef resourcePack;

  // False where nobody takes the point, as in one that its team holds and no enemy has come to.
  bool IsConqueringCapturePoint(const Frame& frame) const;
  bool IsConqueringResourcePoint(const Frame& frame) const;
  void Visit(Fields& fields);
};

// On a squad that stands in a point.
struct AtTheCapturePoint {
  EntityRef capturePointRef;
  void Visit(Fields& fields);
};

// Speeds are progress a second.
struct CapturePointData : Asset {
  FP timerMax;  // of a point that is held
  FP timerIncreaseSpeed;
  FP timerDecreaseSpeed;   // when the attackers have gone
  FP timerRecaptureSpeed;  // while the other side is in it
  FP timeRecoveredSpeed;   // of a held point
  std::string Thumbnail;   // the address of its picture
  void Visit(Fields& fields);
};

struct VictoryPointThresholdByTeam {
  std::int32_t teamIndex = 0;
  std::int32_t threshold = 0;
  void Visit(Fields& fields);
};

// How teams lose victory points.
struct VictoryPointData : Asset {
  FP chargePerSec;                             // with fewer points than the others; not by the new system
  FP autoDeductPerSec;                         // always; by the new system with the fewest points only
  std::int32_t tutorialProtectedTreshold = 0;  // in a tutorial no team falls below it
  std::vector<VictoryPointThresholdByTeam> thresholdsByTeams;
  bool useNewSystem = false;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
