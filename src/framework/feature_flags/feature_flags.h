// Feature flags, which switch features on.
#pragma once

#include <string>
#include <vector>

#include "platform/core/object.h"

namespace game {

class IFeatureFlags : public virtual Object {
 public:
  virtual bool IsActive(const std::string& featureFlagId) = 0;  // an unknown flag is off
  virtual std::vector<std::string> GetActiveFlagIds() = 0;
};

}  // namespace game
