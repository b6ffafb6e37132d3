// Entity views, each of which shows one entity of a battle in the scene and moves with it.
#pragma once

#include <cstdint>

#include "platform/core/event.h"
#include "platform/lockstep/links.h"
#include "platform/lockstep/math/vectors.h"
#include "platform/lockstep/values.h"
#include "platform/scene/component.h"

namespace game::lockstep {

class Frame;
class Session;

// An EntityViewUpdater binds it to an entity; afterwards it may serve another one. Views that have something to do in
// every frame subscribe to EventDispatcher::updated, and find themselves moved already.
class EntityView : public Component {
 public:
  Event<Session&> OnEntityInstantiated;  // before the events of the tick that made the entity
  Event<Session&> OnEntityDestroyed;     // after those of its last tick, and when the battle ends

  EntityView() = default;

  EntityRef Entity() const { return _entity; }  // empty between two entities
  // The asset that it was made from; empty for a view that stands on the map.
  AssetRef<EntityViewAsset> AssetGuid() const { return _asset; }

  void Visit(Fields& fields) override;

 protected:
  enum class Disposal : std::uint8_t { ByUpdater, Manual };
  explicit EntityView(Disposal disposal) : _manualDisposal(disposal == Disposal::Manual) {}

  // For what ends: views may be ahead of the battle, and this one mustn't go back to where its entity has ended.
  void StayWhereSeen() { _staysWhereSeen = true; }
  // Where the view gets to in a tick that runs without its inputs, and decides nothing. The entity is at `place` then.
  virtual FPVector3 PredictedPlace(const Frame& /*frame*/, FPVector3 place) { return place; }

 private:
  friend class EntityViewUpdater;

  bool _manualDisposal = false;       // it outlasts its entity, and ends itself
  std::int32_t _mapEntityNumber = 0;  // of one that is part of a map's scene: see MapEntityLink

  EntityRef _entity;
  AssetRef<EntityViewAsset> _asset;
  bool _staysWhereSeen = false;
};

}  // namespace game::lockstep
