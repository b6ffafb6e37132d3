#pragma once

#include <cstdint>

#include "protomodel/player/profile.h"
#include "protomodel/player/profile_preview.h"

namespace game {

// The preview of a player, which others are shown.
protomodel::player::ProfilePreview PreviewOf(const protomodel::player::Profile& profile, std::int64_t now);

}  // namespace game
