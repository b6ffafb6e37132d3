// Which family of devices this build is for.
#pragma once

#include "platform/core/object.h"

namespace game {

class IPlatformUtils : public virtual Object {
 public:
  virtual bool IsStandalone() const = 0;  // desktop
  virtual bool IsMobile() const = 0;
};

class PlatformUtils final : public Implements<IPlatformUtils> {
 public:
  bool IsStandalone() const override { return !IsMobile(); }
#ifdef __ANDROID__
  bool IsMobile() const override { return true; }
#else
  bool IsMobile() const override { return false; }
#endif
};

}  // namespace game
