#include "backend/backend.h"

#include <condition_variable>
#include <tuple>
#include <utility>

#include "backend/asset_web.h"
#include "backend/catch_up.h"
#include "backend/leaderboards.h"
#include "backend/rewards.h"
#include "backend/web_payments.h"
#include "meta/rules/battle_pass_ops.h"
#include "net/calls/match_calls.h"
#include "net/calls/shop_calls.h"
#include "net/settings/distance.h"
#include "platform/core/call_safely.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/random.h"
#include "platform/core/unobserved_errors.h"
#include "platform/storage/files.h"
#include "protomodel/clock.h"
#include "protomodel/player/mail/mail.proto.h"
#include "protomodel/rpc/rpcBase.proto.h"

namespace game {

using protomodel::grpc::Frame;

namespace {

using namespace protomodel::rpc;
using protomodel::Any;
using protomodel::grpc::FrameType;
using protomodel::player::PlayerStatus;
using protomodel::requests::BattleMode;

constexpr int kMostSignUps = 30;  // in a minute. Each account is kept, and takes its time.

// Ends a call with an error in place of a response.
class RefusalException : public Exception {
 public:
  // The exception carries the whole RpcError, so that Receive can pack it into the reply as it is.
  RefusalException(RpcErrorType type, const std::string& description, std::int64_t maintenanceEnds = 0)
      : Exception(description) {
    _error.type = type;
    _error.description = description;
    _error.maintenanceEnds = maintenanceEnds;
  }
  const RpcError& Error() const { return _error; }

