/*
 * Turns a JSON file into the addresses and limits with which the client connects. Load fills a
 * ServerSettings through Visit, and the selected environment then picks its entry from three
 * tables: websocket, gRPC and master server. SelectCustomUrls and SelectStandIn overwrite entries
 * of these tables in memory, so what the file said there is gone until it is loaded again. The
 * lookups read the tables at each call, so a change shows in the next one.
 */
#include "net/settings/server_settings.h"

#include <fstream>
#include <iterator>

#include "net/settings/distance.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/json.h"
#include "platform/core/text.h"

namespace game {

constexpr const char* kDefaultLocalUrl = "http://127.0.0.1:7350";

// Each string is the field's key in the "_connection" object of the file, so the two have to
// change together.
void ConnectionSettings::Visit(Fields& fields) {
  fields("useGrpc", useGrpc);
  fields("connectionTimeoutInSeconds", connectionTimeoutInSeconds);
  fields("callTimeoutInSeconds", callTimeoutInSeconds);
  fields("logTracingEnabled", logTracingEnabled);
  fields("masterCheckEnabled", masterCheckEnabled);
  fields("masterCallTimeout", masterCallTimeout);
  fields("masterCallAttempts", masterCallAttempts);
  fields("masterCallAttemptsDelay", masterCallAttemptsDelay);
}

std::shared_ptr<ServerSettings> ServerSettings::Load(const std::filesystem::path& file) {
  std::ifstream stream(file);
  const std::string text(std::istreambuf_iterator<char>(stream), {});
  // Reading through buffer iterators doesn't set the stream's flags, so reaching the end isn't an
  // error here. The test catches a file that couldn't be opened.
  if (!stream) throw InvalidOperationException(Format("The server settings can't be read: {0}", file.string()));
  auto settings = std::make_shared<ServerSettings>();
  try {
    FromJson(text, settings.get(), FieldTypeOf<ServerSettings>());
  } catch (const FormatException& error) {
    // The parser was given only the text, so the file's name is added here.
    throw Exception(Format("There is a mistake in {0}: {1}", file.string(), error.Message()));
  }
  return settings;
}

std::string ServerSettings::GetEnvironmentName() const {
  switch (_server) {
    case ServerType::Local: return "local";
    case ServerType::Development: return "dev";
    case ServerType::PreProduction: return "preprod";
    case ServerType::Production: return "prod";
    case ServerType::Custom: return "custom";
    // Beta ends here, as does a number outside the enum.
    default: throw ArgumentOutOfRangeException("server");
  }
}

std::optional<std::string> ServerSettings::Addresses::Of(ServerType server) const {
  const auto unlessBlank = [](const std::string& url) { return IsBlank(url) ? std::nullopt : std::optional(url); };
  switch (server) {
    case ServerType::Local: return unlessBlank(local);
    case ServerType::Development: return unlessBlank(development);
    case ServerType::PreProduction: return unlessBlank(preProduction);
    case ServerType::Production: return unlessBlank(production);
    // Returned even when blank, unlike the others: Custom gives an empty string, not nullopt, when
    // nothing was set.
    case ServerType::Custom: return custom;
    default: return std::nullopt;
  }
}

// Local always has an address here, since a blank entry gives the default. The same holds for gRPC
// below, but not for the master server, where a blank Local entry stays nullopt.
std::optional<std::string> ServerSettings::ServerUrlByType(ServerType server) const {
  const auto url = _urls.Of(server);
  return !url && server == ServerType::Local ? kDefaultLocalUrl : url;
}

std::optional<std::string> ServerSettings::ServerGrpcUrlByType(ServerType server) const {
  const auto url = _grpcUrls.Of(server);
  return !url && server == ServerType::Local ? kDefaultLocalUrl : url;
}

std::optional<std::string> ServerSettings::MasterServerUrlByType(ServerType server) const {
  return _masterUrls.Of(server);
}

std::string ServerSettings::MasterServerPage(std::string_view path) const {
  const auto status = MasterServerUrl().value_or("");
  // The path replaces the last segment along with its slash, so it must begin with one: a status
  // address ending in ":7351/status" and "/configs" give one ending in ":7351/configs".
  return status.empty() ? "" : status.substr(0, status.rfind('/')).append(path);
}

// Only fills the entries. They are used once SetServer selects Custom, and its gRPC address stays
// as it was.
void ServerSettings::SelectCustomUrls(std::string serverUrl, std::string masterUrl) {
  _urls.custom = std::move(serverUrl);
  _masterUrls.custom = std::move(masterUrl);
}

// What leaves the player's own network is encrypted, since the account's secret is part of it.
void ServerSettings::SelectStandIn(const std::string& host, int port) {
  const auto* const secure = DistanceTo(host) == Distance::Internet ? "s" : "";
  _server = ServerType::Local;
  if (DistanceTo(host) == Distance::PrivateNetwork) _connection.useGrpc = false;  // It is only for its own machine.
  // Two ports above the given one are needed too: 7350 also takes 7351 and 7352, so 65533 is the
  // highest that leaves room.
  _grpcUrls.local = Format("http{0}://{1}:{2}", secure, host, port);
  _urls.local = Format("ws{0}://{1}:{2}", secure, host, port + 1);
  // MasterServerPage cuts at the last slash, so "status" has to stay a single segment for other
  // pages of this host to be found.
  _masterUrls.local = Format("http{0}://{1}:{2}/status", secure, host, port + 1);
  _cdnBaseUrl = Format("http{0}://{1}:{2}/configs", secure, host, port + 1);
  _relayHost = host;
  _relayPort = port + 2;
}

std::string ServerSettings::GetConfigUrl(std::string_view configId, std::string_view configHash,
                                         std::string_view stage) const {
  // The stage comes first in the address though it is the last argument: base "B" with ("U", "H",
  // "S") gives "B/S/U/H".
  return Format("{0}/{1}/{2}/{3}", _cdnBaseUrl, stage, configId, configHash);
}

// The three address tables are spread over flat keys, one for each table and environment. Beta has
// none, and CustomProxyUrl isn't read from the file either.
void ServerSettings::Visit(Fields& fields) {
  fields("_version", _version);
  fields("_pingDelaySeconds", _pingDelaySeconds);
  fields("_savePeriodSeconds", _savePeriodSeconds);
  fields("_server", _server);
  fields("_maxRetryCount", _maxRetryCount);
  fields("_retryDelaySeconds", _retryDelaySeconds);
  fields("_cdnBaseUrl", _cdnBaseUrl);
  fields("_localUrl", _urls.local);
  fields("_developmentUrl", _urls.development);
  fields("_preProductionUrl", _urls.preProduction);
  fields("_productionUrl", _urls.production);
  fields("_customUrl", _urls.custom);
  fields("_localGrpcUrl", _grpcUrls.local);
  fields("_developmentGrpcUrl", _grpcUrls.development);
  fields("_preProductionGrpcUrl", _grpcUrls.preProduction);
  fields("_productionGrpcUrl", _grpcUrls.production);
  fields("_customGrpcUrl", _grpcUrls.custom);
  fields("_masterLocalUrl", _masterUrls.local);
  fields("_masterDevelopmentUrl", _masterUrls.development);
  fields("_masterPreProductionUrl", _masterUrls.preProduction);
  fields("_masterProductionUrl", _masterUrls.production);
  fields("_masterCustomUrl", _masterUrls.custom);
  fields("_relayHost", _relayHost);
  fields("_relayPort", _relayPort);
  fields("_connection", _connection);
}

}  // namespace game
