/*
 * Shows another player's profile and carries out what is chosen there: adding or removing a
 * friend, inviting to a team, reporting, copying the tag. The window only draws a model and raises
 * events. The state keeps the current model, listens to those events and to news about
 * friendships, and redraws by passing the whole model through SetUp again. An open window can be
 * switched to another player while a request is under way, so a new relation or status is applied
 * only if its id is still the one shown.
 */
#include "features/friends/friends_profile_ui_window.h"

#include <utility>

#include "features/friends/hub_slot_state.h"
#include "features/friends/online_status.h"
#include "features/friends/player_profile_ui_window.h"
#include "features/friends/profile_relation.h"
#include "features/friends/profile_views.h"
#include "features/friends/warning_popup.h"
#include "framework/controllers_tree/controller_registration.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/component_classes.h"
#include "platform/ui/label.h"
#include "protomodel/player/profile.h"
#include "services/moderation/player_report_controller.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/popups/confirmation.h"
#include "ui/profile/player_portrait_controller.h"
#include "ui/screens/screen_events.h"
#include "ui/states/overlay_state.h"
#include "ui/states/run_above.h"
#include "ui/visual/visual_config.h"

namespace game::friends {
namespace {

class FriendsProfileUIWindow final : public LightUIWindow<FriendsProfileUIWindow> {
 public:
  Event<const ProfileWindowModel&> OtherAsked;  // for another profile than the one that is shown
  AsyncEvent<> AddToFriendsClicked;
  AsyncEvent<> RemoveClicked;
  AsyncEvent<> TeamUpClicked;
  AsyncEvent<> LockedTeamUpClicked;
  AsyncEvent<> ReportClicked;
  Event<> CopyTagClicked;

  // Sets every control anew, because the same window is refilled after a change of status or
  // relation and for other players. Nothing here may rely on what was shown before.
  void SetUp(const ProfileWindowModel& model, bool isReportOnCooldown) {
    const auto& profile = *model.Profile;
    const auto& relation = ProfileRelation::Of(model.State, model.PlayerStatus);
    const bool isSameVersion = profile.IsSimEquals(*MetaServer::Profile());
    _name->SetUp(profile.Name());
    _portrait->SetUp(profile);
    _portrait->SetSubscriptionStatus(ShowsSubscription(profile));
    _statistics->SetUp(profile);
    _nationsRating->SetUp(profile);
    _tagText->SetText(profile.Tag());
    _onlineStatus->SetText(GetOnlineStatusText(model.PlayerStatus, profile));
    // A bot gets neither a tag nor a button to copy it.
    SetVisible(_tagText, !relation.isBot);
    SetVisible(_copyIDButton, !relation.isBot);
    // The relation holds the function that sends the request, so a null one means that there is no
    // way to add this player now.
    SetVisible(_addToFriendsButton, relation.addToFriends != nullptr);
    SetVisible(_removeFromFriends, relation.canRemove);
    // When the relation allows teaming up, exactly one of these two buttons is visible. With equal
    // simulation versions it is the one that invites, otherwise the locked one, whose click only
    // explains the mismatch.
    SetVisible(_addToGroup, relation.canTeamUp && isSameVersion);
    SetVisible(_addToGroupLocked, relation.canTeamUp && !isSameVersion);
    SetVisible(_alreadyInvited, relation.isInvited);
    SetVisible(_reportButton, !isReportOnCooldown);
    SetVisible(_reportButtonUnavailable, isReportOnCooldown);
    _order = model.OverrideSortingValue;
    // A window already on screen takes the order at once. Before that OnBeforeShow does it.
    if (Shown()) KeepOrder();
  }
  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_name", _name);
    fields("_portrait", _portrait);
    fields("_statistics", _statistics);
    fields("_nationsRating", _nationsRating);
    fields("_tagText", _tagText);
    fields("_onlineStatus", _onlineStatus);
    fields("_addToFriendsButton", _addToFriendsButton);
    fields("_removeFromFriends", _removeFromFriends);
    fields("_addToGroup", _addToGroup);
    fields("_addToGroupLocked", _addToGroupLocked);
    fields("_reportButton", _reportButton);
    fields("_reportButtonUnavailable", _reportButtonUnavailable);
    fields("_copyIDButton", _copyIDButton);
    fields("_alreadyInvited", _alreadyInvited);
  }

