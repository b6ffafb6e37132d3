/*
 * Tests how Authenticator picks whom to log in as, how HasForeignSocket reads a table of sockets,
 * and how ServiceManager tells failures, repeats requests and paces its pings. The login tests
 * plan the answers of a LoginServer in order, log in, and compare the list of who asked. The
 * ServiceManager tests script a FakeRpcClient through its answer function instead and read back
 * its requests and flags. Waiting is stepped by hand with FrameLoop::RunFrame, except in the ping
 * test, which runs on the real clock.
 */
#include <gmock/gmock.h>

#include <sstream>

#include "net/auth/stand_in_identity.h"
#include "net/testing/fake_rpc_client.h"
#include "net/testing/test_client.h"
#include "platform/core/format.h"
#include "platform/core/json.h"
#include "platform/device/application.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using namespace protomodel::rpc;
using ::testing::ElementsAre;
using ::testing::HasSubstr;
using Result = LoginResponse::LoginResult;

// Answers logins as planned and notes who asked.
class LoginServer final : public Implements<IAuthenticationClient> {
 public:
  // What one login gets back. The id and the secret are sent even to a known player: in the first
  // row below "old" has to stay stored although the answers say "new".
  struct Answer {
    std::optional<Result> result;  // absent for no answer
    std::string playerId = "new";
    std::string secret = "new secret";
  };

  // Each call adds one entry to asked, and the place of that entry picks the answer: the third
  // login gets answers[2]. A login more than planned makes at() throw.
  Task<LoginResult> SendAuthentication(RpcMethod method, protomodel::Any request) override {
    if (method == RpcMethod::SignUp) {
      asked.emplace_back("sign up");
    } else {
      const auto signIn = request.Unpack<SignInRequest>();
      // A login through a network is noted by the network's id, another one by the player's id,
      // and " again" marks a reconnect.
      asked.push_back(signIn->network ? "network " + signIn->network->id
                                      : Format("{0}{1}", signIn->playerId, signIn->reconnect ? " again" : ""));
      // FakeConfigCache gives this hash, so it must have come from the cache into the request.
      EXPECT_THAT(signIn->configHashes, ElementsAre("hash"));
    }
    const auto answer = answers.at(asked.size() - 1);
    const ClientException silence(ClientException::Code::Timeout, "No answer");
    // Silence is a result with a timeout inside, so nothing is thrown at the one who asks.
    if (!answer.result) co_return LoginResult::Failure(ServerException(std::make_exception_ptr(silence)));
    auto response = std::make_shared<LoginResponse>();
    response->result = *answer.result;
    response->playerId = answer.playerId;
    response->secret = answer.secret;
    co_return LoginResult{response, RpcStats()};
  }

  std::vector<Answer> answers;
  std::vector<std::string> asked;
};

