/*
 * Turns the backend's answers to friend, team and custom match invitations into the popup that the
 * player sees. The type of the result picks the overload, so a caller passes the answer on as it
 * came. The cases all return and no switch has a default, so control gets past a switch only with
 * a value that has no case, and RaiseUnknown then throws.
 */
#include "ui/routes/invitation_results.h"

#include "platform/core/errors.h"
#include "platform/core/format.h"

namespace game {
namespace {

// A template, because each answer has an enumeration of its own. As it never returns, the
// functions that end with it need no value after their switch.
template <class Result>
[[noreturn]] void RaiseUnknown(Result result) {
  // The number is all that can be told of a value without a case: 42 gives "result: 42".
  throw ArgumentOutOfRangeException(Format("result: {0}", static_cast<int>(result)));
}

}  // namespace

WarningPopupType WarningFor(rpc::SendFriendInviteResponse::Result result) {
  using enum rpc::SendFriendInviteResponse::Result;
  switch (result) {
    case Failed: return WarningPopupType::UniversalError;
    case FriendsLimitReached: return WarningPopupType::YouHaveTooManyFriends;
    case AlreadyInvited: return WarningPopupType::YouAlreadySentFriendInvite;
    case AlreadyAdded: return WarningPopupType::AlreadyFriends;
    // Only here does success have a popup; the other overloads answer it with None.
    case Success: return WarningPopupType::InviteSent;
  }
  RaiseUnknown(result);
}

WarningPopupType WarningFor(rpc::ApplyFriendInviteResponse::Result result) {
  using enum rpc::ApplyFriendInviteResponse::Result;
  switch (result) {
    case Failed:
    // An invitation that is gone is told like a general failure, while a missing player has a
    // popup of his own.
    case InviteDoesntExist: return WarningPopupType::UniversalError;
    case PlayerDoesntExist: return WarningPopupType::IdNotFounds;
    case AlreadyFriends: return WarningPopupType::AlreadyFriends;
    case FriendsListFull: return WarningPopupType::YouHaveTooManyFriends;
    case Success: return WarningPopupType::None;
  }
  RaiseUnknown(result);
}

WarningPopupType WarningFor(rpc::SendTeamInviteResponse::Result result) {
  using enum rpc::SendTeamInviteResponse::Result;
  switch (result) {
    case Failed: return WarningPopupType::UniversalError;
    case AlreadyInvited:
    case SenderHasDifferentLobby:
    // Three answers share this popup, so a caller that must tell them apart has to look at the
    // result itself.
    case SenderAlreadyInLobby: return WarningPopupType::TeamInvitationReceiverAlreadyInvited;
    case InMatch:
    case ReceiverInSearch: return WarningPopupType::TeamInvitationReceiverIsInMatch;
    case ReceiverOffline:
    case IncorrectSenderOnlineStatus: return WarningPopupType::TeamInvitationReceiverOffline;
    case Success: return WarningPopupType::None;
    case MismatchedSimVersion: return WarningPopupType::MismatchedSimVersion;
  }
  RaiseUnknown(result);
}

WarningPopupType WarningFor(rpc::ApplyTeamInviteResponse::Result result) {
  using enum rpc::ApplyTeamInviteResponse::Result;
  switch (result) {
    case Failed:
    case LobbyIsFull:
    case IncorrectLobbyStatus: return WarningPopupType::UniversalError;
    case AlreadyInLobby:
    case AlreadyInDifferentLobby: return WarningPopupType::YouAreInTeam;
    // Not to be confused with IncorrectLobbyStatus above, which ends in the general error.
    case IncorrectStatus: return WarningPopupType::YouAreInMatch;
    case Success: return WarningPopupType::None;
  }
  RaiseUnknown(result);
}

WarningPopupType WarningFor(rpc::SendCustomMatchInviteResponse::Result result) {
  using enum rpc::SendCustomMatchInviteResponse::Result;
  switch (result) {
    case Failed: return WarningPopupType::UniversalError;
    case Success: return WarningPopupType::None;
    case ReceiverInSearch:
    // The popups are those of team invitations, so a change to their words shows in both places.
    case ReceiverInMatch: return WarningPopupType::TeamInvitationReceiverIsInMatch;
    case ReceiverOffline: return WarningPopupType::TeamInvitationReceiverOffline;
    case MismatchedSimVersion: return WarningPopupType::MismatchedSimVersion;
  }
  RaiseUnknown(result);
}

}  // namespace game
