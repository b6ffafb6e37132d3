#include "client/testing/online_journey.h"

#include <algorithm>
#include <mutex>

#include "backend/backend.h"
#include "battle/content/engine_db.h"
#include "battle/content/runtime_player_data_container.h"
#include "battle/launch/battle_mode_launcher.h"
#include "battle/launch/bot_profile_creator.h"
#include "battle/launch/runtime_config_builder.h"
#include "battle/online/battle_room.h"
#include "battle/online/relay_access.h"
#include "battle/online/session_realtime_connector.h"
#include "client/testing/keep_result.h"
#include "client/testing/partner.h"
#include "framework/controllers_tree/controller_registration.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/locators/global_services.h"
#include "meta/server/meta_server.h"
#include "net/relay/match_room.h"
#include "platform/lockstep/bit_stream.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/player/profile.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using battle::BattleMode;
using battle::BattleModeExtension;
using battle::EngineDB;
using online::PlayerExtensions;
using relay::ClientState;
using Time = relay::MemoryRelay::Time;

constexpr Time kStep = 10ms;

bool AreAllLoaded(const relay::Room& room) {
  return std::ranges::all_of(room.players, [](const auto& entry) {
    return entry.second.isInactive || PlayerExtensions::IsLoaded(entry.second);
  });
}

// Custom rooms are open to all modes.
std::string VersionOf(BattleMode mode) {
  return online::RoomProfileConfig::For("", "", BattleModeExtension::IsCustomMatch(mode) ? BattleMode::None : mode)
      .AppVersion;
}

}  // namespace

OnlinePerson::OnlinePerson(relay::MemoryRelay& relay, relay::MemoryRelay::Weather& weather_,
                           std::unique_ptr<Partner> partner_, std::string secret, BattleMode mode)
    : weather(weather_),
      id(partner_->Id),
      partner(std::move(partner_)),
      client(relay.Opener(weather),
             {id, VersionOf(mode), [secret](std::string_view challenge) { return relay::ProofOf(secret, challenge); }}),
      _mode(mode) {}

OnlinePerson::~OnlinePerson() = default;

void OnlinePerson::Enter(std::string room) {
  _room = std::move(room);
  client.Connect();
}

void OnlinePerson::Leave() {
  _isGone = true;
  _session = nullptr;
  client.Disconnect();
}

void OnlinePerson::Live(Time now, Time elapsed) {
  client.Service(now);
  if (_isGone || _room.empty()) return;
  if (client.State() == ClientState::Disconnected) {
    _session = nullptr;
    _inputs = nullptr;
    if (!client.ReconnectAndRejoin()) client.Connect();
  }
  if (client.State() == ClientState::ConnectedToMasterServer)
    makesRoom ? client.JoinOrCreateRoom(_room) : client.JoinRoom(_room);
  const auto* const room = client.CurrentRoom();
  if (!room) return;
  if (habit) habit(*this);
  if (_isGone) return;
  if (lastStep >= LastStep::Publish && !std::exchange(_isPublished, true)) PrepareBattle();
  const auto expected = PlayerExtensions::CalculatePlayerToWaitCount(*room);
  const bool isFull = expected > 0 && room->players.size() >= expected;
  if (lastStep >= LastStep::Load && isFull && !std::exchange(_isLoaded, true))
    PlayerExtensions::SetLocalPlayerAsLoaded(client);
  if (lastStep >= LastStep::Fight && _isLoaded && !_inputs && (_hasFought || (isFull && AreAllLoaded(*room))))
    AskForSeats();
  if (_inputs && _inputs->HasStarted() && !_session) BeginBattle();
  if (!_session) return;
  _session->Update(std::chrono::duration_cast<TimeSpan>(elapsed));
  const auto tick = Frame().Number();
  if (const auto checksum = _session->ChecksumAt(tick - tick % 60)) checksums[tick - tick % 60] = *checksum;
}

void OnlinePerson::PrepareBattle() {
  const auto builder = GlobalServices::Get<launch::RuntimeConfigBuilder>();
  _provider = New<battle::BattleModeProvider>(
      battle::BattleDescription{.BattleMode = _mode, .BattleModeConfig = builder->GetBattleModeConfig(_mode)});
  auto profile = battle::MakeBattleProfile(*MetaServer::Profile(), *MetaServer::Config());
  if (!forgesIdentity) profile.id = id;
  if (forgesProfile) forgesProfile(profile);
  PlayerExtensions::UpdateLocalPlayerRoomProfile(client, profile);
  const bool makesBots = roomsMaster.empty() ? client.IsMaster() : roomsMaster == id;
  if (!makesBots && !forgesBots) return;
  const auto bots = launch::BotProfileCreator::Request::For(builder->ConfigContainer().Config.botPrototypeRef, false);
  auto pool = launch::BotProfileCreator::GenerateBotProfilesPool(*MetaServer::Profile(), *MetaServer::Config(), bots,
                                                                 forgesIdentity ? 0 : _provider->MaxPlayers());
  if (forgesBots) std::ranges::for_each(pool, forgesBots);
  online::SetRoomBotProfiles(client, pool);
}

