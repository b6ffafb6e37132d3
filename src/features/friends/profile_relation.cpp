/*
 * Translates the state of a friends popup into a fixed record of what the profile offers: how to
 * invite, which state follows, and whether the player can be removed or teamed up with. The
 * records are constants of this file and Of returns references to them, so nothing is built per
 * call. A record carries its way of inviting as a function pointer, so whoever uses it needn't
 * tell a person from a bot.
 */
#include "features/friends/profile_relation.h"

#include "features/friends/warning_popup.h"
#include "framework/locators/global_services.h"
#include "platform/core/format.h"
#include "protomodel/player/profile.proto.h"
#include "ui/routes/friends.h"

namespace game::friends {
namespace {

using protomodel::player::PlayerStatus;

Task<bool> Invite(std::string id) {
  return GlobalServices::Get<IFriendsController>()->SendInviteToFriends(std::move(id), "search");
}

// Differs from Invite only in the source that is sent along.
Task<bool> InviteRecommended(std::string id) {
  return GlobalServices::Get<IFriendsController>()->SendInviteToFriends(std::move(id), "recommendation");
}

// A bot can't be invited; the player sees what he would see with a person.
Task<bool> InviteBot(std::string id) {
  // No invitation is sent: the id is cached, the usual popup is awaited, and the result is
  // success.
  GlobalServices::Get<IFriendsController>()->AddIdToCached(id);
  co_await WarningPopup::Show(WarningPopupType::InviteSent);
  co_return true;
}

const ProfileRelation kNone;
const ProfileRelation kNotFriend{.addToFriends = Invite, .afterAdding = FriendsPopupState::InviteSend};
const ProfileRelation kRecentlyPlayed{.addToFriends = InviteRecommended, .afterAdding = FriendsPopupState::InviteSend};
const ProfileRelation kInvited{.isInvited = true};
const ProfileRelation kOnlineFriend{.canRemove = true, .canTeamUp = true};
const ProfileRelation kOfflineFriend{.canRemove = true};
const ProfileRelation kBot{.addToFriends = InviteBot, .afterAdding = FriendsPopupState::InvitedBot, .isBot = true};
const ProfileRelation kInvitedBot{.isInvited = true, .isBot = true};

}  // namespace

// The status counts only for a friend. One who is Busy or in a match gets the same record as an
// offline one: he can be removed but not teamed up with.
const ProfileRelation& ProfileRelation::Of(FriendsPopupState state, PlayerStatus status) {
  switch (state) {
    case FriendsPopupState::NotFriend: return kNotFriend;
    case FriendsPopupState::InviteSend: return kInvited;
    case FriendsPopupState::Friend:
      return status == PlayerStatus::Online || status == PlayerStatus::Searching ? kOnlineFriend : kOfflineFriend;
    case FriendsPopupState::RecentlyPlayed: return kRecentlyPlayed;
    case FriendsPopupState::GameOverWindowFriendProfile: return kOfflineFriend;
    case FriendsPopupState::Bot: return kBot;
    case FriendsPopupState::InvitedBot: return kInvitedBot;
    case FriendsPopupState::InviteSendToMe:  // his row has the buttons
    case FriendsPopupState::AllBlocked: return kNone;
  }
  // The switch has no default, so a value that no case names ends here instead of passing as some
  // relation.
  throw ArgumentOutOfRangeException(Format("state: {0}", static_cast<int>(state)));
}

}  // namespace game::friends
