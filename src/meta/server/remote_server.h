// The client's own road to the backend, and what it knows of the player.
#pragma once

#include <chrono>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "framework/time/time_service.h"
#include "meta/events/meta_events.h"
#include "meta/server/i_server.h"
#include "meta/server/triggered_rules.h"
#include "net/service/service_manager.h"
#include "platform/core/stopwatch.h"
#include "platform/tasks/completion_source.h"

namespace game {

// Tells the meta-game of logins, of lost connections and of what the backend pushes. Edits of the client's part of the
// profile are sent together, once a period.
class RemoteServer final : public Implements<IServer> {
 public:
  // The first login is told to the meta-game once the task has ended.
  RemoteServer(std::shared_ptr<MetaEventBus> events, std::shared_ptr<ITimeService> timeService,
               std::shared_ptr<ServiceManager> services, std::vector<std::shared_ptr<ITriggeredRules>> rules,
               std::chrono::nanoseconds savePeriod, std::function<Task<>()> taskToRunAfterLoginButBeforeCallbacks);

  std::shared_ptr<protomodel::player::Profile> Profile() const override { return _profile; }
  std::shared_ptr<protomodel::config::Config> Config() const override { return _config; }
  Task<RpcResult<void>> Send(RpcRequest request, int retries) override;
  void ApplyServerProfile(std::shared_ptr<protomodel::player::Profile> profile) override;
  void ModifyClientInfo(const ClientInfoEdit& action) override;
  Task<> ModifyClientInfoAsync(ClientInfoEdit action, CancellationToken token) override;
  Task<> SavePendingEdits() override;
  void ResetFetchedProfileState() override;

 private:
  using SaveRequest = TaskCompletionSource<>;

  void ListenToLogins();
  void ListenToPushes();
  void OnAuthenticated(std::shared_ptr<LoginResponse> response);
  void OnAuthenticationDeclined(const std::shared_ptr<LoginResponse>& response);
  Task<> AnnounceLogin(std::shared_ptr<LoginResponse> response);
  template <class E, class... Values>
  void Invoke(Values... values);
  template <class Push, class Handler>
  void On(RpcMethod method, Handler handler);

  void TakeEditsOfOthers(const protomodel::player::Profile& profile);
  Task<> FetchProfile(CancellationToken token);
  void AnnounceProfile();

  Task<> InternalUpdate();
  Task<> SaveClient();

  std::shared_ptr<MetaEventBus> _events;
  std::shared_ptr<ITimeService> _timeService;
  std::shared_ptr<ServiceManager> _services;
  std::vector<std::shared_ptr<ITriggeredRules>> _rules;
  const std::function<Task<>()> _taskAfterLogin;  // may be null
  std::optional<std::string> _preparedPlayer;     // for whom it has succeeded last

  std::shared_ptr<protomodel::player::Profile> _profile;
  bool _isOfFormerPlayer = false;  // the profile, from the answer to another one's login until that is complete
  std::shared_ptr<protomodel::player::Profile> _nextProfile;  // the other one's, if the backend has pushed it meanwhile
  std::shared_ptr<protomodel::config::Config> _config;
  bool _fetchedServerProfile = false;
  bool _hasLaterProfile = false;  // than that of the last login, whose configuration may still be on its way
  // The player's team, where there has been news of it since the last login's answer, which names an earlier one.
  std::optional<std::shared_ptr<protomodel::lobby::Lobby>> _laterTeam;
  // The client's part of the profile as this device has last got or saved it, and had before the last login.
  std::shared_ptr<const protomodel::player::ClientInfo> _savedInfo;
  std::shared_ptr<const protomodel::player::ClientInfo> _infoBeforeLogin;
  std::shared_ptr<const protomodel::player::Profile> _announcedProfile;
  Stopwatch _sinceLogin;             // since its answer has come
  CancellationTokenSource _account;  // cancelled when another one may come
  CancellationTokenSource _line;     // cancelled when it breaks

  std::shared_ptr<SaveRequest> _activeSaveRequest;  // of edits that no save has taken along yet
  bool _isSaving = false;
  std::vector<Subscription> _subscriptions;
};

}  // namespace game
