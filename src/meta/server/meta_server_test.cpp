/*
 * Drives the static facade over a fake RPC client and checks what reaches the backend, which
 * events come out and in what order. The fixture turns events into short strings and saves into
 * lists of battlesBot, so that one number marks the edit or login behind a result. Retry and save
 * timers move when a test runs Frames. A login can be split into its two signals, acceptance and
 * the complete response, so that a test can act between them.
 */
#include "meta/server/meta_server.h"

#include <gmock/gmock.h>

#include <thread>

#include "meta/testing/test_meta.h"
#include "platform/core/format.h"
#include "platform/tasks/completion_source.h"
#include "platform/testing/frames.h"
#include "protomodel/all_messages.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using protomodel::config::Config;
using protomodel::player::Profile;
using ::testing::ElementsAre;
using ::testing::IsEmpty;
using LoginStatus = LoginResponse::LoginResult;

class MetaServerTest : public ::testing::Test {
 protected:
  MetaServerTest() {
    // Requests of other kinds get this same save response, so a test that needs a real answer to
    // another call replaces the function. While _isSilent is true there is no answer at all.
    _meta.client->answer = [this](const RpcRequest&) -> FakeRpcClient::Answer {
      return _isSilent ? std::nullopt : std::optional(protomodel::Any::Pack(rpc::SaveClientResponse()));
    };
  }

  // Subscribing looks up the facade's object and throws before it exists, so the handlers are
  // added after it is initialized.
  void Initialize(std::function<Task<>()> task = nullptr) {
    _meta.meta->Initialize(std::move(task));
    MetaServer::Subscribe<AuthenticatedEvent>(_listener.get(), [this](const AuthenticatedEvent&) { Note("login"); });
    MetaServer::Subscribe<ProfileChangedEvent>(_listener.get(), [this](const ProfileChangedEvent& event) {
      Note(Format("profile {0}", event.profile->clientInfo->battlesBot));
    });
    MetaServer::Subscribe<UpdateRequiredEvent>(_listener.get(), [this](const UpdateRequiredEvent&) { Note("update"); });
    MetaServer::Subscribe<DisconnectedEvent>(_listener.get(), [this](const DisconnectedEvent&) { Note("lost"); });
  }

  // Logs in as a player of whom the backend keeps this number.
  void Login(int battlesBot, const std::string& player = "") {
    Profile profile;
    profile.info.Set().id = player;
    profile.clientInfo.Set().battlesBot = battlesBot;
    _meta.SetLogin(profile, {});
    // The fake answers at once, so no frame has to pass. A failed assertion here leaves only this
    // helper, and the test itself goes on.
    const auto connected = MetaServer::Connect();
    ASSERT_TRUE(connected.IsDone());
    ASSERT_TRUE(connected.Result().isConnected);
  }

  void Note(std::string event) { _events.push_back(std::move(event)); }
  std::vector<std::string> TakeEvents() { return std::exchange(_events, {}); }

  // The numbers that the backend was told in the next seconds.
  std::vector<int> Saves(int seconds) {
    // Forgets earlier requests first, so a save sent before the call isn't counted. A repeated
    // save appears as often as it was sent: an unanswered 4 can give 4, 4.
    _meta.client->requests.clear();
    Frames(seconds, 1s);
    std::vector<int> saves;
    for (const auto& [method, request] : _meta.client->requests)
      if (method == RpcMethod::SaveClient)
        saves.push_back(request.Unpack<rpc::SaveClientRequest>()->clientInfo->battlesBot);
    return saves;
  }

  class Listener final : public Object {};

  TestMeta _meta;
  std::shared_ptr<Object> _listener = New<Listener>();
  std::vector<std::string> _events;
  bool _isSilent = false;
};

ClientInfoEdit Set(int battlesBot) {
  return [battlesBot](protomodel::player::ClientInfo& info) { info.battlesBot = battlesBot; };
}

