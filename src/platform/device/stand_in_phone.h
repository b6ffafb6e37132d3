// Lets the client run its phone variants on a desktop machine: `game --phone`.
#pragma once

#include "platform/core/subscription.h"
#include "platform/device/android_bridge.h"

namespace game {

// Answers for an Android device with the facts of this machine.
class StandInPhone final : public Implements<IAndroidBridge> {
 public:
  // The platform is Android until the subscription ends. Call it before the services are put together.
  static Subscription Use();
  static bool IsInUse();

  static constexpr float kWidth = 5.5f;  // of its screen in inches, which are 140 mm
  static constexpr std::string_view kOperatingSystem = "Android OS 14 / API-34 (stand-in)";

  std::string StaticString(std::string_view className, std::string_view field) override;
  std::string Setting(std::string_view className, std::string_view name) override;
  std::int64_t ElapsedRealtime() override;
  std::int64_t TotalMemory() override;
  bool IsPowerSaveMode() override { return false; }
};

}  // namespace game
