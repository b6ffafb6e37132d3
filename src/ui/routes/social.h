// Friends, their invitations and their windows, as other screens know them.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "meta/events/meta_events.h"
#include "platform/core/cancellation.h"
#include "platform/core/event.h"
#include "platform/tasks/task.h"
#include "protomodel/player/profile.h"
#include "protomodel/player/profile_preview.h"

namespace game {

enum class WarningPopupType : std::uint8_t {
  IDCopied,
  InviteSent,
  YouHaveTooManyFriends,
  PlayerHaveTooManyFriends,
  IdNotFounds,
  AllyLeftTheGroup,
  AllyCancelSearch,
  TeamInvitationReceiverAlreadyInvited,
  TeamInvitationReceiverIsInMatch,
  TeamInvitationReceiverOffline,
  UniversalError,
  AlreadyFriends,
  YouAreInTeam,
  YouAreInMatch,
  YouAlreadySentFriendInvite,
  PlayerDeclinedTeamInvitation,
  PlayerDeletedFromFriendList,
  MismatchedSimVersion,
  None,
};

struct RecommendedPlayer {
  std::shared_ptr<const protomodel::player::ProfilePreview> profile;  // null when there is no recommendation
  bool isFriend = false;
};

class IFriendsListCacher : public virtual Object {
 public:
  Event<> FriendsStatusUpdated;   // statuses have come from the backend
  Event<> FriendProfilesUpdated;  // all has

  virtual Task<> RefreshFriends() = 0;
  virtual RecommendedPlayer GetRecommendedPlayer() = 0;
  virtual int OnlineFriendsCount() = 0;
};

// The overlay in which invitations appear.
class ISocialInvitations : public virtual Object {
 public:
  Event<const CustomMatchInviteReceived&> OnCustomMatchInviteApplied;
};

// Keeps invitations from appearing above a screen that they would disturb.
class ISocialWidgetsInviteMuter : public virtual Object {
 public:
  virtual bool IsIncomingInvitesMuted() const = 0;
  virtual void SetIncomingInviteMuteness(bool isMute) = 0;
};

// Opens the window of another player who is known by his id alone, behind the waiting screen.
class IPlayerProfileOpener : public virtual Object {
 public:
  // Whether the window was opened: not while another one is being opened, and not for the own player.
  virtual Task<bool> OpenProfile(std::string profileId, CancellationToken token) = 0;
};

enum class FriendsPopupState : std::uint8_t {
  NotFriend,
  InviteSend,
  Friend,
  InviteSendToMe,
  RecentlyPlayed,
  GameOverWindowFriendProfile,
  Bot,
  InvitedBot,
  AllBlocked,
};

struct ProfileWindowModel {
  std::shared_ptr<protomodel::player::Profile> Profile;
  FriendsPopupState State{};
  protomodel::player::PlayerStatus PlayerStatus{};
  int OverrideSortingValue = 0;     // 0 leaves the window its own order
  std::function<void()> OnInvited;  // The player has been invited there to become a friend.
};

class ISocialWindows : public virtual Object {
 public:
  virtual Task<> OpenFriendsHub() = 0;
  virtual Task<> OpenOwnProfile() = 0;
  virtual Task<> OpenProfile(ProfileWindowModel model) = 0;
  virtual Task<> OpenReport(std::string playerId, std::function<void()> onReported) = 0;
  virtual Task<> ShowWarning(WarningPopupType type) = 0;
};

}  // namespace game