void OnlinePerson::AskForSeats() {
  const auto& room = *client.CurrentRoom();
  _participants = New<battle::BattleProfileHolder>();
  for (const auto& [actor, player] : room.players) {
    auto profile = PlayerExtensions::TryGetRoomPlayerProfile(room, player);
    if (!profile && forgesProfile && player.userId == id)  // A cheating client accepts its own record.
      profile = relay::ValueOf(player.properties, "profile").AsRecord<battle::RoomPlayerProfile>(0);
    if (!profile) continue;
    profile->teamIdx = PlayerExtensions::GetPlayerTeam(room, player.userId);
    _participants->CacheProfile(std::make_shared<battle::RoomPlayerProfile>(*profile), player.userId == id);
  }
  _participants->SetBotProfilesPool(online::ReadBotRoomProfiles(room));
  _participants->RefillCachedProfilesWithBots(*_provider);

  const auto builder = GlobalServices::Get<launch::RuntimeConfigBuilder>();
  auto config = builder->ConfigContainer().Config;
  if (forgesSetup) config.mapSize = 20;
  config.MovementCheats.UseCustomFormationCreation = config.MovementCheats.EnableSpawnPointCorrection = true;
  config.MovementCheats.IsStuckRegistrationOn = false;
  config.teamCount = _provider->TeamCount();
  battle::ApplyPlayableMap(config, EngineDB::Assets(), builder->GetMapGuidByName(online::MapOf(room)),
                           *_provider->BattleModeConfig);
  _inputs = client.JoinBattle({_provider->MaxPlayers(), lockstep::ToBytes(config)});
}

void OnlinePerson::BeginBattle() {
  _hasFought = true;
  _session = std::make_unique<lockstep::Session>(
      EngineDB::Rules(), _inputs, New<lockstep::EventDispatcher>(),
      lockstep::SessionOptions{.localPlayers = _inputs->LocalPlayers(), .mode = lockstep::GameMode::Multiplayer});
  _session->Update({});
  const auto config = MetaServer::Config();
  const auto flags = GlobalServices::Get<IFeatureFlags>();
  const battle::RuntimePlayerContext context{EngineDB::Assets(),
                                             *config,
                                             *_provider->BattleModeConfig,
                                             {},
                                             flags->IsActive(FeatureNames::enableUnitSkills),
                                             flags->IsActive(FeatureNames::featureBuildingCards)};
  const auto& container = battle::RuntimePlayerDataContainer::Of(context.assets);
  auto players = _inputs->LocalPlayers().begin();
  const auto send = [&](const battle::IBattleProfileData& profile, bool isBot) {
    if (players == _inputs->LocalPlayers().end()) return;
    auto record = container.CreateRuntimePlayer(profile, isBot, context);
    if (forgesRecord) forgesRecord(record);
    _session->SendPlayerData(*players++, lockstep::ToBytes(record));
  };
  send(*_participants->PlayerProfile(), false);
  for (const auto& profile : _participants->CachedBattleProfiles())
    if (std::ranges::count(_inputs->Players(), profile->id) == 0) send(*profile, true);
}

// The client's own way to the relay.
class OnlineJourney::Access final : public Implements<online::IRelayAccess> {
 public:
  static inline OnlineJourney* Test = nullptr;
  std::shared_ptr<relay::IRelayLine> OpenLine(const relay::Region& region) override {
    Test->LastRelay = region.host;
    return Test->Relay.Opener(Test->Weather)();
  }
  bool IsNetworkEnabled() const override { return Test->HasNetwork; }
};

struct OnlineJourney::OpenedRoom {
  std::mutex mutex;
  std::string name;
  std::vector<std::string> players;
  RelayProperties properties;
};

OnlineJourney::OnlineJourney()
    : Relay([this](const std::string& id) { return StandIn().SecretOf(id); }), _opened(std::make_shared<OpenedRoom>()) {
  Access::Test = this;
}

OnlineJourney::~OnlineJourney() { Access::Test = nullptr; }

