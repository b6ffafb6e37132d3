// For tests.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>

#include "framework/locators/global_services.h"
#include "framework/time/time_service.h"
#include "platform/core/container.h"

namespace protomodel {

// Decides both clocks, in Unix milliseconds, while it lives. The global services are the time service and those given.
class FakeClock {
 public:
  // Both may be changed at any time; the clocks read them anew at each call.
  std::int64_t device = 0;
  std::int64_t synchronized = 0;

  explicit FakeClock(std::int64_t now = 0, const std::function<void(game::ContainerBuilder&)>& addServices = {})
      : device(now), synchronized(now) {
    // The clock and the time service keep pointers into this object, which is why it can't be
    // copied and has to outlive their use.
    game::DeviceClock::Replace([this] { return game::FromEpochMilli(device); });
    game::ContainerBuilder builder;
    builder.RegisterInstance<game::ITimeService>(game::New<TimeService>(&synchronized));
    // Runs after the time service is registered and before the container is built.
    if (addServices) addServices(builder);
    game::GlobalServices::Initialize(builder.Build());
  }
  ~FakeClock() {
    // The services go first, while the times they point to still exist.
    game::GlobalServices::Reset();
    game::DeviceClock::Replace({});
  }
  FakeClock(const FakeClock&) = delete;
  FakeClock& operator=(const FakeClock&) = delete;

 private:
  class TimeService final : public game::Implements<game::ITimeService> {
   public:
    explicit TimeService(const std::int64_t* now) : _now(now) {}
    game::DateTime GetCurrentUtcTime() override { return game::FromEpochMilli(*_now); }
    game::DateTime GetLocalTime() override { return GetCurrentUtcTime(); }
    // Both updates are ignored, so that code under test can't move the time by itself.
    void UpdateActualBootTime(std::int64_t) override {}
    void SynchronizeWithServerResponseTime(std::int64_t) override {}

   private:
    const std::int64_t* _now;
  };
};

}  // namespace protomodel
