/*
 * Compares two settings, the first and the present player, and adds the present id to a key where
 * they differ: Map becomes Map_9 for a later player 9. Before any login both are missing and read
 * alike, so keys stay plain.
 */
#include "platform/storage/player_keys.h"

#include "platform/storage/player_prefs.h"

namespace game {
namespace {

constexpr auto kFirstPlayer = "FirstPlayer";
constexpr auto kPresentPlayer = "PresentPlayer";

}  // namespace

std::string KeyOfPlayer(const std::string& key) {
  const auto player = PlayerPrefs::GetString(kPresentPlayer);
  return player == PlayerPrefs::GetString(kFirstPlayer) ? key : key + "_" + player;
}

void SetPlayerOfKeys(const std::string& id) {
  if (!PlayerPrefs::HasKey(kFirstPlayer)) PlayerPrefs::SetString(kFirstPlayer, id);
  PlayerPrefs::SetString(kPresentPlayer, id);
}

}  // namespace game
