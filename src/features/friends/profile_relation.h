#pragma once

#include <string>

#include "platform/tasks/task.h"
#include "ui/routes/social.h"

namespace game::friends {

// How the shown player stands to the player, and so what his profile offers.
struct ProfileRelation {
  using Add = Task<bool> (*)(std::string id);

  Add addToFriends = nullptr;  // with a button for it; tells the player of the outcome
  FriendsPopupState afterAdding{};
  bool canRemove = false;
  bool canTeamUp = false;
  bool isInvited = false;
  bool isBot = false;  // without a tag, and always online

  static const ProfileRelation& Of(FriendsPopupState state, protomodel::player::PlayerStatus status);
};

}  // namespace game::friends
