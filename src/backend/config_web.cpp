/*
 * Answers the backend's HTTP requests by taking a path apart piece by piece, and makes or reads
 * the identity that one of these answers hands out. Get asks Status for the state, so a request
 * gets a copy made under the lock like other callers. Identity and sections are read without that
 * lock.
 */
#include "backend/config_web.h"

#include <algorithm>
#include <cctype>

#include "framework/time/time_service.h"
#include "platform/core/guid.h"
#include "platform/core/json.h"
#include "platform/core/text.h"
#include "platform/storage/files.h"

namespace game {

void ConfigWeb::SetStatus(ServerStatus status) {
  const std::lock_guard lock(_mutex);
  _status = status;
}

ServerStatus ConfigWeb::Status() const {
  const std::lock_guard lock(_mutex);
  auto status = _status;
  // An end of 0 means that none is set. The mode changes in the copy alone; the stored status
  // keeps its own.
  const bool isOver = status.maintenanceEnds > 0 && status.maintenanceEnds <= ToEpochMilli(DeviceClock::UtcNow());
  if (isOver) status.mode = ServerStatus::Mode::Online;
  return status;
}

WebAnswer ConfigWeb::Get(std::string_view path) const {
  TakePart(path, '/');  // nothing stands before the first
  const auto kind = TakePart(path, '/');
  if (kind == "status") return {200, ToJson(Status())};
  if (kind == "identity")
    return _identity.empty() ? WebAnswer{500,
                                         "The file \"identity\" beside its accounts is damaged. Once it is whole, "
                                         "start the game again."}
                             : WebAnswer{200, _identity};
  TakePart(path, '/');  // the stage
  const std::string configId(TakePart(path, '/'));
  // What is left of the path by now is the hash.
  const auto* const section = kind == "configs" ? _sections.Find(configId, std::string(path)) : nullptr;
  return section ? WebAnswer{200, *section} : WebAnswer{404, ""};
}

std::string IdentityOfAccounts(const std::filesystem::path& folder) {
  const auto file = folder / "identity";
  std::filesystem::create_directories(folder);
  // Written only when absent, so a damaged file stays as it is and the check below turns it down.
  if (!exists(file)) ReplaceFile(file, NewGuid());
  const auto identity = ReadFile(file);
  const bool isWhole = identity.size() == NewGuid().size() && std::ranges::all_of(identity, [](unsigned char letter) {
                         return std::isxdigit(letter) || letter == '-';
                       });
  return isWhole ? identity : "";
}

}  // namespace game