// Each row logs in once per answer, and each login asks once, so answers and asked are equally
// long. In the row with the impostor "old" is refused, a sign-up gives "new", the client restarts
// before login 2, "new" is refused as well, and login 3 goes back to "old", which is stored again.
TEST(AuthenticatorTest, FindsTheWayIn) {
  constexpr auto kOk = Result::Success;
  constexpr auto kDeclined = Result::UnsupportedVersion;
  constexpr auto kWrong = Result::WrongCredentials;
  const struct {
    const char* name;
    std::string playerId, secret;  // stored
    std::vector<std::string> networks;
    std::vector<LoginServer::Answer> answers;
    std::vector<std::string> asked;
    std::string playerIdAfterwards;
    // Counted from 0, and 0 itself means no restart, since the loop below passes over it.
    std::size_t restart = 0;  // before which login the client is started again
  } cases[] = {
      {"a known player", "old", "s", {"a"}, {{kOk}, {kOk}}, {"old", "old again"}, "old"},
      {"an id without a secret", "old", "", {}, {{kOk}, {kOk}, {kOk}}, {"sign up", "new", "new again"}, "new"},
      {"networks in their order",
       "",
       "",
       {"a", "b"},
       {{kDeclined}, {kDeclined}, {kOk}},
       {"network a", "network b", "sign up"},
       "new"},
      {"a network without an answer is kept", "", "", {"a"}, {{}, {kOk}}, {"network a", "network a"}, "new"},
      {"a network's account without a secret", "", "", {"a"}, {{kOk, "new", " "}}, {"network a"}, ""},
      {"wrong credentials are forgotten", "old", "s", {}, {{kWrong}, {kOk}}, {"old", "sign up"}, "new"},
      {"those of an impostor give way to the refused ones",
       "old",
       "s",
       {},
       {{kWrong}, {kOk}, {kWrong}, {kOk}},
       {"old", "sign up", "new", "old"},
       "old",
       2},
      {"those that were made before are kept", "", "", {}, {{kOk}, {kWrong}, {kOk}}, {"sign up", "new", "new"}, "new"},
      {"those that were good before are kept", "old", "s", {}, {{kOk}, {kWrong}}, {"old", "old again"}, "old"},
      {"silence changes nothing", "old", "s", {}, {{}, {kOk}}, {"old", "old"}, "old"},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    const auto credentials = New<MemoryCredentials>();
    credentials->values = {{"PlayerIdLocal", one.playerId}, {"SecretLocal", one.secret}};
    const auto start = [&] {
      // A restarted client shares only the credentials with the one before; what that one held in
      // memory is gone.
      return New<Authenticator>(credentials, New<FakeConfigCache>(), New<StandaloneDeviceInfo>(),
                                std::make_shared<ServerSettings>());
    };
    auto authenticator = start();
    std::vector<SocialNetwork> networks(one.networks.size());
    for (std::size_t i = 0; i < networks.size(); ++i) networks[i].id = one.networks[i];
    authenticator->SetAuthenticatedNetworks(networks, nullptr);
    const auto server = New<LoginServer>();
    server->answers = one.answers;
    for (std::size_t i = 0; i < one.answers.size(); ++i) {
      if (i > 0 && i == one.restart) authenticator = start();
      authenticator->Authenticate(server).Result();
    }
    EXPECT_EQ(server->asked, one.asked);
    // The stored id needn't be the last one answered: where the secret comes back blank, it stays
    // empty.
    EXPECT_EQ(credentials->values["PlayerIdLocal"], one.playerIdAfterwards);
  }
}

// One getter fails and the other never ends. Either way the login must go out with the network as
// it was given.
TEST(AuthenticatorTest, ANetworkWithoutAFreshTokenHoldsNobodyUp) {
  using Network = std::shared_ptr<SocialNetwork>;
  const TaskCompletionSource<Network> never;
  // The co_return makes this a coroutine. Without it the lambda would throw at the call and not in
  // its task.
  const auto fail = []() -> Task<Network> {
    throw InvalidOperationException("No line");
    co_return nullptr;
  };
  for (const Authenticator::NetworkGetter& getter :
       {Authenticator::NetworkGetter(fail), {[&] { return never.Task(); }}}) {
    const auto authenticator = New<Authenticator>(New<MemoryCredentials>(), New<FakeConfigCache>(),
                                                  New<StandaloneDeviceInfo>(), std::make_shared<ServerSettings>());
    SocialNetwork network;
    network.id = "a";
    authenticator->SetAuthenticatedNetworks({network}, getter);
    const auto server = New<LoginServer>();
    server->answers = {{Result::Success}};
    const auto login = authenticator->Authenticate(server);
    // Twenty seconds of frame time have to be enough to stop waiting for the getter that never
    // ends.
    for (int i = 0; i < 2; ++i) FrameLoop::RunFrame(10s);
    EXPECT_TRUE(login.IsDone());
    EXPECT_THAT(server->asked, ElementsAre("network a"));
  }
}

// Another one may be in a battle on his phone.
TEST(AuthenticatorTest, OnlyThePlayerWhoWasHereReconnects) {
  // Both players use the same authenticator. A change of account must end the claim to have been
  // here, or the first login of berta would go out as a reconnect.
  const auto authenticator = New<Authenticator>(New<MemoryCredentials>(), New<FakeConfigCache>(),
                                                New<StandaloneDeviceInfo>(), std::make_shared<ServerSettings>());
  const auto server = New<LoginServer>();
  server->answers.assign(4, {Result::Success});
  for (const char* player : {"anna", "berta"}) {
    authenticator->ChangeAuthenticationData(player, "secret");
    for (int i = 0; i < 2; ++i) authenticator->Authenticate(server).Result();
  }
  EXPECT_THAT(server->asked, ElementsAre("anna", "anna again", "berta", "berta again"));
}

