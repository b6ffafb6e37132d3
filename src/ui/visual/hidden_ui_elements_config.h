// The list of the interface's elements that stay hidden while the player hasn't come far enough for them.
#pragma once

#include <vector>

#include "framework/ui/ui_element_id.h"
#include "simulation/scenario/needs_array.h"

namespace game {

// It is an asset of its own, which the tutorial names and applies.
struct HiddenUIElementsConfig {
  struct HideableElement {
    std::vector<simulation::NeedsArray> hideNeedsOr;  // The element is hidden while any of these groups holds.
    UIElementId elementId{};
    void Visit(Fields& fields);
  };

  std::vector<HideableElement> elements;
  void Visit(Fields& fields);
};

}  // namespace game
