#include "net/server/frame_server.h"

#include <grpcpp/generic/async_generic_service.h>
#include <grpcpp/server.h>
#include <grpcpp/server_builder.h>
#include <grpcpp/server_posix.h>
#include <zlib.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <deque>
#include <functional>
#include <mutex>
#include <set>
#include <thread>

#include "net/websocket/asio.h"
#include "net/websocket/frame_codec.h"
#include "platform/core/call_safely.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"

namespace game {

using protomodel::grpc::Frame;

namespace {

namespace http = beast::http;
namespace websocket = beast::websocket;
using asio::ip::tcp;
using Handlers = FrameServer::Handlers;

// The report of a battle begins with 7 KB and grows by some 30 KB an hour. A client sends it until it is taken.
constexpr int kLargestRequest = 256 << 10;
constexpr int kMostCallsOfOneLine = 2;  // over gRPC. A client needs one, and another while that ends.
// A client that lets more pile up than this is cut off. The largest answer has a tenth of a megabyte.
constexpr std::size_t kMostUnreadBytes = 4 << 20;

constexpr std::string_view kGzip = "\x1f\x8b";  // No frame begins like this.

// Clients compress their messages. The library would make hundreds of megabytes of a small one, if it was asked to.
std::string Unpack(std::string_view packed) {
  std::uint32_t size = 0;  // The message ends with it, and zlib checks it.
  if (packed.size() >= sizeof size) std::memcpy(&size, packed.data() + packed.size() - sizeof size, sizeof size);
  if (size == 0 || size > kLargestRequest) throw FormatException("The message is too large.");
  std::string message(size, 0);
  constexpr int kGzipWindow = 15 + 16;
  z_stream stream{};
  if (inflateInit2(&stream, kGzipWindow) != Z_OK) throw std::bad_alloc();
  stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(packed.data()));
  stream.avail_in = static_cast<uInt>(packed.size());
  stream.next_out = reinterpret_cast<Bytef*>(message.data());
  stream.avail_out = size;
  const auto result = inflate(&stream, Z_FINISH);
  inflateEnd(&stream);
  if (result != Z_STREAM_END) throw FormatException("The message can't be unpacked.");
  return message;
}

using Machine = std::uint32_t;  // its address, or 0

Machine MachineBehind(int file) {
  sockaddr_in peer{};
  socklen_t size = sizeof peer;
  const bool isLine = getpeername(file, reinterpret_cast<sockaddr*>(&peer), &size) == 0 && peer.sin_family == AF_INET;
  return isLine ? ntohl(peer.sin_addr.s_addr) : 0;
}

// The reports of all connections. Its thread runs the handlers, for one machine after the other: what comes over many
// lines of one waits for itself, and holds up nobody else.
class Reports {
 public:
  explicit Reports(Handlers handlers_) : handlers(std::move(handlers_)) {}

  const Handlers handlers;
  asio::io_context thread{1};

  // A client's next frame is read when the handler has ended and the client has taken what it had to say.
  void Received(Machine machine, const ClientConnection& client, Frame frame, std::function<void()> readNext) {
    Add(machine, [this, client, frame = std::move(frame), readNext = std::move(readNext)] {
      CallSafely([&] { handlers.received(client, frame); });
      readNext();
    });
  }
  void Ended(Machine machine, const ClientConnection& client) {
    if (handlers.ended) Add(machine, [this, client] { handlers.ended(client); });
  }

 private:
  using Work = std::function<void()>;

  void Add(Machine machine, Work work) {
    asio::post(thread, [this, machine, work = std::move(work)]() mutable {
      const auto turn = std::ranges::find(_turns, machine, &Turn::machine);
      (turn != _turns.end() ? *turn : _turns.emplace_back(machine)).work.push_back(std::move(work));
      if (!std::exchange(_isRunning, true)) PostNext();
    });
  }
  // One at a time, and behind what has come meanwhile, so that nobody waits for more than one turn of each machine.
  void PostNext() {
    asio::post(thread, [this] { RunNext(); });
  }
  void RunNext() {
    auto turn = std::move(_turns.front());
    _turns.pop_front();
    const auto work = std::move(turn.work.front());
    turn.work.pop_front();
    if (!turn.work.empty()) _turns.push_back(std::move(turn));
    CallSafely(work);
    _isRunning = !_turns.empty();
    if (_isRunning) PostNext();
  }

