/*
 * Hands the fields of the launch settings to a visitor, each under its name, so that code which
 * walks over fields needn't know the structs.
 */
#include "battle/launch/map_launch_settings.h"

namespace game::launch {

void MapLaunchSettings::BotConfig::Visit(Fields& fields) {
  fields("BotPrototype", BotPrototype);
  fields("ConstructionData", ConstructionData);
  fields("RecruiterConfig", RecruiterConfig);
  fields("BotNation", BotNation);
  fields("CustomDeck", CustomDeck);
}

// A field added to the struct has to be added here too, or visitors pass it over. Each BotConfig
// lists its own fields in its Visit.
void MapLaunchSettings::Visit(Fields& fields) {
  fields("Mode", Mode);
  fields("LoadingScreenSettings", LoadingScreenSettings);
  fields("Map", Map);
  fields("PlayerState", PlayerState);
  fields("VictoryPointData", VictoryPointData);
  fields("CapturePointData", CapturePointData);
  fields("PackagePointsConfig", PackagePointsConfig);
  fields("PlayerConstructionData", PlayerConstructionData);
  fields("PlayerRecruiterConfig", PlayerRecruiterConfig);
  fields("PlayerDeck", PlayerDeck);
  fields("PlayerTeam", PlayerTeam);
  fields("IsTraining", IsTraining);
  fields("AllyConfig", AllyConfig);
  fields("Enemy1Config", Enemy1Config);
  fields("Enemy2Config", Enemy2Config);
}

}  // namespace game::launch