TEST_F(MetaServerTest, IsThereAfterInitialize) {
  EXPECT_THROW(MetaServer::Profile(), NotInitializedException);
  EXPECT_THROW(MetaServer::SetDeckIndex(1).Result(), NotInitializedException);
  EXPECT_EQ(MetaServer::ProfileThatAvailableAfterInitialize(), nullptr);
  EXPECT_FALSE(MetaServer::IsAuthenticated());
  _meta.meta->Initialize();
  EXPECT_EQ(MetaServer::Profile(), nullptr);
  EXPECT_EQ(MetaServer::Config(), nullptr);
  MetaServer::ModifyClientInfo(Set(1));  // no profile to edit
  EXPECT_THROW(MetaServer::DoubleMatchReward({}).Result(), InvalidOperationException);
}

TEST_F(MetaServerTest, ConnectsUntilTheBackendAnswers) {
  protomodel::rpc::RpcError maintenance;
  maintenance.type = protomodel::rpc::RpcErrorType::Maintenance;
  const auto inMaintenance = std::make_shared<ServerException>(maintenance);
  // Each row is what one login attempt finds in the fake, and the outcome. Success alone isn't
  // enough: without a configuration, or with one but no profile, the attempts go on. They also go
  // on after WrongCredentials from the backend, whereas the cast value 9 ends them as
  // ConnectResult::WrongCredentials.
  const struct {
    std::optional<LoginStatus> login;
    bool hasConfig;
    std::shared_ptr<const ServerException> error;
    std::optional<ConnectResult> result;  // absent when it goes on
    bool hasProfile = false;
  } cases[] = {
      {LoginStatus::UnsupportedVersion, false, nullptr, ConnectResult::UnsupportedVersion},
      {LoginStatus::VersionDowngrade, false, nullptr, ConnectResult::VersionDowngrade},
      {static_cast<LoginStatus>(9), false, nullptr, ConnectResult::WrongCredentials},
      {std::nullopt, false, inMaintenance, ConnectResult::Maintenance},
      {std::nullopt, false, nullptr, std::nullopt},
      {LoginStatus::WrongCredentials, false, nullptr, std::nullopt},
      {LoginStatus::Success, false, nullptr, std::nullopt},
      {LoginStatus::Success, true, nullptr, std::nullopt},
      {LoginStatus::Success, true, nullptr, ConnectResult::Success, true},
  };
  _meta.meta->Initialize();
  for (const auto& [login, hasConfig, error, result, hasProfile] : cases) {
    auto& response = _meta.client->login.response;
    response = login ? std::make_shared<LoginResponse>() : nullptr;
    if (login) response->result = *login;
    if (hasConfig) response->configPartial.Set();
    if (hasProfile) response->profile.Set();
    _meta.client->login.stats.Exception = error;
    const auto connected = MetaServer::Connect();
    ASSERT_EQ(connected.IsDone(), result.has_value()) << (login ? ToString(*login) : "none");
    // Puts a final answer in place for the next attempt. The wait must still be open after two
    // seconds and over after four, so the pause between attempts has to end between the two.
    if (!result) {
      response = std::make_shared<LoginResponse>();
      response->result = LoginStatus::UnsupportedVersion;
      Frames(2, 1s);
      EXPECT_FALSE(connected.IsDone());
      Frames(2, 1s);
    }
    EXPECT_EQ(connected.Result().result, result.value_or(ConnectResult::UnsupportedVersion));
    EXPECT_EQ(connected.Result().isConnected, result == ConnectResult::Success);
  }
}