  struct Turn {
    Machine machine = 0;
    std::deque<Work> work;
  };
  std::deque<Turn> _turns;  // of the machines that wait for something
  bool _isRunning = false;
};

class GrpcConnection final : public IClientConnection,
                             public grpc::ServerGenericBidiReactor,
                             public std::enable_shared_from_this<GrpcConnection> {
 public:
  static GrpcConnection* Make(Reports& reports, Machine machine) {
    const auto connection = std::make_shared<GrpcConnection>(reports, machine);
    connection->_self = connection;
    connection->StartRead(&connection->_incoming);
    return connection.get();
  }
  GrpcConnection(Reports& reports, Machine machine) : _reports(reports), _machine(machine) {}

  void Send(const Frame& frame) override { SendBytes(protomodel::Serialize(frame)); }

  void SendBytes(std::string message) override {
    const std::lock_guard lock(_mutex);
    if (_isClosing) return;
    const grpc::Slice slice(message);
    _outgoing.emplace_back(&slice, 1);
    _unreadBytes += message.size();
    if (_outgoing.size() == 1) StartWrite(&_outgoing.front());
    if (_unreadBytes <= kMostUnreadBytes) return;
    _outgoing.resize(1);
    CutLocked();
  }

  void Close() override {
    const std::lock_guard lock(_mutex);
    if (std::exchange(_isClosing, true)) return;
    if (_outgoing.empty()) End(grpc::Status::OK);
  }

  void Cut() override {
    const std::lock_guard lock(_mutex);
    CutLocked();
  }

 private:
  void OnReadDone(bool isOk) override {
    if (!isOk) return Close();
    try {
      grpc::Slice slice;
      if (!_incoming.DumpToSingleSlice(&slice).ok()) throw FormatException("The message can't be read.");
      const std::string_view bytes(reinterpret_cast<const char*>(slice.begin()), slice.size());
      auto frame = protomodel::Parse<Frame>(bytes.starts_with(kGzip) ? Unpack(bytes) : bytes);
      _reports.Received(_machine, shared_from_this(), std::move(frame), [self = shared_from_this()] {
        const std::lock_guard lock(self->_mutex);
        self->_mayRead = true;
        self->ReadNext();
      });
    } catch (const FormatException&) {
      Cut();
    }
  }

  void OnWriteDone(bool isOk) override {
    const std::lock_guard lock(_mutex);
    _unreadBytes -= _outgoing.front().Length();
    _outgoing.pop_front();
    if (isOk && !_outgoing.empty() && !_hasEnded)
      StartWrite(&_outgoing.front());
    else if (_isClosing)
      End(grpc::Status::OK);
    else
      ReadNext();
  }

  void ReadNext() {
    if (_hasEnded || !_outgoing.empty() || !std::exchange(_mayRead, false)) return;
    StartRead(&_incoming);
  }

  void OnCancel() override { Cut(); }

  void OnDone() override {
    _reports.Ended(_machine, shared_from_this());
    _self.reset();
  }

  void CutLocked() {
    _isClosing = true;
    End({grpc::StatusCode::UNAVAILABLE, "The connection was cut"});
  }

  void End(const grpc::Status& status) {
    if (!std::exchange(_hasEnded, true)) Finish(status);
  }

  Reports& _reports;
  const Machine _machine;
  std::shared_ptr<GrpcConnection> _self;
  grpc::ByteBuffer _incoming;
  std::mutex _mutex;
  std::deque<grpc::ByteBuffer> _outgoing;  // the first one is on its way
  std::size_t _unreadBytes = 0;
  bool _mayRead = false;
  bool _isClosing = false;
  bool _hasEnded = false;
};

class GrpcService final : public grpc::CallbackGenericService {
 public:
  explicit GrpcService(Reports& reports) : _reports(reports) {}
  grpc::ServerGenericBidiReactor* CreateReactor(grpc::GenericCallbackServerContext* context) override {
    constexpr std::string_view kFile = "fd:";  // The library names a line that it was given by its file.
    const auto peer = context->peer();
    return GrpcConnection::Make(_reports,
                                peer.starts_with(kFile) ? MachineBehind(std::atoi(peer.c_str() + kFile.size())) : 0);
  }

