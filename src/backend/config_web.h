// What clients ask the stand-in backend over HTTP.
#pragma once

#include <mutex>
#include <string>
#include <string_view>

#include "backend/game_content.h"
#include "net/server/frame_server.h"
#include "net/transport/server_status.h"

namespace game {

// "/status" is how the backend is, "/configs/STAGE/SECTION/HASH" a section of the configuration, in every stage the
// same. From any thread.
class ConfigWeb {
 public:
  explicit ConfigWeb(const ConfigSections& sections) : _sections(sections) {}

  void SetStatus(ServerStatus status);
  ServerStatus Status() const;
  WebAnswer Get(std::string_view path) const;

 private:
  const ConfigSections& _sections;
  mutable std::mutex _mutex;
  ServerStatus _status;
};

}  // namespace game
