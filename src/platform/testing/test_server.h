// A web server for tests.
#pragma once

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdlib>
#include <functional>
#include <string>
#include <thread>
#include <utility>

#include "platform/core/format.h"

namespace game {

// Sends what the function answers for each path, one connection at a time.
class TestServer {
 public:
  // The port is left at 0, so the system chooses a free one, and getsockname reads it back for
  // url. The thread starts last, when all that Run uses is ready.
  explicit TestServer(std::function<std::string(const std::string& path)> answer) : _answer(std::move(answer)) {
    sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof(address);
    // A failed socket leaves -1 in _listener, at which bind fails too.
    if (bind(_listener, reinterpret_cast<sockaddr*>(&address), size) != 0) std::abort();
    listen(_listener, 8);
    getsockname(_listener, reinterpret_cast<sockaddr*>(&address), &size);
    url = Format("http://127.0.0.1:{0}", ntohs(address.sin_port));
    _thread = std::thread([this] { Run(); });
  }
  TestServer(const TestServer&) = delete;
  ~TestServer() {
    // Wakes the thread from accept, whose failure ends Run. The listener is closed only after the
    // join, so that its number can't pass to something else while the thread still uses it.
    shutdown(_listener, SHUT_RDWR);
    _thread.join();
    close(_listener);
  }

  static std::string Answer(const std::string& status, const std::string& body) {
    return Format("HTTP/1.1 {0}\r\nContent-Length: {1}\r\nConnection: close\r\n\r\n{2}", status, body.size(), body);
  }

  std::string url;
  std::string lastRequest;  // to be read after its answer

 private:
  void Run() {
    for (int client; (client = accept(_listener, nullptr, nullptr)) >= 0; close(client)) {
      Read(client);
      // In "GET /a HTTP/1.1" the slash is at 4 and the next space at 6, so the path is "/a".
      const auto path = lastRequest.find('/');
      if (path == std::string::npos) continue;  // a cancelled client may leave before it has asked
      Write(client, _answer(lastRequest.substr(path, lastRequest.find(' ', path) - path)));
      // The connection stays open after the answer until the client leaves; other clients wait
      // meanwhile.
      if (lastRequest.find("/silent") != std::string::npos) WaitForEnd(client);
      if (lastRequest.find("/endless") != std::string::npos)
        while (Write(client, std::string(1 << 20, ' '))) {
        }
    }
  }

  // Reads until the headers and the announced body are there: with the empty line at 50 and a
  // length of 10, 64 bytes are wanted. A match behind the headers belongs to the body and doesn't
  // count. If the client leaves early, what has come is kept.
  void Read(int client) {
    lastRequest.clear();
    char buffer[4096];
    for (std::size_t wanted = std::string::npos; lastRequest.size() < wanted;) {
      const auto count = recv(client, buffer, sizeof(buffer), 0);
      if (count <= 0) return;
      lastRequest.append(buffer, static_cast<std::size_t>(count));
      const auto end = lastRequest.find("\r\n\r\n");
      const auto length = lastRequest.find("Content-Length: ");
      if (end != std::string::npos) wanted = end + 4 + (length < end ? std::stoul(lastRequest.substr(length + 16)) : 0);
    }
  }

  static void WaitForEnd(int client) {
    for (char byte; recv(client, &byte, 1, 0) > 0;) {
    }
  }

  static bool Write(int client, const std::string& text) {
    for (std::size_t sent = 0; sent < text.size();) {
      // May take only a part, hence the loop. MSG_NOSIGNAL makes a broken connection an error
      // here, where SIGPIPE would end the program.
      const auto count = send(client, text.data() + sent, text.size() - sent, MSG_NOSIGNAL);
      if (count <= 0) return false;
      sent += static_cast<std::size_t>(count);
    }
    return true;
  }

  const std::function<std::string(const std::string& path)> _answer;
  int _listener = socket(AF_INET, SOCK_STREAM, 0);
  std::thread _thread;
};

}  // namespace game
