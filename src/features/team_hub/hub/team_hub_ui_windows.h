// The screen between the choice of a battle mode and the battle: the map, the player and his team.
//
// A single player starts with the button. A team has none: readiness lives in the backend's lobby, every member draws
// the lobby that comes back, and all start when it turns ready.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "features/team_hub/hub/player_slots.h"
#include "features/team_hub/hub/teammate_search_view.h"
#include "features/team_hub/maps/map_preview.h"
#include "features/team_hub/maps/map_selection_popup.h"
#include "meta/server/player_team.h"
#include "platform/core/event.h"
#include "platform/core/object.h"
#include "platform/scene/game_object.h"
#include "platform/scene/ref.h"
#include "platform/tasks/latest_load.h"
#include "platform/tasks/one_at_a_time.h"
#include "platform/tasks/task.h"
#include "platform/ui/label.h"
#include "protomodel/lobby/lobby.proto.h"
#include "protomodel/lobbymember/lobbymember.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/requests/requests.proto.h"
#include "ui/screens/window_buttons.h"
#include "ui/widgets/button.h"
#include "ui/windows/ui_window.h"

namespace game::team_hub {

struct TeamHubUIModel {
  protomodel::requests::BattleMode BattleMode{};
  std::string StartButtonText;
  std::function<Task<>()> OnStartButtonClickedAsync;
};

class TeamHubUIWindows final : public UIWindow, public Implements<ITeamHubWindow> {
 public:
  Event<> OnCloseClick;
  Event<> OnGoToMetaCards;
  Event<> OnNotReady;
  Event<> OnCovered;  // or closed

  // Takes effect when the window is shown or reinitialised.
  void Setup(TeamHubUIModel model);
  Task<> Reinitialize();
  void SetNotReadyStatus() { SendStatus(LobbyMemberStatus::NotReady); }
  void SetEditingDeckStatus() { SendStatus(LobbyMemberStatus::EditsDeck); }
  Task<bool> UpdateLobbyStatus();  // False when the backend knows of a member who isn't ready.
  bool IsAtRest() const;           // It stays, and nothing lies over it or is about to.

  bool IsPlayerInTeam() const override { return _team->Current() != nullptr; }
  bool OpenPreviousWindow() const override { return false; }
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;
  void OnDisable() override;
  void OnBackClick() override;
  Task<> OnBeforeShow() override { return Initialize(); }
  Task<> OnShow() override;
  Task<> OnBeforeCloseAsync() override;

 private:
  Task<> Initialize();
  void UnInitialize();
  Task<> OnStartBattleClicked();
  Task<> OnReadyClicked();
  Task<bool> HasFinishedDeck();  // If not, the player is told, and can go to his troops.
  Task<> Leave();

  void UpdateView();
  void ShowSolo();
  void ShowTeam();
  void ShowPlayers();
  void ShowReadiness();
  std::string ChosenMap() const;
  void ShowMap();
  void UpdateMapInfo(const std::string& sceneName);
  Task<> ShowMapSelection();
  void OnMapSelected(const std::string& mapId);

  void OnTeamChanged(const PlayerTeam::News& news);
  void OnProfileChanged();
  Task<> RefreshPartner();
  void SendStatus(LobbyMemberStatus status);
  void OpenCardCollectionScreen();

  Ref<Label> _title;
  Ref<UIButton> _startBattleButton;
  Ref<Label> _startBattleButtonText;
  Ref<UIButton> _readyButton;
  Ref<UIButton> _notReadyButton;
  Ref<Label> _waitingText;              // names the teammate for whom a player who is ready waits
  Ref<GameObject> _secondaryContainer;  // for two against two
  Ref<TeammateSearchView> _randomState;
  Ref<GameObject> _friendState;
  Ref<TeamHubPlayerView> _upPlayerView;  // the leader's, or a single player's
  Ref<TeamHubPlayerView> _downPlayerView;
  Ref<EditDeckButton> _editUpPlayerDeck;
  Ref<EditDeckButton> _editDownPlayerDeck;
  Ref<MapSelectionPopup> _mapSelectionPopup;
  Ref<UIButton> _mapSelectionButton;
  Ref<Label> _preferredMapName;
  Ref<MapPreview> _mapPreview;
  Ref<GameObject> _randomMap;
  Ref<GameObject> _tickets;
  Ref<GameObject> _briefing;  // takes the teammate's place in the other modes
  Ref<GameObject> _whatIfRules;

  TeamHubUIModel _model;
  std::shared_ptr<PlayerTeam> _team;
  bool _isForTeam = false;                                         // as it was set up
  std::shared_ptr<const protomodel::player::Profile> _ownProfile;  // as it was when it last changed
  std::shared_ptr<protomodel::player::Profile> _teamMemberProfile;
  bool _isPartnerStale = false;  // He is asked for again with the team's next news.
  std::vector<Subscription> _subscriptions;
  bool _isInitialized = false;
  LatestLoad _partnerLoad;
  OneAtATime _start;
  OneAtATime _leaving;
  Task<> _explanation = CompletedTask();  // of the team's signals, until it is open
};

}  // namespace game::team_hub
