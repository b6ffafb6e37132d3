/*
 * Runs a custom match room from the connection to the launch of the battle. Prepare resets the
 * window and makes the relay client; OnShown subscribes to its events and starts two loops, one
 * that serves the client each frame and one that redraws the seats. Relay events mostly just
 * update fields and set _isRosterStale, and ShowRoster later reads the room and fills the window.
 * The player's actions are written to the room and come back as property updates, which lead to
 * ShowRoom. Once a full room is ready, StartBattle takes the client out of _client and hands it to
 * the battle.
 */
#include "features/custom_match/custom_matches_hub_state.h"

#include <algorithm>

#include "battle/content/engine_db.h"
#include "battle/contracts/battle_profile_holder.h"
#include "battle/launch/battle_mode_launcher.h"
#include "battle/launch/runtime_config_builder.h"
#include "battle/launch/runtime_config_map_utils.h"
#include "battle/online/relay_access.h"
#include "battle/online/session_realtime_connector.h"
#include "battle/session/root_battle_state.h"
#include "features/friends/friends_hub_ui_window.h"
#include "features/team_hub/deck_question.h"
#include "features/team_hub/maps/map_selection_popup.h"
#include "framework/controllers_tree/disposables.h"
#include "framework/logging/log_manager.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/core/random.h"
#include "platform/core/text.h"
#include "platform/device/clipboard.h"
#include "platform/localisation/localisation.h"
#include "protomodel/all_messages.h"
#include "ui/popups/confirmation.h"
#include "ui/popups/loading_screen.h"
#include "ui/popups/popup_message.h"
#include "ui/popups/vertical_buttons.h"
#include "ui/routes/card_states.h"
#include "ui/routes/social.h"
#include "ui/visual/visual_config.h"

