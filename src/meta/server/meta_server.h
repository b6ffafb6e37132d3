// The one front through which the meta-game reaches its backend, the player's profile and the configuration.
//
//   const auto rewards = co_await MetaServer::TakeDailyQuestReward(questId);
//
// Its operations are declared by family in the folder beside this file. They never fail for want of an answer or for a
// refusal: their results say so. Most raise their events in either case.
#pragma once

#include <functional>
#include <memory>
#include <utility>
#include <vector>

#include "meta/events/meta_events.h"
#include "meta/server/general_lookups.h"
#include "meta/server/i_server.h"
#include "meta/server/operations/collection_operations.h"
#include "meta/server/operations/event_operations.h"
#include "meta/server/operations/friend_operations.h"
#include "meta/server/operations/match_operations.h"
#include "meta/server/operations/profile_operations.h"
#include "meta/server/operations/quest_operations.h"
#include "meta/server/operations/shop_operations.h"

namespace game {

class ContainerBuilder;
class ITimeService;
class ITriggeredRules;
class ProfileObserver;
class ServerSettings;
class ServiceManager;

class NotInitializedException : public Exception {
 public:
  NotInitializedException();
};

enum class ConnectResult : std::uint8_t {
  Success,
  WrongCredentials,
  UnsupportedVersion,
  VersionDowngrade,
  Maintenance,
};

class MetaServer final : public Object,
                         public MatchOperations,
                         public CollectionOperations,
                         public ShopOperations,
                         public QuestOperations,
                         public EventOperations,
                         public ProfileOperations,
                         public FriendOperations,
                         public GeneralLookups {
 public:
  MetaServer(std::shared_ptr<ITimeService> timeService, std::shared_ptr<MetaEventBus> dispatcher,
             std::shared_ptr<ServiceManager> services, std::shared_ptr<ServerSettings> settings,
             std::vector<std::shared_ptr<ITriggeredRules>> rules);

  // Makes this the facade's object, once and for as long as it lives. Before that most static members raise a
  // NotInitializedException. The task runs before the events of the first login, and of each one as another player.
  void Initialize(std::function<Task<>()> taskToRunAfterLoginButBeforeCallbacks = nullptr);
  void Initialize(std::shared_ptr<IServer> substituteServer);  // without the rules that follow events
  static std::shared_ptr<MetaServer> Instance();

  // Null before the first login. Read them again after a wait: operations replace them.
  static std::shared_ptr<protomodel::player::Profile> Profile() { return Instance()->_server->Profile(); }
  static std::shared_ptr<protomodel::config::Config> Config() { return Instance()->_server->Config(); }
  // The same, and null before Initialize.
  static std::shared_ptr<protomodel::player::Profile> ProfileThatAvailableAfterInitialize();
  static std::shared_ptr<protomodel::config::Config> ConfigThatAvailableAfterInitialize();

  static bool IsAuthenticated();
  struct ConnectOutcome {
    bool isConnected;
    ConnectResult result;
  };
  static Task<ConnectOutcome> Connect();  // tries until the backend answers
  static void Disconnect();               // the next login may be another account's

  // A handler is called until its listener ends or unsubscribes.
  template <class E, class Listener, class Handler>
  static void Subscribe(Listener* listener, Handler handler) {
    Instance()->_dispatcher->Subscribe<E>(listener, std::move(handler));
  }
  // The same, but no longer than the returned subscription lives.
  template <class E>
  static Subscription Listen(const Object* listener, std::function<void(const E&)> handler) {
    return Instance()->_dispatcher->Listen<E>(listener, std::move(handler));
  }
  template <class E>
  static void Unsubscribe(const Object* listener) {
    Instance()->_dispatcher->UnsubscribeListener<E>(listener);
  }
  static void UnsubscribeListener(const Object* listener) { Instance()->_dispatcher->UnsubscribeListener(listener); }
  template <class E, class... Values>
  static void Raise(Values&&... values) {
    game::Raise<E>(*Instance()->_dispatcher, std::forward<Values>(values)...);
  }

  // The client's part of the profile. The second waits for the next save, whatever comes of it.
  static void ModifyClientInfo(const ClientInfoEdit& action);
  static Task<> ModifyClientInfoAsync(ClientInfoEdit action, CancellationToken token);
  // For the end of the program or of a player's time in it, when the next save would come too late.
  static Task<> SavePendingEdits();
  static void UpdatePollCollection(std::vector<std::shared_ptr<protomodel::poll::Poll>> polls);

  // For the operations themselves.
  const std::shared_ptr<IServer>& Server() const { return _server; }
  const std::shared_ptr<MetaEventBus>& Events() const { return _dispatcher; }
  const std::shared_ptr<ServiceManager>& Services() const { return _services; }

 private:
  std::shared_ptr<ITimeService> _timeService;
  std::shared_ptr<MetaEventBus> _dispatcher;
  std::shared_ptr<ServiceManager> _services;
  std::shared_ptr<ServerSettings> _settings;
  std::shared_ptr<IServer> _server;  // null before Initialize

  std::vector<std::shared_ptr<ITriggeredRules>> _rules;
  std::shared_ptr<ProfileObserver> _profileObserver;
};

// Makes the facade, its events, and the current profile and configuration known to the container.
void RegisterMetaServer(ContainerBuilder& builder);

}  // namespace game
