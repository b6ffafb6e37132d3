/*
 * Runs clients of the game against backends in the same process and checks what players are told,
 * what their accounts keep on the disk, and what broken lines, restarts and a full disk do to
 * both. The test's thread drives the clients: it runs frames until a condition holds or a task is
 * done, while the backend answers on threads of its own. One device at a time is registered with
 * the global services, and MetaServer's functions speak for that one; other devices are asked
 * through their own service managers. Situations are prepared by editing a profile at the backend,
 * by setting a trouble for its calls or by moving the clock that both sides read. Backends,
 * clients and clocks therefore have to be made and ended in the order that the tests show.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <atomic>
#include <functional>
#include <future>
#include <nlohmann/json.hpp>
#include <optional>
#include <set>
#include <thread>
#include <tuple>
#include <utility>
#include <valarray>

#include "backend/answers.h"
#include "backend/backend.h"
#include "backend/rewards.h"
#include "framework/locators/global_services.h"
#include "framework/services/device_info.h"
#include "framework/testing/fake_clock.h"
#include "framework/testing/test_log.h"
#include "meta/config/cached_config_manager.h"
#include "meta/config/registration.h"
#include "meta/items/item_parser.h"
#include "meta/rules/battle_pass_ops.h"
#include "meta/rules/card_collection.h"
#include "meta/rules/in_game_events_ops.h"
#include "meta/rules/lists.h"
#include "meta/rules/server_need_sender.h"
#include "meta/rules/unit_skins.h"
#include "meta/server/meta_server.h"
#include "meta/testing/test_messages.h"
#include "net/calls/collection_calls.h"
#include "net/calls/event_calls.h"
#include "net/calls/friend_calls.h"
#include "net/calls/match_calls.h"
#include "net/calls/profile_calls.h"
#include "net/calls/quest_calls.h"
#include "net/calls/shop_calls.h"
#include "net/relay/relay_client.h"
#include "net/service/registration.h"
#include "net/service/service_manager.h"
#include "net/testing/fake_login.h"
#include "platform/core/format.h"
#include "platform/core/guid.h"
#include "platform/core/id_hash.h"
#include "platform/core/json.h"
#include "platform/core/unobserved_errors.h"
#include "platform/storage/files.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/temporary_folder.h"
#include "protomodel/battlepass/battlePass.proto.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/clock.h"
#include "protomodel/events/contest_match_model.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/lobbymember/lobbymember.proto.h"
#include "protomodel/maps/map.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/quest/daily_quests_session.h"
#include "protomodel/rpc/rpc.proto.h"
#include "protomodel/runtime/json.h"
#include "protomodel/subscription/subscription.proto.h"

namespace game {
namespace {

using ::testing::HasSubstr;
using ::testing::Not;

// Counted in the time that frames pass, and not in the clock's. At the first speed of WaitFor, 100
// ms a frame, it takes 1500 frames, which sleep for about a second and a half. The device's
// settings and PassCallTimeout share the number, so that they can't drift apart.
constexpr int kCallTimeoutInSeconds = 150;

// Runs frames until it is so or the limit is reached. Game time goes faster than the clock at first, so that the
// client's timeouts pass quickly. It slows down while the wait lasts: on a busy machine they would otherwise always
// pass before the backend has answered.
bool WaitFor(const std::function<bool()>& isSo, std::chrono::milliseconds limit = std::chrono::minutes(5)) {
  using namespace std::chrono_literals;
  using Clock = std::chrono::steady_clock;
  // The condition is asked before the first frame, so nothing runs when it holds already. It may
  // make calls itself, which run frames of their own inside this loop.
  for (const auto start = Clock::now(); !isSo() && Clock::now() < start + limit;) {
    FrameLoop::RunFrame(100ms);
    // The pause is a thousandth of the time waited so far, within its bounds: 1 ms during the
    // first second, 5 ms after five seconds, 100 ms from 100 seconds on. A frame's 100 ms thus
    // pass up to a hundred times too fast at first and about as fast as the clock at the end.
    std::this_thread::sleep_for(std::clamp<Clock::duration>((Clock::now() - start) / 1000, 1ms, 100ms));
  }
  // Asked once more, since the loop may have ended by its limit. A condition must therefore bear
  // being asked again after it has held.
  return isSo();
}

// The client gives a call up that stays without an answer. That it takes its time needn't be waited for.
void PassCallTimeout() {
  // These are 151 frames of one second without any sleep, one more than the limit, so that a call
  // which was sent just before has run out too.
  for (int i = 0; i <= kCallTimeoutInSeconds; ++i) FrameLoop::RunFrame(std::chrono::seconds(1));
}

template <class T>
T Finish(const Task<T>& task) {
  // The frames have to go on during the wait, since they are what moves the clients. A plain wait
  // on this thread would keep the answer from being handled.
  WaitFor([&] { return task.IsDone(); });
  return task.Result();
}

// Real clients of a real server.
class BackendTest : public ::testing::Test {
 protected:
  // The log is one for the whole process. It is emptied here, so that searches in its text, and
  // the print after a failure, concern this test alone.
  BackendTest() { TestLog::Install().Clear(); }
  ~BackendTest() override {
    if (HasFailure()) std::puts(TestLog::Install().Text().c_str());
  }

  // A device, with all that lies between a call and the network. What it keeps is in the folder and in the credentials.
  // The first one uses gRPC, the others a websocket.
  class Device {
   public:
    // The port of the configuration is separate from the backend's web port. A test can thus let
    // the download fail while the websocket and gRPC still work.
    Device(const Backend& backend, int configPort, const std::filesystem::path& folder,
           const std::shared_ptr<ICredentialStore>& credentials, bool isFirst = false)
        : _isFirst(isFirst) {
      ContainerBuilder builder;
      // Doubled braces are the format's way to write single ones, and {4} is used for both time
      // limits. The short delays for retries and saves equal one frame of WaitFor, so they pass
      // without real waiting.
      const auto settings = Format(
          R"({{"_cdnBaseUrl": "http://127.0.0.1:{0}/configs", "_retryDelaySeconds": 0.1, "_savePeriodSeconds": 0.1,
               "_localGrpcUrl": "127.0.0.1:{1}", "_localUrl": "ws://127.0.0.1:{2}",
               "_connection": {{"useGrpc": {3}, "callTimeoutInSeconds": {4}, "connectionTimeoutInSeconds": {4}}}}})",
          configPort, backend.GrpcPort(), backend.WebPort(), isFirst ? "true" : "false", kCallTimeoutInSeconds);
      RegisterServiceManager(builder, std::make_shared<ServerSettings>(FromJson<ServerSettings>(settings)));
      RegisterCachedConfig(builder);
      RegisterMetaServer(builder);
      RegisterDeviceInfoRegistration(builder);
      builder.RegisterInstance(credentials);
      builder.RegisterInstance<ICacheStorage>(New<LocalCacheStorage>(folder));
      builder.RegisterInstance<ITimeService>(New<FakeTimeService>());
      _container = builder.Build();
      // MetaServer's functions and the subscriptions of tests find their services through this one
      // global place, so two such devices must not live at the same time.
      if (_isFirst) GlobalServices::Initialize(_container);
    }
    Device(const Device&) = delete;
    ~Device() {
      // The frames after the disposal pass no time but let pending work of the connection run. The
      // global services are reset after that, since such work may still ask for them.
      _container->Dispose();
      for (int i = 0; i < 3; ++i) FrameLoop::RunFrame({});  // the connection says goodbye
      if (_isFirst) GlobalServices::Reset();
    }

    template <class T>
    std::shared_ptr<T> Get() const {
      return _container->Resolve<T>();
    }

    // The response to a single attempt; null when there was none.
    template <class Request, class Response, auto... Fields>
    std::shared_ptr<Response> Send(const ServiceCall<Request, Response, Fields...>& call,
                                   const Request& request = {}) const {
      // The 0 allows no retry, so a lost or refused call shows as null and isn't covered up by a
      // second attempt. The cast isn't checked while running: the call's own type ties the request
      // to its response.
      return std::static_pointer_cast<Response>(
          Finish(Get<ServiceManager>()->SendRequest(call.Request(request), 0)).response);
    }
    template <class Request, class Response, auto... Fields>
    std::shared_ptr<Response> Ask(const ServiceCall<Request, Response, Fields...>& call,
                                  FieldValue<Fields>... values) const {
      // A new message is made for each use, which makes it a new call to the backend. Tests that
      // repeat a call make the message once and give the same one to Send.
      return Send(call, call.Message(std::move(values)...));
    }

   private:
    const bool _isFirst;
    std::shared_ptr<Resolver> _container;
  };

  // The one with the whole meta-game: MetaServer's functions are its own.
  class Client : public Device {
   public:
    Client(const Backend& backend, int configPort, const std::filesystem::path& folder,
           const std::shared_ptr<ICredentialStore>& credentials)
        : Device(backend, configPort, folder, credentials, true) {
      // The connection is finished here, so a test finds the player's profile and the
      // configuration in MetaServer as soon as the client exists.
      Get<MetaServer>()->Initialize([] { return CompletedTask(); });
      EXPECT_TRUE(Finish(MetaServer::Connect()).isConnected);
    }
  };

  // A copy of the content with one more file.
  std::filesystem::path ContentWith(const std::string& json) const {
    // Good for one use in a test: copying into a folder that has these files already would throw.
    // The new file is read along with the others, so it adds entries without changing those of the
    // game.
    const auto content = folder.Path() / "content";
    copy(GameContentFolder(), content, std::filesystem::copy_options::recursive);
    ReplaceFile(content / "more.json", json);
    return content;
  }

  static constexpr int kNobody = 1;  // no server has this port

  // As a member of the fixture it outlasts the backends and clients, which are locals of the tests
  // or members of a derived class. They may still write here while they end.
  const TemporaryFolder folder;
  const Config config = LoadGameContent();
};

// The second client gets its configuration from the device's folder, because nobody listens at its
// download port. The account comes from the players' folder, read by a new backend, and the
// credentials are what links the two sessions.
TEST_F(BackendTest, APlayerComesBack) {
  const auto credentials = New<MemoryCredentials>();
  std::string id;
  {
    const Backend backend({.players = folder.Path() / "players"});
    const Client client(backend, backend.WebPort(), folder.Path() / "device", credentials);
    id = MetaServer::Profile()->Id();
    EXPECT_EQ(*MetaServer::Config(), config);
    EXPECT_TRUE(MetaServer::Profile()->inventory->cards.Find("usa_infantry"));
    // An edit that the client makes, in contrast to what the backend grants by itself. It has to
    // reach the account before the first backend ends.
    Finish(MetaServer::ModifyClientInfoAsync([](auto& clientInfo) { clientInfo.shopVisitsTotal = 7; }, {}));
  }
  const Backend backend({.players = folder.Path() / "players"});
  const Client client(backend, kNobody, folder.Path() / "device", credentials);  // needs no download
  EXPECT_EQ(MetaServer::Profile()->Id(), id);
  EXPECT_EQ(MetaServer::Profile()->clientInfo->shopVisitsTotal, 7);
  EXPECT_EQ(*MetaServer::Config(), config);

  // The secret proves who the player is, so it may stand in the credentials but neither in the log
  // nor in a file of the device. The check that it isn't empty gives the searches below their
  // sense, as an empty text is found everywhere.
  const auto secret = credentials->Get("SecretLocal");
  ASSERT_FALSE(secret.empty());
  EXPECT_THAT(TestLog::Install().Text(), Not(HasSubstr(secret)));
  for (const auto& file : std::filesystem::recursive_directory_iterator(folder.Path() / "device"))
    if (file.is_regular_file()) EXPECT_THAT(ReadFile(file.path()), Not(HasSubstr(secret))) << file.path();
}

TEST_F(BackendTest, TheConfigurationComesWithoutTheWebToo) {
  const Backend backend({.players = folder.Path() / "players"});
  // The device's folder is empty and its download port dead, so the configuration has to come over
  // the gRPC line itself.
  const Client client(backend, kNobody, folder.Path(), New<MemoryCredentials>());
  EXPECT_EQ(*MetaServer::Config(), config);
}

// The folder vanishes while a player is connected, so the save that his leaving causes must fail.
// The backend has to report that error and go on: when the folder is back, a new player can sign
// up at the same backend.
TEST_F(BackendTest, OutlastsADiskThatTakesNoAccounts) {
  const auto players = folder.Path() / "players";
  const Backend backend({.players = players});
  std::atomic<bool> isReported = false;
  // The handler may be called on a thread of the backend, hence the atomic flag. It looks for the
  // path, so that an unrelated error doesn't pass for the expected one.
  const auto earlier = UnobservedErrors::SetHandler([&](const auto& error) {
    if (MessageOf(error).find(players.string()) != std::string::npos) isReported = true;
  });
  {
    const Client leaving(backend, kNobody, folder.Path(), New<MemoryCredentials>());
    remove_all(players);
  }
  EXPECT_TRUE(WaitFor([&] { return isReported.load(); }));
  // The handler refers to a local flag and must be gone before that is. What the next client
  // raises isn't meant for it either.
  UnobservedErrors::SetHandler(earlier);
  create_directories(players);
  const Client next(backend, kNobody, folder.Path(), New<MemoryCredentials>());
}

// Whether the profile has nothing left but its id before each call.
class EveryCallTest : public BackendTest, public ::testing::WithParamInterface<bool> {};

INSTANTIATE_TEST_SUITE_P(, EveryCallTest, ::testing::Bool(), [](auto run) { return run.param ? "Bare" : "Whole"; });

// Sends each listed call with an empty request, to a whole profile and to a bare one. The result
// inside the answer may well be a refusal: what counts is that some answer comes and that no
// missing field stops the backend.
TEST_P(EveryCallTest, HasAnAnswerOfItsOwn) {
  Backend backend({.players = folder.Path() / "players"});
  const Device client(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>(), true);
  const std::string id = Finish(client.Get<ServiceManager>()->ConnectImmediate()).response->playerId;
  const auto expectAnswer = [&](const auto& call) {
    // The profile is replaced by an empty one, and the id is put back within the same expression,
    // because the account is still looked up and told by it. This happens before each call, as an
    // answer may fill parts in again.
    if (GetParam()) backend.EditProfile(id, [&](Profile& profile) { (profile = {}).info.Set().id = id; });
    EXPECT_TRUE(client.Send(call)) << ToString(call.method);
  };
  // A fold over the comma runs from left to right, so calls go out in the order of the lists.
  const auto expectAnswers = [&](const auto&... rows) { (expectAnswer(rows), ...); };
  using namespace calls;
  expectAnswers(GetProfile, calls::GetConfig, SaveClient, BeginMatch, LoseMatch, WinMatch, CompleteTutorialBattle,
                DoubleMatchReward, GetMatch, GetMatchPreviews);
  expectAnswers(SetDeck, SetNation, SetDeckIndex, ChangeDeckSet, BatchLevelUpCard, BatchLevelUpGeneral, LevelUpMastery,
                BatchSkillUpgrade, SetSkill, ApplyTemporarySkill, ApplyUnitSkin, BuyUnitSkin);
  expectAnswers(Purchase, RefreshDailyOffers, UpdateOfferCollection, PurchaseOffer, CreatePaymentLink, GetProductsPrice,
                InitSteamPurchase, FinalizeSteamPurchase, ExchangeCurrency, ConsumeAndGetAvailableJokers,
                ConvertJokersToCards, PurchaseJokerOffer, ConsumeAndGetAvailableMasteryJokers, ConvertMasteryJokers,
                OneTimeReward, CollectSteamDlcReward, CollectRatingReward, CollectGrowthFundReward,
                CollectAllGrowthFundRewards, PurchaseGrowthFund);
  expectAnswers(TakeDailyQuestLootbox, TakeDailyQuestReward, MarkAllDailyQuestsAsOld, RefreshDailyQuests,
                SkipDailyQuest, TakeMarathonDayReward, TakeMarathonQuestReward, CollectDailyReward,
                EmptyTheHornOfPlenty, MarkMailAsRead, PurchaseBattlePass, BuyBattlePassLevel, TakeBattlePassReward,
                TakeAllBattlePassRewards, TakeWeeklyQuestReward, RefreshBattlePass, MarkWeeklyQuestsAsOld,
                GetLeaderboardsStatuses);
  expectAnswers(UpdateEventsCollection, TakeSprintReward, TakeAllSprintRewards, BuyGacha, GetSelectableFeaturedItems,
                SelectFeaturedItem, BuyDraw, PurchaseEventPass, ChangeNickname, ResetNickname, GetWordsBlacklist,
                ChangeProfileAvatar, ChangeProfileFrame, MarkProfileAvatarsAsOld, MarkProfileFramesAsOld,
                BindSocialNetwork, UnbindSocialNetwork, CreateCodeLink, ActivateCodeLink, FindPlayerProfileById,
                FindPlayerProfileByTag, SendPlayerReport);
  expectAnswers(SendFriendInvite, ApplyFriendInvite, DeclineFriendInvite, GetFriendOutcomingInvites,
                GetFriendIncomingInvites, GetFriendIncomingInvitesAmount, RemoveFriend, GetFriendsList,
                GetFullFriendsInfo, ChangePlayerStatus, GetPlayerStatus, GetPlayersStatuses, GetPlayersProfilePreviews,
                SendTeamInvite, ApplyTeamInvite, DeclineTeamInvite, SendCustomMatchInvite, RemoveLobbyMember,
                ChangeLobbyMemberStatus, StartGameSearch, StopGameSearch, ChangeMap, ChangeMaster, GetLobbyInfo,
                StartSoloGameSearching, StopSoloGameSearching);
  // It stands last because the other calls, and the edits between them, need the account.
  expectAnswers(DeleteProfile);
}

// The last event of each class.
template <class... Events>
class Heard final : public virtual Object {
 public:
  // Subscribes once for each type of the pack. The slot in the tuple is found by the type, so a
  // type may be named only once, or this doesn't compile. A later event replaces an earlier one of
  // its class.
  Heard() {
    (MetaServer::Subscribe<Events>(this,
                                   [this](const Events& event) { std::get<std::optional<Events>>(_events) = event; }),
     ...);
  }
  template <class E>
  const std::optional<E>& Last() const {
    return std::get<std::optional<E>>(_events);
  }

 private:
  std::tuple<std::optional<Events>...> _events;
};

// Follows two strangers through friendship and team to a match in one room. Anna is the client
// with the whole meta-game and hears events through Heard, while Boris is a bare device that is
// asked call by call. Each step needs the one before it.
TEST_F(BackendTest, TwoPlayersMeet) {
  using protomodel::lobbymember::LobbyMemberStatus;
  // With a search time of zero the matchmaker needn't wait before it gives a team its match.
  Backend backend({.players = folder.Path() / "players", .searchTime = {}});
  const Client anna(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  std::string room;  // as Boris hears of it
  const Device boris(backend, backend.WebPort(), folder.Path() / "boris", New<MemoryCredentials>());
  const auto login = Finish(boris.Get<ServiceManager>()->ConnectImmediate()).response;
  const auto annaId = MetaServer::Profile()->Id();
  const auto borisId = login->playerId;
  const auto heard = New<Heard<FriendInviteReceivedInfo, TeamInviteAppliedInfo, LobbyChangedEvent, MatchFoundInfo>>();
  // Boris has no MetaServer of his own, so the event is taken from his service manager. His room
  // is compared with the one that Anna is told.
  boris.Get<ServiceManager>()->RegisterServerEvent<rpc::MatchFoundEvent>(
      RpcMethod::MatchFound, [&](const auto& event) { room = event->roomName; });

  // Gives Anna something that others mustn't see. Without it the check of the growth fund below
  // would hold for an empty profile too.
  backend.EditProfile(annaId, [](Profile& profile) { profile.leagues.Set().growthFund.Set().activated = true; });
  const auto found = boris.Ask(calls::FindPlayerProfileByTag, MetaServer::Profile()->Tag());
  ASSERT_TRUE(found->profile);
  EXPECT_TRUE(found->profile->inventory && found->profile->gameInfo);
  EXPECT_TRUE(found->profile->currencies.empty() && !found->profile->mailbox) << "his own business";
  EXPECT_FALSE(found->profile->leagues->growthFund) << "whether he has paid for it";
  EXPECT_EQ(boris.Ask(calls::SendFriendInvite, found->profile->Id())->result,
            rpc::SendFriendInviteResponse::Result::Success);
  ASSERT_TRUE(WaitFor([&] { return heard->Last<FriendInviteReceivedInfo>().has_value(); }));
  EXPECT_EQ(heard->Last<FriendInviteReceivedInfo>()->profile->Id(), borisId);
  EXPECT_EQ(Finish(MetaServer::ApplyFriendInvite(borisId)), rpc::ApplyFriendInviteResponse::Result::Success);
  EXPECT_TRUE(MetaServer::Profile()->gameInfo->friends.Find(borisId));
  EXPECT_EQ(boris.Ask(calls::GetFriendsList)->statuses.Get(annaId), protomodel::player::PlayerStatus::Online);

  const auto invite = Finish(MetaServer::SendTeamInvite(borisId, {}));
  EXPECT_EQ(invite.result, rpc::SendTeamInviteResponse::Result::Success);
  // Anna's invitation to Boris is still open, so one in the other direction is told that and opens
  // no second team.
  EXPECT_EQ(boris.Ask(calls::SendTeamInvite, annaId, {})->result, rpc::SendTeamInviteResponse::Result::AlreadyInvited);
  EXPECT_EQ(boris.Ask(calls::ApplyTeamInvite, invite.teamId, annaId, {})->result,
            rpc::ApplyTeamInviteResponse::Result::Success);
  ASSERT_TRUE(WaitFor([&] { return heard->Last<TeamInviteAppliedInfo>().has_value(); }));
  EXPECT_EQ(heard->Last<TeamInviteAppliedInfo>()->lobby->members.size(), 2u);
  Finish(MetaServer::ChangeLobbyMemberStatus(LobbyMemberStatus::Ready));
  EXPECT_EQ(boris.Ask(calls::ChangeLobbyMemberStatus, LobbyMemberStatus(4))->result,
            rpc::ChangeLobbyMemberStatusResponse::Result::Failed)
      << "no hub can show it";
  boris.Ask(calls::ChangeLobbyMemberStatus, LobbyMemberStatus::Ready);
  // The team's status is derived from its members: it becomes ready when the second of them is.
  // The search is started after that.
  EXPECT_TRUE(WaitFor(
      [&] { return heard->Last<LobbyChangedEvent>()->lobby->status == protomodel::lobby::LobbyStatus::Ready; }));
  EXPECT_EQ(Finish(MetaServer::StartGameSearch()).result, rpc::StartGameSearchResponse::Result::Success);
  ASSERT_TRUE(WaitFor([&] { return heard->Last<MatchFoundInfo>() && !room.empty(); }));
  EXPECT_EQ(heard->Last<MatchFoundInfo>()->roomName, room);

  protomodel::requests::MatchState match;
  match.battleMode = protomodel::requests::BattleMode::PvpMode2X2;
  EXPECT_TRUE(Finish(MetaServer::BeginMatch(match, {})));
  // The status that others see follows from the mode of the match, here two against two. Nobody
  // has set it by a call.
  EXPECT_EQ(boris.Ask(calls::GetPlayerStatus, annaId)->status, protomodel::player::PlayerStatus::Play_2x2);
}

// While the backend runs, the client's list still has the deleted friend. The next backend no
// longer finds his account when it starts, and the entry goes.
TEST_F(BackendTest, AFriendWhoseAccountIsDeletedCountsNoMore) {
  const auto start = [this] {
    return std::make_unique<Backend>(Backend::Options{.players = folder.Path() / "players"});
  };
  const auto credentials = New<MemoryCredentials>();
  auto backend = start();
  {
    const Client anna(*backend, backend->WebPort(), folder.Path(), credentials);
    const Device boris(*backend, backend->WebPort(), folder.Path() / "boris", New<MemoryCredentials>());
    const auto borisId = Finish(boris.Get<ServiceManager>()->ConnectImmediate()).response->playerId;
    boris.Ask(calls::SendFriendInvite, MetaServer::Profile()->Id());
    EXPECT_EQ(Finish(MetaServer::ApplyFriendInvite(borisId)), rpc::ApplyFriendInviteResponse::Result::Success);
    boris.Send(calls::DeleteProfile);
    EXPECT_EQ(MetaServer::Profile()->gameInfo->friends.size(), 1);
  }
  // The old backend must have ended before the next one starts. An assignment alone would start
  // the new one first, and both would have the accounts at once.
  backend.reset();
  backend = start();
  const Client anna(*backend, backend->WebPort(), folder.Path(), credentials);
  EXPECT_EQ(MetaServer::Profile()->gameInfo->friends.size(), 0);
}

TEST_F(BackendTest, NobodyGetsIntoAnotherAccountOrTeamUninvited) {
  Backend backend({.players = folder.Path() / "players", .searchTime = {}});
  const Client anna(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  const Device boris(backend, backend.WebPort(), folder.Path() / "boris", New<MemoryCredentials>());
  Finish(boris.Get<ServiceManager>()->ConnectImmediate());
  const auto annaId = MetaServer::Profile()->Id();
  // The team's id is guessed as Anna's own, the shape it would have, but nobody has invited Boris.
  EXPECT_EQ(boris.Ask(calls::ApplyTeamInvite, annaId, annaId, {})->result,
            rpc::ApplyTeamInviteResponse::Result::Failed);

  using Bound = protomodel::social::SocialNetworkBindResult;
  protomodel::social::SocialNetwork network;
  network.id = "hannibal";
  // Signing in at the outside service gives a token that depends on the password. The network's id
  // alone, which is the same in each of these calls, proves nothing to the backend.
  const auto signIn = [&](const char* password) {
    network.token = backend.Outside().SignIn(ToString(network.networkType), network.id, password);
    return network;
  };
  EXPECT_EQ(Finish(MetaServer::BindSocialNetwork(signIn("elephant")))->result, Bound::Success);
  EXPECT_EQ(boris.Ask(calls::BindSocialNetwork, signIn("a guess"))->result, Bound::WrongCredentials);
  // With the right password the network turns out to be bound already, and the answer names the
  // account it belongs to in place of binding it to Boris.
  EXPECT_EQ(boris.Ask(calls::BindSocialNetwork, signIn("elephant"))->playerId, annaId);

  using Code = rpc::ActivateCodeLinkResponse::Result;
  const Device deleted(backend, backend.WebPort(), folder.Path() / "deleted", New<MemoryCredentials>());
  Finish(deleted.Get<ServiceManager>()->ConnectImmediate());
  const auto formerCode = deleted.Ask(calls::CreateCodeLink)->link;
  deleted.Send(calls::DeleteProfile);
  // A code ends with the account that made it, so it can't lead to an account that is gone.
  EXPECT_EQ(boris.Ask(calls::ActivateCodeLink, formerCode)->result, Code::Expired);
  const auto code = Finish(MetaServer::CreateCodeLink()).value();
  // The ten wrong values use up what Boris may try. After that even the right code is refused, so
  // codes can't be found by trying.
  for (int i = 0; i < 10; ++i) EXPECT_EQ(boris.Ask(calls::ActivateCodeLink, "GUESS")->result, Code::WrongValue);
  EXPECT_EQ(boris.Ask(calls::ActivateCodeLink, code)->result, Code::Failed);
}

TEST_F(BackendTest, NobodyIsBuriedUnderWhatAStrangerSends) {
  using Result = rpc::SendCustomMatchInviteResponse::Result;
  constexpr auto kMode = protomodel::requests::BattleMode::CustomPvpMode1X1;
  Backend backend({.players = folder.Path() / "players"});
  const Client anna(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  const auto heard = New<Heard<CustomMatchInviteReceived, TeamInviteDeclinedInfo>>();
  const Device boris(backend, backend.WebPort(), folder.Path() / "boris", New<MemoryCredentials>());
  Finish(boris.Get<ServiceManager>()->ConnectImmediate());
  const auto annaId = MetaServer::Profile()->Id();
  const auto invite = [&](const std::string& room) {
    return boris.Ask(calls::SendCustomMatchInvite, annaId, room, kMode)->result;
  };
  // Whether this reached Anna is checked at the end, after a later invitation has arrived, when a
  // notice sent before it would have arrived as well.
  boris.Ask(calls::DeclineTeamInvite, annaId);  // She hasn't invited him.
  // A room's name is passed on to another player, so a name of 65 characters is refused where a
  // short one succeeds.
  EXPECT_EQ(invite(std::string(65, '7')), Result::Failed);
  const auto change = [](auto status) { Finish(MetaServer::ChangePlayerStatus(status)); };
  change(protomodel::player::PlayerStatus::Play_1x1);
  EXPECT_EQ(invite("1234"), Result::ReceiverInMatch);
  change(protomodel::player::PlayerStatus::Online);
  int invitations = 0;
  // Of 30 equal invitations in a row 10 succeed and the rest are refused by the limit on what one
  // player may send. The sum counts a success as 1.
  for (int i = 0; i < 30; ++i) invitations += invite("1234") == Result::Success;
  EXPECT_EQ(invitations, 10);
  ASSERT_TRUE(WaitFor([&] { return heard->Last<CustomMatchInviteReceived>().has_value(); }));
  EXPECT_FALSE(heard->Last<TeamInviteDeclinedInfo>());

  auto call = calls::ChangeNickname.Message("Boris");
  // The backend keeps keys to recognize calls that are sent again, so the length of a key is
  // limited too. Such a call gets no answer at all, which Send shows as null.
  call.idempotenceKey = std::string(65, 'k');
  EXPECT_FALSE(boris.Send(calls::ChangeNickname, call)) << "its key would be kept";
}

// An edit is held open on a second thread while a player logs in at the relay. The relay must ask
// for his secret without waiting for the backend's calls, or the login would stand still until the
// edit ends.
TEST_F(BackendTest, TheRelayAnswersWhileTheBackendIsBusy) {
  Backend backend({.players = folder.Path() / "players"});
  const Client client(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  const auto id = MetaServer::Profile()->Id();
  std::promise<void> begun, end;
  std::jthread call([&] {
    // The edit reports that it has begun and then waits for the other promise, so the backend is
    // surely busy during the whole login. It needs its own thread because the function has to
    // return before EditProfile does.
    backend.EditProfile(id, [&](Profile&) {
      begun.set_value();
      end.get_future().wait();
    });
  });
  begun.get_future().wait();
  // The proof is made from the secret and the relay's challenge. SecretOf is called here while the
  // edit is still open, so it must not wait for that either.
  relay::RelayClient player(
      [&] { return relay::OpenUdpLine("127.0.0.1", backend.RelayPort()); },
      {id, "", [&](std::string_view challenge) { return relay::ProofOf(backend.SecretOf(id).value(), challenge); }});
  player.Connect();
  // This client isn't driven by frames, so it is serviced by hand each time the condition is
  // asked.
  EXPECT_TRUE(WaitFor([&] {
    player.Service(std::chrono::steady_clock::now().time_since_epoch());
    return player.State() == relay::ClientState::ConnectedToMasterServer;
  }));
  // The thread is joined when the test ends, before the promises go. Without this line that join
  // would wait for ever, which is why nothing above returns early.
  end.set_value();
}

TEST_F(BackendTest, WhatIsPaidOnAPageComesByMailOnce) {
  Backend backend({.players = folder.Path() / "players"});
  const Client client(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  const std::string pass = MetaServer::Profile()->battlePass->id;
  // An event pass can be bought for a running event alone, and a new account needn't have this
  // one.
  backend.EditProfile(MetaServer::Profile()->Id(), [this](Profile& profile) {
    InGameEventsOps::ActivateEventById("sprint_victory", profile, config);
  });
  // Each row names what is asked for, the product that sets its price, and the goods as the parcel
  // has to list them. A pass becomes "PassPremium" there, while funds and event passes keep their
  // names.
  const struct {
    std::string item, product, goods;
  } cases[] = {{"tokens_1", "store.tokens_small", "Tokens#100"},
               {pass, "store.battle_pass", "PassPremium"},
               {"growthfund", "store.fund", "growthfund"},
               {"growthfund_USA", "fund_usa", "growthfund_USA"},
               {"event_pass_sprint_victory", "store.event_pass", "event_pass_sprint_victory"}};
  for (const auto& [item, product, goods] : cases) {
    SCOPED_TRACE(item);
    const auto link = Finish(MetaServer::YooMoneyServer()->GetYooMoneyPaymentLink(item, "<b>Pack", product)).value();
    // The part after the last slash is the payment's id. It serves for the page's path and is also
    // the id of the parcel in the mailbox.
    const auto id = link.substr(link.rfind('/') + 1);
    const auto visit = [&](const std::string& end) {
      return backend.Outside().Page(Format("/page/pay/{0}{1}", id, end));
    };
    // The title comes from the client and holds markup. The page must show it as text, with the
    // angle brackets written as character codes.
    EXPECT_THAT(visit("").body, ::testing::AllOf(HasSubstr("&#60;b&#62;Pack"), HasSubstr(id + "/confirm")));
    const auto parcel = [&id] { return MetaServer::Profile()->mailbox.OrEmpty().new_.Get(id).OrEmpty(); };
    // Opening the page brings nothing yet. The parcel comes with the confirmation, pushed to the
    // client without a call of its own.
    EXPECT_TRUE(parcel().id.empty());
    ASSERT_THAT(visit("/confirm").body, HasSubstr("Thank you!"));
    ASSERT_TRUE(WaitFor([&] { return !parcel().id.empty(); }));
    EXPECT_EQ(parcel().items, goods);
    EXPECT_EQ(parcel().type, protomodel::player::mail::ParcelType::Yoomoney);
    // A payment is used up by its confirmation, so a page that is loaded again can't send a second
    // parcel.
    EXPECT_EQ(visit("/confirm").status, 404);
  }
  // The season's pass waits in the mailbox by now. Another product for the same pass would bring
  // nothing new, so its confirmation must end without a charge.
  const auto again =
      Finish(MetaServer::YooMoneyServer()->GetYooMoneyPaymentLink(pass, "", "store.battle_pass_plus")).value();
  EXPECT_THAT(backend.Outside().Page("/page/pay/" + again.substr(again.rfind('/') + 1) + "/confirm").body,
              HasSubstr("You haven't been charged"));
  EXPECT_EQ(backend.Outside().Page("/page/pay/1/confirm").status, 404);
}

// Two pages are opened for an offer that can be bought once. The first fails while the account
// can't be saved and succeeds on the second attempt, and then the other page finds the offer gone.
TEST_F(BackendTest, AWebPaymentIsTakenOnlyForWhatItBrings) {
  const auto players = folder.Path() / "players";
  const auto openPage = [] {
    // The item names the offer and the part of it that is bought. Without a link, as from a shared
    // backend, the function gives an empty text.
    const auto link = Finish(
        MetaServer::YooMoneyServer()->GetYooMoneyPaymentLink("starter|starter_pack", "Pack", "store.starter_pack"));
    return link ? "/page/pay" + link->substr(link->rfind('/')) : "";
  };
  {
    Backend backend({.players = players});
    const Client client(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
    const auto first = openPage();
    const auto second = openPage();
    const auto pay = [&](const std::string& page) { return backend.Outside().Page(page + "/confirm").body; };
    remove_all(players);  // The disk is full.
    // The goods have to be saved before money is taken. As the save fails, the player isn't
    // charged, and the payment stays open for another attempt.
    EXPECT_THAT(pay(first), ::testing::AllOf(HasSubstr("You haven't been charged"), HasSubstr("Try again")));
    create_directories(players);
    EXPECT_THAT(pay(first), HasSubstr("Thank you!"));
    EXPECT_THAT(pay(second), HasSubstr("can't give you this purchase any more"));
    EXPECT_EQ(client.Ask(calls::GetProfile)->profile->purchasedOfferAmountById.Get("starter"), 1);
  }
  const Backend shared({.players = players, .address = "0.0.0.0"});  // It has no pages.
  const Client client(shared, shared.WebPort(), folder.Path(), New<MemoryCredentials>());
  EXPECT_EQ(openPage(), "");
}

// Reports one victory and then tries to take everything that follows from it twice: the reward,
// the day's quests, its lootbox. Expected amounts are computed from the configuration, so that a
// change of the balance doesn't break the test.
TEST_F(BackendTest, AVictoryIsRewardedOnce) {
  using protomodel::common::CurrencyId;
  const Backend backend({.players = folder.Path() / "players"});
  const Client client(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  protomodel::requests::MatchState state;
  state.battleMode = protomodel::requests::BattleMode::PvpMode1X1;
  protomodel::requests::MatchStatistics statistics;
  statistics.won = true;
  statistics.createdUnitsAmount = statistics.killedUnitsAmount = statistics.createdBuildingAmount = 20;
  statistics.strategicPointsCapturedAmount = statistics.resourcePointsCapturedAmount = 20;  // whatever the day asks for
  statistics.skillActivatedCount = 20;
  // A unit that was used in the battle brings mastery points for its card, which is where the last
  // item of the reward comes from.
  statistics.createdUnitsById[IdHash("usa_infantry")] = 1;
  const auto coins = [] { return MetaServer::Profile()->GetCurrencyAmount(CurrencyId::Coins); };
  const auto before = coins();

  EXPECT_TRUE(Finish(MetaServer::BeginMatch(state, {})));
  const auto outcome = Finish(MetaServer::WinMatch(statistics, state, false, 1));
  EXPECT_GT(outcome.playerRatingDelta, 0);
  const auto& reward =
      config.battleResultsByMode.At(state.battleMode)->battleResult.At(MetaServer::Profile()->SelectedNation());
  const auto& season = *config.battlePasses.At(MetaServer::Profile()->battlePass->id);
  EXPECT_EQ(TokensOf(outcome.items), Format("{0},PassPoints#{1},mp_usa_infantry#3",
                                            reward->configs.front()->winningReward, season.pointsPerWin));
  EXPECT_GT(coins(), before);
  // The same match is reported again. It is over, so the answer comes but has no items.
  EXPECT_TRUE(Finish(MetaServer::WinMatch(statistics, state, false, 1)).items.empty());

  int taken = 0;
  // The loop runs over this one profile, which the pointer keeps alive although MetaServer's own
  // is replaced meanwhile.
  const auto profile = MetaServer::Profile();  // each answer brings another one
  for (const auto& [id, quest] : profile->dailyQuestsSession->quests)
    if (Finish(MetaServer::TakeDailyQuestReward(id)).result) ++taken;
  EXPECT_GE(taken, 2);
  const auto lootbox = Finish(MetaServer::TakeDailyQuestLootboxByIndex(0));
  EXPECT_TRUE(lootbox.result);
  EXPECT_GT(lootbox.items.size(), 1u);
  EXPECT_FALSE(Finish(MetaServer::TakeDailyQuestLootboxByIndex(0)).result);

  const auto rich = coins();
  // The price belongs to the card's present level, so it is taken before the upgrade and compared
  // with the coins afterwards.
  const int price =
      CardCollection::CardSubLevelUpCost(*MetaServer::Profile()->inventory->cards.At("usa_infantry"), config);
  EXPECT_TRUE(Finish(MetaServer::BatchLevelUpCard("usa_infantry", {protomodel::cards::UpgradeAction::SubLevelUpCard})));
  EXPECT_EQ(coins(), rich - price);
  EXPECT_EQ(Finish(MetaServer::Purchase("coins_1", "", 2)).items.size(), 2u);
  // An amount of 1000 in one purchase is refused as a whole, where 2 brought one item for each.
  EXPECT_EQ(Finish(MetaServer::Purchase("coins_1", "", 1000)).result, PurchaseResult::Failed);
}

TEST_F(BackendTest, ADefeatCostsRecruitsNoRatingNorAnybodyInTraining) {
  Backend backend({.players = folder.Path() / "players"});
  const Client client(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  protomodel::requests::MatchState state;
  state.battleMode = protomodel::requests::BattleMode::PvpMode1X1;
  // The three cases are a low rating, which loses nothing, a higher one, which loses 16 against an
  // equal opponent, and the same in training, which is free. The rating is set anew each time, so
  // the loss in one case doesn't move the next.
  for (const auto& [rating, isTraining, change] : {std::tuple(100, false, 0), {300, false, -16}, {300, true, 0}}) {
    backend.EditProfile(MetaServer::Profile()->Id(),
                        [&](Profile& profile) { profile.rating[profile.SelectedNation()] = rating; });
    state.opponentRating = rating;
    state.isTraining = isTraining;
    EXPECT_TRUE(Finish(MetaServer::BeginMatch(state, {})));
    EXPECT_EQ(Finish(MetaServer::LoseMatch({}, state)).playerRatingDelta, change) << rating;
  }
}

// The quest of the first day counts duels only, while the sprint counts a victory in any mode that
// isn't training. The last row is no training although the mode is that of a bot, so it counts
// like a duel.
TEST_F(BackendTest, QuestsCountTheirOwnModeAndSprintsEveryVictoryOverPeople) {
  Backend backend({.players = folder.Path() / "players"});
  protomodel::requests::MatchStatistics statistics;
  statistics.won = true;
  using enum protomodel::requests::BattleMode;
  // The texts are what taking the quest brings and the sprint's progress after one victory. An
  // empty one means that nothing was counted.
  const struct {
    protomodel::requests::BattleMode mode;
    const char* quest;
    const char* sprint;
    bool isTraining = false;
  } cases[] = {{PvpMode1X1, "Coins#100", "10"},  {PvpMode2X2, "", "10"},
               {RankedMatches, "", "10"},        {WhatIf, "", "10"},
               {CommunityTournaments, "", "10"}, {AiMode1X1, "", "", true},
               {AiMode1X1, "Coins#100", "10"}};  // a newcomer's, who first meets a bot
  for (const auto& [mode, quest, sprint, isTraining] : cases) {
    SCOPED_TRACE(ToString(mode));
    // With a new folder and new credentials each case has a newcomer. Quests and progress of the
    // case before it therefore don't count.
    const TemporaryFolder device;
    const Client client(backend, backend.WebPort(), device.Path(), New<MemoryCredentials>());
    backend.EditProfile(MetaServer::Profile()->Id(), [this](Profile& profile) {
      InGameEventsOps::ActivateEventById("sprint_victory", profile, config);
    });
    protomodel::requests::MatchState state;
    state.battleMode = mode;
    state.isTraining = isTraining;
    EXPECT_TRUE(Finish(MetaServer::BeginMatch(state, {})));
    // Training pays 20 coins. The other pattern fits amounts that begin with 1 and leaves room for
    // the further items of the reward.
    EXPECT_THAT(TokensOf(Finish(MetaServer::WinMatch(statistics, state, false, 1)).items),
                ::testing::StartsWith(isTraining ? "Coins#20" : "Coins#1"));
    EXPECT_EQ(TokensOf(Finish(MetaServer::TakeMarathonQuestReward(1, "win_1")).items), quest);
    EXPECT_EQ(ValueAt("/eventsCollection/activeEvents/0/progress", *MetaServer::Profile()), sprint);
  }
}

// Gives each reward once and compares what the answer reports with the place in the profile where
// it belongs. The second round has a new backend and the same account: nothing is given again, and
// the values are still there.
TEST_F(BackendTest, WhatIsReportedIsWhatTheProfileGains) {
  // The last field defaults to the reward itself, so a row names it only where the report differs.
  // Rows build on those before them: the last one gives things that are owned by then, and has to
  // report nothing. Two days of subscription add 172,800,000 ms to the end set below,
  // 4,102,444,800,000, which makes 4,102,617,600,000.
  const struct {
    std::string reward, path, value;
    std::string reported = reward;
  } cases[] = {
      {"PassLevel#2", "/battlePass/level", "3"},
      {"PassPoints#30", "/battlePass/points", "245", "PassPoints#45"},
      {"PassPremium#1", "/battlePass/purchased", "true"},
      {"usa_tank#4", "/inventory/cards/usa_tank/shards", "4"},
      {"Contracts#6", "/currencies/2", "8"},
      {"event_pass_season#1", "/eventsCollection/activeEvents/0/isPremium", "true"},
      {"SeasonPoints#8", "/eventsCollection/activeEvents/0/progress", "8"},
      {"usa_general_air#3", "/inventory/generals/usa_general_air/shards", "3"},
      {"growthfund_USA#1", "/growthFunds/USA/isPremium", "true"},
      {"joker_epic#5", "/inventory/jokers/byRarity/4", "5"},
      {"joker_mastery_rare#7", "/inventory/masteryJokers/byRarity/3", "7"},
      {"mp_usa_tank#9", "/inventory/masteryPointsByCard/usa_tank/amount", "9"},
      {"list#3", "/currencies/3", "6", "CosmeticsTickets#6"},
      {"box#2", "/currencies/5", "2", "SpecialTickets#1,SpecialTickets#1"},
      {"ThreeBridges#1", "/inventory/maps", R"(["Coastlane","ThreeBridges"])"},
      {"avatar_pilot#1", "/customization/avatars/items/avatar_pilot/isNew", "true"},
      {"frame_gold#1", "/customization/frames/items/frame_gold/isNew", "true"},
      {"SubsDay#2", "/subscription/endTime", "4102617600000"},
      {"usa_tank_winter#1", "/inventory/cards/usa_tank/skin", "usa_tank_winter"},
      {"ThreeBridges,avatar_pilot,frame_gold,usa_tank_winter,PassPremium,event_pass_season,growthfund_USA", "/x", "",
       ""},
  };
  // Gives the rows the things they need and the game doesn't have. An entry of "list" brings at
  // least 2 tickets, so list#3 is reported as 6, while "box" is opened twice and reported as two
  // items.
  auto more = nlohmann::json::parse(R"({"itemsLists": {"list": {"items": [{"id": "CosmeticsTickets", "min": 2}]}},
    "lootboxes": {"box": {"leagueRewards": {"0": "SpecialTickets"}}},
    "events": {"season": {"type": "Sprint", "lifeTime": 86400000}},
    "sprintEvents": {"season": {"isSeason": true, "maxProgress": 50}}})");
  // Each reward becomes a one-time reward whose id is its own text. The rows can thus be asked for
  // by that text, and the backend remembers by it what was given.
  for (const auto& one : cases) more["oneTimeRewards"][one.reward]["reward"] = one.reward;
  const auto content = ContentWith(more.dump());

  const auto credentials = New<MemoryCredentials>();
  for (const bool isRestarted : {false, true}) {
    Backend backend({.players = folder.Path() / "players", .content = content});
    const Client client(backend, backend.WebPort(), folder.Path() / "device", credentials);
    if (!isRestarted) {
      // This takes the client's configuration, which has the event of the extra file. The
      // fixture's own was loaded from the unchanged content and doesn't know it.
      backend.EditProfile(MetaServer::Profile()->Id(), [config = MetaServer::Config()](Profile& profile) {
        InGameEventsOps::ActivateEventById("season", profile, *config);
        profile.subscription->endTime = 4'102'444'800'000;
      });
    }
    for (const auto& [reward, path, value, reported] : cases) {
      SCOPED_TRACE(reward);
      EXPECT_EQ(TokensOf(Finish(MetaServer::AddOneTimeReward(reward, {}))), isRestarted ? "" : reported);
      EXPECT_EQ(ValueAt(path, *MetaServer::Profile()), value);
    }
  }
}

// The client proposes an offer with a reward of its own making. The backend may take the choice
// from it, but the product and the contents come from the configuration: the product appears
// although it wasn't sent, and the thousand lootboxes don't.
TEST_F(BackendTest, AnOfferHoldsWhatTheConfigurationSaysWhateverAClientSends) {
  const Backend backend({.players = folder.Path() / "players"});
  const Client client(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  protomodel::shop::OffersCollection chosen;
  auto& offer = chosen.activeOffers.emplace_back().Set();
  offer.id = "starter";
  offer.reward = "lootbox_large#1000";
  client.Ask(calls::UpdateOfferCollection, chosen);
  const auto taken = client.Ask(calls::GetProfile)->profile->offersCollection->activeOffers;
  ASSERT_EQ(taken.size(), 1u);
  EXPECT_EQ(taken[0]->productId, "starter_pack");
  EXPECT_THAT(std::string(taken[0]->reward), Not(HasSubstr("1000")));
  // The offer costs money, and this call has no receipt.
  EXPECT_EQ(client.Ask(calls::PurchaseOffer, "starter", "", "", {})->result,
            rpc::PurchaseOfferResponse::Result::FailedToValidate);
}

// The order is JSON inside a string, inside more JSON inside a string, as two layers have to be
// unpacked to reach it. The order's id is new on each call, so two receipts for one product are
// two payments, while the same text sent twice is one.
std::string ReceiptFor(std::string_view productId) {
  const auto order = nlohmann::json{{"orderId", NewGuid()}, {"productId", productId}}.dump();
  return nlohmann::json{{"Payload", nlohmann::json{{"json", order}}.dump()}}.dump();
}

// Its price goes by what he has spent.
TEST_F(BackendTest, WhoPaysForAnOfferLateGetsWhatHeHasPaidFor) {
  // The same receipt's product has to bring the same goods whether the account has spent nothing
  // or 500 by the time it arrives. What was paid decides, and not the offer that would be made to
  // the player now.
  Backend backend({.players = folder.Path() / "players", .newPlayers = "veteran"});
  const Client client(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  const auto coins = [] {
    return Finish(MetaServer::GetProfile())->GetCurrencyAmount(protomodel::common::CurrencyId::Coins);
  };
  std::vector<std::int64_t> gains;
  for (const double spent : {0, 500}) {
    backend.EditProfile(MetaServer::Profile()->Id(), [&](Profile& profile) {
      profile.gameInfo->priceOfPurchases = spent;
      // Takes the offers away as well, so the payment comes for one that isn't in the profile any
      // more.
      profile.offersCollection = {};
    });
    // The coins are read from the backend each time, because the edit has changed the account and
    // the purchase is answered with another profile.
    const auto before = coins();
    EXPECT_EQ(client.Ask(calls::PurchaseOffer, "supplies", "supplies", ReceiptFor("supplies_small"), {})->result,
              rpc::PurchaseOfferResponse::Result::Success);
    gains.push_back(coins() - before);
  }
  EXPECT_GT(gains.front(), 0);
  EXPECT_EQ(gains.front(), gains.back());
}

// Goods, product and kind of price are made to disagree one after another, and each payment has to
// be refused before anything is used up. The last part turns this round: a payment that has been
// applied stays so, even for things that no longer exist.
TEST_F(BackendTest, NobodyPaysForWhatIsGone) {
  Backend backend({.players = folder.Path() / "players", .newPlayers = "veteran"});
  const Client client(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  std::string offer, sold;
  // The rewards name a card that isn't in the configuration. One daily item gets such a reward and
  // another a product for money; of the two special offers one is paid with a receipt and the
  // other with the game's currency.
  backend.EditProfile(MetaServer::Profile()->Id(), [&](Profile& profile) {
    offer = profile.dailyOffers->items[1]->id;
    profile.dailyOffers->items[1]->reward = "usa_gone#8";
    sold = profile.dailyOffers->items[2]->id;
    profile.dailyOffers->items[2]->productId = "tank_pack";
    for (const auto* const id : {"tank", "officer"}) {
      auto& special = profile.offersCollection.Set().activeOffers.emplace_back().Set();
      special.id = id;
      special.reward = "usa_gone#8";
      special.productId = id == std::string("tank") ? "tank_pack" : "";
      special.lifetime = -1;
    }
  });
  EXPECT_EQ(client.Ask(calls::Purchase, offer, "", 1, {})->result, rpc::PurchaseResponse::Result::NotAvailable);
  for (const auto* const id : {"tank", "officer"})
    EXPECT_EQ(client.Ask(calls::PurchaseOffer, id, "", ReceiptFor("tank_pack"), {})->result,
              rpc::PurchaseOfferResponse::Result::NotAvailable)
        << id;

  // Others cost another product by now.
  const auto other = ReceiptFor("battle_pass");
  EXPECT_EQ(client.Ask(calls::Purchase, "tokens_1", other, 0, {})->result, rpc::PurchaseResponse::Result::NotAvailable);
  EXPECT_EQ(client.Ask(calls::PurchaseOffer, "starter", "", other, {})->result,
            rpc::PurchaseOfferResponse::Result::NotAvailable);
  EXPECT_EQ(client.Ask(calls::PurchaseGrowthFund, "USA", other, {})->result,
            rpc::PurchaseGrowthFundResponse::Result::WrongProduct);
  EXPECT_EQ(client.Ask(calls::PurchaseEventPass, "sprint_victory", other, {})->result,
            rpc::PurchaseEventPassResponse::Result::PassUnavailable);

  // And others cost the game's own currency.
  backend.EditProfile(MetaServer::Profile()->Id(), [&](Profile& profile) {
    // The goods are in order now, so what is refused below is the receipt: these things cost
    // currency, and money taken for them would be lost to the player.
    offer = profile.dailyOffers->items[3]->id;
    profile.offersCollection->activeOffers.back()->reward = "Coins#1";
  });
  EXPECT_EQ(client.Ask(calls::Purchase, offer, other, 1, {})->result, rpc::PurchaseResponse::Result::NotAvailable);
  EXPECT_EQ(client.Ask(calls::PurchaseOffer, "officer", "", other, {})->result,
            rpc::PurchaseOfferResponse::Result::NotAvailable);

  // What he has got for his money he keeps, though it has gone since.
  const auto receipt = ReceiptFor("tank_pack");
  // The same receipt brings the goods once and is then recognized. The calls for a fund and a pass
  // named "gone" show that the receipt is looked at before the thing, as they are told the same
  // and not that there is no such thing.
  for (const auto result : {rpc::PurchaseResponse::Result::Success, rpc::PurchaseResponse::Result::AlreadyApplied})
    EXPECT_EQ(client.Ask(calls::Purchase, sold, receipt, 1, {})->result, result);
  EXPECT_EQ(client.Ask(calls::PurchaseGrowthFund, "gone", receipt, {})->result,
            rpc::PurchaseGrowthFundResponse::Result::AlreadyApplied);
  EXPECT_EQ(client.Ask(calls::PurchaseEventPass, "gone", receipt, {})->result,
            rpc::PurchaseEventPassResponse::Result::AlreadyApplied);
}

// A parcel with nothing but unknown goods can't be opened and stays in the mailbox. As soon as one
// of its goods is known, that is handed over and the parcel goes, so an unknown one doesn't hold
// the rest back.
TEST_F(BackendTest, AGiftWaitsForGoodsThatAreGone) {
  using Result = rpc::MarkMailAsReadResponse::Result;
  Backend backend({.players = folder.Path() / "players"});
  const Client client(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  // Both parcels have the same id, so the second replaces the one that the first round has left.
  const auto send = [&](const char* items) {
    backend.EditProfile(MetaServer::Profile()->Id(), [&](Profile& profile) {
      auto& parcel = profile.mailbox.Set().new_["gift"].Set();
      parcel.id = "gift";
      parcel.items = items;
    });
  };
  for (const auto& [items, result] :
       {std::pair("usa_gone#8", Result::Failed), {"usa_gone#8,Coins#5", Result::Success}}) {
    send(items);
    const auto answer = client.Ask(calls::MarkMailAsRead, "gift");
    EXPECT_EQ(answer->result, result) << items;
    EXPECT_EQ(answer->profile->mailbox->new_.Find("gift") != nullptr, result == Result::Failed) << items;
  }
}

// The client names the part of the offer that it buys. An empty name, an unknown one or the part
// of another offer must not change the price, which is 300 tokens: 299 are one too few.
TEST_F(BackendTest, AnOfferHasItsPriceWhicheverPartIsNamed) {
  Backend backend({.players = folder.Path() / "players"});
  const Client client(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  using Result = rpc::PurchaseOfferResponse::Result;
  for (const auto* const part : {"", "gone", "starter_pack", "officer_pack"}) {
    for (const int tokens : {299, 300}) {
      backend.EditProfile(MetaServer::Profile()->Id(), [&](Profile& profile) {
        profile.currencies[protomodel::common::CurrencyId::Tokens] = tokens;
        // A purchase counts against the offer, so the count and the list are put back before each
        // attempt. Otherwise the second success would already fail for another reason.
        profile.purchasedOfferAmountById.Clear();
        auto& offers = profile.offersCollection.Set().activeOffers;
        offers.clear();
        offers.emplace_back().Set().id = "officer";
        offers.back()->lifetime = -1;
        offers.back()->reward = "Coins#1";
      });
      EXPECT_EQ(client.Ask(calls::PurchaseOffer, "officer", part, "", {})->result,
                tokens == 300 ? Result::Success : Result::NotEnoughResources)
          << part;
    }
  }
}

// The clock of clients and backend, which goes on by itself and which a test moves ahead while they run.
class ClockAhead {
 public:
  // The function refers to this object, so the object must outlast whatever reads the clock. Tests
  // declare it before the backend, and the backend's threads have ended when it goes.
  ClockAhead() {
    DeviceClock::Replace([this] { return DeviceClock::UtcNow() + std::chrono::milliseconds(_ahead.load()); });
  }
  ClockAhead(const ClockAhead&) = delete;
  ~ClockAhead() { DeviceClock::Replace({}); }

  // Adds the distance from the present time, which includes earlier moves. At 1000 a move to 5000
  // adds 4000, and the clock runs on from there. It also goes back when the target is earlier.
  void MoveTo(std::int64_t time) { _ahead += time - protomodel::DeviceNow(); }
  void Move(std::chrono::milliseconds time) { _ahead += time.count(); }

 private:
  // Atomic, since the backend's threads read the clock while the test moves it.
  std::atomic<std::int64_t> _ahead = 0;
};

// A surrender within the first minute brings neither reward nor progress in quests, while a defeat
// of the same length does. The second part closes the game instead of surrendering, which must not
// pay either.
TEST_F(BackendTest, OnlyWhoHasFoughtIsPaidForGivingUp) {
  ClockAhead clock;
  // Moves to the start of the next day, so that the hours added below stay within one day. A new
  // day would draw other quests, and the comparison of quests before and after would fail.
  clock.MoveTo((protomodel::DeviceNow() / protomodel::kDay + 1) * protomodel::kDay);  // far from the next midnight
  Backend backend({.players = folder.Path() / "players"});
  const auto credentials = New<MemoryCredentials>();
  const Client client(backend, backend.WebPort(), folder.Path(), credentials);
  protomodel::requests::MatchState state;
  state.battleMode = protomodel::requests::BattleMode::PvpMode1X1;
  protomodel::requests::MatchStatistics statistics;
  statistics.createdUnitsById[IdHash("usa_infantry")] = 1;
  statistics.createdUnitsAmount = statistics.createdBuildingAmount = statistics.killedUnitsAmount = 1;
  statistics.skillActivatedCount = statistics.strategicPointsCapturedAmount = 1;
  const std::string pay = "Coins#30,PassPoints#10,mp_usa_infantry#1";
  const auto quests = [] { return ToJson(MetaServer::Profile()->dailyQuestsSession.OrEmpty()); };
  // The same minute is unpaid as a surrender and paid as a defeat, and after two minutes a
  // surrender is paid as well. So it takes both a short battle and a surrender to lose the reward.
  const struct {
    int minutes;
    bool isSurrender;
    std::string items;
  } cases[] = {{1, true, ""}, {1, false, pay}, {2, true, pay}};
  for (const auto& [minutes, isSurrender, items] : cases) {
    EXPECT_TRUE(Finish(MetaServer::BeginMatch(state, {})));
    clock.Move(std::chrono::minutes(minutes));
    state.surrender = isSurrender;
    const auto before = quests();
    EXPECT_EQ(TokensOf(Finish(MetaServer::LoseMatch(statistics, state)).items), items) << minutes;
    // Quests go along with the reward: they are unchanged exactly in the case that brings no
    // items.
    EXPECT_EQ(quests() == before, items.empty()) << minutes;
  }

  // Nor does it pay to close the game at once and to come back later.
  EXPECT_TRUE(Finish(MetaServer::BeginMatch(state, {})));
  const std::string id = MetaServer::Profile()->Id();
  client.Get<ServiceManager>()->Disconnect(true);
  // The backend notices the end of a line on its own thread. The clock must not move before that,
  // or the hour would pass while the player still counts as present.
  EXPECT_TRUE(WaitFor([&] { return !backend.IsConnected(id); }));
  clock.Move(std::chrono::hours(1));
  {
    // This game is started and closed again at once, since the device ends with its block. The
    // login alone must not make the time that has passed count as fighting.
    const Device closedAtOnce(backend, backend.WebPort(), folder.Path() / "closed", credentials);
    EXPECT_TRUE(Finish(closedAtOnce.Get<ServiceManager>()->ConnectImmediate()).response);
  }
  EXPECT_TRUE(WaitFor([&] { return !backend.IsConnected(id); }));
  clock.Move(std::chrono::hours(1));
  const Device again(backend, backend.WebPort(), folder.Path() / "again", credentials);
  EXPECT_TRUE(Finish(again.Get<ServiceManager>()->ConnectImmediate()).response);
  // Reporting that the player is in the menu is what ends the battle that he has left. It is
  // completed by then but has no rewards.
  again.Ask(calls::ChangePlayerStatus, protomodel::player::PlayerStatus::Online);
  const auto battle = again.Ask(calls::GetProfile)->profile->gameInfo->lastBattle;
  EXPECT_TRUE(battle->completed);
  EXPECT_TRUE(battle->rewards.empty());
}

// Until the player has signed in for a second time, a game that is closed, a lost line and another device look the
// same.
TEST_F(BackendTest, WhoeverClosesTheGameInItsFirstSessionReadsThatHeHasLost) {
  Backend backend({.players = folder.Path() / "players"});
  // In the first round the line is closed before the other device logs in; in the second the first
  // device is still connected. A battle counts as left in the first case, and the mail tells the
  // player so.
  for (const bool isClosed : {true, false}) {
    const auto credentials = New<MemoryCredentials>();
    const Client client(backend, backend.WebPort(), folder.Path() / std::to_string(isClosed), credentials);
    const std::string id = MetaServer::Profile()->Id();
    const auto match = MessageFrom<protomodel::requests::MatchState>(R"({"battleMode": "PvpMode1X1"})");
    EXPECT_TRUE(Finish(MetaServer::BeginMatch(match, {})));
    // Stands in for the relay, which tells the backend that the player has really been in a
    // battle.
    backend.NoteBattle(id, "", true);
    if (isClosed) client.Get<ServiceManager>()->Disconnect(true);
    // Without this wait the other login could come first, and the backend would see a change of
    // device instead of a closed game.
    if (isClosed) EXPECT_TRUE(WaitFor([&] { return !backend.IsConnected(id); }));

    const Device other(backend, backend.WebPort(), folder.Path() / "other", credentials);
    EXPECT_TRUE(Finish(other.Get<ServiceManager>()->ConnectImmediate()).response);
    other.Ask(calls::ChangePlayerStatus, protomodel::player::PlayerStatus::Online);
    const auto profile = other.Ask(calls::GetProfile)->profile;
    EXPECT_EQ(profile->gameInfo->lastBattle->completed, isClosed);
    EXPECT_EQ(profile->mailbox.OrEmpty().new_.Find("left_battle") != nullptr, isClosed);
  }
}

// A veteran's device and the backend, which both end and start again with what they have kept.
class RestartTest : public BackendTest {
 protected:
  // The client goes first, then the backend is told that the games have ended, and then it ends
  // itself. Tests in which the backend stops under its players reset it directly and leave the
  // middle step out. That is also why it may be gone already here.
  void Stop() {
    client.reset();
    if (backend) backend->ForgetClients();
    backend.reset();
  }
  void Start() {
    // The old backend must have written its accounts before the next one reads them. The kind of
    // new player matters at the first start alone, as the credentials lead to the same account
    // afterwards.
    Stop();
    backend.emplace(Backend::Options{.players = players, .newPlayers = "veteran"});
    client.emplace(*backend, backend->WebPort(), folder.Path() / "device", credentials);
  }

  const std::filesystem::path players = folder.Path() / "players";
  const std::shared_ptr<MemoryCredentials> credentials = New<MemoryCredentials>();
  // Declared before the backend and the client, and so destroyed after them: both read this clock
  // until they end.
  ClockAhead clock;
  std::optional<Backend> backend;
  std::optional<Client> client;
};

// The client confirms what has been applied, and the store keeps the money for it.
TEST_F(BackendTest, APaymentForSomethingThatIsOwnedIsNotTaken) {
  Backend backend({.players = folder.Path() / "players", .newPlayers = "veteran"});
  const Client client(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  backend.EditProfile(MetaServer::Profile()->Id(), [config = MetaServer::Config()](Profile& profile) {
    // A veteran may have this event already, and it mustn't be activated twice.
    if (!FindById("sprint_victory", profile.eventsCollection.Set().activeEvents))
      InGameEventsOps::ActivateEventById("sprint_victory", profile, *config);
  });
  const struct {
    std::string productId;
    std::function<Task<Purchased>(std::string receipt)> buy;
  } sales[] = {
      {"battle_pass",
       [](auto receipt) {
         return MetaServer::PurchaseBattlePass(MetaServer::Profile()->battlePass->id, "battle_pass", receipt);
       }},
      {"event_pass", [](auto receipt) { return MetaServer::PurchaseEventPass("sprint_victory", receipt); }},
      {"fund_usa", [](auto receipt) { return MetaServer::PurchaseGrowthFund("USA", receipt); }},
  };
  for (const auto& [productId, buy] : sales) {
    const auto receipt = ReceiptFor(productId);
    EXPECT_EQ(Finish(buy(receipt)).result, PurchaseResult::Success) << productId;
    EXPECT_EQ(Finish(buy(ReceiptFor(productId))).result, PurchaseResult::Failed) << productId;
    EXPECT_EQ(Finish(buy(receipt)).result, PurchaseResult::AlreadyApplied) << productId;
  }
}

// Each of the three passes can be bought directly or as a part of an offer, in two seasons and
// with or without a skin that one of them includes. Both ways must leave the same profile.
TEST_F(BackendTest, APassBringsTheSeasonsGoodsAtEveryPrice) {
  ClockAhead clock;
  for (int season = 0; season < 2; ++season) {
    Backend backend({.players = folder.Path() / "players", .newPlayers = "veteran"});
    const Client client(backend, backend.WebPort(), folder.Path() / std::to_string(season), New<MemoryCredentials>());
    // A copy of the whole profile, which is put back before each purchase. The twelve purchases of
    // a season thus begin alike and can be compared.
    const auto untouched = *MetaServer::Profile();
    const auto pass = BattlePassOps::GetConfig(*MetaServer::Config(), untouched.battlePass->id);
    const auto buy = [&](const std::string& productId) {
      return ToString(client.Ask(calls::PurchaseBattlePass, pass->id, productId, ReceiptFor(productId), {})->result);
    };
    const auto buyOffer = [&](const std::string& part) {
      const auto receipt = ReceiptFor(config.subOffers.At(part)->productId);
      return ToString(client.Ask(calls::PurchaseOffer, "season", part, receipt, {})->result);
    };
    const std::pair<std::string, std::string> kinds[] = {{pass->productId, "season_normal"},
                                                         {pass->advProductId, "season_plus"},
                                                         {pass->superbProductId, "season_superb"}};
    const auto& coat = *config.unitSkins.At("usa_tank_winter");
    // Not both seasons need to have the skin in their rewards, so the expectations below ask the
    // configuration of the present one.
    const bool sellsCoat = std::string_view(pass->superbAdvReward).find("usa_tank_winter") != std::string_view::npos;
    for (const auto& [productId, part] : kinds) {
      // Indexed by the flag itself, with 0 for a player without the skin and 1 for one who had it.
      std::int64_t purses[2] = {};  // by whether the coat was owned before
      for (const bool ownsCoat : {false, true}) {
        SCOPED_TRACE(Format("{0} {1} {2}", pass->id, part, ownsCoat));
        std::set<std::string> gains;
        for (const bool isOffer : {false, true}) {
          backend.EditProfile(untouched.Id(), [&](Profile& profile) {
            profile = untouched;
            if (ownsCoat) Grant("usa_tank_winter", config, profile);
          });
          EXPECT_EQ(isOffer ? buyOffer(part) : buy(productId), "Success");
          const auto profile = *client.Ask(calls::GetProfile)->profile;
          EXPECT_EQ(profile.battlePass->level - untouched.battlePass->level,
                    part == "season_normal" ? 0 : pass->advLevels);
          EXPECT_EQ(UnitSkins::HasSkinInProfile("usa_tank_winter", profile, config),
                    ownsCoat || (sellsCoat && part == "season_superb"));
          purses[ownsCoat] = profile.GetCurrencyAmount(coat.currencyId);
          // Currencies, skins and the pass are joined to one text. As a set keeps equal texts
          // once, a size of 1 says that both ways have brought the same.
          gains.insert(ValueAt("/currencies", profile) + ValueAt("/inventory/unitSkins", profile) +
                       ValueAt("/battlePass", profile));
          // After either way of buying, both ways are closed, each with the refusal of its own
          // call.
          EXPECT_EQ(buyOffer(part), "NotAvailable");
          EXPECT_EQ(buy(productId), "Failed");
        }
        EXPECT_EQ(gains.size(), 1u) << Join(std::vector(gains.begin(), gains.end()), "\n");
      }
      // Whoever owns the skin gets its price in currency instead. The two purses differ by exactly
      // that amount where the skin is part of the pass, and by nothing elsewhere.
      EXPECT_EQ(purses[1] - purses[0], sellsCoat && part == "season_superb" ? coat.priceAmount : 0) << part;
    }
    // One second after the end of this season the next backend and its new player are in the
    // following one.
    clock.MoveTo(pass->endTime + 1000);
  }
}

// The player has a single ticket. The first match takes it, the next one needs an ad, and ads are
// limited to a number per day.
TEST_F(BackendTest, ARankedMatchCostsATicketAndItsRewardCanBeTripled) {
  Backend backend({.players = folder.Path() / "players", .newPlayers = "climber"});
  const Client client(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  const auto at = [](const std::string& path) { return ValueAt(path, *MetaServer::Profile()); };
  backend.EditProfile(MetaServer::Profile()->Id(), [](Profile& profile) {
    profile.currencies[protomodel::common::CurrencyId::StandardTickets] = 1;
  });
  auto state =
      MessageFrom<protomodel::requests::MatchState>(R"({"battleMode": "RankedMatches", "opponentRating": 195})");
  EXPECT_TRUE(Finish(MetaServer::BeginMatch(state, {})));
  // Asked directly and not by MetaServer, since the result of the backend's own check is wanted
  // here.
  EXPECT_EQ(client.Ask(calls::BeginMatch, state)->result, rpc::BeginMatchResponse::Result::NotEnoughTickets);
  using SearchResult = rpc::StartSoloGameSearchingResponse::Result;
  const auto search = [&](bool isAdWatched) {
    return client.Ask(calls::StartSoloGameSearching, "", state.battleMode, isAdWatched, {})->result;
  };
  EXPECT_EQ(search(false), SearchResult::NotEnoughTickets);
  EXPECT_EQ(search(true), SearchResult::Success);
  state.adsWatched = true;
  EXPECT_TRUE(Finish(MetaServer::BeginMatch(state, {})));

  EXPECT_EQ(Finish(MetaServer::WinMatch({}, state, false, 1)).playerRatingDelta, 16);
  // The victory has also moved the player into another league and to another level of the pass.
  // The road's reward for a rating of 200, collected below, depends on it as well.
  EXPECT_EQ(at("/highestLeague") + " " + at("/battlePass/level"), "1 3");
  EXPECT_EQ(TokensOf(Finish(MetaServer::DoubleMatchReward(state)).items), "Coins#300");
  // The extra reward is bound to the match, so naming the same match again brings nothing.
  EXPECT_TRUE(client.Ask(calls::DoubleMatchReward, at("/gameInfo/lastBattle/matchId"), state)->addedItems.empty());
  EXPECT_EQ(TokensOf(Finish(MetaServer::CollectRatingReward("road_200")).items), "ThreeBridges#1");

  // Counts from 1 because the search and the match above have used one ad together. A search alone
  // uses none up: it is the match that counts.
  for (int used = 1; used < config.common->freeTicketsPerDay; ++used) {
    EXPECT_EQ(search(true), SearchResult::Success);
    ASSERT_TRUE(Finish(MetaServer::BeginMatch(state, {})));
  }
  EXPECT_EQ(search(true), SearchResult::AdsLimitReached);
  EXPECT_EQ(client.Ask(calls::BeginMatch, state)->result, rpc::BeginMatchResponse::Result::AdsLimitReached);
}

// Prepares a profile in which many kinds of rewards are waiting and takes each twice. The first
// time brings exactly the listed items; the second time brings nothing and leaves the currencies
// as they are.
TEST_F(BackendTest, WhatWaitsForAReturningPlayerIsTakenOnce) {
  ClockAhead clock;
  constexpr int kDaysOfSeason = 10;  // He has been away for 8 days, and the other season has other quests.
  clock.MoveTo(config.battlePasses.At("winter")->startTime + kDaysOfSeason * protomodel::kDay);
  Backend backend({.players = folder.Path() / "players", .newPlayers = "returning"});
  const Client client(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  backend.EditProfile(MetaServer::Profile()->Id(), [this](Profile& profile) {
    InGameEventsOps::ActivateEventById("sprint_victory", profile, config);
    const auto victory = MessageFrom<protomodel::requests::MatchStatistics>(
        R"({"won": true, "createdUnitsAmount": 100, "killedUnitsAmount": 15})");
    const auto state = MessageFrom<protomodel::requests::MatchState>(R"({"battleMode": "PvpMode1X1"})");
    // Three victories go straight through the rules that count quests and events, without matches
    // that would pay coins of their own.
    for (int i = 0; i < 3; ++i) ServerNeedSender::ProcessEndMatchEvents(victory, state, profile, config);
    profile.leagues->collectedRatingRewards.clear();
    // Both nations have the level that the step needs, but one fund is paid for. What is refused
    // for the USA is thus refused for the payment and not for the progress.
    for (const auto nation : {protomodel::cards::Nation::Germany, protomodel::cards::Nation::USA})
      profile.inventory->progress.Set().levelByNation[nation] = 2;
    profile.growthFunds["Germany"].Set().isPremium = true;
  });
  // Brings the fund's result into the type that the table uses. The names are taken by value
  // because a coroutine can go on after the call's own arguments are gone.
  const auto fromFund = [](std::string step, std::string fund = "Germany") -> Task<Rewards<bool>> {
    const auto taken = co_await MetaServer::CollectGrowthFundReward(fund, step, true);
    co_return {.items = taken.items};
  };
  // The order matters: a single step of the sprint and of the pass is taken before all of them, so
  // the later lines show what is left and not the whole sum.
  const std::pair<std::function<Task<Rewards<bool>>()>, std::string> takings[] = {
      {[&] { return fromFund("20"); }, "Tokens#20"},
      {[&] { return fromFund("30"); }, ""},         // not reached yet
      {[&] { return fromFund("20", "USA"); }, ""},  // not paid for
      {[] { return MetaServer::CollectRatingReward("road_100"); }, "usa_scout_car#5,germany_scout_car#5"},
      {[] { return MetaServer::MarkMailAsRead("welcome_back"); }, "Coins#500,Tokens#25"},
      {[] { return MetaServer::EmptyTheHornOfPlenty(true); }, "Coins#400"},
      {[] { return MetaServer::CollectDailyReward(); }, "Coins#100"},
      {[] { return MetaServer::TakeMarathonQuestReward(3, "win_3"); }, "Coins#200"},
      {[] { return MetaServer::TakeMarathonDayReward(3); }, ""},  // its other quests wait
      {[] { return MetaServer::TakeSprintReward("sprint_victory", 10, 0, false); }, "Coins#50"},
      {[] { return MetaServer::TakeAllSprintRewards("sprint_victory", 0); }, "Coins#125"},
      {[] { return MetaServer::TakeWeeklyQuestReward(0, "win_3"); }, "PassPoints#100"},
      {[] { return MetaServer::TakeBattlePassReward(2, false); }, "Coins#100"},
      {[] { return MetaServer::TakeAllBattlePassRewards(); }, "Coins#50,SkillPoints#20"},
  };
  for (const auto& [take, items] : takings) {
    EXPECT_EQ(TokensOf(Finish(take()).items), items);
    const auto currencies = ValueAt("/currencies", *MetaServer::Profile());
    EXPECT_EQ(TokensOf(Finish(take()).items), "") << items;
    // The profile is fetched anew, so that this compares what the backend has and not just what
    // the client was last told.
    EXPECT_EQ(ValueAt("/currencies", *Finish(MetaServer::GetProfile())), currencies) << items;
  }
}

// Tokens gather slowly beside the coins. If each taking dropped the fraction that has gathered so
// far, a player who looks often would get none: neither half a token nor nine tenths of one is a
// whole.
TEST_F(BackendTest, ASubscribersTokensGatherHoweverOftenHeTakesTheCoins) {
  ClockAhead clock;
  Backend backend({.players = folder.Path() / "players", .newPlayers = "veteran"});
  const Client client(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  backend.EditProfile(MetaServer::Profile()->Id(), [](Profile& profile) {
    profile.subscription.Set().endTime = protomodel::DeviceNow() + protomodel::kDay;
    // Both times of the last taking are set to now, so that the count begins empty.
    auto& horn = profile.inventory->hornOfPlenty.Set();
    horn.refreshed = horn.refreshedSubscriptionBonus = protomodel::DeviceNow();
  });
  const auto period = std::chrono::minutes(config.common->hornOfPlentyFillingMinutes);
  for (const int takings : {20, 11}) {  // Half a token has gathered each time, or nearly a whole one.
    std::int64_t tokens = 0;
    for (int i = 0; i < takings; ++i) {
      // The takings share one filling period, so together they must bring the bonus of a whole
      // one. The division gives whole minutes, and the little that it drops stays within the
      // tolerance of one token.
      clock.Move(period / takings);
      for (const auto& item : Finish(MetaServer::EmptyTheHornOfPlenty(false)).items)
        if (item->Id == "Tokens") tokens += item->Amount;
    }
    EXPECT_NEAR(tokens, config.subscriptionSettings->hornOfPlentyBonusHard, 1) << takings;
  }
}

TEST_F(BackendTest, AFundIsEmptiedOfWhatThePlayerHasAlreadyToo) {
  // The one reward of this fund is a map that a new player owns. It brings him nothing, but has to
  // count as taken, or the fund would stay open for ever with a reward to collect.
  const auto content =
      ContentWith(R"({"growthFunds": {"maps": {"type": "Mastery", "rewards": {"1": {"basicReward": "Coastlane"}}}}})");
  const Backend backend({.players = folder.Path() / "players", .content = content});
  const Client client(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  using Result = rpc::CollectAllGrowthFundRewardsResponse::Result;
  // The first call empties the fund. The second finds nothing left to take without paying.
  for (const auto result : {Result::Success, Result::GrowthFundNotPurchased})
    EXPECT_EQ(client.Ask(calls::CollectAllGrowthFundRewards, "maps")->result, result);
}

TEST_F(BackendTest, EachOpeningCostsItsPriceAndTheGuaranteeComesOnTime) {
  using protomodel::common::CurrencyId;
  Backend backend({.players = folder.Path() / "players", .newPlayers = "veteran"});
  const Client client(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  backend.EditProfile(MetaServer::Profile()->Id(), [this](Profile& profile) {
    for (const auto* const event : {"draw_units", "gacha_supplies"})
      InGameEventsOps::ActivateEventById(event, profile, config);
  });
  const struct {
    // Each row opens ten at a time, for the price of all ten, and often enough for the guaranteed
    // prize to come due.
    std::function<Task<MetaServer::Openings>()> open;
    CurrencyId currency;
    int price, times;
  } cases[] = {
      {[] { return MetaServer::BuyDraw("draw_units", 10, false, 0); }, CurrencyId::Contracts, 10, 3},
      {[] { return MetaServer::BuyGacha("gacha_supplies", 10, 0); }, CurrencyId::Coins, 4000, 2},
  };
  for (const auto& [open, currency, price, times] : cases) {
    const auto prizes = [] {
      // Counts the level along with the shards, since the prize may arrive as a new card or as
      // shards of one that is owned. Either makes the sum grow.
      int amount = 0;
      for (const auto& [id, card] : MetaServer::Profile()->inventory->cards)
        if (id.ends_with("super_heavy_tank")) amount += card->shards + card->level;
      return amount;
    };
    const auto before = prizes();
    for (int i = 0; i < times; ++i) {
      const auto purse = MetaServer::Profile()->GetCurrencyAmount(currency);
      const auto openings = Finish(open());
      EXPECT_EQ(openings.items.size(), 10u);
      std::int64_t gained = 0;
      // An opening can bring back some of the currency that paid for it. With a price of 4000
      // coins and 500 won, the purse shrinks by 3500, and that is what is compared.
      for (const auto& items : openings.items)
        for (const auto& item : items)
          if (const auto* const money = item->As<CurrencyItem>(); money && money->currencyId == currency)
            gained += item->Amount;
      EXPECT_EQ(purse - MetaServer::Profile()->GetCurrencyAmount(currency), price - gained);
    }
    EXPECT_GT(prizes(), before);
  }
}

// Changes a valid set of decks in one way at a time. A shorter deck is accepted, but a card that
// isn't owned, a double card, an unknown building, a missing general or an index without a deck
// are refused.
TEST_F(BackendTest, DecksHoldOnlyWhatThePlayerOwns) {
  using protomodel::cards::Deck;
  using protomodel::cards::DeckSet;
  using Result = rpc::ChangeDeckSetResponse::Result;
  const Backend backend({.players = folder.Path() / "players"});
  const Client client(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  // This profile is kept for the whole test, so that each change starts from the original decks
  // and not from those that the first change has saved.
  const auto profile = MetaServer::Profile();
  const auto isMissing = [&](const auto& card) {
    return card.second->nation == profile->SelectedNation() && !profile->IsCardInInventory(card.first);
  };
  // A card of the player's own nation that he doesn't have. One of another nation might be refused
  // for its nation instead.
  const std::string missing = std::ranges::find_if(config.cards, isMissing)->first;
  const auto deckOf = [](DeckSet& decks) -> Deck& { return *decks.byNation.At(decks.selected)->byIndex.At(0); };

  const std::pair<std::function<void(DeckSet&)>, Result> changes[] = {
      {[&](DeckSet& decks) { deckOf(decks).cardIds.pop_back(); }, Result::Success},
      {[&](DeckSet& decks) { deckOf(decks).cardIds.back() = missing; }, Result::WrongDeck},
      {[&](DeckSet& decks) { deckOf(decks).cardIds.back() = deckOf(decks).cardIds.front(); }, Result::WrongDeck},
      {[&](DeckSet& decks) { deckOf(decks).buildingIds.emplace_back("no_such_building"); }, Result::WrongDeck},
      {[&](DeckSet& decks) { deckOf(decks).generalCardId = ""; }, Result::WrongDeck},
      {[](DeckSet& decks) { decks.byNation.At(decks.selected)->selectedIndex = 99; }, Result::NoSuchDeck},
      {[](DeckSet& decks) { decks.selected = {}; }, Result::NoSuchNation},
  };
  for (const auto& [change, result] : changes) {
    auto decks = *profile->inventory->deckSet;
    change(decks);
    EXPECT_EQ(client.Ask(calls::ChangeDeckSet, decks)->result, result);
    // The call for a single deck has to refuse the same decks. The other failures concern the
    // choice among decks, which that call doesn't have.
    if (result == Result::WrongDeck)
      EXPECT_EQ(client.Ask(calls::SetDeck, deckOf(decks), 0)->result, rpc::SetDeckResponse::Result::WrongDeck);
  }
}

TEST_F(BackendTest, ACardWearsOnlySkinsThatWereMadeForIt) {
  const Backend backend({.players = folder.Path() / "players", .newPlayers = "veteran"});
  const Client client(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  client.Ask(calls::BuyUnitSkin, "usa_infantry_winter");
  // The skin is owned in both rounds, so the tank is refused because of the card and not because
  // of the skin.
  for (const auto& [card, isTaken] : {std::pair("usa_tank", false), std::pair("usa_infantry", true)}) {
    const auto answer = client.Ask(calls::ApplyUnitSkin, "usa_infantry_winter", card);
    EXPECT_EQ(answer->result == rpc::ApplyUnitSkinResponse::Result::Success, isTaken) << card;
  }
}

TEST_F(BackendTest, WhoSearchesHasADeckToFightWith) {
  using protomodel::cards::Deck;
  using Result = rpc::StartSoloGameSearchingResponse::Result;
  Backend backend({.players = folder.Path() / "players"});
  const Client client(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  // An account can hold a deck that no client could save today. What is merely out of date doesn't
  // keep the player from searching, but without any cards he would have nothing to fight with.
  const std::tuple<const char*, void (*)(Deck&), Result> cases[] = {
      {"a card that is gone", [](Deck& deck) { deck.cardIds.emplace_back("gone"); }, Result::Success},
      {"an old deck without a general", [](Deck& deck) { deck.generalCardId = ""; }, Result::Success},
      {"no cards", [](Deck& deck) { deck.cardIds.clear(); }, Result::Failed},
  };
  for (const auto& [name, change, result] : cases) {
    backend.EditProfile(MetaServer::Profile()->Id(), [&](Profile& profile) { change(*profile.GetCurrentDeck()); });
    const auto answer =
        client.Ask(calls::StartSoloGameSearching, "", protomodel::requests::BattleMode::PvpMode1X1, false, {});
    EXPECT_EQ(answer->result, result) << name;
  }
}

TEST_F(BackendTest, ExchangesAndGeneralsCostWhatTheRulesSayOrNothing) {
  using protomodel::common::CurrencyId;
  const Backend backend({.players = folder.Path() / "players", .newPlayers = "veteran"});
  const Client client(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  // Coins, tokens, level and shards in one array, so that two states can be subtracted place by
  // place.
  const auto holdings = [&] {
    const auto profile = *client.Ask(calls::GetProfile)->profile;
    const auto& general = *profile.inventory->generals.At("usa_general_scout");
    return std::valarray<std::int64_t>{profile.GetCurrencyAmount(CurrencyId::Coins),
                                       profile.GetCurrencyAmount(CurrencyId::Tokens), general.level, general.shards};
  };
  // Returns a function that runs later, in the loop below. The amounts are copied into it, because
  // the parameters are gone by then, while the client lives as long as the test.
  const auto exchange = [&](CurrencyId from, CurrencyId to, int amount) {
    return [=, &client] { return ToString(client.Ask(calls::ExchangeCurrency, from, to, amount)->result); };
  };
  const auto promote = [&](int levels) {
    return
        [=, &client] { return ToString(client.Ask(calls::BatchLevelUpGeneral, "usa_general_scout", levels)->result); };
  };
  // A refused step has to leave all four holdings alone, which is why the change defaults to
  // zeros. In the first step 71 coins at 23 for a token would cost a little more than 3, and that
  // is rounded up to 4. Three levels are too many and none of them is given; two succeed and cost
  // 35 shards.
  const struct {
    std::function<std::string()> call;
    std::string result;
    std::vector<std::int64_t> change = {0, 0, 0, 0};
  } steps[] = {
      {exchange(CurrencyId::Tokens, CurrencyId::Coins, 71), "Success", {71, -4, 0, 0}},  // 23 for one in his league
      {exchange(CurrencyId::Tokens, CurrencyId::Coins, 9'000'000), "NotEnoughCurrency"},
      {exchange(CurrencyId::Coins, CurrencyId::Tokens, 1), "Failed"},
      {promote(3), "MaxLevelReached"},
      {promote(2), "Success", {0, 0, 2, -35}},
  };
  for (const auto& [call, result, change] : steps) {
    const auto before = holdings();
    EXPECT_EQ(call(), result);
    const std::valarray<std::int64_t> difference = holdings() - before;
    EXPECT_EQ(std::vector(begin(difference), end(difference)), change) << result;
  }
}

TEST_F(BackendTest, ASprintGivesWayToTheNextWithItsLastReward) {
  const auto content = ContentWith(R"({
    "events": {"first": {"type": "Sprint", "lifeTime": 86400000, "nextEventId": "second"},
               "second": {"type": "Sprint", "lifeTime": 86400000}},
    "sprintEvents": {"second": {}, "first": {"rewards": {"1": {"reward": "Coins#1"}, "2": {"reward": "Coins#2"}},
                                             "premiumRewards": {"2": {"reward": "Tokens#3"}}}}})");
  Backend backend({.players = folder.Path() / "players", .content = content});
  const Client client(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  // The sprint gets enough points for all three of its rewards and the paid part as well. It is
  // complete when the last of them is taken, whichever that is.
  backend.EditProfile(MetaServer::Profile()->Id(), [config = MetaServer::Config()](Profile& profile) {
    InGameEventsOps::ActivateEventById("first", profile, *config);
    auto& sprint = *profile.eventsCollection->activeEvents.front();
    sprint.progress = 2;
    sprint.isPremium = true;
  });
  using Result = protomodel::rpc::TakeSprintRewardResponse::Result;
  // The next sprint is known to the configuration but hasn't begun for this player.
  EXPECT_EQ(client.Ask(calls::TakeSprintReward, "second", 1, false)->result, Result::NoSuchEvent);
  // Each row tells what is taken and which sprint runs afterwards. The third taking is the last
  // that was open, so it starts the second sprint. The fourth repeats it and has to bring nothing,
  // although the named sprint is over.
  const struct {
    int points;
    bool isPremium;
    std::string items, running;
  } takings[] = {{2, false, "Coins#2", "first"},
                 {1, false, "Coins#1", "first"},
                 {2, true, "Tokens#3", "second"},
                 {2, true, "", "second"}};
  for (const auto& [points, isPremium, items, running] : takings) {
    const auto response = client.Ask(calls::TakeSprintReward, "first", points, isPremium);
    EXPECT_EQ(Join(std::vector<std::string>(response->addedItems.begin(), response->addedItems.end()), ","), items);
    EXPECT_EQ(ValueAt("/eventsCollection/activeEvents/0/id", *response->profile), running) << items;
    EXPECT_EQ(response->newEventActivated, items == "Tokens#3") << items;
  }
  EXPECT_EQ(client.Ask(calls::TakeSprintReward, "first", 1, false)->result, Result::SprintNotActive);
  // The finished sprint is noted, so that it isn't started for the player again.
  EXPECT_EQ(ValueAt("/eventsCollection/expiredEvents", *Finish(MetaServer::GetProfile())), R"(["first"])");
}

// The five sources give 1, 2, 4, 8 and 16 lootboxes, and each box is a point of the sprint. The
// sum of 31 shows that each source was counted once: 29 would mean that the pass's first block was
// left out, and 33 that it was counted twice.
TEST_F(BackendTest, ALootboxCountsOnceWhereverItComesFrom) {
  const auto content = ContentWith(R"({"events": {"boxes": {"type": "Sprint", "lifeTime": 86400000}},
    "sprintEvents": {"boxes": {"maxProgress": 999, "needs": {"open_box": {"points": 1}}}},
    "oneTimeRewards": {"gift": {"reward": "lootbox_small"}},
    "battlePasses": {"s": {"endTime": 4102444800000, "family": "season",
                           "blocks": {"1": {"reward": "lootbox_small#2"}, "2": {"reward": "lootbox_small#4"}}}}})");
  Backend backend({.players = folder.Path() / "players", .content = content});
  const Client client(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  backend.EditProfile(MetaServer::Profile()->Id(), [config = MetaServer::Config()](Profile& profile) {
    InGameEventsOps::ActivateEventById("boxes", profile, *config);
    // The pass, the weekly quest and the parcel are written into the profile ready to be taken, so
    // no match is needed that might bring points of its own.
    profile.battlePass = MessageFrom<protomodel::battlepass::BattlePass>(R"({"id": "s", "level": 2,
      "blocks": {"1": {}, "2": {}}, "weeks": {"0": {"quests": {"win_3": {"isComplete": true, "reward": "lootbox_small#8"}}}}})");
    profile.mailbox = MessageFrom<protomodel::player::mail::Mailbox>(
        R"({"new": {"m": {"id": "m", "items": "Coins#5,lootbox_small#16"}}})");
  });
  // In the second round everything has been taken, so the progress must still be 31.
  for (int round = 0; round < 2; ++round) {
    client.Ask(calls::OneTimeReward, "gift");
    client.Ask(calls::TakeBattlePassReward, 1, false);
    client.Ask(calls::TakeAllBattlePassRewards);
    client.Ask(calls::TakeWeeklyQuestReward, 0, "win_3");
    client.Ask(calls::MarkMailAsRead, "m");
    EXPECT_EQ(ValueAt("/eventsCollection/activeEvents/0/progress", *client.Ask(calls::GetProfile)->profile), "31");
  }
}

// The start of the day's quests is set to the beginning of 1970, so they are long out of date. The
// client then only runs frames, and the new quests have to reach it as a push.
TEST_F(BackendTest, ANewDayIsPushedToAPlayerWhoMakesNoCall) {
  Backend backend({.players = folder.Path() / "players"});
  const Client client(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  const auto drawn = [] { return MetaServer::Profile()->dailyQuestsSession->startTime; };
  const auto first = drawn();
  backend.EditProfile(MetaServer::Profile()->Id(), [](Profile& profile) { profile.dailyQuestsSession->startTime = 1; });
  EXPECT_TRUE(WaitFor([&] { return drawn() > first; }));
}

// One of them has seen yesterday's rules.
TEST_F(BackendTest, PlayersWithDifferentRulesDoNotMeet) {
  using protomodel::kDay;
  using protomodel::requests::BattleMode;
  ClockAhead clock;
  Backend backend({.players = folder.Path() / "players", .searchTime = {}});
  // The search must outlast the test, or the first player would get an opponent in the end merely
  // because his time was up.
  backend.SetLongestSearch(std::chrono::hours(24));
  const auto midnight = (protomodel::DeviceNow() / kDay + 1) * kDay;
  std::vector<std::unique_ptr<Device>> devices;
  std::vector<std::string> ids;
  // Sets the time, makes a new player with a device of his own and lets him search. The device of
  // the first player is the one that the global services know, and the number of players so far
  // names the folder.
  const auto search = [&](std::int64_t time) {
    clock.MoveTo(time);
    auto& device = devices.emplace_back(std::make_unique<Device>(
        backend, backend.WebPort(), folder.Path() / std::to_string(ids.size()), New<MemoryCredentials>(), ids.empty()));
    ids.push_back(Finish(device->Get<ServiceManager>()->ConnectImmediate()).response->playerId);
    EXPECT_EQ(device->Ask(calls::StartSoloGameSearching, "", BattleMode::WhatIf, false, {})->result,
              rpc::StartSoloGameSearchingResponse::Result::Success);
  };
  // The first player searches 5 seconds before midnight and the other two after it. Though he has
  // waited longest, the two that came later must be matched with each other, because the rules of
  // this mode change with the day.
  search(midnight - 5000);
  search(midnight + 1000);
  search(midnight + 2000);
  EXPECT_TRUE(WaitFor([&] { return !backend.IsSearching(ids[1]) && !backend.IsSearching(ids[2]); }));
  EXPECT_TRUE(backend.IsSearching(ids[0]));
}

// Buys something shortly before each kind of end, moves the clock across it and compares. Then the
// same account is away for a whole round of seasons, and at last the clock itself goes wrong and
// is put right.
TEST_F(RestartTest, WhatAPlayerHasOutlastsDaysWeeksAndSeasons) {
  using protomodel::kDay;
  const auto look = [&] { return *client->Ask(calls::GetProfile)->profile; };
  const auto season = [&] { return BattlePassOps::GetConfig(*MetaServer::Config(), look().battlePass->id); };
  // Buys the pass if it isn't owned, then one more level, and takes that level's paid reward. The
  // edit then uses up the day's free tickets and leaves 5 others, so that a new day can be seen by
  // the first and must not change the second.
  const auto buy = [&] {
    const auto& pass = *season();
    if (!look().battlePass->purchased) {
      const auto receipt = ReceiptFor(pass.productId);
      EXPECT_EQ(client->Ask(calls::PurchaseBattlePass, pass.id, pass.productId, receipt, {})->result,
                rpc::PurchaseBattlePassResponse::Result::Success);
    }
    EXPECT_EQ(client->Ask(calls::BuyBattlePassLevel, 1)->result, rpc::BuyBattlePassLevelResponse::Result::Success);
    client->Ask(calls::TakeBattlePassReward, look().battlePass->level, true);
    backend->EditProfile(look().Id(), [](Profile& profile) {
      profile.gameInfo->usedFreeTickets = MetaServer::Config()->common->freeTicketsPerDay;
      profile.currencies[protomodel::common::CurrencyId::StandardTickets] = 5;
    });
  };
  // The whole profile as text, for a comparison that misses nothing. Of the part with the login
  // count, just the time of the last change is put back.
  const auto owns = [&] {
    auto profile = look();
    const auto modified = profile.Modified();
    profile.info = {};  // Logins are counted there, but are no change.
    profile.info.Set().modified = modified;
    return protomodel::ToJson(profile);
  };
  // Asks the client's own rule with a profile that is fetched when it is needed, so that both
  // sides have to agree about the day.
  const auto hasFreeTickets = [&] {
    return protomodel::events::RankedMatchModel([&] { return std::make_shared<Profile>(look()); }, &MetaServer::Config,
                                                nullptr)
        .HasFreeTickets();
  };

  Start();
  const auto [first, last] = std::pair(season()->startTime, season()->endTime);
  // The next end of a period after now, with periods counted from the start of the season. Ten
  // days into it, with a length of 7 days, the result is day 14.
  const auto next = [&](std::int64_t length) {
    return first + ((protomodel::DeviceNow() - first) / length + 1) * length;
  };
  const struct {
    std::string name;
    std::int64_t end;
    bool isOfSeason;
  } ends[] = {{"a day's", next(kDay), false},
              {"a week's", next(7 * kDay), false},
              {"a season's", last, true},
              {"the next season's", last + 28 * kDay, true}};
  for (const auto& [name, end, isOfSeason] : ends) {
    SCOPED_TRACE(name);
    // The day's or week's end may be the season's end as well, and then the pass would change
    // where the row says that it doesn't. That moment is tested by the season's own row.
    if (end == last && !isOfSeason) continue;
    // The player logs in and buys a minute before the end. The clock then moves to a second after
    // it without a new login, so the backend has to notice by itself.
    clock.MoveTo(end - 60'000);
    Start();
    buy();
    EXPECT_FALSE(hasFreeTickets());
    const auto before = look();
    clock.MoveTo(end + 1000);
    const auto after = look();
    EXPECT_TRUE(hasFreeTickets());
    EXPECT_EQ(after.battlePass->id != before.battlePass->id, isOfSeason);
    EXPECT_EQ(after.battlePass->purchased, !isOfSeason);
    using enum protomodel::common::CurrencyId;
    EXPECT_EQ(after.currencies.Get(Coins) > before.currencies.Get(Coins), isOfSeason) << "what was reached is paid";
    EXPECT_EQ(after.currencies.Get(StandardTickets), 5) << "more than a day brings";

    buy();
    const auto owned = owns();
    // A new login and a new backend each read the account again. Neither may take the end that has
    // passed for a new one.
    client->Get<ServiceManager>()->Disconnect();
    EXPECT_EQ(owns(), owned);
    Start();
    EXPECT_EQ(owns(), owned);
  }
  // The two seasons take turns. A player who was away for a whole round begins the same one anew, also when his account
  // comes from an earlier version, which made no notes.
  for (const bool hasNotes : {true, false}) {
    const auto pass = *look().battlePass;
    EXPECT_TRUE(pass.purchased);
    Stop();
    // The account is changed between Stop and Start, because a running backend would write its own
    // state over the file.
    const auto account = players / (credentials->Get("PlayerIdLocal") + ".json");
    auto json = nlohmann::json::parse(ReadFile(account));
    if (!hasNotes) json.erase("notes");
    ReplaceFile(account, json.dump());
    // Two seasons of 28 days. Afterwards the pass has the same id as before, so the id alone can't
    // tell the backend that another season has begun.
    clock.Move(std::chrono::days(56));
    Start();
    EXPECT_EQ(look().battlePass->id, pass.id);
    EXPECT_FALSE(look().battlePass->purchased);
    buy();
  }
  // A clock that was only wrong for a while takes no pass that was bought, nor one that was begun anew and bought
  // again.
  for (const bool isRestarted : {false, true}) {
    SCOPED_TRACE(isRestarted);
    if (isRestarted) {
      // Raises the pass to its last level, which lets it be begun anew within the same season. The
      // second round thus has a pass that was bought twice.
      const int levels = static_cast<int>(season()->blocks.size()) - look().battlePass->level;
      if (levels > 0) client->Ask(calls::BuyBattlePassLevel, levels);
      EXPECT_EQ(client->Ask(calls::RefreshBattlePass)->result, rpc::RefreshBattlePassResponse::Result::Success);
      buy();
    }
    backend->EditProfile(look().Id(), [&](Profile& profile) {
      auto& events = profile.eventsCollection.Set().activeEvents;
      if (!FindById("sprint_victory", events)) InGameEventsOps::ActivateEventById("sprint_victory", profile, config);
      FindById("sprint_victory", events)->isPremium = true;
    });
    const auto pass = *look().battlePass;
    // The clock goes four weeks ahead and then back. Ahead, the passes look unpaid, as the season
    // and the event are others; when the time is right again, what was bought has to be there
    // again.
    for (const auto days : {28, -28}) {
      Stop();
      clock.Move(std::chrono::days(days));
      Start();
      EXPECT_EQ(look().battlePass->purchased, days < 0);
      const auto profile = look();
      const auto* const event = FindById("sprint_victory", profile.eventsCollection->activeEvents);
      ASSERT_TRUE(event);
      EXPECT_EQ(event->isPremium, days < 0);
    }
    EXPECT_EQ(look().battlePass->id, pass.id);
    EXPECT_EQ(look().battlePass->level, pass.level);
    // A reward that was taken before the clock went wrong must not be open again after the pass
    // has come back.
    const auto taken = client->Ask(calls::TakeBattlePassReward, pass.level, true)->result;
    EXPECT_NE(taken, rpc::TakeBattlePassRewardResponse::Result::Success);
  }
}

// Breaks Boris's line three times in each row: in a team, in a search and in a battle. What he
// keeps depends on how long he is away and on whether he comes back with the same game or a new
// one.
TEST_F(BackendTest, ABrokenLineCostsNothingForHalfAMinute) {
  using namespace std::chrono_literals;
  using protomodel::player::PlayerStatus;
  using protomodel::requests::BattleMode;
  ClockAhead clock;
  Backend backend({.players = folder.Path() / "players", .searchTime = {}});
  const Client anna(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  const auto credentials = New<MemoryCredentials>();
  std::optional<Device> boris;
  const auto logIn = [&] { return Finish(boris->Get<ServiceManager>()->ConnectImmediate()).response; };
  // A new device object with the same credentials is a game that was closed and started anew.
  // Logging in on the existing object is a line that has been mended.
  const auto start = [&] {
    boris.reset();
    boris.emplace(backend, backend.WebPort(), folder.Path() / "boris", credentials);
    return logIn();
  };
  const std::string annaId = MetaServer::Profile()->Id();
  const std::string borisId = start()->playerId;
  const auto status = [&] { return anna.Ask(calls::GetPlayerStatus, borisId)->status; };
  const auto invite = [&] { return ToString(anna.Ask(calls::SendTeamInvite, borisId, {})->result); };

  // The backend's limit is its default of 30 seconds, so 15 are forgiven and 31 are not. In the
  // second row the search has its own limit of 10 seconds, which ends it although the team stays.
  // A new start ends the search and the battle at once, but not the team.
  const struct {
    std::string name;
    std::chrono::seconds away, longestSearch;
    bool startsAnew, keepsTeam, keepsSearch;
    PlayerStatus meanwhile, after;
  } returns[] = {{"soon", 0s, 24h, false, true, true, PlayerStatus::Play_1x1, PlayerStatus::Play_1x1},
                 {"after the search", 15s, 10s, false, true, false, PlayerStatus::Play_1x1, PlayerStatus::Play_1x1},
                 {"too late", 31s, 24h, false, false, false, PlayerStatus::Offline, PlayerStatus::Play_1x1},
                 {"with a new start", 0s, 24h, true, true, false, PlayerStatus::Play_1x1, PlayerStatus::Online}};
  for (const auto& row : returns) {
    SCOPED_TRACE(row.name);
    backend.SetLongestSearch(row.longestSearch);
    // The time away counts from when the backend has noticed the break, so the clock waits for
    // that.
    const auto loseLine = [&] {
      boris->Get<ServiceManager>()->Disconnect(true);
      EXPECT_TRUE(WaitFor([&] { return !backend.IsConnected(borisId); }));
      clock.Move(row.away);
    };
    const auto comeBack = [&] { return row.startsAnew ? start() : logIn(); };

    boris->Ask(calls::DeclineTeamInvite, annaId);  // what came before his line broke
    boris->Ask(calls::SendTeamInvite, annaId, {});
    EXPECT_TRUE(anna.Ask(calls::ApplyTeamInvite, borisId, borisId, {})->lobby);
    loseLine();
    // Where the team is lost, this has to happen without Boris, during his absence. Where it is
    // kept there is nothing to wait for.
    EXPECT_TRUE(row.keepsTeam || WaitFor([&] { return !anna.Ask(calls::GetLobbyInfo)->lobby; }));
    EXPECT_EQ(static_cast<bool>(comeBack()->lobby), row.keepsTeam);
    // Takes the team apart, so that the searches below are those of single players.
    anna.Ask(calls::RemoveLobbyMember, annaId);

    const auto heard = New<Heard<MatchFoundInfo>>();
    const auto search = [&](const Device& device) {
      device.Ask(calls::StartSoloGameSearching, "", BattleMode::PvpMode1X1, false, {});
    };
    const auto isFound = [&] { return heard->Last<MatchFoundInfo>().has_value(); };
    search(*boris);
    loseLine();
    search(anna);
    // While Boris has no line he must not be given a match, since he couldn't be told of it.
    EXPECT_FALSE(WaitFor(isFound, 200ms));
    comeBack();
    // Where a match is expected there is a long limit for a busy machine. Where none may come, the
    // whole limit is spent waiting, so it is short.
    EXPECT_EQ(WaitFor(isFound, row.keepsSearch ? 5min : 200ms), row.keepsSearch);
    anna.Ask(calls::StopSoloGameSearching);

    boris->Ask(calls::BeginMatch, MessageFrom<protomodel::requests::MatchState>(R"({"battleMode": "PvpMode1X1"})"));
    loseLine();
    EXPECT_TRUE(WaitFor([&] { return status() == row.meanwhile; }));
    // A player whose line broke in a battle is still shown as fighting, and an invitation is
    // refused for that reason. After the limit he counts as offline.
    EXPECT_EQ(invite(), row.meanwhile == PlayerStatus::Offline ? "ReceiverOffline" : "InMatch");
    comeBack();
    EXPECT_EQ(status(), row.after);
    // Ends the battle, so that the next row begins in the menu.
    boris->Ask(calls::ChangePlayerStatus, PlayerStatus::Online);
  }
}

// Else his friend would be sent to a battle alone.
TEST_F(BackendTest, ATeamSearchesNoLongerThanItsLeaderWaits) {
  using namespace std::chrono_literals;
  using protomodel::lobby::LobbyStatus;
  ClockAhead clock;
  Backend backend({.players = folder.Path() / "players", .searchTime = {}});
  const Client anna(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  const Device boris(backend, backend.WebPort(), folder.Path() / "boris", New<MemoryCredentials>());
  const auto logIn = [](const Device& device) {
    return Finish(device.Get<ServiceManager>()->ConnectImmediate()).response;
  };
  const std::string borisId = logIn(boris)->playerId;
  const auto search = [&] {
    // Forms the team anew and makes both ready each time, since the rounds below end with its
    // being taken apart.
    anna.Ask(calls::SendTeamInvite, borisId, {});
    boris.Ask(calls::ApplyTeamInvite, "", MetaServer::Profile()->Id(), {});
    for (const auto* const one : {static_cast<const Device*>(&anna), &boris})
      one->Ask(calls::ChangeLobbyMemberStatus, protomodel::lobbymember::LobbyMemberStatus::Ready);
    EXPECT_EQ(anna.Ask(calls::StartGameSearch)->result, rpc::StartGameSearchResponse::Result::Success);
  };
  const auto isSearching = [](const Device& device) {
    const auto team = device.Ask(calls::GetLobbyInfo)->lobby;
    return team && team->status == LobbyStatus::Searching;
  };

  // Whatever the leader changes meanwhile, the search goes on from its beginning.
  backend.SetLongestSearch(24h);
  search();
  // After two moves of 13 hours the search is 26 hours old and past its limit of 24, so a match
  // comes. If the change of the map had started the count again, only 13 hours would count, and
  // nobody would be found.
  clock.Move(13h);
  anna.Ask(calls::ChangeMap, "", "LostCastle");
  anna.Ask(calls::StartGameSearch);
  EXPECT_TRUE(isSearching(boris));
  const auto heard = New<Heard<MatchFoundInfo>>();
  clock.Move(13h);
  EXPECT_TRUE(WaitFor([&] { return heard->Last<MatchFoundInfo>().has_value(); }));
  anna.Ask(calls::RemoveLobbyMember, borisId);

  // The line of either member may break. After 12 seconds the other still sees the search, and
  // after 18 it has ended, though the team itself is kept for the one who returns.
  for (const bool isLeader : {false, true}) {
    SCOPED_TRACE(isLeader);
    const auto& lost = isLeader ? static_cast<const Device&>(anna) : boris;
    const auto& other = isLeader ? boris : static_cast<const Device&>(anna);
    search();
    lost.Get<ServiceManager>()->Disconnect(true);
    const auto lostId = isLeader ? std::string(MetaServer::Profile()->Id()) : borisId;
    EXPECT_TRUE(WaitFor([&] { return !backend.IsConnected(lostId); }));
    clock.Move(12s);
    EXPECT_TRUE(isSearching(other));
    clock.Move(6s);
    EXPECT_TRUE(WaitFor([&] { return !isSearching(other); }));
    // The one who returns finds his team, but not ready, so no search can begin again without his
    // consent.
    EXPECT_EQ(logIn(lost)->lobby->status, LobbyStatus::NotReady);
    anna.Ask(calls::RemoveLobbyMember, borisId);
  }
}

TEST_F(BackendTest, WhoDoesSomethingElseIsNotSearchingAnyMore) {
  using protomodel::requests::BattleMode;
  Backend backend({.players = folder.Path() / "players"});
  // The long limit rules out that the search ends by itself, so what ends it can only be the
  // action of each round.
  backend.SetLongestSearch(std::chrono::hours(24));
  const Client client(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  const std::function<void()> actions[] = {
      [&] { client.Ask(calls::BeginMatch, {}); },
      [&] { client.Ask(calls::ChangePlayerStatus, protomodel::player::PlayerStatus::Online); }};
  for (const auto& act : actions) {
    client.Ask(calls::StartSoloGameSearching, "", BattleMode::PvpMode1X1, false, {});
    EXPECT_TRUE(backend.IsSearching(MetaServer::Profile()->Id()));
    act();
    EXPECT_FALSE(backend.IsSearching(MetaServer::Profile()->Id()));
  }
}

TEST_F(BackendTest, OthersSeeWhenAPlayerWasThereLast) {
  ClockAhead clock;
  // Without any forgiven break a player is offline as soon as his line is gone.
  const Backend backend({.players = folder.Path() / "players", .longestBreak = {}});
  const Client anna(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  std::optional<Device> boris(std::in_place, backend, backend.WebPort(), folder.Path() / "boris",
                              New<MemoryCredentials>());
  const std::string borisId = Finish(boris->Get<ServiceManager>()->ConnectImmediate()).response->playerId;
  boris->Ask(calls::SendFriendInvite, MetaServer::Profile()->Id());
  boris.reset();
  EXPECT_TRUE(WaitFor(
      [&] { return anna.Ask(calls::GetPlayerStatus, borisId)->status == protomodel::player::PlayerStatus::Offline; }));
  // Anna accepts thirty days later, which writes the friendship into Boris's account too. That
  // must not make it look as if he had been there himself.
  clock.Move(std::chrono::days(30));
  EXPECT_EQ(Finish(MetaServer::ApplyFriendInvite(borisId)), rpc::ApplyFriendInviteResponse::Result::Success);
  // The two calls build their previews apart from each other, so both are checked against a time a
  // day ago.
  const auto recently = protomodel::DeviceNow() - protomodel::kDay;
  EXPECT_LT(anna.Ask(calls::GetFriendsList)->profiles.front()->modified, recently);
  EXPECT_LT(anna.Ask(calls::FindPlayerProfileById, borisId)->profile->Modified(), recently);
}

// The event that tells of the match is swallowed by the backend. After the next login the player
// has to hear of it again, and the answers about the team must show a search until the battle has
// begun.
TEST_F(BackendTest, AMatchThatALineHasLostIsToldAgain) {
  using protomodel::lobby::LobbyStatus;
  Backend backend({.players = folder.Path() / "players", .searchTime = {}});
  const Client anna(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  const Device boris(backend, backend.WebPort(), folder.Path() / "boris", New<MemoryCredentials>());
  const std::string borisId = Finish(boris.Get<ServiceManager>()->ConnectImmediate()).response->playerId;
  const auto heard = New<Heard<AuthenticatedEvent, MatchFoundInfo>>();
  anna.Ask(calls::SendTeamInvite, borisId, {});
  boris.Ask(calls::ApplyTeamInvite, "", MetaServer::Profile()->Id(), {});
  // Only this event gets lost; calls and their answers go on as usual.
  backend.SetTrouble(Backend::Trouble::Silent, RpcMethod::MatchFound);
  anna.Ask(calls::StartGameSearch);
  EXPECT_EQ(anna.Ask(calls::GetLobbyInfo)->lobby->status, LobbyStatus::NotReady) << "Boris hasn't agreed";
  for (const auto* const one : {static_cast<const Device*>(&anna), &boris})
    one->Ask(calls::ChangeLobbyMemberStatus, protomodel::lobbymember::LobbyMemberStatus::Ready);
  // Kept to be sent again later. The repeated call must be told the team's present status and not
  // the one from its first answer.
  const auto search = calls::StartGameSearch.Message();
  anna.Send(calls::StartGameSearch, search);
  EXPECT_TRUE(WaitFor([&] { return backend.HasMetTrouble(); }));
  backend.SetTrouble(Backend::Trouble::None);
  EXPECT_FALSE(heard->Last<MatchFoundInfo>());
  // Disconnect without an argument lets the client come back by itself, and the login that follows
  // brings the lost event.
  anna.Get<ServiceManager>()->Disconnect();
  ASSERT_TRUE(WaitFor([&] { return heard->Last<MatchFoundInfo>() && heard->Last<AuthenticatedEvent>(); }));
  // Any other status makes the client give the search up, also in the answer to a call that is sent again.
  const auto expectStatus = [&](LobbyStatus status) {
    EXPECT_EQ(anna.Send(calls::StartGameSearch, search)->lobby->status, status);
    EXPECT_EQ(anna.Ask(calls::GetLobbyInfo)->lobby->status, status);
  };
  EXPECT_EQ(heard->Last<AuthenticatedEvent>()->lobby->status, LobbyStatus::Searching);
  expectStatus(LobbyStatus::Searching);
  // With the battle begun, both the repeated call and a new one have to show the new status.
  anna.Ask(calls::BeginMatch, MessageFrom<protomodel::requests::MatchState>(R"({"battleMode": "PvpMode2X2"})"));
  expectStatus(LobbyStatus::Battle);
}

TEST_F(BackendTest, WhoChangesHisMindTooOftenIsStillInHisTeam) {
  const Backend backend({.players = folder.Path() / "players"});
  const Client anna(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  const Device boris(backend, backend.WebPort(), folder.Path() / "boris", New<MemoryCredentials>());
  const std::string borisId = Finish(boris.Get<ServiceManager>()->ConnectImmediate()).response->playerId;
  boris.Ask(calls::SendTeamInvite, MetaServer::Profile()->Id(), {});
  anna.Ask(calls::ApplyTeamInvite, borisId, borisId, {});
  const auto change = [&] {
    return anna.Ask(calls::ChangeLobbyMemberStatus, protomodel::lobbymember::LobbyMemberStatus::Ready);
  };
  auto answer = change();
  // Sends the same change until the limit on them is reached. The 200 only keep the loop from
  // running for ever if there were none.
  for (int i = 0; i < 200 && answer->result == rpc::ChangeLobbyMemberStatusResponse::Result::Success; ++i)
    answer = change();
  EXPECT_EQ(answer->result, rpc::ChangeLobbyMemberStatusResponse::Result::Failed);
  // A client reads an answer without a team as having left it, so the refusal has to carry the
  // team as well.
  EXPECT_TRUE(answer->lobby);
}

// Sends three calls twice with the same messages. The results and items are those of the first
// time, but the team and the profile in the answers have to be the present ones.
TEST_F(BackendTest, ARepeatedCallIsToldHowThingsAreNow) {
  const Backend backend({.players = folder.Path() / "players"});
  const Client anna(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  const Device boris(backend, backend.WebPort(), folder.Path() / "boris", New<MemoryCredentials>());
  const std::string borisId = Finish(boris.Get<ServiceManager>()->ConnectImmediate()).response->playerId;
  boris.Ask(calls::SendTeamInvite, MetaServer::Profile()->Id(), {});
  // Made once and sent twice, so both sends have the same key and the backend recognizes the
  // second.
  const auto accept = calls::ApplyTeamInvite.Message(borisId, borisId, {});
  const auto ask = calls::GetLobbyInfo.Message();
  const auto buy = calls::Purchase.Message("coins_1", "", 1, {});
  const auto look = [&](bool hasTeam) {
    const auto accepted = anna.Send(calls::ApplyTeamInvite, accept);
    EXPECT_EQ(accepted->result, rpc::ApplyTeamInviteResponse::Result::Success);
    EXPECT_EQ(static_cast<bool>(accepted->lobby), hasTeam);
    EXPECT_EQ(static_cast<bool>(anna.Send(calls::GetLobbyInfo, ask)->lobby), hasTeam);
    return anna.Send(calls::Purchase, buy);
  };
  const auto first = look(true);
  // Between the two rounds the team is taken apart and the nation changed, so that old and present
  // answers can be told apart.
  boris.Ask(calls::RemoveLobbyMember, borisId);
  const auto nation = anna.Ask(calls::SetNation, protomodel::cards::Nation::Germany)->profile->SelectedNation();
  const auto second = look(false);
  // The items are reported again, as the first answer might have been lost, but the coins show
  // that they weren't given twice.
  EXPECT_EQ(second->addedItems, first->addedItems);
  const auto coins = protomodel::common::CurrencyId::Coins;
  EXPECT_EQ(second->profile->GetCurrencyAmount(coins), first->profile->GetCurrencyAmount(coins));
  EXPECT_EQ(second->profile->SelectedNation(), nation);
}

TEST_F(RestartTest, ACallIsPaidOnceThroughAFullDiskAndARestart) {
  Start();
  const auto coins = [&] {
    return client->Ask(calls::GetProfile)->profile->GetCurrencyAmount(protomodel::common::CurrencyId::Coins);
  };
  const auto before = coins();
  const auto buy = calls::Purchase.Message("coins_1", "", 1, {});
  remove_all(players);
  // The purchase can't be saved, so it isn't answered and the coins stay. The call remains open
  // and can be sent again with the same key.
  EXPECT_FALSE(client->Send(calls::Purchase, buy));
  EXPECT_EQ(coins(), before);
  create_directories(players);
  // The first round is the actual purchase. The second and third repeat it after a restart each,
  // so what was noted about the call must also outlast being read and written once more.
  for (const bool isRestarted : {false, true, true}) {
    if (isRestarted) Start();
    const auto answer = client->Send(calls::Purchase, buy);
    EXPECT_EQ(answer->result, rpc::PurchaseResponse::Result::Success);
    const auto& reward = config.shopItems.At("coins_1")->reward;
    EXPECT_THAT(answer->addedItems, ::testing::ElementsAre(reward));
    EXPECT_EQ(coins(), before + ItemParser::Parse(reward, config).front()->Amount);
  }
  const auto open = calls::Purchase.Message("box_large", "", 90, {});  // No answer is longer.
  // The backend has to give the same items after a restart, so it can't open the boxes again:
  // their contents are drawn by chance.
  const auto first = client->Send(calls::Purchase, open);
  EXPECT_EQ(first->result, rpc::PurchaseResponse::Result::Success);
  Start();
  EXPECT_EQ(client->Send(calls::Purchase, open)->addedItems, first->addedItems);
}

// A friendship stands in two accounts, which are saved one after the other. The test puts an older
// file of one side back, as if the backend had ended in between, first after an acceptance and
// then after a removal.
TEST_F(RestartTest, AFriendshipOutlastsAFullDiskAndABackendThatHasSavedOnlyOneOfBoth) {
  Start();
  const auto account = players / (MetaServer::Profile()->Id() + ".json");
  const auto accept = [&] {
    const Device boris(*backend, backend->WebPort(), folder.Path() / "boris", New<MemoryCredentials>());
    const std::string id = Finish(boris.Get<ServiceManager>()->ConnectImmediate()).response->playerId;
    boris.Ask(calls::SendFriendInvite, MetaServer::Profile()->Id());
    const auto invitation = calls::ApplyFriendInvite.Message(id);
    const auto parked = folder.Path() / "parked";
    // Renaming the folder makes each save fail and keeps the accounts. The call gets no answer,
    // and when the folder is back the same message succeeds.
    rename(players, parked);
    EXPECT_FALSE(client->Send(calls::ApplyFriendInvite, invitation));
    rename(parked, players);
    // The account as it was before the friendship. It is put back after the stop, while the
    // friend's account has the new state.
    const auto before = ReadFile(account);
    EXPECT_EQ(client->Send(calls::ApplyFriendInvite, invitation)->result,
              rpc::ApplyFriendInviteResponse::Result::Success);
    return before;
  };
  const auto before = accept();
  Stop();
  ReplaceFile(account, before);
  Start();
  // The next backend completes the half that is missing, and the open invitation is gone with it.
  EXPECT_EQ(MetaServer::Profile()->gameInfo->friends.size(), 1);
  EXPECT_EQ(client->Ask(calls::GetFriendIncomingInvitesAmount)->amount, 0);

  // Nor does a friend come back whom one of them has removed.
  const auto asFriends = ReadFile(account);
  const std::string boris = MetaServer::Profile()->gameInfo->friends.begin()->first;
  EXPECT_EQ(client->Ask(calls::RemoveFriend, boris)->result, rpc::RemoveFriendResponse::Result::Success);
  Stop();
  ReplaceFile(account, asFriends);
  // Reading the accounts is enough to settle such a difference and to write it back. The file is
  // checked before the next backend starts, which shows that the removal was saved by then and
  // isn't just worked out anew each time.
  const Players settled(players);  // for good, before one of them invites the other again
  EXPECT_EQ(ReadFile(account).find(boris), std::string::npos);
  Start();
  EXPECT_EQ(MetaServer::Profile()->gameInfo->friends.size(), 0);
  EXPECT_EQ(client->Ask(calls::GetFriendIncomingInvitesAmount)->amount, 0);
}

// The player stays connected for nine weeks of the clock, which is longer than two seasons. He
// makes no call in the loop, so events and passes that have run out must be replaced by what the
// backend pushes.
TEST_F(BackendTest, WhoStaysForWeeksHasEventsAndASeason) {
  ClockAhead clock;
  Backend backend({.players = folder.Path() / "players", .newPlayers = "veteran"});
  const Client client(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  const auto id = MetaServer::Profile()->Id();
  backend.EditProfile(id, [this](Profile& profile) {
    for (const auto* const event : {"sprint_victory", "draw_units"})
      if (!FindById(event, profile.eventsCollection.Set().activeEvents))
        InGameEventsOps::ActivateEventById(event, profile, config);
  });
  const auto hasEvent = [](const char* event) {
    const auto profile = MetaServer::Profile();
    // An entry in the list isn't enough, since one that has run out may still stand there. Its end
    // is compared with the present time.
    const auto* const found = FindById(event, profile->eventsCollection->activeEvents);
    return found && protomodel::EndOf(found->startTime, found->lifetime) > protomodel::DeviceNow();
  };
  const auto hasSeason = [] {
    const auto season = BattlePassOps::GetConfig(*MetaServer::Config(), MetaServer::Profile()->battlePass->id);
    return season && BattlePassOps::IsActive(*season, protomodel::DeviceNow());
  };
  for (int week = 0; week < 9; ++week) {
    clock.Move(std::chrono::days(7) + std::chrono::minutes(1));
    EXPECT_TRUE(WaitFor([&] { return hasEvent("sprint_victory") && hasEvent("draw_units") && hasSeason(); })) << week;
  }
}

// Each case begins a match, lets something happen and then restarts everything. The number of
// defeats afterwards shows whether the backend has taken it for a battle that the player gave up,
// or for one that he isn't to blame for.
TEST_F(RestartTest, LeavingARatedBattleForGoodCountsAsADefeatOnce) {
  Start();
  const auto account = players / (MetaServer::Profile()->Id() + ".json");
  const auto goToMenu = [&] { client->Ask(calls::ChangePlayerStatus, protomodel::player::PlayerStatus::Online); };
  const auto disconnect = [&](const Device& device) {
    device.Get<ServiceManager>()->Disconnect(true);
    // Waits until the account itself notes since when the line is lost. The clock is moved after
    // that, and the length of the absence is read from this note.
    EXPECT_TRUE(WaitFor([&] { return nlohmann::json::parse(ReadFile(account))["notes"]["lostSince"] != 0; }));
  };
  const auto loseLine = [&](std::chrono::minutes time) {
    disconnect(*client);
    clock.Move(time);
    EXPECT_TRUE(Finish(MetaServer::Connect()).isConnected);
    goToMenu();
  };
  // Stands in for the relay's news that the player's battle goes on or is over for everybody.
  // Without a room's name it means the present battle.
  const auto tellBattle = [&](bool isOn, const std::string& room = {}) {
    backend->NoteBattle(MetaServer::Profile()->Id(), room, isOn);
  };
  using namespace std::chrono_literals;
  const struct {
    std::string name, match;
    // Empty for cases in which nothing happens before the restart. Calling an empty function would
    // throw, so the loop asks first.
    std::function<void()> meanwhile;
    int defeats;
  } cases[] = {
      {"given up", R"({"battleMode": "PvpMode1X1", "opponentRating": 900})",
       [&] {
         tellBattle(true);
         goToMenu();
       },
       1},
      {"given up, and the menu didn't say so", R"({"battleMode": "PvpMode1X1", "opponentRating": 900})",
       [&] {
         tellBattle(true);
         // A new match shows as well as the menu that the former one was left. Being training, it
         // can't add a defeat of its own.
         Finish(MetaServer::BeginMatch(MessageFrom<protomodel::requests::MatchState>(R"({"isTraining": true})"), {}));
       },
       1},
      {"over for everybody", R"({"battleMode": "PvpMode1X1", "opponentRating": 900})",
       [&] {
         tellBattle(true);
         tellBattle(false);
         goToMenu();
       },
       0},
      {"given up when an earlier one was over for everybody", R"({"battleMode": "PvpMode1X1", "opponentRating": 900})",
       [&] {
         tellBattle(true);
         // This news comes late and names another room, so it must not excuse the player from the
         // battle that he is in.
         tellBattle(false, "earlier");
         goToMenu();
       },
       1},
      {"over for everybody, and the game ends", R"({"battleMode": "PvpMode1X1"})", [&] { tellBattle(false); }, 0},
      {"given up after everybody came back", R"({"battleMode": "PvpMode1X1", "opponentRating": 900})",
       [&] {
         tellBattle(false);
         // The battle was empty for a moment and then went on. The later news counts, and leaving
         // after it is a defeat.
         tellBattle(true);
         goToMenu();
       },
       1},
      {"given up after the backend's end", R"({"battleMode": "PvpMode1X1", "opponentRating": 900})",
       [&] {
         tellBattle(true);
         // Ends the backend without telling it that the games are over. Players who are still
         // connected then haven't left: it was the backend that went.
         backend.reset();
         Start();
         goToMenu();
       },
       0},
      {"against a player", R"({"battleMode": "PvpMode1X1", "opponentRating": 900})", {}, 1},
      {"ranked", R"({"battleMode": "RankedMatches", "opponentRating": 900})", {}, 1},
      {"in a tournament, whose battles begin without a mode", R"({"opponentRating": 900})", {}, 1},
      {"after a broken line", R"({"battleMode": "PvpMode1X1", "opponentRating": 900})",
       [&] { client->Get<ServiceManager>()->Disconnect(); }, 1},
      {"away for a moment", R"({"battleMode": "PvpMode1X1"})", [&] { loseLine(0min); }, 0},
      {"away for too long", R"({"battleMode": "PvpMode1X1", "opponentRating": 900})",
       [&] {
         // Counted before the line breaks, since the defeat arrives by itself once the client is
         // back.
         const int defeats = MetaServer::Profile()->gameInfo->battlesLost;
         tellBattle(true);
         loseLine(6min);  // He hears of it in the menu, and not when his next battle begins.
         EXPECT_TRUE(WaitFor([&] { return MetaServer::Profile()->gameInfo->battlesLost > defeats; }));
       },
       1},
      {"away for as long, and told that the battle couldn't begin", R"({"battleMode": "PvpMode1X1"})",
       [&] { loseLine(6min); }, 0},
      {"training", R"({"battleMode": "AiMode1X1", "isTraining": true})", {}, 0},
      {"reported", R"({"battleMode": "PvpMode1X1", "opponentRating": 900})",
       [&] {
         // The client reports the defeat itself. The restart afterwards must not add a second one
         // for the same match.
         client->Ask(calls::LoseMatch, {}, MetaServer::Profile()->gameInfo->lastBattle->matchId,
                     MessageFrom<protomodel::requests::MatchState>(R"({"battleMode": "PvpMode1X1"})"));
       },
       1},
      {"back in the menu", R"({"battleMode": "PvpMode1X1"})", goToMenu, 0},
      {"on another device meanwhile", R"({"battleMode": "PvpMode1X1", "opponentRating": 900})",
       [&] {
         const Device other(*backend, backend->WebPort(), folder.Path() / "other", credentials);
         // The other device logs in and leaves twice. The match left on the first device costs one
         // defeat, however often somebody else logs in meanwhile.
         for (int i = 0; i < 2; ++i) {
           EXPECT_TRUE(Finish(other.Get<ServiceManager>()->ConnectImmediate()).response);
           other.Ask(calls::ChangePlayerStatus, protomodel::player::PlayerStatus::Online);
           disconnect(other);
         }
       },
       1},
      {"the backend stops", R"({"battleMode": "PvpMode1X1"})", [&] { backend.reset(); }, 0},
      {"the backend crashes", R"({"battleMode": "PvpMode1X1"})",
       [&] {
         // An orderly stop writes the account. Putting back the file from before gives the next
         // backend what a crash would have left.
         const auto atTheCrash = ReadFile(account);
         Stop();
         ReplaceFile(account, atTheCrash);
       },
       0},
  };
  for (const auto& [name, match, meanwhile, defeats] : cases) {
    SCOPED_TRACE(name);
    const auto before = *MetaServer::Profile();
    EXPECT_TRUE(Finish(MetaServer::BeginMatch(MessageFrom<protomodel::requests::MatchState>(match), {})));
    if (meanwhile) meanwhile();
    // The second round restarts once more. A defeat that was counted in the first must not be
    // counted again.
    for (int i = 0; i < 2; ++i) {
      Start();
      goToMenu();
      const auto count = [&] { return MetaServer::Profile()->gameInfo->battlesLost - before.gameInfo->battlesLost; };
      EXPECT_TRUE(WaitFor([&] { return count() == defeats; })) << count();
      // A defeat also costs rating, and where none is counted the rating mustn't fall either.
      EXPECT_EQ(MetaServer::Profile()->RatingTotalCurrent() < before.RatingTotalCurrent(), defeats > 0);
    }
  }
}

// A computer sleeps in its battle, and the player begins another one on his phone.
TEST_F(RestartTest, EachDeviceEndsItsOwnBattle) {
  using protomodel::player::PlayerStatus;
  const auto state =
      MessageFrom<protomodel::requests::MatchState>(R"({"battleMode": "PvpMode1X1", "opponentRating": 900})");
  Start();
  Start();  // From the second login on, the backend knows a restart from a broken line.
  const Device phone(*backend, backend->WebPort(), folder.Path() / "phone", credentials);
  // Gives the phone a mark that the computer doesn't have. The test sets it again on the new
  // device object at the end, which stands for the same phone.
  phone.Get<ServiceManager>()->GetAuthenticator()->Build.branch = "phone";
  // Takes the account over from the other device. The attempt is repeated until a login brings a
  // profile, because one that is made while the line is just closing can fail.
  const auto logIn = [](const Device& device) {
    device.Get<ServiceManager>()->Disconnect(true);
    std::shared_ptr<rpc::LoginResponse> login;
    EXPECT_TRUE(WaitFor([&] {
      if (!login || !login->profile) login = Finish(device.Get<ServiceManager>()->ConnectImmediate()).response;
      return login && login->profile;
    }));
    return login->profile->gameInfo;
  };
  // Eight combinations: which device ends its battle first, how the computer's battle ends, and
  // whether the computer ever heard that its match had begun.
  for (const bool isComputerFirst : {true, false})
    for (const bool hasComputerWon : {true, false})
      for (const bool isAnswerLost : {true, false}) {
        SCOPED_TRACE(Format("{0} {1} {2}", isComputerFirst, hasComputerWon, isAnswerLost));
        const auto begin = [&](const std::function<void()>& beginMatch) {
          beginMatch();
          backend->NoteBattle(MetaServer::Profile()->Id(), "", true);
        };
        const auto before = logIn(*client);
        // The backend carries the call out and gives no answer. The battle exists there, while the
        // client still waits to be told of it.
        if (isAnswerLost) backend->SetTrouble(Backend::Trouble::Silent, RpcMethod::BeginMatch);
        const auto begun = MetaServer::BeginMatch(state, {});
        begin([&] { EXPECT_TRUE(WaitFor([&] { return isAnswerLost ? backend->HasMetTrouble() : begun.IsDone(); })); });
        backend->SetTrouble(Backend::Trouble::None);
        logIn(phone);
        // The phone is in the menu, but the battle is on the computer, so this must not be taken
        // for leaving it. The phone then begins a battle of its own.
        phone.Ask(calls::ChangePlayerStatus, PlayerStatus::Online);
        begin([&] { phone.Ask(calls::BeginMatch, state); });
        const std::string onPhone = phone.Ask(calls::GetProfile)->profile->gameInfo->lastBattle->matchId;

        const auto endOnComputer = [&] {
          logIn(*client);
          // Lets the unanswered call run out, so that the client sends it again. The answer has to
          // be the computer's match and not the later one from the phone.
          if (isAnswerLost) PassCallTimeout();
          EXPECT_TRUE(Finish(begun));
          const auto outcome =
              Finish(hasComputerWon ? MetaServer::WinMatch({}, state, false, 1) : MetaServer::LoseMatch({}, state));
          // A new battle was begun elsewhere, so the computer's was settled as a defeat by then.
          // Its late report, even of a victory, can't move the rating.
          EXPECT_EQ(outcome.playerRatingDelta, 0);
          client->Ask(calls::ChangePlayerStatus, PlayerStatus::Online);
        };
        if (isComputerFirst) endOnComputer();
        logIn(phone);
        // The phone's victory counts in full, whether the computer's report comes before it or
        // after it.
        EXPECT_GT(phone.Ask(calls::WinMatch, {}, onPhone, state)->playerRatingDelta, 0);
        if (!isComputerFirst) endOnComputer();

        const auto after = logIn(*client);
        EXPECT_EQ(after->battlesWon, before->battlesWon + 1);
        // In all eight combinations there is one victory and one defeat, so no battle is counted
        // twice or forgotten.
        EXPECT_EQ(after->battlesLost, before->battlesLost + 1);
      }

  const auto loseLine = [&](const Device& device) {
    device.Get<ServiceManager>()->Disconnect(true);
    EXPECT_TRUE(WaitFor([&] { return !backend->IsConnected(MetaServer::Profile()->Id()); }));
  };
  // The computer's line breaks in its battle, and he looks after his phone meanwhile.
  logIn(*client);
  EXPECT_TRUE(Finish(MetaServer::BeginMatch(state, {})));
  backend->NoteBattle(MetaServer::Profile()->Id(), "", true);
  // Here the phone only visits the menu and begins nothing. The computer's battle is therefore
  // still open when its line is back, and its victory is rated.
  loseLine(*client);
  logIn(phone);
  phone.Ask(calls::ChangePlayerStatus, PlayerStatus::Online);
  logIn(*client);
  EXPECT_GT(Finish(MetaServer::WinMatch({}, state, false, 1)).playerRatingDelta, 0);

  // The computer was in the menu, and comes back there while he looks for an opponent on his phone, or fights there.
  logIn(phone);
  phone.Ask(calls::StartSoloGameSearching, "", protomodel::requests::BattleMode::PvpMode1X1, false, {});
  EXPECT_TRUE(backend->IsSearching(MetaServer::Profile()->Id()));
  // A search belongs to the device that began it. Its login elsewhere ends it, or the match would
  // be sent to a device that hasn't asked for one.
  logIn(*client);
  EXPECT_FALSE(backend->IsSearching(MetaServer::Profile()->Id()));
  logIn(phone);
  phone.Ask(calls::BeginMatch, state);
  const std::string onPhone = phone.Ask(calls::GetProfile)->profile->gameInfo->lastBattle->matchId;
  backend->NoteBattle(MetaServer::Profile()->Id(), "", true);
  logIn(*client);
  // The computer's line breaks and comes back while the battle is on the phone. Neither that nor
  // its visit to the menu may settle the phone's battle.
  loseLine(*client);
  logIn(*client);
  client->Ask(calls::ChangePlayerStatus, PlayerStatus::Online);
  logIn(phone);
  EXPECT_GT(phone.Ask(calls::WinMatch, {}, onPhone, state)->playerRatingDelta, 0);

  // The backend ends while the computer has no line.
  logIn(*client);
  EXPECT_TRUE(Finish(MetaServer::BeginMatch(state, {})));
  // Copied to a text of its own, because Stop ends the client and its profile before the id is
  // used.
  const std::string onComputer(MetaServer::Profile()->gameInfo->lastBattle->matchId);
  loseLine(*client);
  Stop();
  backend.emplace(Backend::Options{.players = players});
  const Device samePhone(*backend, backend->WebPort(), folder.Path() / "phone", credentials);
  samePhone.Get<ServiceManager>()->GetAuthenticator()->Build.branch = "phone";
  logIn(samePhone);
  // The new backend knows from the account alone which device the open battle belongs to. The
  // phone's visit to the menu leaves it alone, and the computer can still report its victory.
  samePhone.Ask(calls::ChangePlayerStatus, PlayerStatus::Online);
  const Device computer(*backend, backend->WebPort(), folder.Path() / "device", credentials);
  logIn(computer);
  EXPECT_GT(computer.Ask(calls::WinMatch, {}, onComputer, state)->playerRatingDelta, 0);
}

// The ticket is taken when the match begins. It is given back if the player never got into the
// battle or the backend has ended it, and it is spent once the battle has a result, a surrender
// included.
TEST_F(RestartTest, ARankedMatchCostsATicketOnlyIfItHasAResult) {
  const auto state =
      MessageFrom<protomodel::requests::MatchState>(R"({"battleMode": "RankedMatches", "opponentRating": 900})");
  const std::tuple<std::string, std::function<void()>, int> cases[] = {
      {"the player never got into it", [] {}, 0},
      {"the backend has ended",
       [&] {
         backend.reset();
         Start();
       },
       0},
      {"given up", [&] { backend->NoteBattle(MetaServer::Profile()->Id(), "", true); }, 1},
      {"given up, and the next one never begun",
       [&] {
         backend->NoteBattle(MetaServer::Profile()->Id(), "", true);
         // Two matches have each taken a ticket, but only the first was fought. The second one's
         // ticket comes back, so the price is 1.
         EXPECT_TRUE(Finish(MetaServer::BeginMatch(state, {})));
       },
       1},
      {"won", [&] { Finish(MetaServer::WinMatch({}, state, false, 1)); }, 1},
      {"the disk is full when he comes back",
       [&] {
         // The ticket can't be given back while the account can't be saved. The calls that follow
         // in the loop have to make up for it.
         const auto parked = folder.Path() / "parked";
         rename(players, parked);
         client->Ask(calls::ChangePlayerStatus, protomodel::player::PlayerStatus::Online);
         rename(parked, players);
       },
       0},
  };
  Start();
  const auto tickets = [] {
    return MetaServer::Profile()->GetCurrencyAmount(protomodel::common::CurrencyId::StandardTickets);
  };
  for (const auto& [name, end, price] : cases) {
    SCOPED_TRACE(name);
    const auto before = tickets();
    EXPECT_TRUE(Finish(MetaServer::BeginMatch(state, {})));
    EXPECT_EQ(tickets(), before - 1);
    end();
    // Going to the menu twice must not give the ticket back twice.
    for (int i = 0; i < 2; ++i) client->Ask(calls::ChangePlayerStatus, protomodel::player::PlayerStatus::Online);
    Finish(MetaServer::GetProfile());
    EXPECT_EQ(tickets(), before - price);
  }

  // Nobody watches an ad for nothing either.
  const auto before = tickets();
  auto withAd = state;
  withAd.adsWatched = true;
  EXPECT_TRUE(Finish(MetaServer::BeginMatch(withAd, {})));
  EXPECT_EQ(tickets(), before);
  client->Ask(calls::ChangePlayerStatus, protomodel::player::PlayerStatus::Online);
  Finish(MetaServer::GetProfile());
  // The ad has paid for the match, so no ticket was taken. As the match had no result, the player
  // gets a ticket in return for the ad and has one more than before.
  EXPECT_EQ(tickets(), before + 1);
}

// A sign-in by a network leads to an account that was made on another device. That login must not
// look like a restart of the game, since a battle whose line broke would then be counted as lost.
TEST_F(RestartTest, ABrokenLineCostsNoBattleRightAfterASignInByANetwork) {
  Start();
  protomodel::social::SocialNetwork network;
  network.id = "hannibal";
  network.token = backend->Outside().SignIn(ToString(network.networkType), network.id, "elephant");
  client->Ask(calls::BindSocialNetwork, network);
  const std::string id = MetaServer::Profile()->Id();
  client.reset();

  const Device device(*backend, backend->WebPort(), folder.Path() / "other", New<MemoryCredentials>());
  const auto manager = device.Get<ServiceManager>();
  // The device has no credentials of its own and knows the player by the network alone, so its
  // login is a sign-in.
  manager->GetAuthenticator()->SetAuthenticatedNetworks({network}, nullptr);
  // Logs in and tells the number of defeats, or nothing when no login came about.
  const auto defeats = [&] {
    const auto login = Finish(manager->ConnectImmediate()).response;
    return login ? std::optional(login->profile->gameInfo->battlesLost) : std::nullopt;
  };
  const auto before = defeats();
  device.Ask(calls::BeginMatch, MessageFrom<protomodel::requests::MatchState>(R"({"battleMode": "PvpMode1X1"})"));
  manager->Disconnect(true);
  EXPECT_TRUE(WaitFor([&] { return !backend->IsConnected(id); }));
  EXPECT_TRUE(before);

  // The backend carries the sign-in out, but the line ends in place of the answer. The client
  // therefore signs in again as before, and the backend sees a second one from the same game.
  backend->SetTrouble(Backend::Trouble::Cut, RpcMethod::SignIn);  // It breaks again before the client is back.
  EXPECT_FALSE(defeats());
  backend->SetTrouble(Backend::Trouble::None);
  EXPECT_EQ(defeats(), before);
}

// An account that can't be read must not stop the backend from starting. Its owner is refused and
// not given a new account, so that he can go on with the old one when the file is mended.
TEST_F(BackendTest, ADamagedAccountStopsNobodyElseAndIsNotGivenUp) {
  const auto players = folder.Path() / "players";
  const auto credentials = New<MemoryCredentials>();
  std::filesystem::path account;
  protomodel::social::SocialNetwork network;
  network.id = "hannibal";
  const auto signIn = [&](Backend& backend) {
    network.token = backend.Outside().SignIn(ToString(network.networkType), network.id, "elephant");
  };
  {
    Backend backend({.players = players});
    const Client client(backend, backend.WebPort(), folder.Path(), credentials);
    signIn(backend);
    client.Ask(calls::BindSocialNetwork, network);
    account = players / (MetaServer::Profile()->Id() + ".json");
  }
  const auto secret = credentials->Get("SecretLocal");
  // A single brace too many makes the file invalid JSON without losing anything that it says.
  ReplaceFile(account, ReadFile(account) + "}");
  Backend backend({.players = players});
  EXPECT_THAT(TestLog::Install().Text(), HasSubstr(account.string()));
  const Client other(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  const Device owner(backend, backend.WebPort(), folder.Path() / "owner", credentials);
  EXPECT_FALSE(Finish(owner.Get<ServiceManager>()->ConnectImmediate()).response);
  // The refused device has to keep its secret. Without it the player couldn't prove himself to his
  // account later.
  EXPECT_EQ(credentials->Get("SecretLocal"), secret);

  signIn(backend);
  const Device another(backend, backend.WebPort(), folder.Path() / "another", New<MemoryCredentials>());
  // The network's binding must still be known although the account it leads to is damaged.
  // Otherwise this sign-in would start a new account and take the network with it.
  another.Get<ServiceManager>()->GetAuthenticator()->SetAuthenticatedNetworks({network}, nullptr);
  EXPECT_FALSE(Finish(another.Get<ServiceManager>()->ConnectImmediate()).response) << "He would begin anew.";
}

TEST_F(BackendTest, TheNextBackendKnowsTheNetworkAndKeepsWhatAnotherVersionWrote) {
  const auto players = folder.Path() / "players";
  const auto credentials = New<MemoryCredentials>();
  protomodel::social::SocialNetwork network;
  network.id = "hannibal";
  // The rounds bind the network, find it bound and unbind it, and find it unbound. Each has a new
  // backend, so each state has to come from the disk.
  for (int round = 0; round < 3; ++round) {
    std::filesystem::path account;
    {
      Backend backend({.players = players});
      const Device device(backend, backend.WebPort(), folder.Path() / "device", credentials);
      const auto login = Finish(device.Get<ServiceManager>()->ConnectImmediate()).response;
      account = players / (login->playerId + ".json");
      const bool isBound = round == 1;
      EXPECT_EQ(login->boundNetwork.OrEmpty().id, isBound ? network.id : "") << round;
      network.token = backend.Outside().SignIn(ToString(network.networkType), network.id, "elephant");
      if (isBound)
        device.Send(calls::UnbindSocialNetwork);
      else
        device.Ask(calls::BindSocialNetwork, network);
    }
    auto json = nlohmann::json::parse(ReadFile(account));
    // Fields that this backend doesn't know, in the profile, in a list's entry and in the notes.
    // Each round expects the number that the last one has written, which shows that the backend
    // keeps such fields when it saves the account.
    const auto medals = {"/profile/medals"_json_pointer, "/profile/dailyLootboxes/items/0/medals"_json_pointer,
                         "/notes/medals"_json_pointer};
    for (const auto& medal : medals) {
      EXPECT_EQ(json.value(medal, 0), round) << medal;
      json[medal] = round + 1;
    }
    // Another version may have written this note in its own way. The next round's backend has to
    // read the account in spite of it.
    json["notes"]["season"] = {{"id", "winter"}};
    ReplaceFile(account, json.dump());
  }
}

// The second device logs in with the same credentials, and the first is put out. It must not come
// back by itself, or the two would go on putting each other out.
TEST_F(BackendTest, TheFirstOfTwoClientsStaysOut) {
  const Backend backend({.players = folder.Path() / "players"});
  const auto credentials = New<MemoryCredentials>();
  const Client first(backend, backend.WebPort(), folder.Path(), credentials);
  const auto heard = New<Heard<ServerErrorReceivedEvent>>();
  const Device second(backend, backend.WebPort(), folder.Path() / "second", credentials);
  EXPECT_EQ(Finish(second.Get<ServiceManager>()->ConnectImmediate()).response->playerId, MetaServer::Profile()->Id());

  // Without a call of its own: its next ping is told.
  ASSERT_TRUE(WaitFor([&] { return heard->Last<ServerErrorReceivedEvent>().has_value(); }));
  EXPECT_EQ(heard->Last<ServerErrorReceivedEvent>()->errorType, rpc::RpcErrorType::ConcurrentAccess);
  const auto isIn = [&] { return first.Get<IRpcClient>()->IsAuthenticated(); };
  EXPECT_TRUE(WaitFor([&] { return !isIn(); }));
  // Here the whole 300 ms have to pass, since something that doesn't happen can't be waited for in
  // another way.
  EXPECT_FALSE(WaitFor(isIn, std::chrono::milliseconds(300)));
  EXPECT_TRUE(second.Send(calls::GetProfile));
  // The player may still return by his own wish: an explicit connection takes the account back.
  EXPECT_TRUE(Finish(MetaServer::Connect()).isConnected);
  EXPECT_TRUE(Finish(MetaServer::GetProfile()));
}

// On two computers with the same home folder, for example.
TEST_F(BackendTest, OfTwoBackendsWithTheSameAccountsTheLatterHasThem) {
  const Backend::Options options{.players = folder.Path() / "players", .newPlayers = "veteran"};
  const auto credentials = New<MemoryCredentials>();
  const auto coins = [] { return MetaServer::Profile()->GetCurrencyAmount(protomodel::common::CurrencyId::Coins); };
  Backend first(options);
  const Client client(first, first.WebPort(), folder.Path(), credentials);
  const auto account = options.players / (MetaServer::Profile()->Id() + ".json");
  const auto before = coins();
  const auto heard = New<Heard<ServerErrorReceivedEvent>>();
  {
    const Backend second(options);
    const Device device(second, second.WebPort(), folder.Path() / "second", credentials);
    ASSERT_TRUE(Finish(device.Get<ServiceManager>()->ConnectImmediate()).isConnected);
    // It has started last, but that alone doesn't take the account from the backend where the
    // player is.
    const Backend third(options);  // Nobody logs in there: it has begun anew after a crash, for example.
    EXPECT_EQ(device.Ask(calls::Purchase, "coins_1", "", 1, {})->result, rpc::PurchaseResponse::Result::Success);
    const auto saved = ReadFile(account);
    ASSERT_TRUE(WaitFor([&] { return heard->Last<ServerErrorReceivedEvent>().has_value(); }));
    EXPECT_EQ(heard->Last<ServerErrorReceivedEvent>()->errorType, rpc::RpcErrorType::ConcurrentAccess);
    // Tells the first backend that its games have ended, at which it would save what it knows. The
    // file has to stay as the second one has written it.
    first.ForgetClients();
    EXPECT_EQ(ReadFile(account), saved);
  }
  EXPECT_TRUE(Finish(MetaServer::Connect()).isConnected);
  // The first backend serves the player again and must have read the account anew, as the coins
  // from the second one's sale are there.
  EXPECT_GT(coins(), before);
}

// The client signs in as somebody else after a lost line, where another backend has taken the first one's address.
TEST_F(BackendTest, TheNextPlayerGetsNothingThatTheLastOneHasBegun) {
  Backend backend({.players = folder.Path() / "players"});
  const Client client(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  backend.EditProfile(MetaServer::Profile()->Id(), [](Profile& profile) { profile.highestLeague = 3; });
  const Device other(backend, backend.WebPort(), folder.Path() / "other", New<MemoryCredentials>());
  const auto next = Finish(other.Get<ServiceManager>()->ConnectImmediate()).response;
  // The credentials are exchanged while the line is still up as the first player. They take effect
  // at the next login, after the line is cut.
  client.Get<ServiceManager>()->GetAuthenticator()->ChangeAuthenticationData(next->playerId, next->secret);
  // The call reaches the backend under the first player's name, and the line ends in place of its
  // answer. A call without an answer is normally sent again, and here that would rename somebody
  // else.
  backend.SetTrouble(Backend::Trouble::Cut, RpcMethod::ChangeNickname);
  const auto renaming = MetaServer::ChangeProfileName("Hannibal");
  EXPECT_TRUE(WaitFor([&] { return backend.HasMetTrouble(); }));
  backend.SetTrouble(Backend::Trouble::None);
  EXPECT_TRUE(WaitFor([&] { return renaming.IsDone() && MetaServer::Profile()->Id() == next->playerId; }));
  EXPECT_EQ(Finish(MetaServer::GetProfile())->Name(), next->profile->Name());
}

TEST_F(BackendTest, AMatchBeginsOnceThroughEveryTrouble) {
  using Trouble = Backend::Trouble;
  Backend backend({.players = folder.Path() / "players"});
  const Client client(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  int begun = MetaServer::Profile()->gameInfo->battlesStarted;
  // Begins a match during a trouble and makes sure that it isn't answered. When the trouble has
  // ended the call must succeed, and the count of begun battles is one higher, though the backend
  // may have been sent the call more than once.
  const auto begin = [&](const std::function<void(bool)>& setTrouble, bool isAnswerLost = false) {
    setTrouble(true);
    const auto match = MetaServer::BeginMatch({}, {});
    EXPECT_FALSE(WaitFor([&] { return match.IsDone(); }, std::chrono::milliseconds(300))) << begun;
    setTrouble(false);
    if (isAnswerLost) PassCallTimeout();
    EXPECT_TRUE(Finish(match));
    EXPECT_EQ(MetaServer::Profile()->gameInfo->battlesStarted, ++begun);
  };
  // Late and silent calls have been carried out already, as have those whose line was cut, while
  // refused ones haven't. After silence the client waits for its time limit before it asks again,
  // so that limit has to be passed.
  for (const auto trouble : {Trouble::Late, Trouble::Silent, Trouble::Cut, Trouble::Refused})
    begin([&](bool isOn) { backend.SetTrouble(isOn ? trouble : Trouble::None); }, trouble == Trouble::Silent);
  // Maintenance is set at another place than the troubles and refuses logins too. The end of it is
  // the status that a new ServerStatus has.
  begin([&](bool isOn) { backend.SetStatus({.mode = isOn ? ServerStatus::Mode::Maintenance : ServerStatus().mode}); });

  rpc::UpdateEvent update;
  update.profile = *MetaServer::Profile();
  update.profile->info->name = "Somebody";
  // An event that no call has asked for replaces the client's profile as a whole.
  backend.SendEvent(MetaServer::Profile()->Id(), RpcMethod::Update, protomodel::Any::Pack(update));
  EXPECT_TRUE(WaitFor([] { return MetaServer::Profile()->Name() == "Somebody"; }));
}

// The client gathers edits and saves them after a short delay. Whatever happens to the save, the
// account must end up with the latest number.
TEST_F(BackendTest, NoEditIsLost) {
  using Trouble = Backend::Trouble;
  Backend backend({.players = folder.Path() / "players"});
  const Client client(backend, backend.WebPort(), folder.Path(), New<MemoryCredentials>());
  const auto account = folder.Path() / "players" / (MetaServer::Profile()->Id() + ".json");
  const auto saved = [&] {
    // The account's file has the profile under the same name as the answer to a login, so that
    // type can read it. The file is looked at directly, because the client's own profile shows an
    // edit before it is saved.
    return protomodel::FromJson<LoginResponse>(ReadFile(account), true).profile->clientInfo->shopVisitsTotal;
  };
  int visits = 0;
  for (const auto trouble : {Trouble::Refused, Trouble::Cut, Trouble::Silent, Trouble::Late, Trouble::None}) {
    backend.SetTrouble(trouble);
    MetaServer::ModifyClientInfo([&](auto& clientInfo) { clientInfo.shopVisitsTotal = ++visits; });
    // A condition that never holds just passes the time, so that the edit is sent while the
    // trouble is still on.
    WaitFor([] { return false; }, std::chrono::milliseconds(100));
    backend.SetTrouble(Trouble::None);
    if (trouble == Trouble::Silent) PassCallTimeout();
    EXPECT_TRUE(WaitFor([&] { return saved() == visits; })) << ToString(trouble);
    // Signed in again before the next trouble, which would leave the login waiting for its time limit.
    EXPECT_TRUE(WaitFor([] { return static_cast<bool>(Finish(MetaServer::GetProfile())); })) << ToString(trouble);
  }
}

// Asks the web side directly, without a socket between.
TEST_F(BackendTest, TheWebSideKnowsItsAddresses) {
  const ConfigSections sections(config);
  ConfigWeb web(sections);
  // An end that was a minute ago no longer counts, and the status is online without a further
  // call. One that is a minute ahead still keeps players out.
  for (const auto& [minutes, mode] :
       {std::pair(-1, ServerStatus::Mode::Online), {1, ServerStatus::Mode::Maintenance}}) {
    const auto end = ToEpochMilli(DeviceClock::UtcNow() + std::chrono::minutes(minutes));
    web.SetStatus({.mode = ServerStatus::Mode::Maintenance, .maintenanceEnds = end});
    EXPECT_EQ(FromJson<ServerStatus>(web.Get("/status").body).mode, mode);
  }
  // The configuration's name in the path is free, but the hash has to fit the section: the paths
  // below, with a hash of 0 or with none, are not found.
  EXPECT_EQ(web.Get("/configs/any/cards/" + sections.Hashes().At("cards")).status, 200);
  for (const auto* const path : {"", "/", "/configs", "/configs/test/cards", "/configs/test/cards/0", "/configs/../x"})
    EXPECT_EQ(web.Get(path).status, 404) << path;

  // Each use makes a new web side and reads the folder again, so equal answers show that the
  // identity is kept on the disk and not drawn anew.
  const auto identity = [&] { return ConfigWeb(sections, IdentityOfAccounts(folder.Path())).Get("/identity"); };
  const auto first = identity();
  EXPECT_EQ(std::pair(identity().status, identity().body), std::pair(200, first.body));
  // The file is cut down to nothing and then to its first 20 characters. A damaged identity has to
  // be an error, since a new one in its place would make the accounts look like those of another
  // backend.
  for (const int left : {0, 20}) {
    ReplaceFile(folder.Path() / "identity", first.body.substr(0, left));
    EXPECT_EQ(identity().status, 500);
  }
}

}  // namespace
}  // namespace game