namespace game::custom_match {
namespace {

using launch::RuntimeConfigMapUtils;
using protomodel::lobbymember::LobbyMemberStatus;
using protomodel::player::PlayerStatus;
using relay::ClientState;
using Severity = SomethingWentWrongSeverity;

const LoggerOf<CustomMatchesHubState> s_log;

// Four digits, and five only when all such ids are taken.
std::string GenerateNewRoomId(const std::vector<std::string>& usedRooms) {
  // Random draws come first, so that hosts who create rooms at the same time rarely pick the same
  // id. Only after 49 misses are the ids tried in order from 1000 to 9999.
  constexpr int kDraws = 49, kFirst = 1000, kLast = 9999;
  const auto isFree = [&](int id) { return std::ranges::count(usedRooms, std::to_string(id)) == 0; };
  for (int draw = 0; draw < kDraws; ++draw)
    if (const int id = Random::Between(kFirst, kLast); isFree(id)) return std::to_string(id);
  s_log.Warning("GenerateNewRoomId: Max attempts ({0}) reached, finding first available ID", kDraws + 1);
  for (int id = kFirst; id <= kLast; ++id)
    if (isFree(id)) return std::to_string(id);
  // Drawn from 10000 to 99990 and not compared with the used ids. If the id is taken, the relay
  // refuses it and CreateRoom runs again.
  return std::to_string(Random::Between(kFirst * 10, kLast * 10));
}

// A room names its map by id or by scene. An unknown one counts as a random map.
std::string SceneOf(const std::string& map) {
  // The result is a scene name in either case, so callers needn't know which form the room used.
  // An empty result stands for the random map, and GoToReadiness looks for exactly that.
  for (const auto& [id, config] : MetaServer::Config()->maps)
    if (id == map || config->sceneName == map) return config->sceneName;
  return {};
}

std::string ReasonOf(relay::JoinCode code) {
  switch (code) {
    case relay::JoinCode::AlreadyActive: return Translate("CustomMatches/REASON_ALREADY_IN_ROOM");
    case relay::JoinCode::RoomClosed: return Translate("CustomMatches/REASON_ROOM_CLOSED");
    case relay::JoinCode::RoomFull: return Translate("CustomMatches/REASON_ROOM_FULL");
    // Who comes with another version is told so, or that there is no such room, which nobody else hears.
    default: return Translate("CustomMatches/REASON_OTHER_VERSION");
  }
}

PopupMessageStatePayload Notice(const char* term) {
  return {.ContentText = Translate(term), .Style = PopupStyle::Panel};
}

}  // namespace

CustomMatchesHubState::CustomMatchesHubState(std::shared_ptr<Resolver> resolver,
                                             std::shared_ptr<CustomMatchRoomModel> roomModel,
                                             std::shared_ptr<ISocialWindows> socialWindows,
                                             std::shared_ptr<launch::RuntimeConfigBuilder> maps)
    : WindowState(std::move(resolver)),
      _roomModel(std::move(roomModel)),
      _socialWindows(std::move(socialWindows)),
      _maps(std::move(maps)) {}

// Wraps the client anew on each call, so the result should be used at once and not kept across a
// wait. It is empty before joining, and also after OnLeaving or PrepareBattle has taken the client
// away.
std::optional<CustomRoom> CustomMatchesHubState::Room() const {
  return _client && _client->CurrentRoom() ? std::optional(CustomRoom(*_client)) : std::nullopt;
}

// Gives a copy keyed by seat index. ShowRoster keeps it through its waits while players come and
// go.
std::map<int, relay::RoomPlayer> CustomMatchesHubState::Members() const {
  return Room() ? Room()->PlayersByIndex() : std::map<int, relay::RoomPlayer>();
}

// Takes a lambda or a pointer to a member of CustomRoom, as std::invoke handles both. Without a
// room the change is silently dropped, so clicks that come after a lost connection do no harm.
template <class Function>
void CustomMatchesHubState::InRoom(Function change) {
  if (auto room = Room()) std::invoke(change, *room);
}

Task<> CustomMatchesHubState::Prepare(CustomMatchPayload payload) {
  // Anything other than 2v2 counts as 1v1, so the rest of the class has two modes to deal with.
  _mode = payload.BattleMode == BattleMode::CustomPvpMode2X2 ? payload.BattleMode : BattleMode::CustomPvpMode1X1;
  _roomId = std::move(payload.RoomId);
  Window->EmptySeats();
  Window->SetModeView(_mode);
  Window->SetRoomId(_roomId);
  Window->SetNextStepBtn(false);
  Window->SetNotEnoughPlayersPanel(true);
  // No id means that the player is about to create a room and will be its host. This is a first
  // guess; ShowRoom corrects it from the client once the room is known.
  Window->SetHostView(_roomId.empty());
  Window->SetRoomStatus(CustomMatchRoomStatus::ConnectingToServer);
  ShowMap(RuntimeConfigMapUtils::GetSelectedMapId(_mode));
  MetaServer::ChangePlayerStatus(PlayerStatus::InHub).Forget();
  // A guest learns the mode from the room, so it is no part of the version.
  _client = online::MakeRelayClient(online::RoomProfileConfig::For(MetaServer::Profile()->Id(), "", {}));
  // Nothing has been connected yet, so this pass finds no members and puts the player himself on
  // seat 0. The window then has content before the relay answers.
  co_await ShowRoster();
  // Another device may have chosen other troops. Without a connection the seats stay as they were.
  Hold(FollowProfile(this, [this] {
    if (Room()) _isRosterStale = true;
  }));
  ListenToView();
}

void CustomMatchesHubState::OnShown() {
  // Subscribing comes before PollSession, which connects the client. The other way round, early
  // events could be missed.
  ListenToRelay();
  PollSession().Forget();
  KeepRosterShown().Forget();
}

void CustomMatchesHubState::OnLeaving() {
  // The subscriptions go first, so that the disconnect below can't call back into a state that is
  // closing.
  _relayEvents.clear();
  // The model is shared, so it is reset only while it still describes this room.
  if (!_roomModel->IsModelEmpty() && _roomModel->RoomId == _roomId) _roomModel->Reset();
  // An empty _client also ends the loop in PollSession. After a launch it is empty already, and
  // the connection that the battle now uses is left alone.
  if (const auto client = std::exchange(_client, nullptr)) client->Disconnect();
}

// The connection

void CustomMatchesHubState::ListenToRelay() {
  auto& client = *_client;
  // An array whose elements are moved out, because a std::initializer_list would only let them be
  // copied.
  Subscription subscriptions[] = {
      client.StateChanged.Subscribe([this](ClientState state) { OnClientStateChanged(state); }),
      client.ConnectedToMaster.Subscribe([this] { OnConnected(); }),
      client.RoomListUpdated.Subscribe([this](const auto& usedRooms) {
        s_log.Information("OnRoomListUpdate: Room list updated with {0} rooms", usedRooms.size());
        // The list is asked for only to learn which ids are taken. It arrives after JoinLobby, and
        // the room is created from here.
        _usedRooms.insert(_usedRooms.end(), usedRooms.begin(), usedRooms.end());
        CreateRoom();
      }),
      client.CreatedRoom.Subscribe([this] { OnCreatedRoom(); }),
      client.JoinedRoom.Subscribe([this] {
        s_log.Information("OnJoinedRoom: Successfully joined room {0}", _client->CurrentRoom()->name);
        ShowRoom();
      }),
      client.CreateRoomFailed.Subscribe([this](auto code) {
        // Another host was quicker with this id. CreateRoom has already noted it as used, so the
        // next try draws a different one.
        if (code == relay::JoinCode::RoomExists) return CreateRoom();
        s_log.Error("OnCreateRoomFailed: Failed to create room. Code: {0}, Message: {1}", static_cast<int>(code), code);
        FailAndExit(SomethingWentWrongPayload(Severity::CustomMatchCreateRoomFailed, ReasonOf(code))).Forget();
      }),
      client.JoinRoomFailed.Subscribe([this](auto code) {
        s_log.Information("OnJoinRoomFailed: Failed to join room. Code: {0}, Message: {1}", static_cast<int>(code),
                          code);
        FailAndExit(SomethingWentWrongPayload(Severity::CustomMatchJoinRoomFailed, ReasonOf(code))).Forget();
      }),
      client.LeftRoom.Subscribe([this] { s_log.Information("OnLeftRoom: Left room {0}", _roomId); }),
      client.RoomPropertiesUpdated.Subscribe([this](const auto&) {
        s_log.Trace("OnRoomPropertiesUpdate: Room properties updated in room {0}. Current properties: {1}", _roomId,
                    ToText(_client->CurrentRoom()->properties));
        ShowRoom();
      }),
      client.PlayerPropertiesUpdated.Subscribe([this](const relay::RoomPlayer& member, const RelayProperties& changes) {
        s_log.Trace("OnPlayerPropertiesUpdate: Properties updated for player {0} is {1}", member.userId,
                    ToText(member.properties));
        // Only marks the profile. The old one stays in _profiles and is shown until GetProfile has
        // fetched its successor.
        if (HasEditedDeck(changes)) _changedProfiles.insert(member.userId);
        OnPlayerPropertiesUpdated();
      }),
      client.PlayerEntered.Subscribe([this](const relay::RoomPlayer& member) {
        s_log.Information("OnPlayerEnteredRoom: Player {0} entered room {1}", member.userId, _roomId);
        // Must come before the check below, which reads AvailableSlots. With two players in a room
        // for two it is 2 - 2 = 0, and inviting ends.
        UpdateSharedModel();
        if (_roomModel->AvailableSlots <= 0) friends::FriendsHubUIWindow::EndInviting();  // nobody is missing
        _isRosterStale = true;
      }),
      client.PlayerLeft.Subscribe([this](const relay::RoomPlayer& member) {
        s_log.Information("OnPlayerLeftRoom: Player {0} left room {1}", member.userId, _roomId);
        _profiles.erase(member.userId);
        UpdateSharedModel();
        // A room that has lost a player can't go on to battle, so it returns to being filled.
        InRoom(&CustomRoom::AbandonReadiness);
        _isRosterStale = true;
      }),
      client.MasterSwitched.Subscribe([this](const relay::RoomPlayer& master) {
        s_log.Information("OnMasterClientSwitched: Master client switched to player {0} in room {1}", master.userId,
                          _roomId);
        OnMasterSwitched();
      }),
  };
  std::ranges::move(subscriptions, std::back_inserter(_relayEvents));
}

Task<> CustomMatchesHubState::PollSession() {
  co_await online::LearnRegions();
  // The player may have left while the regions were being learned, so the client is checked again.
  if (_client) _client->Connect();
  while (_client) {
    _client->Service(GameTime::SinceStart());
    co_await NextFrame(UntilStop());
  }
}

void CustomMatchesHubState::OnClientStateChanged(ClientState state) {
  using enum CustomMatchRoomStatus;
  switch (state) {
    case ClientState::ConnectingToMasterServer: return Window->SetRoomStatus(ConnectingToServer);
    case ClientState::JoiningLobby: return Window->SetRoomStatus(ConnectingToLobby);
    // While the player creates a room, _roomId is still empty, since ShowRoom fills it in only
    // after joining. That tells creating from joining.
    case ClientState::Joining: return Window->SetRoomStatus(_roomId.empty() ? CreatingRoom : JoiningRoom);
    case ClientState::Joined: return Window->SetRoomStatus(JoinedRoom);
    case ClientState::Disconnected: return OnConnectionLost();
    default: return;
  }
}

// Rooms aren't listed, since everybody who knows an id may enter. An id that is taken is refused.
void CustomMatchesHubState::CreateRoom() {
  // The id is noted before the relay has accepted it, so that a refusal can't lead to the same id
  // again.
  _usedRooms.push_back(GenerateNewRoomId(_usedRooms));
  _client->CreateRoom(_usedRooms.back(), {.maxPlayers = CapacityOf(_mode), .isVisible = false});
}

void CustomMatchesHubState::OnConnected() {
  // Without an id the way goes through the lobby, whose room list leads to CreateRoom. With an id
  // the room is entered directly, or created under that id if it doesn't exist.
  if (_roomId.empty())
    _client->JoinLobby();
  else
    _client->JoinOrCreateRoom(_roomId, {.maxPlayers = CapacityOf(_mode), .isVisible = false});
}

// Nothing can be done in the room any more but to leave it, and no friend can be invited to it.
void CustomMatchesHubState::OnConnectionLost() {
  // FailAndExit disconnects the client itself and shows its own message, so the window needn't
  // report a lost connection as well.
  if (_hasFailed) return;
  // Drops a pending redraw, so that KeepRosterShown doesn't start a pass for a room that is gone.
  _isRosterStale = false;
  _roomModel->Reset();
  friends::FriendsHubUIWindow::EndInviting();  // It would invite to a team.
  Window->SetHostView(false);
  Window->SwitchToRoomBuildView();
  Window->SetRoomStatus(CustomMatchRoomStatus::Disconnected);
}

void CustomMatchesHubState::OnCreatedRoom() {
  s_log.Information("OnCreatedRoom: Successfully created room {0}", _client->CurrentRoom()->name);
  // Mode and map are published as the room's properties. Guests read both in ShowRoom.
  Room()->SetMode(_mode);
  Room()->SetSelectedMap(RuntimeConfigMapUtils::GetSelectedMapId(_mode));
}

void CustomMatchesHubState::OnMasterSwitched() {
  if (_client->IsMaster()) RunOver<PopupMessageController>(Notice("CustomMatches/YOU_ARE_HOST_NOTIFICATION")).Forget();
  ShowRoom();
}

void CustomMatchesHubState::OnPlayerPropertiesUpdated() {
  _isRosterStale = true;
  // The host can only leave a mark on a player; the marked player's own client sees it here and
  // leaves. The check runs on updates of any player but looks at the local one alone.
  if (IsPlayerMarkedToDelete(*_client->LocalPlayer()))
    FailAndExit(SomethingWentWrongPayload(Severity::HostKickedYouFromCustomMatch)).Forget();
}

Task<> CustomMatchesHubState::FailAndExit(SomethingWentWrongPayload payload) {
  // The first failure wins. The flag is set before the disconnect, because OnConnectionLost looks
  // at it.
  if (std::exchange(_hasFailed, true)) co_return;
  if (_client) _client->Disconnect();
  if (co_await RunOver<SomethingWentWrongController>(std::move(payload))) Exit();
}

void CustomMatchesHubState::Exit() {
  // Takes back the InHub status that Prepare has set.
  MetaServer::ChangePlayerStatus(PlayerStatus::Online).Forget();
  End(StateMachineInstruction::GoBack);
}

// The screen

void CustomMatchesHubState::ListenToView() {
  Listen(Window->OnChangeMapClick, [this] { ChangeMap().Forget(); });
  Listen(Window->OnCopyRoomIdClick, [this] { CopyRoomId(); });
  Listen(Window->OnFriendInviteBtnClick, [this] { _socialWindows->OpenFriendsHub().Forget(); });
  Listen(Window->OnNextStepBtnClick, [this] { GoToReadiness(); });
  Listen(Window->OnReadyBtnClick, [this] { GetReady().Forget(); });
  Listen(Window->OnEditDeckBtnClick, [this] { EditDeck().Forget(); });
  Listen(Window->OnHostActionBtnClick, [this](int playerIndex) { ShowHostActions(playerIndex); });
}

// Brings the window in line with the room. It can be called at any time and as often as needed,
// because it reads everything from the room again and leaves the seats to the next roster pass.
void CustomMatchesHubState::ShowRoom() {
  const auto room = Room();
  if (!room) return;
  _roomId = _client->CurrentRoom()->name;
  // The room may not have published its mode yet, in which case the known one stays. SetModeView
  // then has to precede SetHostView, which works on the seats of the current mode.
  _mode = room->GetMode().value_or(_mode);
  Window->SetRoomId(_roomId);
  Window->SetModeView(_mode);
  Window->SetHostView(_client->IsMaster());
  if (const auto map = room->GetSelectedMap()) ShowMap(*map);
  if (room->IsReadinessViewActive())
    Window->SwitchToReadinessView();
  else
    Window->SwitchToRoomBuildView();
  // A guest may have left while the host's step was on its way.
  const bool isFull = std::ssize(_client->CurrentRoom()->players) >= CapacityOf(_mode);
  // In a room for four with three players left, the host calls readiness off. Guests leave this to
  // him, so that a single client writes the change.
  if (_client->IsMaster() && !isFull) InRoom(&CustomRoom::AbandonReadiness);
  _isRosterStale = true;
}

void CustomMatchesHubState::ShowMap(const std::string& map) {
  _shownScene = SceneOf(map);
  Window->SetSelectedMap(RuntimeConfigMapUtils::GetMapNameTranslation(_shownScene));
  Window->SelectedMapPreviewParent()
      ->Show(VisualConfigProvider::MapResourcesConfig().TryGetResource(_shownScene))
      .Forget();
}

// One pass runs at a time, and one that fails doesn't keep the next from running.
Task<> CustomMatchesHubState::KeepRosterShown() {
  while (!_isLaunching) {
    // The flag is read and cleared in one step, before the pass begins. Changes that arrive during
    // a pass set it again and lead to one more pass, however many they are.
    co_await WaitUntil([this] { return std::exchange(_isRosterStale, false); }, UntilStop());
    const auto pass = ShowRoster();
    // Waits for the end without throwing, so a failed pass doesn't end the loop.
    co_await pass.Ended();
    pass.Forget();
  }
}

// Works on a snapshot of the members, since each profile and each seat may take time to load. The
// token is checked between the waits so that a closed window is no longer touched.
Task<> CustomMatchesHubState::ShowRoster() {
  const auto token = UntilStop();
  UpdateSharedModel();
  if (_client->IsMaster()) Room()->SeatNewcomers();
  const auto members = Members();
  const auto ownId = _client->UserId();

  std::map<int, RoomSeat> seats;
  // Before there is a room the player sees himself as the host on the first seat.
  if (members.empty()) seats[0] = {MetaServer::Profile(), LobbyMemberStatus::NotReady, true};
  for (const auto& [index, member] : members) seats[index] = co_await SeatOf(member);
  // Goes through all seats of the mode, not just the taken ones. For a missing index, seats[index]
  // adds a default RoomSeat without a profile, which empties the seat on screen.
  for (int index = 0; index < CapacityOf(_mode); ++index) {
    token.ThrowIfCancelled();
    co_await Window->SetPlayer(index, seats[index], _client->IsMaster());  // The line may have been lost meanwhile.
  }

  const auto own = std::ranges::find(members, ownId, [](const auto& entry) { return entry.second.userId; });
  // Outside a room there is no own member, and what follows is about members only.
  if (own == members.end()) co_return;
  const auto isReady = [](const auto& seat) { return seat.second.status == LobbyMemberStatus::Ready; };
  std::vector<std::string> awaited;
  // Names are gathered only once the player is ready himself. If he and one other of four are
  // ready, the remaining two are listed; otherwise the list stays empty and the text is hidden.
  if (isReady(*seats.find(own->first)))
    for (const auto& seat : seats)
      if (seat.second.profile && !isReady(seat)) awaited.push_back(seat.second.profile->Name());
  Window->SetAwaitedPlayers(Join(awaited, ", "));
  for (const auto& [index, member] : members) {
    token.ThrowIfCancelled();
    if (GetTeamIndex(member) == GetTeamIndex(own->second))
      co_await Window->SetPlayerAtReadinessView(index == own->first ? 0 : 1, seats[index]);
  }

  token.ThrowIfCancelled();
  const bool isFull = std::ssize(members) == CapacityOf(_mode);
  Window->SetNotEnoughPlayersPanel(!isFull);
  Window->SetNextStepBtn(isFull && _client->IsMaster());
  const auto actorOf = [](const auto& entry) { return entry.second.actor; };
  // Both maps are sorted by seat, so this also notices players who have changed places, not only
  // those who have left.
  const bool isComplete = std::ranges::equal(members, Members(), {}, actorOf, actorOf);  // nobody has left meanwhile
  // Each client decides this for itself from the shared properties, so no start signal is sent and
  // all members launch on their own.
  if (isFull && isComplete && std::ranges::all_of(seats, isReady)) StartBattle().Forget();
}

// The member is taken by value because the coroutine outlives its call. The host check comes
// before the wait, after which the room may be gone.
Task<RoomSeat> CustomMatchesHubState::SeatOf(relay::RoomPlayer member) {
  const bool isHost = Room() && _client->CurrentRoom()->master == member.actor;
  co_return RoomSeat{co_await GetProfile(member.userId), GetLobbyMemberStatus(member), isHost};
}

Task<std::shared_ptr<protomodel::player::Profile>> CustomMatchesHubState::GetProfile(std::string userId) {
  if (userId == MetaServer::Profile()->Id()) co_return MetaServer::Profile();
  if (const auto known = _profiles.find(userId); known != _profiles.end() && !_changedProfiles.contains(userId))
    co_return known->second;
  if (const auto profile = (co_await MetaServer::FindPlayerProfileById(userId)).result) {
    _changedProfiles.erase(userId);
    co_return _profiles[userId] = profile;
  }
  // Without an answer the member stays as he was, and is asked for again when the room is shown next.
  const auto latest = _profiles.find(userId);
  // Looked up again because the wait may have changed the map: PlayerLeft erases entries. A null
  // result makes the seat look empty for now.
  co_return latest == _profiles.end() ? nullptr : latest->second;
}

void CustomMatchesHubState::UpdateSharedModel() {
  _roomModel->RoomId = _roomId;
  _roomModel->Mode = _mode;
  // With two players in a room for four this gives 4 - 2 = 2. Without a room one place counts as
  // free.
  _roomModel->AvailableSlots =
      Room() ? CapacityOf(_mode) - static_cast<int>(_client->CurrentRoom()->players.size()) : 1;
}

// What the player does

Task<> CustomMatchesHubState::AskToLeave() {
  // Held until the question has been answered, so pressing back again doesn't open a second one.
  const auto turn = _leaving.TryEnter();
  if (!turn || _isLaunching) co_return;
  co_await RunOver<ConfirmationState>(ConfirmationStatePayload::AbandonCustomMatch([this] {
    // The battle may have begun while the question was open, and then the answer no longer counts.
    if (!_isLaunching) Exit();
  }));
}

Task<> CustomMatchesHubState::ChangeMap() {
  if (!co_await RunOver<team_hub::MapSelectionController>(team_hub::MapSelectionPopupModel::For(_mode))) co_return;
  // The popup's choice is read back from the stored selection. It is shown at once and then
  // written to the room for the others.
  ShowMap(RuntimeConfigMapUtils::GetSelectedMapId(_mode));
  InRoom([this](CustomRoom& room) { room.SetSelectedMap(RuntimeConfigMapUtils::GetSelectedMapId(_mode)); });
}

Task<> CustomMatchesHubState::GetReady() {
  if (team_hub::IsDeckFinished()) co_return InRoom(&CustomRoom::SetReady);
  const bool goesToTroops = co_await team_hub::AskToFinishDeck(UntilStop());
  if (!IsOpen()) co_return;
  Window->SwitchToRoomBuildView();  // brings back the buttons that his click has taken away
  // If the room is still in readiness, this switches straight back to that view, now with its
  // buttons.
  ShowRoom();
  if (goesToTroops) co_await EditDeck();
}

Task<> CustomMatchesHubState::EditDeck() {
  // Tells the other members why this player isn't ready while he is away from the window.
  InRoom([](CustomRoom& room) { room.SetEditingDeck(true); });
  if (!co_await RunOver<StateMachineController>(StateMachinePayload(GoTo<IMetaCardsState>(Services)))) co_return;
  // Showing the window resets it to the building view, so ShowRoom has to follow to restore the
  // room's real step.
  Window->ShowView(UntilStop(), true).Forget();
  ShowRoom();
  InRoom([](CustomRoom& room) { room.SetEditingDeck(false); });
}

void CustomMatchesHubState::CopyRoomId() {
  Clipboard::SetText(_roomId);
  Tell(Notice("Settings/ID_COPIED"), UntilStop()).Forget();
}

void CustomMatchesHubState::ShowHostActions(int playerIndex) {
  const auto whoSitsThere = [this, playerIndex] {
    const auto members = Members();
    const auto found = members.find(playerIndex);
    // Actor 0 stands for nobody on that seat.
    return found == members.end() ? 0 : found->second.actor;
  };
  // By the time of the host's choice it may be another player.
  const auto toHim = [this, whoSitsThere, player = whoSitsThere()](auto act) {
    // Everything is captured by value, since the popup calls this long after ShowHostActions has
    // returned. If actor 5 sat there at the click and actor 7 does now, the choice does nothing.
    return [=, this] {
      if (whoSitsThere() == player) InRoom(act);
    };
  };
  const auto remove = toHim([=](CustomRoom& room) { room.RemovePlayer(playerIndex); });
  const auto swapTo = [=](int place) {
    return toHim([=](CustomRoom& room) { room.SwapPlayerTeam(playerIndex, place); });
  };
  if (_mode == BattleMode::CustomPvpMode1X1)
    RunOver<ConfirmationState>(ConfirmationStatePayload::RemovePlayerCustomMatch(remove)).Forget();
  else
    RunOver<VerticalButtonsController>(
        VerticalButtonsStatePayload::CustomMatchHostActions(remove, swapTo(0), swapTo(1)))
        .Forget();
}

// A random map is drawn now, so that all members load the same one.
void CustomMatchesHubState::GoToReadiness() {
  InRoom([this](CustomRoom& room) {
    // The map is written before readiness begins. _shownScene itself changes only when the
    // property update comes back through ShowRoom, as it does for the guests.
    if (_shownScene.empty()) {
      const auto& maps = _maps->ConfigContainer();
      room.SetSelectedMap(
          RuntimeConfigMapUtils::GetAvailablePlayableMap(maps, RuntimeConfigMapUtils::GetBattleMode(_mode)).sceneName);
    }
    room.BeginReadiness();
  });
}

// The battle

Task<> CustomMatchesHubState::StartBattle() {
  // Set before anything is awaited: it ends the roster loop and keeps the player from leaving from
  // here on.
  _isLaunching = true;
  const auto preparation = PrepareBattle();
  // The error is read from the ended task because co_await isn't allowed in a catch handler, and
  // the clean-up below has to wait for the loading screen.
  co_await preparation.Ended();
  if (!preparation.Error()) {
    co_return End(co_await preparation);
  }
  s_log.Error("The custom match can't be started: {0}", Describe(preparation.Error()));
  BattleServices::DeInitialise();
  co_await UIServiceCritical::Hide<LoadingScreenMainUIWindowCritical>(true);
  // If the state is being stopped anyway, there is no window left to show the failure in.
  if (!UntilStop().IsCancelled()) co_await FailAndExit(SomethingWentWrongPayload::CustomMatchNotAllPlayersConnected());
}

// These profiles are for the versus screen. The battle uses those that the members publish themselves.
Task<InstructionPtr> CustomMatchesHubState::PrepareBattle() {
  // Has to be copied before the next line empties _client.
  const auto members = _client->CurrentRoom()->players;
  // From here on Room() is empty, PollSession ends and OnLeaving won't disconnect. The connection
  // lives on through this local copy alone until the battle takes it over.
  const auto client = std::exchange(_client, nullptr);
  // The client goes on raising events during the battle, and they must not reach this window any
  // more.
  _relayEvents.clear();
  UIServiceCritical::Get<LoadingScreenMainUIWindowCritical>()->Logic()->SetProgressVisualsVisibility(false);
  co_await UIServiceCritical::Show<LoadingScreenMainUIWindowCritical>(true);

  const auto holder = New<battle::BattleProfileHolder>();
  // A member whose profile can't be found is left out, and the launch goes on without it.
  for (const auto& [actor, member] : members)
    if (const auto profile = co_await GetProfile(member.userId))
      holder->CacheProfile(*profile, *MetaServer::Config(), GetTeamIndex(member), member.userId == client->UserId());

  const auto mode = RuntimeConfigMapUtils::GetBattleMode(_mode);
  const auto launcher = New<launch::BattleModeLauncher>(mode);
  const auto config = co_await launcher->CustomMatchBuildRuntimeConfig(client, _shownScene);
  // Building the config takes time, and a state that was stopped meanwhile must not move on to the
  // battle.
  UntilStop().ThrowIfCancelled();
  // The callbacks outlive this state. They hold copies of the launcher, client and profile holder
  // and don't capture this.
  co_return ExitTo<session::RootBattleLoadingState>(
      Services, {.BattleMode = mode,
                 .SceneName = battle::SceneNameOf(battle::EngineDB::Assets(), config.Map),
                 .ProfileHolder = holder,
                 .LoadBattleActionToExecute = [=] { return launcher->StartCustomMatch(client, holder); },
                 .HideLoadingScreen = New<ActionDisposable>(
                     [] { UIServiceCritical::Hide<LoadingScreenMainUIWindowCritical>(true).Forget(); })});
}

}  // namespace game::custom_match