TEST_F(MetaServerTest, TellsOfLogins) {
  TaskCompletionSource<> first;
  int runs = 0;
  Initialize([&]() -> Task<> { return ++runs == 1 ? first.Task() : CompletedTask(); });
  Login(1);
  // Connect is already done here, yet the events are held back by the task.
  EXPECT_THAT(TakeEvents(), IsEmpty());
  first.TrySetException(std::make_exception_ptr(InvalidOperationException("The shop is closed")));
  EXPECT_THAT(TakeEvents(), ElementsAre("login", "profile 1"));

  _meta.client->Disconnect();
  EXPECT_THAT(TakeEvents(), ElementsAre("lost"));
  Login(2);
  Login(3);
  EXPECT_THAT(TakeEvents(), ElementsAre("login", "profile 2", "login", "profile 3"));
  // Three logins so far have started the task twice, so a repeated login of the same player can go
  // without it.
  EXPECT_EQ(runs, 2);

  MetaServer::Disconnect();
  TakeEvents();
  Login(4);
  EXPECT_THAT(TakeEvents(), ElementsAre("login", "profile 4"));
  Login(5, "another");  // whose backend has taken the first one's address, for example
  EXPECT_THAT(TakeEvents(), ElementsAre("login", "profile 5"));
}

// Calls are answered while the configuration of a login is still on its way.
TEST_F(MetaServerTest, ALoginDoesntTakeBackWhatWasAnsweredAfterIt) {
  Initialize();
  Login(1);
  _meta.client->answer = [](const RpcRequest&) {
    rpc::SetNationResponse later;
    later.profile.Set().info.Set().id = "later";
    return protomodel::Any::Pack(later);
  };
  _meta.client->OnLoginAccepted.Raise();
  MetaServer::SetNation({}).Result();
  // This response was made before SetNation's answer but arrives after it. Taking its profile
  // would undo the newer one, so the id has to stay "later".
  _meta.client->OnAuthenticationSuccess.Raise(_meta.client->login.response);
  EXPECT_EQ(MetaServer::Profile()->Id(), "later");
  Login(1);
  EXPECT_NE(MetaServer::Profile()->Id(), "later");
}

// Until then the former player's screens are there, and what they ask isn't for the next one's account.
TEST_F(MetaServerTest, TheNextPlayerComesWithHisCompleteLogin) {
  Initialize();
  // Puts a player's credentials into the container's Authenticator and authenticates with them.
  // The acceptance signal itself carries no player, so this is what tells ann from bob.
  const auto let = [this](const std::string& player) {
    const auto authenticator = _meta.container->Resolve<Authenticator>();
    authenticator->ChangeAuthenticationData(player, "secret");
    authenticator->Authenticate(New<FakeLogins>()).Result();
  };
  let("ann");
  Login(1, "ann");
  // Acts like a screen in the middle of its work: it waits for a save that no frame brings, then
  // makes a call. Bob's accepted login must end the wait, and the call that follows must not go
  // out under his account.
  const auto goOn = []() -> Task<> {
    co_await MetaServer::ModifyClientInfoAsync(Set(2), {});
    co_await MetaServer::SetNation({});
  };
  const auto interrupted = goOn();
  let("bob");
  _meta.client->OnLoginAccepted.Raise();
  EXPECT_TRUE(interrupted.IsDone());
  rpc::UpdateEvent news;
  news.profile.Set().info.Set().id = "bob";
  news.profile->ratingTotalMax = 2;
  // Bob's pushed profile is held back: until his login is complete, Profile still gives ann's.
  _meta.client->Push(RpcMethod::Update, news);
  MetaServer::SetNation({}).Result();
  EXPECT_EQ(MetaServer::Profile()->Id(), "ann");
  EXPECT_THAT(_meta.client->requests, IsEmpty());

  Profile atLogin;
  atLogin.info.Set().id = "bob";
  // Older than the push, which had 2. The login must not take that back, so 2 is expected
  // afterwards.
  atLogin.ratingTotalMax = 1;
  _meta.SetLogin(atLogin, {});
  _meta.client->OnAuthenticationSuccess.Raise(_meta.client->login.response);
  EXPECT_EQ(MetaServer::Profile()->ratingTotalMax, 2);
  MetaServer::SetNation({}).Result();
  EXPECT_EQ(_meta.client->requests.size(), 1);
}

