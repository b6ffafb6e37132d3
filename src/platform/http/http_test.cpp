/*
 * Tests SendHttp against real sockets on loopback addresses: a server that connects but says
 * nothing, and a name whose first address takes no more connections. A replaced getaddrinfo
 * supplies that name, and Await runs frames by hand, because answers arrive through the main
 * thread.
 */
#include "platform/http/http.h"

#include <arpa/inet.h>
#include <dlfcn.h>
#include <gtest/gtest.h>
#include <netdb.h>
#include <sys/socket.h>
#include <unistd.h>

#include <string_view>
#include <thread>

#include "platform/core/format.h"
#include "platform/tasks/frame_loop.h"

// The tests' own name server: one name is that of two machines, of which the second one is this.
extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* hints, addrinfo** found) {
  // RTLD_NEXT finds the definition after this one, the C library's, instead of this function
  // again.
  static const auto s_real = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
  if (!name || name != std::string_view("two.test")) return s_real(name, service, hints, found);
  const int error = s_real("127.0.0.2", service, hints, found);
  if (error) return error;
  auto* last = *found;
  while (last->ai_next) last = last->ai_next;
  return s_real("127.0.0.1", service, hints, &last->ai_next);
}

namespace game {
namespace {

// A socket that listens at the address and accepts nobody. Nor does the system once it has let in one more than
// waiting.
struct Listener {
  Listener(const char* host, int port, int waiting) {
    inet_pton(AF_INET, host, &address.sin_addr);
    address.sin_port = htons(port);
    socklen_t size = sizeof(address);
    EXPECT_EQ(bind(end, reinterpret_cast<sockaddr*>(&address), size), 0);
    listen(end, waiting);
    // Port 0 lets the system pick one, which is read back here for Port().
    getsockname(end, reinterpret_cast<sockaddr*>(&address), &size);
  }
  ~Listener() { close(end); }
  int Port() const { return ntohs(address.sin_port); }

  int end = socket(AF_INET, SOCK_STREAM, 0);
  sockaddr_in address{.sin_family = AF_INET};
};

void Await(const Task<HttpResponse>& answer) {
  while (!answer.IsDone()) {
    FrameLoop::RunFrame(std::chrono::milliseconds(1));
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
}

TEST(HttpTest, GivesUpOnAServerThatSaysNothing) {
  // The system completes connections that wait in the queue without an accept, so the client is
  // connected and then hears nothing.
  const Listener server("127.0.0.1", 0, 8);
  const auto url = Format("http://127.0.0.1:{0}", server.Port());
  const auto answer = SendHttp({.url = url, .longestSilence = std::chrono::seconds(1)});
  Await(answer);
  EXPECT_TRUE(IsError<ConnectionToServerException>(answer.Error()));
}

TEST(HttpTest, ReachesAServerWhoseFirstAddressIsDead) {
  const Listener server("127.0.0.1", 0, 8);
  // Has the port of the real server, as the URL holds one port for both addresses.
  const Listener dead("127.0.0.2", server.Port(), 0);
  const int last = socket(AF_INET, SOCK_STREAM, 0);
  // Takes the one place in the queue, so the next attempt hangs. It is checked before the thread
  // starts, since returning with a joinable thread would end the program.
  ASSERT_EQ(connect(last, reinterpret_cast<const sockaddr*>(&dead.address), sizeof(dead.address)), 0);

  std::thread backend([&] {
    const int connection = accept(server.end, nullptr, nullptr);
    constexpr std::string_view kAnswer = "HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nhi";
    send(connection, kAnswer.data(), kAnswer.size(), MSG_NOSIGNAL);
    close(connection);
  });
  const auto url = Format("http://two.test:{0}", server.Port());
  const auto answer = SendHttp({.url = url, .timeLimit = std::chrono::seconds(5)});
  Await(answer);
  EXPECT_FALSE(answer.Error()) << MessageOf(answer.Error());
  // Wakes accept if no request reached the server, or join would wait for good.
  shutdown(server.end, SHUT_RDWR);
  backend.join();
  close(last);
}

}  // namespace
}  // namespace game
