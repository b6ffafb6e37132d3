// A websocket that may be opened again and again. Nothing else of the client knows the library.
#pragma once

#include <memory>
#include <string>
#include <vector>

namespace game {

// Lives on a thread of its own; the owner takes once a frame what has happened to it.
class WebSocket final {
 public:
  // The proxy is an address too; blank for none.
  WebSocket(const std::string& url, const std::string& proxy);
  WebSocket(const WebSocket&) = delete;
  ~WebSocket();

  void Connect();                  // does nothing while it is open or opening
  void Send(std::string message);  // binary
  void Ping();                     // from any thread
  void Close();                    // what happened until now is forgotten
  bool IsOpen() const;

  struct Event {
    enum class Kind : unsigned char { Opened, Message, UnexpectedMessage, Closed } kind;
    std::string text;  // the message, or why it was closed
  };
  std::vector<Event> TakeEvents();  // since it was last asked

 private:
  class Implementation;
  std::unique_ptr<Implementation> _implementation;
};

}  // namespace game
