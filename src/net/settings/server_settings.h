// Settings that say where the backend is and how to talk to it.
#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "platform/core/fields.h"

namespace game {

// The backend's environments.
enum class ServerType : std::uint8_t { Local, Development, PreProduction, Production, Beta, Custom };

struct ConnectionSettings {
  bool useGrpc = false;
  int connectionTimeoutInSeconds = 0;  // until a websocket is open
  int callTimeoutInSeconds = 0;        // of calls that name none; 0 for no limit
  bool logTracingEnabled = false;      // a line for every frame
  bool masterCheckEnabled = false;     // asks for the backend's status before each connection
  int masterCallTimeout = 0;           // seconds
  int masterCallAttempts = 0;
  float masterCallAttemptsDelay = 0;  // seconds

  void Visit(Fields& fields);
};

// Read from a file that comes with the client. What is set later lasts as long as the client runs.
class ServerSettings {
 public:
  // Raises an error that names the file when there is none or it isn't readable.
  static std::shared_ptr<ServerSettings> Load(const std::filesystem::path& file);

  int Version() const { return _version; }
  ServerType Server() const { return _server; }
  void SetServer(ServerType server) { _server = server; }
  std::string GetEnvironmentName() const;  // "prod"; raises an error for an environment without a name

  // Addresses of the selected environment or of another one; nullopt where there is none.
  std::optional<std::string> ServerUrl() const { return ServerUrlByType(_server); }  // websocket
  std::optional<std::string> ServerGrpcUrl() const { return ServerGrpcUrlByType(_server); }
  std::optional<std::string> MasterServerUrl() const { return MasterServerUrlByType(_server); }
  std::optional<std::string> ServerUrlByType(ServerType server) const;
  std::optional<std::string> ServerGrpcUrlByType(ServerType server) const;
  std::optional<std::string> MasterServerUrlByType(ServerType server) const;
  // A page beside the status, as a stand-in backend has them; empty where there is no such address.
  std::string MasterServerPage(std::string_view path) const;
  void SelectCustomUrls(std::string serverUrl, std::string masterUrl);
  // A stand-in backend: gRPC on the port, websocket and HTTP on the next one, the relay on the one after that.
  void SelectStandIn(const std::string& host, int port);

  const std::string& RelayHost() const { return _relayHost; }
  int RelayPort() const { return _relayPort; }  // UDP

  // Sections of the game's configuration.
  std::string GetConfigUrl(std::string_view configId, std::string_view configHash, std::string_view stage) const;
  int MaxRetryCount() const { return _maxRetryCount; }
  float RetryDelaySeconds() const { return _retryDelaySeconds; }

  float PingDelay() const { return _pingDelaySeconds == 0 ? 1 : _pingDelaySeconds; }     // seconds
  float SavePeriod() const { return _savePeriodSeconds == 0 ? 1 : _savePeriodSeconds; }  // seconds

  const ConnectionSettings& Connection() const { return _connection; }
  void SetConnection(ConnectionSettings connection) { _connection = connection; }
  bool UseGrpc() const { return _connection.useGrpc; }

  std::string CustomProxyUrl;  // for the websocket; blank for none

  void Visit(Fields& fields);

 private:
  struct Addresses {
    std::string local, development, preProduction, production, custom;
    std::optional<std::string> Of(ServerType server) const;
  };

  int _version = 0;
  float _pingDelaySeconds = 0;
  float _savePeriodSeconds = 0;
  ServerType _server = ServerType::Local;
  int _maxRetryCount = 3;
  float _retryDelaySeconds = 1;
  std::string _cdnBaseUrl = "http://127.0.0.1:7351/configs";
  std::string _relayHost = "127.0.0.1";
  int _relayPort = 7352;
  Addresses _urls;
  Addresses _grpcUrls;
  Addresses _masterUrls;
  ConnectionSettings _connection;
};

}  // namespace game
