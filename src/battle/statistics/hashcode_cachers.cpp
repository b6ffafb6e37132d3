/*
 * Looks up ids by their hashes in a table that is rebuilt when the configuration object changes.
 */
#include "battle/statistics/hashcode_cachers.h"

namespace game::statistics {

std::optional<std::string> BaseHashCodeToStringCacher::TryGetStringByHashCode(std::int32_t hashcode) {
  if (hashcode == 0) return "";
  // While there is no configuration, the former table goes on answering.
  if (auto config = _getConfig(); config && config != _config) {
    _cache = ListIds(*config);
    _config = std::move(config);
  }
  const auto found = _cache.find(hashcode);
  return found == _cache.end() ? std::nullopt : std::optional(found->second);
}

}  // namespace game::statistics
