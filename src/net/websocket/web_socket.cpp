/*
 * Runs a websocket, over TLS or plain TCP and through a proxy if there is one, on a thread of its
 * own. The owner's calls are posted to that thread, where a Connection looks up the name,
 * connects, shakes hands and then reads until an error ends it. What happens goes into a Report,
 * which the owner empties with TakeEvents. Each connection has its own Report, so one that was
 * given up can finish without its events reaching the owner.
 */
#include "net/websocket/web_socket.h"

#include <algorithm>
#include <array>
#include <boost/asio/ssl.hpp>
#include <boost/beast/ssl.hpp>
#include <deque>
#include <future>
#include <mutex>
#include <thread>

#include "net/websocket/asio.h"
#include "platform/core/detached.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/text.h"

namespace game {
namespace {

namespace http = beast::http;
namespace websocket = beast::websocket;
using asio::use_awaitable;
using asio::ip::tcp;
using Event = WebSocket::Event;
using Kind = Event::Kind;

// 40 MiB, or 41943040 bytes. A longer message makes the read fail, which ends the connection.
constexpr std::size_t kLargestMessage = 40 << 20;
// In bytes. Shorter messages are still reported, but as unexpected ones.
constexpr std::size_t kSmallestMessage = 6;
constexpr std::chrono::seconds kLongestSilence{30};  // the library asks for a sign of life after half of it
constexpr std::chrono::seconds kFirstTurn{2};

struct Address {
  explicit Address(std::string_view url) {
    if (const auto scheme = url.find("://"); scheme != std::string_view::npos) {
      isSecure = url.starts_with("wss") || url.starts_with("https");
      url.remove_prefix(scheme + 3);
    }
    const auto end = url.find('/');
    if (end != std::string_view::npos) path = url.substr(end);
    const auto authority = url.substr(0, end);
    // Without a bracket find returns npos, and adding 1 wraps that to 0, so the search starts at
    // the beginning.
    const auto colon = authority.find(':', authority.find(']') + 1);  // An IPv6 address has some in its brackets.
    name = authority.substr(0, colon);
    // The brackets of an IPv6 address belong to the notation only; the resolver and the check of
    // the certificate take the host without them.
    host = name.starts_with('[') ? name.substr(1, name.find(']') - 1) : name;
    port = colon != std::string_view::npos ? authority.substr(colon + 1) : isSecure ? "443" : "80";
  }

  // As browsers name it. A proxy may tell its servers apart by that.
  std::string Authority() const { return port == (isSecure ? "443" : "80") ? name : name + ":" + port; }

  bool isSecure = false;
  std::string name;  // as it stands in addresses
  std::string host;  // as the system knows it
  std::string port;
  std::string path = "/";
};

// Nothing stops a search for a name, and the library's own thread for it would hold up the end of the socket. So it is
// left to a thread that nobody waits for.
asio::awaitable<tcp::resolver::results_type> Find(Address address) {
  // The thread gets its own copy of the address and its own context, since it may outlive the
  // socket.
  auto found = RunDetached([address = std::move(address)] {
    asio::io_context context;
    return tcp::resolver(context).resolve(address.host, address.port);
  });
  asio::steady_timer timer(co_await asio::this_coro::executor);
  // A future can't be awaited here, so it is polled every 2 ms. Between the looks the thread is
  // free for other work, such as a Close.
  while (found.wait_for(std::chrono::seconds(0)) != std::future_status::ready) {
    timer.expires_after(std::chrono::milliseconds(2));
    co_await timer.async_wait(use_awaitable);
  }
  // Hands over the endpoints, or raises the error that the future holds.
  co_return found.get();
}

// Reports of a connection to the owner of the socket, until it is forgotten.
class Report {
 public:
  void Add(Kind kind, std::string text) {
    const std::lock_guard lock(_mutex);
    // Opened sets it, Closed clears it, and messages leave it as it is.
    _isOpen = kind != Kind::Closed && (_isOpen || kind == Kind::Opened);
    _hasEnded = kind == Kind::Closed;
    _events.push_back({kind, std::move(text)});
  }
  // Empties the list under the same lock that Add takes, so an event is handed out once and none
  // is lost between two calls.
  std::vector<Event> Take() {
    const std::lock_guard lock(_mutex);
    return std::exchange(_events, {});
  }
  bool IsOpen() const {
    const std::lock_guard lock(_mutex);
    return _isOpen;
  }
  bool HasEnded() const {
    const std::lock_guard lock(_mutex);
    return _hasEnded;
  }

