/*
 * Turns orders into fading lines on the map. UnitPathController hears the input's order events and
 * the simulation's recruit event, gathers the selected squads, and lets Clusterization pick one
 * squad for each group that stands close together, so that a crowd gets one line instead of many.
 * Each picked squad gets a UnitPath, which then places itself every frame until it has faded or
 * its unit is gone. A new order first frees the lines of the last one, and the path objects are
 * reused.
 */
#include "battle/views/unit_path.h"

#include <algorithm>
#include <numeric>

#include "battle/contracts/battle_input.h"
#include "battle/views/squad_view.h"
#include "battle/views/unit_view.h"
#include "battle/views/view_helpers.h"
#include "framework/locators/find_service.h"
#include "framework/scene/view_extensions.h"
#include "platform/scene/template.h"
#include "platform/world/line_renderer.h"

namespace game::views {
namespace {

constexpr float kPathHeight = 0.1f;

const PropertyId s_texture0("_Texture0");

}  // namespace

// Each round takes the point nearest to the mean of those left as a seed, then drops it and all
// points within half the box size of it on every axis. The seed is dropped by index, so every
// round shrinks the list and the loop ends. With size 1 and points at x = 0, 0.4 and 3, the mean
// is 1.13, so index 1 is the first seed and takes index 0 with it; index 2 follows alone.
const std::vector<std::size_t>& Clusterization::GenerateClusters(std::span<const Vector3> points) {
  _seeds.clear();
  _remaining.resize(points.size());
  std::iota(_remaining.begin(), _remaining.end(), 0);
  while (!_remaining.empty()) {
    Vector3 sum;
    for (const auto i : _remaining) sum += points[i];
    const auto center = sum / static_cast<float>(_remaining.size());
    const auto seed = std::ranges::min(_remaining, {}, [&](std::size_t i) { return Distance(points[i], center); });
    _seeds.push_back(seed);
    std::erase_if(_remaining, [&](std::size_t i) {
      const auto offset = points[i] - points[seed];
      return i == seed || std::max({std::abs(offset.x), std::abs(offset.y), std::abs(offset.z)}) <= _clusterSize / 2;
    });
  }
  return _seeds;
}

void UnitPath::Visit(Fields& fields) {
  fields("_renderer", _renderer);
  fields("lifeTime", _lifeTime);
  fields("speed", _speed);
  fields("disappearSpeed", _disappearSpeed);
  fields("endPositionOffset", _endPositionOffset);
  fields("moveColor", _moveColor);
  fields("attackColor", _attackColor);
  fields("coverColor", _coverColor);
  fields("repairColor", _repairColor);
  fields("doubleClickColor", _doubleClickColor);
}

const Color& UnitPath::ColorOf(State state) const {
  switch (state) {
    case State::Attack: return _attackColor;
    case State::Move: return _moveColor;
    case State::Cover: return _coverColor;
    case State::Repair: return _repairColor;
    case State::DoubleClick: return _doubleClickColor;
  }
  throw ArgumentOutOfRangeException("state");
}

void UnitPath::Show(State state, Ref<Transform> unit, const Vector3& end, Ref<UnitView> target) {
  _color = ColorOf(state);
  _unit = unit;
  _end = end;
  _target = target;
  _time = 0;
  SetVisible(this, true);
  // Placed at once, so that the line isn't seen where its last use left it. This comes after
  // SetVisible because Place may free the path again.
  Place();
}

void UnitPath::Free() { SetVisible(this, false); }

void UnitPath::OnFrame() {
  _time += GameTime::Delta();
  Place();
}

// A view that has gone back to its pool is inactive, and is followed no further.
void UnitPath::Place() {
  // Full colour until the life time is over, then a linear fade. With a life time of 3, a fade
  // speed of 1 and a colour alpha of 1, alpha is 0.5 at 3.5 seconds and the path is freed at 4.
  const auto alpha = _color.a - std::max(0.0f, _time - _lifeTime) * _disappearSpeed;
  if (alpha <= 0 || !_unit || !_unit->GetGameObject()->IsActive()) return Free();
  // A target that is lost from sight is dropped for good: the line goes on to the last position
  // seen, even if the target shows up again.
  if (_target && !_target->IsVisibleOnMap()) _target = nullptr;
  if (_target) _end = _target->GetTransform()->Position();
  const auto start = _unit->Position();
  const auto length = Distance(start, _end) - _endPositionOffset;
  _renderer->Positions = {start + kVectorUp * kPathHeight,
                          start + DirectionOf(_end - start) * length + kVectorUp * kPathHeight};
  _renderer->OwnMaterial().Set(properties::kColor, WithAlpha(_color, alpha));
  _renderer->OwnMaterial().SetTextureOffset(s_texture0, {-_time * _speed, 0});
}

void UnitPathController::Visit(Fields& fields) { fields("pathTemplate", _pathTemplate); }

void UnitPathController::OnWake() {
  lockstep::SessionRunner::Events()->started.Subscribe(this, &UnitPathController::OnGameStarted);
  lockstep::SessionRunner::Events()->Subscribe(this, &UnitPathController::OnSquadRecruitedAndMoved);
}

// The input wakes after the views, when the map is there.
void UnitPathController::OnGameStarted(Session& /*game*/) {
  const auto input = FindService<battle::IBattleInput>();
  if (!input) return;
  // Drops what an earlier start subscribed, so that a second game doesn't have each order handled
  // twice.
  input->UnsubscribeListener(this);
  input->Subscribe<battle::UnitAttackedEvent>(this, &UnitPathController::OnUnitAttacked);
  input->Subscribe<battle::AttackedEvent>(this, &UnitPathController::OnAttacked);
  input->Subscribe<battle::MoveToEvent>(this, &UnitPathController::OnMoveTo);
  input->Subscribe<battle::CoverToEvent>(this, &UnitPathController::OnCoverTo);
  input->Subscribe<battle::RepairToEvent>(this, &UnitPathController::OnRepairTo);
}

void UnitPathController::OnUnitAttacked(const battle::UnitAttackedEvent& event) {
  SetUpPath(UnitPath::State::Attack, event.view->GetTransform()->Position(), event.view);
}

void UnitPathController::OnAttacked(const battle::AttackedEvent& event) {
  // Attacks on a unit are left to OnUnitAttacked, which passes the view to follow; a second path
  // from here would replace that line with one to a fixed point.
  if (event.type != battle::AttackType::Unit) SetUpPath(UnitPath::State::Attack, event.point);
}

void UnitPathController::OnMoveTo(const battle::MoveToEvent& event) {
  SetUpPath(event.attackAllowed ? UnitPath::State::Move : UnitPath::State::DoubleClick, event.point);
}

void UnitPathController::OnSquadRecruitedAndMoved(const simulation::EventOnSquadRecruitedAndMoved& event) {
  if (event.player == battle::LocalPlayerOf(*event.session))
    SetUpPath(UnitPath::State::DoubleClick, ToVector3(event.target));
}

void UnitPathController::SetUpPath(UnitPath::State state, const Vector3& end, Ref<UnitView> target) {
  for (const auto& path : _paths) path->Free();
  const auto input = FindService<battle::IBattleInput>();
  if (!input) return;
  // The two lists run in parallel: an empty squad is skipped in both, so a seed, which is an index
  // into the positions, also finds its squad's transform.
  _squads.clear();
  _positions.clear();
  for (const auto& squad : input->SelectedSquads()) {
    if (!squad) continue;
    _squads.push_back(squad->GetTransform());
    _positions.push_back(squad->GetTransform()->Position());
  }
  const auto& seeds = _clusterization.GenerateClusters(_positions);
  while (_paths.size() < seeds.size()) _paths.push_back(Instantiate(_pathTemplate, GetTransform()));
  for (std::size_t i = 0; i < seeds.size(); ++i) _paths[i]->Show(state, _squads[seeds[i]], end, target);
}

}  // namespace game::views
