// The windows of custom matches, as their states know them. They show what they are told and report clicks.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "features/team_hub/maps/map_preview.h"
#include "platform/core/container.h"
#include "platform/core/event.h"
#include "platform/core/object.h"
#include "platform/scene/ref.h"
#include "platform/tasks/task.h"
#include "protomodel/lobbymember/lobbymember.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/requests/requests.proto.h"
#include "ui/windows/light_window.h"

namespace game::custom_match {

enum class CustomMatchRoomStatus : std::uint8_t {
  Disconnected,
  ConnectingToServer,
  ConnectingToLobby,
  CreatingRoom,
  JoiningRoom,
  JoinedRoom
};

class ICustomMatchModeSelectionView : public Implements<IUISystem> {
 public:
  Event<> OnVsAIClick;
  Event<> On1Vs1Click;
  Event<> On2Vs2Click;
  Event<> OnFindGameClick;

  virtual void Set2Vs2ModeActive(bool isActive) = 0;  // A locked choice can still be clicked.
};

struct RoomSeat {
  std::shared_ptr<protomodel::player::Profile> profile;  // null for an empty seat
  protomodel::lobbymember::LobbyMemberStatus status{};
  bool isHost = false;
};

// A room, first while it fills and then while its players get ready.
class ICustomMatchesHubView : public Implements<IUISystem> {
 public:
  Event<> OnCopyRoomIdClick;
  Event<> OnChangeMapClick;
  Event<> OnNextStepBtnClick;
  Event<> OnFriendInviteBtnClick;
  Event<> OnReadyBtnClick;
  Event<> OnEditDeckBtnClick;
  Event<int> OnHostActionBtnClick;  // with the seat's index

  virtual Ref<team_hub::MapPreview> SelectedMapPreviewParent() const = 0;
  virtual void SetModeTitle(const std::string& title) = 0;
  virtual void SetRoomId(const std::string& roomId) = 0;
  virtual void EmptySeats() = 0;  // The window is kept, with the players of the last room.
  virtual void SetModeView(protomodel::requests::BattleMode mode) = 0;
  virtual void SetNotEnoughPlayersPanel(bool isShown) = 0;
  virtual void SetNextStepBtn(bool isShown) = 0;
  virtual void SetSelectedMap(const std::string& mapName) = 0;
  virtual void SetHostView(bool isCurrentUserHost) = 0;
  virtual Task<> SetPlayer(int index, const RoomSeat& seat,
                           bool enableHostActions) = 0;                          // Ignores a seat that the mode lacks.
  virtual Task<> SetPlayerAtReadinessView(int index, const RoomSeat& seat) = 0;  // 0 is the player's, 1 his ally's.
  virtual void SetRoomStatus(CustomMatchRoomStatus status) = 0;
  virtual void SetAwaitedPlayers(const std::string& names) = 0;  // on whom the player waits, once he is ready himself
  virtual void SwitchToReadinessView() = 0;
  virtual void SwitchToRoomBuildView() = 0;
};

// The room is a window of the window service. The mode selection has a view loader.
Task<Ref<ICustomMatchesHubView>> PreloadCustomMatchesHubView();

void RegisterCustomMatchViews(ContainerBuilder& builder);

}  // namespace game::custom_match
