// The triggers that graphs name in their data, and what brings the battle's events to them.
#pragma once

#include <string>

#include "platform/core/subscription.h"
#include "platform/scene/component.h"
#include "services/guidance/game_triggers.h"
#include "simulation/buildings/construction_type.h"
#include "simulation/economy/capture_state.h"
#include "simulation/model/engine.h"

namespace game::simulation {
struct BuildingData;
struct EventOnSquadCreated;
struct SquadData;
}  // namespace game::simulation

namespace game::views {
class BuildingSpotView;
}

namespace game::tutorial {

// The battle that runs, as of its last tick; null without one.
const lockstep::Frame* VerifiedFrame();

// A trigger whose event brings about something that lasts. Before a flow waits for it, it asks whether things stand so
// already: the player may have been faster.
class ILastingTrigger {
 public:
  virtual bool IsSoAlready() const = 0;

 protected:
  ~ILastingTrigger() = default;
};

// Which building is meant; what is left out may be any.
struct BuildingTriggerData {
  simulation::ConstructionType ConstructionType{};
  simulation::CapturePointId CapturePointId = simulation::CapturePointId::none;
  lockstep::AssetRef<simulation::BuildingData> SpecializationType;

  bool IsConstructionValid(const lockstep::Frame& frame, lockstep::EntityRef building) const;
  void Visit(Fields& fields);
};

// The player chose a place to build on.
struct ConstructionPointSelectedEvent {
  Ref<views::BuildingSpotView> BuildingSpot;
};

// The player sees what a building can be specialised in.
struct BuildingSpecializationPanelIsShown {};

// A squad was created, of this kind or of any.
class SquadSpawnedTrigger final : public GameTriggerOf<simulation::EventOnSquadCreated> {
 public:
  lockstep::AssetRef<simulation::SquadData> squadRef;
  void Visit(Fields& fields) override;

 protected:
  bool CheckEventParameters(const simulation::EventOnSquadCreated& event) override;
};

class ButtonClickedTrigger final : public GameTriggerOf<ButtonClicked> {
 public:
  UIElementId ElementId{};
  void Visit(Fields& fields) override;

 protected:
  bool CheckEventParameters(const ButtonClicked& event) override { return event.ElementId == ElementId; }
};

// Passes on what the player does on the map and what the battle reports, while it stands in a tutorial's battle.
class AllTriggerActivators final : public Component {
 protected:
  void OnWake() override;
  void OnDestroy() override { _activators.End(); }

 private:
  Subscription _activators;
};

void RegisterTriggers();

}  // namespace game::tutorial
