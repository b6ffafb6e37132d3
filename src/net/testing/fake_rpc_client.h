// A backend in a function, for tests of what is built on the transport.
//
//   const auto client = New<FakeRpcClient>();
//   client->answer = [](const RpcRequest& request) -> FakeRpcClient::Answer {
//     if (request.method != RpcMethod::SetNation) return {};                              // no answer
//     if (!request.message.Unpack<SetNationRequest>()) throw ServerException(RpcError());  // refused
//     return protomodel::Any::Pack(SetNationResponse());
//   };
#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <map>
#include <optional>
#include <utility>
#include <vector>

#include "net/transport/rpc_client.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/rpc/rpc.proto.h"

namespace game {

class FakeRpcClient final : public Implements<IRpcClient> {
 public:
  using Answer = std::optional<protomodel::Any>;

  std::function<Answer(const RpcRequest& request)> answer;
  // One entry for each attempt, so repeats of a request show up here too.
  std::vector<std::pair<RpcMethod, protomodel::Any>> requests;  // as they came
  LoginResult login = {std::make_shared<LoginResponse>(), {}};  // what Connect gives
  // An attempt is noted in requests before it waits here, so an unfinished task holds it between
  // being sent and being answered.
  Task<> pause = CompletedTask();                               // answers come behind it
  std::atomic<int> pings = 0;
  std::atomic<bool> isAuthenticated = false;  // pings ask on a thread of their own
  bool isReconnectDisabled = false;

  // The message goes through bytes and the registered reader, so the handler gets an object of its
  // own. Without a handler it is dropped.
  template <protomodel::IsMessage T>
  void Push(RpcMethod method, const T& message) {
    const auto handler = _handlers.find(method);
    if (handler != _handlers.end()) handler->second.second(handler->second.first.read(protomodel::Serialize(message)));
  }

  bool IsAuthenticated() const override { return isAuthenticated; }

  // Asks until there is a response, a refusal or no repeat left: with repeats at 2 there are at
  // most three attempts. The outcome is in the result, either as response or as stats.Exception.
  Task<RpcResult<void>> Send(RpcRequest request) override {
    RpcResult<void> result;
    result.stats.Path = ToString(request.method);
    do {
      const auto pauseBefore = result.stats.Attempts++ > 0 ? Pause(request.options.token) : CompletedTask();
      co_await pauseBefore.Ended();
      // A cancelled pause ends the attempts, and the request then counts as unanswered below.
      if (pauseBefore.Error()) break;
      requests.emplace_back(request.method, request.message);
      co_await pause;
      Try(request, result);
    } while (!result.response && !result.stats.Exception && result.stats.Attempts <= request.options.repeats);
    if (!result.response && !result.stats.Exception) {
      // Only silence gets here. A refusal has already set the exception in Try, and onError is not
      // called for it.
      const ClientException silence(ClientException::Code::Timeout, "No answer");
      result.stats.Exception = std::make_shared<ServerException>(std::make_exception_ptr(silence));
      if (request.options.onError) request.options.onError(*result.stats.Exception);
    }
    OnRequestFinished.Raise(result.stats);
    co_return result;
  }

  void RegisterEvent(RpcMethod method, MessageReader reader,
                     std::function<void(std::shared_ptr<void>)> onEvent) override {
    // The first handler of a method stays; a later one for the same method is ignored.
    _handlers.try_emplace(method, reader, std::move(onEvent));
  }

  Task<LoginResult> Connect() override {
    // Set before the events, so that their subscribers already find the client authenticated.
    isAuthenticated = login.response && login.response->result == LoginResponse::LoginResult::Success;
    if (isAuthenticated) OnLoginAccepted.Raise();
    if (isAuthenticated) OnAuthenticationSuccess.Raise(login.response);
    co_return login;
  }
  Task<> ConnectToSocketInAdvance() override { return CompletedTask(); }

  void Close(bool disableReconnect) override {
    isReconnectDisabled = disableReconnect;
    Disconnect();
  }
  void Disconnect() override {
    // The exchange lets only the call that ends the session raise the event; a second Disconnect
    // is silent.
    if (isAuthenticated.exchange(false)) OnDisconnect.Raise();
  }
  void ResetAuth() override {}
  void Update(float) override {}
  void Ping() override { ++pings; }

 private:
  static Task<> Pause(CancellationToken token) { co_await Delay(std::chrono::seconds(1), std::move(token)); }
  void Try(const RpcRequest& request, RpcResult<void>& result) const {
    try {
      // Without an answer function the request goes unanswered, just as with an empty answer.
      if (const auto message = answer ? answer(request) : std::nullopt)
        result.response = request.response.read(message->value);
    } catch (const ServerException& error) {
      result.stats.Exception = std::make_shared<ServerException>(error);
    }
  }

  std::map<RpcMethod, std::pair<MessageReader, std::function<void(std::shared_ptr<void>)>>> _handlers;
};

}  // namespace game
