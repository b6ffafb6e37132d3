// The device's fitness for the short videos of the menus.
#pragma once

#include <string_view>

#include "platform/core/object.h"

namespace protomodel::config {
struct Config;
}

namespace game {

class IPlatformVideoCompatibilityInfo : public virtual Object {
 public:
  virtual bool IsCompatible() const = 0;
  virtual void Initialize(const protomodel::config::Config& metaConfig) = 0;
};

class DefaultVideoCompatibilityInfo final : public Implements<IPlatformVideoCompatibilityInfo> {
 public:
  bool IsCompatible() const override { return true; }
  void Initialize(const protomodel::config::Config&) override {}
};

// From the API level on that the configuration names; not before it is known.
class AndroidVideoCompatibilityInfo final : public Implements<IPlatformVideoCompatibilityInfo> {
 public:
  bool IsCompatible() const override { return _isCompatible; }
  void Initialize(const protomodel::config::Config& metaConfig) override;

  // The system describes itself as "Android OS 13 / API-33 (TP1A.220624.014)".
  static bool IsVideoCompatibleAndroid(std::string_view operatingSystem, int minApiVer);

 private:
  bool _isCompatible = false;
};

class ContainerBuilder;
void RegisterVideoCompatibilityInfo(ContainerBuilder& builder);

}  // namespace game
