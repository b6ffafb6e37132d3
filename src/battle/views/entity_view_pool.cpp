/*
 * Holds idle entity views by asset id, so that a battle can take them instead of instantiating
 * them. A warm-up first collects how many views each asset needs, then fills the queues over
 * several frames, and finally prepares the voices of the queues that exist. During play, Take
 * removes a view from its queue and PushIntoPool puts it back. A queue also keeps the template
 * that its views are copied from, and QueueOf is the one place that creates queues.
 */
#include "battle/views/entity_view_pool.h"

#include <algorithm>

#include "battle/sound/voice_manager.h"
#include "battle/views/soldier_view.h"
#include "battle/views/tiny_statistic.h"
#include "battle/views/vehicle_view.h"
#include "framework/logging/log_manager.h"
#include "platform/core/stopwatch.h"
#include "platform/core/text.h"
#include "platform/lockstep/prototype.h"
#include "platform/lockstep_view/entity_view_updater.h"
#include "platform/scene/template.h"
#include "platform/tasks/frame_loop.h"
#include "simulation/buildings/building_data.h"
#include "simulation/model/entity_prewarm_config.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_data.h"
#include "simulation/weapons/projectile.h"

namespace game::views {
namespace {

using lockstep::AssetDatabase;
using lockstep::EntityPrototype;
using lockstep::EntityView;
using lockstep::EntityViewAsset;

const LoggerOf<EntityViewPool> s_log;

// The two places where paths matter: what belongs to tutorials has "Tutorial" in its path, and a nation's buildings
// stand in a file of the nation's name.
bool IsTutorialAsset(const lockstep::Asset& asset) { return asset.Path().find("Tutorial") != std::string::npos; }

// Only the label is put into lower case, not the path, so the folder itself must be in lower case:
// the label "North" matches "a/north/b" but not "a/North/b".
bool AreNationsEqual(const lockstep::Asset& building, const std::string& nationLabel) {
  return building.Path().find("/" + ToLower(nationLabel) + "/") != std::string::npos;
}

// Null if the prototype, its View component or the asset is missing; Add accepts that null.
const EntityViewAsset* ViewOf(const AssetDatabase& assets, const EntityPrototype* prototype) {
  const auto* const view = prototype ? prototype->Get<lockstep::View>() : nullptr;
  return view ? assets.Find(view->asset) : nullptr;
}

// Keeps one entry for each asset and sums what is asked for: 4 and then 6 give 10. Null assets and
// amounts below 1 are dropped here, so callers needn't check.
template <class Amounts>
void Add(Amounts& amounts, const EntityViewAsset* asset, int amount) {
  if (!asset || amount < 1) return;
  const auto known = std::ranges::find(amounts, asset, &Amounts::value_type::first);
  if (known == amounts.end())
    amounts.emplace_back(asset, amount);
  else
    known->second += amount;
}

Ref<sound::VoicePackage> VoicesOf(Ref<EntityView> view) {
  const auto provider = view ? view->As<IVoicePackageProvider>() : nullptr;
  return provider ? provider->VoicePackage() : nullptr;
}

}  // namespace

void EntityViewPool::Settings::Visit(Fields& fields) {
  fields("_pillboxAmountPerPlayer", pillboxAmountPerPlayer);
  fields("_watchTowerAmountPerPlayer", watchTowerAmountPerPlayer);
  fields("_headquarterAmountPerPlayer", headquarterAmountPerPlayer);
  fields("_soldierSquadsPerPlayer", soldierSquadsPerPlayer);
  fields("_vehiclesPerPlayer", vehiclesPerPlayer);
  fields("_tanksPerPlayer", tanksPerPlayer);
  fields("_squadsPerPlayer", squadsPerPlayer);
  fields("_maxWarmingPeriodInSec", maxWarmingPeriodInSec);
  fields("ViewParentTransform", viewParentTransform);
}

// The template is looked up once, when the queue is new. After a failure the queue stays with a
// null original, so later calls neither try again nor log again until the queue is removed. The
// reference holds while other queues are added, but not once this one is erased.
EntityViewPool::Queue& EntityViewPool::QueueOf(const EntityViewAsset& asset) {
  const auto [place, isNew] = _inactivePooledObjects.try_emplace(asset.Id());
  auto& queue = place->second;
  if (!isNew) return queue;
  try {
    queue.original = _updater.TemplateOf(asset);
    // Thrown so that a template without an entity view ends in the same log message as a failed
    // lookup.
    if (!queue.original) throw FormatException("The template has no entity view.");
  } catch (const std::exception& error) {
    s_log.Error("Got null entityView for asset [{0}], cant inject. {1}", asset.Path(), error.what());
  }
  const auto voices = VoicesOf(queue.original);
  if (const auto manager = sound::VoiceManager::Instance(); manager && voices) manager->WarmUp(voices);
  return queue;
}

Ref<EntityView> EntityViewPool::Make(const Queue& queue) const {
  return Instantiate(queue.original,
                     _settings.viewParentTransform ? _settings.viewParentTransform : _updater.GetTransform());
}

Ref<EntityView> EntityViewPool::Take(const EntityViewAsset& asset) {
  auto& queue = QueueOf(asset);
  // PushIntoPool appends at the back, so the front has been idle for longest. Entries that have
  // become null are logged and passed over.
  while (!queue.views.empty()) {
    const auto view = queue.views.front();
    queue.views.erase(queue.views.begin());
    if (view) return view;
    s_log.Error("View got null view from pool for guid [{0}].", asset.Path());
  }
  return queue.original ? Make(queue) : nullptr;
}

void EntityViewPool::PushIntoPool(Ref<EntityView> view) {
  const auto queue = _inactivePooledObjects.find(view->AssetGuid().id);
  // The asset's queue may have been removed while the view was in use, for example by CleanPool;
  // such a view is destroyed rather than kept.
  if (queue == _inactivePooledObjects.end()) return Destroy(view->GetGameObject());
  auto& views = queue->second.views;
  // A view queued twice would be handed out for two entities at once.
  if (std::ranges::find(views, view) == views.end()) views.push_back(view);
  view->GetGameObject()->SetActive(false);
}

// Counts idle views only, not those that are in use.
int EntityViewPool::CountOf(ViewAssetRef asset) const {
  const auto queue = _inactivePooledObjects.find(asset.id);
  return queue == _inactivePooledObjects.end() ? 0 : static_cast<int>(queue->second.views.size());
}

void EntityViewPool::CleanPool() {
  // Nothing is kept, so every queue goes, with its template reference.
  RemoveRedundantObjects({});
  _battleSkinsLookUp.UnloadSkins();
  if (const auto manager = sound::VoiceManager::Instance()) manager->CleanUpWarmupList();
}

// A kept asset keeps its whole queue, even if that holds more views than the amount asks for.
// Views in use aren't touched here; PushIntoPool destroys them when they come back to a missing
// queue.
void EntityViewPool::RemoveRedundantObjects(const Amounts& kept) {
  std::erase_if(_inactivePooledObjects, [&](const auto& entry) {
    if (std::ranges::any_of(kept, [&](const auto& one) { return one.first->Id() == entry.first; })) return false;
    for (const auto& view : entry.second.views)
      if (view) Destroy(view->GetGameObject());
    return true;
  });
}

// The labels are taken by value because the coroutine goes on after its caller's arguments are
// gone. The assets are held by pointer and must live until the task is done.
Task<> EntityViewPool::Warmup(const AssetDatabase* assets, std::vector<std::string> nationLabels, CardLabels cardLabels,
                              bool isTutorial) {
  TinyStatistic::Instance().Reset();
  co_await NextFrame(_updater.DestroyToken());
  Amounts amounts;
  for (const auto* const asset : assets->All()) {
    const auto* const prototype = lockstep::AssetAs<EntityPrototype>(asset);
    // Stands before the tutorial check, so each projectile prototype asks for one view in either
    // kind of battle.
    if (prototype && prototype->Has<simulation::Projectile>()) Add(amounts, ViewOf(*assets, prototype), 1);
    if (IsTutorialAsset(*asset) != isTutorial) continue;
    AddBuildings(*assets, *asset, nationLabels, amounts);
    AddSquad(*assets, *asset, cardLabels, amounts);
  }
  co_await WarmupAssets(amounts);
  // Comes after the collecting, because UnitsPerPlayer creates queues while it looks at templates;
  // those whose amount came out as 0 go here too. The voices come last, so that they are gathered
  // from the remaining queues only.
  RemoveRedundantObjects(amounts);
  WarmupSoundPackages();
}

// Unlike Warmup, it leaves all other queues in place.
Task<> EntityViewPool::WarmupAdditive(const AssetDatabase* assets, const simulation::EntityPrewarmConfig* config) {
  TinyStatistic::Instance().Reset();
  co_await NextFrame(_updater.DestroyToken());
  Amounts amounts;
  const auto add = [&](ViewAssetRef view, int count) {
    // Amounts aren't summed here. WarmupAssets fills a queue up to each amount in turn, so a view
    // listed with 3 and then 5 ends with 5 idle views, not 8.
    if (const auto* const asset = assets->Find(view)) amounts.emplace_back(asset, count);
  };
  for (const auto& squad : config->SquadPrototypes) {
    add(squad.SquadViewAssetId, squad.ViewCount);
    for (const auto unit : squad.UnitViewGuids) add(unit, squad.ViewCount);
  }
  co_await WarmupAssets(std::move(amounts));
  WarmupSoundPackages();
}

void EntityViewPool::AddBuildings(const AssetDatabase& assets, const lockstep::Asset& asset,
                                  const std::vector<std::string>& nationLabels, Amounts& amounts) const {
  using enum simulation::ConstructionType;
  const auto* const building = lockstep::AssetAs<simulation::BuildingData>(&asset);
  if (!building) return;
  const auto type = building->buildingType;
  // Other types of construction get 0, which Add drops.
  const auto perPlayer = type == Headquarters     ? _settings.headquarterAmountPerPlayer
                         : type == Infrastructure ? _settings.watchTowerAmountPerPlayer
                         : type == Fortification  ? _settings.pillboxAmountPerPlayer
                                                  : 0;
  // A nation that is listed twice counts twice: with 2 per player, its building gets 4 views.
  for (const auto& nation : nationLabels)
    if (AreNationsEqual(asset, nation)) Add(amounts, ViewOf(assets, assets.Find(building->prototype)), perPlayer);
}

// Goes from the prototype to its squad data, and from there to the card; a squad whose card is in
// no deck adds nothing.
void EntityViewPool::AddSquad(const AssetDatabase& assets, const lockstep::Asset& asset, const CardLabels& cardLabels,
                              Amounts& amounts) {
  const auto* const prototype = lockstep::AssetAs<EntityPrototype>(&asset);
  const auto* const squad = prototype ? prototype->Get<simulation::Squad>() : nullptr;
  const auto* const data = squad ? assets.Find(squad->assetConf) : nullptr;
  if (!data) return;
  const auto card = std::ranges::find(cardLabels, data->metaConnector.id, &CardLabels::value_type::first);
  if (card == cardLabels.end()) return;
  for (const auto unit : data->Units) {
    const auto* const view = ViewOf(assets, assets.Find(unit));
    if (!view) continue;
    // A unit counts as often as the squad lists it: 5 equal soldiers, 2 squads per player and 2
    // decks with the card make 5 * 2 * 2 = 20 views.
    Add(amounts, view, UnitsPerPlayer(*view) * card->second);
    _battleSkinsLookUp.AddAssetCard({view->Id()}, card->first);
  }
  Add(amounts, ViewOf(assets, prototype), _settings.squadsPerPlayer);
}

// The kind of unit is known only from the template, so this may create the queue. A missing
// template gives 0, but one of an unknown kind throws and so ends the warm-up. A view that is both
// tank and vehicle counts as a tank.
int EntityViewPool::UnitsPerPlayer(const EntityViewAsset& asset) {
  const auto view = QueueOf(asset).original;
  if (!view) return 0;
  if (view->As<SoldierView>()) return _settings.soldierSquadsPerPlayer;
  if (view->As<TankView>()) return _settings.tanksPerPlayer;
  if (view->As<VehicleView>()) return _settings.vehiclesPerPlayer;
  throw InvalidOperationException("unavailable unit view type: " + view->Name());
}

Task<> EntityViewPool::WarmupAssets(Amounts amounts) {
  Stopwatch sinceFrame;
  for (const auto& [asset, amount] : amounts) {
    // The queue is looked up anew each time, because views may be taken or queues removed during
    // the wait below. Without a template the count could never rise, so that asset is skipped.
    while (QueueOf(*asset).original && CountOf({asset->Id()}) < amount) {
      {
        // The inner block ends the collector's life before the wait, so it spans the making of one
        // view.
        const StatisticTimeSpanCollector collector(&TinyStatistic::AddToInstance);
        const auto view = Make(QueueOf(*asset));
        view->GetGameObject()->SetActive(false);
        QueueOf(*asset).views.push_back(view);
      }
      // Tested after each view, so every frame makes at least one, however small the limit. With
      // 0.02 the work pauses once 20 ms have passed.
      if (static_cast<float>(sinceFrame.ElapsedMilliseconds()) < _settings.maxWarmingPeriodInSec * 1000) continue;
      co_await NextFrame(_updater.DestroyToken());
      // Starts anew, so that the time spent waiting doesn't count as work.
      sinceFrame = {};
    }
  }
}

void EntityViewPool::WarmupSoundPackages() const {
  const auto manager = sound::VoiceManager::Instance();
  if (!manager) return;
  // Cleared first, so the list holds just the voices of the present queues.
  manager->CleanUpWarmupList();
  for (const auto& [id, queue] : _inactivePooledObjects)
    if (const auto voices = VoicesOf(queue.original)) manager->AddToWarmupList(voices);
  manager->WarmUpAll();
}

}  // namespace game::views
