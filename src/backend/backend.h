// The stand-in for the game's backend: a server for real clients.
#pragma once

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <random>
#include <string>
#include <string_view>
#include <thread>
#include <utility>
#include <vector>

#include "backend/answers.h"
#include "backend/config_web.h"
#include "backend/matchmaker.h"
#include "backend/outside_services.h"
#include "backend/players.h"
#include "backend/relay/udp_relay.h"
#include "backend/starting_player.h"
#include "net/server/frame_server.h"
#include "protomodel/rpc/rpc.proto.h"

namespace game {

class Backend final {
 public:
  struct Options {
    std::filesystem::path players;  // the folder of the accounts
    std::filesystem::path content = GameContentFolder();
    std::string address = "127.0.0.1";               // outside services are for the loopback address alone
    int grpcPort = 0;                                // free ports where none are given
    int webPort = 0;                                 // of the websocket and of HTTP
    int relayPort = 0;                               // UDP
    std::chrono::milliseconds searchTime{3000};      // until an opponent is found; three times that until a bot is
    std::chrono::milliseconds longestBreak{30'000};  // of a player's line that costs him neither team nor search
    int oldestVersion = 0;                           // of clients that are let in
    std::string newPlayers = "recruit";              // the starting player that a sign-up becomes
    // For tests: what other backends may do in their own way. Sections of the configuration are named by Base64 and are
    // listed though they are empty, and friends come without a result.
    bool hasOtherHabits = false;
  };
  explicit Backend(const Options& options);
  Backend(const Backend&) = delete;
  ~Backend();

  int GrpcPort() const { return _server.GrpcPort(); }
  int WebPort() const { return _server.WebPort(); }
  int RelayPort() const { return _relay.Port(); }

  // For tests, and from any thread. In maintenance every call is refused.
  void SetStatus(ServerStatus status) { _web.SetStatus(status); }
  // What becomes of all calls, logins among them, or of one method's, until Trouble::None. All but refused ones are
  // carried out.
  enum class Trouble : std::uint8_t {
    None,
    Late,  // until then
    Silent,
    Cut,  // the connection ends in place of an answer
    Refused
  };
  void SetTrouble(Trouble trouble, std::optional<RpcMethod> method = {});
  bool HasMetTrouble();  // whether a call has, since it was set
  void SetLongestSearch(std::chrono::milliseconds time);
  bool IsSearching(const std::string& playerId);
  bool IsConnected(const std::string& playerId);
  // Matches get their rooms there, and not at the backend's own relay. Called on the backend's thread.
  void OpenRoomsWith(Matchmaker::OpenRoom openRoom);
  // The relay's thread calls these two. They wait for no call, because the battles would wait too.
  void NoteBattle(const std::string& playerId, const std::string& room, bool isOn);
  std::optional<std::string> SecretOf(const std::string& playerId) const { return _players.SecretOf(playerId); }
  OutsideServices& Outside() { return _outside; }
  void SendEvent(const std::string& playerId, RpcMethod method, const protomodel::Any& event);
  // All games have ended, though their lines may not have yet. Whoever is there until the backend ends leaves no
  // battle.
  void ForgetClients();
  // Changes an account as the game's staff would, to send a parcel for example, and pushes its profile to the player.
  void EditProfile(const std::string& playerId, const std::function<void(Profile&)>& edit);

 private:
  Answers MakeAnswers(const Options& options);
  FrameServer::Handlers MakeHandlers(const Options& options);
  void OnAdWatched(const std::string& playerId, const std::string& itemId);
  bool OnPaid(const WebPayment& payment);

  void HearOfBattles();
  void HearOfBattle(const std::string& playerId, const std::string& room, bool isOn);
  void Receive(const ClientConnection& client, protomodel::grpc::Frame frame);
  Trouble TroubleOf(RpcMethod method) const;
  void RunMatchmaker(const std::stop_token& stop);
  void Forget(const ClientConnection& client);
  void GiveUpLostPlayers();
  void GiveUp(Player& player);
  void Reply(const ClientConnection& client, const protomodel::grpc::Frame& frame);
  protomodel::Any Answer(const ClientConnection& client, RpcMethod method, std::string_view request);
  void ClaimAccounts(const ClientConnection& client, RpcMethod method);
  protomodel::Any AnswerPlayer(Player& player, RpcMethod method, std::string_view request);
  void UpdateSeasons();
  bool CatchUpWith(Player& player);
  void GuessSeason(Player& player) const;
  void Resume(Player& player);
  void BeginAnew(Player& player);
  void EndActivity(Player& player);
  void LeaveMatch(Player& player);
  LoginResponse SignIn(const ClientConnection& client, const protomodel::rpc::SignInRequest& request);
  LoginResponse LogIn(const ClientConnection& client, const protomodel::rpc::ClientInfo& info, Player& player);
  bool IsSupported(const protomodel::rpc::ClientInfo& info) const;
  bool IsNetworkToken(const protomodel::social::SocialNetwork& network);
  ClientConnection ClientOf(const Player* player) const;  // where the player has logged in last; null when that is gone
  Player& PlayerOf(const ClientConnection& client);

  const int _oldestVersion;
  const bool _hasOtherHabits;
  const std::chrono::milliseconds _longestBreak;
  const bool _isShared;  // with other machines, whose players may be anybody
  Config _config;        // Its seasons move on, under the mutex.
  const StartingPlayer _newPlayers;
  ConfigSections _sections;
  ConfigWeb _web;
  OutsideServices _outside;

  struct BattleNews {
    std::string playerId;
    std::string room;
    bool isOn;
  };
  std::mutex _mutexOfNews;
  std::vector<BattleNews> _news;  // which the relay has told, and the backend hasn't heard yet

  std::mutex _mutex;                            // of all below
  std::mt19937 _seeds{std::random_device()()};  // for the generator of the thread that answers a call
  Rate _signUps;
  Players _players;
  std::map<ClientConnection, Player*> _clients;
  std::map<const Player*, ClientConnection> _latest;
  std::vector<std::pair<ClientConnection, protomodel::grpc::Frame>>
      _events;  // follow the answer to the call that has raised them
  Trouble _trouble = Trouble::None;
  std::optional<RpcMethod> _troubledMethod;  // or all
  bool _hasMetTrouble = false;
  bool _isEnding = false;
  std::vector<std::pair<ClientConnection, protomodel::grpc::Frame>> _late;
  const Push _push;
  const Answers _answers;
  Matchmaker _matchmaker;
  relay::UdpRelay _relay;
  // These two end first: the others are used on their threads.
  FrameServer _server;
  std::jthread _matchmaking;
  Subscription _onAdWatched;
};

}  // namespace game