// The task before a login's events may edit the profile, which announces it.
TEST_F(MetaServerTest, WhatTheNextPlayerHasIsNoNews) {
  Initialize([]() -> Task<> {
    // Raises a profile event before the login's own, hence the leading "profile 1" in the expected
    // list.
    MetaServer::ModifyClientInfo(Set(1));
    return CompletedTask();
  });
  MetaServer::Subscribe<NewUnitsReceivedEvent>(_listener.get(),
                                               [this](const NewUnitsReceivedEvent& event) { Note(event.newUnit); });
  Login(0, "ann");
  TakeEvents();
  Profile bob;
  bob.info.Set().id = "bob";
  // Ann has no such card, so comparing bob's inventory with hers would announce "tank" as a new
  // unit.
  bob.inventory.Set().cards["tank"].Set();
  _meta.SetLogin(bob, {});
  MetaServer::Connect().Result();
  EXPECT_THAT(TakeEvents(), ElementsAre("profile 1", "login", "profile 1"));
}

// The backend told its time when it let the player in.
TEST(LoginTimeTest, IsAsOldAsTheConfigurationTookToCome) {
  class Clock final : public Implements<ITimeService> {
   public:
    DateTime GetCurrentUtcTime() override { return {}; }
    DateTime GetLocalTime() override { return {}; }
    void UpdateActualBootTime(std::int64_t) override {}
    void SynchronizeWithServerResponseTime(std::int64_t time) override { told = time; }
    std::int64_t told = 0;
  };
  const auto clock = New<Clock>();
  const TestMeta meta([&](ContainerBuilder& builder) { builder.RegisterInstance<ITimeService>(clock); });
  meta.meta->Initialize();
  meta.SetLogin({}, {});
  // Counted in milliseconds: with at least 20 ms between acceptance and response, the clock must
  // be told 1'000'000 + 20 or more. The sleep is real time and may take longer, so there is no
  // upper bound.
  meta.client->login.response->time = 1'000'000;
  meta.client->OnLoginAccepted.Raise();
  std::this_thread::sleep_for(20ms);
  meta.client->OnAuthenticationSuccess.Raise(meta.client->login.response);
  EXPECT_GE(clock->told, 1'000'020);
}

TEST_F(MetaServerTest, SavesEditsTogether) {
  Initialize();
  Login(0);
  EXPECT_THAT(Saves(5), IsEmpty());

  MetaServer::ModifyClientInfo(Set(1));
  const auto saved = MetaServer::ModifyClientInfoAsync(Set(2), {});
  CancellationTokenSource impatient;
  // Cancelling ends just the wait, and as a success. The edit stays, as the 3 in the next save
  // shows.
  const auto given = MetaServer::ModifyClientInfoAsync(Set(3), impatient.Token());
  impatient.Cancel();
  EXPECT_EQ(given.Status(), TaskStatus::Succeeded);
  EXPECT_FALSE(saved.IsDone());
  EXPECT_THAT(Saves(5), ElementsAre(3));
  EXPECT_EQ(saved.Status(), TaskStatus::Succeeded);

  // Without an answer the save is sent again, here in the next second. The wait ends as succeeded
  // even though nothing was confirmed.
  _isSilent = true;
  const auto unsaved = MetaServer::ModifyClientInfoAsync(Set(4), {});
  EXPECT_THAT(Saves(2), ElementsAre(4, 4));
  EXPECT_EQ(unsaved.Status(), TaskStatus::Succeeded);
  _isSilent = false;
  EXPECT_THAT(Saves(5), ElementsAre(4));
}

TEST_F(MetaServerTest, SavesTheLastEditsWithoutWaitingForTheTimer) {
  Initialize();
  Login(0);
  MetaServer::ModifyClientInfo(Set(42));
  _meta.client->requests.clear();
  // No frame runs before the check, so the request has to leave within the call itself.
  EXPECT_EQ(MetaServer::SavePendingEdits().Status(), TaskStatus::Succeeded);
  ASSERT_EQ(_meta.client->requests.size(), 1);
  EXPECT_THAT(Saves(5), IsEmpty());
}

