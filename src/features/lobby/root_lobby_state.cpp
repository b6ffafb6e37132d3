/*
 * Brings the lobby up, runs its screens and takes it down again. The start waits behind the
 * loading screen for the scene and the main menu, and lets music, hangar and a large window load
 * in the background. Execution puts the first screens before the idle state and runs them under a
 * token of their own. A login as another player cancels that token, and the state then asks to be
 * entered anew. Stopping ends the subscription to logins before the scene is unloaded.
 */
#include "features/lobby/root_lobby_state.h"

#include "features/collection/troops/meta_cards_window.h"
#include "features/events/draw/draw_featured_items.h"
#include "features/events/leaderboards/leaderboard_statuses.h"
#include "features/lobby/main_menu/meta_main_ui_window.h"
#include "framework/assets/asset_provider.h"
#include "framework/assets/asset_references.h"
#include "framework/controllers_tree/controllers_tree.h"
#include "framework/feature_flags/feature_flags.h"
#include "meta/server/meta_server.h"
#include "meta/server/player_team.h"
#include "platform/scene/class_reference.h"
#include "platform/scene/scenes.h"
#include "protomodel/config/config.h"
#include "protomodel/lobbymember/lobbymember.proto.h"
#include "protomodel/player/profile.h"
#include "services/audio/music_config.h"
#include "services/audio/music_player.h"
#include "services/guidance/tutorial_facade.h"
#include "services/scenes/scene_loader.h"
#include "ui/popups/loading_screen.h"
#include "ui/routes/hub_states.h"
#include "ui/routes/lobby_scene.h"
#include "ui/states/background.h"
#include "ui/windows/ui_service.h"

