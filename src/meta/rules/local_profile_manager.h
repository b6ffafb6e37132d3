// Profiles of players whom no backend holds, such as bots.
#pragma once

#include "meta/rules/messages.h"

namespace game {

class LocalProfileManager {
 public:
  // Makes the profile of a brand-new player: the default cards in every deck preset of their nation, the default
  // generals, avatars and frames, and the initial items. No deck has a general yet.
  static Profile CreateProfile(const Config& config);
};

}  // namespace game