 private:
  // Passes the clicks on as the window's own events, so the state listens to the window and needs
  // no knowledge of its buttons.
  void OnAwake() override {
    _addToFriendsButton->ClickedAsync.PassTo(this, AddToFriendsClicked);
    _removeFromFriends->ClickedAsync.PassTo(this, RemoveClicked);
    _addToGroup->ClickedAsync.PassTo(this, TeamUpClicked);
    _addToGroupLocked->ClickedAsync.PassTo(this, LockedTeamUpClicked);
    _reportButton->ClickedAsync.PassTo(this, ReportClicked);
    _copyIDButton->Clicked.PassTo(this, CopyTagClicked);
  }
  Task<> OnBeforeShow() override {
    KeepOrder();
    return CompletedTask();
  }
  void KeepOrder() {  // No question goes below it.
    // SetUp runs again whenever the status changes. Without the test for the top window, such a
    // refresh would lift the profile over a question that was opened above it, for example the one
    // about removing a friend.
    if (_order != 0 && UIService::TryGetTopWindow() == Ref<UIWindow>(this)) SetSortingOrder(_order);
  }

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
  int _order = 0;  // 0: the window service's
};

class FriendsProfileState final : public OverlayState<FriendsProfileUIWindow, IStateController<ProfileWindowModel>> {
 public:
  FriendsProfileState(std::shared_ptr<Resolver> resolver, std::shared_ptr<IPlayerReportController> reports,
                      std::shared_ptr<Dispatcher<IUIControllerEvent>> uiEvents)
      : OverlayState(std::move(resolver)), _reports(std::move(reports)), _uiEvents(std::move(uiEvents)) {}

 private:
  // Refuses a model without a profile before Prepare, since Id() and the window's SetUp
  // dereference the profile unchecked.
  bool CanShow(const ProfileWindowModel& model) override {
    if (!model.Profile) s_log.Error("There is no profile to show");
    return model.Profile != nullptr;
  }
  Task<> Prepare(ProfileWindowModel model) override {
    // The model has to be stored before anything is listened to, because the handlers below read
    // _model and its profile.
    SetUp(std::move(model));
    Listen(Window->OtherAsked, [this](const ProfileWindowModel& other) { SetUp(other); });
    Listen(Window->AddToFriendsClicked, [this] { return AddToFriends(); });
    Listen(Window->RemoveClicked, [this] { return RemoveFromFriends(); });
    Listen(Window->TeamUpClicked, [this] { return SendTeamInvite(_model.Profile, TeamUpPlace::Profile); });
    Listen(Window->LockedTeamUpClicked, [] { return WarningPopup::Show(WarningPopupType::MismatchedSimVersion); });
    Listen(Window->CopyTagClicked, [this] { CopyTag(_model.Profile->Tag()); });
    // The callback repeats SetUp with the same model only to read the cooldown again, which swaps
    // the report button for its unavailable twin. It holds a shared pointer, so the state outlives
    // the popup's use of it.
    Listen(Window->ReportClicked,
           [this] { return PopupPlayerReport::Open(Id(), [self = SharedOf(this)] { self->SetUp(self->_model); }); });
    // This and the next two listeners hear of any player. ChangeRelation compares the ids, so news
    // about somebody who isn't shown changes nothing.
    Hold(MetaServer::Listen<FriendAddedInfo>(this, [this](const FriendAddedInfo& event) {  // he has accepted just now
      if (event.friendPreview) ChangeRelation(event.friendPreview->Id(), FriendsPopupState::Friend);
    }));
    Hold(MetaServer::Listen<FriendRemovedInfo>(this, [this](const FriendRemovedInfo& event) {  // by the friend himself
      ChangeRelation(event.friendId, FriendsPopupState::NotFriend);
    }));
    Hold(_uiEvents->Listen<FriendInviteClickedInfo>(this, [this](const FriendInviteClickedInfo& event) {  // in a toast
      if (event.isAccepted) ChangeRelation(event.profile->Id(), FriendsPopupState::Friend);
    }));
    // Not awaited, because the loop lasts as long as the window is open and Prepare would not
    // finish before it.
    FollowStatus().Forget();
    return CompletedTask();
  }

  std::string Id() const { return _model.Profile->Id(); }

  // Takes the model by value, since callers pass _model itself: the copy is made before the member
  // is overwritten. When the window isn't open, only the model is kept.
  void SetUp(ProfileWindowModel model) {
    _model = std::move(model);
    if (IsOpen()) Window->SetUp(_model, _reports->IsOnCooldown(Id()));
  }

