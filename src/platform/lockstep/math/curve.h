// A value that changes over time, drawn through keys.
#pragma once

#include <vector>

#include "platform/lockstep/math/fp.h"

namespace game {
class Fields;
}

namespace game::lockstep {

// Tangents are slopes: change of value a second, when arriving at the key and when leaving it.
struct FPCurveKey {
  FP time, value, inTangent, outTangent;
  void Visit(Fields& fields);
};

struct FPCurve {
  std::vector<FPCurveKey> keys;  // by rising time

  FP EndTime() const { return keys.empty() ? FP() : keys.back().time; }
  // Before its start and after its end the curve stays level; without keys it is 0.
  FP Evaluate(FP time) const;
  void Visit(Fields& fields);
};

}  // namespace game::lockstep
