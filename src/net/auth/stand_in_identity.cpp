/*
 * Asks the backend at the master server's address for its identity, and refuses when a local port
 * of the configured addresses is in another user's hands. Who holds a port is read from Linux's
 * tables of TCP sockets, before the request and again after it.
 */
#include "net/auth/stand_in_identity.h"

#include <unistd.h>

#include <charconv>
#include <fstream>
#include <sstream>

#include "net/settings/distance.h"
#include "platform/core/format.h"
#include "platform/core/text.h"
#include "platform/http/http.h"

namespace game {
namespace {

// Of an address on this machine; 0 for every other one.
int LocalPortOf(std::string_view address) {
  const auto colon = address.rfind(':');
  int port = 0;
  if (DistanceTo(address) == Distance::ThisMachine && colon != std::string_view::npos)
    std::from_chars(address.data() + colon + 1, address.data() + address.size(), port);
  return port;
}

void RequireOwnBackend(const ServerSettings& settings) {
  for (const auto& address : {settings.ServerGrpcUrl(), settings.ServerUrl(), settings.MasterServerUrl()})
    if (const int port = LocalPortOf(address.value_or("")); port != 0 && HasForeignPort(port, 1))
      throw InvalidOperationException(Format("Port {0} is used by another user of this machine.", port));
}

}  // namespace

bool HasForeignPort(int first, int count, RootsPorts roots) {
  for (int port = first; port < first + count; ++port)
    for (const char* const file : {"/proc/net/tcp", "/proc/net/tcp6"})
      if (std::ifstream table(file); HasForeignSocket(table, port, getuid(), roots)) return true;
  return false;
}

bool HasForeignSocket(std::istream& table, int port, uid_t user, RootsPorts roots) {
  const std::string_view connected = "01", listening = "0A";
  // Root's sockets count as foreign only while they listen, and only if the caller wants that.
  const auto isForeign = [&](std::string_view state, uid_t owner) {
    if (owner == user || (state != connected && state != listening)) return false;
    // Until a program takes a connection, that has no owner and counts as root's.
    return owner != 0 || (roots == RootsPorts::Foreign && state == listening);
  };
  // The table has ports as four hexadecimal digits, so 8080 is looked for as ":1F90".
  const auto suffix = Format(":{0:X4}", port);
  std::string line;
  std::getline(table, line);  // its head
  while (std::getline(table, line)) {
    if (line.find(suffix) == line.npos) continue;  // There may be thousands.
    std::string number, local, remote, state, queues, timer, retransmits;
    uid_t owner = 0;
    std::istringstream fields(line);
    fields >> number >> local >> remote >> state >> queues >> timer >> retransmits >> owner;
    // The quick search also hits lines with this port at the remote end. Only the local end tells
    // who holds it here.
    if (fields && local.ends_with(suffix) && isForeign(state, owner)) return true;
  }
  return false;
}

// The settings are shared because they are read again after the wait.
Task<std::string> IdentifyStandIn(std::shared_ptr<ServerSettings> settings) {
  constexpr std::size_t kLongestName = 64;
  RequireOwnBackend(*settings);
  const auto answer =
      co_await SendHttp({.url = settings->MasterServerPage("/identity"), .timeLimit = std::chrono::seconds(5)});
  if (answer.status == 500) throw FormatException(answer.body);  // It says why.
  if (answer.status != 200 || IsBlank(answer.body) || answer.body.size() > kLongestName)
    throw FormatException("The backend doesn't say who it is.");
  RequireOwnBackend(*settings);  // Somebody may have taken the port just before he was asked.
  co_return answer.body;
}

}  // namespace game