// Loading screens show the player's id long before the login, and he may change his account in another window
// meanwhile.
TEST(AuthenticatorTest, TheIdAndTheSecretAreOfOneAccount) {
  const auto credentials = New<MemoryCredentials>();
  const auto authenticator = New<Authenticator>(credentials, New<FakeConfigCache>(), New<StandaloneDeviceInfo>(),
                                                std::make_shared<ServerSettings>());
  credentials->values = {{"PlayerIdLocal", "anna"}, {"SecretLocal", "a"}};
  // This read may leave the id in the authenticator's memory, which is what the login must not
  // rely on.
  EXPECT_EQ(authenticator->PlayerId(), "anna");
  // Changes the store behind the authenticator's back. An id kept from the read above would now go
  // out with the other account's secret.
  credentials->values = {{"PlayerIdLocal", "berta"}, {"SecretLocal", "b"}};
  const auto server = New<LoginServer>();
  server->answers = {{Result::Success}};
  authenticator->Authenticate(server).Result();
  EXPECT_THAT(server->asked, ElementsAre("berta"));
}

// The second backend must not be offered the account of the first, so it sees a sign-up. Back at
// the first, the account "of first" is found again, so moving on has not erased it.
TEST(AuthenticatorTest, OffersABackendOnlyWhatItHasIssued) {
  const auto authenticator = New<Authenticator>(New<MemoryCredentials>(), New<FakeConfigCache>(),
                                                New<StandaloneDeviceInfo>(), std::make_shared<ServerSettings>());
  std::string backend;
  // The lambda refers to the variable, so each login can see the backend that the loop has just
  // set.
  authenticator->SetBackendIdentifier([&] { return FromResult(backend); });
  const auto server = New<LoginServer>();
  server->answers = {{Result::Success, "of first"}, {Result::Success, "of second"}, {Result::Success}};
  for (const char* next : {"first", "second", "first"}) {
    backend = next;
    authenticator->Authenticate(server).Result();
  }
  EXPECT_THAT(server->asked, ElementsAre("sign up", "sign up", "of first"));
}

// The port asked for is 7350, which the table writes in hex as 1CB6, and the own user is 1000. A
// listening socket (state 0A) of root counts only with RootsPorts::Foreign, and a connected one
// (01) of root in neither case. For user 1001 both states count. Port 1CB7 doesn't match, nor does
// 1CB6 in the remote column.
TEST(StandInIdentityTest, AnotherUsersPortIsToldFromTheOwn) {
  const struct {
    const char* line;
    bool isForeign, isForeignWithRoots;
  } cases[] = {
      {" 0: 0100007F:1CB6 00000000:0000 0A 00000000:00000000 00:00000000 00000000  1000 0 1", false, false},
      {" 0: 0100007F:1CB6 00000000:0000 0A 00000000:00000000 00:00000000 00000000     0 0 1", false, true},
      {" 0: 0100007F:1CB6 00000000:0000 01 00000000:00000000 00:00000000 00000000     0 0 1", false, false},
      {" 0: 0100007F:1CB6 00000000:0000 0A 00000000:00000000 00:00000000 00000000  1001 0 1", true, true},
      {" 0: 00000000:1CB6 0100007F:9999 01 00000000:00000000 00:00000000 00000000  1001 0 1", true, true},
      {" 0: 0100007F:1CB7 00000000:0000 0A 00000000:00000000 00:00000000 00000000  1001 0 1", false, false},
      {" 0: 0100007F:9999 0100007F:1CB6 01 00000000:00000000 00:00000000 00000000  1001 0 1", false, false},
  };
  for (const auto& [line, isForeign, isForeignWithRoots] : cases) {
    for (const auto& [roots, expected] :
         {std::pair(RootsPorts::Own, isForeign), std::pair(RootsPorts::Foreign, isForeignWithRoots)}) {
      // The heading comes first, as in the system's own table, so the reader has to get past it.
      std::istringstream table(std::string("  sl  local_address\n") + line + "\n");
      EXPECT_EQ(HasForeignSocket(table, 7350, 1000, roots), expected) << line;
    }
  }
}

