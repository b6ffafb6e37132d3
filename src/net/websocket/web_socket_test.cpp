/*
 * Tests how WebSocket finds and reaches its server, using listening sockets on this machine. The
 * program defines getaddrinfo itself, so the client's lookups of certain test names get a slow
 * answer or two addresses, while other names go on to the system. Most tests take a connection
 * arriving at the right listener as success; the last two also read the request that comes through
 * it.
 */
#include "net/websocket/web_socket.h"

#include <dlfcn.h>
#include <gtest/gtest.h>
#include <netdb.h>
#include <poll.h>

#include <atomic>
#include <chrono>
#include <optional>
#include <string_view>
#include <thread>

#include "net/websocket/asio.h"
#include "platform/core/format.h"

namespace {

using namespace std::chrono_literals;

constexpr auto kSlowName = "slow.test";
constexpr auto kSlowAnswer = 2s;
std::atomic s_isSearching = false;
constexpr auto kNameOfBothKinds = "both.test";   // of this machine, by IPv6 and IPv4
constexpr auto kNameOfTwoMachines = "two.test";  // of which the second one is this

}  // namespace

// The tests' own name server.
extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* hints, addrinfo** found) {
  if (name && name == std::string_view(kSlowName)) {
    s_isSearching = true;
    std::this_thread::sleep_for(kSlowAnswer);
    return EAI_NONAME;
  }
  // RTLD_NEXT finds the definition after this one, which is the system's. Calling getaddrinfo by
  // name would end up here again.
  static const auto s_real = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
  for (const auto& [both, first] : {std::pair(kNameOfBothKinds, "::1"), std::pair(kNameOfTwoMachines, "127.0.0.2")}) {
    if (!name || name != std::string_view(both)) continue;
    const int error = s_real(first, service, hints, found);
    return error ? error : s_real("127.0.0.1", service, hints, &(*found)->ai_next);
  }
  return s_real(name, service, hints, found);
}

namespace game {
namespace {

TEST(WebSocketTest, EndsAtOnceWhileItsServerIsStillLookedUp) {
  std::chrono::steady_clock::time_point start;
  {
    WebSocket socket(std::string("ws://") + kSlowName, "");
    socket.Connect();
    while (!s_isSearching) std::this_thread::yield();
    // Taken once the lookup is known to be running. The end of the block then destroys the socket,
    // and that is the time measured.
    start = std::chrono::steady_clock::now();
  }
  // Waiting for the lookup would take about 2 seconds, so a limit of 1 tells both cases apart with
  // room for a busy machine.
  EXPECT_LT(std::chrono::steady_clock::now() - start, kSlowAnswer / 2);
}

// An address at which the system answers nobody until it accepts a connection.
struct SilentAddress {
  SilentAddress(asio::io_context& context, const asio::ip::tcp::endpoint& address) : server(context), last(context) {
    server.open(address.protocol());
    server.bind(address);
    // With a backlog of 0, Linux holds a single connection that waits to be accepted. The member
    // last takes that place, and further attempts get no answer.
    server.listen(0);
    last.connect(server.local_endpoint());
  }

