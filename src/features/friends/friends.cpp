/*
 * Connects the friends feature to the container and opens its windows for the rest of the game
 * through interfaces. RegisterFriends makes the component classes known and registers the services
 * as singletons, so their state is shared by whoever resolves them. The start functions then
 * initialize the services that need it, and must run after the registration. The most involved
 * path is PlayerProfileOpener, which gathers a profile and a status from the meta server before it
 * opens another player's window.
 */
#include "features/friends/friends.h"

#include "features/friends/friends_controller.h"
#include "features/friends/friends_hub_ui_window.h"
#include "features/friends/friends_list_cacher.h"
#include "features/friends/friends_profile_ui_window.h"
#include "features/friends/friends_recommendation_system.h"
#include "features/friends/player_profile_ui_window.h"
#include "features/friends/profile_views.h"
#include "features/friends/select_portrait_ui_window.h"
#include "features/friends/social_widgets_ui_window.h"
#include "features/friends/warning_popup.h"
#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "platform/core/container.h"
#include "platform/scene/component_classes.h"
#include "platform/tasks/one_at_a_time.h"
#include "protomodel/player/profile.h"
#include "ui/popups/waiting_screen.h"
#include "ui/windows/ui_service.h"

namespace game::friends {
namespace {

class SocialInvitations final : public Implements<ISocialInvitations> {};

// The flag lives in memory only and starts as not muted, so a mute doesn't last beyond the run of
// the game.
class SocialWidgetsInviteMuter final : public Implements<ISocialWidgetsInviteMuter> {
 public:
  bool IsIncomingInvitesMuted() const override { return _isMuted; }
  void SetIncomingInviteMuteness(bool isMute) override {
    s_log.Information("[{0}] is mute: {1}", "SetIncomingInviteMuteness", isMute);
    _isMuted = isMute;
  }

 private:
  static inline const LoggerOf<SocialWidgetsInviteMuter> s_log;
  bool _isMuted = false;
};

class SocialWindows final : public Implements<ISocialWindows> {
 public:
  Task<> OpenFriendsHub() override { co_await UIService::OpenWindow<FriendsHubUIWindow>(true); }
  Task<> OpenOwnProfile() override { co_await UIService::OpenWindow<PlayerProfileUIWindow>(true); }
  Task<> ShowWarning(WarningPopupType type) override { return WarningPopup::Show(type); }
  Task<> OpenProfile(ProfileWindowModel model) override {
    // The profile window is opened without waiting for it, so the completed task says nothing
    // about when it closes. The hub and the player's own profile are awaited instead.
    OpenFriendsProfile(std::move(model));
    return CompletedTask();
  }
  Task<> OpenReport(std::string playerId, std::function<void()> onReported) override {
    return PopupPlayerReport::Open(std::move(playerId), std::move(onReported));
  }
};

// True means that the window was asked to open. Every refusal, failure and cancellation gives
// false, and the log tells them apart.
class PlayerProfileOpener final : public Implements<IPlayerProfileOpener> {
 public:
  Task<bool> OpenProfile(std::string profileId, CancellationToken token) override {
    // The turn is held until the coroutine ends. A second request in the meantime, such as a
    // double click, gets false at once and is not queued.
    const auto turn = _opening.TryEnter();
    if (!turn) co_return false;
    const auto own = MetaServer::Profile();
    // Both cases are refused before the waiting screen appears and before a request is sent. The
    // player's own profile has its own window, opened by OpenOwnProfile.
    if (profileId.empty() || own->Id() == profileId) {
      s_log.Error(profileId.empty() ? "Profile id is empty" : "Tried to open my player");
      co_return false;
    }
    // The result must stay in a named local: it hides the waiting screen when the coroutine
    // leaves, by whichever return.
    auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
    // The token is checked after each wait, since the caller may have given up meanwhile. A
    // request that was already sent isn't stopped; its answer is just dropped.
    if (IsCancelled(token, "Profile opening was cancelled after waiting screen was shown")) co_return false;
    const auto profile = (co_await MetaServer::FindPlayerProfileById(profileId)).result;
    if (IsCancelled(token, "Profile opening was cancelled after we got player profile")) co_return false;
    if (!profile) {
      s_log.Error("Failed to find profile with id: {0}", profileId);
      co_return false;
    }
    const auto status = (co_await MetaServer::GetPlayerStatus(profileId)).status;
    if (IsCancelled(token, "Profile opening was cancelled after we got player status")) co_return false;
    // Friendship is read from the player's own list of friends, so it needs no further request.
    const bool isFriend = own->gameInfo.OrEmpty().friends.Find(profileId);
    OpenFriendsProfile({profile, isFriend ? FriendsPopupState::Friend : FriendsPopupState::NotFriend, status});
    co_return true;
  }

 private:
  static inline const LoggerOf<PlayerProfileOpener> s_log;

  static bool IsCancelled(const CancellationToken& token, std::string_view text) {
    if (token.IsCancelled()) s_log.Information(text);
    return token.IsCancelled();
  }

  OneAtATime _opening;
};

}  // namespace

void RegisterFriends(ContainerBuilder& builder) {
  ComponentClasses::Register<WarningPopup, FriendsHubUIWindow, FriendsHubPlayerSlot, FriendsHubPlayerSlotPool,
                             PlayerProfileUIWindow, PopupChangeNickname, PopupPlayerReport, CheckboxUIElement,
                             SelectPortraitUIWindow, PlayerPortraitSelectionController, ProfileStatisticsController,
                             NationStatisticsController, NationStatisticsControllerLocalPool, NationsRatingController,
                             UIPlayerProfileWidget, SocialWidgetsUIWindow, InvitationUIElement>();
  builder.Register<FriendsRecommendationSystem>(Lifetime::Singleton);
  // Registered as itself too, because StartFriends resolves it by its class and not by an
  // interface.
  builder.Register<FriendsListCacher>(Lifetime::Singleton).AsSelf().AsImplementedInterfaces();
  builder.Register<FriendsController>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<SocialInvitations>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<SocialWidgetsInviteMuter>(Lifetime::Singleton).AsImplementedInterfaces();
  RegisterFriendsProfile(builder);
  builder.Register<SocialWindows>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<PlayerProfileOpener>(Lifetime::Singleton).AsImplementedInterfaces();
}

void StartFriends(Resolver& services) {
  services.Resolve<FriendsRecommendationSystem>()->Initialize();
  services.Resolve<FriendsListCacher>()->Initialize();
}

// StartFriends initializes the same singleton, so Initialize has to bear being called a second
// time when the player logs in.
void StartRecommendations(Resolver& services) { services.Resolve<FriendsRecommendationSystem>()->Initialize(); }

}  // namespace game::friends
