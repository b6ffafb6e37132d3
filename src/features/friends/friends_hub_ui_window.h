#pragma once

#include <deque>
#include <memory>
#include <string>
#include <vector>

#include "features/friends/friends_hub_player_slot.h"
#include "meta/events/meta_events.h"
#include "platform/core/date_time.h"
#include "platform/tasks/one_at_a_time.h"
#include "ui/routes/social.h"
#include "ui/windows/ui_window.h"

namespace game {
class InputField;
class IShareService;
class ITimeService;
class UINumericNotificator;
class UITabController;
}  // namespace game

namespace game::friends {

class FriendsListCacher;

// The player's friends, those who want to be, and those he has met.
class FriendsHubUIWindow final : public UIWindow {
 public:
  // Closes it and all profiles, the player's own too, which would cover the team or the room that he now belongs to.
  static void GiveWayToTeam();
  // Closes it and the profile above it: there is nobody to be invited any more.
  static void EndInviting();

  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;
  Task<> OnBeforeShow() override;
  void OnClose() override;
  void OnUpdate() override;
  Task<> OnFocusReturnAsync() override;

 private:
  using Slots = std::vector<Ref<FriendsHubPlayerSlot>>;
  struct NewSlot {
    Slots* slots;
    Ref<Transform> section;
    FriendsHubModel model;
  };

  void UpdateView(bool isDataUpdated);
  void ShowSlots(Slots& slots, Ref<Transform> section, std::vector<FriendsHubModel> models);
  void AddSlots();
  void ChooseFirstTab(bool hadFriends);
  void ShowInviteButton();
  void OnFriendProfilesUpdated();
  void OnFriendsStatusUpdated();
  void OnTabSwitched(const std::string& name, bool isSelected);
  void ClearNewFriendTags();
  void SendShowAnalytics();

  void OnInviteAnswered(const std::string& id, bool isAccepted);
  void OnRecommendationDeclined(const std::string& id);

  void OnSearchEntered(const std::string&) { FindPlayerByTag().Forget(); }
  Task<> FindPlayerByTag();
  void CopyTagClick();
  void InviteFriend();

  Ref<FriendsHubPlayerSlotPool> _playerSlotsPool;
  Ref<Transform> _myFriendsTransform;
  Ref<Transform> _invitesTransform;
  Ref<Transform> _recentlyPlayersTransform;
  Ref<GameObject> _noFriendsYetText;
  Ref<GameObject> _noRecommendationsYetText;
  Ref<UIButton> _inviteButton;
  Ref<UIButton> _searchButton;
  Ref<UIButton> _copyTagButton;
  Ref<InputField> _searchInputField;
  Ref<UITabController> _tabController;
  std::string _friendsTabName;
  std::string _invitesTabName;
  Ref<UINumericNotificator> _friendInvitesNotificator;
  Ref<GameObject> _newFriendsFlag;
  Ref<Label> _playerTag;

  std::shared_ptr<FriendsListCacher> _friends;
  std::shared_ptr<ITimeService> _timeService;
  std::shared_ptr<IShareService> _shareService;
  Slots _myFriendsSlots;
  Slots _invitesSlots;
  Slots _recentlyPlayersSlots;
  std::deque<NewSlot> _newSlots;             // long lists grow over several frames
  std::vector<Subscription> _subscriptions;  // while it is open
  std::string _shownTab;                     // empty while it is closed
  DateTime _lastStatusesUpdateTime = DateTime::min();
  OneAtATime _search;
};

}  // namespace game::friends
