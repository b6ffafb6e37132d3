// Physics as the systems of a battle see it: colliders of entities, triggers, and questions about what stands where.
// Nothing moves by itself.
//
//   const auto& world = PhysicsSystem::Of(frame).World();                          // answers at once
//   weapon.query = PhysicsSystem::Of(frame).Queries().AddLineCast(from, to, mask);  // answered by this tick's step
#pragma once

#include <vector>

#include "platform/lockstep/collections.h"
#include "platform/lockstep/physics/queries.h"
#include "platform/lockstep/scratch.h"
#include "platform/lockstep/system.h"

namespace game::lockstep {

// For a compound collider, `shape` says that it is one and holds its place, and `parts` are its shapes.
struct Collider3D {
  Shape3D shape;
  ListRef<Shape3D> parts;
  std::int32_t layer = 0;
  Bool32 isTrigger;
  ListRef<EntityRef> touching;  // of a trigger: who was in it at the last step

  void Visit(Fields& fields);
};

// A shape in configuration.
struct ShapeConfig {
  Shape3D shape;
  std::vector<Shape3D> parts;

  // Replaces the collider's shape.
  void ApplyTo(Frame& frame, Collider3D& collider) const;
  void Visit(Fields& fields);
};

// Told by the physics step for each entity in a trigger: when it comes in, in every tick that it is there, and when it
// has left or lost its collider.
class ISignalOnTriggerEnter3D : public ISignal {
 public:
  virtual void OnTriggerEnter3D(Frame& frame, EntityRef trigger, EntityRef other) = 0;
};
class ISignalOnTrigger3D : public ISignal {
 public:
  virtual void OnTrigger3D(Frame& frame, EntityRef trigger, EntityRef other) = 0;
};
class ISignalOnTriggerExit3D : public ISignal {
 public:
  virtual void OnTriggerExit3D(Frame& frame, EntityRef trigger, EntityRef other) = 0;
};

struct PhysicsSettings {
  FPVector3 gravity{0, -9.81_fp, 0};
  void Visit(Fields& fields);
};

class PhysicsSystem : public System {
 public:
  // `statics` are the colliders of the map, in their order there.
  PhysicsSystem(std::span<const StaticCollider> statics, const PhysicsSettings& settings);
  static PhysicsSystem& Of(const Frame& frame);

  const PhysicsSettings& Settings() const { return _settings; }
  const CollisionWorld& World() const { return _world; }
  QueuedQueries& Queries() { return _queries; }

  void Update(Frame& frame) override;

 private:
  void TakeInColliders(Frame& frame);
  void TellContacts(Frame& frame, EntityRef trigger, std::span<const TriggerContact> contacts);

  const PhysicsSettings _settings;
  CollisionWorld _world;
  QueuedQueries _queries;
  Scratch<TriggerContact> _contacts;
  Scratch<EntityRef> _before;
};

}  // namespace game::lockstep
