// The device and its system, as the backend, reports and metrics are told.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "platform/core/object.h"

namespace game {

class ContainerBuilder;

struct OsVersion {
  int Major = 0;
  int Minor = 0;
  int Revision = 0;
  bool operator==(const OsVersion&) const = default;
};

class OsVersionParser {
 public:
  // Reads a text like "8.1.0". A part that is missing or isn't a number becomes 0.
  static OsVersion Parse(std::string_view version);
};

class IDeviceInfo : public virtual Object {
 public:
  virtual std::string GetOsName() = 0;
  virtual std::string GetOsVersion() = 0;
  virtual OsVersion GetNumericOsVersion() = 0;
  virtual std::string GetManufacturer() = 0;
  virtual std::string GetDeviceModelName() = 0;
  virtual std::string GetDeviceName() = 0;
  virtual std::string GetPlatformName() = 0;
  virtual std::int64_t GetSystemUptime() = 0;  // milliseconds since the device started, its sleep included
  virtual std::string GetClientVersion() = 0;
  virtual std::int64_t GetSystemMemory() = 0;  // bytes
  virtual bool IsPowerSaveMode() = 0;
};

// A desktop machine.
class StandaloneDeviceInfo : public Implements<IDeviceInfo> {
 public:
  std::string GetOsName() override;
  std::string GetOsVersion() override { return GetOsName(); }
  OsVersion GetNumericOsVersion() override;
  std::string GetManufacturer() override { return GetDeviceName(); }
  std::string GetDeviceModelName() override;
  std::string GetDeviceName() override;
  std::string GetPlatformName() override;
  std::int64_t GetSystemUptime() override;
  std::string GetClientVersion() override;
  std::int64_t GetSystemMemory() override;
  bool IsPowerSaveMode() override { return false; }

 private:
  std::optional<OsVersion> _osVersion;
};

// Registers the device information of the platform on which the client runs.
void RegisterDeviceInfoRegistration(ContainerBuilder& builder);

}  // namespace game