TEST_F(MetaServerTest, SavesOneAfterTheOther) {
  Initialize();
  Login(0);
  TaskCompletionSource<> road;
  _meta.client->pause = road.Task();
  MetaServer::ModifyClientInfo(Set(1));
  EXPECT_THAT(Saves(3), ElementsAre(1));
  MetaServer::ModifyClientInfo(Set(2));
  // The first save is still unanswered, so the second edit is held back however many seconds pass.
  // With both under way, the older value could be the last to be applied.
  EXPECT_THAT(Saves(3), IsEmpty());
  road.TrySetResult();
  EXPECT_THAT(Saves(3), ElementsAre(2));
}

// An edit never reaches the account of the next player.
TEST_F(MetaServerTest, DropsEditsWhenThePlayerChanges) {
  Initialize();
  Login(1);
  const auto dropped = MetaServer::ModifyClientInfoAsync(Set(2), {});
  MetaServer::Disconnect();
  EXPECT_EQ(dropped.Status(), TaskStatus::Succeeded);
  MetaServer::ModifyClientInfo(Set(3));
  EXPECT_THAT(Saves(5), IsEmpty());
  Login(7);
  // Each also holds for an empty list: no save is required, but one with 2 or 3 would fail.
  EXPECT_THAT(Saves(5), ::testing::Each(7));
}

// The game stays open on the computer, while the player goes on with his phone and pays there.
TEST_F(MetaServerTest, KeepsItsOwnEditsAndThoseOfAnotherDevice) {
  Initialize();
  Login(1);
  MetaServer::ModifyClientInfo([](auto& info) {
    info.shopVisitsTotal = 7;
    info.completedTutorials = {1, 2};
    info.privateSubscriptionStatus = true;
    info.pendingPurchasesByProductId["done"].Set();
  });
  EXPECT_THAT(Saves(2), ElementsAre(1));
  _isSilent = true;
  MetaServer::ModifyClientInfo([](auto& info) {  // which the backend may have heard, or not
    info.botIndex = 5;
    info.nextTutorialChapter = 1;
    info.completedTutorials = {2, 3};
    info.privateSubscriptionStatus = false;
    info.pendingPurchasesByProductId.Remove("done");
    info.pendingPurchasesByProductId["pass"].Set();
  });
  EXPECT_THAT(Saves(1), ElementsAre(1));
  _isSilent = false;
  _meta.client->Disconnect();
  EXPECT_THAT(Saves(2), IsEmpty());

  Profile profile;
  profile.info.Set().id = "";
  // What the backend has by then: the first state plus another device's changes, namely battlesBot
  // 2, chapter 3, tutorial 4 and the product "tokens". It shows none of the second edit.
  auto& info = profile.clientInfo.Set();
  info.battlesBot = 2;
  info.shopVisitsTotal = 7;
  info.nextTutorialChapter = 3;
  info.completedTutorials = {1, 2, 4};
  info.privateSubscriptionStatus = true;
  for (const auto* const product : {"done", "tokens"}) info.pendingPurchasesByProductId[product].Set();
  constexpr auto kFieldOfLaterVersion = "\xba\x3e\x01n";
  protomodel::Merge(kFieldOfLaterVersion, info);
  _meta.SetLogin(profile, {});
  MetaServer::Connect().Result();
  // The second edit left battlesBot alone, so the backend's 2 replaces the 1 here, and the merged
  // state is sent once.
  EXPECT_THAT(Saves(2), ElementsAre(2));
  const auto& own = *MetaServer::Profile()->clientInfo;
  EXPECT_EQ(std::pair(own.shopVisitsTotal, own.botIndex), std::pair(7, 5));
  const auto isPending = [&](const char* product) { return own.pendingPurchasesByProductId.Find(product) != nullptr; };
  EXPECT_TRUE(isPending("tokens") && isPending("pass") && !isPending("done"));
  // The edit here set chapter 1, but the backend's 3 is further on and stays.
  EXPECT_EQ(own.nextTutorialChapter, 3);
  EXPECT_FALSE(own.privateSubscriptionStatus);
  // From the first state {1, 2} to the edit {2, 3}, 1 went and 3 came. Applied to the backend's
  // {1, 2, 4}, that leaves 2 and 4, then 3.
  EXPECT_THAT(own.completedTutorials, ElementsAre(2, 4, 3));
  EXPECT_THAT(protomodel::Serialize(own), ::testing::HasSubstr(kFieldOfLaterVersion));
}

