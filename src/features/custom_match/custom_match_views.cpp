/*
 * Puts custom matches on screen: one window to pick a mode in, and one for the room, with
 * components for its seats and readiness marks. Visit ties the fields to names in the layout, and
 * OnAwake turns button clicks into the events of the view interfaces. Calls from outside then
 * change visibility, texts and seats. In the room window all seats are filled through Fill, and
 * Slots picks the seat list by _currentMode. So SetModeView has to run before SetHostView and
 * SetPlayer, or they would work on the seats of the wrong mode.
 */
#include "features/custom_match/custom_match_views.h"

#include <functional>
#include <vector>

#include "features/team_hub/hub/player_slots.h"
#include "framework/assets/view_loader.h"
#include "framework/scene/view_extensions.h"
#include "platform/core/cancellation.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/component.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/game_object.h"
#include "platform/ui/label.h"
#include "ui/widgets/button.h"
#include "ui/windows/ui_service.h"
#include "ui/windows/ui_window.h"

namespace game::custom_match {
namespace {

using protomodel::lobbymember::LobbyMemberStatus;
using protomodel::requests::BattleMode;
using team_hub::MapPreview;
using team_hub::TeamHubPlayerView;

class CustomMatchModeSelectionView final : public RawLightUIWindow<CustomMatchModeSelectionView>,
                                           public Implements<ICustomMatchModeSelectionView> {
 public:
  // The object belongs to the locked case, so the flag is turned round: an active mode hides it.
  // The button itself isn't touched and goes on raising its event.
  void Set2Vs2ModeActive(bool isActive) override { SetVisible(_enableIf2Vs2Locked, !isActive); }
  bool RunOutOfUiServiceHistory() const override { return true; }

  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_extraCloseButton", _extraCloseButton);
    fields("_vsAIButton", _vsAIButton);
    fields("_oneVsOneButton", _oneVsOneButton);
    fields("_twoVsTwoButton", _twoVsTwoButton);
    fields("_findGameButton", _findGameButton);
    fields("_enableIf2Vs2Locked", _enableIf2Vs2Locked);
  }

 private:
  void OnAwake() override {
    // Each lambda keeps a pointer to one event of this view, so one loop serves all five buttons.
    // The pointers stay good because the events and the subscriptions in _clicks belong to the
    // same object.
    for (const auto& [button, event] : {std::pair(_extraCloseButton, &OnCloseClick),
                                        {_vsAIButton, &OnVsAIClick},
                                        {_oneVsOneButton, &On1Vs1Click},
                                        {_twoVsTwoButton, &On2Vs2Click},
                                        {_findGameButton, &OnFindGameClick}})
      _clicks.push_back(button->Clicked.Subscribe([raised = event] { raised->Raise(); }));
  }

  Ref<UIButton> _extraCloseButton;
  Ref<UIButton> _vsAIButton;
  Ref<UIButton> _oneVsOneButton;
  Ref<UIButton> _twoVsTwoButton;
  Ref<UIButton> _findGameButton;
  Ref<GameObject> _enableIf2Vs2Locked;
  std::vector<Subscription> _clicks;
};

class PlayerStatusIndicatorView final : public Component {
 public:
  void SetIndicator(LobbyMemberStatus status) {
    // The check relies on None being the lowest status and EditsDeck the highest. A value outside
    // them throws before either mark has changed.
    if (status < LobbyMemberStatus::None || status > LobbyMemberStatus::EditsDeck)
      throw ArgumentOutOfRangeException(Format("indicatorStatus: {0}", status));
    // At most one mark is shown. Ready shows this one alone, None shows neither, and any other
    // status, such as NotReady or EditsDeck, shows the second alone.
    SetVisible(_userIsReady, status == LobbyMemberStatus::Ready);
    SetVisible(_userIsHereButNotReady, status != LobbyMemberStatus::Ready && status != LobbyMemberStatus::None);
  }

  void EnableTeamMemberText(bool isShown) { SetVisible(_teamNumberText, isShown); }

  void Visit(Fields& fields) override {
    fields("_userIsHereButNotReady", _userIsHereButNotReady);
    fields("_userIsReady", _userIsReady);
    fields("_teamNumberText", _teamNumberText);
  }

