// Two components of the battle's scene that join the selection to what happens in the battle.
#pragma once

#include "battle/contracts/input_events.h"
#include "platform/scene/component.h"

namespace game::lockstep {
class Session;
}
namespace game::simulation {
struct EventOnSquadRecruited;
}

namespace game::input {

// Shows the zone that self-explosive units may not enter, while a squad of them is selected.
class ForbiddedInputListener final : public Component {
 protected:
  void OnWake() override;

 private:
  void OnGameStarted(lockstep::Session& game);
  void OnSelectionChanged(const battle::SquadSelectionChangedEvent& event);
};

// Selects each squad that the player recruits, unless it arrives with a delay, or he has chosen others since he asked
// for it.
class SelectFreshUnitRecruit final : public Component {
 protected:
  void OnWake() override;

 private:
  void OnSquadRecruited(const simulation::EventOnSquadRecruited& event);
};

}  // namespace game::input
