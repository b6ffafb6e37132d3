// What a film shows. Each file in scenes/ is one:
//
//   {
//     "map": "Coastlane", "before": 2, "seconds": 8,
//     "squads": [
//       {"card": "tank", "at": [-9, 0, -14], "facing": 20},
//       {"card": "infantry", "player": 1, "at": [6, 0, 18], "facing": 200, "health": 0.2}
//     ],
//     "orders": [{"time": 1.5, "squad": 0, "does": "move", "to": [2, 0, 4]}],
//     "camera": [
//       {"time": 0, "at": [-9, 1, -14], "distance": 40, "pitch": 12, "yaw": 24},
//       {"time": 3, "at": [-5, 1, -6], "distance": 34, "pitch": 10, "yaw": 10},
//       {"time": 3, "cut": true, "follow": 0, "at": [0, 1, 0], "distance": 20, "pitch": 8, "yaw": 200}
//     ]
//   }
//
// Write a scene by its pictures. The following draws three moments in a few seconds, and says when each squad fires for
// the first time and when it falls. Then move the cuts to these moments.
//   game=build/release/src/tools/films/game_films
//   xvfb-run -a $game src/tools/films/scenes/tank_flank.json usa /tmp/pictures 0 2.5 7
// `scripts/films tank_flank` makes the film of the finished scene, for both nations. In a clue the player is blue, and
// has the nation whose clue it is.
//
// - Squads fight by themselves. Give the losers "strength" 0.1, so that they fall in time and look unhurt until then:
//   vehicles with little "health" are black with soot. "before" lets all come up to speed or take their places before
//   the first picture.
// - A shot lasts at least 1.5 s, and shows one thing. A camera that goes on moving slowly looks alive.
// - Without "allSeen" the fog lies on all that the player's squads don't see, and hides the enemies in it.
// - Places are metres on the map: x to the right, z ahead of the first player, whose headquarters is at negative z.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/core/fields.h"
#include "platform/scene/math.h"

namespace game::films {

struct Actor {
  std::string card;  // without its nation
  int player = 0;
  Vector3 at;
  float facing = 0;    // in degrees; 0 looks ahead of the first player, 90 to his right
  float health = 1;    // a part of its own
  float strength = 1;  // how much it can bear, as a part of what its kind can
  void Visit(Fields& fields);
};

struct Order {
  float time = 0;
  // "move", "charge" (shoots on its way), "attack", "repair", "deploy", "retreat", "cover" (the nearest to the place),
  // or a skill of the player's general, such as "skill_sky_fall"
  std::string does = "move";
  int squad = 0;  // for a skill: the player
  int other = 0;  // the squad that it attacks or repairs
  Vector3 to;
  float facing = 0;  // of a skill
  void Visit(Fields& fields);
};

// The camera moves smoothly from each of its places to the next one.
struct Place {
  float time = 0;
  int follow = -1;  // a squad, from which `at` counts
  Vector3 at;       // what it looks at
  float distance = 40;
  float pitch = 30;  // downwards
  float yaw = 24;    // 0 looks ahead of the first player
  float fieldOfView = 30;
  float speed = 1;     // below 1 in slow motion
  bool isCut = false;  // it jumps there
  void Visit(Fields& fields);
};

struct FilmScene {
  std::string map = "Coastlane";
  std::vector<std::string> generals;  // of both players, for their skills
  float before = 0;                   // seconds that pass before the first picture
  float seconds = 6;
  std::vector<int> size = {960, 540};                                  // of the pictures
  std::string look = "eq=contrast=1.06:saturation=1.1,vignette=PI/8";  // filters of ffmpeg
  Color sky{0.66f, 0.8f, 0.9f, 1};
  bool isAllSeen = true;  // by the player
  int flagsOf = -1;       // the player who holds all flags at the beginning; by default there are none
  std::vector<Actor> squads;
  std::vector<Order> orders;
  std::vector<Place> camera;  // without any it looks at the map's middle
  void Visit(Fields& fields);

  Place CameraAt(float time, const std::function<Vector3(int squad)>& whereIs) const;
};

}  // namespace game::films