 private:
  Reports& _reports;
};

// Runs on the server's thread, whichever thread calls.
class WebConnection final : public IClientConnection, public std::enable_shared_from_this<WebConnection> {
 public:
  WebConnection(Reports& reports, Machine machine) : _reports(reports), _machine(machine) {}

  void Send(const Frame& frame) override { SendBytes(ToWebMessage(frame)); }
  void SendBytes(std::string message) override { Enqueue(std::move(message)); }
  void Close() override { Enqueue(std::nullopt); }
  void Cut() override {
    UseSocket([](const std::shared_ptr<Socket>& socket) { beast::get_lowest_layer(*socket).close(); });
  }

  asio::awaitable<void> Serve(beast::tcp_stream stream, http::request<http::string_body> request,
                              std::chrono::milliseconds longestSilence) {
    const auto socket = std::make_shared<Socket>(std::move(stream));
    _socket = socket;
    socket->set_option(websocket::stream_base::timeout{longestSilence, longestSilence, true});
    co_await socket->async_accept(request, asio::use_awaitable);
    socket->binary(true);
    socket->read_message_max(kLargestRequest);
    asio::steady_timer written(_reports.thread, asio::steady_timer::time_point::max());
    _written = &written;
    try {
      for (beast::flat_buffer buffer;; buffer.clear()) {
        co_await socket->async_read(buffer, asio::use_awaitable);
        const auto data = buffer.cdata();
        const auto frame = FromWebMessage({static_cast<const char*>(data.data()), data.size()});
        if (frame) co_await Report(*frame);
        beast::error_code woken;
        while (!_outgoing.empty()) co_await written.async_wait(asio::redirect_error(asio::use_awaitable, woken));
      }
    } catch (const std::exception&) {  // closed by either side, or no frame
    }
    _written = nullptr;
    _reports.Ended(_machine, shared_from_this());
  }

 private:
  using Socket = websocket::stream<beast::tcp_stream>;

  // Until the handler has ended and its answer is on its way.
  asio::awaitable<void> Report(const Frame& frame) {
    return asio::async_initiate<const asio::use_awaitable_t<>, void()>(
        [this, &frame]<class Resume>(Resume resume) {
          _reports.Received(_machine, shared_from_this(), frame,
                            [this, kept = std::make_shared<Resume>(std::move(resume))] {
                              asio::post(_reports.thread, std::move(*kept));
                            });
        },
        asio::use_awaitable);
  }

  template <class Function>
  void UseSocket(Function function) {
    if (_socket.expired()) return;  // perhaps with the server
    asio::post(_reports.thread, [self = shared_from_this(), function = std::move(function)]() mutable {
      if (const auto socket = self->_socket.lock()) function(socket);
    });
  }

  void Enqueue(std::optional<std::string> message) {
    UseSocket([this, message = std::move(message)](const std::shared_ptr<Socket>& socket) mutable {
      if (message) _unreadBytes += message->size();
      _outgoing.push_back(std::move(message));
      if (_outgoing.size() == 1) WriteNext(socket);
      if (_unreadBytes > kMostUnreadBytes) beast::get_lowest_layer(*socket).close();
    });
  }

  void WriteNext(const std::shared_ptr<Socket>& socket) {
    const auto& message = _outgoing.front();
    if (!message)
      return socket->async_close(websocket::close_code::normal, [self = shared_from_this(), socket](auto) {
        self->_outgoing.clear();
        self->NoteWritten();
      });
    socket->async_write(asio::buffer(*message), [self = shared_from_this(), socket](const auto& error, std::size_t) {
      self->_unreadBytes -= self->_outgoing.front()->size();
      self->_outgoing.pop_front();
      if (error) self->_outgoing.clear();  // The next read will say so.
      self->_outgoing.empty() ? self->NoteWritten() : self->WriteNext(socket);
    });
  }

  void NoteWritten() {
    if (_written) _written->cancel();
  }