 private:
  Ref<GameObject> _userIsHereButNotReady;
  Ref<GameObject> _userIsReady;
  Ref<GameObject> _teamNumberText;
};

// The seats of the readiness view have nothing but the player's view.
class RoomPlayerSlot final : public Component {
 public:
  // Fill reaches through this reference for empty seats too, so it has to be set in each slot.
  Ref<TeamHubPlayerView> PlayerView;
  Ref<GameObject> EmptySlot;
  Ref<UIButton> FriendInviteBtn;
  Ref<UIButton> HostActionBtn;
  Ref<GameObject> KickUserButton;  // the look of the host's button where removing the player is all it can do

  void Visit(Fields& fields) override {
    fields("PlayerView", PlayerView);
    fields("EmptySlot", EmptySlot, "");
    fields("FriendInviteBtn", FriendInviteBtn, "");
    fields("HostActionBtn", HostActionBtn, "");
    fields("KickUserButton", KickUserButton, "");
  }
};

class CustomMatchesHubView final : public LightUIWindow<CustomMatchesHubView>,
                                   public Implements<ICustomMatchesHubView> {
 public:
  // Every showing starts from the building view with the readiness buttons back in place. Whoever
  // shows the window again during readiness must therefore switch the view afterwards, as the room
  // state does by calling ShowRoom after the deck has been edited.
  Task<> ShowView(CancellationToken token, bool isAnimated) override {
    SwitchToRoomBuildView();
    return LightWindow::ShowView(std::move(token), isAnimated);
  }

  Ref<MapPreview> SelectedMapPreviewParent() const override { return _selectedMapPreviewParent; }
  void SetModeTitle(const std::string& title) override { _windowTitle->SetText(title); }
  void SetNotEnoughPlayersPanel(bool isShown) override { SetVisible(_notEnoughPlayersPanel, isShown); }
  void SetNextStepBtn(bool isShown) override { SetVisible(_nextStepButton, isShown); }

  // An empty id, which a host has until his room exists, hides both the label and the copy button,
  // so there is nothing to copy too early.
  void SetRoomId(const std::string& roomId) override {
    _roomIdText->SetText(roomId);
    SetVisible(_roomIdText, !roomId.empty());
    SetVisible(_copyRoomId, !roomId.empty());
  }

  // Clears the seats of both modes, since the last room may have had the other one. A default
  // RoomSeat has no profile, so Fill has nothing to load and its tasks can be dropped.
  void EmptySeats() override {
    for (const auto* const slots : {&_playerViewsFor1vs1, &_playerViewsFor2vs2, &_readinessViewSlots})
      for (std::size_t seat = 0; seat < slots->size(); ++seat) Fill(*slots, seat, {}, false).Forget();
  }

  void SetModeView(BattleMode mode) override {
    // Has to be stored before Slots() is called at the end of this method, which would otherwise
    // return the seats of the previous mode.
    _currentMode = mode;
    const bool is1X1 = mode == BattleMode::CustomPvpMode1X1;
    const bool is2X2 = mode == BattleMode::CustomPvpMode2X2;
    SetModeTitle(Translate(Format("CustomMatches/MODE_TITLE_{0}", mode)));
    SetVisible(_1Vs1Object, is1X1);
    SetVisible(_2Vs2Object, is2X2);
    // Seat 1 is the ally's, so it is needed in 2v2 alone. The call to at() throws if the layout
    // has fewer than two readiness seats.
    SetVisible(_readinessViewSlots.at(1), is2X2);
    for (int seat = 0; const auto& indicator : _playerStatusIndicators) {
      // The first two indicators are shown in every mode, the others only outside 1v1. With four
      // of them, 1v1 keeps 0 and 1 and hides 2 and 3. The counter stands left of the || so that it
      // moves on in each turn.
      SetVisible(indicator, seat++ < 2 || !is1X1);
      indicator->EnableTeamMemberText(is2X2);
    }
    // In 1v1 there is no team to move a player to, so the host's button takes the look of plain
    // removal.
    for (const auto& slot : Slots()) SetVisible(slot->KickUserButton, is1X1);
  }

  void SetSelectedMap(const std::string& mapName) override {
    for (const auto& text : _selectedMapText) text->SetText(mapName);
  }

  // For a host the action buttons keep their state here, because SetPlayer decides on them seat by
  // seat. For a guest they all go at once, without waiting for the seats to be filled again.
  void SetHostView(bool isCurrentUserHost) override {
    SetVisible(_changeMapButton, isCurrentUserHost);
    SetVisible(_hostNextButtonObject, isCurrentUserHost);
    SetVisible(_guestNextButtonObject, !isCurrentUserHost);
    if (isCurrentUserHost) return;  // Not every seat is one that he can act on.
    for (const auto& slot : Slots()) SetVisible(slot->HostActionBtn, false);
  }

  Task<> SetPlayer(int index, const RoomSeat& seat, bool enableHostActions) override {
    // A negative index turns into a huge unsigned number, so it fails the range checks here and in
    // Fill and is ignored like any other seat that is too high.
    const auto place = static_cast<std::size_t>(index);
    // The profile decides first: a seat without one is marked None, whatever status it carries.
    // The call to at() throws if the mode has more seats than there are indicators.
    if (place < Slots().size())
      _playerStatusIndicators.at(place)->SetIndicator(seat.profile ? seat.status : LobbyMemberStatus::None);
    return Fill(Slots(), place, seat, enableHostActions);
  }

  Task<> SetPlayerAtReadinessView(int index, const RoomSeat& seat) override {
    return Fill(_readinessViewSlots, static_cast<std::size_t>(index), seat, false);
  }

  void SetRoomStatus(CustomMatchRoomStatus status) override {
    // True for the four steps between having no connection and sitting in the room. Only these
    // have a status text; at both ends the line is hidden and keeps its old text.
    const bool isUnderWay =
        status != CustomMatchRoomStatus::Disconnected && status != CustomMatchRoomStatus::JoinedRoom;
    SetVisible(_roomConnectionStateObject, isUnderWay);
    if (isUnderWay) _roomConnectionStateText->SetText(Translate(Format("CustomMatches/ROOM_STATUS_{0}", status)));
    SetVisible(_actions, status != CustomMatchRoomStatus::Disconnected);
    SetVisible(_connectionLost, status == CustomMatchRoomStatus::Disconnected);
    // Friends who are invited without a room would come to a team.
    for (const auto* const slots : {&_playerViewsFor1vs1, &_playerViewsFor2vs2})
      for (const auto& slot : *slots) SetVisible(slot->FriendInviteBtn, status == CustomMatchRoomStatus::JoinedRoom);
  }

  void SetAwaitedPlayers(const std::string& names) override {
    SetVisible(_waitingText, !names.empty());
    _waitingText->SetText(TranslateWith("Hub/WAITING_FOR", names));
  }

  // Leaves the readiness buttons alone. The room state calls this on each change of the room, and
  // a player who has already clicked ready must not get the buttons back by that.
  // SwitchToRoomBuildView is what restores them.
  void SwitchToReadinessView() override { ShowOnly({_roomBuildingView, _readinessView}, 1); }

  void SwitchToRoomBuildView() override {
    ShowOnly({_roomBuildingView, _readinessView}, 0);
    ShowReadinessButtons(true);
  }

  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_windowTitle", _windowTitle);
    fields("_roomIdText", _roomIdText);
    fields("_copyRoomId", _copyRoomId);
    fields("_changeMapButton", _changeMapButton);
    fields("_selectedMapText", _selectedMapText);
    fields("_selectedMapPreviewParent", _selectedMapPreviewParent);
    fields("_playerStatusIndicators", _playerStatusIndicators);
    fields("_playerViewsFor1vs1", _playerViewsFor1vs1);
    fields("_playerViewsFor2vs2", _playerViewsFor2vs2);
    fields("_nextStepButton", _nextStepButton);
    fields("_notEnoughPlayersPanel", _notEnoughPlayersPanel);
    fields("_hostNextButtonObject", _hostNextButtonObject);
    fields("_guestNextButtonObject", _guestNextButtonObject);
    fields("_1Vs1Object", _1Vs1Object);
    fields("_2Vs2Object", _2Vs2Object);
    fields("_roomBuildingView", _roomBuildingView);
    fields("_readinessView", _readinessView);
    fields("_readinessViewSlots", _readinessViewSlots);
    fields("_readyButton", _readyButton);
    fields("_editDeckButton", _editDeckButton);
    fields("_roomConnectionStateObject", _roomConnectionStateObject);
    fields("_roomConnectionStateText", _roomConnectionStateText);
    fields("_actions", _actions);
    fields("_connectionLost", _connectionLost);
    fields("_waitingText", _waitingText);
  }

