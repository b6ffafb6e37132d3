/*
 * Answers line, overlap and trigger questions over two sets of colliders: the map's, filled once
 * by the constructor, and the entities', refilled from outside. Each set keeps its solids in a
 * list and a grid over their ground bounds. A question takes candidates from the grid by list
 * index, filters them, tests the solid itself and hands what remains to a visitor that can stop
 * the walk. The grid knows only the list it was last built from, so a changed list has to be built
 * again before the next question.
 */
#include "platform/lockstep/physics/collision_world.h"

#include <tuple>

#include "platform/core/fields.h"

namespace game::lockstep {
namespace {

// The collider's layer is a single bit by now, not a number: Colliders::Add turned layer 3 into 8.
bool Matches(const auto& collider, const ColliderFilter& filter) {
  return (collider.layer & filter.layers) && (filter.triggers || !collider.isTrigger);
}

Hit HitOn(const auto& collider, const Line& line) {
  const auto entry = collider.solid.EntryOf(line);
  return {collider.entity, collider.staticCollider, line.At(entry.distance), entry.normal, entry.distance};
}

// An entity whose shape has several parts is hit once, on the nearest of them.
void AddHit(std::vector<Hit>& hits, std::size_t first, const Hit& hit) {
  // Hits before `first` come from the caller and stay untouched. Static colliders have no entity,
  // so each gets its own hit. A nearer part takes over the place of the earlier hit: parts at 5
  // and then 3 leave one hit at 3.
  for (auto i = first; hit.entity && i < hits.size(); ++i)
    if (hits[i].entity == hit.entity) {
      if (hit.distance < hits[i].distance) hits[i] = hit;
      return;
    }
  hits.push_back(hit);
}

}  // namespace

void StaticCollider::Visit(Fields& fields) {
  fields("name", name);
  fields("tag", tag);
  fields("layer", layer);
  fields("isTrigger", isTrigger);
  fields("shape", shape);
  fields("position", position);
  fields("rotation", rotation);
}

void CollisionWorld::Colliders::Add(const Shape3D& shape, FPVector3 position, FPQuaternion rotation, std::int32_t layer,
                                    bool isTrigger, EntityRef entity, std::int32_t staticCollider) {
  const Solid solid(shape, position, rotation);
  // An invalid solid is dropped without notice. The mask keeps the shift within 32 bits, so layer
  // 33 would land on the bit of layer 1.
  if (solid.IsValid()) _all.push_back({solid, entity, staticCollider, 1U << (layer & 31), isTrigger});
}

void CollisionWorld::Colliders::Build() {
  _bounds.clear();
  // Bounds go in by the order of `_all`, since the grid's numbers are used as indices into it.
  for (const auto& collider : _all) _bounds.push_back(collider.solid.GroundBounds());
  _grid.Build(_bounds);
}

template <class Visitor>
bool CollisionWorld::Colliders::VisitLine(const Line& line, const ColliderFilter& filter, Visitor visit) const {
  // The grid sees only the ground plane, so a line passing far above a collider still gets here
  // and IsEntered has to decide.
  return _grid.VisitLine(line.start.XZ(), (line.start + line.way).XZ(), [&](std::uint32_t i) {
    const auto& collider = _all[i];
    return Matches(collider, filter) && collider.solid.IsEntered(line) && visit(collider);
  });
}

template <class Visitor>
bool CollisionWorld::Colliders::VisitOverlaps(const Solid& solid, const ColliderFilter& filter, Visitor visit) const {
  return _grid.VisitBox(solid.GroundBounds(), [&](std::uint32_t i) {
    const auto& collider = _all[i];
    return Matches(collider, filter) && collider.solid.Overlaps(solid) && visit(collider);
  });
}

template <class Visitor>
bool CollisionWorld::VisitLine(const Line& line, const ColliderFilter& filter, Visitor visit) const {
  // A visitor that stops among the statics keeps the entities from being visited at all.
  return (filter.statics && _statics.VisitLine(line, filter, visit)) ||
         (filter.entities && _entities.VisitLine(line, filter, visit));
}

CollisionWorld::CollisionWorld(std::span<const StaticCollider> statics) {
  // Counts dropped colliders too, so that a hit's number stays the position in `statics`.
  std::int32_t number = 0;
  for (const auto& collider : statics)
    _statics.Add(collider.shape, collider.position, FPQuaternion::Euler(collider.rotation), collider.layer,
                 collider.isTrigger, {}, number++);
  _statics.Build();
}

void CollisionWorld::AddEntity(EntityRef entity, const Shape3D& shape, FPVector3 position, FPQuaternion rotation,
                               std::int32_t layer, bool isTrigger) {
  _entities.Add(shape, position, rotation, layer, isTrigger, entity, -1);
}

bool CollisionWorld::LineCast(FPVector3 from, FPVector3 to, const ColliderFilter& filter, Hit& nearest) const {
  const Line line(from, to);
  bool found = false;
  VisitLine(line, filter, [&](const Collider& collider) {
    const auto hit = HitOn(collider, line);
    // Candidates don't come by distance, so all of them are compared. At equal distance the first
    // one visited stays, and without a hit `nearest` keeps its old value.
    if (!found || hit.distance < nearest.distance) nearest = hit;
    found = true;
    return false;
  });
  return found;
}

void CollisionWorld::LineCastAll(FPVector3 from, FPVector3 to, const ColliderFilter& filter,
                                 std::vector<Hit>& hits) const {
  const Line line(from, to);
  VisitLine(line, filter, [&, first = hits.size()](const Collider& collider) {
    AddHit(hits, first, HitOn(collider, line));
    return false;
  });
}

bool CollisionWorld::IsLineFree(FPVector3 from, FPVector3 to, const ColliderFilter& filter, EntityRef ignored) const {
  // Static colliders carry an empty entity, which would equal an empty `ignored`; without the
  // first check they would then no longer block the line.
  return !VisitLine(Line(from, to), filter,
                    [&](const Collider& collider) { return !ignored || collider.entity != ignored; });
}

void CollisionWorld::Overlap(const Shape3D& shape, FPVector3 position, FPQuaternion rotation,
                             const ColliderFilter& filter, std::vector<Hit>& hits) const {
  const Solid solid(shape, position, rotation);
  if (!solid.IsValid()) return;
  const auto add = [&, first = hits.size()](const Collider& collider) {
    const auto point = collider.solid.ClosestPoint(solid.Center());
    const auto away = solid.Center() - point;
    // The normal points from the collider towards the middle of the shape. Where that middle is
    // itself the closest point there is no direction to normalize, so up stands in and the
    // distance is 0.
    const auto normal = away == FPVector3() ? FPVector3::Up() : away.Normalized();
    AddHit(hits, first, {collider.entity, collider.staticCollider, point, normal, away.Length()});
    return false;
  };
  if (filter.statics) _statics.VisitOverlaps(solid, filter, add);
  if (filter.entities) _entities.VisitOverlaps(solid, filter, add);
}

void CollisionWorld::FindContacts(std::vector<TriggerContact>& contacts) const {
  contacts.clear();
  for (const auto& trigger : _entities.All()) {
    if (!trigger.isTrigger) continue;
    // Only the entities' set is asked, so the map takes no part in contacts, and two triggers
    // never touch each other.
    _entities.VisitOverlaps(trigger.solid, {.triggers = false}, [&](const Collider& other) {
      // An entity may have a solid part inside its own trigger.
      if (other.entity != trigger.entity) contacts.push_back({trigger.entity, other.entity});
      return false;
    });
  }
  // Brings equal pairs together, as std::unique removes only neighbours: two parts of entity 5 in
  // a trigger of entity 2 give the pair 2, 5 twice.
  std::sort(contacts.begin(), contacts.end(), [](const TriggerContact& a, const TriggerContact& b) {
    return std::tie(a.trigger.index, a.other.index) < std::tie(b.trigger.index, b.other.index);
  });
  contacts.erase(std::unique(contacts.begin(), contacts.end()), contacts.end());
}

}  // namespace game::lockstep