 private:
  mutable std::mutex _mutex;
  std::vector<Event> _events;
  bool _isOpen = false;
  bool _hasEnded = false;
};

// One connection. Runs on the socket's thread.
class Connection {
 public:
  virtual ~Connection() = default;
  virtual asio::awaitable<void> Run() = 0;
  virtual void Send(std::string message) = 0;
  virtual void Ping() = 0;
  virtual void Close() = 0;
};

// The same steps for both kinds of stream; only the TLS handshake in Open depends on the type. The
// constructor's last arguments go to the stream: the context and, for TLS, the security settings.
template <class Stream>
class ConnectionOver final : public Connection, public std::enable_shared_from_this<ConnectionOver<Stream>> {
 public:
  template <class... Arguments>
  ConnectionOver(Address server, std::string proxy, std::shared_ptr<Report> report, Arguments&... arguments)
      : _server(std::move(server)), _proxy(std::move(proxy)), _report(std::move(report)), _socket(arguments...) {}

  asio::awaitable<void> Run() override {
    // The owner may drop the connection at any time, so the coroutine holds it until it has ended.
    const auto self = this->shared_from_this();
    try {
      co_await Open();
      // Close may come just as the handshake succeeds. The owner has then moved on to another
      // Report, so there is nothing to tell.
      if (_isClosed) co_return;
      _report->Add(Kind::Opened, "");
      // Messages that were sent before the connection was open have been waiting in the queue.
      WriteNext();
      // Only an exception leaves this loop; it is also how the end of the connection is noticed.
      for (;;) {
        beast::flat_buffer buffer;
        co_await _socket.async_read(buffer, use_awaitable);
        const bool isExpected = _socket.got_binary() && buffer.size() >= kSmallestMessage;
        _report->Add(isExpected ? Kind::Message : Kind::UnexpectedMessage, beast::buffers_to_string(buffer.data()));
      }
    } catch (const boost::system::system_error& error) {
      // Holds what the other side said in its closing frame. Without such a frame the code is 0
      // and the text of the error stands in for the reason.
      const auto& reason = _socket.reason();
      _report->Add(Kind::Closed, Format("code={0} clean={1} reason={2}", static_cast<int>(reason.code),
                                        error.code() == websocket::error::closed,
                                        reason.reason.empty() ? error.what() : reason.reason.c_str()));
    }
  }

  void Send(std::string message) override {
    _outgoing.push_back(std::move(message));
    // The stream allows one write at a time. With more than one message in the queue a write is
    // under way, or the connection is not open yet, and WriteNext gets to this one later.
    if (_outgoing.size() == 1 && _socket.is_open()) WriteNext();
  }

  void Ping() override {
    // The stream allows one ping at a time too, so others are dropped until it is written or has
    // failed. So are pings before the connection is open.
    if (!_socket.is_open() || std::exchange(_isPinging, true)) return;
    _socket.async_ping({}, [self = this->shared_from_this()](auto) { self->_isPinging = false; });
  }

  // An open websocket says goodbye with a closing frame. Before that there is only the TCP stream,
  // and closing it makes a pending connect or handshake fail.
  void Close() override {
    _isClosed = true;
    if (_socket.is_open())
      _socket.async_close(websocket::close_code::normal, [self = this->shared_from_this()](auto) {});
    else
      beast::get_lowest_layer(_socket).close();
  }

