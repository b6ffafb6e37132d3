// Files with diagnostic dumps, which are named by their time and deleted when they are old.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>

namespace game {

struct DumpWriter {
  std::filesystem::path directoryPath;
  std::string prefix;
  std::string extension;  // without the dot

  // A second dump within one second replaces the first. A failure is logged; the path is set all the same.
  bool TryWriteData(std::string_view content, std::filesystem::path& generatedPath) const;
};

struct DumpChecker {
  std::filesystem::path directoryPath;
  std::int64_t lifetimeSeconds = 0;

  bool TryCreateFolderIfNotExist() const { return std::filesystem::create_directories(directoryPath); }
  void ClearOldFiles() const;
};

}  // namespace game
