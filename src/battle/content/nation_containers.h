// Containers of all that each nation builds, researches and recruits. Where a nation is listed twice, the construction
// presets take its first entry and the others its last one.
#pragma once

#include <vector>

#include "battle/content/tutorial_battles.h"
#include "protomodel/cards/common.proto.h"
#include "simulation/model/runtime_player.h"

namespace game::battle {

using protomodel::cards::Nation;

enum class ConstructionDataType : std::uint8_t { Default, Tutorial, TutorialBot, SoftTutorial };

struct ConstructionDataInfo {
  Nation nation{};
  lockstep::AssetRef<simulation::ConstructionData> constructionData;
  lockstep::AssetRef<simulation::ConstructionData> tutorialConstructionData;
  lockstep::AssetRef<simulation::ConstructionData> tutorialBotConstructionData;
  lockstep::AssetRef<simulation::ConstructionData> softTutorialConstructionData;

  lockstep::AssetRef<simulation::ConstructionData> Get(ConstructionDataType type) const;
  void Visit(Fields& fields);
};

class ConstructionDataContainer {
 public:
  const ConstructionDataInfo* Get(Nation nation) const;  // null for a nation without an entry
  // A nation without an entry is logged as an error and gets the default.
  lockstep::AssetRef<simulation::ConstructionData> Get(Nation nation, bool isBot, TutorialBattles completed) const;
  void Visit(Fields& fields);

 private:
  std::vector<ConstructionDataInfo> _datas;
  lockstep::AssetRef<simulation::ConstructionData> _defaultConstructionData;
};

class TierDataContainer {
 public:
  struct NationEntry {
    Nation playerNation{};
    lockstep::AssetRef<simulation::TierData> tierDataRef;
    void Visit(Fields& fields);
  };

  // A nation without an entry is logged as an error and gets the first entry's.
  lockstep::AssetRef<simulation::TierData> GetTierDataRef(Nation nation) const;
  void Visit(Fields& fields);

 private:
  std::vector<NationEntry> _entries;
};

class RecruiterConfigContainer : public lockstep::Asset {
 public:
  struct Entry {
    Nation nation{};
    lockstep::AssetRef<simulation::RecruiterConfig> recruiterConfigRef;
    void Visit(Fields& fields);
  };

  static const RecruiterConfigContainer& Of(const lockstep::AssetDatabase& assets);

  // A nation without an entry is logged as an error and gets the first entry's.
  lockstep::AssetRef<simulation::RecruiterConfig> GetRecruiterConfigRef(Nation nation, bool isBot,
                                                                        TutorialBattles completed) const;
  void Visit(Fields& fields);

 private:
  std::vector<Entry> _entries;
  lockstep::AssetRef<simulation::RecruiterConfig> _tutorialRecruiterConfigRef;
  lockstep::AssetRef<simulation::RecruiterConfig> _tutorialBotRecruiterConfigRef;
  lockstep::AssetRef<simulation::RecruiterConfig> _softTutorialBotRecruiterConfigRef;
};

}  // namespace game::battle
