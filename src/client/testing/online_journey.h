// Journeys through battles against people, without their devices. The relay lies in this process and goes by the
// journey's clock, so that a minute without a connection takes no time. The others are a line, a simulation and little
// more:
//
//   StartClient();
//   auto& enemy = AddPerson();
//   Meet(BattleMode::PvpMode1X1);
//   enemy.weather.isCut = true;
//   Wait(10s);
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "backend/testing/memory_relay.h"
#include "battle/content/room_player_profile.h"
#include "battle/contracts/battle_mode_provider.h"
#include "battle/contracts/battle_profile_holder.h"
#include "client/testing/battle_journey.h"
#include "net/relay/relay_client.h"

namespace game {

class Partner;

// Another person in the player's room.
class OnlinePerson {
 public:
  // How far he goes on the way into a battle.
  enum class LastStep : std::uint8_t { Search, Join, Publish, Load, Fight };

  OnlinePerson(relay::MemoryRelay& relay, relay::MemoryRelay::Weather& weather, std::unique_ptr<Partner> partner,
               std::string secret, battle::BattleMode mode);
  ~OnlinePerson();

  void Enter(std::string room);  // in place of the backend's invitation
  void Leave();                  // for good
  // Each step of the relay's clock.
  void Live(relay::MemoryRelay::Time now, relay::MemoryRelay::Time elapsed);
  void Send(const lockstep::Command& command) { _session->SendCommand(command); }
  void SendAsBot(const lockstep::Command& command) { _session->SendCommand(_session->LocalPlayers().back(), command); }
  bool HasSeat() const { return _inputs && _inputs->HasStarted(); }
  bool IsFighting() const { return _session != nullptr; }
  const lockstep::Frame& Frame() const { return _session->VerifiedFrame(); }
  lockstep::PlayerRef Seat() const { return _session->LocalPlayers().front(); }

  relay::MemoryRelay::Weather& weather;  // on his line
  const std::string id;
  const std::unique_ptr<const Partner> partner;  // his account; include partner.h after all others
  relay::RelayClient client;
  LastStep lastStep = LastStep::Fight;
  bool comesFirst = false;    // and so is the relay's master
  bool searchesLast = false;  // after the player, whom the backend then names the room's master
  std::string roomsMaster;    // as the backend has named him; empty in rooms of the players' own
  bool makesRoom = false;     // where there is none of that name
  bool forgesIdentity = false;
  bool forgesSetup = false;
  // What he says of himself in the room and in the battle, in place of the truth.
  std::function<void(battle::RoomPlayerProfile&)> forgesProfile;
  std::function<void(simulation::RuntimePlayer&)> forgesRecord;  // also of his bots
  std::function<void(battle::RoomPlayerProfile&)> forgesBots;
  std::function<void(OnlinePerson&)> habit;         // what he does at each step in the room
  std::map<std::int32_t, std::uint64_t> checksums;  // by tick

 private:
  void PrepareBattle();
  void AskForSeats();
  void BeginBattle();

  const battle::BattleMode _mode;
  std::string _room;
  bool _isGone = false;
  bool _isPublished = false;
  bool _isLoaded = false;
  bool _hasFought = false;
  std::shared_ptr<battle::BattleModeProvider> _provider;
  std::shared_ptr<battle::BattleProfileHolder> _participants;
  std::shared_ptr<relay::RelayInputSource> _inputs;
  std::unique_ptr<lockstep::Session> _session;
};

class OnlineJourney : public BattleJourney {
 protected:
  OnlineJourney();
  ~OnlineJourney() override;

  // KeepResult stands for the screens that follow a battle, unless the journey is about them too.
  void StartClient(Options options = {.player = "veteran"}, bool showsResults = false);
  // Has the backend open its matches' rooms with this journey's relay. A backend that has started again needs it anew.
  void ServeMatches();
  OnlinePerson& AddPerson(battle::BattleMode mode);
  // The player and all who were added search, find each other, and fight; or the player falls back to bots.
  void Meet(battle::BattleMode mode);
  // Forgets the people of the last battle.
  void SendEverybodyAway();

  static bool IsOnline();
  // Compares the checksums of the last tick for which every client has one.
  void ExpectEqualChecksums();

  relay::MemoryRelay Relay;
  relay::MemoryRelay::Weather Weather;  // on the player's own line
  bool HasNetwork = true;
  std::string LastRelay;  // the host that the client has last connected to; empty for the settings' own

  void TearDown() override;

 private:
  class Access;
  void Live();
  void OpenRooms();

  std::deque<relay::MemoryRelay::Weather> _weathers;  // for as long as the relay, which looks at them
  std::deque<OnlinePerson> _people;
  std::map<std::int32_t, std::uint64_t> _checksums;
  struct OpenedRoom;
  std::shared_ptr<OpenedRoom> _opened;  // shared with the backend's thread
  Subscription _life;
  Subscription _ticks;
};

}  // namespace game