TEST_F(MetaServerTest, TakesInPushes) {
  Initialize();
  Login(1, "me");
  std::string seen;
  MetaServer::Subscribe<FriendAddedInfo>(_listener.get(), [&](const FriendAddedInfo& event) {
    seen += "friend " + event.friendPreview->Id() + " " + MetaServer::Profile()->Id();
  });
  MetaServer::Subscribe<LobbyChangedEvent>(_listener.get(), [&](const LobbyChangedEvent& event) {
    seen += Format(" lobby {0} {1}", event.lobby->id, event.maxWaitingTimeSec);
  });
  TakeEvents();

  rpc::UpdateEvent update;
  _meta.client->Push(RpcMethod::Update, update);
  EXPECT_THAT(TakeEvents(), IsEmpty());
  update.profile.Set().info.Set().id = "me";
  // The client's own part isn't taken from a push: the event still shows the 1 from the login, not
  // this 5.
  update.profile->clientInfo.Set().battlesBot = 5;
  _meta.client->Push(RpcMethod::Update, update);
  EXPECT_THAT(TakeEvents(), ElementsAre("profile 1"));

  rpc::FriendAddedEvent added;
  added.friendPreview.Set().id = "you";
  _meta.client->Push(RpcMethod::FriendAdded, added);
  rpc::LobbyChangedEvent lobby;
  lobby.lobby.Set().id = "team";
  lobby.maxWaitingTime = 30;
  _meta.client->Push(RpcMethod::LobbyChanged, lobby);
  EXPECT_EQ(seen, "friend you me lobby team 30");
}

// Knows a player without any network.
class Substitute final : public Implements<IServer> {
 public:
  std::shared_ptr<protomodel::player::Profile> Profile() const override { return profile; }
  std::shared_ptr<protomodel::config::Config> Config() const override { return nullptr; }
  // Answers whatever is asked with a SetNation response, so only that call makes sense over it.
  // The bytes go through the request's own reader, as an answer from a network would.
  Task<RpcResult<void>> Send(RpcRequest request, int) override {
    rpc::SetNationResponse response;
    response.result = rpc::SetNationResponse::Result::Success;
    response.profile.Set().info.Set().id = "me";
    co_return RpcResult<void>{request.response.read(protomodel::Serialize(response)), {}};
  }
  void ApplyServerProfile(std::shared_ptr<protomodel::player::Profile> changed) override { profile = changed; }
  void ModifyClientInfo(const ClientInfoEdit&) override {}
  Task<> ModifyClientInfoAsync(ClientInfoEdit, CancellationToken) override { return CompletedTask(); }
  Task<> SavePendingEdits() override { return CompletedTask(); }
  void ResetFetchedProfileState() override {}

  std::shared_ptr<protomodel::player::Profile> profile;
};

TEST_F(MetaServerTest, RunsOverASubstitute) {
  // No Connect follows: the operation works without a login, and the profile comes with its
  // answer.
  _meta.meta->Initialize(New<Substitute>());
  EXPECT_TRUE(MetaServer::SetNation({}).Result());
  EXPECT_EQ(MetaServer::Profile()->Id(), "me");
}

}  // namespace
}  // namespace game
