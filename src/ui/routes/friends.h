// Inviting, viewing and reporting a player whom one has met in a battle.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "platform/core/object.h"
#include "platform/tasks/task.h"

namespace protomodel::player {
enum class PlayerStatus : std::int32_t;
struct Profile;
}  // namespace protomodel::player

namespace game {

class IFriendsController : public virtual Object {
 public:
  virtual void Clear() = 0;  // forgets the ids that were added to the cache
  virtual void AddIdToCached(const std::string& id) = 0;
  // Tells the player of the outcome. The type names the place for analytics.
  virtual Task<bool> SendInviteToFriends(std::string id, std::string invitationType) = 0;
  virtual bool CanSendInvite(const protomodel::player::Profile& sender, const std::string& id) = 0;
  virtual bool IsInvitedToFriendsCached(const std::string& id) = 0;
  virtual Task<bool> IsInvitedToFriends(std::string id) = 0;  // asks the backend
  virtual bool IsPlayersFriends(const protomodel::player::Profile& first, const std::string& secondId) = 0;
  virtual Task<> UpdateOutgoingInvites() = 0;
};

}  // namespace game
