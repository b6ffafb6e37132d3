// A folder that lasts as long as its object, for tests.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>

namespace game {

class TemporaryFolder {
 public:
  TemporaryFolder() {
    auto name = (std::filesystem::temp_directory_path() / "game.XXXXXX").string();
    if (!mkdtemp(name.data())) std::abort();
    _path = name;
  }
  TemporaryFolder(const TemporaryFolder&) = delete;
  ~TemporaryFolder() { std::filesystem::remove_all(_path); }

  const std::filesystem::path& Path() const { return _path; }

 private:
  std::filesystem::path _path;
};

}  // namespace game
