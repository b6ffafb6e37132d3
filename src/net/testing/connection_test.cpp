/*
 * Runs the client against a frame server on the loopback interface and checks that calls, logins
 * and connections end or recover whatever the backend does. Backend answers properly unless a test
 * has queued reactions, of which each request takes one. The client advances frame by frame on the
 * test's thread while the server works on threads of its own, hence the mutex and the atomics. The
 * parameterized tests run over gRPC and over the websocket. Two C functions are replaced for the
 * whole program, so that a test can shift the clock or make name lookups fail.
 */
#include <dlfcn.h>
#include <gmock/gmock.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <thread>

#include "net/grpc/grpc_stream.h"
#include "net/testing/kept_port.h"
#include "net/testing/test_client.h"
#include "net/websocket/asio.h"
#include "platform/core/date_time.h"
#include "platform/core/format.h"
#include "platform/core/json.h"
#include "platform/tasks/completion_source.h"

namespace {
std::atomic<std::int64_t> s_clockShift = 0;  // in seconds, of the time of day
std::atomic<bool> s_areNamesLost = false;    // to gRPC, which asks for them by a library of its own
std::atomic<int> s_namesAskedFor = 0;
}  // namespace

// Every library of this program asks here.
extern "C" int clock_gettime(clockid_t clock, timespec* time) noexcept {
  // Asks the kernel directly, since a call by name would end up in this function again.
  const auto result = static_cast<int>(syscall(SYS_clock_gettime, clock, time));
  // The other clocks, the monotonic one among them, go on evenly, so only code that relies on the
  // time of day sees a jump.
  if (clock == CLOCK_REALTIME) time->tv_sec += s_clockShift;
  return result;
}

extern "C" int ares_init_options(void** channel, void* options, int mask) {
  constexpr int kOutOfMemory = 15;
  // Counted before the refusal, so that failed attempts show as well.
  ++s_namesAskedFor;
  if (s_areNamesLost) return kOutOfMemory;
  // RTLD_NEXT skips this definition and finds the library's own. The static keeps the result, so
  // the search happens once.
  static const auto real = reinterpret_cast<decltype(&ares_init_options)>(dlsym(RTLD_NEXT, "ares_init_options"));
  return real(channel, options, mask);
}

namespace game {

using protomodel::grpc::Frame;

namespace {

using namespace std::chrono_literals;
using namespace protomodel::rpc;
using protomodel::Any;
using protomodel::grpc::FrameType;
using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::Not;

// Builds a frame that belongs to the request, with its method and sequence number. Tests that need
// a stray frame change the method afterwards, as AnswerOtherCall does.
template <class T>
Frame Answer(const Frame& request, const T& message, FrameType type = FrameType::Rpc) {
  Frame answer;
  answer.payload = Any::Pack(message);
  answer.type = type;
  answer.method = request.method;
  answer.sequence = request.sequence;
  return answer;
}

// Only the type is set, which is why the message expected for a refusal breaks off after
// "Description:".
Frame Refusal(const Frame& request, RpcErrorType type) {
  RpcError error;
  error.type = type;
  return Answer(request, error, FrameType::Error);
}

// A backend that knows logins and SetNation, and misbehaves as it is told.
class Backend {
 public:
  using Reaction = std::function<void(const ClientConnection& client, const Frame& request)>;

  Backend() { Start(); }

  // May be called again after Stop. The ports are members of the backend and not of the server, so
  // a restarted one is found at the same addresses and the settings of a running client stay
  // valid.
  void Start(std::chrono::milliseconds longestSilence = 30s) {
    FrameServer::Handlers handlers;
    handlers.ended = [this](const ClientConnection&) { ++ended; };
    handlers.received = [this](const ClientConnection& client, const Frame& request) { Receive(client, request); };
    // Every path gets the status. It is copied under the lock, because a test may change it while
    // the server is asked.
    handlers.get = [this](const std::string&) {
      const std::lock_guard lock(_mutex);
      return WebAnswer{200, _status};
    };
    _server =
        std::make_unique<FrameServer>(handlers, _grpcPort.Number(), _webPort.Number(), "127.0.0.1", longestSilence);
  }
  // Ends the server with its connections. Queued reactions, the status and the record of requests
  // are kept for the next Start.
  void Stop() { _server = nullptr; }
  std::atomic<int> ended = 0;  // connections

  // What it does with the next requests of the method, one after the other; then it answers properly again.
  void Expect(RpcMethod method, std::vector<Reaction> reactions) {
    const std::lock_guard lock(_mutex);
    // A new entry goes behind those with an equal key, which keeps the reactions of a method in
    // their order.
    for (auto& reaction : reactions) _reactions.emplace(method, std::move(reaction));
  }
  void SetStatus(std::string status) {
    const std::lock_guard lock(_mutex);
    _status = std::move(status);
  }
  std::vector<RpcMethod> Received() {  // without pings
    const std::lock_guard lock(_mutex);
    return _received;
  }

