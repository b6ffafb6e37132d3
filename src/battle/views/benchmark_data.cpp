/*
 * Hands each benchmark setting to the visitor under a fixed name, with the time sections described
 * by a Visit of their own.
 */
#include "battle/views/benchmark_data.h"

namespace game::views {

void BenchmarkData::TimeSection::Visit(Fields& fields) {
  fields("startSec", startSec);
  fields("durationSec", durationSec);
}

void BenchmarkData::Visit(Fields& fields) {
  fields("profilerEnable", profilerEnable);
  fields("profilerTimeSections", profilerTimeSections);
  fields("timelineCameraMovement", timelineCameraMovement);
  fields("timeline", timeline);
  fields("replay", replay);
}

}  // namespace game::views
