// Tests conditions on the client: against the battle that runs, the profile and the interface.
#pragma once

#include <initializer_list>
#include <span>
#include <vector>

#include "meta/needs/need_param.h"
#include "simulation/scenario/need.h"

namespace game {

// A condition in a file of its own, so that several records can share it.
struct NeedAsset {
  simulation::Need Settings;
  void Visit(Fields& fields);
};

// How the needs of one type are tested. With a parameter a test judges that event, without one the current state. Each
// test decides for itself what the need's `isNot` means.
struct CheckableNeed {
  using Test = bool (*)(const simulation::Need& need, const NeedParam* param);

  simulation::NeedType needType;
  Test Check;
  Test CheckProgress = nullptr;  // against the merged events so far; where it is null, Check does that too
  bool IsInstantNeed = false;    // it can only be met by an event: its tests are never called without a parameter
};

class EngineNeedChecker {
 public:
  // All of the needs have to hold, or any of them. An empty list always holds. The parameters may be null.
  static bool CheckNeed(std::span<const simulation::Need> needs, const NeedParamsCollection* needParams, bool all);
  static bool CheckNeed(std::span<const Ref<NeedAsset>> needs, const NeedParamsCollection* needParams, bool all);
  static bool CheckNeed(const simulation::Need& need, const NeedParam* needParam);

  // The same against what a NeedEventsStorage has collected.
  static bool CheckNeedProgression(std::span<const simulation::Need> needs, const NeedParamsCollection* needParams,
                                   bool all);
  static bool CheckNeedProgression(std::span<const Ref<NeedAsset>> needs, const NeedParamsCollection* needParams,
                                   bool all);
  static bool CheckNeedProgression(const simulation::Need& need, const NeedParam* needParam);

  // The needs of the battle and of the profile are known from the beginning. Those that look at views, windows or the
  // tutorial are added by the code that knows them. A need of an unknown type is logged, and doesn't hold.
  static void Register(std::initializer_list<CheckableNeed> checkableNeeds);
};

}  // namespace game