  ServerSettings Settings(bool useGrpc, ConnectionSettings connection = {}) const {
    // The road and both timeouts are set here whatever the caller has passed; the other fields
    // stay his. Waiting times in the tests are chosen against these 10 seconds.
    connection.useGrpc = useGrpc;
    connection.connectionTimeoutInSeconds = 10;
    connection.callTimeoutInSeconds = 10;
    // Doubled braces are literal ones for Format. The websocket and the status share the web port,
    // while gRPC has its own.
    const auto text = Format(R"({{"_localUrl": "ws://127.0.0.1:{0}", "_masterLocalUrl": "http://127.0.0.1:{0}",
                                 "_localGrpcUrl": "http://127.0.0.1:{1}"}})",
                             _webPort.Number(), _grpcPort.Number());
    auto settings = FromJson<ServerSettings>(text);
    settings.SetConnection(connection);
    return settings;
  }

  // A method without a branch here gets no answer at all. SetDeck is such a one: a test can see it
  // arrive, but its call stays open.
  static void Respond(const ClientConnection& client, const Frame& request) {
    if (request.method == RpcMethod::SignIn || request.method == RpcMethod::SignUp) {
      LoginResponse login;
      login.playerId = "player";
      login.secret = "hush-hush";
      client->Send(Answer(request, login));
    } else if (request.method == RpcMethod::Ping) {
      client->Send(Answer(request, PingMessage()));
    } else if (request.method == RpcMethod::SetNation) {
      SetNationResponse response;
      response.result = SetNationResponse::Result::Success;
      client->Send(Answer(request, response));
    }
  }

 private:
  void Receive(const ClientConnection& client, const Frame& request) {
    Reaction reaction = &Respond;
    {
      const std::lock_guard lock(_mutex);
      // Pings come at times of their own and would make the expected sequences of requests
      // unpredictable.
      if (request.method != RpcMethod::Ping) _received.push_back(request.method);
      // Extracting takes the reaction out of the plan, so it serves this one request. Pings can be
      // planned for too, though they aren't recorded.
      if (const auto planned = _reactions.find(request.method); planned != _reactions.end())
        reaction = _reactions.extract(planned).mapped();
    }
    // The lock has been released by now. A reaction may thus call methods of the backend that take
    // it, which would otherwise wait for themselves.
    reaction(client, request);
  }

  std::mutex _mutex;
  std::multimap<RpcMethod, Reaction> _reactions;
  std::vector<RpcMethod> _received;
  std::string _status = "{}";
  const KeptPort _grpcPort;
  const KeptPort _webPort;
  // Declared last and so destroyed first: its handlers use the members above until it has ended.
  std::unique_ptr<FrameServer> _server;
};

// What a backend or a network may do to a request.
void Ignore(const ClientConnection&, const Frame&) {}
void Cut(const ClientConnection& client, const Frame&) { client->Cut(); }
void Close(const ClientConnection& client, const Frame&) { client->Close(); }
// The cut may overtake the answer, so a test has to accept both outcomes.
void AnswerAndCut(const ClientConnection& client, const Frame& request) {
  Backend::Respond(client, request);
  client->Cut();
}
// The proper answer follows the noise on the same connection, and the client still has to find it.
void SendNoise(const ClientConnection& client, const Frame& request) {
  client->SendBytes("\xFF\xFF\xFF\xFF\xFF\xFF noise");
  Backend::Respond(client, request);
}
// The first frame has the right sequence number but another method. It must not be taken for the
// answer, which comes behind it.
void AnswerOtherCall(const ClientConnection& client, const Frame& request) {
  auto other = Answer(request, SetDeckResponse());
  other.method = RpcMethod::SetDeck;
  client->Send(other);
  Backend::Respond(client, request);
}
// The frame is whole and belongs to the call; only the message packed inside can't be parsed. That
// tells a broken message from a broken line.
void AnswerUnreadably(const ClientConnection& client, const Frame& request) {
  auto answer = Answer(request, SetNationResponse());
  answer.payload->value = "\xFF";
  client->Send(answer);
}
void Refuse(const ClientConnection& client, const Frame& request) {
  client->Send(Refusal(request, RpcErrorType::Technical));
}

enum class Road { Grpc, WebSocket };

class ConnectionTest : public ::testing::TestWithParam<Road> {
 protected:
  // The log is shared by the tests of this program, so each one here begins by emptying it. It is
  // printed only when the test has failed.
  ConnectionTest() { TestLog::Install().Clear(); }
  ~ConnectionTest() override {
    if (HasFailure()) std::puts(TestLog::Install().Text().c_str());
  }

  ServerSettings Settings(ConnectionSettings connection = {}) const {
    return backend.Settings(GetParam() == Road::Grpc, connection);
  }
  // Goes through Send, so ServiceManager adds no retry. Where such a call is repeated all the
  // same, the transport has done it.
  static auto SetNation(const TestClient& client, CallOptions options = {}) {
    return client.services->Send<SetNationResponse>(RpcMethod::SetNation, SetNationRequest(), std::move(options));
  }

  Backend backend;
};

INSTANTIATE_TEST_SUITE_P(Roads, ConnectionTest, ::testing::Values(Road::Grpc, Road::WebSocket),
                         [](const auto& info) { return ToString(info.param); });

