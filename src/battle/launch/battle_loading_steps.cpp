/*
 * Holds the steps that take a client from the lobby into a battle and back; callers put them in
 * order. They share no state of their own but work on BattleServices, SceneLoader and
 * BattleAnalytics, and those that use SceneLoader first wait until it is free.
 * PreparePreloadingServices has to come before EnterMap, which needs the battle scene.
 * LoadBattleScenes ends when the map is there and, where it is drawn, painted. When a start fails
 * or is cancelled, ReturnToLobby picks the way back by whether the lobby had been left.
 */
#include "battle/launch/battle_loading_steps.h"

#include "battle/camera/home_camera_controller.h"
#include "battle/content/engine_db.h"
#include "battle/contracts/battle_loading_screen.h"
#include "battle/contracts/battle_objects_container.h"
#include "battle/contracts/battle_profile_holder.h"
#include "battle/land/map_land.h"
#include "battle/session/battle_resources_load_utils.h"
#include "battle/session/battle_unload_tools.h"
#include "battle/session/client_scene_loading_time_metric_event.h"
#include "battle/session/rts_game.h"
#include "battle/views/player_view_settings.h"
#include "battle/views/pooled_entity_view_updater.h"
#include "framework/http/analytic_tech_stream.h"
#include "framework/locators/global_services.h"
#include "meta/server/meta_server.h"
#include "platform/input/touches.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/scene/scenes.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/camera.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "services/audio/music_config.h"
#include "services/audio/music_player.h"
#include "services/scenes/map_visuals.h"
#include "services/scenes/scene_loader.h"
#include "simulation/model/map.h"
#include "ui/popups/loading_screen.h"
#include "ui/popups/something_went_wrong.h"
#include "ui/routes/legacy_state_switcher.h"