 private:
  using SlotList = std::vector<Ref<RoomPlayerSlot>>;

  void OnAwake() override {
    _copyRoomId->Clicked.PassTo(this, OnCopyRoomIdClick);
    _changeMapButton->Clicked.PassTo(this, OnChangeMapClick);
    _nextStepButton->Clicked.PassTo(this, OnNextStepBtnClick);
    _editDeckButton->Clicked.PassTo(this, OnEditDeckBtnClick);
    // The buttons go with the click itself, without an answer from the room, so that the player
    // can't click ready twice. If his deck turns out to be unfinished, the state brings them back
    // through SwitchToRoomBuildView.
    _clicks.push_back(_readyButton->Clicked.Subscribe([this] { ShowReadinessButtons(false); }));
    _readyButton->Clicked.PassTo(this, OnReadyBtnClick);
    // The counter starts at 0 for each list, and the lambda copies its value, so a click reports
    // the seat's place within its own mode. The third seat of the 2v2 list raises 2.
    for (const auto* const slots : {&_playerViewsFor1vs1, &_playerViewsFor2vs2})
      for (int seat = 0; const auto& slot : *slots) {
        slot->FriendInviteBtn->Clicked.PassTo(this, OnFriendInviteBtnClick);
        _clicks.push_back(
            slot->HostActionBtn->Clicked.Subscribe([this, index = seat++] { OnHostActionBtnClick.Raise(index); }));
      }
  }

