/*
 * Reads the look of a season from its file and finds a map's present season by the skin set for
 * its scene.
 */
#include "battle/land/season.h"

#include "battle/land/land_files.h"
#include "services/scenes/map_visuals.h"

namespace game::land {
namespace {

const std::string kSeasons = "Lands/Seasons";

}  // namespace

Season Season::Named(const std::string& name) { return ReadLook<Season>(name, kSeasons); }

std::string Season::Current(const std::string& map) {
  const auto look = MapVisualHelper::TryGetVisualConfig();
  const auto* skin = look ? look->TryGetSceneVisualConfig(map) : nullptr;
  // Reached when there is no look at all, or when it has nothing for this map.
  if (!skin) skin = MapVisualHelper::TryGetDefaultSceneVisualConfig(map);
  // A skin counts only if a season's file bears its name. An event's scene without such a file
  // leaves the map in summer.
  return skin && !FindLandFile(kSeasons, skin->skinSceneName).empty() ? skin->skinSceneName : kSummer;
}

void Season::Visit(Fields& fields) {
  fields("meadow", meadow);
  fields("dryMeadow", dryMeadow);
  fields("driestMeadow", driestMeadow);
  fields("forest", forest);
  fields("fieldVerge", fieldVerge);
  fields("yard", yard);
  fields("yardVerge", yardVerge);
  fields("road", road);
  fields("rut", rut);
  fields("roadVerge", roadVerge);
  fields("beach", beach);
  fields("wetBeach", wetBeach);
  fields("shallows", shallows);
  fields("depths", depths);
  fields("foam", foam);
  fields("ice", ice);
  fields("signs", signs);
  fields("iceReach", iceReach);
  fields("snowOnFields", snowOnFields);
  fields("grass", grass);
  fields("cover", cover);
}

}  // namespace game::land
