// Time in tests.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>

#include "framework/locators/global_services.h"
#include "framework/time/time_service.h"
#include "platform/core/container.h"

namespace game {

// Decides both clocks, in Unix milliseconds, while it lives. The global services are the time service and those given.
class FakeClock {
 public:
  // Neither clock moves by itself: a test writes these fields, and the next reading sees the new
  // value. Setting them apart imitates a device whose clock is wrong.
  std::int64_t device = 0;
  std::int64_t synchronized = 0;

  explicit FakeClock(std::int64_t now = 0, const std::function<void(ContainerBuilder&)>& addServices = {})
      : device(now), synchronized(now) {
    // The function captures this object and the time service points into it, which is why a clock
    // can't be copied.
    DeviceClock::Replace([this] { return FromEpochMilli(device); });
    ContainerBuilder builder;
    builder.RegisterInstance<ITimeService>(New<TimeService>(&synchronized));
    // Comes before `Build`, which needs the full set of registrations.
    if (addServices) addServices(builder);
    GlobalServices::Initialize(builder.Build());
  }
  ~FakeClock() {
    // The services go first, while the device clock still reads `device`; then the function that
    // captured this object is replaced.
    GlobalServices::Reset();
    DeviceClock::Replace({});
  }
  FakeClock(const FakeClock&) = delete;
  FakeClock& operator=(const FakeClock&) = delete;

 private:
  class TimeService final : public Implements<ITimeService> {
   public:
    explicit TimeService(const std::int64_t* now) : _now(now) {}
    DateTime GetCurrentUtcTime() override { return FromEpochMilli(*_now); }
    DateTime GetLocalTime() override { return GetCurrentUtcTime(); }
    void UpdateActualBootTime(std::int64_t) override {}
    void SynchronizeWithServerResponseTime(std::int64_t) override {}

   private:
    const std::int64_t* _now;
  };
};

}  // namespace game
