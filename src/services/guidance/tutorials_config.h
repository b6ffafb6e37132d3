// The list of chapters, soft tutorials, missions and lobby tutorials.
#pragma once

#include <string>
#include <vector>

#include "platform/assets/asset_reference.h"
#include "protomodel/tutorial/tutorial.proto.h"
#include "simulation/scenario/need.h"

namespace game {

struct TutorialStartData;

// One chapter's battle, or one soft tutorial.
struct TutorialScenario {
  std::string RewardId;
  std::string ChapterName;  // terms
  std::string Description;
  std::string Image;  // the address of the chapter's picture
  protomodel::tutorial::TutorialBattle BattleId{};
  Ref<TutorialStartData> OldTutorialStartData;  // a step tutorial that runs beside the graph; may be null
  std::vector<std::string> UnlockedHintTemplatesForMobile;
  std::vector<std::string> UnlockedHintTemplatesForPC;
  std::string Settings;  // the address of the battle's launch settings, whose record the launcher knows

  const std::vector<std::string>& GetUnlockedHintTemplates(bool isDesktopInput) const {
    return isDesktopInput ? UnlockedHintTemplatesForPC : UnlockedHintTemplatesForMobile;
  }
  void Visit(Fields& fields);
};

struct MetaTutorialData {
  simulation::TutorialId Id{};
  std::string TutorialGraphAsset;  // an address
  void Visit(Fields& fields);
};

// The lobby's tutorials, in the order in which they run.
struct AllMetaTutorialsData {
  std::vector<MetaTutorialData> Data;
  void Visit(Fields& fields);
};

struct TutorialsConfig {
  std::vector<Ref<TutorialScenario>> Chapters;
  std::vector<Ref<TutorialScenario>> SoftTutorials;  // the first is offered after one won battle, and so on
  std::vector<std::string> Missions;                 // addresses of graphs
  AllMetaTutorialsData MetaTutorial;
  // A player who has completed all of these has learned the game with the step tutorial, and gets no first chapter.
  std::vector<simulation::TutorialId> TutorialIdToDetectOldUsers;
  int ChapterToStopOpenBootcamp = 3;

  int GetScenarioIndex(Ref<TutorialScenario> scenario) const;  // among the chapters; -1 when it is none of them
  void Visit(Fields& fields);
};

// Loads the configuration when it is first wanted, and keeps it. A load that has failed is tried again.
class TutorialConfigProvider final : public Object {
 public:
  Task<Ref<TutorialsConfig>> GetConfig();
  static int ChapterCount();  // 0 until the configuration is there

 private:
  AssetReference<TutorialsConfig> _config{"TutorialsConfig"};
};

}  // namespace game
