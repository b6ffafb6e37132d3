/*
 * Draws the hub's window and turns the player's clicks and the events of team and profile into
 * redraws, requests to the backend or events for the hub's state. Setup stores the model, then
 * Initialize subscribes and fetches the partner, and the end of that fetch draws the view for the
 * first time. Later news either redraws one part or goes through RefreshPartner again. A battle
 * starts by the model's callback, called on a click by a player alone and on the lobby's turning
 * ready in a team. Closing, covering or reinitializing the window drops the subscriptions and the
 * fetch under way.
 */
#include "features/team_hub/hub/team_hub_ui_windows.h"

#include <utility>

#include "battle/launch/runtime_config_map_utils.h"
#include "battle/signals/team_signalization_tutorial_info_panel.h"
#include "features/team_hub/deck_question.h"
#include "features/team_hub/hub/lobby_change.h"
#include "features/team_hub/hub/start_handlers.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "meta/events/meta_events.h"
#include "meta/rules/map_selection.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/core/cancellation.h"
#include "platform/core/format.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/frame_loop.h"
#include "ui/routes/card_states.h"
#include "ui/visual/map_looks.h"
#include "ui/visual/visual_config.h"
#include "ui/windows/fade_screen.h"
#include "ui/windows/ui_service.h"

namespace game::team_hub {
namespace {

using protomodel::lobby::LobbyStatus;

const LoggerOf<TeamHubUIWindows> s_log;

std::string OwnId() { return MetaServer::Profile()->Id(); }

// Only says what the mode allows. UpdateView also hides the button from a member who doesn't lead.
bool CanChooseMap(BattleMode mode) {
  return mode == BattleMode::PvpMode1X1 || mode == BattleMode::PvpMode2X2 || mode == BattleMode::AiMode1X1;
}

// Empty for a random map, and for one that the configuration doesn't know.
std::string SceneOf(const std::string& mapId) { return MetaServer::Config()->maps.Get(mapId).OrEmpty().sceneName; }

// Whatever the player does gives his profile another time, also when nothing else in it changes, and each login adds
// his minutes of play to the client's own notes.
bool IsSameButForItsTime(Profile before, const Profile& now) {
  // The earlier profile came by value, so these overwrites change a copy. After them a difference
  // in the time or the client's notes alone compares equal, while one in another compared field
  // still counts.
  before.info.Set().modified = now.Modified();
  before.clientInfo = now.clientInfo;
  return before == now;
}

Task<> ReportInHub() {
  const auto status = protomodel::player::PlayerStatus::InHub;
  if (co_await MetaServer::ChangePlayerStatus(status) == rpc::ChangePlayerStatusResponse::Result::Failed)
    s_log.Warning("[TeamHubUIWindows::UpdateOnlineStatus] failed to update online status to {0}", status);
}

// Waits until no window is on the move before it opens the panel. The token ends the wait if the
// hub's window is destroyed first.
Task<> ExplainTeamSignals(CancellationToken token) {
  co_await WaitUntil([] { return !UIService::IsBusy(); }, token);
  co_await UIService::OpenWindow<signals::TeamSignalizationTutorialInfoPanel>(true);
}

}  // namespace

void TeamHubUIWindows::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_title", _title);
  fields("_startBattleButton", _startBattleButton);
  fields("_startBattleButtonText", _startBattleButtonText, "_startBattleButton/");
  fields("_readyButton", _readyButton);
  fields("_notReadyButton", _notReadyButton);
  fields("_waitingText", _waitingText);
  fields("_secondaryContainer", _secondaryContainer);
  fields("_randomState", _randomState);
  fields("_friendState", _friendState);
  fields("_upPlayerView", _upPlayerView);
  fields("_downPlayerView", _downPlayerView);
  fields("_editUpPlayerDeck", _editUpPlayerDeck, "_upPlayerView/");
  fields("_editDownPlayerDeck", _editDownPlayerDeck, "_downPlayerView/");
  fields("_mapSelectionPopup", _mapSelectionPopup);
  fields("_mapSelectionButton", _mapSelectionButton);
  fields("_preferredMapName", _preferredMapName);
  fields("_mapPreview", _mapPreview);
  fields("_randomMap", _randomMap);
  fields("_tickets", _tickets);
  fields("_briefing", _briefing);
  fields("_whatIfRules", _whatIfRules);
}

