#pragma once

#include <set>

#include "meta/server/of_player.h"
#include "meta/server/operations/results.h"
#include "ui/routes/friends.h"

namespace game::friends {

// Sends invitations to friends, and knows who has one already.
class FriendsController final : public Implements<IFriendsController> {
 public:
  FriendsController() = default;

  void Clear() override;
  void AddIdToCached(const std::string& id) override;
  Task<bool> SendInviteToFriends(std::string id, std::string invitationType) override;
  bool CanSendInvite(const protomodel::player::Profile& sender, const std::string& id) override;
  bool IsInvitedToFriendsCached(const std::string& id) override;
  Task<bool> IsInvitedToFriends(std::string id) override;
  bool IsPlayersFriends(const protomodel::player::Profile& first, const std::string& secondId) override;
  Task<> UpdateOutgoingInvites() override;

 private:
  OfPlayer<std::set<std::string>> _invitedToFriendsPlayerIds;  // from this device
  OfPlayer<std::set<std::string>> _outgoingInvites;            // as the backend last said
};

}  // namespace game::friends