  Reports& _reports;
  const Machine _machine;
  // Only what runs on the server's thread owns it: it can't outlast the server, and a connection can.
  std::weak_ptr<Socket> _socket;
  std::deque<std::optional<std::string>> _outgoing;  // the first one is on its way; nullopt closes
  std::size_t _unreadBytes = 0;
  asio::steady_timer* _written = nullptr;  // wakes the reader when all has gone out
};

constexpr std::uint64_t kLargestPost = 8 << 20;
constexpr auto kLongestRequest = std::chrono::seconds(30);  // Also of its answer.

WebAnswer AnswerTo(const http::request<http::string_body>& request, const FrameServer::Handlers& handlers) {
  const std::string path(request.target());
  if (request.method() != http::verb::post) return handlers.get ? handlers.get(path) : WebAnswer{404, ""};
  if (!handlers.post || request.count(http::field::origin) > 0) return {403, ""};  // A web page may not post here.
  return handlers.post({path, std::string(request[http::field::host]), std::string(request[http::field::authorization]),
                        request.body()});
}

constexpr int kMostFiles = 900;  // A program may have 1024 by default.
constexpr int kMostLinesOfOneMachine = 32;
constexpr int kMostRequestsOfOneMachine = 128;  // Its lines included. A first login asks for all sections at once.

// Another machine leaves room and time for the rest. The system is asked for its connections, because gRPC doesn't tell
// when one ends: for all files that takes less than a millisecond.
bool HasMore(Machine machine, int most) {
  if (asio::ip::address_v4(machine).is_loopback()) return false;
  int count = 0;
  for (int file = 0; file < kMostFiles; ++file) count += MachineBehind(file) == machine;
  return count > most;
}

asio::awaitable<void> ServeWeb(Reports& reports, beast::tcp_stream stream, std::chrono::milliseconds longestSilence) {
  stream.expires_after(kLongestRequest);
  try {
    beast::flat_buffer buffer;
    http::request_parser<http::string_body> parser;
    parser.body_limit(reports.handlers.post ? kLargestPost : 0);
    co_await http::async_read(stream, buffer, parser, asio::use_awaitable);
    auto request = parser.release();
    if (websocket::is_upgrade(request)) {
      // Only browsers name an origin, and no web page has any business with a server on the player's machine.
      if (request.count(http::field::origin) > 0) co_return;
      const auto machine = MachineBehind(stream.socket().native_handle());
      if (HasMore(machine, kMostLinesOfOneMachine)) co_return;
      const auto connection = std::make_shared<WebConnection>(reports, machine);
      stream.expires_never();
      co_await connection->Serve(std::move(stream), std::move(request), longestSilence);
    } else {
      const auto answer = AnswerTo(request, reports.handlers);
      http::response<http::string_body> response(static_cast<http::status>(answer.status), request.version());
      response.keep_alive(false);
      response.body() = answer.body;
      response.prepare_payload();
      co_await http::async_write(stream, response, asio::use_awaitable);
    }
  } catch (const std::exception&) {  // the client has gone
  }
}

// Whatever becomes of one connection, the next one is taken. The system numbers open files from below, so that a number
// tells how many there are, and leaves some to the accounts.
template <class Function>
asio::awaitable<void> Listen(tcp::acceptor& acceptor, Function take) {
  constexpr auto kPause = std::chrono::milliseconds(100);
  while (acceptor.is_open()) {
    beast::error_code error;
    tcp::endpoint client;
    tcp::socket socket = co_await acceptor.async_accept(client, asio::redirect_error(asio::use_awaitable, error));
    if (!error && socket.native_handle() < kMostFiles &&
        !HasMore(client.address().to_v4().to_uint(), kMostRequestsOfOneMachine)) {
      take(std::move(socket));
    } else if (error) {
      asio::steady_timer pause(acceptor.get_executor(), kPause);
      co_await pause.async_wait(asio::use_awaitable);
    }
  }
}

tcp::acceptor TakePort(asio::io_context& thread, const std::string& address, int port) {
  try {
    return {thread, {asio::ip::make_address_v4(address), static_cast<unsigned short>(port)}};
  } catch (const boost::system::system_error& error) {
    throw InvalidOperationException(
        Format("The server can't have port {0} of {1}: {2}", port, address, error.code().message()));
  }
}

}  // namespace

