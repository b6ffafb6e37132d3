/*
 * Slides the textures of a vehicle's tracks, spins and steers its wheels and manages its tread
 * marks. Tracks::Update turns speed and time into a step, applies it to one offset for each side
 * and passes the offsets down; renderers that aren't visible are skipped. Init has to come first
 * if marks are wanted, as showing and clearing work on the marks that it made.
 */
#include "battle/views/tracks.h"

#include "battle/effects/tread_marks.h"
#include "battle/views/view_helpers.h"
#include "framework/scene/view_extensions.h"
#include "framework/utils/numbers.h"
#include "platform/scene/template.h"
#include "platform/world/mesh_renderer.h"

namespace game::views {
namespace {

constexpr float kTreadMarksHeight = 0.1f;
constexpr float kSteeringStep = 3;  // degrees an update

const PropertyId s_baseMap("_BaseMap");

}  // namespace

void Chassis::Visit(Fields& fields) {
  fields("_direction", _direction);
  fields("meshRenderers", _meshRenderers);
  fields("treadMarksReference", _treadMarksReference);
  fields("treadMarksPoints", _treadMarksPoints);
  fields("treadMarksSize", _treadMarksSize);
}

void Chassis::CreateTreadMarks() {
  // Marks once made are kept, so a second Init adds none.
  if (!_treadMarksReference || !_treadMarks.empty()) return;
  for (const auto& point : _treadMarksPoints) {
    const auto marks = Instantiate(_treadMarksReference, point);
    marks->GetTransform()->SetLocalPosition(kVectorUp * kTreadMarksHeight);
    marks->SetSize(_treadMarksSize);
    _treadMarks.push_back(marks);
  }
}

void Chassis::ShowTreadMarks(bool isShown) {
  for (const auto& marks : _treadMarks) SetVisible(marks, isShown);
}

void Chassis::ClearTreadMarks() {
  for (const auto& marks : _treadMarks)
    if (marks) marks->Clear();
}

void Track::Update(float offset) {
  for (const auto& renderer : _meshRenderers)
    if (renderer->IsVisible()) renderer->OwnMaterial().SetTextureOffset(s_baseMap, {0, offset});
}

void Wheel::Visit(Fields& fields) {
  // Visit isn't virtual and this one hides the base's, so without this call the meshes and tread
  // marks would go unvisited.
  Chassis::Visit(fields);
  fields("maxTurnAngle", _maxTurnAngle);
  fields("steering", _steering);
}

void Wheel::Update(float turns, const Drive& drive) {
  for (const auto& renderer : _meshRenderers) {
    if (!renderer->IsVisible()) continue;
    if (_steering) Steer(drive);
    // A quarter of a turn, 0.25, gives 90 degrees.
    renderer->GetTransform()->SetLocalAngles({turns * 360, _currentTurnAngle, 0});
  }
}

void Wheel::Steer(const Drive& drive) {
  // Reversing mirrors the wheels: steering 0.5 with a greatest angle of 40 aims at 20, or at -20
  // in reverse.
  const auto target = _maxTurnAngle * (drive.isReversing ? -drive.steering : drive.steering);
  if (std::abs(target) < 0.1f)
    _currentTurnAngle = 0;
  else if (_currentTurnAngle < target)
    _currentTurnAngle += kSteeringStep;
  else if (_currentTurnAngle - target > 0.01f)
    _currentTurnAngle -= kSteeringStep;
}

void Tracks::Visit(Fields& fields) {
  fields("tracks", _tracks);
  fields("wheels", _wheels);
  fields("tracksUVSpeedRate", _tracksUVSpeedRate);
  fields("wheelsSpeedRate", _wheelsSpeedRate);
}

template <class Function>
void Tracks::ForEachChassis(Function function) {
  for (auto& track : _tracks) function(track);
  for (auto& wheel : _wheels) function(wheel);
}

void Tracks::Init() {
  ForEachChassis([](Chassis& chassis) { chassis.CreateTreadMarks(); });
}

void Tracks::ShowTreadMarks(bool isShown) {
  ForEachChassis([isShown](Chassis& chassis) { chassis.ShowTreadMarks(isShown); });
}

void Tracks::Clear() {
  ForEachChassis([](Chassis& chassis) { chassis.ClearTreadMarks(); });
}

void Tracks::Update(const Drive& drive, float seconds) {
  const auto isDriving = drive.speed > 0;  // otherwise it may turn on the spot, its sides running against each other
  // With a rate of 1 and a frame of 0.1 s, a speed of 0.5 moves both sides by 0.1; turning on the
  // spot at 0.5 moves the left by 0.05 and the right by -0.05.
  const auto step = (drive.isReversing ? -seconds : seconds) * _tracksUVSpeedRate *
                    (isDriving ? 2 * drive.speed : drive.rotationSpeed);
  _offsets = {Reflective(_offsets.x, step), Reflective(_offsets.y, isDriving ? step : -step)};
  for (auto& track : _tracks) track.Update(track.Direction() == ChassisDirection::Left ? _offsets.x : _offsets.y);
  // Wheels of both sides spin by the left offset.
  for (auto& wheel : _wheels) wheel.Update(_wheelsSpeedRate * _offsets.x, drive);
}

}  // namespace game::views