// These subscriptions aren't among those that UnInitialize clears, so a handler can run while the
// window follows nothing. That is why OnStartBattleClicked looks at _isInitialized itself.
void TeamHubUIWindows::OnAwake() {
  _team = GlobalServices::Get<PlayerTeam>();
  _startBattleButton->ClickedAsync.Subscribe(this, &TeamHubUIWindows::OnStartBattleClicked);
  _readyButton->ClickedAsync.Subscribe(this, &TeamHubUIWindows::OnReadyClicked);
  // Passed on instead of answered here, because the hub's state refuses it during the last part of
  // a start.
  _notReadyButton->Clicked.PassTo(this, OnNotReady);
  _mapSelectionButton->ClickedAsync.Subscribe(this, &TeamHubUIWindows::ShowMapSelection);
  _mapSelectionPopup->MapSelectionChanged.Subscribe(this, &TeamHubUIWindows::OnMapSelected);
  for (const auto& button : {_editUpPlayerDeck, _editDownPlayerDeck})
    button->Clicked().Subscribe(this, &TeamHubUIWindows::OpenCardCollectionScreen);
}

// Draws nothing. While the window is initialized a new model shows only after Reinitialize, since
// Initialize alone would return at once. _isForTeam keeps whether there was a team at this moment,
// so that its loss can be noticed later.
void TeamHubUIWindows::Setup(TeamHubUIModel model) {
  _model = std::move(model);
  _isForTeam = IsPlayerInTeam();
  _teamMemberProfile = nullptr;
}

// It listens before it fetches the partner, so that no change of the team passes unseen.
Task<> TeamHubUIWindows::Initialize() {
  // The flag is set at once, so a second call neither subscribes twice nor fetches again.
  if (std::exchange(_isInitialized, true)) return CompletedTask();
  if (_isForTeam && !IsPlayerInTeam())
    Leave().Forget();  // The team has broken up while another window covered this one.
  // OnProfileChanged compares against this and dereferences it, so it must be set before the
  // subscription to the profile.
  _ownProfile = MetaServer::Profile();
  _subscriptions.push_back(_team->Changed.Subscribe([this](const PlayerTeam::News& news) { OnTeamChanged(news); }));
  _subscriptions.push_back(FollowProfile(this, [this] { OnProfileChanged(); }));
  return RefreshPartner();
}

void TeamHubUIWindows::UnInitialize() {
  if (!std::exchange(_isInitialized, false)) return;
  _subscriptions.clear();
  // An answer that still arrives is then dropped in RefreshPartner and doesn't redraw a closed or
  // covered window.
  _partnerLoad.Cancel();
  _mapSelectionPopup->UnInitialize();
  _mapSelectionPopup->Hide().Forget();
}

// A covered hub follows nothing.
void TeamHubUIWindows::OnDisable() {
  UnInitialize();
  OnCovered.Raise();
}

// UnInitialize has to come first: it lowers the flag that would make Initialize return without
// doing anything.
Task<> TeamHubUIWindows::Reinitialize() {
  UnInitialize();
  return Initialize();
}

Task<> TeamHubUIWindows::OnShow() {
  if (_model.BattleMode == BattleMode::PvpMode2X2 && !signals::TeamSignalizationTutorialInfoPanel::WasTutorialShown() &&
      GlobalServices::Get<IFeatureFlags>()->IsActive(FeatureNames::enableStandalone2X2CommunicationsUi)) {
    // Kept and not awaited: the window counts as shown without it, and IsAtRest stays false until
    // the explanation is over.
    _explanation = ExplainTeamSignals(DestroyToken());
    _explanation.Forget();
  }
  return CompletedTask();
}

// The hub's state asks this before it lays another screen over the hub. A window in motion, a
// departure under way or another window on top each make it false.
bool TeamHubUIWindows::IsAtRest() const {
  const auto top = UIService::TryGetTopWindow();
  return _explanation.IsDone() && !_leaving.IsBusy() && !UIService::IsBusy() && top && top->As<TeamHubUIWindows>();
}

// Events are cut off before the model is emptied, so none of them meets a model without its
// callback.
Task<> TeamHubUIWindows::OnBeforeCloseAsync() {
  UnInitialize();
  Setup({});
  return CompletedTask();
}

