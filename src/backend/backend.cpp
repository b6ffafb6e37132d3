#include "backend/backend.h"

#include <utility>

#include "framework/time/time_service.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "protomodel/rpc/rpcBase.proto.h"

namespace game {
namespace {

using namespace protomodel::rpc;
using protomodel::Any;
using protomodel::grpc::FrameType;

// Ends a call with an error in place of a response.
class RefusalException : public Exception {
 public:
  RefusalException(RpcErrorType type, const std::string& description) : Exception(description), _type(type) {}
  RpcErrorType Type() const { return _type; }

 private:
  RpcErrorType _type;
};

}  // namespace

Backend::Backend(const Options& options)
    : _config(LoadGameContent(options.content)),
      _sections(_config),
      _web(_sections),
      _players(options.players),
      _handlers(MakeHandlers()),
      _server({.received = [this](const auto& client, const Frame& frame) { Receive(client, frame); },
               .ended = [this](const auto& client) { Forget(client); },
               .get = [this](const std::string& path) { return _web.Get(path); }},
              options.grpcPort, options.webPort) {}

// A function of a player and a request that gives the response. Afterwards the player is saved.
template <class Request, class Function>
Backend::Handler Backend::On(Function answer) {
  return [this, answer](Player& player, std::string_view request) {
    const auto response = answer(player, protomodel::Parse<Request>(request));
    _players.Save(player);
    return Any::Pack(response);
  };
}

Backend::Handlers Backend::MakeHandlers() {
  return {
      {RpcMethod::GetProfile, On<Empty>([](Player& player, const Empty&) {
         ProfileResponse response;
         response.profile = player.profile;
         return response;
       })},
      {RpcMethod::GetConfig,
       On<GetConfigRequest>([this](Player&, const GetConfigRequest& request) { return _sections.Answer(request); })},
      {RpcMethod::SaveClient, On<SaveClientRequest>([](Player& player, const SaveClientRequest& request) {
         player.profile.clientInfo = request.clientInfo;
         SaveClientResponse response;
         response.result = SaveClientResponse::Result::Success;
         return response;
       })},
  };
}

void Backend::Receive(const ClientConnection& client, Frame frame) {
  const auto request = std::move(frame.payload.Set().value);
  try {
    frame.payload = Answer(client, frame.method, request);
  } catch (const Exception& error) {
    const auto* const refusal = dynamic_cast<const RefusalException*>(&error);
    RpcError answer;
    answer.type = refusal ? refusal->Type() : RpcErrorType::Technical;
    answer.description = error.Message();
    frame.type = FrameType::Error;
    frame.payload = Any::Pack(answer);
  }
  client->Send(frame);
}

Any Backend::Answer(const ClientConnection& client, RpcMethod method, std::string_view request) {
  switch (method) {
    case RpcMethod::SignUp: return Any::Pack(LogIn(client, _players.Create(_config)));
    case RpcMethod::SignIn: return Any::Pack(SignIn(client, protomodel::Parse<SignInRequest>(request)));
    case RpcMethod::Ping: return Any::Pack(protomodel::Parse<PingMessage>(request));
    default: break;
  }
  auto& player = PlayerOf(client);
  const auto handler = _handlers.find(method);
  if (handler == _handlers.end())
    throw RefusalException(RpcErrorType::InvalidRequest, Format("{0} isn't played yet.", method));
  return handler->second(player, request);
}

LoginResponse Backend::SignIn(const ClientConnection& client, const SignInRequest& request) {
  auto* const player = _players.Find(request.playerId);
  if (player && player->secret == request.secret) return LogIn(client, *player);
  LoginResponse response;
  response.result = LoginResponse::LoginResult::WrongCredentials;
  return response;
}

LoginResponse Backend::LogIn(const ClientConnection& client, Player& player) {
  _clients[client] = &player;
  _latest[&player] = client;
  LoginResponse response;
  response.playerId = player.id;
  response.secret = player.secret;
  response.profile = player.profile;
  response.usedHashesByConfigId = _sections.Hashes();
  response.time = ToEpochMilli(DeviceClock::UtcNow());
  return response;
}

void Backend::Forget(const ClientConnection& client) {
  std::erase_if(_latest, [&](const auto& login) { return login.second == client; });
  _clients.erase(client);
}

Player& Backend::PlayerOf(const ClientConnection& client) {
  const auto found = _clients.find(client);
  if (found == _clients.end()) throw RefusalException(RpcErrorType::NotAuthenticated, "Nobody is logged in here.");
  if (_latest[found->second] != client)
    throw RefusalException(RpcErrorType::ConcurrentAccess, "The player has logged in elsewhere.");
  return *found->second;
}

}  // namespace game