// Were a locked store taken for an empty one, the client would sign up and the player would end up
// with a second account. So the login must fail before the server is asked.
TEST(AuthenticatorTest, ALockedStoreIsNotAnEmptyOne) {
  const auto credentials = New<MemoryCredentials>();
  const auto stayLocked = []() -> Task<> {
    throw InvalidOperationException("Locked");
    co_return;
  };
  credentials->unlock = stayLocked;
  const auto authenticator = New<Authenticator>(credentials, New<FakeConfigCache>(), New<StandaloneDeviceInfo>(),
                                                std::make_shared<ServerSettings>());
  const auto server = New<LoginServer>();
  // A failed login ends with a result that holds the exception, so the kind is read from there.
  const auto failsAs = [&](ClientException::Code code) {
    return authenticator->Authenticate(server).Result().stats.Exception->Is(code);
  };
  EXPECT_TRUE(failsAs(ClientException::Code::AuthenticationFailed));

  // The same trouble may keep a backend on this machine from answering.
  authenticator->SetBackendIdentifier([]() -> Task<std::string> {
    throw InvalidOperationException("Nobody there");
    co_return "";
  });
  // Now both the store and the backend's identifier fail, and the store's failure is the one that
  // must be told.
  EXPECT_TRUE(failsAs(ClientException::Code::AuthenticationFailed));
  credentials->unlock = [] { return CompletedTask(); };
  // With the store open only the identifier still fails, and that counts as trouble with the
  // connection.
  EXPECT_TRUE(failsAs(ClientException::Code::ConnectionFailed));
  // None of the three failed logins may have reached the server.
  EXPECT_TRUE(server->asked.empty());

  // It may be locked again while the client runs, and a reconnect doesn't need it.
  authenticator->SetBackendIdentifier({});
  server->answers = {{Result::Success}, {Result::Success}};
  authenticator->Authenticate(server).Result();
  credentials->unlock = stayLocked;
  // The account from the sign-up just before has to come from memory here, as the store can't be
  // opened.
  authenticator->Authenticate(server).Result();
  EXPECT_THAT(server->asked, ElementsAre("sign up", "new"));
}

// The members are built in the order they are declared, and services takes client and settings, so
// it must stay behind them.
class ServiceManagerTest : public ::testing::Test {
 protected:
  // The log is shared between tests, so it is cleared for lines of an earlier one not to match.
  ServiceManagerTest() { TestLog::Install().Clear(); }
  ~ServiceManagerTest() override { services->Dispose(); }

  // Gives the response, or null if the request has failed for good.
  Task<std::shared_ptr<SetNationResponse>> SetNation(int retries) const {
    return services->SendWithRetry<SetNationResponse>(RpcMethod::SetNation, SetNationRequest(), retries);
  }

  std::shared_ptr<ServerSettings> settings = std::make_shared<ServerSettings>();
  std::shared_ptr<FakeRpcClient> client = New<FakeRpcClient>();
  std::shared_ptr<ServiceManager> services = New<ServiceManager>(
      client,
      New<Authenticator>(New<MemoryCredentials>(), New<FakeConfigCache>(), New<StandaloneDeviceInfo>(), settings),
      settings);
};

// Each kind of error has its own log line and its own events, in a fixed order: what has happened,
// such as the disconnect, comes before the error type. A type without a name, here 66, is told by
// its number.
TEST_F(ServiceManagerTest, FailuresAreToldByTheirKind) {
  const struct {
    RpcErrorType type;
    const char* log;
    std::vector<std::string> events;
  } cases[] = {
      {RpcErrorType::Unknown, "Unknown error for method <color=red>\"SetNation\"</color> error: why", {"Unknown"}},
      {RpcErrorType::ConcurrentAccess,
       "Concurrent access. Last method was <color=orange>\"SetNation\"</color> error: why",
       {"disconnected", "ConcurrentAccess"}},
      {RpcErrorType::Maintenance,
       "Maintenance. Last method was <color=orange>\"SetNation\"</color> error: why",
       {"maintenance until 9", "Maintenance"}},
      {static_cast<RpcErrorType>(66), "Unknown rpc exception type: Error [66]: why", {"66"}},
  };
  std::vector<std::string> events;
  const auto errors = services->OnErrorReceived.Subscribe([&](RpcErrorType type) { events.push_back(ToString(type)); });
  const auto maintenances = services->OnServerMaintenance.Subscribe(
      [&](std::int64_t ends) { events.push_back(Format("maintenance until {0}", ends)); });
  const auto disconnects = services->OnDisconnected.Subscribe([&] { events.emplace_back("disconnected"); });
  for (const auto& one : cases) {
    // Concurrent access ends the session, so each row begins with a new one.
    services->ConnectImmediate().Result();
    // Drops whatever connecting has raised; only the events of the failure are compared.
    events.clear();
    client->answer = [&](const RpcRequest&) -> FakeRpcClient::Answer {
      RpcError error;
      error.type = one.type;
      error.description = "why";
      error.maintenanceEnds = 9;
      throw ServerException(error);
    };
    EXPECT_FALSE(SetNation(0).Result());
    EXPECT_THAT(TestLog::Install().Text(), HasSubstr(one.log));
    EXPECT_EQ(events, one.events);
    // After concurrent access the client must not come back by itself, or the two devices would
    // keep throwing each other out.
    EXPECT_EQ(client->isReconnectDisabled, one.type == RpcErrorType::ConcurrentAccess);
    // Connecting doesn't reset this flag in the fake, so it would spill over into the next row.
    client->isReconnectDisabled = false;
  }
}

