/*
 * Loads hangar models, caches them by context and id, and puts one at a time into the slot of the
 * single hangar. LoadSingleHangar makes sure that the hangar exists, then LoadModelByType finds an
 * address for the kind of item and LoadModel instantiates it or answers from _loadedModels.
 * _lastData keeps the key of the newest instance, so that DisablePrevUnit can take that model out
 * of the cache while it stays in the slot. Loads may overlap, so shared state is read again after
 * an await.
 */
#include "features/hangar/hangar_slot_loader.h"

#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "meta/items/item_parser.h"
#include "meta/server/meta_server.h"
#include "platform/core/enum_names.h"
#include "platform/scene/scenes.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/config/config.h"
#include "ui/visual/visual_config.h"
#include "ui/windows/ui_service.h"

namespace game::hangar {
namespace {

const LoggerOf<HangarSlotLoader> s_log;

// These two give an empty address for a thing without a look.
std::string CurrencyModelAddress(const std::string& id) {
  const auto currency = ParseEnum<protomodel::common::CurrencyId>(id);
  const auto* const look =
      currency ? VisualConfigProvider::CommonVisualConfig().TryGetShopCurrencyAppearance(*currency) : nullptr;
  return look ? look->model.Address() : "";
}

std::string JokerModelAddress(const std::string& id) {
  const auto item = ItemParser::CreateItem(id, 0, *MetaServer::Config());
  if (!item || !(item->As<JokerItem>() || item->As<MasteryJokerItem>())) {
    s_log.Error("[{0}] Failed to create joker item with id {1}", "LoadJokerModel", id);
    return "";
  }
  const auto* const look = VisualConfigProvider::JokersVisualConfig().GetVisualConfig(*item);
  return look ? look->model.Address() : "";
}

}  // namespace

std::shared_ptr<HangarSlotLoader> HangarSlotLoader::Instance() { return GlobalServices::Get<HangarSlotLoader>(); }

Task<> HangarSlotLoader::PrewarmHangarScene() {
  if (_instanceOfScene) return CompletedTask();
  // While the hangar is being made, callers share the running task, so two quick calls don't make
  // two hangars. A finished task without an instance is no use, and the hangar is made anew.
  if (!_prewarm || _prewarm.IsDone()) _prewarm = MakeHangar();
  return _prewarm;
}

Task<> HangarSlotLoader::MakeHangar() {
  _instanceOfScene = co_await Assets::Instantiate("Hangar/SingleUnitHangar");
  Scenes::Keep(_instanceOfScene);
  _hangarSlot = _instanceOfScene->GetComponentInChildren<HangarSlot>();
  _instanceOfScene->SetActive(false);
}

Task<> HangarSlotLoader::TryLoadSingleHangarScene() {
  co_await PrewarmHangarScene();
  ChangeInstanceActivity(true);
  _hangarSlot->SwitchCameraActive(true);
}

void HangarSlotLoader::ChangeInstanceActivity(bool isActive) {
  SetVisible(_instanceOfScene, isActive);
  UIService::RaiseNew<SingleUnitHangarActivityChanged>([&](auto& event) { event.IsActive = isActive; });
}

Task<Ref<HangarSlot>> HangarSlotLoader::LoadSingleHangar(std::string cardId, CameraHorizontalPosition position,
                                                         ModelType type, bool smoothCameraPosition, bool showUnitVfx,
                                                         CancellationToken token) {
  co_await TryLoadSingleHangarScene();
  const auto slot = _hangarSlot;
  // The comparison uses the id that LoadModel wrote into the model, which can differ from the
  // argument: a lootbox of level 3 carries "3". Such a call takes the other branch and can still
  // be served from the cache.
  if (slot->Unit() && slot->Unit()->cardId == cardId) {
    s_log.Information("LoadSingleHangar: skip loading - model in slot already active");
    slot->ShowUnit();
    slot->Preloading(false);
  } else {
    // The old model goes before the await, so it doesn't stand beside the spinner while the new
    // one loads.
    slot->RemoveUnit();
    slot->Preloading(true);
    const auto model = co_await LoadModelByType(cardId, type, Context::Single, token);
    // An overlapping call may have put this same cached model into the slot meanwhile; then it has
    // to stay visible.
    if (token.IsCancelled() && model != slot->Unit()) SetVisible(model, false);  // It would stand in the lobby.
    if (!model || token.IsCancelled()) co_return slot;
    // Read after the load, since another call may have filled the slot during it. If
    // DisablePrevUnit has dropped the displaced model from the cache, it is destroyed here; a
    // cached one is kept for later.
    const auto displaced = slot->Unit();
    slot->AddUnit(model);
    if (displaced != slot->Unit()) ReleaseIfUncached(displaced);
  }
  slot->MoveInstant(position);
  slot->SetupVisuals(position, smoothCameraPosition, showUnitVfx, token);
  co_return slot;
}

Task<> HangarSlotLoader::ApplySkin(std::string skinId) {
  _hangarSlot->Unit()->RemoveSkin();
  return _hangarSlot->Unit()->ApplySkin(std::move(skinId));
}

Task<Ref<HangarUnit>> HangarSlotLoader::LoadModelByType(std::string id, ModelType type, Context context,
                                                        CancellationToken token) {
  // Season and mastery points ignore id and use a fixed key, and lootboxes use their level, so two
  // lootboxes of level 3 share one model within a context.
  switch (type) {
    case ModelType::Unit: co_return co_await LoadUnitModel(id, context, token);
    case ModelType::Currency: co_return co_await LoadModel(id, context, CurrencyModelAddress(id));
    case ModelType::Joker: co_return co_await LoadModel(id, context, JokerModelAddress(id));
    case ModelType::SeasonPoints: co_return co_await LoadModel("season_points", context, "Hangar/Models/season_points");
    case ModelType::MasteryPoints:
      co_return co_await LoadModel("masteryPoints", context, VisualConfigProvider::MasteryConfig().Model().Address());
    case ModelType::Lootbox: {
      const int level = MetaServer::Config()->lootboxes.At(id)->level;
      co_return co_await LoadModel(std::to_string(level), context,
                                   ShopVisualConfig::GetLootboxHangarModelReference(level).Address());
    }
    default: throw ArgumentOutOfRangeException(Format("The hangar has no models of the type {0}.", type));
  }
}

Task<Ref<HangarUnit>> HangarSlotLoader::LoadUnitModel(std::string cardId, Context context, CancellationToken token) {
  if (_loadInProgress.contains(cardId)) s_log.Information("LoadUnitModel load {0} already in progress", cardId);
  // A card is loaded once at a time, whatever the context. The second caller waits here, and
  // LoadModel then finds the first one's model if the context is the same.
  co_await WaitUntil([&] { return !_loadInProgress.contains(cardId) || token.IsCancelled(); });
  if (token.IsCancelled()) co_return nullptr;

  _loadInProgress.insert(cardId);
  // Clears the mark on the early return and after an exception too. A mark left behind would keep
  // later loads of the card waiting until they are cancelled.
  const Subscription end([&] { _loadInProgress.erase(cardId); });
  s_log.Information("LoadUnitModel loading for {0} started", cardId);
  const auto* const look = VisualConfigProvider::SquadResourcesConfig().TryGetResource(cardId);
  if (!look) {
    s_log.Error("Slot loader {0} resource is null", cardId);
    co_return nullptr;
  }
  // The token goes no further: once this load has begun it runs on, and the model is cached for
  // the next request even if this caller has given up.
  const auto model = co_await LoadModel(cardId, context, look->GetAssetReference().Reference());
  s_log.Information("LoadUnitModel loading for {0} finished", cardId);
  co_return model;
}

Task<Ref<HangarUnit>> HangarSlotLoader::LoadModel(std::string id, Context context, std::string address) {
  const Key key(context, id);
  // An entry whose model has been destroyed counts as a miss and is overwritten below. A hit
  // leaves _lastData alone.
  if (const auto cached = _loadedModels.find(key); cached != _loadedModels.end() && cached->second)
    co_return cached->second;
  if (address.empty()) co_return nullptr;
  const auto instance = co_await Assets::Instantiate(address);
  const auto model = instance->GetComponent<HangarUnit>();
  if (!model) {
    Destroy(instance);
    co_return nullptr;
  }
  model->cardId = id;
  _lastData = key;
  co_return _loadedModels[key] = model;
}

Task<Ref<HangarUnit>> HangarSlotLoader::PreloadToHangarSlotByType(std::string id, ModelType type, Context context,
                                                                  CancellationToken token) {
  const auto model = co_await LoadModelByType(id, type, context, token);
  if (model && _hangarSlot) {
    model->GetTransform()->SetParent(_hangarSlot->Turntable(), Placement::Local);
    SetVisible(model, false);
  }
  co_return model;
}

void HangarSlotLoader::ReleaseIfUncached(Ref<HangarUnit> model) const {
  if (model && std::ranges::none_of(_loadedModels, [&](const auto& entry) { return entry.second == model; }))
    Destroy(model->GetGameObject());
}

void HangarSlotLoader::DisablePrevUnit() {
  if (!_lastData || !_hangarSlot) return;
  // Taking the key out makes a second call do nothing until another model is made. Example: after
  // "a" was loaded for Single, its entry is erased but the model stays in the slot, so loading "a"
  // again merely shows it, and loading "b" destroys it.
  const auto last = _loadedModels.find(*std::exchange(_lastData, std::nullopt));
  if (last == _loadedModels.end()) return;
  // The lobby's models stand elsewhere, and would be loaded once more if they were forgotten.
  if (last->first.first != Context::Lobby && last->second == _hangarSlot->Unit()) _loadedModels.erase(last);
  _hangarSlot->RemoveUnit();
  _hangarSlot->SwitchCameraActive(false);
}

void HangarSlotLoader::ResetPreviousUnitResource() {
  DisablePrevUnit();
  ChangeInstanceActivity(false);
}

void HangarSlotLoader::ResetUnitResources(Context context) {
  CleanupAllData(context);
  ChangeInstanceActivity(false);
}

// A template's assets go with its last copy.
void HangarSlotLoader::CleanupAllData(Context context) {
  // Comes first, so that the newest model, if it stands in the slot and isn't the lobby's, has
  // left the cache before the context's entries are destroyed.
  DisablePrevUnit();
  std::erase_if(_loadedModels, [context](const auto& entry) {
    if (entry.first.first != context) return false;
    if (entry.second) Destroy(entry.second->GetGameObject());
    return true;
  });
}

void HangarSlotLoader::CleanupAllLoadedResources() {
  for (const auto context : {Context::Default, Context::Lobby, Context::Single}) CleanupAllData(context);
}

}  // namespace game::hangar