namespace game::launch {
namespace {

using battle::BattleMode;
using battle::EngineDB;
using battle::IBattleLoadingScreen;

constexpr std::chrono::seconds kLongestStateSwitch{5};
constexpr std::chrono::seconds kLongestPainting{30};

// Makes a scene that is missing after loading an exception here, rather than a null object further
// on.
Ref<GameObject> RequireScene(const std::string& name) {
  if (const auto scene = Scenes::Find(name)) return scene;
  throw InvalidOperationException(Format("The scene {0} couldn't be loaded.", name));
}

// A battle may be over before the fade, and the lobby needs its music again.
Task<> EndLobbyMusic() {
  // Taken before the wait for the fade, so that it is the token of the battle that began it, even
  // if another has been set up since.
  const auto battle = BattleServices::GetBattleCancellationToken();
  const auto player = GlobalServices::Get<IMusicPlayer>();
  co_await player->Stop();
  if (!battle.IsCancelled()) player->UnloadAll();
}

Task<> LoadMetaOnCancel() {
  BattleServices::DeInitialise();
  // This screen is up before the battle's own is hidden, so the change of scenes stays covered.
  co_await UIServiceCritical::Show<LoadingScreenMainUIWindowCritical>(true);
  GlobalServices::Get<IBattleLoadingScreen>()->Hide(false).Forget();
  co_await session::WaitForSceneLoader();
  if (const auto hangar = session::HangarScene(); !hangar.empty())
    co_await SceneLoader::Instance().LoadScene(hangar, 0, 1).SetActiveScene(hangar).Execute();
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToLobbyIdle();
  co_await DelayFrames(2);
  UIServiceCritical::Hide<LoadingScreenMainUIWindowCritical>(false).Forget();
}

Task<> AbandonBattle(battle::AssetRefMap map) {
  co_await WaitForBattleState();  // only that state hears the request to return
  co_await session::BattleUnloadTools::UnloadBattleAndLoadMeta(battle::SceneNameOf(EngineDB::Assets(), map),
                                                               lockstep::SessionRunner::Default());
  // Waits for the unloading above, so that the screen covers it to its end.
  co_await GlobalServices::Get<IBattleLoadingScreen>()->Hide(false);
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToLobby();
}

}  // namespace

BattleScenes BattleScenes::Of(const simulation::RuntimeConfig& config) {
  const auto& scene = EngineDB::Get(config.Map).scene;
  // The same order of look-up as in Season::Current, so the skin's scene and the season in which
  // the land is painted go together.
  const auto look = MapVisualHelper::TryGetVisualConfig();
  const auto* skin = look ? look->TryGetSceneVisualConfig(scene) : nullptr;
  if (!skin) skin = MapVisualHelper::TryGetDefaultSceneVisualConfig(scene);
  // With the map's scene alone, skinScene stays empty, which LoadBattleScenes takes as having no
  // skin.
  if (!skin || skin->skinSceneName.empty()) return {scene};
  return {scene, skin->skinSceneName, skin->isActiveSkinScene};
}

Task<> PreparePreloadingServices() {
  Touches::SetMultiTouch(true);
  BattleServices::Register(New<battle::BattleObjectsContainer>());
  co_await session::WaitForSceneLoader();
  co_await SceneLoader::Instance().LoadScene(session::kBattleScene).Execute();
  // The updater is part of the battle scene, so it can be registered only once that is loaded.
  const auto updater = RequireScene(session::kBattleScene)->GetComponentInChildren<views::PooledEntityViewUpdater>();
  BattleServices::Register(SharedOf(updater.Get()));
}

Task<> PreloadMapAssets(const std::string& scene) {
  // Takes the name up to the first underscore: "Coastlane_Night" gives "Coastlane", and a name
  // without one stays whole. This is no coroutine, so the reference is read before the call
  // returns.
  return session::BattleResourcesLoadUtils::PreloadAssets({scene.substr(0, scene.find('_'))}, false, false);
}

// Takes the scenes by value, because the coroutine still reads them after its waits.
Task<> LoadBattleScenes(BattleScenes scenes) {
  co_await session::WaitForSceneLoader();
  auto& loader = SceneLoader::Instance().LoadScene(scenes.scene);
  if (!scenes.skinScene.empty()) loader.LoadScene(scenes.skinScene);
  // Set before the loading starts, so that whatever asks for it meanwhile gets the new name.
  MapVisualHelper::loadedVisualSceneName = scenes.skinScene.empty() ? scenes.scene : scenes.skinScene;
  co_await loader.SetActiveScene(scenes.isActiveSkinScene ? scenes.skinScene : scenes.scene).Execute();
  // Only the map's own scene is required; a skin's scene that is missing raises nothing here.
  RequireScene(scenes.scene);

  // The ground is painted in the background, and only where it is drawn.
  const auto land = Scenes::FindComponent<land::MapLand>();
  // A land that isn't drawn is never painted, and waiting for it would cost the whole 30 seconds.
  // A map without a MapLand passes at once.
  if (Camera::IsDrawn()) co_await WaitUntil([&] { return !land || land->IsPainted(); }, kLongestPainting);
}

void EnterMap(const BattleScenes& scenes) {
  // Set before OnMap is activated, so that what wakes there finds the name in place.
  BattleServices::Get<battle::IBattleModeProvider>()->CurrentMapName = scenes.scene;
  RequireScene(session::kBattleScene)->GetTransform()->Find("OnMap")->GetGameObject()->SetActive(true);
  // The camera ignores input until a caller turns it on through SetCameraInput.
  SetCameraInput(false);
}

void SetCameraInput(bool isEnabled) { camera::HomeCameraController::Instance()->SetActiveInput(isEnabled); }

void InitializeCameraView(lockstep::Session& game) { views::PlayerViewSettings::InitializeCameraView(game); }

Task<> InitMusic(std::string visualScene) {
  if (const auto music = GlobalServices::Get<IMusicConfig>()->TryResolveMapMusicData(visualScene)) {
    const auto player = GlobalServices::Get<IBattleMusicPlayer>();
    // The banks have to be loaded before the event in them can play.
    co_await player->LoadBanks(music->containerRef);
    player->Play(music->eventRef, music->paramRef).Forget();
  }
  // Runs even if the map has no music of its own, and isn't waited for, so the lobby's music may
  // still fade while the battle's plays.
  EndLobbyMusic().Forget();
}

protomodel::requests::MatchState MakeMatchState(const battle::IBattleModeProvider& provider, int opponentRating,
                                                protomodel::cards::Nation opponentNation) {
  // Community tournaments are reported as None; the other modes go out as they are.
  const auto mode = provider.BattleMode == BattleMode::CommunityTournaments ? BattleMode::None : provider.BattleMode;
  protomodel::requests::MatchState state;
  state.isTraining = provider.IsTraining;
  state.opponentRating = opponentRating;
  state.opponentNation = opponentNation;
  state.battleMode = battle::BattleModeExtension::ToProtocol(mode);
  state.adsWatched = provider.IsAdsWatchedForPlay;
  return state;
}

void ResetBattleAnalytics(std::string battleModeLabel, const battle::IBattleProfileData& player) {
  // Has to come first, as it would wipe the mode and the profile set below. For the same reason
  // NoteParticipants belongs after this step.
  BattleAnalytics::Reset();
  BattleAnalytics::BattleStats().battleMode = std::move(battleModeLabel);
  BattleAnalytics::SetPlayerProfileData(ToAnalytics(player));
}

BattleAnalytics::ProfileData ToAnalytics(const battle::IBattleProfileData& profile) {
  return {profile.nation, profile.rating, profile.buildingsLevel, profile.generalId, profile.generalLevel};
}

void NoteParticipants(const battle::BattleProfileHolder& holder, const session::IRoomPlayers* room) {
  auto& record = BattleAnalytics::BattleStats();
  // One human enemy is enough to change this to Player: a bot and a human together give Player.
  // Allies have no effect on it.
  record.enemyType = EnemyType::Bot;
  const auto localPlayer = holder.PlayerProfile();
  for (const auto& profile : holder.CachedBattleProfiles()) {
    if (profile == localPlayer) continue;
    if (profile->teamIdx == localPlayer->teamIdx) {
      BattleAnalytics::SetAllyProfileData(profile->id, ToAnalytics(*profile));
      continue;
    }
    // Without a room every enemy counts as a bot; with one, those who have no seat in it do.
    const bool isBot = !room || !room->HasSeat(profile->id);
    BattleAnalytics::AddEnemyProfileData(profile->id, ToAnalytics(*profile), isBot);
    if (!isBot) record.enemyType = EnemyType::Player;
  }
}

// The start must be an earlier value of GameTime::Now(): begun at 12.5 and sent at 20, the time is
// 7.5.
void SendSceneLoadingTime(const BattleScenes& scenes, double start) {
  GlobalServices::Get<IAnalyticTechStream>()->Send(session::ClientSceneLoadingTimeMetricEvent(
      static_cast<float>(GameTime::Now() - start), scenes.scene, session::HangarScene(), {scenes.skinScene}));
}

protomodel::matchmaking::SearchTimeConfig FindSearchTime(BattleMode mode) {
  const auto tier = MetaServer::Config()->FindMatchmakingByModeConfig(
      static_cast<float>(MetaServer::Profile()->CurrentRating()), battle::BattleModeExtension::ToProtocol(mode));
  // The caller gets a default configuration both when no tier fits the rating and when the tier
  // names no search time.
  return tier ? tier->searchTime.OrEmpty() : protomodel::matchmaking::SearchTimeConfig();
}

Task<> OpenBattleLoadingScreen(bool isTutorial, BattleMode mode, int searchSeconds) {
  const auto screen = GlobalServices::Get<IBattleLoadingScreen>();
  // The screen is set up only after it has been shown, and its cancel button is then off.
  co_await screen->Show(true);
  screen->Setup(isTutorial, mode, GlobalServices::Get<ISplitMatchmakingPoolNotification>()->PoolWasSplit(),
                searchSeconds);
  screen->EnableCancelButton(false);
}

Task<> UnloadHangar() {
  co_await session::WaitForSceneLoader();
  // An empty name means that there is no hangar to unload.
  if (const auto hangar = session::HangarScene(); !hangar.empty())
    co_await SceneLoader::Instance().UnloadScene(hangar).Execute();
}

Task<> LeaveLobby() {
  // The hangar is gone before the switch to the battle state is requested.
  co_await UnloadHangar();
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToBattle();
}

Task<> WaitForBattleState() {
  const auto observer = GlobalServices::Get<ILegacyStateSwitcherObserver>();
  // The switch has no signal of its own here: the state counts as entered once something listens
  // for the request to end the game.
  co_await WaitUntil([&] { return observer->OnGameOverStateRequested.HasHandlers(); }, kLongestStateSwitch);
}

Task<> ReturnToLobby(bool hasLeftLobby, battle::AssetRefMap map, std::exception_ptr failure) {
  co_await (hasLeftLobby ? AbandonBattle(map) : LoadMetaOnCancel());
  // A cancellation is no fault, and neither is a return without an exception before the lobby was
  // left. After that, a return without an exception does count as one and brings up the popup.
  const bool isFault = failure ? !IsCausedByCancellation(failure) : hasLeftLobby;
  const auto runner = GlobalServices::Get<IStateRunner>();
  if (isFault && runner->OnControllerRunRequested.HasHandlers())  // popups have no runner during the start-up
    RunSomethingWentWrong(SomethingWentWrongPayload::DefaultNonBlocking().AboveLoadingScreen()).Forget();
}

}  // namespace game::launch
