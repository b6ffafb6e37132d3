/*
 * Serves the device information from an Android bridge that it is given and shares. Its answers
 * are fetched anew at every call, except for the parsed system version, which is kept.
 */
#pragma once

#include <memory>
#include <optional>
#include <utility>

#include "framework/services/device_info.h"
#include "platform/device/android_bridge.h"

namespace game {

// A phone or tablet with Android.
class AndroidDeviceInfo final : public Implements<IDeviceInfo> {
 public:
  explicit AndroidDeviceInfo(std::shared_ptr<IAndroidBridge> android) : _android(std::move(android)) {}

  std::string GetOsName() override { return "Android"; }
  std::string GetOsVersion() override;
  OsVersion GetNumericOsVersion() override;
  std::string GetManufacturer() override;
  std::string GetDeviceModelName() override;  // without the manufacturer in front
  std::string GetDeviceName() override;       // as its user has named it
  std::string GetPlatformName() override;
  // Android's elapsedRealtime goes on during sleep, unlike its uptimeMillis. The time service
  // needs that, or sleep would look like a changed clock.
  std::int64_t GetSystemUptime() override { return _android->ElapsedRealtime(); }
  std::string GetClientVersion() override;
  std::int64_t GetSystemMemory() override { return _android->TotalMemory(); }
  bool IsPowerSaveMode() override { return _android->IsPowerSaveMode(); }

 private:
  const std::shared_ptr<IAndroidBridge> _android;
  // Empty until GetNumericOsVersion is first called.
  std::optional<OsVersion> _osVersion;
};

}  // namespace game
