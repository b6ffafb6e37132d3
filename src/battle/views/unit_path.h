// The lines that run from the selected squads to the target of their last order, and fade.
#pragma once

#include <span>
#include <vector>

#include "battle/contracts/input_events.h"
#include "platform/scene/game_object.h"
#include "simulation/squads/events.h"

namespace game {
class LineRenderer;
}

namespace game::views {

class UnitView;

// Groups points that lie together in a box of that edge length, beginning with those nearest to the middle of all.
class Clusterization {
 public:
  explicit Clusterization(float clusterSize) : _clusterSize(clusterSize) {}

  // The index of one point for each cluster: the one that its box is centred on. Valid until the next call.
  const std::vector<std::size_t>& GenerateClusters(std::span<const Vector3> points);

 private:
  float _clusterSize;
  std::vector<std::size_t> _remaining;
  std::vector<std::size_t> _seeds;
};

// It is free while its object is inactive.
class UnitPath final : public Component {
 public:
  enum class State : std::uint8_t { Attack, Move, Cover, Repair, DoubleClick };

  // Both ends follow their objects, the target only while it is seen; without one the line ends at the point.
  void Show(State state, Ref<Transform> unit, const Vector3& end, Ref<UnitView> target);
  void Free();

  void Visit(Fields& fields) override;

 protected:
  void OnFrame() override;

 private:
  const Color& ColorOf(State state) const;
  void Place();

  Ref<LineRenderer> _renderer;
  float _lifeTime = 3;
  float _speed = 2;  // dashes a second
  float _disappearSpeed = 1;
  float _endPositionOffset = 1;
  Color _moveColor, _attackColor, _coverColor, _repairColor, _doubleClickColor;

  Ref<Transform> _unit;
  Ref<UnitView> _target;
  Vector3 _end;
  Color _color;
  float _time = 0;
};

class UnitPathController final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void OnGameStarted(lockstep::Session& game);
  void OnUnitAttacked(const battle::UnitAttackedEvent& event);
  void OnAttacked(const battle::AttackedEvent& event);
  void OnMoveTo(const battle::MoveToEvent& event);
  void OnCoverTo(const battle::CoverToEvent& event) { SetUpPath(UnitPath::State::Cover, event.point); }
  void OnRepairTo(const battle::RepairToEvent& event) { SetUpPath(UnitPath::State::Repair, event.point); }
  void OnSquadRecruitedAndMoved(const simulation::EventOnSquadRecruitedAndMoved& event);
  void SetUpPath(UnitPath::State state, const Vector3& end, Ref<UnitView> target = {});

  Ref<UnitPath> _pathTemplate;

  std::vector<Ref<UnitPath>> _paths;
  Clusterization _clusterization{1};
  std::vector<Ref<Transform>> _squads;
  std::vector<Vector3> _positions;
};

}  // namespace game::views