Task<> TeamHubUIWindows::OnStartBattleClicked() {
  const StartLog log(s_log, "TeamHubUIWindows", this, "OnStartBattleClicked");
  log.Step("Button clicked, isBattleStarting: {0}", _start.IsBusy());
  // Taken before the question about the deck and held until the start has ended, so a second click
  // is refused even while the question is open.
  const auto turn = _start.TryEnter();
  if (!turn) co_return log.Warning("Battle already starting, ignoring click");
  if (!_isInitialized || _leaving.IsBusy() || !co_await HasFinishedDeck()) co_return;
  log.Step("Set _isBattleStarting=true, calling OnStartButtonClickedAsync");
  co_await Start(this, _model.OnStartButtonClickedAsync);
  log.Step("OnStartButtonClickedAsync completed, setting _isBattleStarting=false");
}

// Redraws nothing. The buttons change in ShowReadiness, when the new status comes back with the
// lobby.
Task<> TeamHubUIWindows::OnReadyClicked() {
  if (co_await HasFinishedDeck()) SendStatus(LobbyMemberStatus::Ready);
}

// False also when the player goes off to finish his deck: the caller gives up, and he has to click
// again afterwards.
Task<bool> TeamHubUIWindows::HasFinishedDeck() {
  if (IsDeckFinished()) co_return true;
  if (co_await AskToFinishDeck()) OpenCardCollectionScreen();
  co_return false;
}

// True means that the start may go on. A request that fails doesn't hold it up; only a lobby that
// was fetched and isn't ready calls it off.
Task<bool> TeamHubUIWindows::UpdateLobbyStatus() {
  const auto destroyed = DestroyToken();
  const auto answer = co_await MetaServer::GetLobbyInfo();  // The lobby arrives as an event too.
  if (answer.result != rpc::GetLobbyInfoResponse::Result::Success || IsTeamReady(answer.lobby.OrEmpty()))
    co_return true;
  if (_isInitialized && !destroyed.IsCancelled()) UpdateView();
  s_log.Warning("[StartMatchmaking] One of the member changed it status. Canceled 2v2 starting");
  co_return false;
}

// While the troops' screen above it is still going, the close key was meant for that one.
void TeamHubUIWindows::OnBackClick() {
  // With the map popup open, the key closes just the popup, and it takes another press to leave
  // the hub.
  if (!Shown()) return;
  (_mapSelectionPopup->IsActive() ? _mapSelectionPopup->Hide() : Leave()).Forget();
}

Task<> TeamHubUIWindows::Leave() {
  // Held to the end. Leaving the team brings news of its own, and OnTeamChanged ignores it as long
  // as this turn is taken.
  const auto turn = _leaving.TryEnter();
  if (!turn) co_return;
  const auto uncover = UIFadeScreen::HideAtEnd();
  _mapSelectionPopup->Hide().Forget();
  // The screen is dark before the team is left and the state is told. Ended waits without raising
  // a failure, so a fade that fails doesn't keep the player here.
  co_await UIFadeScreen::Instance()->Show().Ended();
  _team->Leave().Forget();  // The player doesn't wait for the answer.
  OnCloseClick.Raise();
}

void TeamHubUIWindows::UpdateView() {
  const auto mode = _model.BattleMode;
  _title->SetText(Translate(Format("BattlesManager/MODE_{0}", mode)));
  _startBattleButtonText->SetText(_model.StartButtonText);
  SetVisible(_tickets, mode == BattleMode::RankedMatches);
  SetVisible(_briefing, mode != BattleMode::PvpMode2X2 && mode != BattleMode::WhatIf);
  SetVisible(_whatIfRules, mode == BattleMode::WhatIf);
  SetVisible(_secondaryContainer, mode == BattleMode::PvpMode2X2);
  const bool isInTeam = IsPlayerInTeam();
  // Whoever leads, or is alone, sits in the upper slot, and a member who doesn't lead in the lower
  // one. For such a member in a 2X2 team the map button, the start button and the upper edit
  // button are hidden, and the lower edit button shows. A team needs no start button, because it
  // starts when all are ready.
  const bool isMember = isInTeam && !_team->IsLed();
  SetVisible(_mapSelectionButton, CanChooseMap(mode) && !isMember);
  SetVisible(_startBattleButton, !isInTeam);
  SetVisible(_randomState, !isInTeam);
  SetVisible(_friendState, isInTeam);
  SetVisible(_editUpPlayerDeck, !isMember);
  SetVisible(_editDownPlayerDeck, isMember);
  ShowPlayers();
  if (isInTeam)
    ShowTeam();
  else
    ShowSolo();
}

void TeamHubUIWindows::ShowSolo() {
  ShowMap();
  _randomState->Refresh();
  _upPlayerView->SetStatus(LobbyMemberStatus::Ready);
  // ShowReadiness may have locked this button in an earlier team.
  _editUpPlayerDeck->SetAvailable(true);
  SetVisible(_readyButton, false);
  SetVisible(_notReadyButton, false);
  SetVisible(_waitingText, false);
}

