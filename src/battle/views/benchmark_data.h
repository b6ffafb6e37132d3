#pragma once

#include <vector>

#include "platform/assets/asset_types.h"

namespace game::views {

// What a benchmark of a recorded battle measures, and what the camera does meanwhile.
struct BenchmarkData {
  struct TimeSection {
    float startSec = 0;
    float durationSec = 0;
    void Visit(Fields& fields);
  };

  bool profilerEnable = false;
  std::vector<TimeSection> profilerTimeSections;
  bool timelineCameraMovement = false;
  Ref<TextAsset> timeline;
  Ref<TextAsset> replay;

  void Visit(Fields& fields);
};

}  // namespace game::views
