/*
 * Scales, rounds and formats a unit's figure, falling back to the bare number without a look.
 */
#include "ui/visual/unit_parameters.h"

#include <cmath>

#include "framework/utils/display_text.h"
#include "ui/visual/visual_config.h"

namespace game {

std::string FormatUnitParameter(protomodel::mastery::UnitParameter type, double value) {
  using enum protomodel::mastery::UnitParameter;
  const bool isShare = type == CriticalChance || type == CriticalDamage || type == RepairValue;
  const auto* const look = VisualConfigProvider::UnitParameterVisualConfig().TryGetConfig(type);
  const double shown = value * (isShare ? 100 : 1);
  // Chosen after scaling: a share of 0.12345 is shown as 12.35 or so, while 240.01 becomes 2400 /
  // 10 = 240.
  const double parts = std::abs(shown) < 100 ? 100 : 10;
  return FormatOrEmpty(look ? look->stringFormat : "{0}", std::nearbyint(shown * parts) / parts);
}

}  // namespace game