void TeamHubUIWindows::ShowTeam() {
  // The lobby's map becomes the selected one for this mode on this client too.
  MapSelectionExt::SetSelectedMapId(ChosenMap(), _model.BattleMode);
  ShowMap();
  ReportInHub().Forget();
  ShowReadiness();
}

// A partner whom the backend hasn't found has no slot.
void TeamHubUIWindows::ShowPlayers() {
  // The player's own profile goes where isUpper equals sitsAbove. For a leader that is true ==
  // true, the upper slot; for a member false == false, the lower one. The other slot gets the
  // partner, and is hidden when there is none, as for a player alone.
  const bool sitsAbove = !IsPlayerInTeam() || _team->IsLed();
  for (const auto& slot : {_upPlayerView, _downPlayerView}) {
    const bool isUpper = slot == _upPlayerView;
    const auto profile = isUpper == sitsAbove ? MetaServer::Profile() : _teamMemberProfile;
    SetVisible(slot, profile != nullptr);
    if (profile) slot->SetUp(_model.BattleMode, profile, isUpper && IsPlayerInTeam()).Forget();
  }
}

// Needs a current team, which it dereferences unchecked.
void TeamHubUIWindows::ShowReadiness() {
  const bool isLeader = _team->IsLed();
  const auto& team = *_team->Current();
  // His own id is left out of the question, so this is about the others alone. Without the
  // partner's profile there is no name to wait for.
  const bool isWaiting = _teamMemberProfile && !IsTeamReady(team, OwnId());
  if (isWaiting) _waitingText->SetText(TranslateWith("Hub/WAITING_FOR", _teamMemberProfile->Name()));
  for (const auto& member : team.members) {
    // The same seating as in ShowPlayers: for a leader, own gives true == true and the upper slot;
    // for a member, the leader's entry gives false == false and the upper slot too.
    const bool isOwn = member->id == OwnId();
    (isOwn == isLeader ? _upPlayerView : _downPlayerView)->SetStatus(member->status);
    if (!isOwn) continue;
    // Ready locks the deck: he has to withdraw before he can edit it. The waiting text needs both,
    // that he is ready and that his partner isn't.
    const bool isReady = member->status == LobbyMemberStatus::Ready;
    SetVisible(_readyButton, !isReady);
    SetVisible(_notReadyButton, isReady);
    SetVisible(_waitingText, isReady && isWaiting);
    (isLeader ? _editUpPlayerDeck : _editDownPlayerDeck)->SetAvailable(!isReady);
  }
}

// The lobby's mapId holds a scene's name, as OnMapSelected sends it, and has to be turned into an
// id here. A player alone has his own selection for the mode, which is an id already.
std::string TeamHubUIWindows::ChosenMap() const {
  const auto mode = _model.BattleMode;
  if (!IsPlayerInTeam()) return launch::RuntimeConfigMapUtils::GetSelectedMapId(mode);
  return MapSelectionExt::GetMapIdBySceneNameAndBattleMode(_team->Current()->mapId, mode, *MetaServer::Config());
}

// In place of a map that is configured no longer a random one will come.
void TeamHubUIWindows::ShowMap() { UpdateMapInfo(SceneOf(ChosenMap())); }

void TeamHubUIWindows::UpdateMapInfo(const std::string& sceneName) {
  const auto* const look =
      sceneName.empty() ? nullptr : VisualConfigProvider::MapResourcesConfig().GetResource(sceneName);
  // An empty name means a random map and goes on. A scene that has no look leaves the map shown
  // before in place.
  if (!look && !sceneName.empty()) return;
  _preferredMapName->SetText(Translate(look ? look->nameLocKey : "Maps/RANDOM_MAP_NAME"));
  SetVisible(_randomMap, !look);
  _mapPreview->Show(look).Forget();
}

Task<> TeamHubUIWindows::ShowMapSelection() {
  _mapSelectionPopup->SetModel(MapSelectionPopupModel::For(_model.BattleMode));
  return _mapSelectionPopup->Show();
}

// A leader sees his choice only when it comes back with the lobby.
void TeamHubUIWindows::OnMapSelected(const std::string& mapId) {
  const auto scene = SceneOf(mapId);
  // An empty id is the choice of a random map and passes. An id that the configuration doesn't
  // know also gives an empty scene, and would be taken for random without this check.
  if (scene.empty() && !mapId.empty()) return;
  if (_team->IsLed())
    MetaServer::ChangeMap(_team->Current()->id, scene).Forget();
  else
    UpdateMapInfo(scene);
}

