// The family of devices that this build is for.
#pragma once

#include "platform/core/object.h"
#include "platform/device/application.h"

namespace game {

class IPlatformUtils : public virtual Object {
 public:
  virtual bool IsStandalone() const = 0;  // desktop
  virtual bool IsMobile() const = 0;
};

class PlatformUtils final : public Implements<IPlatformUtils> {
 public:
  bool IsStandalone() const override { return !IsMobile(); }
  bool IsMobile() const override {
    const auto platform = Application::Platform();
    return platform == RuntimePlatform::Android || platform == RuntimePlatform::IPhone;
  }
};

}  // namespace game
