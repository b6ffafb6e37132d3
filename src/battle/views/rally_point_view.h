// The flag where a building's new squads gather.
#pragma once

#include <vector>

#include "platform/lockstep/values.h"
#include "platform/scene/game_object.h"

namespace game {
class ObjectRenderer;
}

namespace game::views {

class BuildingView;

class RallyPointView final : public Component {
 public:
  void Init(const Color& color);  // and shows it
  bool IsVisible() const { return _isVisible; }
  void SetVisible(bool isVisible);
  // The flag stays where it is when the building or entity recruits nothing.
  void UpdatePosition(const BuildingView& building);
  void UpdatePosition(lockstep::EntityRef recruiter);

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  Ref<ObjectRenderer> _flagRenderer;

  std::vector<Ref<ObjectRenderer>> _renderersList;
  bool _isVisible = false;
};

}  // namespace game::views
