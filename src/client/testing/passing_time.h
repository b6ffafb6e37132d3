// Time that passes while a journey runs, for the client and the backend at once:
//
//   _time.Begin();
//   Start({.services = [this](auto& builder) { builder.RegisterInstance(_time.Device()); }});
//   _time.Pass(24h);
#pragma once

#include <atomic>
#include <chrono>
#include <memory>

#include "framework/services/device_info.h"
#include "platform/core/date_time.h"

namespace game {

class PassingTime {
 public:
  // Before each start, because a journey's end sets the clock back.
  void Begin() {
    _passed = std::chrono::hours::zero();
    DeviceClock::Replace([this] { return DeviceClock::UtcNow() + _passed.load(); });
  }
  void Pass(std::chrono::hours time) { _passed = _passed.load() + time; }
  std::chrono::hours Passed() const { return _passed; }

  // The client follows a sudden change of the clock only when the device's uptime tells the same.
  std::shared_ptr<IDeviceInfo> Device() const { return New<AgingDevice>(_passed); }

 private:
  using Passing = std::atomic<std::chrono::hours>;  // The backend's threads read the clock, too.

  class AgingDevice final : public StandaloneDeviceInfo {
   public:
    explicit AgingDevice(const Passing& passed) : _passed(passed) {}
    std::int64_t GetSystemUptime() override {
      return StandaloneDeviceInfo::GetSystemUptime() + std::chrono::milliseconds(_passed.load()).count();
    }

   private:
    const Passing& _passed;
  };

  Passing _passed{};
};

}  // namespace game
