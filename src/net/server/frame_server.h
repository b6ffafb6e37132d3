// The backend's end of both transports and of its web addresses, for stand-ins and tests.
#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <string>

#include "protomodel/grpc/service.proto.h"
#include "protomodel/runtime/well_known.h"

namespace game {

// One connected client. What is sent to a client that has gone is dropped. From any thread.
class IClientConnection {
 public:
  virtual ~IClientConnection() = default;
  virtual void Send(const protomodel::grpc::Frame& frame) = 0;
  virtual void SendBytes(std::string message) = 0;  // whatever they are
  virtual void Close() = 0;                         // says goodbye behind what was sent
  virtual void Cut() = 0;                           // at once, as a failure
};
using ClientConnection = std::shared_ptr<IClientConnection>;

struct WebPost {
  std::string path;
  std::string host;  // with the port, as the client has named it
  std::string authorization;
  std::string body;
};

struct WebAnswer {
  int status = 200;
  std::string body;
};

class FrameServer final {
 public:
  // Called one at a time on the server's thread.
  struct Handlers {
    // Payloads that came over a websocket name no type: Parse their value.
    std::function<void(const ClientConnection& client, const protomodel::grpc::Frame& frame)> received;
    std::function<void(const ClientConnection& client)> ended = nullptr;
    std::function<WebAnswer(const std::string& path)> get = nullptr;  // of an HTTP request
    std::function<WebAnswer(const WebPost& request)> post = nullptr;
  };

  // Takes free ports where none are given. The address is one of this machine's. A client whose line falls silent
  // without a word has gone after so long: it is asked for a sign of life before.
  explicit FrameServer(Handlers handlers, int grpcPort = 0, int webPort = 0, const std::string& address = "127.0.0.1",
                       std::chrono::milliseconds longestSilence = std::chrono::seconds(30));
  FrameServer(const FrameServer&) = delete;
  ~FrameServer();  // cuts all connections

  int GrpcPort() const;
  int WebPort() const;  // of the websocket and of HTTP

 private:
  class Implementation;
  std::unique_ptr<Implementation> _implementation;
};

}  // namespace game
