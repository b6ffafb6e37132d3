// A custom room from its making or entering to the start of its battle. The state has a connection to the relay of its
// own, which the battle takes over. A lost connection isn't made again: the room says so, and the player leaves it.
#pragma once

#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "features/custom_match/custom_match_views.h"
#include "features/custom_match/custom_room.h"
#include "platform/tasks/one_at_a_time.h"
#include "ui/popups/something_went_wrong.h"
#include "ui/routes/custom_match_room_model.h"
#include "ui/routes/hub_states.h"
#include "ui/states/window_state.h"

namespace game {
class ISocialWindows;
}
namespace game::launch {
class RuntimeConfigBuilder;
}

namespace game::custom_match {

class CustomMatchesHubState final : public WindowState<ICustomMatchesHubView, ICustomMatchesHubState> {
 public:
  CustomMatchesHubState(std::shared_ptr<Resolver> resolver, std::shared_ptr<CustomMatchRoomModel> roomModel,
                        std::shared_ptr<ISocialWindows> socialWindows,
                        std::shared_ptr<launch::RuntimeConfigBuilder> maps);

 private:
  Task<Ref<ICustomMatchesHubView>> LoadWindow(const CustomMatchPayload&) override {
    return PreloadCustomMatchesHubView();
  }
  Task<> Prepare(CustomMatchPayload payload) override;
  void OnShown() override;
  void OnLeaving() override;
  void OnCloseClick() override { AskToLeave().Forget(); }
  bool HearsRequests(const CustomMatchPayload&) override { return false; }
  bool CoversScene() const override { return false; }

  std::optional<CustomRoom> Room() const;  // nullopt outside a room
  std::map<int, relay::RoomPlayer> Members() const;
  template <class Function>
  void InRoom(Function change);

  // The connection
  void ListenToRelay();
  Task<> PollSession();
  void OnClientStateChanged(relay::ClientState state);
  void OnConnected();
  void OnConnectionLost();
  void CreateRoom();
  void OnCreatedRoom();
  void OnMasterSwitched();
  void OnPlayerPropertiesUpdated();
  Task<> FailAndExit(SomethingWentWrongPayload payload);
  void Exit();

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
  Task<> GetReady();
  Task<> EditDeck();
  void CopyRoomId();
  void ShowHostActions(int playerIndex);
  void GoToReadiness();

  Task<> StartBattle();
  Task<InstructionPtr> PrepareBattle();

  const std::shared_ptr<CustomMatchRoomModel> _roomModel;
  const std::shared_ptr<ISocialWindows> _socialWindows;
  const std::shared_ptr<launch::RuntimeConfigBuilder> _maps;
  std::shared_ptr<relay::RelayClient> _client;  // null once the battle has it
  std::vector<Subscription> _relayEvents;
  BattleMode _mode{};
  std::string _roomId;
  std::string _shownScene;  // empty for a random map
  std::map<std::string, std::shared_ptr<protomodel::player::Profile>> _profiles;
  std::set<std::string> _changedProfiles;  // of the members whose decks may be others by now
  std::vector<std::string> _usedRooms;     // as far as they are known
  bool _isRosterStale = false;
  OneAtATime _leaving;
  bool _isLaunching = false;
  bool _hasFailed = false;
};

}  // namespace game::custom_match
