#pragma once

#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "features/friends/profile_relation.h"
#include "platform/core/subscription.h"
#include "ui/routes/friends.h"
#include "ui/windows/ui_window.h"

namespace game {
class IPlayerReportController;
class Label;
class PlayerNameController;
class PlayerPortraitController;
}  // namespace game

namespace game::friends {

class NationsRatingController;
class ProfileStatisticsController;

// Another player's profile, with what the player can do about him.
class FriendsProfileUIWindow final : public UIWindow {
 public:
  static Task<> Open(ProfileWindowModel model);  // ends when it is open

  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;
  Task<> OnBeforeShow() override;
  void OnClose() override { s_closed = std::exchange(s_model, {}); }
  void OnUpdate() override;

 private:
  static const ProfileRelation& Relation() { return ProfileRelation::Of(s_model.State, s_model.PlayerStatus); }
  static std::string Id();  // empty once the window is closed
  void ChangeRelation(const std::string& id, FriendsPopupState state);
  void SetUp();
  void UpdateButtonsView();
  void UpdateReportButton();
  Task<> UpdateOnlineStatus();

  Task<> AddToFriends();
  Task<> RemoveFriendConfirmPopup();
  Task<> RemoveFromFriends();
  Task<> AddToGroup();
  Task<> OnWrongSimVersionClick();
  void CopyId();
  Task<> Report();

  static inline ProfileWindowModel s_model;                // what is shown
  static inline std::optional<ProfileWindowModel> s_next;  // waits until the window has closed, if it is closing
  static inline ProfileWindowModel s_closed;               // what was shown last

  Ref<PlayerNameController> _name;
  Ref<PlayerPortraitController> _portrait;
  Ref<ProfileStatisticsController> _statistics;
  Ref<NationsRatingController> _nationsRating;
  Ref<Label> _tagText;
  Ref<Label> _onlineStatus;
  Ref<UIButton> _addToFriendsButton;
  Ref<UIButton> _removeFromFriends;
  Ref<UIButton> _addToGroup;
  Ref<UIButton> _addToGroupLocked;
  Ref<UIButton> _reportButton;
  Ref<GameObject> _reportButtonUnavailable;
  Ref<UIButton> _copyIDButton;
  Ref<GameObject> _alreadyInvited;

  std::shared_ptr<IPlayerReportController> _reports;
  float _lastStatusesUpdateTime = 0;  // in seconds since the start
};

}  // namespace game::friends
