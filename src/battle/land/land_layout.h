// The layout of a map's land. It follows from the simulation's map, and the look in content/Lands adds only what can't
// block a unit. Plain data, which any thread may make. Points on the ground are (x, z).
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "battle/land/season.h"
#include "platform/scene/math.h"

namespace game::land {

// A rectangle on the ground.
struct Area {
  Vector2 center;
  Vector2 half;
  float yaw = 0;  // in degrees

  float DistanceTo(Vector2 point) const;  // negative inside
  Vector2 PointAt(Vector2 own) const;
  Vector2 OwnOf(Vector2 point) const;  // the reverse
};

struct Prop {
  std::string model;
  Vector3 position;
  float yaw = 0;
  Vector3 scale{1, 1, 1};
  int team = 0;

  Matrix4 Place() const;
};

struct Road {
  float width = 4;
  std::vector<Vector2> through;
  void Visit(Fields& fields);
};

struct Crop {
  Color ridge;
  Color furrow;
  std::string model;  // may be empty
  float stone = 0;    // how long the stones of a paving are
  void Visit(Fields& fields);
};

struct LandLayout {
  static constexpr float kWaterLevel = -0.7f;
  static constexpr float kMargin = 40;    // painted and wooded beyond the map's edge
  static constexpr float kHorizon = 200;  // bare land beyond that

  // One for each of the map's colliders, in their order.
  struct Obstacle {
    std::string name;
    std::string tag;
    int layer = 0;
    Area area;
    std::vector<Prop> pieces;  // that move or can be knocked over, and so are objects of their own
  };
  struct Field {
    Area area;
    Crop crop;
  };
  struct Yard {
    Vector2 center;
    float radius = 0;
  };

  float edge = 0;  // half of the map's side
  Season season;
  std::vector<Obstacle> obstacles;
  std::vector<Area> waters;
  std::vector<Area> bridges;
  std::vector<Area> walls;  // the ground darkens at their foot
  std::vector<Road> roads;
  std::vector<Field> fields;
  std::vector<Yard> yards;
  std::vector<Prop> scenery;
  std::vector<Prop> places;  // houses, flags and headquarters: a battle has views for them, a preview hasn't

  // Raises a FormatException for a map without a look, and for a collider that nothing would show.
  // A scenario on the map may have places of its own.
  static LandLayout Of(const std::string& map, const std::string& scenario = "",
                       const std::string& season = Season::kSummer);

  float Reach() const { return edge + kMargin; }
  float DistanceToWater(Vector2 point) const;
  float DistanceOutside(Vector2 point) const;  // from the map's edge; negative inside
  float HeightAt(Vector2 point) const;         // exactly 0 wherever a unit can stand, but under bridges
  Prop PropAt(std::string model, Vector2 point, float yaw, float scale = 1) const;
};

// A number in [0, 1) that depends on the place alone, so that a change elsewhere moves nothing here.
float ChanceAt(Vector2 point, unsigned question);

}  // namespace game::land
