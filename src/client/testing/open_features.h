#pragma once

#include "ui/routes/feature_control.h"

namespace game {

// Everything can be reached, and nothing opens by itself.
class OpenFeatures : public Implements<IFeatureControlSystem> {
 public:
  void Initialize() override {}
  InstructionPtr TryGetStateToRun() override { return nullptr; }
  void UpdateLastPopupShowTime() override {}
  bool IsFeatureOpen(const std::string&) override { return true; }
};

}  // namespace game
