// Small files that are read and written as a whole. Failures are a FileException that names the file.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>

#include "platform/core/errors.h"

namespace game {

class FileException : public Exception {
  using Exception::Exception;
};

std::string ReadFile(const std::filesystem::path& file, std::int64_t from = 0);

// Replaces the content in one step: whatever happens meanwhile, the file holds the old or the new one, and once this
// returns the new one is on the disk. Of several writers at a time the last one counts. Only the user can read it.
void ReplaceFile(const std::filesystem::path& file, std::string_view content);

// A file that isn't there is no failure.
void DeleteFile(const std::filesystem::path& file);

}  // namespace game
