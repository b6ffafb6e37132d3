#include "backend/config_web.h"

#include <sstream>

#include "platform/core/guid.h"
#include "platform/core/json.h"
#include "platform/storage/files.h"

namespace game {

void ConfigWeb::SetStatus(ServerStatus status) {
  const std::lock_guard lock(_mutex);
  _status = status;
}

ServerStatus ConfigWeb::Status() const {
  const std::lock_guard lock(_mutex);
  return _status;
}

WebAnswer ConfigWeb::Get(std::string_view path) const {
  std::istringstream parts{std::string(path)};
  std::string root, kind, stage, configId, hash;
  std::getline(parts, root, '/');
  std::getline(parts, kind, '/');
  std::getline(parts, stage, '/');
  std::getline(parts, configId, '/');
  std::getline(parts, hash);
  if (kind == "status") return {200, ToJson(Status())};
  if (kind == "identity") return {200, _identity};
  const auto* const section = kind == "configs" ? _sections.Find(configId, hash) : nullptr;
  return section ? WebAnswer{200, *section} : WebAnswer{404, ""};
}

std::string IdentityOfAccounts(const std::filesystem::path& folder) {
  const auto file = folder / "identity";
  std::filesystem::create_directories(folder);
  if (!exists(file)) ReplaceFile(file, NewGuid());
  return ReadFile(file);
}

}  // namespace game
