// A custom room from its making or entering to the start of its battle. The state has a connection to the relay of its
// own, which the battle takes over. A lost connection isn't made again: the player is told, and the room ends.
#pragma once

#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "features/custom_match/custom_match_views.h"
#include "features/custom_match/custom_room.h"
#include "ui/popups/something_went_wrong.h"
#include "ui/routes/custom_match_room_model.h"
#include "ui/routes/hub_states.h"

namespace game {
class ISocialWindows;
}
namespace game::launch {
class RuntimeConfigBuilder;
}

namespace game::custom_match {

class CustomMatchesHubState final : public Implements<ICustomMatchesHubState> {
 public:
  CustomMatchesHubState(std::shared_ptr<Resolver> resolver, std::shared_ptr<CustomMatchRoomModel> roomModel,
                        std::shared_ptr<ISocialWindows> socialWindows,
                        std::shared_ptr<launch::RuntimeConfigBuilder> maps);

  Task<> OnStart(CustomMatchPayload payload, ResourcesPtr resources, ChildrenPtr children,
                 CancellationToken token) override;
  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) override;
  Task<> OnStop(CancellationToken token) override;

 private:
  std::optional<CustomRoom> Room() const;  // nullopt outside a room
  template <class Function>
  void InRoom(Function change);
  template <class TController>
  auto RunChild(typename TController::Payload payload);

  // The connection
  void ListenToRelay();
  Task<> PollSession();
  void OnClientStateChanged(relay::ClientState state);
  void OnConnected();
  void CreateRoom();
  void OnCreatedRoom();
  void OnMasterSwitched();
  void OnPlayerPropertiesUpdated();
  Task<> FailAndExit(SomethingWentWrongPayload payload);
  void Exit();
  void Disconnect();

  // The screen
  void ListenToView();
  void ShowRoom();
  void ShowMap(const std::string& map);
  Task<> KeepRosterShown();
  Task<> ShowRoster();
  Task<RoomSeat> SeatOf(relay::RoomPlayer member);
  Task<std::shared_ptr<protomodel::player::Profile>> GetProfile(std::string userId);
  void UpdateSharedModel();

  // What the player does
  Task<> AskToLeave();
  Task<> ChangeMap();
  Task<> EditDeck();
  void CopyRoomId();
  void ShowHostActions(int playerIndex);
  void GoToReadiness();

  Task<> StartBattle();
  Task<InstructionPtr> PrepareBattle();

  const std::shared_ptr<Resolver> _resolver;
  const std::shared_ptr<CustomMatchRoomModel> _roomModel;
  const std::shared_ptr<ISocialWindows> _socialWindows;
  const std::shared_ptr<launch::RuntimeConfigBuilder> _maps;
  std::weak_ptr<IControllerChildren> _children;
  TaskCompletionSource<InstructionPtr> _result;
  CancellationTokenSource _running;
  std::vector<Subscription> _subscriptions;

  Ref<ICustomMatchesHubView> _view;
  std::shared_ptr<relay::RelayClient> _client;  // null once the battle has it
  BattleMode _mode{};
  std::string _roomId;
  std::string _shownScene;  // empty for a random map
  std::map<std::string, std::shared_ptr<protomodel::player::Profile>> _profiles;
  std::set<std::string> _changedProfiles;  // of the members whose decks may be others by now
  std::vector<std::string> _usedRooms;     // as far as they are known
  bool _isRosterStale = false;
  bool _isAskingToLeave = false;
  bool _isLaunching = false;
  bool _hasFailed = false;
};

}  // namespace game::custom_match
