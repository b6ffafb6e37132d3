#pragma once

#include <cstdint>

namespace game {

// Backends tell a maintenance's end in milliseconds, some in seconds.
constexpr std::int64_t MaintenanceEndInMilliseconds(std::int64_t end) {
  constexpr std::int64_t kMostSeconds = 100'000'000'000;  // as milliseconds they lie in 1973
  return end < kMostSeconds ? end * 1000 : end;
}

}  // namespace game
