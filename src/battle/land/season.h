// The season in which a map is seen. A scene that an event puts over the map brings the season of the same name.
#pragma once

#include <string>

#include "platform/scene/math.h"

namespace game::land {

// The colours in which a land is painted, and what lies on its models: a file of content/Lands/Seasons.
struct Season {
  static constexpr const char* kSummer = "Summer";

  Color meadow;
  Color dryMeadow;
  Color driestMeadow;
  Color forest;  // beyond the map's edge
  Color fieldVerge;
  Color yard;
  Color yardVerge;
  Color road;
  Color rut;
  Color roadVerge;
  Color beach;
  Color wetBeach;
  Color shallows;
  Color depths;
  Color foam;
  Color ice;
  Color signs{0, 0, 0, 0};  // of pale signs on the ground; clear for their own colour
  float iceReach = 0;       // from the shore
  float snowOnFields = 0;   // how much of a crop's colours it hides
  float grass = 1;          // the part of the meadows' grass and flowers that is seen
  std::string cover;        // a model's file that changes all models of the land; may be empty

  // Raises a FormatException when there is no such season. Any thread may call it.
  static Season Named(const std::string& name);
  // The name of the map's present one. Only for the main thread.
  static std::string Current(const std::string& map);

  std::string Covered(const std::string& model) const { return cover.empty() ? model : model + "+" + cover; }
  void Visit(Fields& fields);
};

}  // namespace game::land
