// A second player at a journey's backend, who only sends calls:
//
//   const Partner partner(Settings());
//   partner.Ask(calls::SendFriendInvite, MetaServer::Profile()->Id());
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "net/calls/friend_calls.h"
#include "net/testing/test_client.h"

namespace game {

class Partner {
 public:
  // The login has finished when the constructor returns, so Id and Tag are filled from then on.
  // Ask comes last, as it sends over the connection that the login has opened.
  explicit Partner(const ServerSettings& settings) : _client(std::make_unique<TestClient>(settings)) {
    const auto login = TestClient::Finish(_client->services->ConnectImmediate()).response;
    Id = login->playerId;
    Tag = login->profile->Tag();
    Ask(calls::ChangePlayerStatus, protomodel::player::PlayerStatus::Online);
  }

  template <class Request, class Response, auto... Fields>
  std::shared_ptr<Response> Ask(const ServiceCall<Request, Response, Fields...>& call,
                                FieldValue<Fields>... values) const {
    // The cast isn't checked at run time: it relies on Response being the type that the call
    // declares for its answer.
    return std::static_pointer_cast<Response>(
        TestClient::Finish(_client->services->SendRequest(call.Request(call.Message(std::move(values)...)), 0))
            .response);
  }

  // What the backend pushes to him.
  template <class Event>
  void Hear(RpcMethod method, std::function<void(const Event&)> listener) const {
    // The listener is copied into the registered one, because the parameter ends with this method.
    _client->services->RegisterServerEvent<Event>(method, [listener](const auto& event) { listener(*event); });
  }

  std::string Id;
  std::string Tag;

 private:
  std::unique_ptr<TestClient> _client;
};

}  // namespace game
