#include "protomodel/clock.h"

#include <algorithm>

#include "framework/locators/global_services.h"
#include "framework/time/time_service.h"

namespace protomodel {

std::int64_t SynchronizedNow() {
  return game::ToEpochMilli(game::GlobalServices::Get<game::ITimeService>()->GetCurrentUtcTime());
}

std::int64_t DeviceNow() { return game::ToEpochMilli(game::DeviceClock::UtcNow()); }

std::int64_t InCalendar(std::int64_t time) {
  constexpr std::int64_t kYear1 = -62'135'596'800'000;
  constexpr std::int64_t kYear10000 = 253'402'300'800'000;
  return std::clamp(time, kYear1, kYear10000);
}

std::int64_t EndOf(std::int64_t start, std::int64_t length) { return InCalendar(start) + InCalendar(length); }

}  // namespace protomodel
