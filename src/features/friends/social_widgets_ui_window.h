#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <variant>

#include "features/friends/friends_hub_player_slot.h"
#include "meta/events/meta_events.h"
#include "meta/server/of_player.h"
#include "platform/animation/animator.h"
#include "platform/core/date_time.h"
#include "ui/routes/social.h"
#include "ui/windows/critical_service.h"

namespace game {
class ITimeService;
struct FriendInviteClickedInfo;
}  // namespace game

namespace game::friends {

// One toast: the row of the other player, and the time that is left.
class InvitationUIElement final : public Component, public Implements<IAnimationListener> {
 public:
  const FriendsHubModel* Model() const { return _model ? &*_model : nullptr; }  // null once it is to go
  void Show(FriendsHubModel model);
  void Hide();

  void VisitAnimation(AnimationEvents& events) override;
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void OnHide();
  void OnLanguageChanged();

  Ref<FriendsHubPlayerSlot> _slot;
  Ref<Animator> _animator;
  std::optional<FriendsHubModel> _model;
};

// Shows invitations one at a time above whatever screen is open, and the player's own to a team until it is answered.
class SocialWidgetsUIWindow final : public UIWindowCritical {
 public:
  bool TakesKeys() const override { return false; }  // the screen below goes on
  static int Order();                                // its place among the windows

  // Whether a toast is shown and isn't being hidden.
  std::optional<bool> Shown() const override;
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;
  void OnHide() override {
    HideInvitation();
    HideTeamInvitation();  // otherwise the next lobby would take the window for shown
  }
  void OnEnable() override;
  void OnDisable() override;
  void OnFrame() override;

 private:
  using Invitation = std::variant<FriendInviteReceivedInfo, TeamInviteReceivedInfo, CustomMatchInviteReceived>;
  struct Settings {
    int teamInvitationResponseWaitingTimeSec;
    int invitationPauseTimeSec;
    int maxInvitationsPerMinute;
    int maxInvitationsPer10Minutes;
    int invitationShowingTimeSec;
  };
  // How many toasts began since the clock last entered another span of so many minutes.
  struct Limit {
    int minutes;
    int span = 0;
    int shown = 0;
    void Update(DateTime now);
  };

  template <class E>
  void OnInviteReceived(const E& event);
  void OnTeamInviteSent(const TeamInviteSentInfo& event);
  void OnTeamInviteDeclined(const TeamInviteDeclinedInfo& event);
  void OnInviteClicked(const FriendInviteClickedInfo& event);
  void OnFriendAdded(const FriendAddedInfo& event);
  void OnAuthenticated(const AuthenticatedEvent& event);

  static Settings ReadSettings();
  bool CanShowInvitation() const;
  void ShowNext();
  void ShowInvitation(const Invitation& invitation);
  void HideInvitation();
  void HideTeamInvitation();
  bool IsShowing(const std::string& playerId) const;
  void ForgetFriendInvitation(const std::string& playerId);

  void OnFriendAnswered(const std::string& id, bool isAccepted);
  void OnApplied(const std::string& id);
  void OnDeny(const std::string& id);

  float CalculateProgress() const;
  DateTime Now() const;

  Ref<InvitationUIElement> _invitation;
  Ref<InvitationUIElement> _awaitingTeamState;

  std::shared_ptr<ITimeService> _timeService;
  std::shared_ptr<ISocialWidgetsInviteMuter> _invitesMuter;
  LastPlayer _player;
  std::optional<Settings> _settings;  // absent before the configuration is there
  std::deque<std::pair<DateTime, Invitation>> _queue;
  std::optional<CustomMatchInviteReceived> _customMatchInvite;
  TimeSpan _showingTime{};
  DateTime _endInvitationShowingTime;
  DateTime _nextShowingTime;
  Limit _perMinute{1};
  Limit _per10Minutes{10};
  std::optional<DateTime> _teamInviteSentTime;  // while it isn't answered
  Subscription _teamNews;
};

}  // namespace game::friends
