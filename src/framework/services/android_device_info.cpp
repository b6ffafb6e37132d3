/*
 * Describes an Android device through the bridge, which reads static fields of the system's Java
 * classes and entries of its settings. The platform and the client's version come from the
 * application instead.
 */
#include "framework/services/android_device_info.h"

#include "platform/core/enum_names.h"
#include "platform/core/text.h"
#include "platform/device/application.h"

namespace game {
namespace {

constexpr auto kBuild = "android/os/Build";
constexpr auto kSystemSettings = "android/provider/Settings$System";
constexpr auto kSecureSettings = "android/provider/Settings$Secure";

}  // namespace

std::string AndroidDeviceInfo::GetOsVersion() { return _android->StaticString("android/os/Build$VERSION", "RELEASE"); }
std::string AndroidDeviceInfo::GetManufacturer() { return _android->StaticString(kBuild, "MANUFACTURER"); }
std::string AndroidDeviceInfo::GetPlatformName() { return ToString(Application::Platform()); }
std::string AndroidDeviceInfo::GetClientVersion() { return Application::Version(); }

OsVersion AndroidDeviceInfo::GetNumericOsVersion() {
  // Parsed at the first call and then kept, so later calls don't ask the bridge again.
  if (!_osVersion) _osVersion = OsVersionParser::Parse(GetOsVersion());
  return *_osVersion;
}

std::string AndroidDeviceInfo::GetDeviceModelName() {
  const auto model = _android->StaticString(kBuild, "MODEL");
  const auto maker = GetManufacturer();
  // The model has to be longer than the maker: "FOO" by "Foo" stays whole, and the cut below can't
  // start beyond the end.
  const bool namesMaker =
      !maker.empty() && model.size() > maker.size() && EqualIgnoringCase(model.substr(0, maker.size()), maker);
  return namesMaker ? model.substr(maker.size() + 1) : model;
}

std::string AndroidDeviceInfo::GetDeviceName() {
  // The first answer that isn't empty wins; without one the name stays empty.
  auto name = _android->Setting(kSystemSettings, "bluetooth_name");
  if (name.empty()) name = _android->Setting(kSecureSettings, "bluetooth_name");
  if (name.empty()) name = _android->Setting(kSecureSettings, "device_name");
  return name;
}

}  // namespace game
