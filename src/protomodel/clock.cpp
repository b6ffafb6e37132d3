/*
 * Tells the time in Unix milliseconds, from the time service or the device, unless a StoppedClock
 * holds it for the current thread.
 */
#include "protomodel/clock.h"

#include <algorithm>
#include <utility>

#include "framework/locators/global_services.h"
#include "framework/time/time_service.h"

namespace protomodel {

namespace {

thread_local std::optional<std::int64_t> s_stoppedAt;

}  // namespace

// Keeps the earlier moment, so that clocks can be nested. They must end in the reverse order of
// their making.
StoppedClock::StoppedClock(std::int64_t now) : _before(std::exchange(s_stoppedAt, now)) {}
StoppedClock::~StoppedClock() { s_stoppedAt = _before; }
bool StoppedClock::IsStopped() { return s_stoppedAt.has_value(); }

std::int64_t SynchronizedNow() {
  if (s_stoppedAt) return *s_stoppedAt;
  return game::ToEpochMilli(game::GlobalServices::Get<game::ITimeService>()->GetCurrentUtcTime());
}

std::int64_t DeviceNow() { return s_stoppedAt ? *s_stoppedAt : game::ToEpochMilli(game::DeviceClock::UtcNow()); }

std::int64_t InCalendar(std::int64_t time) {
  constexpr std::int64_t kYear1 = -62'135'596'800'000;
  constexpr std::int64_t kYear10000 = 253'402'300'800'000;
  return std::clamp(time, kYear1, kYear10000);
}

// Both parts are limited, but not the sum, which may lie beyond the calendar. It stays below about
// 507 trillion, far from overflow.
std::int64_t EndOf(std::int64_t start, std::int64_t length) { return InCalendar(start) + InCalendar(length); }

}  // namespace protomodel