namespace game::lobby {
namespace {

// The part of the loading bar that the scene takes.
constexpr float kSceneFrom = 0.3f;
constexpr float kSceneTo = 0.95f;

using protomodel::lobbymember::LobbyMemberStatus;
using protomodel::requests::BattleMode;

// Held weakly, so that this global doesn't keep the provider alive after its owners have let go of
// it.
std::weak_ptr<IAssetProvider> s_assetProvider;

// The window in which invitations appear, above all screens.
void EnableSocialFriendsNotificationsToShowByEvents() {
  // The window is looked up by its class name, and nothing is shown if the name finds no class.
  if (const auto window = ClassReference("SocialWidgetsUIWindow").Get())
    UIServiceCritical::Show(window, false).Forget();
}

// The resolver is captured by value, because the decorators are created only later, when the
// machine hands over its children.
StateMachineDecorators Decorators(std::shared_ptr<Resolver> resolver) {
  return [resolver](const ChildrenPtr& children) {
    return std::vector<RunnerOf<IStateMachineDecorator>>{Create<IHubOpenDecorator>(children, resolver),
                                                         Create<BackgroundStateMachineDecorator>(children, resolver)};
  };
}

}  // namespace

// Only a cancellation is absorbed. Any other exception is thrown on, so that a real failure isn't
// taken for a change of screens.
InstructionPtr NoneDefaultStateMachineErrorHandler::ProcessException(const std::exception_ptr& exception) {
  if (!IsCausedByCancellation(exception)) std::rethrow_exception(exception);
  return StateMachineInstruction::None;
}

RootLobbyState::RootLobbyState(std::shared_ptr<Resolver> resolver, std::shared_ptr<IAssetProvider> assetProvider,
                               std::shared_ptr<IMusicPlayer> musicPlayer, std::shared_ptr<IMusicConfig> musicConfig,
                               std::shared_ptr<IBattleMusicPlayer> battleMusicPlayer,
                               std::shared_ptr<IMusicProtoConfigCache> musicConfigCache,
                               std::shared_ptr<IFeatureFlags> featureFlags,
                               std::shared_ptr<INewTutorialFacade> tutorials, std::shared_ptr<PlayerTeam> team,
                               std::shared_ptr<events::DrawFeaturedItemsCacher> featuredItems,
                               std::shared_ptr<events::LeaderboardStatusChecker> leaderboards,
                               std::shared_ptr<ILobbyHangar> hangar)
    : _resolver(std::move(resolver)),
      _assetProvider(std::move(assetProvider)),
      _musicPlayer(std::move(musicPlayer)),
      _musicConfig(std::move(musicConfig)),
      _battleMusicPlayer(std::move(battleMusicPlayer)),
      _musicConfigCache(std::move(musicConfigCache)),
      _featureFlags(std::move(featureFlags)),
      _tutorials(std::move(tutorials)),
      _team(std::move(team)),
      _featuredItems(std::move(featuredItems)),
      _leaderboards(std::move(leaderboards)),
      _hangar(std::move(hangar)) {}

std::shared_ptr<IAssetProvider> RootLobbyState::AssetProvider() { return s_assetProvider.lock(); }

Task<> RootLobbyState::OnInitialize(ResourcesPtr resources, CancellationToken) {
  s_assetProvider = _assetProvider;
  resources->Attach(_assetProvider);
  return CompletedTask();
}

// A team that comes from a battle meets in its hub again. The call also ends a search that is still under way. A friend
// who still fights finds the hub afterwards, and one who is there already hears who has come back.
Task<> RootLobbyState::OnStart(RootLobbyStatePayload payload, ResourcesPtr, ChildrenPtr, CancellationToken token) {
  if (_team->Current()) MetaServer::ChangeLobbyMemberStatus(LobbyMemberStatus::NotReady).Forget();
  // The result doesn't matter here. The call comes before the subscription so that later logins
  // are compared with the present player.
  _player.IsReplacedBy(*MetaServer::Profile());
  MetaServer::Subscribe<AuthenticatedEvent>(this, [this](const AuthenticatedEvent& event) {
    event.config->RefreshItemsAvailabilityCache();
    // A login as the same player, such as after a lost connection, leaves his screens running.
    if (_player.IsReplacedBy(*event.profile)) _ofPlayer.Cancel();
  });
  _payload = std::move(payload);
  _featuredItems->PrewarmSelectableFeaturedItems(token).Forget();
  // Awaited, so that the loading screen is up before the scene begins to change.
  co_await UIServiceCritical::Show<LoadingScreenMainUIWindowCritical>(false);
  try {
    // Both loads run side by side, and the wait for them is given up as soon as the token is
    // cancelled.
    co_await WithCancellation(
        WhenAll(LoadLobbySceneAsync(), UIService::PreloadWindowWithoutInstantiating<MetaMainUIWindow>(token)), token);
  } catch (const OperationCancelledException&) {
    // A cancellation that didn't come from this state's token is a failure of the loading itself
    // and is passed on.
    if (!token.IsCancelled()) throw;
  }
  // No main menu will come to hide the loading screen after a cancelled start, so it is hidden
  // here.
  if (token.IsCancelled()) co_return co_await UIServiceCritical::Hide<LoadingScreenMainUIWindowCritical>(true);

  // From here on the work is started without waiting for it, so that it doesn't hold up the start.
  _hangar->PrewarmHangarScene().Forget();
  LoadAudioBanksAsync(token).Forget();
  // The largest of the windows that the menu leads to would hold up a frame later.
  UIService::PreloadWindowWithoutInstantiating<collection::MetaCardsUIWindow>(token).Forget();
  EnableSocialFriendsNotificationsToShowByEvents();
  // Awaited, unlike the loads above, so that the start isn't over before the tutorial is loaded.
  if ((co_await _tutorials->GetNewTutorialRunStatus()).IsMetaEnabled) co_await _tutorials->LoadMetaTutorial();
}

// The loader's queue may also hold the unloading of the battle that has just ended. Another player may have other
// events than the last one, and with them another hangar.
Task<> RootLobbyState::LoadLobbySceneAsync() {
  // If the scene of the present hangar is loaded already, the choice stands. Otherwise the hangar
  // is set again before loading.
  if (!Scenes::Find(_hangar->HangarScene())) _hangar->SetHangar();
  // Read only after SetHangar, which may have changed the scene.
  const auto scene = _hangar->HangarScene();
  return SceneLoader::Instance().LoadScene(scene, kSceneFrom, kSceneTo).SetActiveScene(scene).Execute();
}

Task<> RootLobbyState::LoadAudioBanksAsync(CancellationToken token) {
  const auto banks = co_await _assetProvider->LoadAsync<AudioBankRefContainer>(MetaBankRefContainerAddress, token);
  co_await _musicPlayer->LoadBanks(banks, token);
  const auto music = _musicConfig->TryResolveNationMusicData(MetaServer::Profile()->SelectedNation());
  // Without music for the nation nothing takes over, so the battle music isn't stopped and the
  // preloader's bank stays loaded.
  if (!music) co_return;
  // Started but not awaited yet, so that the battle music is told to stop while the lobby's music
  // fades in. Waiting here would put one after the other.
  const auto fadeIn = _musicPlayer->Play(music->eventRef, music->paramRef, token);
  StopBattleMusic(token).Forget();
  co_await fadeIn;
  // Comes only after the fade-in, so that the preloader's bank isn't taken away while the lobby's
  // music is still coming up.
  _musicPlayer->Unload(_musicConfigCache->PreloaderBankContainerAddress());
}

Task<> RootLobbyState::StopBattleMusic(CancellationToken token) {
  // The stop is awaited because the banks must not be unloaded under music that still plays.
  co_await _battleMusicPlayer->Stop(token);
  _battleMusicPlayer->UnloadAll();
}

Task<InstructionPtr> RootLobbyState::Execute(ResourcesPtr, ChildrenPtr children, CancellationToken token) {
  if (_leaderboards->CanRun()) _leaderboards->RunChecker(token).Forget();
  // Later entries are inserted at the front, so the idle state stays last. With a team and an
  // initial state the order is team hub, initial state, idle state. With neither, the idle state
  // is alone and the loading screen is left for the menu to hide.
  std::vector first{GoTo<ILobbyIdleState>(_resolver)};
  if (_payload.InitialState) {
    first.insert(first.begin(), _payload.InitialState);
    MetaServer::ChangePlayerStatus(protomodel::player::PlayerStatus::Online).Forget();  // as the menu says later
  }
  if (_team->Current()) first.insert(first.begin(), GoTo<ITeamHubState>(_resolver, {BattleMode::PvpMode2X2, true}));
  if (first.size() > 1) {
    UIServiceCritical::Hide<LoadingScreenMainUIWindowCritical>(true).Forget();  // the main menu comes only later
  }
  // Made from the state's token, so that the screens end either with the lobby or with a login as
  // another player, and the check below can tell the two apart.
  _ofPlayer = CancellationTokenSource(token);
  const auto screens = Run(Create<StateMachineController>(children, _resolver),
                           StateMachinePayload(StateMachineInstruction::GoToMany(std::move(first)),
                                               Decorators(_resolver), New<NoneDefaultStateMachineErrorHandler>()),
                           _ofPlayer.Token());
  // Waits only for the end. The result or exception is taken later, once it is known why the
  // screens ended.
  co_await screens.Ended();
  // If the lobby itself was cancelled, or the screens ended without a change of player, their own
  // result or exception is passed on.
  if (token.IsCancelled() || !_ofPlayer.IsCancelled()) co_return co_await screens;

  // After a login as another player no window of the previous one may stay.
  co_await UIServiceCritical::Show<LoadingScreenMainUIWindowCritical>(true);
  co_await UIService::UnloadAllWindows();
  // The default payload is used so that the screen requested for the former player isn't opened
  // for the new one.
  co_return GoTo<IRootLobbyState>(_resolver, RootLobbyStatePayload::Default);
}

Task<> RootLobbyState::OnStop(CancellationToken) {
  if (_featureFlags->IsActive("feature_forceUnloadAllAssetsScopes_enabled")) AddressedUnloader::Instance().UnloadAll();
  AddressedUnloader::Instance().OnAssetsScopeEnd(AssetReferenceLifeTimeScope::Meta);
  // The handler holds a pointer to this state, so it must be removed before the state goes away.
  MetaServer::Unsubscribe<AuthenticatedEvent>(this);
  _hangar->CleanupAllLoadedResources();
  // A battle has unloaded the hangar before, and may be loading its own scenes by now.
  const auto hangar = _hangar->HangarScene();
  if (!Scenes::Find(hangar)) return CompletedTask();
  return SceneLoader::Instance().UnloadScene(hangar, kSceneFrom, kSceneTo).Execute();
}

}  // namespace game::lobby