TEST_P(ConnectionTest, CallsEndWhateverHappens) {
  const struct {
    const char* name;
    Backend::Reaction reaction;
    const char* failure;  // over gRPC; empty for an answer, null where the cut may overtake the answer
    bool isSentAgain;     // over the websocket
  } cases[] = {
      {"answer", &Backend::Respond, "", false},
      {"noise", &SendNoise, "", false},
      {"answer to another call", &AnswerOtherCall, "", false},
      {"answer and cut", &AnswerAndCut, nullptr, false},
      {"refusal", &Refuse, "Error type: Technical. Description:", false},
      {"unreadable answer", &AnswerUnreadably, "none", false},
      {"silence", &Ignore, "Timeout: No answer", true},
      {"cut", &Cut, "ReceiveFailed: Read job cancelled", true},
      {"clean end", &Close, "ReceiveFailed: Read job cancelled", true},
  };
  const TestClient client(Settings());
  std::string failure;
  bool isMeasured = false;
  const auto watcher = client.services->OnRequestFinished.Subscribe([&](const RpcStats& stats) {
    // Other requests, such as the login, raise this event too and would overwrite what was noted
    // about the call.
    if (stats.Path != "SetNation") return;
    // "none" means that the statistics hold no exception. An unreadable answer is such a case: the
    // call has no result, yet the transport reports no failure.
    failure = stats.Exception ? stats.Exception->Message() : "none";
    isMeasured = stats.ReceiveSize > 0 && stats.NetworkTransportDuration > 0s;
  });
  // One client goes through all cases, so each also begins with whatever the case before has left
  // of the connection.
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    ASSERT_TRUE(client.Connect());
    backend.Expect(RpcMethod::SetNation, {one.reaction});
    const auto call = SetNation(client);
    ASSERT_TRUE(client.RunUntil([&] { return call.IsDone(); }));
    if (one.failure) {
      // Take "silence": over the websocket the request is sent again, and as its one reaction is
      // used up, the second sending is answered. Over gRPC the same case ends without a result and
      // with the timeout's message.
      const bool isAnswered = !*one.failure || (one.isSentAgain && GetParam() == Road::WebSocket);
      EXPECT_EQ(call.Result() != nullptr, isAnswered);
      EXPECT_EQ(isMeasured, isAnswered || !one.isSentAgain);  // what has come, a refusal too
      if (!isAnswered && GetParam() == Road::Grpc) EXPECT_EQ(failure, one.failure);
    }
    // Whatever it was, the client finds a way again. Only a call that left before the cut was noticed is lost.
    EXPECT_TRUE(client.Finish(SetNation(client)) || (!one.failure && client.Finish(SetNation(client))));
  }
}

// A player who has paid gets his goods, though the line breaks: the request is repeated until it is answered.
TEST_P(ConnectionTest, RequestsWithAKeyAreRepeated) {
  const struct {
    const char* name;
    std::vector<Backend::Reaction> reactions;
    bool isAnswered;
    // True where the backend may have carried out a sending whose answer was lost. A refusal of
    // the first sending is definite, but one that comes after a cut says nothing about the sending
    // before it.
    bool isUnknown;
  } cases[] = {
      {"silence", {&Ignore, &Ignore}, true, false},
      {"cut", {&Cut, &Cut}, true, false},
      {"clean end", {&Close}, true, false},
      {"refusal", {&Refuse}, false, false},
      {"refusal after a lost answer", {&Cut, &Refuse}, false, true},
      {"no answer at all", {&Ignore, &Cut, &Ignore, &Ignore}, false, true},
  };
  const TestClient client(Settings());
  // Uses SendRequest directly, because Send hands out the response alone and IsUnknown belongs to
  // the whole result.
  const auto ask = [&](int repeats, int retries) {
    return client.services->SendRequest({RpcMethod::SetNation,
                                         Any::Pack(SetNationRequest()),
                                         MessageReader::Of<SetNationResponse>(),
                                         {.repeats = repeats}},
                                        retries);
  };
  // Three repeats allow four sendings at most. "No answer at all" therefore plans four reactions:
  // a fifth sending would find none left and be answered.
  const auto pay = [&] { return ask(3, 0); };
  for (const auto& [name, reactions, isAnswered, isUnknown] : cases) {
    SCOPED_TRACE(name);
    ASSERT_TRUE(client.Connect());
    backend.Expect(RpcMethod::SetNation, reactions);
    const auto result = client.Finish(pay());
    EXPECT_EQ(result.response != nullptr, isAnswered);
    EXPECT_EQ(result.IsUnknown(), isUnknown);
  }

  // What the player does after it stays after it.
  ASSERT_TRUE(client.Connect());
  backend.Expect(RpcMethod::SetNation, {&Cut});
  const auto first = pay();
  // The break has to be noticed first, so that the next call is made while the repeat is still
  // waiting for a new login.
  ASSERT_TRUE(client.RunUntil([&] { return !client.transport->IsAuthenticated(); }));
  const auto second = client.services->Send<SetDeckResponse>(RpcMethod::SetDeck, SetDeckRequest());
  // The backend never answers SetDeck, so its arrival is awaited instead of its result.
  ASSERT_TRUE(client.RunUntil([&] { return backend.Received().back() == RpcMethod::SetDeck; }));
  EXPECT_TRUE(client.Finish(first).response);
  // The last entry but one: the repeated request must have gone out just ahead of the later call,
  // not behind it.
  EXPECT_EQ(*(backend.Received().rbegin() + 1), RpcMethod::SetNation);

  // The result of a battle outlasts a line that is left on purpose.
  ASSERT_TRUE(client.Connect());
  backend.Expect(RpcMethod::SetNation, {&Ignore});
  const auto result = ask(kUntilAnswered, kUntilAnswered);
  // Once the request has arrived, its reaction is used up and the answer is lost for certain.
  // Leaving earlier might only test a request that was never sent.
  ASSERT_TRUE(client.RunUntil([&] { return backend.Received().back() == RpcMethod::SetNation; }));
  // Forbids the transport to connect again by itself, so the request can't be answered before the
  // Connect below.
  client.services->Disconnect(true);
  ASSERT_TRUE(client.RunUntil([&] { return !client.transport->IsAuthenticated(); }));
  EXPECT_TRUE(client.Connect());
  EXPECT_TRUE(client.Finish(result).response);

  // A frame may last long. Nobody has been silent meanwhile.
  const auto written = ask(kWrittenOnce, 0);
  // Longer than the call timeout of 10 seconds. Time that passes within a single frame must not be
  // counted as the backend's silence.
  FrameLoop::RunFrame(12s);
  EXPECT_TRUE(client.Finish(written).response);
}

