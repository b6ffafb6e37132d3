#pragma once

#include "ui/widgets/button.h"

namespace protomodel::player {
struct Profile;
}

namespace game {
class ImageView;
class PlayerNameController;
class PlayerPortraitController;
class TextView;
struct FriendInviteClickedInfo;
}  // namespace game

namespace game::lobby {

// The main menu's header: who the player is, and the way to his profile and his friends.
class MainMenu final : public Component {
 public:
  Event<> OnProfileClick;
  Event<> OnFriendsClick;

  void UpdateView(const protomodel::player::Profile& profile);
  // Asks the backend for the number of invitations. Further calls meanwhile wait for the same answer.
  Task<> UpdateFriendsButtonDataAndView();
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  Task<> RefreshFriendsButton();
  void OnInviteAnswered(const FriendInviteClickedInfo& answer);
  void SetInvitations(int count);
  void GoToFriends();

  Ref<PlayerNameController> _playerName;
  Ref<ImageView> _ratingIcon;
  Ref<TextView> _ratingText;
  Ref<UIButton> _avatarButton;
  Ref<PlayerPortraitController> _portrait;
  Ref<UIButton> _friendsButton;
  Ref<UINumericNotificator> _invitationsBadge;
  Ref<GameObject> _newFriendsFlag;

  Task<> _friendsRefresh;
  int _newIncomingInvitations = 0;
};

// A panel that the player can make large and small.
class MainMenuChat final : public Component {
 public:
  void ChangeState() { SetMaximized(!_isMaximized); }
  void Hide() { SetMaximized(false); }

 private:
  void SetMaximized(bool isMaximized);

  bool _isMaximized = false;
};

}  // namespace game::lobby
