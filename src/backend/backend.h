// The stand-in for the game's backend: a server for real clients, on the loopback address.
#pragma once

#include <filesystem>
#include <functional>
#include <map>
#include <string>
#include <string_view>

#include "backend/config_web.h"
#include "backend/players.h"
#include "net/server/frame_server.h"
#include "protomodel/rpc/rpc.proto.h"

namespace game {

using protomodel::rpc::LoginResponse;
using protomodel::rpc::RpcMethod;

class Backend final {
 public:
  struct Options {
    std::filesystem::path players;  // the folder of the accounts
    std::filesystem::path content = GameContentFolder();
    int grpcPort = 0;  // free ports where none are given
    int webPort = 0;   // of the websocket and of HTTP
  };
  explicit Backend(const Options& options);

  int GrpcPort() const { return _server.GrpcPort(); }
  int WebPort() const { return _server.WebPort(); }
  void SetStatus(ServerStatus status) { _web.SetStatus(status); }

 private:
  using Handler = std::function<protomodel::Any(Player& player, std::string_view request)>;
  using Handlers = std::map<RpcMethod, Handler>;
  Handlers MakeHandlers();
  template <class Request, class Function>
  Handler On(Function answer);

  void Receive(const ClientConnection& client, Frame frame);
  void Forget(const ClientConnection& client);
  protomodel::Any Answer(const ClientConnection& client, RpcMethod method, std::string_view request);
  LoginResponse SignIn(const ClientConnection& client, const protomodel::rpc::SignInRequest& request);
  LoginResponse LogIn(const ClientConnection& client, Player& player);
  Player& PlayerOf(const ClientConnection& client);

  const Config _config;
  const ConfigSections _sections;
  ConfigWeb _web;
  Players _players;
  const Handlers _handlers;  // of players who are logged in
  std::map<ClientConnection, Player*> _clients;
  std::map<const Player*, ClientConnection> _latest;  // where the player has logged in last
  FrameServer _server;                                // ends first: the others are used on its thread
};

}  // namespace game
