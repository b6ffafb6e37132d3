/*
 * Reads the API level from the description of an Android system and compares it with the
 * configured minimum, counting what it can't read as not compatible.
 */
#include "meta/config/video_compatibility.h"

#include <charconv>
#include <regex>
#include <string>

#include "framework/logging/log_manager.h"
#include "platform/core/container.h"
#include "platform/device/application.h"
#include "platform/device/device.h"
#include "protomodel/config/config.h"

namespace game {
namespace {

const LoggerOf<AndroidVideoCompatibilityInfo> s_log;

}  // namespace

void AndroidVideoCompatibilityInfo::Initialize(const protomodel::config::Config& metaConfig) {
  _isCompatible =
      IsVideoCompatibleAndroid(Device::OperatingSystem(), metaConfig.common.OrEmpty().androidVideoMinCompatibleVersion);
}

bool AndroidVideoCompatibilityInfo::IsVideoCompatibleAndroid(std::string_view operatingSystem, int minApiVer) {
  // The match holds iterators into this string, so the string must outlive it; smatch doesn't work
  // on a string_view.
  const std::string description(operatingSystem);
  static const std::regex s_pattern(R"(^Android\s(?:OS\s)?[\d\.]+\s(?:\/\s)?(?:API-(\d+))?(?:\s\(.+\))?$)",
                                    std::regex::icase);
  std::smatch match;
  if (!std::regex_match(description, match, s_pattern)) {
    s_log.Error("Unable to match version by regex: {0}", description);
    return false;
  }
  // The API part is optional in the pattern. Without it the group is empty, the conversion fails
  // and the answer is false, even for a minimum of 0.
  const auto version = match[1].str();
  int apiVersion = 0;
  // Numbers that are too large fail here as well: 99999999999 doesn't fit an int.
  if (std::from_chars(version.data(), version.data() + version.size(), apiVersion).ec != std::errc()) {
    s_log.Error("Unable to convert version into int: {0}", version);
    return false;
  }
  return apiVersion >= minApiVer;
}

void RegisterVideoCompatibilityInfo(ContainerBuilder& builder) {
  if (Application::Platform() == RuntimePlatform::Android)
    builder.Register<AndroidVideoCompatibilityInfo>(Lifetime::Singleton).AsImplementedInterfaces();
  else
    builder.Register<DefaultVideoCompatibilityInfo>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game