void OnlineJourney::StartClient(Options options, bool showsResults) {
  KeepResult::Result = nullptr;
  options.services = [others = std::move(options.services), showsResults](ContainerBuilder& builder) {
    if (others) others(builder);
    if (!showsResults) RegisterController<KeepResult>(builder);
    builder.Register<Access>(Lifetime::Singleton).AsImplementedInterfaces();
  };
  _life = FrameLoop::AddListener(FramePhase::Update, [this] { Live(); });
  Start(std::move(options));
  ServeMatches();
  _ticks = lockstep::SessionRunner::Events()->simulated.Subscribe([this](lockstep::Session& game) {
    const auto tick = game.VerifiedFrame().Number();
    if (const auto checksum = game.ChecksumAt(tick)) _checksums[tick] = *checksum;
  });
}

void OnlineJourney::ServeMatches() {
  StandIn().SetLongestSearch(2min);
  StandIn().OpenRoomsWith(
      [opened = _opened](std::string name, std::vector<std::string> players, RelayProperties properties) {
        const std::lock_guard lock(opened->mutex);
        opened->name = std::move(name);
        opened->players = std::move(players);
        opened->properties = std::move(properties);
      });
  Relay.Server.TellBattles([this](const auto&... battle) { StandIn().NoteBattle(battle...); });
}

OnlinePerson& OnlineJourney::AddPerson(BattleMode mode) {
  auto partner = std::make_unique<Partner>(Settings());
  const auto id = partner->Id;
  StandIn().EditProfile(id, [](auto& profile) { profile.info->simVersion = MetaServer::Profile()->SimVersion(); });
  auto secret = StandIn().SecretOf(id).value();
  return _people.emplace_back(Relay, _weathers.emplace_back(), std::move(partner), std::move(secret), mode);
}

// Their end takes frames, in which their lines mustn't be used any more.
void OnlineJourney::SendEverybodyAway() {
  std::deque<OnlinePerson> leaving;
  leaving.swap(_people);
}

void OnlineJourney::TearDown() {
  SendEverybodyAway();
  BattleJourney::TearDown();
}

void OnlineJourney::Meet(BattleMode mode) {
  _checksums.clear();
  const auto search = [this, mode](bool isLast) {
    for (const auto& person : _people)
      if (person.searchesLast == isLast)
        person.partner->Ask(calls::StartSoloGameSearching, "", BattleModeExtension::ToProtocol(mode), false, {});
  };
  search(false);
  const auto launch = New<launch::BattleModeLauncher>(mode)->Start(MetaServer::Profile(), MetaServer::Config());
  const auto isFound = [&] {
    const std::lock_guard lock(_opened->mutex);
    return !_opened->name.empty();
  };
  Until([&] { return launch.IsDone() || isFound() || StandIn().IsSearching(MetaServer::Profile()->Id()); },
        "the search");
  search(true);
  StandIn().SetLongestSearch(0ms);
  Until([&] { return launch.IsDone(); }, "the battle's beginning");
  StandIn().SetLongestSearch(2min);
  launch.Result();
}

bool OnlineJourney::IsOnline() { return lockstep::SessionRunner::Default() && Game().IsOnline(); }

void OnlineJourney::ExpectEqualChecksums() {
  ASSERT_FALSE(_checksums.empty());
  for (const auto& person : _people) {
    if (!person.IsFighting()) continue;
    int compared = 0;
    for (const auto& [tick, checksum] : person.checksums) {
      const auto own = _checksums.find(tick);
      if (own == _checksums.end()) continue;
      ++compared;
      EXPECT_EQ(own->second, checksum) << "at the tick " << tick;
    }
    EXPECT_GT(compared, 0);
  }
}

void OnlineJourney::Live() {
  OpenRooms();
  for (auto left = GameTime::FrameDuration(); left > Time(); left -= kStep) {
    const auto step = std::min(left, kStep);
    Relay.Advance(step);
    for (auto& person : _people) person.Live(Relay.Now(), step);
  }
}

// The invited enter once the player is there, except for the one who shall be the room's master.
void OnlineJourney::OpenRooms() {
  const std::lock_guard lock(_opened->mutex);
  if (_opened->name.empty()) return;
  if (!_opened->players.empty()) {
    for (auto& person : _people) person.roomsMaster = _opened->players.front();
    Relay.Server.OpenRoom(_opened->name, std::exchange(_opened->players, {}), std::move(_opened->properties));
    for (auto& person : _people)
      if (person.comesFirst) person.Enter(_opened->name);
  }
  std::shared_ptr<online::SessionRealtimeConnector> connector;
  if (!BattleServices::TryGet(connector) || !connector->Room()) return;
  for (auto& person : _people)
    if (!person.comesFirst && person.lastStep > OnlinePerson::LastStep::Search) person.Enter(_opened->name);
  _opened->name.clear();
}

}  // namespace game
