#pragma once

#include <memory>
#include <string>
#include <vector>

#include "framework/events/dispatcher.h"
#include "meta/server/of_player.h"
#include "platform/core/date_time.h"
#include "platform/core/subscription.h"
#include "protomodel/runtime/map.h"
#include "ui/routes/social.h"
#include "ui/windows/ui_events.h"

namespace game {
class ITimeService;
struct FriendInviteClickedInfo;
}  // namespace game

namespace game::friends {

class FriendsRecommendationSystem;

// All that the client knows of the player's friends, of invitations in both directions, and of people he has met. It
// keeps itself up to date.
class FriendsListCacher final : public Implements<IFriendsListCacher> {
 public:
  using Preview = std::shared_ptr<const protomodel::player::ProfilePreview>;
  struct Friend {
    Preview profile;
    protomodel::player::PlayerStatus status{};
  };

  Event<> FriendsListChanged;  // by the backend, or by an answer outside the friends' window

  FriendsListCacher(std::shared_ptr<FriendsRecommendationSystem> recommendations,
                    std::shared_ptr<ITimeService> timeService,
                    std::shared_ptr<Dispatcher<IUIControllerEvent>> uiEvents);
  void Initialize();  // once, when the meta server is there

  Task<> RefreshFriends() override;  // calls meanwhile wait for the same answer
  RecommendedPlayer GetRecommendedPlayer() override;
  int OnlineFriendsCount() override;  // without those who search or play

  const std::vector<Friend>& FriendsProfiles() const { return _friends; }  // those who can play come first
  const std::vector<Preview>& IncomingFriendsInvites() const { return _incoming; }
  const std::vector<Preview>& OutgoingFriendsInvites() const { return _outgoing; }
  const std::vector<Preview>& RecommendationProfiles() const { return _recommended; }
  protomodel::player::PlayerStatus GetRecommendedStatus(const std::string& id) const;

  bool HasNewFriends() const { return _hasNewFriends; }
  void NewFriendsWatched() { _hasNewFriends = false; }
  bool IsFriendNew(const std::string& id) const;  // the player hasn't seen him in the list yet

  // For the friends' window, once the player has answered. They return null when there is no such invitation.
  Preview TryApplyIncomingInvite(const std::string& id);
  Preview TryRemoveIncomingInvite(const std::string& id);
  void RemoveDeclineRecommendationProfile(const std::string& id);

 private:
  void RefreshWhenDue();
  Task<> Refresh();
  Task<> GetFullFriendsInfo();
  Task<> GetFriendRecommendations();
  void ChooseRecommendations(const rpc::GetPlayerProfilePreviewsResponse& answer, std::size_t limit);
  Task<> UpdatePlayerStatuses();
  void AddFriend(Preview profile, protomodel::player::PlayerStatus status);

  void OnAuthenticated(const AuthenticatedEvent& event);
  void OnFriendAdded(const FriendAddedInfo& event);
  void OnFriendRemoved(const FriendRemovedInfo& event);
  void OnInviteClicked(const FriendInviteClickedInfo& event);

  const std::shared_ptr<FriendsRecommendationSystem> _recommendations;
  const std::shared_ptr<ITimeService> _timeService;
  const std::shared_ptr<Dispatcher<IUIControllerEvent>> _uiEvents;

  LastPlayer _player;
  std::vector<Friend> _friends;
  std::vector<Preview> _incoming;
  std::vector<Preview> _outgoing;
  std::vector<Preview> _recommended;
  protomodel::Map<std::string, protomodel::player::PlayerStatus> _recommendedStatuses;
  bool _hasNewFriends = false;
  DateTime _lastUpdate = DateTime::min();
  Task<> _refresh;
  Subscription _frames;
};

}  // namespace game::friends
