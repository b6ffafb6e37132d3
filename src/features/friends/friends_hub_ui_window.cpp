/*
 * Runs the friends' window: rows for friends, incoming invitations and recommended players, and a
 * search by tag. The lists come from FriendsListCacher, whose events lead to UpdateView; it builds
 * a model for each row, ShowSlots reuses the rows that exist, and AddSlots creates the others a
 * few at a time. An answer given in a row comes back through the model's callback, which changes
 * the cacher's lists and updates the view. _subscriptions also marks the window as open:
 * OnBeforeShow fills it, OnUpdate does nothing while it is empty, and OnClose clears it.
 */
#include "features/friends/friends_hub_ui_window.h"

#include <algorithm>

#include "features/friends/friends_list_cacher.h"
#include "features/friends/friends_profile_ui_window.h"
#include "features/friends/player_profile_ui_window.h"
#include "features/friends/profile_views.h"
#include "features/friends/select_portrait_ui_window.h"
#include "features/friends/warning_popup.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "framework/time/time_service.h"
#include "meta/server/meta_server.h"
#include "meta/server/of_player.h"
#include "platform/core/text.h"
#include "platform/localisation/localisation.h"
#include "platform/ui/input_field.h"
#include "platform/ui/label.h"
#include "platform/ui/scroll_view.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "services/integrations/share_service.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/popups/waiting_screen.h"
#include "ui/screens/screen_events.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/toggle_buttons.h"
#include "ui/windows/ui_service.h"