  // By the time of an answer the window may show another player.
  void ChangeRelation(const std::string& id, FriendsPopupState state) {
    if (id != Id()) return;
    _model.State = state;
    SetUp(_model);
  }

  // Asks for the status at once and then after each pause. A bot is skipped without leaving the
  // loop, because the window may be switched to a real player later.
  Task<> FollowStatus() {
    while (IsOpen()) {
      // Remembers whom the question is about. If A is asked about and the window turns to B before
      // the answer, A's status is dropped and B is asked about in the next round.
      const auto id = Id();
      if (!ProfileRelation::Of(_model.State, _model.PlayerStatus).isBot) {
        const auto answer = co_await MetaServer::GetPlayerStatus(id);
        if (answer.result == rpc::GetPlayerStatusResponse::Result::Failed) {
          s_log.Warning("Failed to update player status");
        } else if (id == Id() && answer.status != _model.PlayerStatus) {
          _model.PlayerStatus = answer.status;
          SetUp(_model);
        }
      }
      co_await DelaySeconds(VisualConfigProvider::SocialVisualConfig().refreshFriendsStatusesCooldown, UntilStop());
    }
  }

  Task<> AddToFriends() {
    // All that is needed after the request is taken from the model now. By then _model may
    // describe another player, with another callback and another relation.
    const auto id = Id();
    const auto& relation = ProfileRelation::Of(_model.State, _model.PlayerStatus);
    const auto onInvited = _model.OnInvited;
    if (!relation.addToFriends || !co_await relation.addToFriends(id)) co_return;
    ChangeRelation(id, relation.afterAdding);
    // Called even if the window has moved on to somebody else, since the request itself succeeded.
    // Only the change of relation depends on who is shown.
    if (onInvited) onInvited();
  }

  Task<> RemoveFromFriends() {
    const auto id = Id();  // The window may show another player by the time of the answer.
    if (!co_await Ask({.TitleText = Translate("Social/REMOVE_FRIEND_TITLE"),
                       .ContentText = Translate("Social/REMOVE_FRIEND_TEXT"),
                       .AcceptButton = {Translate("Social/REMOVE_FRIEND")},
                       .CancelButton = {Translate("Common/CANCEL")}},
                      UntilStop()))
      co_return;
    auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
    // He may have gone by himself meanwhile, and an answer may be lost.
    const bool isRemoved = co_await MetaServer::RemoveFriend(id) == rpc::RemoveFriendResponse::Result::Success ||
                           !MetaServer::Profile()->gameInfo.OrEmpty().friends.Find(id);
    // True also when the call failed but the profile no longer lists the friend. The list is
    // looked at only if the answer wasn't Success.
    if (isRemoved) {
      ZellAnalytics::UpdateFriends("deleteFriend", "", id);
      ChangeRelation(id, FriendsPopupState::NotFriend);
    }
    // The waiting screen goes before the popup comes, otherwise both would be up until the popup
    // is done.
    waiting.Dispose();
    co_await WarningPopup::Show(isRemoved ? WarningPopupType::PlayerDeletedFromFriendList
                                          : WarningPopupType::UniversalError);
  }

  static inline const LoggerOf<FriendsProfileUIWindow> s_log;

  const std::shared_ptr<IPlayerReportController> _reports;
  const std::shared_ptr<Dispatcher<IUIControllerEvent>> _uiEvents;
  ProfileWindowModel _model;
};

// A loaded window that no state uses counts as closed, because there would be no state to answer
// its events.
Ref<FriendsProfileUIWindow> OpenWindow() {
  const auto window = UIService::TryGetLoadedWindow<FriendsProfileUIWindow>();
  return window && window->IsUsedInState() ? window : nullptr;
}

}  // namespace

// With the window in use, its state is handed the new model and no second state is started.
// Otherwise a new state runs above the current one.
void OpenFriendsProfile(ProfileWindowModel model) {
  if (const auto window = OpenWindow())
    window->OtherAsked.Raise(model);
  else
    RunAbove<FriendsProfileState>(std::move(model)).Forget();
}

// Leaves the way the back button does, and does nothing when the profile isn't open.
void CloseFriendsProfile() {
  if (const auto window = OpenWindow()) window->InvokeBackButton();
}

void RegisterFriendsProfile(ContainerBuilder& builder) {
  ComponentClasses::Register<FriendsProfileUIWindow>();
  RegisterController<FriendsProfileState>(builder);
}

}  // namespace game::friends
