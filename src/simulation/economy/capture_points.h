// Rules of all that squads capture: points and packages of supply.
#pragma once

#include "simulation/economy/capture_point.h"

namespace game::simulation {

// As the side sees it that holds the point, or the other one.
CaptureExtendedState GetExtendedCaptureState(const CapturePoint& point, bool isMyPlayerHoldPoint);
CaptureExtendedState GetExtendedCaptureState(const Frame& frame, const CapturePoint& point, PlayerRef holder,
                                             PlayerRef me);

// The point or else the package that a squad is capturing, or none.
EntityRef GetConqueringTarget(const Frame& frame, const Conqueror& conqueror);

// A share of the radius within which the place is captured; 0 of one that isn't round.
FP GetCaptureRadius(const Frame& frame, EntityRef target, FP percent);

// Tells whether a unit or squad within a place is in cover, from where it captures nothing.
bool IsTriggeredEntityInCover(const Frame& frame, EntityRef entity);
Conqueror* TryGetConqueror(Frame& frame, EntityRef entity);

// Judges by the players who were counted in this tick.
ConquerState GetConquerState(const Frame& frame, ListRef<PlayerRef> inside);

// By how much progress changes in a tick.
struct CaptureSteps {
  FP whole;    // with which the place is taken
  FP gain;     // of the side that captures it
  FP loss;     // to the other side
  FP decline;  // while the place is empty

  // Takes progress away for the other side. True when nothing was left: then it is the other side's.
  bool TakeOver(FP& timer) const;
};

// The progress of a place that has no owner yet.
struct CaptureProgress {
  CaptureState state = CaptureState::Neutral;
  FP timer;
  PlayerRef capturingPlayer;
};
CaptureProgress AdvanceCapture(const Frame& frame, CaptureProgress progress, const CaptureSteps& steps,
                               ConquerState conquerState, PlayerRef conqueror);

}  // namespace game::simulation
