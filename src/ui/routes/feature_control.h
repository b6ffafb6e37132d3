// The control of features, which knows what is open to the player, and which popup the lobby shows next.
//
// A feature that pops up in the main menu registers an IPrioritizingFeature. Its name has to be a feature flag that is
// on, and an entry of the configuration's features, which gives its group.
#pragma once

#include <memory>
#include <string>

#include "framework/feature_flags/feature_names.h"
#include "framework/state_machine/instruction.h"

namespace game {

class IPrioritizingFeature : public virtual Object {
 public:
  virtual std::string FeatureName() const = 0;
  // The order within the group, highest first. Unless it is overridden it is that of the configuration.
  virtual int Priority();
  virtual bool IgnoreInHistory() const { return false; }

  // The way to the popup; null while there is nothing to show.
  virtual InstructionPtr TryGetStateMachineInstruction() = 0;
  // The same for up to so many popups at once, as a GoToMany.
  virtual InstructionPtr TryGetStateMachineInstructions(int /*count*/) { return TryGetStateMachineInstruction(); }
};

class IFeatureControlSystem : public virtual Object {
 public:
  virtual void Initialize() = 0;                  // before the first login
  virtual InstructionPtr TryGetStateToRun() = 0;  // null when no popup is due
  virtual void UpdateLastPopupShowTime() = 0;
  // Whether the flag is on, and the player's best rating has reached the feature's.
  virtual bool IsFeatureOpen(const std::string& featureName) = 0;
};

}  // namespace game
