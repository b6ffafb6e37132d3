// The system's protected store for secrets.
#pragma once

#include <functional>
#include <optional>
#include <string>

namespace game {

// One text for each place. Both functions may keep their thread waiting while the system asks the player for a
// password, and raise an error when the store can't be reached.
struct Keyring {
  std::function<std::optional<std::string>(const std::string& place)> load;  // nullopt also when it stays locked
  std::function<void(const std::string& place, const std::string& text)> store;
};

Keyring SystemKeyring();

}  // namespace game
