/*
 * Binds views to the entities of the running battle and moves them, driven by the battle's events.
 * Started and advanced bring views in through Show; simulated and destroyed let them go through
 * Hide. On advanced and predicted, Move notes the two places between which a view travels, and on
 * updated the view is put between them by the progress of the tick. When a tick turns out
 * otherwise than predicted, an offset keeps the view where it is seen, and then melts. The
 * handlers share _shown, whose entries are keyed by entity.
 */
#include "platform/lockstep_view/entity_view_updater.h"

#include <algorithm>
#include <cmath>

#include "platform/assets/assets.h"
#include "platform/core/call_safely.h"
#include "platform/core/format.h"
#include "platform/lockstep_view/conversions.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/scenes.h"
#include "platform/scene/space_math.h"
#include "platform/scene/template.h"
#include "platform/tasks/frame_loop.h"

namespace game::lockstep {
namespace {

void Place(Transform& view, std::optional<Vector3> position, std::optional<Quaternion> rotation) {
  if (position) view.SetPosition(*position);
  if (rotation) view.SetRotation(*rotation);
}

std::optional<Transform3D> PlaceOf(const Frame& frame, EntityRef entity) {
  const auto* const transform = frame.Get<Transform3D>(entity);
  return transform ? std::optional(*transform) : std::nullopt;
}

bool IsSame(const Transform3D& a, const Transform3D& b) { return a.position == b.position && a.rotation == b.rotation; }

}  // namespace

void RegisterEntityViewClasses() { ComponentClasses::Register<EntityView, EntityViewUpdater>(); }

Ref<EntityView> EntityViewUpdater::GetView(EntityRef entity) const {
  const auto shown = _shown.find(entity);
  return shown == _shown.end() ? nullptr : shown->second.view;
}

Ref<EntityView> EntityViewUpdater::TemplateOf(const EntityViewAsset& asset) {
  auto& loaded = _templates[asset.Id()];
  if (!loaded) loaded = Assets::Load<EntityView>(asset.address);
  loaded.Wait();
  return loaded.Result();
}

Ref<EntityView> EntityViewUpdater::CreateEntityViewInstance(const EntityViewAsset& asset,
                                                            std::optional<Vector3> position,
                                                            std::optional<Quaternion> rotation) {
  const auto view = Instantiate(TemplateOf(asset));
  Place(*view->GetTransform(), position, rotation);
  return view;
}

void EntityViewUpdater::DestroyEntityViewInstance(Ref<EntityView> view) { Destroy(view->GetGameObject()); }

void EntityViewUpdater::ActivateMapEntityInstance(Ref<EntityView> view, std::optional<Vector3> position,
                                                  std::optional<Quaternion> rotation) {
  // Placed first, so that it is at its entity when it becomes active.
  Place(*view->GetTransform(), position, rotation);
  view->GetGameObject()->SetActive(true);
}

void EntityViewUpdater::OnWake() {
  auto& events = *SessionRunner::Events();
  events.started.Subscribe(this, &EntityViewUpdater::OnStarted);
  events.resynced.Subscribe(this, &EntityViewUpdater::OnResynced);
  events.advanced.Subscribe(this, &EntityViewUpdater::OnAdvanced);
  events.predicted.Subscribe(this, &EntityViewUpdater::OnPredicted);
  events.simulated.Subscribe(this, &EntityViewUpdater::OnSimulated);
  events.updated.Subscribe(this, &EntityViewUpdater::OnUpdated);
  events.destroyed.Subscribe(this, &EntityViewUpdater::OnDestroyed);
}

void EntityViewUpdater::OnStarted(Session& session) {
  if (_session) OnDestroyed(*_session);  // one that is still finishing its last tick
  _session = &session;
  _tick = 0;
  _onMap.clear();
  // Inactive views count too, for one on the map is switched off when its entity goes.
  for (const auto scene : Scenes::All())
    for (const auto view : scene->GetComponentsInChildren<EntityView>(true))
      if (view->_mapEntityNumber > 0) _onMap[view->_mapEntityNumber] = view;
  OnAdvanced(session);
}

// Entities that are gone leave first. A _tick of 0 then lets Move accept a frame with a lower
// number than the views have reached. In the end from equals to and offsets are dropped, so views
// jump to their places in the next update instead of gliding there.
void EntityViewUpdater::OnResynced(Session& session) {
  if (&session != _session) return;
  OnSimulated(session);
  _tick = 0;
  OnAdvanced(session);
  for (auto& [entity, shown] : _shown) {
    shown.from = shown.to;
    shown.offset = nullptr;
  }
}

void EntityViewUpdater::OnAdvanced(Session& session) {
  if (&session != _session) return;
  const auto& frame = session.VerifiedFrame();
  Move(session, frame);
  // Links come first, so a view on the map wins over the entity's View. A link whose number has no
  // view on the map falls back to the View's asset below.
  for (const auto [entity, link] : frame.Filter<MapEntityLink>())
    if (const auto view = _onMap.find(link.number); view != _onMap.end()) Show(entity, {}, view->second);
  for (const auto [entity, view] : frame.Filter<View>()) {
    const auto* const link = frame.Get<MapEntityLink>(entity);
    if (view.asset && !(link && _onMap.contains(link->number))) Show(entity, view.asset, nullptr);
  }
}

void EntityViewUpdater::OnPredicted(Session& session) {
  if (&session == _session) Move(session, session.PredictedFrame());
}

void EntityViewUpdater::Move(const Session& session, const Frame& frame) {
  if (frame.Number() < _tick) return;  // views are further already
  _tick = frame.Number();
  // A new step starts a new way from the last target. Within the same step the target itself is
  // corrected, by MoveTo.
  const bool isStep = std::exchange(_stepCount, session.StepCount()) != session.StepCount();
  for (auto& [entity, shown] : _shown) {
    auto place = PlaceOf(frame, entity);
    if (place && frame.IsPredicted() && shown.view)
      place->position = shown.view->PredictedPlace(frame, place->position);
    if (!shown.from && shown.to && place && IsSame(*shown.to, *place)) continue;  // it still rests
    // Fills from whenever there is a place, old or new, which MoveTo relies on. If the entity has
    // no place now, from and to become equal at a step, and the view stands still.
    if (isStep || !shown.from) shown.from = shown.to ? shown.to : place;
    if (!place) continue;
    if (!isStep && shown.to) shown.MoveTo(*place);
    shown.to = place;
  }
}

// Both ends of its way move along with the entity, and are seen where they were.
void EntityViewUpdater::Shown::MoveTo(const Transform3D& place) {
  if (IsSame(place, *to)) return;
  if (!offset) offset = std::make_unique<Offset>();
  // On a way from 2 to 6, halfway, the view is seen at 4. If the target becomes 9, from moves to 5
  // and the offset is -3: halfway is now 7, and 7 - 3 is still 4. The caller sets to afterwards.
  const auto way = place.position - to->position;
  from->position += way;
  offset->way -= ToVector3(way);
  if (place.rotation == to->rotation) return;
  const auto change = place.rotation * to->rotation.Inverse();
  // The change goes in front of both ends and its inverse behind the turn, so that turn * rotation
  // cancels it out. Quaternion products depend on their order.
  from->rotation = change * from->rotation;
  offset->turn = offset->turn * ToQuaternion(change.Inverse());
}

// Quickly at first, but never much faster than soldiers run. A great distance isn't walked.
void EntityViewUpdater::Offset::Melt(float seconds) {
  constexpr float kMeltSeconds = 0.3f;
  constexpr float kFastest = 5;  // metres a second
  constexpr float kGreatest = 8;
  constexpr float kSmallest = 0.005f;
  constexpr float kSmallestAngle = 0.2f;
  const auto part = 1 - std::exp(-seconds / kMeltSeconds);
  const auto distance = Length(way);
  // At 4 metres and 0.05 seconds the part is 0.15, but the speed limit allows 5 * 0.05 / 4 =
  // 0.0625, which is 0.25 metres. Small rests become exactly zero, as IsOver needs; this also
  // keeps a distance of 0 out of the division.
  if (distance < kSmallest || distance > kGreatest)
    way = {};
  else
    way = way * (1 - std::min(part, kFastest * seconds / distance));
  turn = Angle(turn, {}) < kSmallestAngle ? Quaternion() : Slerp(turn, {}, part);
}

void EntityViewUpdater::OnSimulated(Session& session) {
  if (&session != _session) return;
  const auto& frame = session.VerifiedFrame();
  for (auto one = _shown.begin(); one != _shown.end();) {
    const auto entity = one->first;
    const auto* const view = frame.Get<View>(entity);
    // The verified frame decides, so a predicted end hides nothing. A view made from an asset
    // needs a View that names one, and a change of asset is left to Show; a view on the map needs
    // just its entity.
    if (one->second.asset ? view && view->asset : frame.IsValid(entity)) {
      ++one;
      continue;
    }
    // Steps on before the node leaves, since extracting invalidates the iterator to it. Listeners
    // called by Hide no longer find the view.
    auto node = _shown.extract(one++);
    Hide(session, node.mapped());
    _spareNodes.push_back(std::move(node));
  }
}

void EntityViewUpdater::OnUpdated(Session& session) {
  if (&session != _session) return;
  const auto progress = session.TickProgress();
  for (auto& [entity, shown] : _shown) {
    if (!shown.transform || !shown.from || !shown.to) continue;
    const auto &from = *shown.from, &to = *shown.to;
    auto position = ToVector3(Lerp(from.position, to.position, progress));
    auto rotation =
        ToQuaternion(from.rotation == to.rotation ? to.rotation : Slerp(from.rotation, to.rotation, progress));
    if (shown.offset) {
      if (!shown.view->_staysWhereSeen) shown.offset->Melt(GameTime::Delta());
      position += shown.offset->way;
      rotation = shown.offset->turn * rotation;
      if (shown.offset->IsOver()) shown.offset = nullptr;
    }
    Place(*shown.transform, position, rotation);
    if (IsSame(from, to) && !shown.offset) shown.from.reset();  // the view rests until its entity moves
  }
}

void EntityViewUpdater::OnDestroyed(Session& session) {
  if (&session != _session) return;
  _session = nullptr;
  // Emptied before the listeners run, so they find no views here, and the loop goes over a map of
  // its own.
  for (const auto& [entity, shown] : std::exchange(_shown, {})) Hide(session, shown);
}

// The entry stays, without a view but with its asset, so Show makes no other one while the asset
// is the same. _session is set below, for _shown is empty between battles.
void EntityViewUpdater::Detach(Ref<EntityView> view) {
  const auto shown = _shown.find(view->_entity);
  if (shown == _shown.end() || shown->second.view != view) return;
  shown->second.view = nullptr;
  shown->second.transform = nullptr;
  CallSafely([&] { view->OnEntityDestroyed.Raise(*_session); });
  view->_entity = {};
}

std::pair<EntityViewUpdater::Shown&, bool> EntityViewUpdater::FindOrAdd(EntityRef entity) {
  if (const auto known = _shown.find(entity); known != _shown.end()) return {known->second, false};
  if (_spareNodes.empty()) return {_shown[entity], true};
  auto node = std::move(_spareNodes.back());
  _spareNodes.pop_back();
  node.key() = entity;
  node.mapped() = {};
  return {_shown.insert(std::move(node)).position->second, true};
}

void EntityViewUpdater::Show(EntityRef entity, AssetRef<EntityViewAsset> asset, Ref<EntityView> onMap) {
  const auto added = FindOrAdd(entity);
  auto& shown = added.first;
  const auto isNew = added.second;
  // Holds also for an entry whose view failed or was detached: it isn't tried again until the
  // asset changes.
  if (!isNew && shown.asset == asset) return;
  auto& session = *_session;
  const auto& frame = session.VerifiedFrame();
  const auto place = PlaceOf(frame, entity);
  // The new entry is in place before the old view is let go. Both its ends are the same, so a new
  // view doesn't glide in.
  Hide(session, std::exchange(shown, {.asset = asset, .from = place, .to = place}));

  const auto position = shown.to ? std::optional(ToVector3(shown.to->position)) : std::nullopt;
  const auto rotation = shown.to ? std::optional(ToQuaternion(shown.to->rotation)) : std::nullopt;
  CallSafely([&] {
    if (onMap)
      ActivateMapEntityInstance(shown.view = onMap, position, rotation);
    else if (const auto* const found = frame.Find(asset))
      shown.view = CreateEntityViewInstance(*found, position, rotation);
    else if (asset)
      throw KeyNotFoundException(Format("Entity {0} names the view {1}, which isn't there.", entity, asset));
    if (!shown.view) return;
    shown.transform = shown.view->GetTransform();
    // Set before listeners are called, who may ask for the entity. A view that has served before
    // loses its old state.
    shown.view->_entity = entity;
    shown.view->_asset = asset;
    shown.view->_staysWhereSeen = false;
    shown.view->OnEntityInstantiated.Raise(session);
  });
}

void EntityViewUpdater::Hide(Session& session, const Shown& shown) {
  const auto view = shown.view;
  if (!view) return;
  // Raised while the view still names its entity. Separate calls let the view go even if a
  // listener throws.
  CallSafely([&] { view->OnEntityDestroyed.Raise(session); });
  view->_entity = {};
  if (view->_manualDisposal) return;
  CallSafely([&] { shown.asset ? DestroyEntityViewInstance(view) : view->GetGameObject()->SetActive(false); });
}

}  // namespace game::lockstep
