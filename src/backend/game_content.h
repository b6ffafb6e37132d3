// The game's configuration as the stand-in backend has it: data that people edit.
#pragma once

#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "protomodel/config/config.h"
#include "protomodel/runtime/map.h"
#include "protomodel/runtime/string.h"

namespace protomodel::rpc {
struct GetConfigRequest;
struct GetConfigResponse;
}  // namespace protomodel::rpc

namespace game {

using protomodel::config::Config;

// "content/backend" of the sources that this was built from.
std::filesystem::path GameContentFolder();

// Reads all files "*.json" of the folder. Each holds some of the configuration's sections, with the schema's names. An
// entry without an id has its key for one, and without a window of availability it is always there. An error names the
// file.
Config LoadGameContent(const std::filesystem::path& folder = GameContentFolder());

// The seasons of the pass take turns for ever: each that is over is moved by whole rounds, to its next time. Says
// whether any was.
bool MoveSeasons(Config& config, std::int64_t now);

// The configuration as clients get it: section by section, under hashes that follow from the content.
class ConfigSections {
 public:
  explicit ConfigSections(const Config& config, bool hasOtherHabits = false);

  // By section id, as a login lists them. What is empty isn't listed, unless the backend has other habits.
  const protomodel::Map<std::string, protomodel::String>& Hashes() const { return _hashes; }

  // The message with this section alone; null for another hash than the current one.
  const std::string* Find(const std::string& configId, const std::string& hash) const;

  // The sections that the client doesn't have.
  protomodel::rpc::GetConfigResponse Answer(const protomodel::rpc::GetConfigRequest& request) const;

 private:
  protomodel::Map<std::string, protomodel::String> _hashes;
  std::map<std::string, std::string> _messages;  // by section id
};

}  // namespace game
