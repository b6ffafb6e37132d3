/*
 * Tells whether ranked matches can be played now and remembers that the player has seen them.
 * Availability is asked afresh on each call, while the viewed flag is kept in the data provider
 * under a key of the player.
 */
#include "features/lobby/ranked_match_status_keeper.h"

#include "framework/storage/data_provider.h"
#include "platform/storage/player_keys.h"
#include "protomodel/events/contest_match_model.h"
#include "protomodel/events/contest_match_provider.h"

namespace game::lobby {
namespace {

using protomodel::events::ContestMode;

constexpr auto kViewedKey = "WatchedRankedMatch";

}  // namespace

RankedMatchStatusKeeper::RankedMatchStatusKeeper(std::shared_ptr<IDataProvider> dataProvider,
                                                 std::shared_ptr<protomodel::events::IContestMatchModelProvider> models,
                                                 std::shared_ptr<protomodel::events::IContestMatchProvider> contests)
    : _dataProvider(std::move(dataProvider)),
      _rankedModel(models->GetContestMatchModel(ContestMode::Ranked)),
      _contests(std::move(contests)) {}

// An available mode isn't enough: a contest of that mode must also be ready to play.
bool RankedMatchStatusKeeper::IsRankedMatchActive() {
  return _rankedModel->IsModeAvailable() && _contests->HasReadyToPlay(ContestMode::Ranked);
}

bool RankedMatchStatusKeeper::IsRankedFeatureViewed() { return _dataProvider->Get<bool>(KeyOfPlayer(kViewedKey)); }

void RankedMatchStatusKeeper::MarkRankedFeatureAsViewed() {
  // Marking too early would use up the notice before there is anything to see. The second check
  // spares a write when the flag is already set.
  if (IsRankedMatchActive() && !IsRankedFeatureViewed()) _dataProvider->Set(KeyOfPlayer(kViewedKey), true);
}

}  // namespace game::lobby
