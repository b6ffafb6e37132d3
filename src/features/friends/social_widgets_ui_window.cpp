/*
 * Collects the invitations that the server reports and shows them as toasts, one after another,
 * while the player's own invitation to a team has a toast of its own. Server events of received
 * invitations only add to the queue; OnFrame decides when its front may be shown, and ShowNext and
 * ShowInvitation turn that into a model with callbacks for the buttons. An element whose Model()
 * is null counts as free, even while its hiding animation still runs. An incoming toast ends
 * through HideInvitation, which also starts the pause before the next one. While
 * _teamInviteSentTime is set, nothing is taken from the queue.
 */
#include "features/friends/social_widgets_ui_window.h"

#include <algorithm>

#include "features/friends/friends_hub_ui_window.h"
#include "features/friends/warning_popup.h"
#include "framework/locators/battle_services.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "framework/time/time_service.h"
#include "meta/rules/lists.h"
#include "meta/server/meta_server.h"
#include "meta/server/player_team.h"
#include "platform/localisation/localisation.h"
#include "protomodel/config/config.h"
#include "protomodel/lobbymember/lobbymember.proto.h"
#include "protomodel/player/profile.h"
#include "ui/screens/screen_events.h"
#include "ui/visual/visual_config.h"
#include "ui/windows/ui_service.h"

