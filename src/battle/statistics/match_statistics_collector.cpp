/*
 * Holds the statistics kinds of the current battle: a start waits for the battle and creates them,
 * a stop ends their sampling, and the list can be read until the next start.
 */
#include "battle/statistics/match_statistics_collector.h"

#include "battle/contracts/battle_mode_provider.h"
#include "battle/statistics/hashcode_cachers.h"
#include "framework/logging/log_manager.h"
#include "platform/core/container.h"
#include "platform/tasks/frame_loop.h"

namespace game::statistics {
namespace {

const LoggerOf<MatchStatisticsCollector> s_log;

}  // namespace

Task<> MatchStatisticsCollector::StartCollectStatistics(CancellationToken stateToken) {
  // Cleared before the wait, so that the last battle's series can't be read as those of the next.
  _statistics.clear();
  co_await WaitUntil([this] { return _simContext->TryGetBattleGame().has_value(); }, stateToken);
  // After a cancelled wait the list stays empty, and a stop then does nothing.
  if (stateToken.IsCancelled()) co_return s_log.Warning("Failed to start collecting, because state has finished");
  _statistics = ConfigureMatchStatistics(_simContext, BattleServices::Get<battle::IBattleModeProvider>()->TeamCount());
  for (const auto& kind : _statistics) kind->StartCollect();
}

void MatchStatisticsCollector::StopCollectStatistics() {
  // The kinds are kept, since their series are read after the stop.
  for (const auto& kind : _statistics) kind->StopCollect();
}

const MatchStatisticsList& MatchStatisticsCollector::GetMatchStatistics() const {
  if (_statistics.empty())
    s_log.Error("[{0}:{1}] statistics is null", "MatchStatisticsCollector", "GetMatchStatistics");
  return _statistics;
}

void RegisterMatchStatistics(ContainerBuilder& builder) {
  builder.Register<MatchStatisticsCollector>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<CardHashcodeToIdsCacher>(Lifetime::Singleton);
  builder.Register<GeneralHashcodeToIdsCacher>(Lifetime::Singleton);
  builder.Register<SkinHashcodeToIdsCacher>(Lifetime::Singleton);
}

}  // namespace game::statistics
