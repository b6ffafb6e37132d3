// The instant at which quests and the shop change every day. Times are Unix milliseconds; the offset is counted from
// midnight UTC. At the instant itself the last refresh is still yesterday's, and the next one already tomorrow's.
#pragma once

#include <cstdint>

#include "protomodel/clock.h"

namespace game {

inline std::int64_t MidnightOf(std::int64_t time) {
  using protomodel::kDay;
  time = protomodel::InCalendar(time);
  return time - (time % kDay + kDay) % kDay;
}

inline std::int64_t LastDailyRefresh(std::int64_t now, std::int64_t offset) {
  const auto today = protomodel::EndOf(MidnightOf(now), offset);
  return today < now ? today : today - protomodel::kDay;
}

inline std::int64_t NextDailyRefresh(std::int64_t now, std::int64_t offset) {
  const auto today = protomodel::EndOf(MidnightOf(now), offset);
  return now < today ? today : today + protomodel::kDay;
}

}  // namespace game
