// Finds out which teams see which entities.
#pragma once

#include <vector>

#include "platform/lockstep/scratch.h"
#include "platform/lockstep/system.h"
#include "simulation/combat/detection.h"
#include "simulation/combat/signals.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/spatial/circle.h"
#include "simulation/spatial/quad_tree.h"

namespace game::simulation {

struct ParamModifier;
struct Team;

// Asks physics what stands before and behind vehicles.
class SideRaycastsSystem : public System {
 public:
  void Update(Frame& frame) override;
};

// Asks physics whether damagers see their targets.
class DamagerLoSRaycastSystem : public System {
 public:
  void Update(Frame& frame) override;
};

// Finds out what each team sees. Each entity looks around in one tick of four, and what it sees stays seen for a while.
// The units of a squad are seen as their leader is.
class DetectionSystem : public System {
 public:
  void Update(Frame& frame) override;

 private:
  struct Item {
    EntityRef entity;
    Circle size;
    ViewRange* view;
    PlayerRef player;
    std::int32_t team;
  };

  void Prepare(Frame& frame);
  void LookAround(Frame& frame, const Item& viewer);

  QuadTree<Item> _tree{8, 5};
  Scratch<Item> _items;
  Scratch<Item> _found;
  FP _greatestRadius;
};

// Shows attackers to their victims for a while.
class HighlightSystem : public System, public IBattleStateSystem, public ISignalOnHit {
 public:
  void Update(Frame& frame) override;
  void OnHit(Frame& frame, CustomHit hit) override;
};

// How far an entity sees now, and what its card has to do with it.
FP GetModifiedRadius(const Frame& frame, EntityRef entity);
ParamModifier GetViewRangeModifier(const Frame& frame, EntityRef entity);

// At the end of the fight, shows the places that decided it.
void HighlightBuilding(Frame& frame, const Team& defeated);

}  // namespace game::simulation
