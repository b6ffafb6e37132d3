// The stand-in backend's HTTP server.
#pragma once

#include <filesystem>
#include <mutex>
#include <string>
#include <string_view>
#include <utility>

#include "backend/game_content.h"
#include "net/server/frame_server.h"
#include "net/transport/server_status.h"

namespace game {

// "/status" is how the backend is, "/identity" who it is, "/configs/STAGE/SECTION/HASH" a section of the configuration,
// in every stage the same. Its status may be asked for and set from any thread; the sections are guarded by their
// owner.
class ConfigWeb {
 public:
  explicit ConfigWeb(const ConfigSections& sections, std::string identity = {})
      : _sections(sections), _identity(std::move(identity)) {}

  void SetStatus(ServerStatus status);  // a maintenance ends by itself at its time
  ServerStatus Status() const;
  WebAnswer Get(std::string_view path) const;

 private:
  const ConfigSections& _sections;
  const std::string _identity;
  mutable std::mutex _mutex;
  ServerStatus _status;
};

// The name by which clients tell these accounts from those of another stand-in. It is made once and lies beside them.
// Empty when that file is damaged: another name would cost the players their accounts.
std::string IdentityOfAccounts(const std::filesystem::path& folder);

}  // namespace game
