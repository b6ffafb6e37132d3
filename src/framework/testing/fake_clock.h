// Time in tests.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>

#include "framework/locators/global_services.h"
#include "framework/time/time_service.h"
#include "platform/core/container.h"

namespace game {

// Tells the time that stands somewhere else, in Unix milliseconds; the epoch when there is none.
class FakeTimeService final : public Implements<ITimeService> {
 public:
  explicit FakeTimeService(const std::int64_t* now = nullptr) : _now(now) {}
  DateTime GetCurrentUtcTime() override { return FromEpochMilli(_now ? *_now : 0); }
  DateTime GetLocalTime() override { return GetCurrentUtcTime(); }
  void UpdateActualBootTime(std::int64_t) override {}
  void SynchronizeWithServerResponseTime(std::int64_t) override {}

 private:
  const std::int64_t* _now;
};

// Decides both clocks, in Unix milliseconds, while it lives. The global services are the time service and those given.
class FakeClock {
 public:
  std::int64_t device = 0;
  std::int64_t synchronized = 0;

  explicit FakeClock(std::int64_t now = 0, const std::function<void(ContainerBuilder&)>& addServices = {})
      : device(now), synchronized(now) {
    DeviceClock::Replace([this] { return FromEpochMilli(device); });
    ContainerBuilder builder;
    builder.RegisterInstance<ITimeService>(New<FakeTimeService>(&synchronized));
    if (addServices) addServices(builder);
    GlobalServices::Initialize(builder.Build());
  }
  ~FakeClock() {
    GlobalServices::Reset();
    DeviceClock::Replace({});
  }
  FakeClock(const FakeClock&) = delete;
  FakeClock& operator=(const FakeClock&) = delete;
};

}  // namespace game
