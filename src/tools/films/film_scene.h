// What a film shows, as a file in src/tools/films/scenes says it.
#pragma once

#include <string>
#include <vector>

#include "platform/core/fields.h"
#include "platform/scene/math.h"

namespace game::films {

struct Actor {
  std::string card;
  int player = 0;
  Vector3 at;
  float facing = 0;  // in degrees; 0 looks north
  float health = 1;  // a part of its own
  void Visit(Fields& fields);
};

struct Order {
  float time = 0;
  std::string does = "move";  // or charge (shoots on its way), attack, repair, deploy, retreat, cover
  int squad = 0;
  int other = 0;  // the squad that it attacks or repairs
  Vector3 to;
  void Visit(Fields& fields);
};

// The camera moves smoothly from each of its places to the next one.
struct Place {
  float time = 0;
  Vector3 at;  // what it looks at
  float distance = 40;
  float pitch = 30;
  float yaw = 24;
  float fieldOfView = 30;
  bool isCut = false;  // it jumps there
  void Visit(Fields& fields);
};

struct FilmScene {
  std::string map = "Coastlane";
  float before = 0;  // seconds that pass before the first picture
  float seconds = 6;
  bool isAllSeen = true;  // also what the player's units don't see
  bool hasFlags = false;
  std::vector<Actor> squads;
  std::vector<Order> orders;
  std::vector<Place> camera;
  void Visit(Fields& fields);

  Place CameraAt(float time) const;
};

}  // namespace game::films
