// Configuration of where bots send their squads.
#pragma once

#include "simulation/scenario/need.h"

namespace game::simulation {

struct BotSquadTaskData;

struct CapturePointsOrderData : Asset {
  struct SquadToCapture {
    AssetRef<EntityPrototype> squadAsset;
    // Zero until the data fills it in, so a bare entry names a squad but asks for none.
    std::int32_t amount = 0;
    void Visit(Fields& fields);
  };
  // An entry names a point together with a state, so one point can have several entries, each with
  // squads and conditions of its own.
  struct CapturePointOrderInfo {
    CapturePointId pointId = CapturePointId::myA;  // as the bot's team calls it
    CaptureExtendedState state = CaptureExtendedState::Neutral;
    std::vector<SquadToCapture> squadsInfo;
    std::vector<Need> conditions;
    void Visit(Fields& fields);
  };
  std::vector<CapturePointOrderInfo> pointsOrder;
  void Visit(Fields& fields);
};

struct AllocatedTroopsInfo {
  MetaConnector id;
  std::int32_t amount = 0;
  // A reference needs no more than the forward declaration above.
  AssetRef<BotSquadTaskData> task;
  void Visit(Fields& fields);
};

struct SceneryTroopsAllocationData : Asset {
  std::vector<Need> activatedNeedsOr;
  std::vector<Need> completedNeedsOr;
  std::vector<AllocatedTroopsInfo> troopsInfo;
  void Visit(Fields& fields);
};

struct SceneriesTroopsAllocationData : Asset {
  // References, so that one scenery asset can stand in several lists without a copy.
  std::vector<AssetRef<SceneryTroopsAllocationData>> sceneries;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
