/*
 * Fills the main menu's header and keeps its two signs about friends, the badge with the number of
 * invitations and the flag for new friends. The number comes from the backend, and answered
 * invitations or a visit to the friends change it locally in between. Clicks on the avatar and the
 * friends button only raise events, and the owner of the header decides what opens.
 */
#include "features/lobby/main_menu/main_menu.h"

#include <algorithm>

#include "meta/server/meta_server.h"
#include "platform/animation/animator.h"
#include "platform/input/touches.h"
#include "protomodel/player/profile.h"
#include "ui/profile/player_portrait_controller.h"
#include "ui/screens/screen_events.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/image_view.h"
#include "ui/widgets/text_view.h"
#include "ui/windows/ui_service.h"

namespace game::lobby {
namespace {

// With friends 1, 2 and 3, of whom 1 and 2 have been shown, this is true; without friends it is
// false.
bool HasUnseenFriends(const protomodel::player::Profile& profile) {
  const auto& shown = profile.clientInfo.OrEmpty().shownFriends;
  return std::ranges::any_of(profile.gameInfo.OrEmpty().friends,
                             [&](const auto& entry) { return std::ranges::count(shown, entry.first) == 0; });
}

}  // namespace

void MainMenu::OnWake() {
  // The number isn't counted up here but asked for again, so it is the backend's own.
  MetaServer::Subscribe<FriendInviteReceivedInfo>(this,
                                                  [this](const auto&) { UpdateFriendsButtonDataAndView().Forget(); });
  MetaServer::Subscribe<FriendAddedInfo>(this, [this](const auto&) { _newFriendsFlag->SetActive(true); });
  UIService::Subscribe<FriendInviteClickedInfo>(this, &MainMenu::OnInviteAnswered);
  _avatarButton->Clicked.PassTo(this, OnProfileClick);
  _friendsButton->Clicked.Subscribe(this, &MainMenu::GoToFriends);
  Touches::SetMultiTouch(false);
}

void MainMenu::UpdateView(const protomodel::player::Profile& profile) {
  const auto nation = profile.SelectedNation();
  _playerName->SetUp(profile.Name());
  _ratingText->ApplyValue(profile.rating.Get(nation));
  _ratingIcon->ApplySprite(VisualConfigProvider::NationResourcesConfig().GetResource(nation).ratingIcon);
  _portrait->SetUp(profile);
}

Task<> MainMenu::UpdateFriendsButtonDataAndView() {
  if (!_friendsRefresh || _friendsRefresh.IsDone()) _friendsRefresh = RefreshFriendsButton();
  return _friendsRefresh;
}

Task<> MainMenu::RefreshFriendsButton() {
  // The token is taken before the wait, because the component may be gone when the answer comes,
  // and its fields mustn't be touched then.
  const auto destroyed = DestroyToken();
  const auto answer = co_await MetaServer::GetFriendIncomingInvitesAmount();
  if (destroyed.IsCancelled()) co_return;
  // A failed answer keeps the last number, while the flag is updated from the profile all the
  // same.
  if (answer.result != rpc::GetIncomingFriendInvitesAmountResponse::Result::Failed) SetInvitations(answer.amount);
  _newFriendsFlag->SetActive(HasUnseenFriends(*MetaServer::Profile()));
}

void MainMenu::OnInviteAnswered(const FriendInviteClickedInfo& answer) {
  if (answer.isAccepted) _newFriendsFlag->SetActive(true);
  // GoToFriends may have set the number to 0 before the invitations are answered, so it is kept
  // from going below that.
  SetInvitations(std::max(_newIncomingInvitations - 1, 0));
}

void MainMenu::SetInvitations(int count) {
  _newIncomingInvitations = count;
  _invitationsBadge->SetValue(count);
}

void MainMenu::GoToFriends() {
  // Only the signs are cleared here; the next refresh sets them again from the backend and the
  // profile.
  SetInvitations(0);
  _newFriendsFlag->SetActive(false);
  OnFriendsClick.Raise();
}

void MainMenu::Visit(Fields& fields) {
  fields("_playerName", _playerName);
  fields("_ratingIcon", _ratingIcon);
  fields("_ratingText", _ratingText);
  fields("_avatarButton", _avatarButton);
  fields("_portrait", _portrait);
  fields("_friendsButton", _friendsButton);
  fields("_invitationsBadge", _invitationsBadge);
  fields("_newFriendsFlag", _newFriendsFlag);
}

void MainMenuChat::SetMaximized(bool isMaximized) {
  _isMaximized = isMaximized;
  // The field repeats the animator's parameter, so that ChangeState can flip it without asking the
  // animator.
  GetComponent<Animator>()->SetBool("Maximize", isMaximized);
}

}  // namespace game::lobby