TEST_P(ConnectionTest, LogsInAtLast) {
  const struct {
    const char* name;
    std::vector<Backend::Reaction> reactions;
    bool mayLoseCalls;  // those that were on their way already
  } cases[] = {{"cut", {&Cut, &Cut}},   {"clean end", {&Close}}, {"silence", {&Ignore}},
               {"noise", {&SendNoise}}, {"refusal", {&Refuse}},  {"cut behind the answer", {&AnswerAndCut}, true}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    // A new client for each case has no stored account, so its login is a sign-up, the method for
    // which the reactions are planned. Tracing is on for the check of the log at the end.
    const TestClient client(Settings({.logTracingEnabled = true}));
    backend.Expect(RpcMethod::SignUp, one.reactions);
    const auto early = SetNation(client);  // waits for the login
    EXPECT_TRUE(client.Connect());
    ASSERT_TRUE(client.RunUntil([&] { return early.IsDone(); }));
    EXPECT_TRUE(early.Result() || one.mayLoseCalls);
    EXPECT_TRUE(client.Finish(SetNation(client)));
    EXPECT_EQ(client.credentials->values["PlayerIdLocal"], "player");
  }
  // The first condition shows that frames were written to the log. Without it, the absence of the
  // secret would prove nothing.
  EXPECT_THAT(TestLog::Install().Text(), ::testing::AllOf(HasSubstr("sequence = "), Not(HasSubstr("hush-hush"))));
}

// A backend in trouble isn't stormed.
TEST_P(ConnectionTest, PausesBetweenAttempts) {
  std::vector<Backend::Reaction> reactions;
  // A hundred failures are far more than the five logins awaited below, so none succeeds during
  // the test.
  for (int i = 0; i < 50; ++i) reactions.insert(reactions.end(), {&Cut, &Refuse});
  backend.Expect(RpcMethod::SignUp, reactions);
  const TestClient client(Settings());
  CancellationTokenSource end;
  // Can't leave before a login and so never appears among the received requests. The token ends it
  // when the test is done.
  const auto waiting = SetNation(client, {.token = end.Token()});
  const auto start = GameTime::SinceStart();
  client.services->ConnectImmediate().Forget();
  ASSERT_TRUE(client.RunUntil([&] { return backend.Received().size() >= 5; }));
  // Five logins have four pauses between them, which must add up to 7 seconds of game time at
  // least.
  EXPECT_GE(GameTime::SinceStart() - start, 7s);
  end.Cancel();
}

TEST_P(ConnectionTest, CallsOfAnAbsentBackendWait) {
  backend.Stop();
  const TestClient client(Settings());
  CancellationTokenSource change;
  const auto connection = client.services->ConnectImmediate();
  const auto cancelled = SetNation(client, {.token = change.Token()});
  const auto kept = SetNation(client);
  // Twice the call timeout: a call that still waits for its connection must not run out of time.
  client.Pass(20s);
  change.Cancel();
  // Read without another frame in between, so cancelling has to end the call at once.
  EXPECT_FALSE(cancelled.Result());
  EXPECT_FALSE(kept.IsDone());
  backend.Start();
  EXPECT_TRUE(client.Connect());
  EXPECT_TRUE(client.Finish(kept));
  // One SetNation only: the cancelled call must not be sent after all when the backend is back.
  EXPECT_THAT(backend.Received(), ElementsAre(RpcMethod::SignUp, RpcMethod::SetNation));
}

