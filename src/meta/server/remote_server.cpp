/*
 * Keeps the player's profile and the configuration in step with the backend and passes its news on
 * as events. Profiles from logins, pushes and GetProfile go through ApplyServerProfile, which
 * decides whose version of the client's own part stays. Local edits of that part change _profile
 * at once and leave a SaveRequest, which InternalUpdate or SavePendingEdits hands to SaveClient.
 * From an accepted login until OnAuthenticated, newer news is remembered so that the login's
 * answer can't undo it. Cancelling _account ends work for a former player, and cancelling _line
 * ends what belongs to a lost connection.
 */
#include "meta/server/remote_server.h"

#include <utility>

#include "framework/logging/log_manager.h"
#include "meta/config/known_entries.h"
#include "meta/server/merge_edits.h"
#include "net/calls/match_calls.h"
#include "platform/storage/player_keys.h"
#include "platform/tasks/combine.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/config/config.h"
#include "protomodel/lobby/lobby.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/player/profile_preview.h"

namespace game {
namespace {

using protomodel::player::ClientInfo;

const LoggerOf<RemoteServer> s_log;

// Whether the player has gained, paid or chosen something. Logins and the client's own notes are no progress.
bool HasProgressed(const protomodel::player::Profile& before, protomodel::player::Profile now) {
  // The newer profile is a copy, so making these parts equal changes nobody else's object.
  now.info = before.info;
  now.clientInfo = before.clientInfo;
  return now != before;
}

}  // namespace

RemoteServer::RemoteServer(std::shared_ptr<MetaEventBus> events, std::shared_ptr<ITimeService> timeService,
                           std::shared_ptr<ServiceManager> services,
                           std::vector<std::shared_ptr<ITriggeredRules>> rules, std::chrono::nanoseconds savePeriod,
                           std::function<Task<>()> taskToRunAfterLoginButBeforeCallbacks)
    : _events(std::move(events)),
      _timeService(std::move(timeService)),
      _services(std::move(services)),
      _rules(std::move(rules)),
      _taskAfterLogin(std::move(taskToRunAfterLoginButBeforeCallbacks)) {
  _subscriptions.push_back(FrameLoop::AddListener(
      FramePhase::Update, [this, savePeriod, next = GameTime::SinceStart() + savePeriod]() mutable {
        AnnounceProfile();
        if (GameTime::SinceStart() < next) return;
        // Counted from now and not from the time that was due, so a long frame causes no burst:
        // with a period of 5 s, a frame at 17 s sets the next update to 22 s.
        next = GameTime::SinceStart() + savePeriod;
        // Nobody waits for it, so a slow update can still be running when the next begins.
        // SaveClient guards itself with _isSaving.
        InternalUpdate().Forget();
      }));
  ListenToLogins();
  ListenToPushes();
}

// Raises an event and says so in the log.
template <class E, class... Values>
void RemoteServer::Invoke(Values... values) {
  s_log.Information("Invoke {0}", Type::Of<E>().Name());
  Raise<E>(*_events, std::move(values)...);
}

void RemoteServer::ListenToLogins() {
  _services->OnAuthenticatedSuccess.Subscribe(this, &RemoteServer::OnAuthenticated);
  _services->OnAuthenticationDeclined.Subscribe(this, &RemoteServer::OnAuthenticationDeclined);
  _services->OnRegisterDeclined.Subscribe(this, &RemoteServer::OnAuthenticationDeclined);
  const auto keep = [this](Subscription subscription) { _subscriptions.push_back(std::move(subscription)); };
  // Recorded whoever raises the event, so that AnnounceProfile doesn't announce the same profile
  // again.
  _events->Subscribe<ProfileChangedEvent>(
      this, [this](const ProfileChangedEvent& event) { _announcedProfile = event.profile; });
  // The optional has three states: empty means no news since the login was accepted, null means
  // that the team is gone, and otherwise it holds the newer team.
  const auto keepTeam = [this](const auto& event) { _laterTeam = event.lobby; };
  _events->Subscribe<LobbyChangedEvent>(this, keepTeam);
  _events->Subscribe<TeamInviteAppliedInfo>(this, keepTeam);
  _events->Subscribe<LobbyRemovedEvent>(this, [this](const LobbyRemovedEvent&) { _laterTeam = nullptr; });
  keep(_services->OnLoginAccepted.Subscribe([this] {
    // Another backend may have taken the address. What the former player has begun isn't for the new one's account.
    if (_services->GetAuthenticator()->IsOtherPlayer()) {
      _isOfFormerPlayer = true;  // Whoever is interrupted now may ask for something else at once.
      ResetFetchedProfileState();
    }
    _hasLaterProfile = false;
    _laterTeam = std::nullopt;
    _nextProfile = nullptr;
    // The client's part as the backend was last known to have it. It is null after the reset
    // above, and then TakeEditsOfOthers merges nothing.
    _infoBeforeLogin = _savedInfo;
    _sinceLogin = Stopwatch();
  }));
  keep(_services->OnConnectionFail.Subscribe([this](const ClientException&) { Invoke<DisconnectedEvent>(); }));
  keep(_services->OnServerMaintenance.Subscribe([this](std::int64_t ends) { Invoke<MaintenanceEvent>(ends); }));
  keep(_services->OnDisconnected.Subscribe([this] {
    // A fresh source is in place before the old one is cancelled, so whoever reacts to the
    // cancelling gets a usable token.
    std::exchange(_line, {}).Cancel();
    Invoke<DisconnectedEvent>();
  }));
  keep(_services->OnErrorReceived.Subscribe(
      [this](protomodel::rpc::RpcErrorType type) { Invoke<ServerErrorReceivedEvent>(type); }));
}

void RemoteServer::OnAuthenticated(std::shared_ptr<LoginResponse> response) {
  // Lowered first, or ApplyServerProfile would put the login's profile aside once more.
  _isOfFormerPlayer = false;
  // This has to precede ApplyServerProfile: the edits are merged into the current profile, whose
  // client part is then carried over into the new one.
  if (response->profile) TakeEditsOfOthers(*response->profile);
  // A profile that was applied after the login was accepted is newer than the login's and stays.
  if (!_profile || !_hasLaterProfile) ApplyServerProfile(response->profile.Hold());
  // Held back while the player was changing, so it goes on top of the login's own profile. Null
  // does nothing.
  ApplyServerProfile(std::exchange(_nextProfile, nullptr));
  // A login without a configuration leaves the earlier one in use.
  if (response->configPartial) {
    _config = response->configPartial.Hold();
    LeaveOutUnknownEntries(*_config);
  }
  if (!_config) {
    s_log.Error("[Config] Config is null! User cannot start the game");
    return;
  }
  if (!_profile) {
    s_log.Error("The login has brought no profile. The player cannot start the game");
    return;
  }
  // The configuration has come meanwhile, which may take long.
  if (response->time > 0)
    _timeService->SynchronizeWithServerResponseTime(response->time + _sinceLogin.ElapsedMilliseconds());
  AnnounceLogin(std::move(response)).Forget();
}

void RemoteServer::OnAuthenticationDeclined(const std::shared_ptr<LoginResponse>& response) {
  using Result = LoginResponse::LoginResult;
  // Other refusals raise no event here.
  if (response->result == Result::UnsupportedVersion || response->result == Result::VersionDowngrade)
    Invoke<UpdateRequiredEvent>();
}

Task<> RemoteServer::AnnounceLogin(std::shared_ptr<LoginResponse> response) {
  // Copied, since _profile may be replaced while the task runs.
  const std::string player = _profile->Id();
  // The task runs once for each change of player. After a failure _preparedPlayer stays as it was,
  // so the next login tries again.
  if (_taskAfterLogin && _preparedPlayer != player) {
    const auto task = _taskAfterLogin();
    co_await task.Ended();
    if (const auto error = task.Error())
      s_log.Error(error, "The task after the login failed. It runs again after the next one");
    else
      _preparedPlayer = player;
  }
  // The team is read only now, so news that came during the task counts too. A remembered null
  // also wins over the login's lobby.
  Invoke<AuthenticatedEvent>(_profile, _config, _laterTeam.value_or(response->lobby.Hold()));
  if (response->profile) Invoke<ProfileChangedEvent>(_profile);
}

// The player may have gone on with another device, and paid there.
void RemoteServer::TakeEditsOfOthers(const protomodel::player::Profile& profile) {
  // A base exists only when a profile has been applied before, so _profile is set whenever the
  // first condition lets it through.
  if (!_infoBeforeLogin || _profile->Id() != profile.Id() || !profile.clientInfo) return;
  MergeEdits(*_infoBeforeLogin, *profile.clientInfo, _profile->clientInfo.Set());
  // The same pointer means that no save has been answered since the login was accepted. Otherwise
  // _savedInfo is already newer than the login's part.
  if (_savedInfo == _infoBeforeLogin) _savedInfo = std::make_shared<ClientInfo>(*profile.clientInfo);
}

void RemoteServer::ApplyServerProfile(std::shared_ptr<protomodel::player::Profile> profile) {
  if (!profile || profile == _profile) return;
  if (_isOfFormerPlayer) {
    // A later profile replaces one that is already waiting.
    _nextProfile = std::move(profile);
    return;
  }
  const bool isOtherPlayer = !_profile || _profile->Id() != profile->Id();
  if (isOtherPlayer) SetPlayerOfKeys(profile->Id());
  // For the same player the local part is kept, as it may hold edits that the backend hasn't got.
  // For another player, or after a reset, the backend's part is taken and also recorded as saved.
  if (!isOtherPlayer && _fetchedServerProfile)
    profile->clientInfo = protomodel::Part(_profile->clientInfo);  // a copy
  else
    _savedInfo = std::make_shared<ClientInfo>(profile->clientInfo.OrEmpty());
  _profile = std::move(profile);
  _fetchedServerProfile = true;
  _hasLaterProfile = true;
}

// Refusals and some answers change the profile without an event of their own. This raises one a frame later.
void RemoteServer::AnnounceProfile() {
  if (!_announcedProfile || _profile == _announcedProfile) return;
  // Compared by content, since a new object may say the same as the old.
  const bool isNew = *_profile != *_announcedProfile;
  // Updated even when nothing differs, so that the full comparison isn't made again in every
  // frame, and before the event, so that a handler finds it in order.
  _announcedProfile = _profile;
  if (isNew) Raise<ProfileChangedEvent>(*_events, _profile);
}

void RemoteServer::ResetFetchedProfileState() {
  _fetchedServerProfile = false;
  _savedInfo = nullptr;
  std::exchange(_account, {}).Cancel();
  // Releases those who wait in ModifyClientInfoAsync, though nothing was saved.
  if (const auto save = std::exchange(_activeSaveRequest, nullptr)) save->TrySetResult();
}

// A request that nobody has answered has been carried out all the same when the profile has changed meanwhile. The
// backend knows it by its key: asked once more, it only tells what has come of it. Where nothing has changed it isn't
// asked, because it would carry out now what the player may have given up.
Task<RpcResult<void>> RemoteServer::Send(RpcRequest request, int retries) {
  if (_isOfFormerPlayer) co_return RpcResult<void>();  // Whoever asks means him.
  // Taken now, because a reset replaces _account; this token stays with the account for which the
  // request was made.
  const auto account = _account.Token();
  const CancellationTokenSource call(request.options.token, account);
  request.options.token = call.Token();
  const auto before = _profile;
  auto result = co_await _services->SendRequest(request, retries);
  if (request.options.repeats > 0 && result.IsUnknown()) {
    // This has to end before the comparison below, as it is what brings _profile up to date.
    co_await FetchProfile(call.Token());
    if (before && !call.IsCancelled() && HasProgressed(*before, *_profile)) {
      request.options.repeats = kWrittenOnce;
      // The second answer counts only if there is one; otherwise the caller gets the first,
      // unknown result.
      if (const auto answer = co_await _services->SendRequest(std::move(request), 0); answer.response) result = answer;
    }
  }
  // An answer for a former account is withheld, so that the caller can't apply it to the new one.
  co_return account.IsCancelled() ? RpcResult<void>() : result;
}

Task<> RemoteServer::FetchProfile(CancellationToken token) {
  const auto result =
      co_await _services->SendRequest(calls::GetProfile.Request(calls::GetProfile.Message(), token), kUntilAnswered);
  // An answer that arrives after the cancelling may be the former player's profile, and isn't
  // applied.
  if (result.response && !token.IsCancelled())
    ApplyServerProfile(std::static_pointer_cast<protomodel::rpc::ProfileResponse>(result.response)->profile.Hold());
}

void RemoteServer::ModifyClientInfo(const ClientInfoEdit& action) {
  if (!_profile) {
    s_log.Error("The client's part of the profile can't be edited before the first login");
    return;
  }
  if (action) action(_profile->clientInfo.Set());
  // Edits made before the next save share one request. An empty action changes nothing but still
  // asks for a save.
  if (!_activeSaveRequest) _activeSaveRequest = std::make_shared<SaveRequest>();
}

Task<> RemoteServer::ModifyClientInfoAsync(ClientInfoEdit action, CancellationToken token) {
  ModifyClientInfo(action);
  // There is no request when ModifyClientInfo has refused for want of a profile.
  if (!_activeSaveRequest) co_return;
  // The token ends only the waiting; the save itself goes on. Errors are logged and not thrown, so
  // a return from here is no proof that the edit was saved.
  const auto saved = WithCancellation(_activeSaveRequest->Task(), token);
  co_await saved.Ended();
  const auto error = saved.Error();
  if (IsCancellation(error))
    s_log.Error("Save profile awaiting was cancelled");
  else if (error)
    s_log.Error(error, "Save profile awaiting error");
}

Task<> RemoteServer::InternalUpdate() {
  if (!_fetchedServerProfile || !_config || _services->IsDisconnected()) co_return;
  for (const auto& rules : _rules) co_await rules->UpdateTimers(_line.Token());
  // Asked again, since the connection may have been lost while the rules were waiting.
  if (!_services->IsDisconnected()) co_await SaveClient();
}

Task<> RemoteServer::SavePendingEdits() {
  // A running save may lack the latest edits, and SaveClient would return at once beside it.
  if (_isSaving) co_await WaitUntil([this] { return !_isSaving; });
  if (_fetchedServerProfile && !_services->IsDisconnected()) co_await SaveClient();
}

// One save at a time, and only on the line for which it was made: transports repeat what stays without an answer, and
// would do so behind a newer one, or one of another device.
Task<> RemoteServer::SaveClient() {
  if (!_activeSaveRequest || _isSaving) co_return;
  // Taken out first, so that edits made during the call leave a new request for the next save.
  const auto save = std::exchange(_activeSaveRequest, nullptr);
  const auto account = _account.Token();
  // Once answered, this message is recorded as saved and not _profile, which may have been edited
  // meanwhile.
  const auto message = calls::SaveClient.Message(_profile->clientInfo);
  const auto sent = Send(calls::SaveClient.Request(message, _line.Token()), calls::SaveClient.retries);
  _isSaving = true;
  co_await sent.Ended();
  _isSaving = false;
  const auto error = sent.Error();
  if (IsCancellation(error))
    s_log.Warning("Saving the client's part of the profile was cancelled");
  else if (error)
    s_log.Error(error, "The client's part of the profile can't be saved");
  // Without an answer a new request is left for the next update, unless a later edit has left one
  // or the account has changed.
  const bool isAnswered = !error && sent.Result().response;
  if (isAnswered)
    _savedInfo = std::make_shared<ClientInfo>(message.clientInfo.OrEmpty());
  else if (!account.IsCancelled() && !_activeSaveRequest)
    _activeSaveRequest = std::make_shared<SaveRequest>();
  // Done in either case, or those who wait would hang after a failed save.
  save->TrySetResult();
}

// The transport keeps its handlers for longer than this server may live.
template <class Push, class Handler>
void RemoteServer::On(RpcMethod method, Handler handler) {
  _services->RegisterServerEvent<Push>(method, [server = WeakSelf(), handler](const std::shared_ptr<Push>& push) {
    // The locked pointer also keeps the server alive until the handler is through.
    if (const auto alive = server.lock()) handler(*push);
  });
}

void RemoteServer::ListenToPushes() {
  namespace rpc = protomodel::rpc;
  On<rpc::UpdateEvent>(RpcMethod::Update, [this](const auto& push) {
    if (!push.profile) return;
    // The profile may be put aside here while the player is changing, so the event carries the
    // current one and not the push's.
    ApplyServerProfile(push.profile.Hold());
    Raise<ProfileChangedEvent>(*_events, _profile);
  });
  On<rpc::FriendInviteReceivedEvent>(RpcMethod::FriendInviteReceived, [this](const auto& push) {
    Raise<FriendInviteReceivedInfo>(*_events, push.senderProfile.Hold());
  });
  // Only the friend's event is raised here. The changed profile is announced by AnnounceProfile in
  // a later frame, as it is after a removal.
  On<rpc::FriendAddedEvent>(RpcMethod::FriendAdded, [this](const auto& push) {
    ApplyServerProfile(push.profile.Hold());
    Raise<FriendAddedInfo>(*_events, push.friendPreview.Hold());
  });
  On<rpc::FriendRemovedEvent>(RpcMethod::FriendRemoved, [this](const auto& push) {
    ApplyServerProfile(push.profile.Hold());
    Raise<FriendRemovedInfo>(*_events, push.formerFriendId);
  });
  On<rpc::TeamInviteReceivedEvent>(RpcMethod::TeamInviteReceived, [this](const auto& push) {
    Raise<TeamInviteReceivedInfo>(*_events, push.teamId, push.senderProfile.Hold());
  });
  On<rpc::TeamInviteAppliedEvent>(RpcMethod::TeamInviteApplied, [this](const auto& push) {
    Raise<TeamInviteAppliedInfo>(*_events, push.profileWhoApplied.Hold(), push.lobby.Hold());
  });
  On<rpc::TeamInviteDeclinedEvent>(RpcMethod::TeamInviteDeclined, [this](const auto& push) {
    Raise<TeamInviteDeclinedInfo>(*_events, push.profileWhoDeclined.Hold());
  });
  On<rpc::CustomMatchInviteReceivedEvent>(RpcMethod::CustomMatchInviteReceived, [this](const auto& push) {
    Raise<CustomMatchInviteReceived>(*_events, push.roomId, push.battleMode, push.senderProfilePreview.Hold());
  });
  On<rpc::LobbyChangedEvent>(RpcMethod::LobbyChanged, [this](const auto& push) {
    Raise<LobbyChangedEvent>(*_events, push.lobby.Hold(), push.maxWaitingTime);
  });
  On<rpc::LobbyRemovedEvent>(RpcMethod::LobbyRemoved, [this](const auto&) { Raise<LobbyRemovedEvent>(*_events); });
  On<rpc::MatchFoundEvent>(RpcMethod::MatchFound, [this](const auto& push) {
    Raise<MatchFoundInfo>(*_events, push.roomName, push.roomMasterId, push.roomRegion);
  });
  On<rpc::MatchSearchTimedOutEvent>(RpcMethod::MatchSearchTimedOut,
                                    [this](const auto&) { Raise<MatchSearchTimedOutInfo>(*_events); });
}

}  // namespace game
