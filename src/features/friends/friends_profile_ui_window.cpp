#include "features/friends/friends_profile_ui_window.h"

#include <utility>

#include "features/friends/hub_slot_state.h"
#include "features/friends/online_status.h"
#include "features/friends/player_profile_ui_window.h"
#include "features/friends/profile_views.h"
#include "features/friends/warning_popup.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "framework/state_machine/state_runner.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/label.h"
#include "protomodel/player/profile.h"
#include "services/moderation/player_report_controller.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/popups/confirmation.h"
#include "ui/popups/waiting_screen.h"
#include "ui/profile/player_portrait_controller.h"
#include "ui/visual/visual_config.h"
#include "ui/windows/ui_service.h"

namespace game::friends {
namespace {

const LoggerOf<FriendsProfileUIWindow> s_log;

// Without a player an operation says so, and ends.
bool HasProfile(const ProfileWindowModel& model, std::string_view operation, std::string_view text) {
  if (!model.Profile) s_log.Error(text, "FriendsProfileUIWindow", operation, "null", "null");
  return model.Profile != nullptr;
}

}  // namespace

Task<> FriendsProfileUIWindow::Open(ProfileWindowModel model) {
  HasProfile(model, "SetProfile", "[{0}]:{1} player profile is null. Model={2}, profile={3}");
  s_next = std::move(model);
  co_await UIService::OpenWindow<FriendsProfileUIWindow>(true);
}

void FriendsProfileUIWindow::OnAwake() {
  using Self = FriendsProfileUIWindow;
  _reports = GlobalServices::Get<IPlayerReportController>();
  _addToFriendsButton->ClickedAsync.Subscribe(this, &Self::AddToFriends);
  _removeFromFriends->ClickedAsync.Subscribe(this, &Self::RemoveFriendConfirmPopup);
  _addToGroup->ClickedAsync.Subscribe(this, &Self::AddToGroup);
  _addToGroupLocked->ClickedAsync.Subscribe(this, &Self::OnWrongSimVersionClick);
  _copyIDButton->Clicked.Subscribe(this, &Self::CopyId);
  _reportButton->ClickedAsync.Subscribe(this, &Self::Report);
  MetaServer::Subscribe<FriendAddedInfo>(this, [this](const FriendAddedInfo& event) {  // he has accepted just now
    if (event.friendPreview) ChangeRelation(event.friendPreview->Id(), FriendsPopupState::Friend);
  });
  MetaServer::Subscribe<FriendRemovedInfo>(this, [this](const FriendRemovedInfo& event) {  // by the friend himself
    ChangeRelation(event.friendId, FriendsPopupState::NotFriend);
  });
}

Task<> FriendsProfileUIWindow::OnBeforeShow() {
  // Of two requests in a row the first may take the later model, and be closed before the second.
  if (!s_model.Profile) s_model = s_closed;
  if (auto next = std::exchange(s_next, {})) s_model = std::move(*next);
  if (HasProfile(s_model, "SetUp", "[{0}]:{1} model or player profile is null. Model={2} profile={3}")) SetUp();
  return CompletedTask();
}

std::string FriendsProfileUIWindow::Id() { return s_model.Profile ? std::string(s_model.Profile->Id()) : ""; }

void FriendsProfileUIWindow::SetUp() {
  const auto& profile = *s_model.Profile;
  _name->SetUp(profile.Name());
  _portrait->SetUp(profile);
  _portrait->SetSubscriptionStatus(ShowsSubscription(profile));
  _statistics->SetUp(profile);
  _nationsRating->SetUp(profile);
  _tagText->SetText(profile.Tag());
  SetVisible(_tagText, !Relation().isBot);
  SetVisible(_copyIDButton, !Relation().isBot);
  UpdateButtonsView();
  _onlineStatus->SetText(GetOnlineStatusText(s_model.PlayerStatus, profile));
  if (s_model.OverrideSortingValue != 0) SetSortingOrder(s_model.OverrideSortingValue);
}

void FriendsProfileUIWindow::UpdateButtonsView() {
  const auto& relation = Relation();
  const bool isSameVersion = s_model.Profile->IsSimEquals(*MetaServer::Profile());
  SetVisible(_addToFriendsButton, relation.addToFriends != nullptr);
  SetVisible(_removeFromFriends, relation.canRemove);
  SetVisible(_addToGroup, relation.canTeamUp && isSameVersion);
  SetVisible(_addToGroupLocked, relation.canTeamUp && !isSameVersion);
  SetVisible(_alreadyInvited, relation.isInvited);
  UpdateReportButton();
}

void FriendsProfileUIWindow::UpdateReportButton() {
  const bool isOnCooldown = _reports->IsOnCooldown(Id());
  SetVisible(_reportButton, !isOnCooldown);
  SetVisible(_reportButtonUnavailable, isOnCooldown);
}

void FriendsProfileUIWindow::OnUpdate() {
  const float cooldown = VisualConfigProvider::SocialVisualConfig().refreshFriendsStatusesCooldown;
  if (!s_model.Profile || GameTime::RealNow() - _lastStatusesUpdateTime < cooldown) return;
  _lastStatusesUpdateTime = GameTime::RealNow();
  if (!Relation().isBot) UpdateOnlineStatus().Forget();
}

// By the time of the answer the window may show another player.
Task<> FriendsProfileUIWindow::UpdateOnlineStatus() {
  const auto id = Id();
  const auto answer = co_await MetaServer::GetPlayerStatus(id);
  if (answer.result == rpc::GetPlayerStatusResponse::Result::Failed)
    co_return s_log.Warning("[FriendsProfileUIWindow::UpdateOnlineStatus] Failed to update player status");
  if (id != Id() || answer.status == s_model.PlayerStatus) co_return;
  s_model.PlayerStatus = answer.status;
  SetUp();
}

void FriendsProfileUIWindow::ChangeRelation(const std::string& id, FriendsPopupState state) {
  if (id != Id()) return;
  s_model.State = state;
  UpdateButtonsView();
}

Task<> FriendsProfileUIWindow::AddToFriends() {
  if (!HasProfile(s_model, "AddToFriendsButton", "[{0}]:{1} Model or profile is null model={2} profile={3}")) co_return;
  const auto id = Id();
  const auto& relation = Relation();
  if (!relation.addToFriends) co_return;
  if (co_await relation.addToFriends(id)) ChangeRelation(id, relation.afterAdding);
}

Task<> FriendsProfileUIWindow::RemoveFriendConfirmPopup() {
  if (co_await Ask({.TitleText = Translate("Social/REMOVE_FRIEND_TITLE"),
                    .ContentText = Translate("Social/REMOVE_FRIEND_TEXT"),
                    .AcceptButton = {Translate("Social/REMOVE_FRIEND")},
                    .CancelButton = {Translate("Common/CANCEL")}},
                   UIService::UntilLeft()))
    co_await RemoveFromFriends();
}

Task<> FriendsProfileUIWindow::RemoveFromFriends() {
  if (!HasProfile(s_model, "RemoveFromFriends",
                  "[{0}]:{1} After GetProfileOnlineStatus. Model or profile is null profile={2}"))
    co_return;
  const auto id = Id();
  auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
  const bool isRemoved = co_await MetaServer::RemoveFriend(id) == rpc::RemoveFriendResponse::Result::Success;
  if (isRemoved) {
    ZellAnalytics::UpdateFriends("deleteFriend", "", id);
    ChangeRelation(id, FriendsPopupState::NotFriend);
  }
  waiting.Dispose();
  co_await WarningPopup::Show(isRemoved ? WarningPopupType::PlayerDeletedFromFriendList
                                        : WarningPopupType::UniversalError);
}

Task<> FriendsProfileUIWindow::AddToGroup() {
  return HasProfile(s_model, "AddToGroup", "[{0}]:{1} Model or profile is null profile={2}")
             ? SendTeamInvite(s_model.Profile, TeamUpPlace::Profile)
             : CompletedTask();
}

Task<> FriendsProfileUIWindow::OnWrongSimVersionClick() {
  return WarningPopup::Show(WarningPopupType::MismatchedSimVersion);
}

void FriendsProfileUIWindow::CopyId() {
  if (HasProfile(s_model, "CopyIdClick", "[{0}]:{1} Model or profile is null profile={2}"))
    CopyTag(s_model.Profile->Tag());
}

Task<> FriendsProfileUIWindow::Report() {
  if (!HasProfile(s_model, "ReportClickAsync", "[{0}]:{1} Model or profile is null profile={2}"))
    return CompletedTask();
  return PopupPlayerReport::Open(Id(), [self = Ref(this)] {
    if (self && s_model.Profile) self->UpdateReportButton();
  });
}

void FriendsProfileUIWindow::Visit(Fields& fields) {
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

}  // namespace game::friends