 private:
  asio::awaitable<void> Open() {
    auto& connection = beast::get_lowest_layer(_socket);
    // With a proxy only its own name is looked up here; the server's name is passed on to it.
    const auto target = IsBlank(_proxy) ? _server : Address(_proxy);
    const auto endpoints = co_await Find(target);
    // Close can't interrupt the search for a name, so it is noticed here, before any connection is
    // tried.
    if (_isClosed) throw boost::system::system_error(asio::error::operation_aborted);
    co_await ConnectToOneOf({endpoints.begin(), endpoints.end()});
    connection.socket().set_option(tcp::no_delay(true));  // so that no call waits until the last one has arrived
    // One limit of 30 seconds for the proxy's answer and the TLS handshake together.
    connection.expires_after(kLongestSilence);
    if (!IsBlank(_proxy)) co_await AskProxy(connection);
    // True only for the stream with TLS, the only one whose next layer has a handshake.
    if constexpr (requires { _socket.next_layer().async_handshake(asio::ssl::stream_base::client, use_awaitable); }) {
      auto& secure = _socket.next_layer();
      // Must come before the handshake, which carries the name so that the server can choose its
      // certificate. Name and check are those of the server, also behind a proxy.
      SSL_set_tlsext_host_name(secure.native_handle(), _server.host.c_str());
      secure.set_verify_callback(asio::ssl::host_name_verification(_server.host));
      co_await secure.async_handshake(asio::ssl::stream_base::client, use_awaitable);
    }
    // The stream's timer would otherwise go on and cut the open websocket off after those 30
    // seconds.
    connection.expires_never();  // the websocket has its own limits
    _socket.set_option(websocket::stream_base::timeout{kLongestSilence, kLongestSilence, true});
    _socket.read_message_max(kLargestMessage);
    _socket.binary(true);
    co_await _socket.async_handshake(_server.Authority(), _server.path, use_awaitable);
  }

  // Nobody says that an address is dead, and a server may have several. So they take turns, which grow for slow lines.
  // The second one is of the other kind, because where IPv6 leads nowhere, all of its addresses still come first.
  asio::awaitable<void> ConnectToOneOf(std::vector<tcp::endpoint> endpoints) {
    auto& connection = beast::get_lowest_layer(_socket);
    const auto isOther = [&](const auto& endpoint) { return endpoint.protocol() != endpoints.front().protocol(); };
    // Moves the first endpoint of the other kind to the second place and keeps the order of the
    // rest: 6a, 6b, 4a, 4b becomes 6a, 4a, 6b, 4b.
    if (const auto other = std::ranges::find_if(endpoints, isOther); other != endpoints.end())
      std::rotate(endpoints.begin() + 1, other, other + 1);
    // A single address gets one turn of 30 seconds. Several get rounds of 2, 4, 8, 16 and 32
    // seconds for each address, so two silent ones take 2 * 62 = 124 seconds until the call fails.
    for (auto turn = endpoints.size() == 1 ? kLongestSilence : kFirstTurn;; turn *= 2) {
      boost::system::error_code error;
      bool isSilent = false;
      for (const auto& endpoint : endpoints) {
        connection.expires_after(turn);
        co_await connection.async_connect(std::array{endpoint}, asio::redirect_error(use_awaitable, error));
        if (!error) co_return;
        if (_isClosed) throw boost::system::system_error(error);
        isSilent |= error == beast::error::timeout;
      }
      // Another round is worth it only if an address timed out, as a longer turn may help there.
      // When all of them failed outright, the last error is raised at once.
      if (!isSilent || turn >= kLongestSilence) throw boost::system::system_error(error);
    }
  }

  asio::awaitable<void> AskProxy(beast::tcp_stream& connection) {
    // The name keeps its brackets here, or the port could not be told from an IPv6 address.
    const auto target = _server.name + ":" + _server.port;
    http::request<http::empty_body> request(http::verb::connect, target, 11);
    request.set(http::field::host, target);
    co_await http::async_write(connection, request, use_awaitable);
    beast::flat_buffer buffer;
    http::response_parser<http::empty_body> answer;
    // After the header the bytes belong to the tunnel, so the parser must not wait for a body.
    answer.skip(true);
    co_await http::async_read_header(connection, buffer, answer, use_awaitable);
    if (answer.get().result() != http::status::ok) throw boost::system::system_error(http::error::bad_status);
  }

  void WriteNext() {
    if (_outgoing.empty()) return;
    // The buffer only points to the message, so it stays at the front until the write is over.
    // Adding to a deque's end does not move it.
    _socket.async_write(asio::buffer(_outgoing.front()), [self = this->shared_from_this()](auto error, std::size_t) {
      self->_outgoing.pop_front();
      if (!error) self->WriteNext();  // the reader hears of errors
    });
  }

