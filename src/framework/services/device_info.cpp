/*
 * Reads version texts, describes a desktop machine from what the platform reports, and registers
 * the device information that suits the running platform.
 */
#include "framework/services/device_info.h"

#include <algorithm>
#include <charconv>

#include "framework/services/android_device_info.h"
#include "platform/core/container.h"
#include "platform/core/enum_names.h"
#include "platform/core/text.h"
#include "platform/device/application.h"
#include "platform/device/device.h"
#include "platform/device/stand_in_phone.h"

namespace game {

OsVersion OsVersionParser::Parse(std::string_view version) {
  // Each call takes the part before the next dot off the front of the text, so the calls below
  // must keep their order. "12.x.3" gives 12, 0 and 3.
  const auto nextNumber = [&version] {
    const auto piece = TakePart(version, '.');
    int number = 0;
    const auto result = std::from_chars(piece.begin(), piece.end(), number);
    // A part counts only if it was read to its end, so "10a" becomes 0 and not 10. A number too
    // large for an int leaves 0 as well.
    return result.ptr == piece.end() ? number : 0;
  };
  OsVersion result;
  result.Major = nextNumber();
  result.Minor = nextNumber();
  result.Revision = nextNumber();
  return result;
}

OsVersion StandaloneDeviceInfo::GetNumericOsVersion() {
  if (!_osVersion) _osVersion = OsVersionParser::Parse(GetOsVersion());
  return *_osVersion;
}

std::string StandaloneDeviceInfo::GetOsName() { return Device::OperatingSystem(); }
std::string StandaloneDeviceInfo::GetDeviceModelName() { return Device::Model(); }
std::string StandaloneDeviceInfo::GetDeviceName() { return Device::Name(); }
std::string StandaloneDeviceInfo::GetPlatformName() { return ToString(Application::Platform()); }
std::int64_t StandaloneDeviceInfo::GetSystemUptime() { return Device::Uptime().count(); }
std::string StandaloneDeviceInfo::GetClientVersion() { return Application::Version(); }
// The 64-bit factor keeps the product from overflowing: 8,000 megabytes are 8,000,000,000 bytes,
// more than a 32-bit int holds.
std::int64_t StandaloneDeviceInfo::GetSystemMemory() { return std::int64_t{1'000'000} * Device::MemoryInMegabytes(); }

void RegisterDeviceInfoRegistration(ContainerBuilder& builder) {
  if (StandInPhone::IsInUse()) builder.Register<StandInPhone>(Lifetime::Singleton).As<IAndroidBridge>();
  if (Application::Platform() == RuntimePlatform::Android)
    builder.Register<AndroidDeviceInfo>(Lifetime::Singleton).AsImplementedInterfaces();
  else
    builder.Register<StandaloneDeviceInfo>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game
