// Keys of the local settings that belong to the player who is logged in and not to the device: what he has seen, or
// which map he has chosen.
//
//   PlayerPrefs::SetInt(KeyOfPlayer("OfferShown"), 1);
//
// The device's first player has the plain keys, and every later one has keys of his own. Main thread only.
#pragma once

#include <string>

namespace game {

std::string KeyOfPlayer(const std::string& key);  // until a login, of the one who was logged in last
void SetPlayerOfKeys(const std::string& id);      // at each login as another player

}  // namespace game
