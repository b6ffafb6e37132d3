/*
 * Chooses which look a map gets and fills scenes with the objects that depend on it or on the
 * device's tier. The lookups are process-wide functions, handed over once through
 * MapVisualHelper::Initialize and SceneGraphicTierPropsLoader::SetTier; until then the queries
 * give null or no tier. A SceneObjectSpawner asks the helper for the current look when it wakes
 * and falls back to its own prefab, while the tier loader picks its props on the first frame.
 */
#include "services/scenes/map_visuals.h"

#include <utility>

#include "framework/logging/log_manager.h"
#include "platform/scene/component_classes.h"
#include "protomodel/events/eventEnvironment.proto.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/visual/environmentVisual.proto.h"

namespace game {
namespace {

const LoggerOf<SceneObjectSpawner> s_log;

protomodel::player::GetProfile s_getProfile;
protomodel::config::GetConfig s_getConfig;
MapVisualHelper::FindVisual s_findVisual;
MapVisualHelper::FindDefaultSkin s_findDefaultSkin;
std::function<std::optional<PresetTier>()> s_getTier;

}  // namespace

void SceneVisualConfig::Visit(Fields& fields) {
  fields("mainSceneName", mainSceneName);
  fields("skinSceneName", skinSceneName);
  fields("isActiveSkinScene", isActiveSkinScene);
  fields("battleCameraVFXTemplateRef", battleCameraVFXTemplateRef);
}

std::string MapVisualHelper::loadedVisualSceneName;

void MapVisualHelper::Initialize(protomodel::player::GetProfile getProfile, protomodel::config::GetConfig getConfig,
                                 FindVisual findVisual, FindDefaultSkin findDefaultSkin) {
  s_getProfile = std::move(getProfile);
  s_getConfig = std::move(getConfig);
  s_findVisual = std::move(findVisual);
  s_findDefaultSkin = std::move(findDefaultSkin);
}

const SceneVisualConfig* MapVisualHelper::TryGetDefaultSceneVisualConfig(const std::string& mainSceneName) {
  return s_findDefaultSkin ? s_findDefaultSkin(mainSceneName) : nullptr;
}

// Walks the active events in their order and skips those without an environment or with an unknown
// look. If the first event has no environment and the second names a look that exists, the second
// wins, whatever the third has. A missing profile or configuration ends the search before
// s_findVisual is called.
std::shared_ptr<IMapVisualConfig> MapVisualHelper::TryGetVisualConfig() {
  const auto profile = s_getProfile ? s_getProfile() : nullptr;
  const auto config = s_getConfig ? s_getConfig() : nullptr;
  if (!profile || !config) return nullptr;
  for (const auto& event : profile->eventsCollection.OrEmpty().activeEvents)
    if (const auto& environment = config->eventEnvironments.Get(event->id))
      if (auto visual = s_findVisual(environment->MapsVisual)) return visual;
  return config->environmentVisual ? s_findVisual(config->environmentVisual->MapsVisual) : nullptr;
}

void SceneObjectSpawner::Visit(Fields& fields) {
  fields("_id", _id);
  fields("_defaultPrefab", _defaultPrefab);
}

void SceneObjectSpawner::Validate() {
  // Replaces only the Global scope; a reference with another scope keeps it.
  if (_defaultPrefab.Scope() == AssetReferenceLifeTimeScope::Global)
    _defaultPrefab.SetScope(AssetReferenceLifeTimeScope::Battle);
}

// OnWake starts this task and forgets it, so failures are handled here. After one, spawnedGO keeps
// its previous value.
Task<> SceneObjectSpawner::TrySpawnPrefab() {
  try {
    const auto visual = MapVisualHelper::TryGetVisualConfig();
    auto prefab = visual ? visual->FindSceneObject(_id) : std::nullopt;
    spawnedGO = co_await (prefab ? *prefab : _defaultPrefab).LoadAsync(GetTransform());
  } catch (const OperationCancelledException&) {
    // The scene has gone meanwhile.
  } catch (...) {
    // Names the parent in the log, or the object itself when it is a root.
    const auto parent = GetTransform()->Parent();
    s_log.Error(std::current_exception(), "Failed to load visual for object: {0}", parent ? parent->Name() : Name());
  }
}

void SceneGraphicTierPropsLoader::Data::Visit(Fields& fields) {
  fields("Tier", Tier);
  fields("Asset", Asset);
}

void SceneGraphicTierPropsLoader::SetTier(std::function<std::optional<PresetTier>()> getTier) {
  s_getTier = std::move(getTier);
}

void SceneGraphicTierPropsLoader::OnFirstFrame() {
  const auto tier = s_getTier ? s_getTier() : std::nullopt;
  // Tiers have to match exactly: a prop for Low isn't loaded on other tiers. An unknown tier
  // equals none of them, so nothing is loaded then.
  for (auto& prop : _props)
    if (prop.Tier == tier && prop.Asset.IsValid()) prop.Asset.LoadAsync().Forget();
}

void RegisterSceneObjects() { ComponentClasses::Register<SceneObjectSpawner, SceneGraphicTierPropsLoader>(); }

}  // namespace game
