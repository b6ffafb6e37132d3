// The player's accounts with other companies, and the one of them that his account here is bound to.
#pragma once

#include <optional>

#include "platform/tasks/task.h"
#include "protomodel/social/social.proto.h"

namespace game {
class Resolver;
}

namespace game::login {

using protomodel::social::SocialNetwork;
using protomodel::social::SocialNetworkType;

class SocialAccountUtils {
 public:
  static std::optional<SocialNetworkType> BoundNetworkType();
  static void UpdateBoundNetwork(const SocialNetwork& network);  // one without an id stands for none

  static bool IsAvailable(SocialNetworkType network);
  static bool IsAnyAvailable();  // none where the backend is shared
  // Silent, it takes the account that is signed in already; otherwise that one is signed out first.
  static Task<bool> Authenticate(SocialNetworkType network, bool isSilent);
  static void LogOut(SocialNetworkType network);
  static Task<SocialNetwork> GetCredential(SocialNetworkType network);
};

// The steps of start-up. On a phone without an account the player chooses how to get one.
Task<> SignInToSocialNetworks(Resolver& services);
Task<> OfferSocialNetworks(Resolver& services);  // to the login that follows

}  // namespace game::login
