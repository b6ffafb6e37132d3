// The collision world: the colliders of the map and of entities, and questions about them.
#pragma once

#include <string>
#include <vector>

#include "platform/lockstep/physics/grid.h"
#include "platform/lockstep/physics/solid.h"
#include "platform/lockstep/scratch.h"
#include "platform/lockstep/values.h"

namespace game::lockstep {

// Part of a map; hits name it by its number there.
struct StaticCollider {
  std::string name;
  std::string tag;
  std::int32_t layer = 0;  // 0 to 31
  bool isTrigger = false;
  Shape3D shape;
  FPVector3 position;
  FPVector3 rotation;  // in degrees, as FPQuaternion::Euler takes them

  void Visit(Fields& fields);
};

struct ColliderFilter {
  std::uint32_t layers = ~0U;  // one bit each
  bool statics = true;
  bool entities = true;
  bool triggers = true;
};

struct Hit {
  EntityRef entity;  // empty for a static collider
  std::int32_t staticCollider = -1;
  FPVector3 point;
  FPVector3 normal;
  FP distance;  // from the start of the line, or from the middle of the overlapping shape
};

// An entity within another one's trigger.
struct TriggerContact {
  EntityRef trigger;
  EntityRef other;
  friend bool operator==(const TriggerContact&, const TriggerContact&) = default;
};

// The entities' colliders stay as they were when they were last set, so that all questions of a tick get the same
// answers and any thread may ask them. Hits come in an order that is the same on every device, not by distance.
class CollisionWorld {
 public:
  explicit CollisionWorld(std::span<const StaticCollider> statics = {});

  // Replaces the colliders of entities: clear, add each, then build.
  void ClearEntities() { _entities.Clear(); }
  void AddEntity(EntityRef entity, const Shape3D& shape, FPVector3 position, FPQuaternion rotation, std::int32_t layer,
                 bool isTrigger);
  void BuildEntities() { _entities.Build(); }

  // A line doesn't meet a collider that contains its start.
  bool LineCast(FPVector3 from, FPVector3 to, const ColliderFilter& filter, Hit& nearest) const;
  void LineCastAll(FPVector3 from, FPVector3 to, const ColliderFilter& filter, std::vector<Hit>& hits) const;
  // Whether the line meets nothing but the ignored entity.
  bool IsLineFree(FPVector3 from, FPVector3 to, const ColliderFilter& filter, EntityRef ignored = {}) const;

  void Overlap(const Shape3D& shape, FPVector3 position, FPQuaternion rotation, const ColliderFilter& filter,
               std::vector<Hit>& hits) const;

  // By rising index of the triggers, then of the others; each pair once.
  void FindContacts(std::vector<TriggerContact>& contacts) const;

 private:
  struct Collider {
    Solid solid;
    EntityRef entity;
    std::int32_t staticCollider;
    std::uint32_t layer;
    bool isTrigger;
  };

  class Colliders {
   public:
    void Clear() { _all.clear(); }
    void Add(const Shape3D& shape, FPVector3 position, FPQuaternion rotation, std::int32_t layer, bool isTrigger,
             EntityRef entity, std::int32_t staticCollider);
    void Build();

    // `visit` takes a collider and says whether to stop.
    template <class Visitor>
    bool VisitLine(const Line& line, const ColliderFilter& filter, Visitor visit) const;
    template <class Visitor>
    bool VisitOverlaps(const Solid& solid, const ColliderFilter& filter, Visitor visit) const;

    std::span<const Collider> All() const { return _all; }

   private:
    Scratch<Collider> _all;
    Scratch<FPBounds2> _bounds;
    BoxGrid _grid;
  };

  template <class Visitor>
  bool VisitLine(const Line& line, const ColliderFilter& filter, Visitor visit) const;

  Colliders _statics;
  Colliders _entities;
};

}  // namespace game::lockstep