// Ignores new teams, for which the hub's state sets the window up. It may do so later: who shows himself in a team's
// hub searches alone no more.
void TeamHubUIWindows::OnTeamChanged(const PlayerTeam::News& news) {
  const auto& before = news.before;
  const auto& lobby = news.now;
  // Past this line there was a team before, so before can be dereferenced below.
  if (_leaving.IsBusy() || !_isForTeam || news.IsNewTeam()) return;
  if (!lobby) return Leave().Forget();
  // A lost line may have taken the answer along. The login after it brings the team again.
  if (_isPartnerStale) RefreshPartner().Forget();

  const auto change = CompareLobbies(*before, *lobby, OwnId());
  switch (change) {
    // Returns ahead of the checks of leader and map below, so old news can't bring back an old
    // view.
    case LobbyChange::Stale: return;
    // Runs for leader and member alike, by the same callback as the start button. If a start is
    // already under way, the hub's state notes the call and may try again.
    case LobbyChange::BecameReady: ShowReadiness(); return Start(this, _model.OnStartButtonClickedAsync).Forget();
    case LobbyChange::PartnerLeft: return Leave().Forget();
    case LobbyChange::PartnerJoined:
    // Returning is enough, even if leader or map changed too: the fetch ends in UpdateView, which
    // draws everything.
    case LobbyChange::PartnerEditedDeck: return RefreshPartner().Forget();
    case LobbyChange::OwnDeckEdited: ShowPlayers(); [[fallthrough]];
    case LobbyChange::Readiness: ShowReadiness(); break;
    case LobbyChange::Other: break;
  }
  // A new leader swaps the seats and the buttons, so all is redrawn, the map included.
  if (lobby->masterId != before->masterId)
    UpdateView();
  else if (lobby->mapId != before->mapId)
    ShowMap();
  else if (change == LobbyChange::Other && lobby->status == LobbyStatus::NotReady)
    RefreshPartner().Forget();  // He has come back from the battle, with another rating.
}

// Most of these events, as the one with the friends each minute, bring the same profile again: the player stays ready.
// Once all are ready the battle starts, and a gift or a new day mustn't end the team's search.
void TeamHubUIWindows::OnProfileChanged() {
  const auto before = std::exchange(_ownProfile, MetaServer::Profile());
  const auto& team = _team->Current();
  // The comparison guards his readiness: an edited deck withdraws it while the lobby is still
  // below Ready, but a profile with just a new time doesn't.
  if (team && team->status < LobbyStatus::Ready && !IsSameButForItsTime(*before, *_ownProfile)) SetNotReadyStatus();
  ShowPlayers();
  ShowMap();  // A login may have brought another configuration.
}

Task<> TeamHubUIWindows::RefreshPartner() {
  const auto load = _partnerLoad.Begin(DestroyToken());
  // Set before the wait, so that if the answer never comes the next change of the team asks again.
  _isPartnerStale = true;
  std::string partnerId;
  if (const auto lobby = _team->Current())
    for (const auto& member : lobby->members)
      if (partnerId.empty() && member->id != OwnId()) partnerId = member->id;

  std::shared_ptr<protomodel::player::Profile> partner;
  // Without a partner there is no request and no wait, and the view is drawn straight away.
  if (!partnerId.empty()) partner = co_await MetaServer::FindPlayerProfileById(partnerId);
  if (load.IsCancelled()) co_return;
  _isPartnerStale = !partner;
  // When the request brings nothing, the old profile stays only if it is of the same partner. If B
  // has taken A's place, it is cleared, so that A isn't shown in B's slot.
  const bool isKnown = _teamMemberProfile && _teamMemberProfile->Id() == partnerId;
  if (partner || !isKnown) _teamMemberProfile = partner;  // Without an answer he stays as he was.
  UpdateView();
}

// Does nothing without a team, so callers needn't check for one.
void TeamHubUIWindows::SendStatus(LobbyMemberStatus status) {
  if (IsPlayerInTeam()) MetaServer::ChangeLobbyMemberStatus(status).Forget();
}

// The hub's state opens the screen, and refuses while its own start is busy. The question about
// the deck comes before that start, so the way from there is open.
void TeamHubUIWindows::OpenCardCollectionScreen() { OnGoToMetaCards.Raise(); }

}  // namespace game::team_hub
