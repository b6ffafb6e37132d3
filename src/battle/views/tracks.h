// A vehicle's running gear: tracks that slide, wheels that spin and steer, and the marks that they leave.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/scene/game_object.h"

namespace game {
class MeshRenderer;
}
namespace game::effects {
class TreadMarks;
}

namespace game::views {

enum class ChassisDirection : std::uint8_t { Left, Right };

// How a vehicle moves in one frame. Speeds are parts of its greatest ones.
struct Drive {
  float speed = 0;
  float rotationSpeed = 0;
  float steering = 0;  // the turn to the right, from -1 to 1
  bool isReversing = false;
};

class Chassis {
 public:
  ChassisDirection Direction() const { return _direction; }

  void CreateTreadMarks();  // once
  void ShowTreadMarks(bool isShown);
  void ClearTreadMarks();

  void Visit(Fields& fields);

 protected:
  std::vector<Ref<MeshRenderer>> _meshRenderers;

 private:
  ChassisDirection _direction = ChassisDirection::Left;
  Ref<effects::TreadMarks> _treadMarksReference;
  std::vector<Ref<Transform>> _treadMarksPoints;
  float _treadMarksSize = 0.9f;

  std::vector<Ref<effects::TreadMarks>> _treadMarks;
};

class Track : public Chassis {
 public:
  void Update(float offset);
};

class Wheel : public Chassis {
 public:
  void Update(float turns, const Drive& drive);

  void Visit(Fields& fields);

 private:
  void Steer(const Drive& drive);

  float _maxTurnAngle = 40;
  bool _steering = false;
  float _currentTurnAngle = 0;
};

class Tracks {
 public:
  void Init();
  // Only what a camera sees is moved.
  void Update(const Drive& drive, float seconds);
  void ShowTreadMarks(bool isShown);
  void Clear();

  Vector2 Offsets() const { return _offsets; }  // of the left and right side, from 0 to 1

  void Visit(Fields& fields);

 private:
  template <class Function>
  void ForEachChassis(Function function);

  std::vector<Track> _tracks;
  std::vector<Wheel> _wheels;
  float _tracksUVSpeedRate = 1;
  float _wheelsSpeedRate = 1;
  Vector2 _offsets;
};

}  // namespace game::views
