// The connection to the backend as the player sees it: what stands in its way, and how it comes back.
#pragma once

#include <functional>
#include <memory>
#include <utility>

#include "framework/controllers_tree/controller.h"
#include "meta/server/meta_server.h"
#include "platform/scene/component.h"
#include "platform/tasks/one_at_a_time.h"

namespace game {

class ConcurrentAccessPopup;
class Label;
class LocalizedText;

// Ends once the player is logged in. The backend may turn the client away any number of times before that, for its
// version or for maintenance.
Task<> ConnectUntilLetIn(std::function<void(ConnectResult)> onRefusal = nullptr);

// The content of the window ReconnectMetaUIWindowCritical, which is there as long as the client runs. Shows when the
// backend doesn't answer, is in maintenance or wants another version, and connects again after a loss.
class ReconnectMetaWidget final : public Component {
 public:
  void SetCanReconnect(bool canReconnect) { _canReconnect = canReconnect; }
  void Show();
  void Clear();
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override { Clear(); }
  void OnDisable() override { Clear(); }

 private:
  void OnLoginFailed(const ServerException& error);
  void OnUpdateRequired(const UpdateRequiredEvent& event);
  void OnMaintenance(const MaintenanceEvent& event);
  void OnDisconnected(const DisconnectedEvent& event);
  void FollowBattles();
  void HideTroubles() const;
  Task<> LeaveLine();
  Task<> Reconnect();
  void OnAuthenticated(const AuthenticatedEvent& event);

  Ref<GameObject> _connectionLostSignal;
  Ref<GameObject> _connectionLostPlate;
  Ref<LocalizedText> _message;
  Ref<Label> _reason;
  Subscription _frames;
  bool _wasInBattle = false;
  bool _canReconnect = true;
  bool _mustUpdate = false;  // as far as the last login has told
  OneAtATime _leaving;
  OneAtATime _reconnection;
  std::weak_ptr<void> _trouble;  // as long as the popup tells of it
};

// Keeps the client out once the account is in use on another device, until the player wants it back.
class ServerErrorController final : public Implements<ISimpleController> {
 public:
  explicit ServerErrorController(std::shared_ptr<ServiceManager> services) : _services(std::move(services)) {}

  Task<> OnStart(EmptyPayloadType, ResourcesPtr, ChildrenPtr, CancellationToken) override;
  Task<EmptyPayloadType> Execute(ResourcesPtr, ChildrenPtr, CancellationToken) override {
    return FromResult(EmptyPayloadType());
  }
  Task<> OnStop(CancellationToken) override;

 private:
  void OnServerErrorReceived(const ServerErrorReceivedEvent& event);
  void OnReconnectClick() { Reconnect().Forget(); }
  Task<> Reconnect();
  void LeavePopup();

  std::shared_ptr<ServiceManager> _services;
  Ref<ReconnectMetaWidget> _reconnectMetaWidget;
  Ref<ConcurrentAccessPopup> _concurrentAccessPopup;  // while its button is heard
};

}  // namespace game