  const Address _server;
  const std::string _proxy;
  const std::shared_ptr<Report> _report;
  websocket::stream<Stream> _socket;
  std::deque<std::string> _outgoing;  // the first one is on its way
  bool _isPinging = false;
  bool _isClosed = false;  // by the owner, also before it was open
};

}  // namespace

class WebSocket::Implementation {
 public:
  Implementation(const std::string& url, std::string proxy) : _server(url), _proxy(std::move(proxy)) {
    // Leaves TLS 1.2 and later. The peer's certificate is checked against the default store of the
    // TLS library.
    _security.set_options(asio::ssl::context::no_tlsv1 | asio::ssl::context::no_tlsv1_1);
    _security.set_default_verify_paths();
    _security.set_verify_mode(asio::ssl::verify_peer);
  }

  ~Implementation() {
    // The loop has to be stopped first, or join would wait forever, because _work keeps run from
    // returning. Posted work that has not begun, even a Close, is dropped.
    _context.stop();
    _thread.join();
  }

  void Connect() {
    const std::lock_guard lock(_mutex);
    if (_connection && !_report->HasEnded()) return;
    // The new Report replaces the old one together with any events in it that were not taken, so
    // the owner should take them before it connects again.
    _report = std::make_shared<Report>();
    if (_server.isSecure)
      _connection = std::make_shared<ConnectionOver<beast::ssl_stream<beast::tcp_stream>>>(_server, _proxy, _report,
                                                                                           _context, _security);
    else
      _connection = std::make_shared<ConnectionOver<beast::tcp_stream>>(_server, _proxy, _report, _context);
    asio::co_spawn(_context, _connection->Run(), asio::detached);
  }

  // Has the connection do something on its thread.
  template <class Function>
  void Do(Function function) {
    // Without a connection the work is dropped, so a Send before Connect is lost. Otherwise it
    // runs in the order of posting, and the copied pointer keeps the connection alive until then.
    const std::lock_guard lock(_mutex);
    if (_connection)
      asio::post(_context,
                 [connection = _connection, function = std::move(function)]() mutable { function(*connection); });
  }

  void Close() {
    // Do takes the lock itself, and the mutex is not recursive, so this comes before the lock
    // below.
    Do([](Connection& connection) { connection.Close(); });
    const std::lock_guard lock(_mutex);
    _connection = nullptr;
    // From here on IsOpen is false and TakeEvents empty, though the old connection may still be
    // closing.
    _report = std::make_shared<Report>();
  }

  // Reads the pointer without the lock. That holds as long as the owner's thread alone calls
  // Connect, Close, IsOpen and TakeEvents; Ping goes through Do instead.
  const std::shared_ptr<Report>& CurrentReport() const { return _report; }

 private:
  const Address _server;
  const std::string _proxy;
  asio::ssl::context _security{asio::ssl::context::tls_client};
  asio::io_context _context{1};
  // Keeps run from returning while there is no connection.
  asio::executor_work_guard<asio::io_context::executor_type> _work = asio::make_work_guard(_context);
  std::mutex _mutex;  // pings come from elsewhere
  std::shared_ptr<Connection> _connection;
  std::shared_ptr<Report> _report = std::make_shared<Report>();
  // Declared last, so that the context and all else the thread uses exist before it starts.
  std::thread _thread{[this] { _context.run(); }};
};

WebSocket::WebSocket(const std::string& url, const std::string& proxy)
    : _implementation(std::make_unique<Implementation>(url, proxy)) {}
WebSocket::~WebSocket() = default;

void WebSocket::Connect() { _implementation->Connect(); }
void WebSocket::Send(std::string message) {
  _implementation->Do(
      [message = std::move(message)](Connection& connection) mutable { connection.Send(std::move(message)); });
}
void WebSocket::Ping() {
  _implementation->Do([](Connection& connection) { connection.Ping(); });
}
void WebSocket::Close() { _implementation->Close(); }
bool WebSocket::IsOpen() const { return _implementation->CurrentReport()->IsOpen(); }
std::vector<WebSocket::Event> WebSocket::TakeEvents() { return _implementation->CurrentReport()->Take(); }

}  // namespace game
