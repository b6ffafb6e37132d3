#include "net/websocket/web_socket.h"

#include <dlfcn.h>
#include <gtest/gtest.h>
#include <netdb.h>

#include <atomic>
#include <chrono>
#include <string_view>
#include <thread>

namespace {

using namespace std::chrono_literals;

constexpr auto kSlowName = "slow.test";
constexpr auto kSlowAnswer = 2s;
std::atomic s_isSearching = false;

}  // namespace

// The tests' own name server.
extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* hints, addrinfo** found) {
  if (name && name == std::string_view(kSlowName)) {
    s_isSearching = true;
    std::this_thread::sleep_for(kSlowAnswer);
    return EAI_NONAME;
  }
  static const auto s_real = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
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
    start = std::chrono::steady_clock::now();
  }
  EXPECT_LT(std::chrono::steady_clock::now() - start, kSlowAnswer / 2);
}

}  // namespace
}  // namespace game
