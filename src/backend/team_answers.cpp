/*
 * Answers the calls by which players invite each other, form a team of two and search for a
 * battle, together or alone. An accepted invitation puts both players on one shared Lobby object,
 * so a change made through either is at once the state of both. Changes to the lobby go through
 * SetStatus, which stamps them, and TellOthers then pushes to each other member his own view of
 * the team. Searches are only marked here, in the lobby's status or in the player's
 * searchedBattle, and they end by a call, by CancelSearch or when they are overdue. Members are
 * looked up by id without a check, so whoever is in a lobby must still be among the players.
 */
#include <chrono>
#include <cmath>
#include <utility>

#include "backend/answers.h"
#include "backend/matchmaker.h"
#include "backend/ranked_tickets.h"
#include "net/calls/friend_calls.h"
#include "protomodel/friends/friend.proto.h"
#include "protomodel/lobbymember/lobbymember.proto.h"
#include "protomodel/matchmaking/matchmaking.proto.h"

namespace game {
namespace {

using namespace protomodel::rpc;
using protomodel::Any;
using protomodel::lobby::Lobby;
using protomodel::lobby::LobbyStatus;
using protomodel::lobbymember::LobbyMemberStatus;
using protomodel::player::PlayerStatus;
using protomodel::requests::BattleMode;

constexpr std::size_t kTeam = 2;
// Of one player in a minute, however his client is made.
constexpr int kMostInvitations = 10;
constexpr int kMostTeamChanges = 120;
// A leader's device goes on waiting for twelve seconds after the time that it was told, and then gives the search up.
constexpr std::chrono::seconds kPatience{10};

// The stamp grows even if two changes fall into the same millisecond or the clock steps back: with
// modified at 5000 and Now at 5000 it becomes 5001. Callers that change something else pass the
// present status, just for the stamp.
void SetStatus(LobbyStatus status, Lobby& lobby) {
  lobby.status = status;
  lobby.modified = std::max(Now(), lobby.modified + 1);  // by which clients tell changes
}

// Returns whether a search was running, which callers use to decide whether the others need to
// hear of it. Everyone must report ready again before the next search.
bool StopSearch(Lobby& lobby) {
  if (lobby.status != LobbyStatus::Searching) return false;
  for (auto& member : lobby.members) member->status = LobbyMemberStatus::NotReady;
  SetStatus(LobbyStatus::NotReady, lobby);
  return true;
}

void AddMember(const std::string& id, Lobby& lobby) {
  auto& member = lobby.members.emplace_back().Set();
  member.id = id;
  member.status = LobbyMemberStatus::NotReady;
}

// The team of a player who has accepted an invitation.
void Join(Player& player, Player& inviter) {
  // A reference to the inviter's own pointer, so that a lobby made here is his as well.
  auto& lobby = inviter.lobby;
  if (!lobby) {
    lobby = std::make_shared<Lobby>();
    // The new lobby takes the inviter's id, which SendTeamInvite has already given out as the
    // team's id for a player without a lobby.
    lobby->id = lobby->masterId = inviter.id;
    lobby->created = Now();
    lobby->battleMode = BattleMode::PvpMode2X2;
    AddMember(inviter.id, *lobby);
  }
  AddMember(player.id, *lobby);
  // The newcomer isn't ready, so a lobby that was Ready can't stay so.
  SetStatus(LobbyStatus::NotReady, *lobby);
  player.lobby = lobby;
}

// Two who invite each other would both wait for an answer, and neither could give it.
bool IsInvitedBy(const Player& other, const Player& player, const Config& config) {
  // Invitations that got no answer stay in the map, so their age decides. With a waiting time of
  // 30 seconds one still counts after 29999 ms, and no longer after 30000.
  const auto found = player.teamInvitations.find(other.id);
  const std::chrono::seconds wait(
      config.common.OrEmpty().invitationSettings.OrEmpty().teamInvitationResponseWaitingTimeSec);
  return found != player.teamInvitations.end() && Now() - found->second < std::chrono::milliseconds(wait).count();
}

bool IsFighting(const Player& player) {
  // Relies on the order of the enum: the statuses of fighting must lie between these two.
  return player.status >= PlayerStatus::Play_1x1 && player.status <= PlayerStatus::Play_Training;
}

bool IsSearching(const Player& player) {
  return player.searchedBattle != BattleMode::None || (player.lobby && player.lobby->status == LobbyStatus::Searching);
}

void AddInvitations(const Config& config, Players& players, const Push& push, Answers& answers) {
  answers.On(calls::SendTeamInvite, [&](Player& player, const auto& request, auto& response) {
    using Result = SendTeamInviteResponse::Result;
    auto* const other = players.Find(request.id);
    if (!other || other == &player) return Result::Failed;
    // Filled in before the refusals below, so that they too bring the receiver's profile and
    // status.
    response.receiverProfile = Preview(*other);
    response.receiverStatus = other->status;
    if (other->status == PlayerStatus::Offline) return Result::ReceiverOffline;
    if (IsFighting(*other)) return Result::InMatch;
    if (IsSearching(*other)) return Result::ReceiverInSearch;
    // A player whose connection is lost may still have another status than Offline. He is reported
    // as offline only after the checks for a match and a search, which therefore win.
    if (other->lostSince != 0) return Result::ReceiverOffline;
    if (IsInvitedBy(*other, player, config)) return Result::AlreadyInvited;
    // Asked after the other refusals, so that an invitation which fails for the receiver's state
    // isn't put to the limit. Custom match invitations share the same limit.
    if (!player.sentInvitations.Allows(kMostInvitations)) return Result::Failed;
    // A second invitation from the same player overwrites the time of the first, and the waiting
    // time starts anew.
    other->teamInvitations[player.id] = Now();
    response.teamId = player.lobby ? std::string(player.lobby->id) : player.id;
    TeamInviteReceivedEvent event;
    event.senderProfile = Preview(player);
    event.teamId = response.teamId;
    push(*other, RpcMethod::TeamInviteReceived, Any::Pack(event));
    return Result::Success;
  });
  answers.On(calls::ApplyTeamInvite, [&](Player& player, const auto& request, auto& response) {
    using Result = ApplyTeamInviteResponse::Result;
    auto* const inviter = players.Find(request.senderId);
    if (!inviter || inviter == &player || inviter->status == PlayerStatus::Offline) return Result::Failed;
    if (player.lobby) return player.lobby == inviter->lobby ? Result::AlreadyInLobby : Result::AlreadyInDifferentLobby;
    if (inviter->lobby && inviter->lobby->members.size() == kTeam) return Result::LobbyIsFull;
    // Erasing is both the check that there was an invitation and its use. It comes after the other
    // refusals, so that an invitation into a full lobby, for instance, isn't lost by the attempt.
    if (player.teamInvitations.erase(inviter->id) == 0) return Result::Failed;
    Join(player, *inviter);
    response.senderPreview = Preview(*inviter);
    response.lobby = TeamOf(player);
    TeamInviteAppliedEvent event;
    event.profileWhoApplied = Preview(player);
    event.lobby = TeamOf(*inviter);
    push(*inviter, RpcMethod::TeamInviteApplied, Any::Pack(event));
    return Result::Success;
  });
  answers.On(calls::DeclineTeamInvite, [&](Player& player, const auto& request, const auto&) {
    const bool wasInvited = player.teamInvitations.erase(request.senderId) > 0;
    const auto* const inviter = players.Find(request.senderId);
    // Declining what is no longer there succeeds quietly as long as the inviter exists, and he
    // isn't told. Only an unknown inviter makes the call fail.
    if (!wasInvited || !inviter) return inviter != nullptr;
    TeamInviteDeclinedEvent event;
    event.profileWhoDeclined = Preview(player);
    push(*inviter, RpcMethod::TeamInviteDeclined, Any::Pack(event));
    return true;
  });
  // Leaves nothing behind on the receiver, unlike a team invitation: the room's id travels in the
  // event alone.
  answers.On(calls::SendCustomMatchInvite, [&](Player& player, const auto& request, const auto&) {
    using Result = SendCustomMatchInviteResponse::Result;
    const auto* const other = players.Find(request.playerId);
    if (!other || request.roomId.size() > kLongestName) return Result::Failed;
    if (other->status == PlayerStatus::Offline || other->lostSince != 0) return Result::ReceiverOffline;
    if (IsFighting(*other)) return Result::ReceiverInMatch;
    if (IsSearching(*other)) return Result::ReceiverInSearch;
    if (!player.sentInvitations.Allows(kMostInvitations)) return Result::Failed;
    CustomMatchInviteReceivedEvent event;
    event.roomId = request.roomId;
    event.battleMode = request.battleMode;
    event.senderProfilePreview = Preview(player);
    push(*other, RpcMethod::CustomMatchInviteReceived, Any::Pack(event));
    return Result::Success;
  });
}

// Settles what he would fight with.
bool CanFight(Player& player, const Config& config) {
  // Stores the result on the player as well as testing it, so each call replaces the profile that
  // he would fight with.
  player.battleProfile = BattleProfileOf(player.profile, config);
  return !player.battleProfile.IsNone();
}

// As a client shows it to whoever searches alone, and to the leader's friend.
int EstimateSearch(Profile& leader, BattleMode mode, const Config& config) {
  // Takes the longest time that the tier for the leader's rating allows: 20 seconds with a random
  // part of 2.5 make 22.5, which is rounded up to 23.
  const auto tier = config.FindMatchmakingByModeConfig(static_cast<float>(leader.CurrentRating()), mode);
  const auto time = tier ? tier->searchTime.OrEmpty() : protomodel::matchmaking::SearchTimeConfig();
  return static_cast<int>(std::ceil(time.searchSeconds + time.randomDeltaSeconds));
}

// The player must have a lobby. Each member gets TeamOf for himself and not the bare lobby,
// because the status that is shown depends on his own search result.
void TellOthers(const Player& player, int maxWaitingTime, Players& players, const Push& push) {
  for (const auto& member : player.lobby->members) {
    if (member->id == player.id) continue;
    const auto& other = *players.Find(member->id);
    protomodel::rpc::LobbyChangedEvent event;
    event.lobby = TeamOf(other);
    event.maxWaitingTime = maxWaitingTime;
    push(other, RpcMethod::LobbyChanged, Any::Pack(event));
  }
}

void AddLobby(const Config& config, Players& players, const Push& push, Answers& answers) {
  // Answers a call that changes the player's lobby, and tells the other members. `change` returns whether it has.
  const auto onChange = [&](const auto& call, bool isForMaster, auto change) {
    // The flag and `change` are copied, since they are gone when AddLobby returns, while the
    // handler stays in the answers.
    answers.On(call, [=, &config, &players, &push](Player& player, const auto& request, auto& response) {
      if (!player.lobby) return false;
      auto& lobby = *player.lobby;
      // `change` must come last, because it already alters the lobby: neither a player over his
      // limit nor one who isn't the leader may get that far.
      const bool isChanged = player.teamChanges.Allows(kMostTeamChanges) &&
                             (!isForMaster || lobby.masterId == player.id) && change(player, request, lobby);
      // Sent with a refusal too, so that the client can go back to the state that really holds.
      response.lobby = TeamOf(player);
      if (!isChanged) return false;
      int maxWaitingTime = 0;
      // Only responses that have this field get an estimate, and then the other members hear the
      // same number. For the other changes they are told 0.
      if constexpr (requires { response.maxWaitingTime; })
        maxWaitingTime = response.maxWaitingTime = EstimateSearch(player.profile, lobby.battleMode, config);
      TellOthers(player, maxWaitingTime, players, push);
      return true;
    });
  };

  onChange(calls::ChangeLobbyMemberStatus, false, [](const Player& player, const auto& request, Lobby& lobby) {
    // The others' hubs can't show any other.
    if (request.newStatus < LobbyMemberStatus::None || request.newStatus > LobbyMemberStatus::EditsDeck) return false;
    // The statuses from before a battle are stale. If both were Ready and one reports Ready again,
    // the other is first set to NotReady, and the lobby stays NotReady until he reports too. The
    // reset must precede the assignment, or it would wipe the new status.
    const bool isAfterBattle = lobby.status == LobbyStatus::Battle;
    bool areReady = true;
    for (auto& member : lobby.members) {
      if (isAfterBattle) member->status = LobbyMemberStatus::NotReady;
      if (member->id == player.id) member->status = request.newStatus;
      areReady = areReady && member->status == LobbyMemberStatus::Ready;
    }
    // Either outcome takes the lobby out of Searching, so a member who changes his status during a
    // search ends it.
    SetStatus(areReady ? LobbyStatus::Ready : LobbyStatus::NotReady, lobby);
    return true;
  });
  onChange(calls::ChangeMap, true, [](const Player&, const auto& request, Lobby& lobby) {
    if (request.mapId.size() > kLongestName) return false;
    lobby.mapId = request.mapId;
    SetStatus(lobby.status, lobby);
    return true;
  });
  onChange(calls::ChangeMaster, true, [](const Player&, const auto& request, Lobby& lobby) {
    // The leader must be a member: his id is looked up among the players to estimate searches, and
    // only he may start one.
    if (std::ranges::none_of(lobby.members, [&](const auto& one) { return one->id == request.masterId; })) return false;
    lobby.masterId = request.masterId;
    SetStatus(lobby.status, lobby);
    return true;
  });
  onChange(calls::StartGameSearch, true, [&](const Player&, const auto&, Lobby& lobby) {
    // Searching is let through so that a repeated start is answered with success and a fresh
    // estimate.
    if (lobby.status != LobbyStatus::Ready && lobby.status != LobbyStatus::Searching) return false;
    // Has a side effect: CanFight settles the battle profile of each member that it reaches, and
    // stops at the first who can't fight.
    if (!std::ranges::all_of(lobby.members, [&](const auto& one) { return CanFight(*players.Find(one->id), config); }))
      return false;
    // A search that is begun again while it runs doesn't last longer for that.
    if (lobby.status == LobbyStatus::Ready)
      for (const auto& member : lobby.members) players.Find(member->id)->teamSearchedSince = Now();
    SetStatus(LobbyStatus::Searching, lobby);
    return true;
  });
  // Fails when no search is running, and then the others hear nothing.
  onChange(calls::StopGameSearch, true, [](const Player&, const auto&, Lobby& lobby) { return StopSearch(lobby); });
  answers.Tell(calls::GetLobbyInfo, [](const Player& player, const auto&, auto& response) {
    response.lobby = TeamOf(player);
    return player.lobby != nullptr;
  });
  // A player may remove himself, and the leader anyone. Either way the whole team is dissolved,
  // since one of two is no team.
  answers.On(calls::RemoveLobbyMember, [&](const Player& player, const auto& request, const auto&) {
    if (!player.lobby || (request.playerId != player.id && player.lobby->masterId != player.id)) return false;
    DissolveTeam(player, players, push);
    return true;
  });
}

void AddSoloSearch(const Config& config, Answers& answers) {
  answers.On(calls::StartSoloGameSearching, [&config](Player& player, const auto& request, const auto&) {
    using Result = StartSoloGameSearchingResponse::Result;
    if (request.battleMode == BattleMode::None || request.mapId.size() > kLongestName || !CanFight(player, config))
      return Result::Failed;
    // Comes before the fields are set, so a refused ticket leaves the player's search as it was.
    const auto ticket = CheckTicket(request.battleMode, request.adsWatched, config, player);
    if (ticket == TicketCheck::NotEnoughTickets) return Result::NotEnoughTickets;
    if (ticket == TicketCheck::AdsLimitReached) return Result::AdsLimitReached;
    // Any mode but None marks the player as searching, which also keeps invitations from him. The
    // result of his last match is dropped with it.
    player.searchedBattle = request.battleMode;
    player.searchedMap = request.mapId;
    player.searchedSince = Now();
    player.searchResult = {};
    return Result::Success;
  });
  // The exchange yields the former mode, so the answer is false if there was nothing to stop.
  answers.On(calls::StopSoloGameSearching, [](Player& player, const auto&...) {
    return std::exchange(player.searchedBattle, BattleMode::None) != BattleMode::None;
  });
}

}  // namespace

// A team that has changed since then has heard of its match.
bool MayHaveMissedMatch(const Player& player) {
  // A result of a solo match always counts. One of a team counts while the lobby is still in
  // Battle or is gone, since any other status means a later change.
  const auto& result = player.searchResult;
  return result.time != 0 && (!result.isOfTeam || !player.lobby || player.lobby->status == LobbyStatus::Battle);
}

// Returns a copy, so the status shown here doesn't touch the shared lobby. A member who may have
// missed the match sees Searching where the lobby itself says Battle.
protomodel::Part<Lobby> TeamOf(const Player& player) {
  if (!player.lobby) return {};
  protomodel::Part<Lobby> team(*player.lobby);
  if (player.searchResult.isOfTeam && MayHaveMissedMatch(player)) team->status = LobbyStatus::Searching;
  return team;
}

void DissolveTeam(const Player& player, Players& players, const Push& push) {
  // This copy of the pointer keeps the lobby alive: the loop below clears the members' pointers,
  // and the last one would otherwise destroy the list that it walks through.
  const auto lobby = player.lobby;
  if (!lobby) return;
  // A leader who is only told of the team's end would go on to a battle beside bots.
  if (StopSearch(*lobby)) TellOthers(player, 0, players, push);
  for (const auto& member : lobby->members) {
    auto& one = *players.Find(member->id);
    if (&one != &player) push(one, RpcMethod::LobbyRemoved, Any::Pack(protomodel::rpc::LobbyRemovedEvent()));
    one.lobby = nullptr;
  }
}

// Ends both kinds of search. Members are told only if the team was really searching.
void CancelSearch(Player& player, Players& players, const Push& push) {
  player.searchedBattle = BattleMode::None;
  if (player.lobby && StopSearch(*player.lobby)) TellOthers(player, 0, players, push);
}

void EndOverdueSearches(const Config& config, Players& players, const Push& push) {
  for (auto& [id, player] : players.All()) {
    // Only a player whose connection is lost can make a search overdue. If both members are lost,
    // the first one's cancellation changes the status, and the second is skipped here.
    if (player.lostSince == 0 || !player.lobby || player.lobby->status != LobbyStatus::Searching) continue;
    auto& leader = *players.Find(player.lobby->masterId);
    // Estimated from the leader's rating, as when the search was announced. An estimate of 23
    // seconds and the patience of 10 end it after 33000 ms.
    const std::chrono::seconds estimate(EstimateSearch(leader.profile, player.lobby->battleMode, config));
    if (Now() - player.teamSearchedSince >= std::chrono::milliseconds(estimate + kPatience).count())
      CancelSearch(player, players, push);
  }
}

// The handlers keep references to the configuration, the players and the push function, so these
// must outlive the answers.
void AddTeamAnswers(const Config& config, Players& players, const Push& push, Answers& answers) {
  AddInvitations(config, players, push, answers);
  AddLobby(config, players, push, answers);
  AddSoloSearch(config, answers);
}

}  // namespace game
