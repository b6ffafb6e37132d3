// The network of remote assets, as the stand-in has it.
#pragma once

#include <filesystem>
#include <string_view>

#include "net/server/frame_server.h"

namespace game {

// Answers "/assets/PRODUCT/BRANCH/VERSION/PLATFORM/FILE" with the folder's file, whatever the client's build is.
WebAnswer GetRemoteAsset(const std::filesystem::path& folder, std::string_view path);

}  // namespace game
