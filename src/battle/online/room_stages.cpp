/*
 * Runs the two waits between connecting and the start of an online battle. The first stage joins
 * the room, publishes profiles, waits for the expected number of players, and then copies the
 * room's profiles into the holder. The second waits until the active players have reported that
 * they are loaded. Both poll the room through the connector, and the room can vanish during any
 * wait, so it is fetched and checked again after each one.
 */
#include "battle/online/room_stages.h"

#include <algorithm>

#include "battle/content/battle_mode_config.h"
#include "battle/online/battle_room.h"
#include "framework/logging/log_manager.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/tasks/frame_loop.h"
#include "ui/screens/screen_events.h"
#include "ui/windows/ui_service.h"

namespace game::online {
namespace {

const LoggerOf<SessionRoomConnectStage> s_log;

// Comes on top of the time for joining and for waiting for players, which LongestStage limits.
constexpr std::chrono::seconds kProfileReadDelay{30};
constexpr std::chrono::seconds kNamedMastersTurn{5};  // Then the relay's master makes the bots.

// The cast drops a fraction: a setting of 20.9 would give 20 seconds.
std::chrono::seconds LongestStage(const battle::IBattleModeProvider& provider) {
  return std::chrono::seconds(static_cast<int>(provider.BattleModeConfig->BattleConnectionMaxWaitingSeconds));
}

// Players who have dropped out can still be listed in the room, marked as inactive, so the size of
// the list alone would be too high.
std::ptrdiff_t CountActivePlayers(const relay::Room& room) {
  return std::ranges::count_if(room.players, [](const auto& player) { return !player.second.isInactive; });
}

}  // namespace

SessionRoomConnectStage::SessionRoomConnectStage(std::shared_ptr<SessionRealtimeConnector> connector,
                                                 std::shared_ptr<battle::BattleProfileHolder> holder,
                                                 std::shared_ptr<battle::IBattleModeProvider> provider,
                                                 std::string masterId)
    : _connector(std::move(connector)),
      _holder(std::move(holder)),
      _provider(std::move(provider)),
      _masterId(std::move(masterId)) {}

// True means that the holder has the profiles and the battle can go on. Joining and waiting for
// players share one deadline: if joining takes 4 of 20 seconds, 16 are left for the others.
Task<bool> SessionRoomConnectStage::Execute() {
  const auto end = GameTime::SinceStart() + LongestStage(*_provider);
  bool isRefused = false;
  // Subscribed before Connect, so that an error raised during that call isn't missed. Without the
  // flag a refusal would be noticed only when the time is up.
  const auto refusals = _connector->Error.Subscribe([&isRefused](ErrorCode) { isRefused = true; });
  _connector->Connect();
  co_await WaitUntil([&] { return _connector->Room() || isRefused; }, end - GameTime::SinceStart(), _battle);
  if (!_connector->Room()) co_return false;
  s_log.Information("Joined room");
  PublishProfiles();

  const auto playersToWait = PlayerExtensions::CalculatePlayerToWaitCount(*_connector->Room());
  s_log.Information("Players playersCount: {0} playersToWait: {1}", _connector->Room()->players.size(), playersToWait);
  // A lost room ends this wait as well, so a true result doesn't prove that everybody is there.
  // The check of the room below has to come first.
  const bool isInTime =
      co_await WaitUntil([&] { return !_connector->Room() || _connector->Room()->players.size() == playersToWait; },
                         end - GameTime::SinceStart(), _battle);
  const auto* const room = _connector->Room();
  if (!room) co_return false;
  s_log.Information("Players joined room {0}, was waiting for {1} players", room->players.size(), playersToWait);
  // When time runs out, two active players are enough to go on without the rest. With one there is
  // no opponent, and the stage fails.
  if (!isInTime && CountActivePlayers(*room) <= 1) co_return false;
  co_return co_await ReadBattleProfiles();
}

void SessionRoomConnectStage::PublishProfiles() {
  auto& client = *_connector->RelayClient();
  PlayerExtensions::UpdateLocalPlayerRoomProfile(client, *_holder->PlayerProfile());
  // With a named master, his client alone publishes the bots at this point, even if the relay has
  // made somebody else its master.
  if (_masterId.empty() ? client.IsMaster() : _masterId == client.UserId()) PublishBots();
}

void SessionRoomConnectStage::PublishBots() {
  SetRoomBotProfiles(*_connector->RelayClient(), _holder->BotProfilesPool());
}

// Waits for the bots and for a profile of each listed player, then fills the holder. Missing bots
// make it fail, while a missing player's profile only costs that player his seat.
Task<bool> SessionRoomConnectStage::ReadBattleProfiles() {
  const auto endOfTurn = GameTime::SinceStart() + kNamedMastersTurn;
  bool hasStoodIn = false;
  const auto areThere = [&] {
    const auto* const room = _connector->Room();
    const bool lacksBots = room && !IsRoomBotProfilesSet(*room) && GameTime::SinceStart() >= endOfTurn;
    // Checked at each poll, so a client that becomes the relay's master later can still step in.
    // The exchange comes last in the condition: the flag is set only when this client really
    // publishes, and it does so once.
    if (lacksBots && _connector->RelayClient()->IsMaster() && !std::exchange(hasStoodIn, true)) PublishBots();
    const auto hasProfile = [room](const auto& player) {
      return PlayerExtensions::TryGetRoomPlayerProfile(*room, player.second).has_value();
    };
    return !room || (IsRoomBotProfilesSet(*room) && std::ranges::all_of(room->players, hasProfile));
  };
  co_await WaitUntil(areThere, kProfileReadDelay, _battle);
  const auto* const room = _connector->Room();
  if (!room || !IsRoomBotProfilesSet(*room)) co_return false;

  const auto ownId = _holder->PlayerProfile()->id;
  for (const auto& [actor, player] : room->players) {
    s_log.Trace("Trying to cache {0} profile", player.userId);
    auto profile = PlayerExtensions::TryGetRoomPlayerProfile(*room, player);
    if (!profile) {
      // The exception is made for the log and isn't thrown. The loop goes on with the other
      // players.
      const InvalidOperationException error(Format("There is no profile of the player {0}.", player.userId));
      s_log.Write(LogLevel::Warning, std::make_exception_ptr(error),
                  "One of players in room possibly disconnected and it's ttl ended. See exception below");
      continue;
    }
    s_log.Trace("CacheRoomProfileAsBotProfile: {0} cached", profile->id);
    // The team is taken from the room and replaces whatever the published profile says.
    profile->teamIdx = PlayerExtensions::GetPlayerTeam(*room, player.userId);
    _holder->CacheProfile(std::make_shared<battle::RoomPlayerProfile>(std::move(*profile)), player.userId == ownId);
  }
  // The room's bots have to be in the pool before the refill, or this client would draw from its
  // own.
  _holder->SetBotProfilesPool(ReadBotRoomProfiles(*room));
  _holder->RefillCachedProfilesWithBots(*_provider);
  co_return true;
}

WaitForPlayerPreloadStage::WaitForPlayerPreloadStage(std::shared_ptr<SessionRealtimeConnector> connector,
                                                     std::shared_ptr<battle::IBattleModeProvider> provider)
    : _connector(std::move(connector)), _provider(std::move(provider)) {}

Task<WaitForPlayerPreloadStage::Result> WaitForPlayerPreloadStage::Execute() {
  // Nobody has heard it if the line was lost when the player had loaded.
  const auto returns = _connector->ConnectionStateChanged.Subscribe([this](ConnectionState state) {
    if (state == ConnectionState::InRoom) PlayerExtensions::SetLocalPlayerAsLoaded(*_connector->RelayClient());
  });
  // The check also does work: counting tells the versus screen about newly loaded players. With no
  // active player left it is true at once, since 0 >= 0, and the test for at least two catches
  // that.
  const bool areAllLoaded = co_await WaitUntil(
      [this] { return _connector->Room() && CountLoadedPlayers() >= CountActivePlayers(*_connector->Room()); },
      LongestStage(*_provider), BattleServices::GetBattleCancellationToken());
  const int loaded = _connector->Room() ? CountLoadedPlayers() : 0;
  // One loaded player has nobody to fight. With a room, 1 loaded of 2 active gives
  // LoadedPlayersLessThen2, and 2 of 3 gives NotAllPlayersLoaded. Without a room the count is 0
  // and the issue is NotInRoomState.
  if (loaded <= 1) {
    s_log.Information("Disconnected during loaded");
    co_return Result{
        loaded, _connector->Room() ? ConnectionIssueType::LoadedPlayersLessThen2 : ConnectionIssueType::NotInRoomState};
  }
  if (!areAllLoaded) s_log.Information("Opponent didn't load");
  co_return Result{loaded, areAllLoaded ? ConnectionIssueType::None : ConnectionIssueType::NotAllPlayersLoaded};
}

// A player who has loaded and then left doesn't count: his seat would stay empty, and the battle would never begin.
int WaitForPlayerPreloadStage::CountLoadedPlayers() {
  std::vector<std::string> loaded;
  for (const auto& [actor, player] : _connector->Room()->players)
    if (!player.isInactive && PlayerExtensions::IsLoaded(player)) loaded.push_back(player.userId);
  for (const auto& id : loaded) {
    // The count runs at every poll, but the event is raised once for each id. The set remembers
    // ids only for the screen; the number returned is counted afresh each time.
    if (!_shownAsReady.insert(id).second) continue;
    UIService::RaiseNew<ProfileLoadingStatusChangedEvent>([&id](auto& event) {
      event.isReady = true;
      event.profileId = id;
    });
  }
  return static_cast<int>(loaded.size());
}

}  // namespace game::online