  const SlotList& Slots() const {
    // Any mode other than 1v1 gets the 2v2 seats.
    return _currentMode == BattleMode::CustomPvpMode1X1 ? _playerViewsFor1vs1 : _playerViewsFor2vs2;
  }

  void ShowReadinessButtons(bool areShown) {
    SetVisible(_readyButton, areShown);
    SetVisible(_editDeckButton, areShown);
  }

  // Fills one seat and returns the task that sets up the player's view. An index beyond the list
  // does nothing, which lets callers pass seats that the mode doesn't have.
  Task<> Fill(const SlotList& slots, std::size_t index, const RoomSeat& seat, bool enableHostActions) {
    if (index >= slots.size()) return CompletedTask();
    const auto& slot = *slots[index];
    SetVisible(slot.PlayerView, seat.profile != nullptr);
    SetVisible(slot.EmptySlot, !seat.profile);
    // The host can't act on his own seat, so his button stays hidden even when host actions are
    // enabled.
    SetVisible(slot.HostActionBtn, enableHostActions && !seat.isHost);
    slot.PlayerView->SetStatus(seat.status);
    // An empty seat is done at once. Otherwise the caller can wait until the profile has been set
    // up for the current mode.
    return seat.profile ? slot.PlayerView->SetUp(_currentMode, seat.profile, seat.isHost) : CompletedTask();
  }

  Ref<Label> _windowTitle;
  Ref<Label> _roomIdText;
  Ref<UIButton> _copyRoomId;
  Ref<UIButton> _changeMapButton;
  std::vector<Ref<Label>> _selectedMapText;
  Ref<MapPreview> _selectedMapPreviewParent;
  std::vector<Ref<PlayerStatusIndicatorView>> _playerStatusIndicators;
  SlotList _playerViewsFor1vs1;
  SlotList _playerViewsFor2vs2;
  Ref<UIButton> _nextStepButton;
  Ref<GameObject> _notEnoughPlayersPanel;
  Ref<GameObject> _hostNextButtonObject;
  Ref<GameObject> _guestNextButtonObject;
  Ref<GameObject> _1Vs1Object;
  Ref<GameObject> _2Vs2Object;
  Ref<GameObject> _roomBuildingView;
  Ref<GameObject> _readinessView;
  SlotList _readinessViewSlots;
  Ref<UIButton> _readyButton;
  Ref<UIButton> _editDeckButton;
  Ref<GameObject> _roomConnectionStateObject;
  Ref<Label> _roomConnectionStateText;
  Ref<GameObject> _actions;
  Ref<GameObject> _connectionLost;
  Ref<Label> _waitingText;

  // Written by SetModeView alone; Slots and Fill read it.
  BattleMode _currentMode{};
  std::vector<Subscription> _clicks;
};

}  // namespace

Task<Ref<ICustomMatchesHubView>> PreloadCustomMatchesHubView() {
  co_return co_await UIService::PreloadWindow<CustomMatchesHubView>();
}

void RegisterCustomMatchViews(ContainerBuilder& builder) {
  ComponentClasses::Register<CustomMatchModeSelectionView, CustomMatchesHubView, RoomPlayerSlot,
                             PlayerStatusIndicatorView>();
  RegisterSharedViewLoader<CustomMatchModeSelectionView, ICustomMatchModeSelectionView>(builder);
}

}  // namespace game::custom_match
