#pragma once

#include "platform/scene/component.h"

namespace game {
class UIButton;
struct RallyPointSet;
}  // namespace game

namespace game::battle {
struct RallyPointToEvent;
}

namespace game::lockstep {
class Session;
}

namespace game::simulation {
struct EventOnRallyPointSet;
}

namespace game::views {
class RallyPointView;
}

namespace game::hud {

// Switches the mode in which a tap on the map says where recruits gather, and keeps a flag at that place.
class UIRallyPointControls final : public Component {
 public:
  void SwitchRallyMode();

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnFrame() override;
  void OnDestroy() override;

 private:
  void OnPointChosen(const battle::RallyPointToEvent& event);
  void OnPointSet(const simulation::EventOnRallyPointSet& event);
  void OnGameStarted(lockstep::Session& /*game*/) { _isFlagPlaced = false; }
  void PlaySound(const RallyPointSet& event);
  bool SetRallyPoint();  // false until the player has a recruiter

  std::vector<Ref<UIButton>> _switchRallyPointModeButtons;
  Ref<GameObject> _rallyPointModeOn;
  Ref<GameObject> _rallyPointModeOff;
  Ref<GameObject> _rallyPointMode;  // says what to do
  Ref<views::RallyPointView> _rallyPointTemplate;

  Ref<views::RallyPointView> _rallyPointView;
  bool _isFlagPlaced = false;
};

}  // namespace game::hud
