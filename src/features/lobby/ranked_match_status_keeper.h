#pragma once

#include <memory>

#include "platform/core/object.h"

namespace protomodel::events {
class IContestMatchModel;
class IContestMatchModelProvider;
class IContestMatchProvider;
}  // namespace protomodel::events

namespace game {
class IDataProvider;
}

namespace game::lobby {

// Whether ranked matches can be played, and whether the player has seen that on this device.
class IRankedMatchStatusKeeper : public virtual Object {
 public:
  virtual bool IsRankedMatchActive() = 0;
  virtual bool IsRankedFeatureViewed() = 0;
  virtual void MarkRankedFeatureAsViewed() = 0;  // does nothing while they can't be played
};

class RankedMatchStatusKeeper final : public Implements<IRankedMatchStatusKeeper> {
 public:
  RankedMatchStatusKeeper(std::shared_ptr<IDataProvider> dataProvider,
                          std::shared_ptr<protomodel::events::IContestMatchModelProvider> models,
                          std::shared_ptr<protomodel::events::IContestMatchProvider> contests);

  bool IsRankedMatchActive() override;
  bool IsRankedFeatureViewed() override;
  void MarkRankedFeatureAsViewed() override;

 private:
  const std::shared_ptr<IDataProvider> _dataProvider;
  const std::shared_ptr<protomodel::events::IContestMatchModel> _rankedModel;
  const std::shared_ptr<protomodel::events::IContestMatchProvider> _contests;
};

}  // namespace game::lobby