  asio::ip::tcp::acceptor server;
  asio::ip::tcp::socket last;
};

TEST(WebSocketTest, ReachesAServerWhoseFirstAddressIsDead) {
  using asio::ip::tcp;
  const std::pair<const char*, const char*> cases[] = {{kNameOfBothKinds, "::1"}, {kNameOfTwoMachines, "127.0.0.2"}};
  for (const auto& [name, first] : cases) {
    asio::io_context context;
    tcp::acceptor server(context, {asio::ip::address_v4::loopback(), 0});
    const auto port = server.local_endpoint().port();
    // The dead address needs the port of the living server, since the client tries one port at
    // both addresses.
    const tcp::endpoint address(asio::ip::make_address(first), port);
    std::optional<SilentAddress> dead;
    try {
      dead.emplace(context, address);
    } catch (const boost::system::system_error&) {
      EXPECT_TRUE(address.address().is_v6()) << "Only of IPv6 machines may have none";
      continue;
    }
    WebSocket socket(Format("ws://{0}:{1}", name, port), "");
    socket.Connect();
    // A listening socket becomes readable when a connection waits, so nothing has to be accepted.
    pollfd arrival{server.native_handle(), POLLIN, 0};
    EXPECT_EQ(poll(&arrival, 1, 10'000), 1) << name;
  }
}

TEST(WebSocketTest, TriesEachAddressAgainWhenAllAreSilent) {
  asio::io_context context;
  using Endpoint = asio::ip::tcp::endpoint;
  std::optional<SilentAddress> slow, dead;
  std::uint16_t port = 0;
  while (!dead) {  // A port that is free at one address may be taken at the other.
    // Each round replaces slow and thereby gets another port from the system, until the same one
    // is free at both addresses.
    port = slow.emplace(context, Endpoint(asio::ip::make_address("127.0.0.2"), 0)).server.local_endpoint().port();
    try {
      dead.emplace(context, Endpoint(asio::ip::address_v4::loopback(), port));
    } catch (const boost::system::system_error&) {
    }
  }
  WebSocket socket(Format("ws://{0}:{1}", kNameOfTwoMachines, port), "");
  socket.Connect();
  std::this_thread::sleep_for(2500ms);
  // Removes the connection of last and so frees the place. What poll sees afterwards can only be a
  // new attempt by the client.
  slow->server.accept();
  pollfd arrival{slow->server.native_handle(), POLLIN, 0};
  EXPECT_EQ(poll(&arrival, 1, 10'000), 1);
}

TEST(WebSocketTest, ReachesAnIPv6AddressInBrackets) {
  using asio::ip::tcp;
  asio::io_context context;
  std::optional<tcp::acceptor> server;
  try {
    server.emplace(context, tcp::endpoint(asio::ip::address_v6::loopback(), 0));
  } catch (const boost::system::system_error&) {
    GTEST_SKIP() << "This machine has no IPv6";
  }
  const auto host = Format("[::1]:{0}", server->local_endpoint().port());
  WebSocket socket("ws://" + host, "");
  socket.Connect();
  pollfd arrival{server->native_handle(), POLLIN, 0};
  // Stops the test on failure, because accept would otherwise block without end.
  ASSERT_EQ(poll(&arrival, 1, 10'000), 1);
  auto connection = server->accept();
  std::string request;
  boost::system::error_code error;
  // The brackets have to be in the Host header too, or the port would run into the address.
  asio::read_until(connection, asio::dynamic_buffer(request), "Host: " + host + "\r\n", error);
  EXPECT_FALSE(error) << error.message();
}

TEST(WebSocketTest, AnAddressThatWasReachedMayBeSlow) {
  using asio::ip::tcp;
  asio::io_context context;
  std::optional<tcp::acceptor> proxy;
  try {
    proxy.emplace(context, tcp::endpoint(asio::ip::address_v6::loopback(), 0));
  } catch (const boost::system::system_error&) {
    GTEST_SKIP() << "This machine has no IPv6";
  }
  WebSocket socket("ws://game.test", Format("http://{0}:{1}", kNameOfBothKinds, proxy->local_endpoint().port()));
  socket.Connect();
  auto connection = proxy->accept();
  // The proxy has accepted but stays silent. The client must keep this connection instead of
  // turning to the other address of the name.
  std::this_thread::sleep_for(2500ms);
  // A 200 grants the tunnel, and only then does the client send its websocket request through it.
  asio::write(connection, asio::buffer(std::string_view("HTTP/1.1 200 OK\r\n\r\n")));
  std::string requests;
  boost::system::error_code error;
  asio::read_until(connection, asio::dynamic_buffer(requests), "Host: game.test\r\n", error);
  EXPECT_FALSE(error) << error.message();
}

}  // namespace
}  // namespace game