// A socket that is connected to the settings' server and never read; -1 when the system has no file left.
int OpenSocket(const ServerSettings& settings) {
  const auto url = settings.UseGrpc() ? settings.ServerGrpcUrl() : settings.ServerUrl();
  sockaddr_in address{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
  // The port is what follows the last colon, which holds because Backend::Settings builds its
  // addresses without a path.
  address.sin_port = htons(static_cast<std::uint16_t>(std::stoi(url->substr(url->rfind(':') + 1))));
  const int one = socket(AF_INET, SOCK_STREAM, 0);
  if (one >= 0) EXPECT_EQ(connect(one, reinterpret_cast<const sockaddr*>(&address), sizeof(address)), 0);
  return one;
}

// Whoever reaches the server can open connections until the system has no file left for another one.
TEST_P(ConnectionTest, AServerOutlivesAFloodOfConnections) {
  const auto settings = Settings();
  rlimit usual{};
  getrlimit(RLIMIT_NOFILE, &usual);
  // Only the soft limit goes down. The hard one stays, since without it an ordinary process
  // couldn't raise the limit again.
  const rlimit low{.rlim_cur = 200, .rlim_max = usual.rlim_max};
  setrlimit(RLIMIT_NOFILE, &low);
  std::vector<int> flood;
  // Server and test are one process and share its files, so the first socket that can't be opened
  // means that the server has none left either.
  for (int one = 0; (one = OpenSocket(settings)) >= 0;) flood.push_back(one);
  // Gives the server time to run into failing accepts before the files are released.
  std::this_thread::sleep_for(300ms);
  std::ranges::for_each(flood, &close);
  // The usual limit must be back before the client is made, which needs files of its own.
  setrlimit(RLIMIT_NOFILE, &usual);
  const TestClient client(settings);
  EXPECT_TRUE(client.Connect());
}

// A phone loses its signal, or somebody pulls a plug: no line says that it has ended. A client that is only busy stays.
TEST_P(ConnectionTest, AServerNoticesWhoIsSilentAndKeepsWhoIsBusy) {
  using namespace std::string_view_literals;
  // The sv suffix takes the length from the literal itself. Without it the text would end at the
  // first zero byte.
  constexpr auto kCall =
      "PRI * HTTP/2.0\r\n\r\nSM\r\n\r\n"
      "\0\0\0\4\0\0\0\0\0"    // no settings of its own
      "\0\0\x46\1\4\0\0\0\1"  // headers
      "\x83\x86\x41\1a\x44\x20/protomodel.grpc.FrameService/Do\x5F\x10"
      "application/grpc\x40\2te\x8trailers"sv;
  constexpr auto kUpgrade =
      "GET / HTTP/1.1\r\nHost: a\r\nConnection: upgrade\r\nUpgrade: websocket\r\n"
      "Sec-WebSocket-Version: 13\r\nSec-WebSocket-Key: AAAAAAAAAAAAAAAAAAAAAA==\r\n\r\n"sv;
  backend.Stop();
  // The same ports with a limit of one second instead of 30, so that silence is noticed within the
  // test.
  backend.Start(1s);
  const TestClient client(Settings());
  ASSERT_TRUE(client.Connect());
  const int silent = OpenSocket(Settings());
  const auto hello = GetParam() == Road::Grpc ? kCall : kUpgrade;
  // The socket opens a connection properly and then says nothing more, as a device does that has
  // lost its signal.
  ASSERT_EQ(write(silent, hello.data(), hello.size()), std::ssize(hello));
  // Waits up to a minute of real time. The client gets no frame meanwhile, so it is as busy as a
  // client can be and must be kept nevertheless.
  for (int i = 0; i < 6000 && backend.ended == 0; ++i) std::this_thread::sleep_for(10ms);  // without a frame
  // One more second, in which a client that was wrongly taken for silent would be ended too and
  // make the count 2.
  std::this_thread::sleep_for(1s);
  EXPECT_EQ(backend.ended, 1);
  EXPECT_TRUE(client.Finish(SetNation(client)));
  // The sign-up and the call. A third entry would mean that the client had lost its connection and
  // logged in again.
  EXPECT_EQ(backend.Received().size(), 2u);  // one login
  close(silent);
}

// Owners of a server keep its connections beside it, and let go of them when the server has ended.
TEST_P(ConnectionTest, AConnectionMayBeKeptForLongerThanItsServer) {
  ClientConnection kept;
  backend.Expect(RpcMethod::SetNation, {[&](const ClientConnection& connection, const Frame& request) {
                   kept = connection;
                   Backend::Respond(connection, request);
                 }});
  const TestClient client(Settings());
  ASSERT_TRUE(client.Connect());
  ASSERT_TRUE(client.Finish(SetNation(client)));
  backend.Stop();
  // The server is gone, but this handle still holds the connection. The test passes when both
  // calls return without a crash.
  kept->Send({});
  kept->Cut();
}

TEST_P(ConnectionTest, MayBeClosedAtAnyMoment) {
  // Each round closes the connection one frame later than the last, from before the first frame up
  // to eleven frames on, so the end falls into different steps of connecting and logging in.
  for (int frames = 0; frames < 12; ++frames) {
    SCOPED_TRACE(frames);
    const TestClient client(Settings());
    const auto connection = client.services->ConnectImmediate();
    // The capture fixes the last frame when the lambda is made. Computed inside the body, it would
    // move on with each frame and never be reached.
    client.RunUntil([end = GameTime::FrameCount() + frames] { return GameTime::FrameCount() >= end; });
    client.services->Disconnect();
    // Only the end is demanded, not an outcome, since in later rounds the login may have succeeded
    // before the line was closed.
    EXPECT_TRUE(client.RunUntil([&] { return connection.IsDone(); }));
    EXPECT_TRUE(client.Connect());
    EXPECT_TRUE(client.Finish(SetNation(client)));
  }
}

// Before each login a backend on this machine is asked who it is.
TEST_P(ConnectionTest, EachConnectEndsThoughTheLineIsClosedBeforeTheLogin) {
  const TestClient client(Settings());
  client.authenticator->SetBackendIdentifier([]() -> Task<std::string> {
    co_await Delay(2s);
    co_return "backend";
  });
  const auto first = client.services->ConnectImmediate();
  // Half of the identifier's two seconds, so the line is closed while the login is still waiting
  // for the name.
  client.Pass(1s);
  client.services->Disconnect();
  for (int i = 0; i < 3; ++i) FrameLoop::RunFrame(TestClient::kFrame);
  const auto second = client.services->ConnectImmediate();
  // Both must end. An attempt that kept waiting for a login on the closed line would hang here
  // until RunUntil gives up.
  EXPECT_TRUE(client.RunUntil([&] { return first.IsDone() && second.IsDone(); }));
  EXPECT_TRUE(client.Connect());
}

// Two devices on one account: the one that is told stays out, until its player says otherwise.
TEST_P(ConnectionTest, ConcurrentAccessEndsTheConnection) {
  const TestClient client(Settings());
  ASSERT_TRUE(client.Connect());
  backend.Expect(RpcMethod::SetNation, {[](const ClientConnection& connection, const Frame& request) {
                   connection->Send(Refusal(request, RpcErrorType::ConcurrentAccess));
                 }});
  std::vector<std::string> events;
  const auto errors =
      client.services->OnErrorReceived.Subscribe([&](RpcErrorType type) { events.push_back(ToString(type)); });
  const auto disconnects = client.services->OnDisconnected.Subscribe([&] { events.push_back("disconnected"); });
  EXPECT_FALSE(client.Finish(SetNation(client)));
  // An ordinary call must not bring the connection back. It would sign this device in again and
  // throw the other one out.
  const auto waiting = SetNation(client);
  client.Pass(20s);
  EXPECT_FALSE(client.transport->IsAuthenticated());
  // Checked after the 20 seconds, so it also shows that neither event was raised a second time.
  EXPECT_THAT(events, ElementsAre("ConcurrentAccess", "disconnected"));
  // An explicit connection is the player's word, after which calls work again.
  EXPECT_TRUE(client.Connect());
  EXPECT_TRUE(client.Finish(SetNation(client)));
}

TEST_P(ConnectionTest, MaintenanceIsToldAndEnds) {
  // Rounded down to whole seconds, so that the same moment can be given both in milliseconds and
  // in seconds below.
  const auto inAMinute = std::chrono::floor<std::chrono::seconds>(DeviceClock::UtcNow().time_since_epoch()) + 60s;
  const struct {
    std::int64_t end;
    // After this time the answer may no longer keep the client out. Without an end it is five
    // minutes, with one long past five seconds, and with one a minute ahead that minute, even when
    // the end is given in seconds.
    std::chrono::seconds lifetime;  // of the answer
  } maintenances[] = {
      {0, 300s}, {77, 5s}, {std::chrono::milliseconds(inAMinute).count(), 60s}, {inAMinute.count(), 60s}};
  for (const auto& [end, lifetime] : maintenances) {
    backend.SetStatus(Format(R"({{"mode": 1, "maintenanceEnds": {0}}})", end));
    const TestClient client(Settings({.masterCheckEnabled = true, .masterCallTimeout = 5, .masterCallAttempts = 2}));
    std::int64_t told = 0;
    const auto listener = client.services->OnServerMaintenance.Subscribe([&](std::int64_t time) { told = time; });
    const auto connection = client.Finish(client.services->ConnectImmediate());
    EXPECT_FALSE(connection.isConnected);
    EXPECT_EQ(connection.stats.Exception->ErrorType(), RpcErrorType::Maintenance);
    // The event passes the number on as the backend gave it, also where it is in seconds.
    EXPECT_EQ(told, end);
    backend.SetStatus("{}");
    // One long frame takes the client past the lifetime. The status is plain again by then, so the
    // next attempt must get through.
    FrameLoop::RunFrame(lifetime);
    EXPECT_TRUE(client.Connect());
  }
}

TEST_P(ConnectionTest, DeclinedVersionsAreAnswered) {
  const TestClient client(Settings());
  const auto decline = [](const ClientConnection& connection, const Frame& request) {
    LoginResponse login;
    login.result = LoginResponse::LoginResult::UnsupportedVersion;
    connection->Send(Answer(request, login));
  };
  // Nine refusals, so that a login tried again would be declined as well and show up in the record
  // instead of succeeding.
  backend.Expect(RpcMethod::SignUp, std::vector<Backend::Reaction>(9, decline));
  const auto waiting = SetNation(client);  // It has the login tried no more often.
  const auto connection = client.Finish(client.services->ConnectImmediate());
  // A declined version is an answer and not a failure, so there must be a response that says why.
  ASSERT_TRUE(connection.response);
  EXPECT_EQ(connection.response->result, LoginResponse::LoginResult::UnsupportedVersion);
  client.Pass(10s);
  // Neither a second login nor the waiting call has left within the 10 seconds.
  EXPECT_THAT(backend.Received(), ElementsAre(RpcMethod::SignUp));
}

// Completing the configuration may need calls itself, and may fail.
TEST_P(ConnectionTest, LoginsWaitForTheirConfiguration) {
  const TestClient client(Settings());
  int attempts = 0;
  client.configs->complete = [&]() -> Task<> {
    return Start([&]() -> Task<> {
      // Made while the login is still incomplete. If calls were held back until its end, the two
      // would wait for each other.
      const auto answer = co_await SetNation(client);
      if (++attempts == 1) throw InvalidOperationException("No configuration");
      EXPECT_TRUE(answer);
    });
  };
  int logins = 0;
  const auto counter = client.services->OnAuthenticatedSuccess.Subscribe([&](const auto&) { ++logins; });
  EXPECT_TRUE(client.Connect());
  // The first attempt failed with the exception, so the configuration was completed anew. Only the
  // second one counts as a login, hence a single event.
  EXPECT_EQ(attempts, 2);
  EXPECT_EQ(logins, 1);
}

// The configuration may wait for a call that only the next login sends again.
TEST_P(ConnectionTest, ALineMayBreakBeforeItsLoginIsComplete) {
  const TestClient client(Settings());
  client.configs->complete = [&]() -> Task<> { co_await SetNation(client); };
  // Meets the call that the configuration makes, since no other SetNation is sent before it.
  backend.Expect(RpcMethod::SetNation, {&Cut});
  const auto connection = client.services->ConnectImmediate();
  // The attempt has to end by itself, whatever its result. If it waited for the configuration, and
  // that for the next login, neither would come.
  ASSERT_TRUE(client.RunUntil([&] { return connection.IsDone(); }));
  EXPECT_TRUE(client.Connect());
}

TEST_P(ConnectionTest, NobodyIsConnectedBeforeTheLoginIsComplete) {
  const TestClient client(Settings());
  // Completed by hand further down, which holds the login in its last step for as long as the test
  // needs.
  TaskCompletionSource<> configuration;
  client.configs->complete = [&] { return configuration.Task(); };
  // Listeners that fail keep nobody out.
  const auto fail = [](const auto&...) { throw InvalidOperationException("A listener has failed"); };
  const auto atLogin = client.services->OnLoginAccepted.Subscribe(fail);
  const auto atEnd = client.services->OnAuthenticatedSuccess.Subscribe(fail);
  const auto first = client.services->ConnectImmediate();
  // The transport has its login by now, while the configuration is still open: the state in which
  // a second attempt could wrongly report success.
  ASSERT_TRUE(client.RunUntil([&] { return client.transport->IsAuthenticated(); }));
  const auto second = client.services->ConnectImmediate();
  client.Pass(1s);
  // The second attempt may have ended by now or not, but it must not claim a connection.
  EXPECT_FALSE(second.IsDone() && second.Result().isConnected);
  configuration.TrySetResult();
  // Both listeners have thrown on the way here, and the attempt still succeeds.
  EXPECT_TRUE(client.Finish(first).isConnected);
  EXPECT_TRUE(client.Connect());
}

TEST_P(ConnectionTest, TakesServerEvents) {
  const TestClient client(Settings());
  std::vector<std::int64_t> seen;
  // The factor tells the handlers apart: the event's 5 would be seen as 500 if the second one were
  // called.
  for (const int factor : {1, 100})  // the second handler is refused
    client.services->RegisterServerEvent<PingMessage>(
        RpcMethod::Update, [&, factor](const auto& message) { seen.push_back(factor * message->timestamp); });
  // Both events go out ahead of the answer on the same connection, so the client has met them when
  // the call is finished. The one without a handler must not keep the answer from coming through.
  backend.Expect(RpcMethod::SetNation, {[](const ClientConnection& connection, const Frame& request) {
                   PingMessage news;
                   news.timestamp = 5;
                   auto event = Answer(request, news, FrameType::Event);
                   event.method = RpcMethod::Update;
                   connection->Send(event);
                   event.method = RpcMethod::TeamInviteReceived;  // without a handler
                   connection->Send(event);
                   Backend::Respond(connection, request);
                 }});
  ASSERT_TRUE(client.Connect());
  EXPECT_TRUE(client.Finish(SetNation(client)));
  EXPECT_THAT(seen, ElementsAre(5));
  EXPECT_THAT(TestLog::Install().Text(), HasSubstr("Duplicate server event handlers for Update!"));
}

// The player sets his clock, or the device finds out the right time.
TEST_P(ConnectionTest, TheClockMayJump) {
  const TestClient client(Settings());
  ASSERT_TRUE(client.Connect());
  // Serves as a guard: its function runs when the test is left, also by a failed ASSERT, so the
  // clock is right again for the tests that follow.
  const Subscription end([] { s_clockShift = 0; });
  // Each shift counts from the real time and not from the one before, so the second step is a jump
  // of two days forward.
  for (const std::int64_t shift : {-86'400, 86'400, -3'600}) {
    s_clockShift = shift;
    for (int i = 0; i < 20; ++i) ASSERT_TRUE(client.Finish(SetNation(client))) << shift;
  }
  EXPECT_EQ(std::ranges::count(backend.Received(), RpcMethod::SignUp), 1);
}

// A network may fall silent without closing anything. Pings notice it.
TEST(GrpcClientTest, SilenceEndsTheConnection) {
  TestLog::Install();
  Backend backend;
  const TestClient client(backend.Settings(true));
  ASSERT_TRUE(client.Connect());
  // The line stays open and only pings go unanswered, far more of them than the test needs. No
  // other call is made that could notice the silence.
  backend.Expect(RpcMethod::Ping, std::vector<Backend::Reaction>(1000, &Ignore));
  bool isDisconnected = false;
  const auto watcher = client.services->OnDisconnected.Subscribe([&] { isDisconnected = true; });
  EXPECT_TRUE(client.RunUntil([&] { return isDisconnected; }));
  // The transport has to log in again by itself, since the test doesn't ask for a connection a
  // second time.
  EXPECT_TRUE(client.RunUntil([&] { return client.transport->IsAuthenticated(); }));
}

// Not every web server on the way knows calls: that of a login page may answer "200" and end.
TEST(GrpcClientTest, OutlivesAnAnswerWithoutAStatusOfTheCall) {
  using asio::ip::tcp;
  TestLog::Install();
  asio::io_context context;
  // Port 0 lets the system choose a free one, which is read back for the settings below.
  tcp::acceptor server(context, {asio::ip::address_v4::loopback(), 0});
  std::thread answers([&] {
    auto connection = server.accept();
    // The lengths are given because the bytes contain zeros, at which a C string would end.
    constexpr std::string_view kSettings("\0\0\0\4\0\0\0\0\0", 9);
    constexpr std::string_view kStatus200AndEnd("\0\0\1\1\5\0\0\0\1\x88", 10);
    asio::write(connection, asio::buffer(kSettings));
    std::string received;
    // Waits for the path of the call, so that the answer comes to a request that has been made.
    asio::read_until(connection, asio::dynamic_buffer(received), "FrameService/Do");
    asio::write(connection, asio::buffer(kStatus200AndEnd));
  });
  const auto address = Format(R"({{"_localGrpcUrl": "http://127.0.0.1:{0}"}})", server.local_endpoint().port());
  auto settings = FromJson<ServerSettings>(address);
  settings.SetConnection({.useGrpc = true});
  const TestClient client(settings);
  bool hasFailed = false;
  const auto watcher = client.services->OnAuthenticatedFail.Subscribe([&](const auto&) { hasFailed = true; });
  client.services->ConnectImmediate().Forget();
  // The login has to end as a failure that is told. A crash or endless waiting is what this test
  // is there to rule out.
  EXPECT_TRUE(client.RunUntil([&] { return hasFailed; }));
  // The thread uses the acceptor and must have ended before that is destroyed. It serves a single
  // connection, which closes with the lambda.
  answers.join();
}

// A laptop wakes up, or its router starts anew: names can't be found for a while.
TEST(GrpcClientTest, AsksForTheServersNameAtEachAttempt) {
  // Names under "invalid" are reserved and never resolve, so no attempt can succeed, whatever
  // network the test runs in.
  GrpcChannel channel("http://server.invalid:1");
  // Gives the names back however the test ends, since the flag holds for the whole program.
  const Subscription end([] { s_areNamesLost = false; });
  s_areNamesLost = true;
  s_namesAskedFor = 0;
  for (int attempt = 1; attempt <= 3; ++attempt) {
    const auto stream = channel.Open("/protomodel.grpc.FrameService/Do");
    bool hasEnded = false;
    // The end is kept once it has been seen, and TakeProgress isn't called again after it.
    TestClient::RunUntil([&] { return hasEnded = hasEnded || stream->TakeProgress().hasEnded; });
    // After the third attempt at least three lookups must have begun. A channel that remembered
    // its first failure would stay at one. More are allowed, since an attempt may ask more than
    // once.
    EXPECT_GE(s_namesAskedFor, attempt);
  }
}

// What one player has left unsent isn't sent for the next.
TEST_P(ConnectionTest, PlayersAreKeptApart) {
  const TestClient client(Settings());
  ASSERT_TRUE(client.Connect());
  const auto disconnected = [&] { return !client.transport->IsAuthenticated(); };
  // The first round keeps the player and expects an answer to the call that was left. The second
  // changes the account before the login and expects the call to end with nothing.
  for (const bool isOther : {false, true}) {
    client.services->Disconnect();
    ASSERT_TRUE(client.RunUntil(disconnected));
    // Made without a login, so it is still unsent when the next player comes.
    const auto left = SetNation(client);
    if (isOther) client.authenticator->ChangeAuthenticationData("other", "secret");
    EXPECT_TRUE(client.Connect());
    ASSERT_TRUE(client.RunUntil([&] { return left.IsDone(); }));
    EXPECT_EQ(left.Result() == nullptr, isOther);
  }
}

// Takes its pointers by value: it is started with Forget, and the coroutine's copies keep the
// services and the counter alive for as long as it runs.
Task<> CallOften(std::shared_ptr<ServiceManager> services, int count, std::shared_ptr<int> answers) {
  while (count > 0) {
    const auto answer = co_await services->Send<SetNationResponse>(RpcMethod::SetNation, SetNationRequest());
    // Only answers count. A call lost in a restart is made again, so each caller ends with exactly
    // the number asked for.
    if (answer) --count, ++*answers;
  }
}

TEST_P(ConnectionTest, OutlivesManyRestartsUnderLoad) {
  const TestClient client(Settings());
  ASSERT_TRUE(client.Connect());
  const auto answers = std::make_shared<int>(0);
  constexpr int kCallers = 50;
  constexpr int kCalls = 40;
  for (int i = 0; i < kCallers; ++i) CallOften(client.services, kCalls, answers).Forget();
  for (int restarts = 0; restarts < 8; ++restarts) {
    const int before = *answers;
    // Eight rounds ask for 100 answers each, 800 of the 2000, so restarts are meant to fall among
    // running calls. The minimum keeps a late round from waiting for more answers than there can
    // be.
    client.RunUntil([&] { return *answers >= std::min(before + 100, kCallers * kCalls); });
    backend.Stop();
    // The backend stays away for no frame in the first round and for seven in the last, so it
    // returns both before and after the client can have noticed.
    client.RunUntil([end = GameTime::FrameCount() + restarts] { return GameTime::FrameCount() >= end; });
    backend.Start();
  }
  // All 50 callers must get their 40 answers. One call that never ends would hold its caller up
  // and leave the sum below 2000.
  EXPECT_TRUE(client.RunUntil([&] { return *answers == kCallers * kCalls; })) << *answers;
}

}  // namespace
}  // namespace game