namespace game::friends {
namespace {

const LoggerOf<SocialWidgetsUIWindow> s_log;

constexpr TimeSpan kShortestShowing = std::chrono::seconds(10);

// The events name their sender's field differently, and the branch that doesn't fit is discarded
// at compile time. The result refers into the event, so it must not outlive it.
template <class E>
const std::shared_ptr<const protomodel::player::IProfile>& SenderOf(const E& invitation) {
  if constexpr (requires { invitation.profilePreview; })
    return invitation.profilePreview;
  else
    return invitation.profile;
}

// The window is matched by its class name as text, so the string has to follow a rename of that
// class. A window whose Shown() is empty counts as not shown.
bool IsLoadingScreenShown() {
  return static_cast<bool>(UIServiceCritical::FindTopWindow([](const UIWindowCritical& window) {
    return window.Shown().value_or(false) && ClassNameOf(window) == "LoadingScreenUIWindow";
  }));
}

// Joins several lambdas into one object whose overloads std::visit picks from by type. A new kind
// of invitation without its lambda fails to compile.
template <class... F>
struct Cases : F... {
  using F::operator()...;
};

}  // namespace

void InvitationUIElement::OnWake() {
  Localisation::LanguageChanges().Subscribe(this, &InvitationUIElement::OnLanguageChanged);
}

// Runs the slot's status update again with unchanged values. Without a model there is nothing to
// redraw.
void InvitationUIElement::OnLanguageChanged() {
  if (_model) _slot->UpdateSlotState(_model->player.status, _model->player.isDataUpdated);
}

// The parameter has been moved from by the time the slot is set up, so the slot must be given the
// stored model.
void InvitationUIElement::Show(FriendsHubModel model) {
  SetVisible(this, true);
  _model = std::move(model);
  _slot->Setup(*_model);
  _animator->SetTrigger("Show");
}

// The model goes at once, but the object stays visible until the animation reports its end to
// OnHide. A second call does nothing, so callers needn't check whether a toast is there.
void InvitationUIElement::Hide() {
  if (!_model) return;
  _animator->SetTrigger("Hide");
  _slot->DisableInteraction();
  _model.reset();
}

// Show may have been called while the hiding animation was still running. Then there is a model
// again, and the element must stay visible.
void InvitationUIElement::OnHide() {
  if (!_model) SetVisible(this, false);
}

void InvitationUIElement::VisitAnimation(AnimationEvents& events) {
  events("OnHide", [this] { OnHide(); }, {"Hide"});
}

void InvitationUIElement::Visit(Fields& fields) {
  fields("_slot", _slot);
  fields("_animator", _animator, ".");
}

// The spans are fixed to the clock and don't slide with the toasts. With minutes = 10, minute 29
// of an hour gives one span and minute 30 the next, so the count drops to 0 between them even if a
// toast began a moment ago.
void SocialWidgetsUIWindow::Limit::Update(DateTime now) {
  const auto minute = std::chrono::floor<std::chrono::minutes>(now.time_since_epoch()).count();
  if (const int current = static_cast<int>(minute / minutes); std::exchange(span, current) != current) shown = 0;
}

int SocialWidgetsUIWindow::Order() { return UIServiceCritical::Get<SocialWidgetsUIWindow>()->SortingOrder(); }

std::optional<bool> SocialWidgetsUIWindow::Shown() const { return _invitation->Model() || _awaitingTeamState->Model(); }

void SocialWidgetsUIWindow::OnAwake() {
  _timeService = GlobalServices::Get<ITimeService>();
  _invitesMuter = GlobalServices::Get<ISocialWidgetsInviteMuter>();
}

void SocialWidgetsUIWindow::OnEnable() {
  using Self = SocialWidgetsUIWindow;
  MetaServer::Subscribe<FriendInviteReceivedInfo>(this, &Self::OnInviteReceived<FriendInviteReceivedInfo>);
  MetaServer::Subscribe<TeamInviteReceivedInfo>(this, &Self::OnInviteReceived<TeamInviteReceivedInfo>);
  MetaServer::Subscribe<CustomMatchInviteReceived>(this, &Self::OnInviteReceived<CustomMatchInviteReceived>);
  MetaServer::Subscribe<TeamInviteSentInfo>(this, &Self::OnTeamInviteSent);
  MetaServer::Subscribe<TeamInviteDeclinedInfo>(this, &Self::OnTeamInviteDeclined);
  MetaServer::Subscribe<FriendAddedInfo>(this, &Self::OnFriendAdded);
  MetaServer::Subscribe<AuthenticatedEvent>(this, &Self::OnAuthenticated);
  UIService::Subscribe<FriendInviteClickedInfo>(this, &Self::OnInviteClicked);
  // A new team settles the player's own invitation, so its toast needn't wait for the timeout.
  _teamNews = GlobalServices::Get<PlayerTeam>()->Changed.Subscribe([this](const PlayerTeam::News& news) {
    if (!news.IsNewTeam()) return;
    HideTeamInvitation();
    FriendsHubUIWindow::GiveWayToTeam();
  });
}

// The elements are switched off directly here, without waiting for the end of their hiding
// animation. The queue is kept; what grows too old in the meantime is dropped by ShowNext.
void SocialWidgetsUIWindow::OnDisable() {
  MetaServer::UnsubscribeListener(this);
  UIService::UnsubscribeListener(this);
  _teamNews.End();
  HideInvitation();
  HideTeamInvitation();
  for (const auto& element : {_invitation, _awaitingTeamState}) SetVisible(element, false);
}

// Invitations without a sender are dropped here, which is why the code that handles queued and
// shown ones reads the profile without a check. The arrival time is stored because the age is
// counted from it and not from the showing.
template <class E>
void SocialWidgetsUIWindow::OnInviteReceived(const E& event) {
  s_log.Information("[{0}]", "OnInviteReceived");
  if (SenderOf(event)) _queue.emplace_back(Now(), event);
}

SocialWidgetsUIWindow::Settings SocialWidgetsUIWindow::ReadSettings() {
  const auto& look = VisualConfigProvider::SocialVisualConfig();
  const auto& settings = MetaServer::Config()->common.OrEmpty().invitationSettings.OrEmpty();
  // A value from the server counts only if it is above zero, so a 0 there can't switch a limit or
  // a pause off. The fallback loses its fraction: 0 from the server and 7.5 from the visual
  // configuration give 7.
  const auto choose = [](int value, float fallback) { return value > 0 ? value : static_cast<int>(fallback); };
  return {
      choose(settings.teamInvitationResponseWaitingTimeSec, look.teamInvitationResponseWaitingTimeSec),
      choose(settings.invitationPauseTimeSec, look.invitationPauseTimeSec),
      choose(settings.maxInvitationsPerMinute, static_cast<float>(look.maxInvitationsPerMinute)),
      choose(settings.maxInvitationsPer10Minutes, static_cast<float>(look.maxInvitationsPer10Minutes)),
      choose(settings.invitationShowingTimeSec, look.invitationShowingTimeSec),
  };
}

// The settings are read once and then kept, and until then no toast is started or timed out. The
// expiry of the player's own invitation comes before the queue is looked at, so that a waiting one
// can follow in the same frame. The limits are brought up to date before CanShowInvitation reads
// them.
void SocialWidgetsUIWindow::OnFrame() {
  if (!_settings && MetaServer::ConfigThatAvailableAfterInitialize()) _settings = ReadSettings();
  if (!_settings) return;
  const auto now = Now();
  if (_teamInviteSentTime &&
      now - *_teamInviteSentTime > std::chrono::seconds(_settings->teamInvitationResponseWaitingTimeSec))
    HideTeamInvitation();
  _perMinute.Update(now);
  _per10Minutes.Update(now);
  if (!_invitation->Model() && !_teamInviteSentTime && !_queue.empty() && CanShowInvitation()) ShowNext();
  if (_invitation->Model() && now > _endInvitationShowingTime) HideInvitation();
}

// A limit stops only who has passed it, so that one invitation more is shown. During battles none is.
bool SocialWidgetsUIWindow::CanShowInvitation() const {
  // With a limit of 3 per minute, counts from 0 to 3 pass, which makes four toasts. _settings is
  // read unchecked, so this may be called only once OnFrame has found them.
  return !BattleServices::GetBattleCancellationToken().CanBeCancelled() && Now() >= _nextShowingTime &&
         _perMinute.shown <= _settings->maxInvitationsPerMinute &&
         _per10Minutes.shown <= _settings->maxInvitationsPer10Minutes && !IsLoadingScreenShown() &&
         !_invitesMuter->IsIncomingInvitesMuted();
}

// Skips invitations that have waited for too long. The others stay at least until they can have been read and answered.
void SocialWidgetsUIWindow::ShowNext() {
  while (!_queue.empty() && !_invitation->Model()) {
    // The entry is moved out of the queue before pop_front destroys it.
    const auto [received, invitation] = std::move(_queue.front());
    _queue.pop_front();
    // One duration serves both as the longest age in the queue and as the full length of the
    // progress bar. It is a member because CalculateProgress divides by it while the toast is
    // shown.
    _showingTime = std::chrono::seconds(std::holds_alternative<FriendInviteReceivedInfo>(invitation)
                                            ? _settings->invitationShowingTimeSec
                                            : _settings->teamInvitationResponseWaitingTimeSec);
    const auto now = Now();
    if (now >= received + _showingTime) continue;
    // With a showing time of 30 seconds and an invitation that came 25 seconds ago, only 5 would
    // be left, so it stays for 10 from now. With a showing time of 6 the guaranteed time is 6,
    // since the shorter of the two is taken.
    _endInvitationShowingTime = std::max(received + _showingTime, now + std::min(_showingTime, kShortestShowing));
    ShowInvitation(invitation);
  }
}

void SocialWidgetsUIWindow::ShowInvitation(const Invitation& invitation) {
  constexpr auto kName = "ShowInvitation";
  FriendsHubModel model{.onProgress = [this] { return CalculateProgress(); }};
  // The status isn't taken from the event: each sender is shown as online.
  model.player.status = protomodel::player::PlayerStatus::Online;
  model.player.isDataUpdated = true;
  // These two answers serve team and custom match invitations. The case for friends below replaces
  // both, because there the answer is checked against the friend list.
  model.onDenyButtonClicked = [this](const std::string& id) { OnDeny(id); };
  model.onApplyButtonClicked = [this](const std::string& id) { OnApplied(id); };
  std::visit(Cases{
                 [&](const FriendInviteReceivedInfo& info) {
                   s_log.Information("[{0}] show friend invitation from id {1}", kName, info.profile->Id());
                   model.player.profile = info.profile;
                   model.player.state = FriendsHubSlotState::FriendInvitationReceivedState;
                   model.onApplyButtonClicked = [this](const std::string& id) { OnFriendAnswered(id, true); };
                   model.onDenyButtonClicked = [this](const std::string& id) { OnFriendAnswered(id, false); };
                 },
                 [&](const TeamInviteReceivedInfo& info) {
                   s_log.Information("[{0}] show team invitation from id {1}", kName, info.profile->Id());
                   model.player.profile = info.profile;
                   model.player.state = FriendsHubSlotState::TeamInvitationReceivedState;
                   model.player.teamId = info.teamId;
                 },
                 [&](const CustomMatchInviteReceived& info) {
                   s_log.Information("[{0}] show team invitation from id {1}", kName, info.profilePreview->Id());
                   model.player.profile = info.profilePreview;
                   model.player.state = FriendsHubSlotState::CustomMatchReceivedState;
                   // The model doesn't carry the whole event, so it is kept here for OnApplied,
                   // which passes it on.
                   _customMatchInvite = info;
                 },
             },
             invitation);
  _invitation->Show(std::move(model));
  // Only toasts that were really shown count: neither those dropped for their age nor the player's
  // own invitation use up the limits.
  ++_perMinute.shown;
  ++_per10Minutes.shown;
  s_log.Information("[{0}] finished. Shown per minute: {1}; per 10 minutes: {2}", kName, _perMinute.shown,
                    _per10Minutes.shown);
}

// The pause is counted from this call, even if no toast was shown. Before the settings are there
// its length isn't known, and none is set. The stored custom match invitation is lost here, so
// whoever still needs it must take it first.
void SocialWidgetsUIWindow::HideInvitation() {
  s_log.Information("[{0}]", "HideInvitation");
  _invitation->Hide();
  _customMatchInvite.reset();
  if (_settings) _nextShowingTime = Now() + std::chrono::seconds(_settings->invitationPauseTimeSec);
}

// Compares only the sender and not the kind of invitation; OnFriendAdded therefore looks at the
// state as well. It is false once hiding has begun, so a late press on a button of a closing toast
// is ignored.
bool SocialWidgetsUIWindow::IsShowing(const std::string& playerId) const {
  return _invitation->Model() && _invitation->Model()->player.profile->Id() == playerId;
}

// The backend may have refused: then the two aren't friends.
void SocialWidgetsUIWindow::OnFriendAnswered(const std::string& id, bool isAccepted) {
  s_log.Information("[{0}] id: {1}", isAccepted ? "OnAcceptFriendInvitation" : "OnDeclineFriendInvitation", id);
  if (!IsShowing(id)) return;
  s_log.Information("[{0}] same id: {1}", isAccepted ? "OnAcceptFriendInvitation" : "OnDeclineFriendInvitation", id);
  // The event is raised only if the friend list agrees with the answer: accepted and now a friend,
  // or declined and not a friend. After an acceptance that didn't take effect the toast just goes.
  // The event needs the profile from the model, so it must be raised before HideInvitation.
  const bool isFriend = MetaServer::Profile()->gameInfo.OrEmpty().friends.Find(id);
  if (isFriend == isAccepted)
    UIService::RaiseNew<FriendInviteClickedInfo>(
        [&](FriendInviteClickedInfo& info) { info.Setup(isAccepted, _invitation->Model()->player.profile, false); });
  HideInvitation();
}

// The player goes to his team, or to the room: other invitations have lost their meaning.
void SocialWidgetsUIWindow::OnApplied(const std::string& id) {
  s_log.Information("[{0}] id: {1}", "OnApplyInvitation", id);
  if (!IsShowing(id)) return;
  _queue.clear();
  // Taken out before HideInvitation, which would clear it. It is empty for a team invitation, and
  // then nothing more is done here.
  const auto customMatch = std::exchange(_customMatchInvite, std::nullopt);
  HideInvitation();
  if (!customMatch) return;
  FriendsHubUIWindow::GiveWayToTeam();
  GlobalServices::Get<ISocialInvitations>()->OnCustomMatchInviteApplied.Raise(*customMatch);
}

void SocialWidgetsUIWindow::OnDeny(const std::string& id) {
  s_log.Information("[{0}] id: {1}", "OnDeny", id);
  if (IsShowing(id)) HideInvitation();
}

// Answers given on the toast itself are handled by OnFriendAnswered; this one is for those given
// in the friends hub, where the same invitation may be queued or shown here.
void SocialWidgetsUIWindow::OnInviteClicked(const FriendInviteClickedInfo& event) {
  if (!event.isClickedInFriendsHub || !event.profile) return;
  const std::string id = event.profile->Id();
  s_log.Information("[{0}] id: {1}", "OnInviteClicked", id);
  ForgetFriendInvitation(id);
  if (!IsShowing(id)) return;
  s_log.Information("[{0}] same profile id {1}", "OnInviteClicked", id);
  HideInvitation();
}

// It has been answered before its turn came.
void SocialWidgetsUIWindow::ForgetFriendInvitation(const std::string& playerId) {
  // Only friend invitations are removed. An invitation to a team or a custom match from the same
  // player stays in the queue.
  std::erase_if(_queue, [&](const auto& entry) {
    const auto* const invitation = std::get_if<FriendInviteReceivedInfo>(&entry.second);
    return invitation && invitation->profile->Id() == playerId;
  });
}

// He has accepted the player's own invitation while his was on its way.
void SocialWidgetsUIWindow::OnFriendAdded(const FriendAddedInfo& event) {
  if (!event.friendPreview) return;
  const std::string id = event.friendPreview->Id();
  ForgetFriendInvitation(id);
  // A toast by which the new friend invites to a team or a match is still of use and stays.
  if (IsShowing(id) && _invitation->Model()->player.state == FriendsHubSlotState::FriendInvitationReceivedState)
    HideInvitation();
}

// The queue and the toasts belong to one player, so they are dropped only when another takes his
// place and survive a new login otherwise.
void SocialWidgetsUIWindow::OnAuthenticated(const AuthenticatedEvent& event) {
  if (!_player.IsReplacedBy(*event.profile)) return;
  _queue.clear();
  HideInvitation();
  HideTeamInvitation();
}

void SocialWidgetsUIWindow::OnTeamInviteSent(const TeamInviteSentInfo& event) {
  s_log.Information("[{0}]", "OnTeamInviteSent");
  // After a broken line the answer to the invitation may come later than the team.
  const auto& team = GlobalServices::Get<PlayerTeam>()->Current();
  if (team && FindById(event.profile->Id(), team->members)) return;
  if (_invitation->Model()) {
    s_log.Information("[{0}] invite is showing. Try to hide invitation", "OnTeamInviteSent");
    // The player's own invitation takes precedence: the incoming toast is closed for good and
    // doesn't return to the queue.
    HideInvitation();
  }
  // Holds the queue back and is the start of the progress and the timeout. Another invitation sent
  // meanwhile replaces the model and starts the time anew.
  _teamInviteSentTime = Now();
  FriendsHubModel model{.onProgress = [this] { return CalculateProgress(); }};
  // The values are given by position, so they must follow the order of the members.
  model.player = {event.profile, FriendsHubSlotState::TeamInvitationSentState, event.status, event.teamId, true};
  _awaitingTeamState->Show(std::move(model));
}

// A player who was invited earlier may decline while another invitation is shown.
void SocialWidgetsUIWindow::OnTeamInviteDeclined(const TeamInviteDeclinedInfo& event) {
  const auto& shown = _awaitingTeamState->Model();
  if (!shown || !event.profile || shown->player.profile->Id() != event.profile->Id()) return;
  s_log.Information("[{0}] id: {1}", "OnTeamInviteDeclined", event.profile->Id());
  // The pointer in shown leads into the model that this call destroys, so it must not be used
  // afterwards.
  HideTeamInvitation();
  s_log.Information("[{0}] type: {1}", "ShowError", WarningPopupType::PlayerDeclinedTeamInvitation);
  WarningPopup::Show(WarningPopupType::PlayerDeclinedTeamInvitation).Forget();
}

// The toast and the time are cleared together, as they are set together; a time left behind would
// block the queue.
void SocialWidgetsUIWindow::HideTeamInvitation() {
  s_log.Information("[{0}]", "HideTeamInvitation");
  _awaitingTeamState->Hide();
  _teamInviteSentTime.reset();
}

// Both toasts use this for the share of time left. An own invitation sent 5 seconds ago with 20 to
// wait gives 1 - 5/20 = 0.75; an incoming one with 10 of 30 seconds left gives about 0.33. The
// conversion to float comes before the division, since whole seconds would lose the fraction.
float SocialWidgetsUIWindow::CalculateProgress() const {
  using Seconds = std::chrono::duration<float>;
  if (_teamInviteSentTime)
    return 1 - Seconds(Now() - *_teamInviteSentTime) / Seconds(_settings->teamInvitationResponseWaitingTimeSec);
  return _invitation->Model() ? Seconds(_endInvitationShowingTime - Now()) / Seconds(_showingTime) : 0;
}

DateTime SocialWidgetsUIWindow::Now() const { return _timeService->GetCurrentUtcTime(); }

void SocialWidgetsUIWindow::Visit(Fields& fields) {
  UIWindowCritical::Visit(fields);
  fields("_invitation", _invitation);
  fields("_awaitingTeamState", _awaitingTeamState);
}

}  // namespace game::friends