// Five retries make six requests at most. With 2 failures the third request is answered; with 99
// all six go unanswered and the call gives null.
TEST_F(ServiceManagerTest, RepeatsARequestUntilThereIsAResponse) {
  const struct {
    int failures;
    std::size_t requests;
  } cases[] = {{0, 1}, {2, 3}, {99, 6}};
  for (const auto& [failures, requests] : cases) {
    client->requests.clear();
    // The lambda keeps its own count of failures left, which has to be mutable to run down from
    // one request to the next.
    client->answer = [&, left = failures](const RpcRequest&) mutable -> FakeRpcClient::Answer {
      if (left-- > 0) return std::nullopt;
      return protomodel::Any::Pack(SetNationResponse());
    };
    const auto call = SetNation(5);
    for (int i = 0; i < 10; ++i) {
      // Before frame i, i half seconds have passed. At i = 3 that is 1.5 seconds, so one repeat at
      // most has joined the first request.
      EXPECT_LE(client->requests.size(), 1U + static_cast<std::size_t>(i) / 2);  // a second apart
      FrameLoop::RunFrame(500ms);
    }
    // Six requests have five pauses between them, which the ten frames above just cover. One more
    // frame leaves room for the last to be finished.
    FrameLoop::RunFrame(500ms);
    EXPECT_EQ(client->requests.size(), requests);
    EXPECT_EQ(call.Result() != nullptr, failures < 6);
    // A repeat must carry the same message as the first attempt.
    for (const auto& request : client->requests) EXPECT_EQ(request.second, client->requests.front().second);
  }
}

// In the meantime the player may do it on the other device, or prices may change.
TEST_F(ServiceManagerTest, WhatIsRefusedForAnotherDeviceOrAMaintenanceIsOverUnlessItIsOwed) {
  // With a count of retries such a refusal is final at once, while kUntilAnswered goes on asking.
  for (const auto type : {RpcErrorType::ConcurrentAccess, RpcErrorType::Maintenance}) {
    client->requests.clear();
    client->answer = [type](const RpcRequest&) -> FakeRpcClient::Answer {
      RpcError error;
      error.type = type;
      throw ServerException(error);
    };
    const auto payment = SetNation(5);
    EXPECT_TRUE(payment.IsDone());
    // Sent while the refusing answer is still in place, so its first attempt fails like the
    // payment.
    const auto result = SetNation(kUntilAnswered);
    client->answer = [](const RpcRequest&) { return protomodel::Any::Pack(SetNationResponse()); };
    FrameLoop::RunFrame(1s);
    FrameLoop::RunFrame(1s);
    // One request for the payment and two for the other call, refused and then answered. The
    // second frame must not add another.
    EXPECT_EQ(client->requests.size(), 3);
    EXPECT_TRUE(result.IsDone() && result.Result());
  }
}

// The settings ask for a ping every 0.01 seconds, which would give about twenty in the 200 ms
// below. The limit of one a second has to win.
TEST_F(ServiceManagerTest, PingsOnceASecondAtMost) {
  *settings = FromJson<ServerSettings>(R"({"_pingDelaySeconds": 0.01})");
  // Taken before connecting, so the time measured covers every ping.
  const auto start = std::chrono::steady_clock::now();
  services->ConnectImmediate().Result();
  while (client->pings == 0) std::this_thread::yield();
  std::this_thread::sleep_for(200ms);
  // Read before the clock is, so a ping that comes in between can't break the limit.
  const int pings = client->pings;
  // The division drops fractions: after 0.2 seconds it gives 0, and one ping is allowed.
  EXPECT_LE(pings, 1 + (std::chrono::steady_clock::now() - start) / 1s);
}

}  // namespace
}  // namespace game
