// The bridge to an Android device. The application that hosts it there registers the implementation.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/core/object.h"

namespace game {

// Classes are named as Java's native interface has them: "android/os/Build". Main thread only; a call that fails raises
// an error.
class IAndroidBridge : public virtual Object {
 public:
  virtual std::string StaticString(std::string_view className, std::string_view field) = 0;
  // Reads a system setting through the current activity's content resolver. It is empty when it isn't set.
  virtual std::string Setting(std::string_view className, std::string_view name) = 0;

  virtual std::int64_t ElapsedRealtime() = 0;  // of the system clock
  virtual std::int64_t TotalMemory() = 0;      // of the activity manager
  virtual bool IsPowerSaveMode() = 0;          // of the power manager
};

}  // namespace game