namespace game::friends {
namespace {

const LoggerOf<FriendsHubUIWindow> s_log;

// In each run the tabs are reported once.
const OfPlayer<bool> s_myFriendsTabShown;
const OfPlayer<bool> s_addFriendsTabShown;

// The server's config wins when its value is positive; with 0 the visual config's own cooldown is
// used.
TimeSpan RefreshCooldown() {
  const int seconds =
      MetaServer::Config()->common.OrEmpty().invitationSettings.OrEmpty().refreshFriendsStatusesCooldown;
  const auto& look = VisualConfigProvider::SocialVisualConfig();
  return std::chrono::seconds(seconds > 0 ? seconds : static_cast<int>(look.refreshFriendsStatusesCooldown));
}

bool IsFriend(const std::string& id) { return MetaServer::Profile()->gameInfo.OrEmpty().friends.Find(id); }

}  // namespace

void FriendsHubUIWindow::OnAwake() {
  using Self = FriendsHubUIWindow;
  _friends = GlobalServices::Get<FriendsListCacher>();
  _timeService = GlobalServices::Get<ITimeService>();
  _shareService = GlobalServices::Get<IShareService>();
  _tabController->Init();
  _tabController->onTabSwitched.Subscribe(this, &Self::OnTabSwitched);
  _searchButton->ClickedAsync.Subscribe(this, &Self::FindPlayerByTag);
  _searchInputField->Submitted.Subscribe(this, &Self::OnSearchEntered);
  _copyTagButton->Clicked.Subscribe(this, &Self::CopyTagClick);
  _inviteButton->Clicked.Subscribe(this, &Self::InviteFriend);
}

Task<> FriendsHubUIWindow::OnBeforeShow() {
  // Filled subscriptions mean that the window is open already. Subscribing again would make each
  // event build the view twice.
  if (!_subscriptions.empty()) co_return;
  // 1 is the top. The window may be shown again after it was closed, and would otherwise stand
  // where it was scrolled to.
  for (const auto& section : {_myFriendsTransform, _invitesTransform})
    section->GetComponentInParent<ScrollView>()->SetVerticalNormalizedPosition(1);
  _subscriptions.push_back(_friends->FriendsListChanged.Subscribe([this] { UpdateView(false); }));
  _subscriptions.push_back(_friends->FriendProfilesUpdated.Subscribe([this] { OnFriendProfilesUpdated(); }));
  _subscriptions.push_back(_friends->FriendsStatusUpdated.Subscribe([this] { OnFriendsStatusUpdated(); }));
  _subscriptions.push_back(
      MetaServer::Listen<FriendInviteReceivedInfo>(this, [this](const auto&) { _friends->RefreshFriends().Forget(); }));

  // An empty list may mean that nothing has been loaded or that there are no friends. In both
  // cases the window waits for one refresh. Known friends are shown at once, and the refresh runs
  // behind them.
  const bool isKnown = !_friends->FriendsProfiles().empty();
  if (!isKnown) {
    const auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
    co_await _friends->RefreshFriends();
  }
  ChooseFirstTab(isKnown);
  // After the wait the data counts as fresh. Known friends are shown as not updated until an
  // answer to the refresh below arrives.
  UpdateView(!isKnown);
  if (isKnown) _friends->RefreshFriends().Forget();
}

void FriendsHubUIWindow::GiveWayToTeam() {
  UIService::CloseWindow<PopupChangeNickname>(false).Forget();
  UIService::CloseWindow<SelectPortraitUIWindow>(false).Forget();
  UIService::CloseWindow<PlayerProfileUIWindow>(false).Forget();
  EndInviting();
}

void FriendsHubUIWindow::EndInviting() {
  CloseFriendsProfile();
  UIService::CloseWindow<FriendsHubUIWindow>(false).Forget();
}

void FriendsHubUIWindow::OnClose() {
  // Has to come first: it looks at _shownTab and at the friends' rows, and both are emptied below.
  ClearNewFriendTags();
  // With no tab remembered, the first switch after the next opening isn't taken for a repetition.
  _shownTab.clear();
  _subscriptions.clear();
  // The waiting entries point to the lists of rows, and must not add any to them after the
  // release.
  _newSlots.clear();
  for (auto* const slots : {&_myFriendsSlots, &_invitesSlots, &_recentlyPlayersSlots})
    _playerSlotsPool->ReleaseMany(*slots);
}

void FriendsHubUIWindow::OnUpdate() {
  if (_subscriptions.empty()) return;
  AddSlots();
  // DateTime::min() stands for no answer yet. With a cooldown of 30 seconds and an answer at
  // 12:00:00, the next refresh is asked for from 12:00:30 on. Only an answer moves the time, so
  // until it comes this asks again in every frame, and RefreshFriends has to put up with that.
  if (_lastStatusesUpdateTime == DateTime::min() ||
      _timeService->GetCurrentUtcTime() - _lastStatusesUpdateTime >= RefreshCooldown())
    _friends->RefreshFriends().Forget();
}

Task<> FriendsHubUIWindow::OnFocusReturnAsync() {
  // What was done in the window above may have changed the lists. The refresh isn't awaited, so
  // that it doesn't hold up the return.
  _friends->RefreshFriends().Forget();
  return CompletedTask();
}

// Who had no friends when he opened the window stays where it was last.
void FriendsHubUIWindow::ChooseFirstTab(bool hadFriends) {
  // Waiting invitations come before the list of friends.
  const auto& news = _friends->IncomingFriendsInvites().empty() ? _friendsTabName : _invitesTabName;
  _tabController->SwitchTab(hadFriends ? news : _tabController->CurrentTabName());
}

// Without fresh data no invitations to play are offered.
void FriendsHubUIWindow::UpdateView(bool isDataUpdated) {
  _playerTag->SetText(MetaServer::Profile()->Tag());
  _friendInvitesNotificator->SetValue(static_cast<int>(_friends->IncomingFriendsInvites().size()));
  SetVisible(_newFriendsFlag, _friends->HasNewFriends());

  // A friend's row gets no callbacks, so its Run ends with the state's action.
  std::vector<FriendsHubModel> friends;
  for (const auto& [profile, status] : _friends->FriendsProfiles())
    friends.push_back({.player = {profile, FriendsHubSlotState::Friend, status, "", isDataUpdated},
                       .isFriendNew = _friends->IsFriendNew(profile->id)});
  std::vector<FriendsHubModel> invitations;
  for (const auto& profile : _friends->IncomingFriendsInvites())
    invitations.push_back({.player = {profile, FriendsHubSlotState::FriendInvitationReceivedState},
                           .onApplyButtonClicked = [this](const std::string& id) { OnInviteAnswered(id, true); },
                           .onDenyButtonClicked = [this](const std::string& id) { OnInviteAnswered(id, false); }});
  std::vector<FriendsHubModel> recommendations;
  for (const auto& profile : _friends->RecommendationProfiles())
    recommendations.push_back({.player = {profile, FriendsHubSlotState::RecentlyPlayed,
                                          _friends->GetRecommendedStatus(profile->id), "", isDataUpdated},
                               .onDenyButtonClicked = [this](const std::string& id) { OnRecommendationDeclined(id); }});

  SetVisible(_noFriendsYetText, friends.empty());
  // Invitations and recommendations share this text, so it appears only when both lists are empty.
  SetVisible(_noRecommendationsYetText, invitations.empty() && recommendations.empty());
  ShowSlots(_myFriendsSlots, _myFriendsTransform, std::move(friends));
  ShowSlots(_invitesSlots, _invitesTransform, std::move(invitations));
  ShowSlots(_recentlyPlayersSlots, _recentlyPlayersTransform, std::move(recommendations));
  // Fills the first rows in this same frame instead of leaving them to the next OnUpdate.
  AddSlots();
}

// Matches rows and models by their index. With 5 rows and 3 models, two rows go back to the pool
// and three are set up again; with 3 rows and 5 models, two models are queued. A row may therefore
// change its player, which FriendsHubPlayerSlot::Setup has to deal with.
void FriendsHubUIWindow::ShowSlots(Slots& slots, Ref<Transform> section, std::vector<FriendsHubModel> models) {
  SetVisible(section, !models.empty());
  for (; slots.size() > models.size(); slots.pop_back()) _playerSlotsPool->Release(slots.back());
  // Entries still queued for this section come from an earlier view. If they stayed, their players
  // would be added besides the new ones.
  std::erase_if(_newSlots, [&](const NewSlot& one) { return one.slots == &slots; });
  for (std::size_t i = 0; i < models.size(); ++i) {
    if (i < slots.size())
      slots[i]->Setup(std::move(models[i]));
    else
      _newSlots.push_back({&slots, section, std::move(models[i])});
  }
}

// The limit holds for all sections together: 200 new rows take 17 calls, 16 with 12 rows and one
// with 8. The queue is worked off from the front, so the rows keep the order of their models, on
// which the matching by index in ShowSlots relies.
void FriendsHubUIWindow::AddSlots() {
  constexpr int kMostInAFrame = 12;
  for (int i = 0; i < kMostInAFrame && !_newSlots.empty(); ++i) {
    // Moves the entry into a value of its own, so it may be popped before it is used.
    auto [slots, section, model] = std::move(_newSlots.front());
    _newSlots.pop_front();
    slots->push_back(_playerSlotsPool->GetOrCreate(section));
    slots->back()->Setup(std::move(model));
  }
}

void FriendsHubUIWindow::OnFriendProfilesUpdated() {
  // Starts the cooldown in OnUpdate anew, as OnFriendsStatusUpdated does too.
  _lastStatusesUpdateTime = _timeService->GetCurrentUtcTime();
  UpdateView(true);
  SendShowAnalytics();
}

void FriendsHubUIWindow::OnFriendsStatusUpdated() {
  _lastStatusesUpdateTime = _timeService->GetCurrentUtcTime();
  UpdateView(true);
}

void FriendsHubUIWindow::OnTabSwitched(const std::string& name, bool isSelected) {
  // The event also comes for the tab that is being left, and may repeat the shown one. Neither may
  // clear the search field.
  if (!isSelected || name == _shownTab) return;
  // Must run before _shownTab changes, since it asks which tab is being left. On the way from
  // friends to invitations it still finds the friends' tab there and removes the marks.
  ClearNewFriendTags();
  _shownTab = name;
  ShowInviteButton();
  _searchInputField->SetText("");
  SendShowAnalytics();
}

void FriendsHubUIWindow::ShowInviteButton() {
  SetVisible(_inviteButton, _shareService->IsEnabled() && _tabController->CurrentTabName() == _invitesTabName);
}

// Called when the player leaves a list: the marks go with the one that has them.
void FriendsHubUIWindow::ClearNewFriendTags() {
  if (_shownTab != _friendsTabName || !_friends->HasNewFriends()) return;
  SetVisible(_newFriendsFlag, false);
  for (const auto& slot : _myFriendsSlots) slot->SetNewTag(false);
  _friends->NewFriendsWatched();
  // The list is written anew and not added to, so whoever is no longer a friend drops out of it.
  MetaServer::ModifyClientInfo([](auto& clientInfo) {
    clientInfo.shownFriends.clear();
    for (const auto& [id, one] : MetaServer::Profile()->gameInfo.OrEmpty().friends)
      clientInfo.shownFriends.push_back(id);
  });
}

void FriendsHubUIWindow::SendShowAnalytics() {
  const bool isFriends = _tabController->CurrentTabName() == _friendsTabName;
  // std::exchange sets the current tab's flag and returns what it was. The first call for a tab
  // gets false and reports it; later ones return here.
  if (std::exchange(isFriends ? *s_myFriendsTabShown : *s_addFriendsTabShown, true)) return;
  if (isFriends)
    ZellAnalytics::ShowWindow("myFriend", Format("friendsCount:{0}", _friends->FriendsProfiles().size()), "uiWindow");
  else
    ZellAnalytics::ShowWindow("addFriend", Format("pendingInvites:{0}", _friends->IncomingFriendsInvites().size()),
                              "uiWindow");
}

// The row calls this also when the call has failed. Whether the two are friends now is seen from the profile, and an
// invitation that couldn't be declined comes back with the next refresh.
void FriendsHubUIWindow::OnInviteAnswered(const std::string& id, bool isAccepted) {
  s_log.Information("playerId: {0}", id);
  // An acceptance counts only if he is a friend now, a refusal only if he isn't. If accepting
  // failed, IsFriend gives false against true, and the invitation stays in the list to be answered
  // again.
  if (IsFriend(id) != isAccepted) return;
  const auto profile = isAccepted ? _friends->TryApplyIncomingInvite(id) : _friends->TryRemoveIncomingInvite(id);
  // No profile came back for this id, so there is nothing to announce and no list to redraw.
  if (!profile) return;
  UIService::RaiseNew<FriendInviteClickedInfo>(
      [&](FriendInviteClickedInfo& info) { info.Setup(isAccepted, profile, true); });
  UpdateView(false);
}

void FriendsHubUIWindow::OnRecommendationDeclined(const std::string& id) {
  _friends->RemoveDeclineRecommendationProfile(id);
  UpdateView(false);
}

Task<> FriendsHubUIWindow::FindPlayerByTag() {
  // Both the button and the input field's Submitted lead here. The turn is held until the
  // coroutine ends, also while a warning is awaited, so a second search meanwhile ends at the
  // check below.
  const auto turn = _search.TryEnter();
  const auto tag = ToUpper(_searchInputField->GetText());
  if (!turn || IsBlank(tag)) co_return;
  const auto [profile, verdict] = co_await MetaServer::FindPlayerProfileByTag(tag);
  // The player may have left during the call. Neither a warning nor a profile may then open over
  // the window he is in now; the same check follows the next call.
  if (!UIService::IsWindowCurrent<FriendsHubUIWindow>()) co_return;
  if (!profile) co_return co_await WarningPopup::ShowNotFound(verdict);
  const std::string id = profile->Id();
  // His own tag leads to his own profile, where there is nobody to invite.
  if (id == MetaServer::Profile()->Id()) {
    co_await UIService::OpenWindow<PlayerProfileUIWindow>(true);
    co_return;
  }
  const auto answer = co_await MetaServer::GetPlayerStatus(id);
  if (!UIService::IsWindowCurrent<FriendsHubUIWindow>()) co_return;
  if (answer.result == rpc::GetPlayerStatusResponse::Result::Failed)
    co_return co_await WarningPopup::ShowNotFound(answer.verdict);
  const auto isHim = [&](const auto& preview) { return preview->id == id; };
  auto state = FriendsPopupState::NotFriend;
  // An invitation on its way is looked for first. Friendship is read from the found profile, which
  // has just come from the backend, and not from the player's own.
  if (std::ranges::any_of(_friends->OutgoingFriendsInvites(), isHim))
    state = FriendsPopupState::InviteSend;
  else if (profile->gameInfo.OrEmpty().friends.Find(MetaServer::Profile()->Id()))
    state = FriendsPopupState::Friend;
  OpenFriendsProfile({profile, state, answer.status});
}

void FriendsHubUIWindow::CopyTagClick() { CopyTag(MetaServer::Profile()->Tag()); }

void FriendsHubUIWindow::InviteFriend() {
  _shareService->Share({Translate("Social/INVITE_TEXT"), Translate("Social/INVITE_LINK"),
                        [](ShareResult result) { s_log.Information("Share message result: {0}", result); }},
                       DestroyToken());
}

void FriendsHubUIWindow::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_playerSlotsPool", _playerSlotsPool);
  fields("_myFriendsTransform", _myFriendsTransform);
  fields("_invitesTransform", _invitesTransform);
  fields("_recentlyPlayersTransform", _recentlyPlayersTransform);
  fields("_noFriendsYetText", _noFriendsYetText);
  fields("_noRecommendationsYetText", _noRecommendationsYetText);
  fields("_inviteButton", _inviteButton);
  fields("_searchButton", _searchButton);
  fields("_copyTagButton", _copyTagButton);
  fields("_searchInputField", _searchInputField);
  fields("_tabController", _tabController);
  fields("_friendsTabName", _friendsTabName);
  fields("_invitesTabName", _invitesTabName);
  fields("_friendInvitesNotificator", _friendInvitesNotificator);
  fields("_newFriendsFlag", _newFriendsFlag);
  fields("_playerTag", _playerTag);
}

}  // namespace game::friends
