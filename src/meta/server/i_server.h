// The backend as the meta-game sees it.
#pragma once

#include <functional>
#include <memory>

#include "net/transport/rpc_client.h"
#include "platform/core/cancellation.h"
#include "platform/core/object.h"
#include "platform/tasks/task.h"

namespace protomodel::config {
struct Config;
}
namespace protomodel::player {
struct ClientInfo;
struct Profile;
}  // namespace protomodel::player

namespace game {

// Changes what the profile keeps for the client: settings, tutorials, what was shown.
using ClientInfoEdit = std::function<void(protomodel::player::ClientInfo& clientInfo)>;

// Answers the requests of all operations, and owns the player's profile and the configuration.
class IServer : public virtual Object {
 public:
  // Null before the first login. Responses replace the whole object, so code that waits keeps the old one.
  virtual std::shared_ptr<protomodel::player::Profile> Profile() const = 0;
  virtual std::shared_ptr<protomodel::config::Config> Config() const = 0;

  // When the outcome of a request with a key stays unknown, the profile has been fetched anew when the task ends.
  virtual Task<RpcResult<void>> Send(RpcRequest request, int retries) = 0;

  // Takes over the profile that a response carries; null changes nothing. What belongs to the client stays, unless this
  // is the first profile since the start or since ResetFetchedProfileState.
  virtual void ApplyServerProfile(std::shared_ptr<protomodel::player::Profile> profile) = 0;

  // Edits at once; the backend learns of it with the next save, for which ModifyClientInfoAsync waits. That wait
  // doesn't fail.
  virtual void ModifyClientInfo(const ClientInfoEdit& action) = 0;
  virtual Task<> ModifyClientInfoAsync(ClientInfoEdit action, CancellationToken token) = 0;
  // Sends what has been edited without waiting for the next save. It tries once.
  virtual Task<> SavePendingEdits() = 0;

  // The next login may be that of another account: gives up the calls and edits that still wait.
  virtual void ResetFetchedProfileState() = 0;
};

}  // namespace game
