// Configurations without a backend, for developers.
#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace protomodel::config {
struct Config;
}

namespace game {

// Has a program of its own, "ConfigParser", make a configuration from its source. The program lies in a subfolder for
// each system - "linux", "windows" and "darwin" - of the folder in which the files pass to and fro. One call at a time.
class ConfigCreator {
 public:
  using Config = protomodel::config::Config;

  explicit ConfigCreator(std::filesystem::path parserDirectory) : _parserDirectory(std::move(parserDirectory)) {}

  // Null after a failure, which the console tells about.
  std::shared_ptr<Config> CreateFromText(std::string_view json, bool insensitive) const;
  std::shared_ptr<Config> CreateFromKey(const std::string& spreadsheetKey) const;

  // Only the settings sections that everyone relies on, without content.
  static Config CreateEmpty();

  // Waits until the program has ended, and says whether it was content. Its lines go to the console.
  bool RunParserProcess(const std::vector<std::string>& arguments) const;

  // The last configuration that was made.
  void CopyConfigTo(const std::filesystem::path& destination) const;

 private:
  std::shared_ptr<Config> Create(const std::function<void()>& writeSource, std::vector<std::string> arguments) const;

  const std::filesystem::path _parserDirectory;
};

}  // namespace game
