// What battles are started with, from the game's content.
#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "simulation/model/runtime_config.h"
#include "simulation/model/runtime_player.h"
#include "simulation/model/values.h"

namespace game::simulation {

struct BattleSettings : Asset {
  struct MapInfo {
    AssetRef<simulation::Map> map;
    AssetRef<ResourcePackagePointsManagerConfig> packages;
    std::int32_t players = 2;
    void Visit(Fields& fields);
  };
  struct Nation {
    std::int32_t number = 0;  // as the backend counts them
    IdHashcode firstSquad;
    AssetRef<RecruiterConfig> recruiter;
    AssetRef<ConstructionData> construction;
    void Visit(Fields& fields);
  };
  RuntimeConfig config;  // what is the same on all maps
  AssetRef<TierData> tiers;
  AssetRef<BattlePointsData> battlePoints;
  std::map<std::string, MapInfo> maps;
  std::map<std::string, Nation> nations;

  static const BattleSettings& Of(const AssetDatabase& assets);
  // Raises a KeyNotFoundException for a map that there isn't.
  const MapInfo& FindMap(std::string_view name) const;
  RuntimeConfig MakeConfig(std::string_view map, std::int32_t seed) const;
  void Visit(Fields& fields);
};

// The cards and generals that the backend knows, as far as battles need them.
class Collection {
 public:
  explicit Collection(const std::filesystem::path& content);

  // The ids of a nation's generals.
  std::vector<std::string> GeneralsOf(std::string_view nation) const;
  // Somebody who has all cards of his nation, without levels.
  RuntimePlayer MakePlayer(const AssetDatabase& assets, std::string_view nation, std::string_view general,
                           std::uint8_t team) const;

  struct Card {
    std::int64_t allTags = 0;
    void Visit(Fields& fields);
  };
  struct GeneralCard {
    std::vector<std::string> skillIds;
    std::vector<std::string> passiveSkillsIds;
    void Visit(Fields& fields);
  };
  void Visit(Fields& fields);

 private:
  std::map<std::string, Card> _cards;
  std::map<std::string, GeneralCard> _generals;
};

}  // namespace game::simulation
