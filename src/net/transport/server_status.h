// The backend's status, which is known before one connects to it.
#pragma once

#include <cstdint>

#include "platform/core/fields.h"

namespace game {

struct ServerStatus {
  enum class Mode : std::uint8_t { Online, Maintenance };

  Mode mode = Mode::Online;
  std::int64_t maintenanceEnds = 0;  // Unix milliseconds
  bool cdnConfigsDisabled = false;   // the content network has no usable configuration

  void Visit(Fields& fields) {
    fields("mode", mode);
    fields("maintenanceEnds", maintenanceEnds);
    fields("cdnConfigsDisabled", cdnConfigsDisabled);
  }
};

}  // namespace game