class FrameServer::Implementation {
 public:
  Implementation(Handlers handlers, int grpcPort, int webPort, const std::string& address,
                 std::chrono::milliseconds longestSilence)
      : _reports{std::move(handlers)},
        _service(_reports),
        _grpcAcceptor(TakePort(_reports.thread, address, grpcPort)),
        _webAcceptor(TakePort(_reports.thread, address, webPort)) {
    grpc::ServerBuilder builder;
    builder.SetMaxReceiveMessageSize(kLargestRequest);
    builder.AddChannelArgument(GRPC_ARG_ENABLE_PER_MESSAGE_DECOMPRESSION, 0);
    builder.AddChannelArgument(GRPC_ARG_MAX_CONCURRENT_STREAMS, kMostCallsOfOneLine);
    builder.AddChannelArgument(GRPC_ARG_HTTP2_BDP_PROBE, 0);  // It would take in megabytes that nobody has asked for.
    builder.RegisterCallbackGenericService(&_service);
    const auto half = static_cast<int>(longestSilence.count() / 2);
    builder.AddChannelArgument(GRPC_ARG_KEEPALIVE_TIME_MS, half);
    builder.AddChannelArgument(GRPC_ARG_KEEPALIVE_TIMEOUT_MS, half);
    builder.AddChannelArgument(GRPC_ARG_KEEPALIVE_PERMIT_WITHOUT_CALLS, 1);
    builder.AddChannelArgument(GRPC_ARG_HTTP2_MAX_PINGS_WITHOUT_DATA, 0);  // as many as it takes
    _server = builder.BuildAndStart();
    if (!_server) throw InvalidOperationException("The server can't start.");
    // The library's own listener ends for good when the system has no file left for a connection. It also takes in
    // calls faster than it ends them, without a limit, so that other machines have to come by the websocket.
    const auto takeGrpc = [this](tcp::socket socket) {
      beast::error_code error;  // The client may have gone.
      if (const auto peer = socket.remote_endpoint(error); error || !peer.address().is_loopback()) return;
      if (socket.set_option(tcp::no_delay(true), error) || socket.native_non_blocking(true, error)) return;
      grpc::AddInsecureChannelFromFd(_server.get(), socket.release());
    };
    const auto takeWeb = [this, longestSilence](tcp::socket socket) {
      // Otherwise what follows an answer waits until the client has confirmed that, which may take it 40 ms.
      beast::error_code error;
      if (socket.set_option(tcp::no_delay(true), error)) return;
      asio::co_spawn(_reports.thread, ServeWeb(_reports, beast::tcp_stream(std::move(socket)), longestSilence),
                     asio::detached);
    };
    asio::co_spawn(_reports.thread, Listen(_grpcAcceptor, takeGrpc), asio::detached);
    asio::co_spawn(_reports.thread, Listen(_webAcceptor, takeWeb), asio::detached);
    _thread = std::thread([this] {  // No request of one client ends it for the others.
      while (!_reports.thread.stopped()) CallSafely([this] { _reports.thread.run(); });
    });
  }

  ~Implementation() {
    asio::post(_reports.thread, asio::use_future([this] { _grpcAcceptor.close(); })).wait();
    _server->Shutdown(std::chrono::system_clock::now());
    _server->Wait();
    _reports.thread.stop();
    _thread.join();
  }

  int GrpcPort() const { return _grpcAcceptor.local_endpoint().port(); }
  int WebPort() const { return _webAcceptor.local_endpoint().port(); }

 private:
  Reports _reports;
  GrpcService _service;
  tcp::acceptor _grpcAcceptor;
  tcp::acceptor _webAcceptor;
  std::unique_ptr<grpc::Server> _server;
  std::thread _thread;
};

FrameServer::FrameServer(Handlers handlers, int grpcPort, int webPort, const std::string& address,
                         std::chrono::milliseconds longestSilence)
    : _implementation(
          std::make_unique<Implementation>(std::move(handlers), grpcPort, webPort, address, longestSilence)) {}
FrameServer::~FrameServer() = default;
int FrameServer::GrpcPort() const { return _implementation->GrpcPort(); }
int FrameServer::WebPort() const { return _implementation->WebPort(); }

}  // namespace game