 private:
  RpcError _error;
};

Frame EventFrame(RpcMethod method, const Any& event) {
  Frame frame;
  frame.type = FrameType::Event;
  frame.method = method;
  frame.payload = event;
  return frame;
}

Any UpdateOf(const Player& player) {
  UpdateEvent event;
  event.profile = player.profile;
  return Any::Pack(event);
}

// Outside services, and the pages of theirs that links lead to, are for the players of this machine.
bool HasOutsideServices(const Backend::Options& options) {
  return DistanceTo(options.address) == Distance::ThisMachine;
}

// What stays the same when the game is started again on a device.
ClientInfo DeviceOf(ClientInfo info) {
  // A start after a crash would otherwise look like another device when SignIn compares the two,
  // and would end the player's search or battle.
  info.crashedLastSession = false;
  return info;
}

// A declined login is an ordinary response with a result, unlike a RefusalException, which turns
// the reply into an error frame.
LoginResponse Decline(LoginResponse::LoginResult result) {
  LoginResponse response;
  response.result = result;
  return response;
}

}  // namespace

// Members are set up in the order in which the class declares them, whatever the order here, and
// several of them get callbacks that use this object. The longest search follows from the
// shortest: with a searchTime of 10 seconds it is 30.
Backend::Backend(const Options& options)
    : _oldestVersion(options.oldestVersion),
      _hasOtherHabits(options.hasOtherHabits),
      _longestBreak(options.longestBreak),
      _isShared(DistanceTo(options.address) != Distance::ThisMachine),
      _config(LoadGameContent(options.content)),
      _newPlayers(options.content, options.newPlayers),
      _sections(_config, _hasOtherHabits),
      _web(_sections, IdentityOfAccounts(options.players)),
      _outside(options.players / "Collected", [this](const WebPayment& payment) { return OnPaid(payment); }),
      _players(options.players),
      _push([this](const Player& player, RpcMethod method, const Any& event) {
        // This only queues. Whoever holds the mutex sends the queue when his work is done. Events
        // for a player without a line are dropped.
        if (const auto client = ClientOf(&player)) _events.emplace_back(client, EventFrame(method, event));
      }),
      _answers(MakeAnswers(options)),
      _matchmaker{.config = _config,
                  .push = _push,
                  .openRoom =
                      [this](auto... room) {
                        // The room's arguments are copied into the posted function, so it doesn't
                        // depend on those of the caller.
                        _relay.Post([room...](relay::RelayServer& server) { server.OpenRoom(room...); });
                      },
                  .shortestSearch = options.searchTime,
                  .longestSearch = 3 * options.searchTime},
      _relay(
          options.relayPort, [this](const std::string& playerId) { return SecretOf(playerId); }, options.address),
      _server(MakeHandlers(options), options.grpcPort, options.webPort, options.address),
      _matchmaking([this](const std::stop_token& stop) { RunMatchmaker(stop); }),
      _onAdWatched(_outside.AdWatched.Subscribe(
          [this](const std::string& playerId, const std::string& itemId) { OnAdWatched(playerId, itemId); })) {
  // The relay gets its listener in the body, when all members exist that NoteBattle uses.
  _relay.Post([this](relay::RelayServer& server) {
    server.TellBattles([this](const auto&... battle) { NoteBattle(battle...); });
  });
}

FrameServer::Handlers Backend::MakeHandlers(const Options& options) {
  const bool hasServices = HasOutsideServices(options);
  FrameServer::Handlers handlers{.received = [this](const auto& client, const Frame& frame) { Receive(client, frame); },
                                 .ended = [this](const auto& client) { Forget(client); }};
  // The order of the cases matters: without outside services a path under /page/ falls through to
  // the last one. That one alone takes the mutex here, because _web was built with _sections,
  // which UpdateSeasons replaces under it.
  handlers.get = [this, hasServices, assets = options.content / "assets"](const std::string& path) {
    if (path.starts_with("/page/") && hasServices) return _outside.Page(path);
    if (path.starts_with("/assets/")) return GetRemoteAsset(assets, path);
    const std::lock_guard lock(_mutex);
    return _web.Get(path);
  };
  if (hasServices) handlers.post = [this](const WebPost& request) { return _outside.Post(request); };
  return handlers;
}

// The last news of battles is taken in before the backend goes. _isEnding then keeps Forget from
// noting a lost line for players whom the end itself cuts off. The lock is released at the end of
// this body, before the members are destroyed, so threads that still wait for it can finish.
Backend::~Backend() {
  const std::lock_guard lock(_mutex);
  HearOfBattles();
  _isEnding = true;
}

void Backend::OnAdWatched(const std::string& playerId, const std::string& itemId) {
  {
    // The lock has to be gone before EditProfile, which takes it itself. The check comes first
    // because EditProfile throws for an unknown id.
    const std::lock_guard lock(_mutex);
    const auto* const player = _players.Find(playerId);
    if (!player || player->isDeleted) return;
  }
  EditProfile(playerId, [&](Profile& profile) { CreditAd(itemId, _config, profile); });
}

// Returns whether the goods were delivered, and nothing else: a profile that has only caught up
// with the time is sent to the client, but the result is still false.
bool Backend::OnPaid(const WebPayment& payment) {
  const std::lock_guard lock(_mutex);
  const protomodel::StoppedClock clock(Now());
  Random::Seed(static_cast<std::uint32_t>(_seeds()));
  auto* const player = _players.Find(payment.playerId);
  if (!player || player->isDeleted || _players.AreOpenElsewhere()) return false;
  UpdateSeasons();
  // The account is brought up to date before the goods are added, so that they land in the profile
  // as it is now.
  const bool isChanged = CatchUpWith(*player);
  const bool isDelivered = DeliverWebPayment(payment, _config, _answers, *player);
  if (isDelivered) CallSafely([&] { _players.Keep(*player); });  // The goods are safe already.
  if (const auto client = ClientOf(player); client && (isDelivered || isChanged))
    Reply(client, EventFrame(RpcMethod::Update, UpdateOf(*player)));
  return isDelivered;
}

void Backend::RunMatchmaker(const std::stop_token& stop) {
  constexpr std::chrono::milliseconds kPeriod{50};
  std::condition_variable_any pause;
  std::unique_lock lock(_mutex);
  Random::Seed(static_cast<std::uint32_t>(_seeds()));
  // Waiting releases the mutex for up to 50 milliseconds, in which calls can be answered. The wait
  // returns true, and ends the loop, once a stop is requested.
  while (!pause.wait_for(lock, stop, kPeriod, [&stop] { return stop.stop_requested(); })) {
    // News and lost players come first, so that StartBattles sees who has left his battle or been
    // given up. The events of all three steps go out together at the end.
    HearOfBattles();
    GiveUpLostPlayers();
    _matchmaker.StartBattles(_players);
    for (const auto& [receiver, event] : std::exchange(_events, {})) Reply(receiver, event);
  }
}

void Backend::SetLongestSearch(std::chrono::milliseconds time) {
  const std::lock_guard lock(_mutex);
  // Resume measures a broken search against the same limit.
  _matchmaker.longestSearch = time;
}

bool Backend::IsSearching(const std::string& playerId) {
  const std::lock_guard lock(_mutex);
  const auto* const player = _players.Find(playerId);
  return player && player->searchedBattle != BattleMode::None;
}

bool Backend::IsConnected(const std::string& playerId) {
  const std::lock_guard lock(_mutex);
  // An unknown player is null here, and LogIn puts no null into _latest, so the answer is false.
  return ClientOf(_players.Find(playerId)) != nullptr;
}

void Backend::OpenRoomsWith(Matchmaker::OpenRoom openRoom) {
  // The matchmaker opens rooms under this mutex, so the function isn't exchanged during a round.
  const std::lock_guard lock(_mutex);
  _matchmaker.openRoom = std::move(openRoom);
}

// Called by the relay. It takes only the mutex of the news, so the relay needn't wait while an
// account is written to the disk under the other one.
void Backend::NoteBattle(const std::string& playerId, const std::string& room, bool isOn) {
  const std::lock_guard lock(_mutexOfNews);
  _news.push_back({playerId, room, isOn});
}

// The caller holds _mutex. The list is swapped out under its own mutex and worked through after
// that is released, so that NoteBattle isn't held up by the saving.
void Backend::HearOfBattles() {
  std::vector<BattleNews> all;
  {
    const std::lock_guard lock(_mutexOfNews);
    all.swap(_news);
  }
  for (const auto& [playerId, room, isOn] : all) HearOfBattle(playerId, room, isOn);
}

// A match that has failed is no longer his, so that nothing can count him as having left it.
void Backend::HearOfBattle(const std::string& playerId, const std::string& room, bool isOn) {
  auto* const player = _players.Find(playerId);
  // News of a room that is no longer the player's comes too late and changes nothing.
  if (!player || player->match.room != room) return;
  auto& match = player->match;
  match.isSeated = isOn;
  // Both names are references into the match, so the assignments below move its real parts. When a
  // battle goes off, state moves to failure; when it comes on again, failure moves back to state.
  // If the part to be moved holds no match, nothing is moved or saved.
  const auto [from, to] = isOn ? std::tie(match.failure, match.state) : std::tie(match.state, match.failure);
  if (from.matchId.empty()) return;
  to = std::exchange(from, {});
  CallSafely([&] { _players.Save(*player); });
}

Answers Backend::MakeAnswers(const Options& options) {
  // This function runs on the profile after each successful call, before it is compared and saved,
  // so funds that follow from a change are in the same answer.
  Answers answers(_players, [this](Profile& profile) { UpdateFunds(_config, profile); });
  answers.On(calls::GetConfig, [this](const Player&, const auto& request, auto& response) {
    // The handler reaches _sections through this object at each call, and so answers with the new
    // ones after a change of season.
    response = _sections.Answer(request);
    return true;
  });
  answers.On(calls::DeleteProfile, [this](Player& player, const auto&...) {
    _players.Delete(player);
    // A deleted player mustn't stay in a search or a team, so he is given up like one who has been
    // away too long.
    GiveUp(player);
    return true;
  });
  AddMatchAnswers(_config, answers);
  AddCollectionAnswers(_config, answers);
  AddSkillAnswers(_config, answers);
  AddJokerAnswers(_config, answers);
  AddShopAnswers(_config, answers);
  if (HasOutsideServices(options))
    AddWebPaymentAnswers(_outside, _config, answers);
  else
    answers.Refuse(calls::CreatePaymentLink);  // The client goes on to its store.
  AddFundAnswers(_config, answers);
  AddQuestAnswers(_config, answers);
  AddPassAnswers(_config, answers);
  AddEventAnswers(_config, _players, answers);
  AddProfileAnswers(_config, _players, answers);
  AddAccountAnswers(_players, [this](const auto& network) { return IsNetworkToken(network); }, answers);
  AddFriendAnswers(_config, _players, _push, answers);
  AddTeamAnswers(_config, _players, _push, answers);
  return answers;
}

// Without a method the trouble befalls all of them. Frames held back as Late go out in their old
// order once the trouble is set to None; a change to another trouble leaves them waiting.
void Backend::SetTrouble(Trouble trouble, std::optional<RpcMethod> method) {
  const std::lock_guard lock(_mutex);
  _trouble = trouble;
  _troubledMethod = method;
  _hasMetTrouble = false;
  if (trouble == Trouble::None)
    for (const auto& [client, frame] : std::exchange(_late, {})) client->Send(frame);
}

bool Backend::HasMetTrouble() {
  const std::lock_guard lock(_mutex);
  return _hasMetTrouble;
}

Backend::Trouble Backend::TroubleOf(RpcMethod method) const {
  // With no method set, value_or gives back the one asked about, which equals itself, so any
  // method matches. With Ping set, only Ping does.
  return _troubledMethod.value_or(method) == method ? _trouble : Trouble::None;
}

void Backend::SendEvent(const std::string& playerId, RpcMethod method, const Any& event) {
  const std::lock_guard lock(_mutex);
  // The event goes through Reply at once, not through the queue, so a trouble set for its method
  // befalls it too.
  if (const auto client = ClientOf(_players.Find(playerId))) Reply(client, EventFrame(method, event));
}

// The id has to be known, since at() throws otherwise. Funds are updated as after a call, the
// account is kept, and a client that is there gets the whole profile.
void Backend::EditProfile(const std::string& playerId, const std::function<void(Profile&)>& edit) {
  const std::lock_guard lock(_mutex);
  const protomodel::StoppedClock clock(Now());
  auto& player = _players.All().at(playerId);
  edit(player.profile);
  UpdateFunds(_config, player.profile);
  _players.Keep(player);
  if (const auto client = ClientOf(&player)) Reply(client, EventFrame(RpcMethod::Update, UpdateOf(player)));
}

void Backend::Receive(const ClientConnection& client, Frame frame) {
  const std::lock_guard lock(_mutex);
  const protomodel::StoppedClock clock(Now());
  Random::Seed(static_cast<std::uint32_t>(_seeds()));
  // A battle's end may have been noted since the last round, and the handlers should find the
  // match as it is now.
  HearOfBattles();
  // The frame itself becomes the reply: the request is moved out, and only the payload, and the
  // type in case of an error, are replaced. The rest goes back as it came.
  const auto request = std::move(frame.payload.Set().value);
  const auto refuse = [&](const RpcError& error) {
    frame.type = FrameType::Error;
    frame.payload = Any::Pack(error);
  };
  // The handlers go from the particular to the general: a refusal brings its own error, a
  // malformed request becomes InvalidRequest, and whatever else happens is reported here and
  // reaches the client as Technical.
  try {
    frame.payload = Answer(client, frame.method, request);
  } catch (const RefusalException& refusal) {
    refuse(refusal.Error());
  } catch (const FormatException& error) {  // The client needn't repeat it.
    refuse(RefusalException(RpcErrorType::InvalidRequest, error.Message()).Error());
  } catch (const std::exception& error) {
    UnobservedErrors::Report(std::current_exception());  // It may name the host's folders.
    const bool isOfDisk = dynamic_cast<const FileException*>(&error) != nullptr;
    refuse(RefusalException(RpcErrorType::Technical,
                            isOfDisk ? "PopupsMessages/SERVER_DISK_MAY_BE_FULL" : "The backend has failed.")
               .Error());
  }
  // The reply goes before the events. After a login the client thus has its profile before it
  // hears of a match that it missed.
  Reply(client, frame);
  for (const auto& [receiver, event] : std::exchange(_events, {})) Reply(receiver, event);
}

void Backend::Reply(const ClientConnection& client, const Frame& frame) {
  const auto trouble = TroubleOf(frame.method);
  if (trouble != Trouble::None) _hasMetTrouble = true;
  switch (trouble) {
    case Trouble::Late: _late.emplace_back(client, frame); break;
    case Trouble::Silent: break;
    case Trouble::Cut: client->Cut(); break;
    // Refused ends up here as well as None: Answer has already turned the call into an error,
    // which has to be sent.
    default: client->Send(frame);
  }
}

// The checks go from the widest to the narrowest: maintenance stops even logins, then comes a
// trouble set for the method, then the claim to the accounts. Only SignUp and SignIn do without a
// logged-in player.
Any Backend::Answer(const ClientConnection& client, RpcMethod method, std::string_view request) {
  const auto status = _web.Status();
  if (status.mode == ServerStatus::Mode::Maintenance)
    throw RefusalException(RpcErrorType::Maintenance, "The backend is in maintenance.", status.maintenanceEnds);
  if (TroubleOf(method) == Trouble::Refused)
    throw RefusalException(RpcErrorType::Technical, "The backend is in trouble.");
  if (!_players.AreClaimed()) ClaimAccounts(client, method);

  switch (method) {
    case RpcMethod::SignUp: {
      const auto signUp = protomodel::Parse<SignUpRequest>(request);
      const auto& info = signUp.info.OrEmpty();
      if (!IsSupported(info)) return Any::Pack(Decline(LoginResponse::LoginResult::UnsupportedVersion));
      if (_isShared && !_signUps.Allows(kMostSignUps))
        throw RefusalException(RpcErrorType::Technical, "PopupsMessages/TOO_MANY_NEW_PLAYERS");
      auto& player = _players.Create(_newPlayers.CreateProfile(_config));
      // A token that isn't valid, or a network that already has an account, doesn't stop the
      // sign-up. The account is then made without the binding.
      if (const auto& network = signUp.networkToBind.OrEmpty();
          IsNetworkToken(network) && !_players.FindByNetwork(network))
        player.boundNetwork = network;
      player.hasNewCredentials = true;
      return Any::Pack(LogIn(client, info, player));
    }
    case RpcMethod::SignIn: return Any::Pack(SignIn(client, protomodel::Parse<SignInRequest>(request)));
    default: break;
  }
  auto& player = PlayerOf(client);
  player.lastSeen = Now();
  // The first call after a login with id and secret shows that the login has arrived, so the
  // credentials stop being new. After a login by network hasSignedIn is false, and they stay new.
  if (std::exchange(player.hasSignedIn, false)) player.hasNewCredentials = false;
  UpdateSeasons();
  // A client that has been there for so long that it knows no season any more gets the new ones with another login.
  if (method == RpcMethod::Ping && player.lastKnownSeason != 0 && player.lastKnownSeason < Now()) client->Cut();
  // If the account had to catch up, the update is built after the handler has run and holds both
  // changes. It is queued, so it follows the answer.
  if (!CatchUpWith(player)) return AnswerPlayer(player, method, request);
  auto answer = AnswerPlayer(player, method, request);
  _push(player, RpcMethod::Update, UpdateOf(player));  // Not every answer holds the profile.
  return answer;
}

// Whoever logs in here goes on here, with what he has done elsewhere. A backend that only starts, as after a crash,
// takes nothing from him.
void Backend::ClaimAccounts(const ClientConnection& client, RpcMethod method) {
  if (method != RpcMethod::SignUp && method != RpcMethod::SignIn) {
    // Called for its exceptions: a line on which nobody has logged in is told so, instead of being
    // told of a login elsewhere.
    PlayerOf(client);
    throw RefusalException(RpcErrorType::ConcurrentAccess, "The player has logged in elsewhere.");
  }
  // Both maps are emptied before the lines are cut. Forget then finds no login for them and
  // doesn't save players as they were known here.
  _latest.clear();
  for (const auto& [other, player] : std::exchange(_clients, {}))
    if (other != client) other->Cut();
  _players.Claim();
}

Any Backend::AnswerPlayer(Player& player, RpcMethod method, std::string_view request) {
  // A ping comes back with the content it had, and needs no handler.
  if (method == RpcMethod::Ping) return Any::Pack(protomodel::Parse<PingMessage>(request));
  const auto* const answer = _answers.Find(method);
  if (!answer) throw RefusalException(RpcErrorType::InvalidRequest, Format("There is no call {0}.", method));
  auto response = (*answer)(player, request);
  // With the other habits this one response goes out with its result emptied, and the rest of it
  // unchanged.
  if (_hasOtherHabits && method == RpcMethod::GetFullFriendsInfo) {
    auto friends = protomodel::Parse<GetFullFriendsInfoResponse>(response.value);
    friends.result = {};
    response = Any::Pack(friends);
  }
  return response;
}

// Finds the account by network if one is given, else by id, and needs proof before it changes
// anything. Then there are three ways: a running client that reconnects resumes, a client with new
// credentials resumes if it was seen recently enough, and anyone else begins anew.
LoginResponse Backend::SignIn(const ClientConnection& client, const SignInRequest& request) {
  const auto& info = request.info.OrEmpty();
  if (!IsSupported(info)) return Decline(LoginResponse::LoginResult::UnsupportedVersion);
  const auto& network = request.network.OrEmpty();
  auto* const player = network.id.empty() ? _players.Find(request.playerId) : _players.FindByNetwork(network);
  // Wrong credentials would make the client erase them, though the file may yet be repaired.
  if (_players.IsDamaged(request.playerId) || (!player && IsNetworkToken(network) && _players.IsDamaged(network)))
    throw RefusalException(RpcErrorType::Technical, "PopupsMessages/ACCOUNT_DAMAGED");
  const bool isProven = !player              ? false
                        : network.id.empty() ? player->secret == request.secret
                                             : IsNetworkToken(network);
  if (!isProven) return Decline(LoginResponse::LoginResult::WrongCredentials);
  // A client tells whether it has signed in with its credentials before. One that had them from its last login hasn't,
  // and may be in a battle.
  const bool isByNetwork = !network.id.empty();
  // The limit is the time for which the relay keeps a place. Whoever was last seen longer ago
  // begins anew, even with new credentials.
  const bool mayBeKept =
      Now() - player->lastSeen <= std::chrono::milliseconds(relay::RelayServer::kPlaceIsKept).count();
  if (request.reconnect) {
    // This device has been running all the time, but his search or battle may be another one's.
    const auto isOther = [&](const auto& device) { return device && *device != DeviceOf(info); };
    // The search and the match are compared one by one, since each may belong to a different
    // device from the one that reconnects.
    if (isOther(player->device)) EndActivity(*player);
    if (isOther(player->match.device) && !player->match.IsLeft()) LeaveMatch(*player);
    Resume(*player);
  } else if (player->hasNewCredentials && !isByNetwork && mayBeKept) {
    // If he comes to the menus without a result, he may have closed the game, or fight on with another device.
    player->match.leftSince = player->lostSince;
    if (ClientOf(player)) player->match.Leave();
    Resume(*player);
  } else {
    BeginAnew(*player);
  }
  // A login by network hands the client an id and a secret that it may not have had, so its next
  // login may come with new credentials.
  player->hasNewCredentials |= isByNetwork;
  player->hasSignedIn = !isByNetwork;
  return LogIn(client, info, *player);
}

// The player's line had broken, and he goes on with what he was doing, unless that was a search that would be over by
// now.
void Backend::Resume(Player& player) {
  // With a longest search of 30 seconds, one begun 40 seconds ago is ended here and its timeout
  // stored as the result, which LogIn may pass on. One begun 20 seconds ago goes on.
  const bool isPast = Now() - player.searchedSince > _matchmaker.longestSearch.count();
  if (player.searchedBattle == BattleMode::None || !isPast) return;
  player.searchedBattle = BattleMode::None;
  player.searchResult = {Now(), RpcMethod::MatchSearchTimedOut, Any::Pack(MatchSearchTimedOutEvent())};
}

// The player has started the game again. Of what he was doing only his team is left, which his client leaves by itself.
void Backend::BeginAnew(Player& player) {
  auto& account = player.profile.info.Set();
  // This has to happen before LogIn, which sets lastSeen to the present. LogIn also saves what is
  // changed here.
  account.previousSession = player.lastSeen;
  ++account.sessionCounter;
  EndActivity(player);
  LeaveMatch(player);
}

void Backend::EndActivity(Player& player) {
  // The search is cancelled first, and then its result is cleared, so that LogIn has no old event
  // to send.
  CancelSearch(player, _players, _push);
  player.searchResult = {};
  player.status = PlayerStatus::Online;
}

// He comes without the battle that he was in. Another device may go on with it.
void Backend::LeaveMatch(Player& player) {
  const bool isElsewhere = ClientOf(&player) != nullptr;
  // With no other line and no loss noted, the match isn't left here. That is so when the backend
  // itself ended, as Forget notes no loss then.
  if (isElsewhere || player.lostSince != 0) player.match.Leave();
  // His client may yet report a victory for which it had no line. If it comes to the menus without one, he has lost.
  if (!isElsewhere && player.match.IsLeft() && player.match.leftSince == 0)
    player.match.leftSince = player.lostSince != 0 ? player.lostSince : Now();
}

void Backend::UpdateSeasons() {
  // The sections are rebuilt only if a season has moved, and in the same object, to which others
  // may hold on.
  if (MoveSeasons(_config, Now())) _sections = ConfigSections(_config, _hasOtherHabits);
}

// Earlier versions noted no season. Whoever wasn't there in the last one has the pass of an earlier round.
void Backend::GuessSeason(Player& player) const {
  const auto season = BattlePassOps::GetConfig(_config, player.profile.battlePass.OrEmpty().id);
  if (!season || !player.season.id.empty()) return;
  // The last season is taken to be as long as the present one. If that runs from 300 to 400, the
  // last began at 200: a player last seen at 150 gets the season with the start 200, one seen at
  // 250 gets none.
  const auto startOfLast = season->startTime - (season->endTime - season->startTime);
  if (player.lastSeen < startOfLast) player.season = {season->id, startOfLast};
}

// Brings the account up to date. Says whether that has changed the profile.
bool Backend::CatchUpWith(Player& player) {
  // Only the profile is compared and decides whether the account is kept. A caller that has
  // changed other parts of the player saves them itself, as LogIn does.
  const auto before = player.profile;
  CatchUp(_config, _players.All(), player);
  if (player.profile == before) return false;
  _players.Keep(player);
  return true;
}

// Other players are told with which simulation he plays.
bool Backend::IsSupported(const ClientInfo& info) const {
  return info.version >= _oldestVersion && info.simVersion.size() <= kLongestName;
}

bool Backend::IsNetworkToken(const protomodel::social::SocialNetwork& network) {
  return _outside.IsTokenOf(ToString(network.networkType), network.id, network.token);
}

LoginResponse Backend::LogIn(const ClientConnection& client, const ClientInfo& info, Player& player) {
  // An older line of the same player stays in _clients, but _latest now names the new one.
  // PlayerOf therefore refuses calls on the old line, and its end doesn't mark the player as lost.
  _clients[client] = &player;
  _latest[&player] = client;
  player.lostSince = 0;
  if (player.status == PlayerStatus::Offline) player.status = ActivityOf(player);
  UpdateSeasons();
  // The latest end of all seasons that the client is told of now. A ping after that time cuts the
  // line, so that it logs in again.
  for (const auto& [id, season] : _config.battlePasses)
    player.lastKnownSeason = std::max(player.lastKnownSeason, season->endTime);
  // This compares lastSeen with the seasons, so it has to come before the next line overwrites it.
  GuessSeason(player);
  player.lastSeen = Now();
  player.device = DeviceOf(info);
  player.profile.info.Set().simVersion = info.simVersion;
  // CatchUpWith keeps the account if the profile has changed. Otherwise it is saved here, because
  // the device, the time and the login flags have changed in any case.
  if (!CatchUpWith(player)) _players.Save(player);

  LoginResponse response;
  response.playerId = player.id;
  response.secret = player.secret;
  response.profile = player.profile;
  response.usedHashesByConfigId = _sections.Hashes();
  response.configPartial.Set().version = _config.version;  // The parts outside all sections come with the login.
  response.configPartial->tag = _config.tag;
  response.time = Now();
  if (!player.boundNetwork.id.empty()) response.boundNetwork = player.boundNetwork;
  response.lobby = TeamOf(player);
  // Queued rather than sent, so that Receive puts it behind the login's answer.
  if (MayHaveMissedMatch(player))
    _events.emplace_back(client, EventFrame(player.searchResult.method, player.searchResult.event));
  return response;
}

// His line may only have broken for a moment.
void Backend::Forget(const ClientConnection& client) {
  const std::lock_guard lock(_mutex);
  // A battle that ended together with the line is noted before the player is saved.
  HearOfBattles();
  const auto login = _clients.extract(client);
  if (!login || ClientOf(login.mapped()) != client) return;  // the player goes on elsewhere
  auto& player = *login.mapped();
  _latest.erase(&player);
  player.lastSeen = Now();
  // While the backend ends, the line is broken by the backend and not by the player, so no loss is
  // counted against him.
  if (!_isEnding) player.lostSince = player.lastSeen;
  CallSafely([&] { _players.Save(player); });  // A full disk doesn't end the backend for the others.
}

void Backend::ForgetClients() {
  // Forget takes the mutex itself and removes entries from _clients, so the lines are copied first
  // and the lock is released before the loop.
  std::vector<ClientConnection> clients;
  {
    const std::lock_guard lock(_mutex);
    for (const auto& [client, player] : _clients) clients.push_back(client);
  }
  std::ranges::for_each(clients, [this](const auto& client) { Forget(client); });
}

void Backend::GiveUpLostPlayers() {
  // Zero means that nothing was lost. With a longest break of 60,000 milliseconds, a line lost at
  // 100,000 is over from 160,000 on.
  const auto isOver = [this](std::int64_t since) { return since != 0 && Now() - since >= _longestBreak.count(); };
  for (auto& [id, player] : _players.All()) {
    // lostSince stays set until the next login, so a lost player is given up again in each round.
    // GiveUp has to bear that repetition.
    if (isOver(player.lostSince)) GiveUp(player);
    if (isOver(player.searchResult.time)) player.searchResult = {};
  }
}

void Backend::GiveUp(Player& player) {
  // Offline makes LogIn ask ActivityOf for the status when he returns; any other status is left as
  // it is.
  player.status = PlayerStatus::Offline;
  player.searchedBattle = {};
  DissolveTeam(player, _players, _push);
}

// Gives the line of the player's latest login, or null if he has none. An older line of his that
// is still open doesn't count.
ClientConnection Backend::ClientOf(const Player* player) const {
  const auto latest = _latest.find(player);
  return latest != _latest.end() ? latest->second : nullptr;
}

Player& Backend::PlayerOf(const ClientConnection& client) {
  const auto found = _clients.find(client);
  if (found == _clients.end()) throw RefusalException(RpcErrorType::NotAuthenticated, "Nobody is logged in here.");
  // He may have logged in from a second device while this line stayed open. The old client is told
  // so and can't act on the account any more.
  if (ClientOf(found->second) != client)
    throw RefusalException(RpcErrorType::ConcurrentAccess, "The player has logged in elsewhere.");
  return *found->second;
}

}  // namespace game
