/*
 * Takes a finished battle down behind the loading screen. The session stops first, then the scene
 * loader is left to finish its work before new unloads are queued, and the battle's assets, pools
 * and services follow. The time that this took is sent at the end.
 */
#include "battle/session/battle_unload_tools.h"

#include "battle/session/battle_resources_load_utils.h"
#include "battle/session/client_scene_loading_time_metric_event.h"
#include "battle/signals/communications_initializer.h"
#include "battle/views/pooled_entity_view_updater.h"
#include "framework/assets/asset_references.h"
#include "framework/http/analytic_tech_stream.h"
#include "framework/locators/battle_services.h"
#include "framework/locators/global_services.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/tasks/frame_loop.h"
#include "services/scenes/map_visuals.h"
#include "services/scenes/scene_loader.h"
#include "services/scenes/scene_names.h"
#include "ui/popups/loading_screen.h"
#include "ui/routes/lobby_scene.h"
#include "ui/windows/ui_service.h"

namespace game::session {
namespace {

std::shared_ptr<ILobbyHangar> FindHangar() {
  // When several hangars are found the last one is used; with none the result is null, which both
  // callers check.
  const auto hangars = GlobalServices::Get<Resolver>()->ResolveAll<ILobbyHangar>();
  return hangars.empty() ? nullptr : hangars.back();
}

void QueueSceneUnloads(const std::string& mapScene) {
  auto& loader = SceneLoader::Instance();
  loader.UnloadScene(kBattleScene)
      .UnloadScene(mapScene, 0.1f, 0.2f)
      .UnloadScene(std::string(SceneName::TutorialScene), 0.3f, 0.4f)
      .UnloadScene(std::string(SceneName::Lootbox), 0.4f, 0.5f);
  // The name is emptied as it is taken, so a later unload can't queue the same scene again.
  if (auto visualScene = std::exchange(MapVisualHelper::loadedVisualSceneName, ""); !visualScene.empty())
    loader.UnloadScene(std::move(visualScene), 0.5f, 0.6f);
}

}  // namespace

std::string HangarScene() {
  const auto hangar = FindHangar();
  return hangar ? hangar->HangarScene() : "";
}

Task<> WaitForSceneLoader() {
  co_await WaitUntil([] { return !SceneLoader::Instance().IsBusy(); });
}

Task<> BattleUnloadTools::UnloadBattleAndLoadMeta(std::string previousScene, Ref<lockstep::SessionRunner> runner) {
  const auto start = GameTime::Now();
  if (const auto hangar = FindHangar()) hangar->SetHangar();
  co_await UIServiceCritical::Show<LoadingScreenMainUIWindowCritical>(true);
  // The runner may be null. After a shutdown one frame passes before the scenes and services are
  // touched.
  if (runner) {
    runner->Shutdown();
    co_await NextFrame();
  }
  co_await WaitForSceneLoader();
  QueueSceneUnloads(previousScene);

  AddressedUnloader::Instance().OnAssetsScopeEnd(AssetReferenceLifeTimeScope::Battle);
  // The updater is found through the battle services, so its pool must be cleared before they are
  // deinitialised below. It may also be absent.
  if (std::shared_ptr<views::PooledEntityViewUpdater> updater; BattleServices::TryGet(updater)) updater->ClearPool();
  BattleResourcesLoadUtils::Release();
  signals::CommunicationsInitializer::DisposeServices();
  BattleServices::DeInitialise();
  co_await UIService::UnloadAllWindows();
  // The time runs from before the loading screen until the windows are unloaded.
  GlobalServices::Get<IAnalyticTechStream>()->Send(
      ClientSceneLoadingTimeMetricEvent(static_cast<float>(GameTime::Now() - start), HangarScene(), previousScene));
}

}  // namespace game::session
