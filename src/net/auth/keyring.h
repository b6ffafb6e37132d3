// The system's protected store for secrets.
#pragma once

#include <functional>
#include <string>

namespace game {

// One text for each place, empty at first. Both functions may keep their thread waiting while the system asks the
// player for a password, and raise an error when the store stays locked or can't be reached.
struct Keyring {
  std::function<std::string(const std::string& place)> load;
  std::function<void(const std::string& place, const std::string& text)> store;
};

Keyring SystemKeyring();

// Once the player has closed the system's question for a password, it comes again only after this.
void AskForKeyringAgain();

// For a program that ends: what is being stored in an open keyring still gets there, but nothing waits for the player.
void StopWaitingForKeyring();

}  // namespace game
