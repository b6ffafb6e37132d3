// Signing in to another company's service, by which players find their account again.
#pragma once

#include <string>

#include "platform/core/object.h"
#include "platform/tasks/task.h"
#include "protomodel/social/social.proto.h"

namespace game {

// The port of one such service. A client may have none.
class ISocialSignIn : public virtual Object {
 public:
  virtual protomodel::social::SocialNetworkType Network() const = 0;
  virtual bool IsSignedIn() const = 0;
  // Whether the player is signed in afterwards. A silent one asks him nothing.
  virtual Task<bool> SignIn(bool isSilent) = 0;
  virtual void SignOut() = 0;
  // The credential that the backend verifies. Each token is good for one login only, so each call gets a new one.
  virtual Task<protomodel::social::SocialNetwork> GetCredential() = 0;
};

}  // namespace game
