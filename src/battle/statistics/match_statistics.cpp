/*
 * Samples a running battle into series of seconds and values, and writes them into the report in
 * the end. ConfigureMatchStatistics creates the kinds; StartCollect then subscribes each to its
 * events, the handlers append samples from the verified frame, and StopCollect adds an end sample,
 * where the kind has one, and drops the subscriptions. EventMatchStatistics holds the series and
 * this sequence, while the subclasses choose the events, the values and the place in the report.
 * AddTo reads the series without changing it.
 */
#include "battle/statistics/match_statistics.h"

#include <algorithm>
#include <optional>
#include <string>

#include "platform/lockstep_view/session_runner.h"
#include "protomodel/match/match.proto.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/capture_points.h"
#include "simulation/economy/events.h"
#include "simulation/economy/player_state.h"
#include "simulation/economy/resource_system.h"
#include "simulation/flow/globals.h"
#include "simulation/flow/players.h"
#include "simulation/flow/statistics.h"
#include "simulation/flow/teams.h"
#include "simulation/model/runtime_player.h"

namespace game::statistics {
namespace {

using namespace simulation;
using protomodel::match::MatchAllStatistics;
using protomodel::match::TeamStatistics;
using protomodel::match::TimeSeriesStatistics;
using SimContextPtr = std::shared_ptr<battle::ISimContext>;

// What the value means depends on the kind: an amount, a team, a player's number or a capture
// state.
struct EventData {
  std::int32_t time = 0;
  std::int32_t value = 0;
};

std::int32_t SecondOf(const Frame& frame) { return frame.GameTime().ToInt(); }

// The team must be listed in the report already; CreatePlayerMatchStatistics lists 1 to TeamCount
// before it calls AddTo.
TeamStatistics& TeamOf(MatchAllStatistics& report, int team) {
  return *report.teamsStatistics.At(std::to_string(team));
}

class EventMatchStatistics : public IMatchStatistics {
 public:
  explicit EventMatchStatistics(SimContextPtr simContext) : _simContext(std::move(simContext)) {}

  // The old subscriptions go before the new ones are made, so a second start doesn't record an
  // event twice. The start sample has the time 0, even when the battle has run for some seconds.
  void StartCollect() final {
    ResetStatistics();
    _subscriptions.clear();
    Subscribe();
    if (const auto data = _simContext->TryGetData())
      if (const auto value = GetStartValue(data->frame)) _series.push_back({0, *value});
  }
  // The end value is read while the battle can still be reached; without a battle no end sample is
  // added. The series stays for AddTo.
  void StopCollect() final {
    if (const auto data = _simContext->TryGetData())
      if (const auto value = GetEndValue(data->frame)) _series.push_back({SecondOf(data->frame), *value});
    _subscriptions.clear();
  }
  void ResetStatistics() final { _series.clear(); }
  TimeSeriesStatistics ToTimeSeriesStatistics() const final { return Select(std::nullopt); }

 protected:
  virtual void Subscribe() = 0;
  // Without an override a kind has no start or end sample, which fits series of single happenings
  // such as packages and tier-ups.
  virtual std::optional<std::int32_t> GetStartValue(const Frame&) const { return std::nullopt; }
  virtual std::optional<std::int32_t> GetEndValue(const Frame&) const { return std::nullopt; }

  // The handlers capture `this`, so their subscriptions are kept in the object that they write to.
  template <class Event, class Handler>
  void On(Handler handler) {
    _subscriptions.push_back(SessionRunner::Events()->Subscribe<Event>(
        [handler](const Event& event) { handler(event, event.session->VerifiedFrame()); }));
  }

  void Add(const Frame& frame, std::int32_t value) { _series.push_back({SecondOf(frame), value}); }
  // Of the values in one second only the first is kept.
  void AddFirst(const Frame& frame, std::int32_t value) {
    // Looking at the last sample is enough, because samples are appended in the order of time. A
    // start sample takes second 0, so an event in that second adds nothing.
    if (_series.empty() || _series.back().time != SecondOf(frame)) Add(frame, value);
  }
  std::int32_t LastValue() const { return _series.empty() ? 0 : _series.back().value; }
  // He has another number when a battle against bots takes the place of one that has just begun.
  PlayerRef LocalPlayer() const {
    const auto data = _simContext->TryGetData();
    return data ? data->localPlayer : PlayerRef();
  }

  // All samples, or those of one value.
  TimeSeriesStatistics Select(std::optional<std::int32_t> only) const {
    TimeSeriesStatistics statistics;
    // A later sample overwrites an earlier one of the same second: {12, 5} and {12, 8} give 8 at
    // 12. This is how an end sample replaces the one before it. With a filter, samples of other
    // values are skipped before they can overwrite.
    for (const auto& [time, value] : _series)
      if (!only || value == *only) statistics.timeSeries[time] = static_cast<float>(value);
    return statistics;
  }

  const SimContextPtr _simContext;

 private:
  std::vector<EventData> _series;
  std::vector<Subscription> _subscriptions;
};

// The supply that the player's team has collected, less that of the other team.
class SupplyDiffMatchStatistics final : public EventMatchStatistics {
 public:
  using EventMatchStatistics::EventMatchStatistics;

  void AddTo(MatchAllStatistics& report, const Frame&) const override {
    report.battleStatistics->supplyDynamicStatistics = ToTimeSeriesStatistics();
  }

 private:
  // Supply events add a sample each time, so the last one in a second counts. A change of a
  // capture point adds one only in a second that has none yet.
  void Subscribe() override {
    const auto addNewTick = [this](const auto&, const Frame& frame) { Add(frame, GetTickValue(frame)); };
    On<EventOnResourcePackagePointCollected>(addNewTick);
    On<EventSupplyEarned>(addNewTick);
    On<EventOnCapturePointStatusChanged>(
        [this](const auto&, const Frame& frame) { AddFirst(frame, GetTickValue(frame)); });
  }
  std::optional<std::int32_t> GetStartValue(const Frame&) const override { return 0; }
  std::optional<std::int32_t> GetEndValue(const Frame& frame) const override { return GetTickValue(frame); }

  // Fractions are summed before the one conversion: 120.5 and 80.25 for the own team against 150
  // give 50.75, and so 50. A player without statistics adds nothing.
  std::int32_t GetTickValue(const Frame& frame) const {
    FP difference;
    for (const auto player : _simContext->GetAllPlayers())
      if (const auto* const statistics = TryGetStatistics(frame, player))
        difference += statistics->supplyCollected * (ArePlayersInSameTeam(frame, player, LocalPlayer()) ? 1 : -1);
    return difference.ToInt();
  }
};

// Each sample's value is the team that collected a package.
class ResourcePackagesCapturedMatchStatistics final : public EventMatchStatistics {
 public:
  ResourcePackagesCapturedMatchStatistics(std::uint8_t teamCount, SimContextPtr simContext)
      : EventMatchStatistics(std::move(simContext)), _teamCount(teamCount) {}

  // One recorded series is split by its value: the samples {20, 1} and {35, 2} become second 20
  // for team 1 and second 35 for team 2.
  void AddTo(MatchAllStatistics& report, const Frame&) const override {
    for (int team = 1; team <= _teamCount; ++team)
      TeamOf(report, team).resourcePackageCapturedStatistics = Select(team);
  }

 private:
  void Subscribe() override {
    // The second is shared by the teams: when two of them collect a package in it, the first event
    // is the one recorded.
    On<EventOnResourcePackagePointCollected>(
        [this](const auto& event, const Frame& frame) { AddFirst(frame, GetPlayerTeamIdx(frame, event.player)); });
  }

  const std::uint8_t _teamCount;
};

// Each sample's value is the number of the player who reached a tier.
class TierUpgradedMatchStatistics final : public EventMatchStatistics {
 public:
  using EventMatchStatistics::EventMatchStatistics;

  void AddTo(MatchAllStatistics& report, const Frame& frame) const override {
    for (std::int32_t number = 0; number < frame.PlayerCount(); ++number) {
      const auto* const player = frame.PlayerData<RuntimePlayer>(PlayerRef(number));
      auto* const units = player ? report.unitsStatisticsByPlayer.Find(player->id) : nullptr;
      // Players are recorded by number but reported by id. Where an id occurs twice, the lower
      // number's series stays.
      if (units && !(*units)->tierUpgradeStatistics) (*units)->tierUpgradeStatistics = Select(number);
    }
  }

 private:
  void Subscribe() override {
    On<EventOnPlayerTierUp>([this](const auto& event, const Frame& frame) { AddFirst(frame, event.player.Index()); });
  }
};

// The victory points that one team has left. They are sampled when a capture point changes its
// status, not at each charge, and also at the start and the end.
class VictoryPointsMatchStatistics final : public EventMatchStatistics {
 public:
  VictoryPointsMatchStatistics(std::uint8_t team, SimContextPtr simContext)
      : EventMatchStatistics(std::move(simContext)), _team(team) {}

  void AddTo(MatchAllStatistics& report, const Frame&) const override {
    TeamOf(report, _team).victoryPointsReductionStatistics = ToTimeSeriesStatistics();
  }

 private:
  void Subscribe() override {
    On<EventOnCapturePointStatusChanged>(
        [this](const auto&, const Frame& frame) { AddFirst(frame, GetTeamVictoryPoints(frame)); });
  }
  std::optional<std::int32_t> GetStartValue(const Frame& frame) const override { return GetTeamVictoryPoints(frame); }
  std::optional<std::int32_t> GetEndValue(const Frame& frame) const override { return GetTeamVictoryPoints(frame); }

  std::int32_t GetTeamVictoryPoints(const Frame& frame) const {
    return std::max(GetTeam(frame, _team).state.victoryPoints.ToInt(), 0);  // The last charge may overdraw them.
  }

  const std::uint8_t _team;
};

// The team points that a team's squads occupy.
class TeamTroopsPointsMatchStatistics final : public EventMatchStatistics {
 public:
  TeamTroopsPointsMatchStatistics(std::uint8_t team, SimContextPtr simContext)
      : EventMatchStatistics(std::move(simContext)), _team(team) {}

  void AddTo(MatchAllStatistics& report, const Frame&) const override {
    TeamOf(report, _team).troopLimitDynamicStatistics = ToTimeSeriesStatistics();
  }

 private:
  void Subscribe() override {
    // The event names one player, but the sample is the sum over his team, so events of players in
    // other teams are ignored.
    On<EventTeamPointsChanged>([this](const auto& event, const Frame& frame) {
      if (IsPlayerInTeam(frame, event.player, _team)) AddFirst(frame, GetCurrentTeamPoints(frame));
    });
  }
  std::optional<std::int32_t> GetStartValue(const Frame& frame) const override { return GetCurrentTeamPoints(frame); }
  // Not the last value: of two squads in the last second only one would count.
  std::optional<std::int32_t> GetEndValue(const Frame& frame) const override { return GetCurrentTeamPoints(frame); }

  // With two teammates at 12 and 7 points, the sample is 19. A player without a state is passed
  // over.
  std::int32_t GetCurrentTeamPoints(const Frame& frame) const {
    std::int32_t sum = 0;
    for (const auto player : _simContext->GetAllPlayers())
      if (const auto* const state = TryGetPlayerState(frame, player); state && IsPlayerInTeam(frame, player, _team))
        sum += state->teamPoints;
    return sum;
  }

  const std::uint8_t _team;
};

// The CaptureExtendedState of one point, as the player sees it. His own capturing counts as neutral.
class StrategicPointsOwnershipMatchStatistics final : public EventMatchStatistics {
 public:
  StrategicPointsOwnershipMatchStatistics(CapturePointId pointId, SimContextPtr simContext)
      : EventMatchStatistics(std::move(simContext)), _pointId(pointId) {}

  void AddTo(MatchAllStatistics& report, const Frame&) const override {
    report.battleStatistics->strategicPointsOwnershipStatistics.Set(_pointId, ToTimeSeriesStatistics());
  }

 private:
  void Subscribe() override {
    On<EventOnCapturePointStatusChanged>([this](const EventOnCapturePointStatusChanged& event, const Frame& frame) {
      const auto* const point = frame.Get<CapturePoint>(event.entityRef);
      if (!point) return;
      // The same choice as in ExtractMatchData: team 1 reads the first number, another team the
      // second, so that the series goes by the number that the local player sees.
      const auto id = GetPlayerTeamIdx(frame, LocalPlayer()) == 1 ? point->idForFirstPlayer : point->idForSecondPlayer;
      if (id == _pointId) AddFirst(frame, GetValue(frame, *point, frame.Get<PlayerComponent>(event.entityRef)));
    });
  }
  std::optional<std::int32_t> GetStartValue(const Frame&) const override { return 0; }
  // Repeats the last recorded state, so that the series reaches to the end of the battle.
  std::optional<std::int32_t> GetEndValue(const Frame&) const override { return LastValue(); }

  // 0 stands for two cases, a point without a holder component and one that is in the Capturing
  // state. A holder component with an unset player is passed on like one of the own team.
  std::int32_t GetValue(const Frame& frame, const CapturePoint& point, const PlayerComponent* holder) const {
    if (!holder) return 0;
    const auto state =
        GetExtendedCaptureState(point, !holder->value || ArePlayersInSameTeam(frame, holder->value, LocalPlayer()));
    return state == CaptureExtendedState::Capturing ? 0 : static_cast<std::int32_t>(state);
  }

  const CapturePointId _pointId;
};

}  // namespace

// The kinds aren't started here; the collector does that. Two teams and three points give 3 + 2 *
// 2 + 3 = 10 objects.
MatchStatisticsList ConfigureMatchStatistics(const SimContextPtr& simContext, std::uint8_t teamCount) {
  MatchStatisticsList kinds;
  const auto data = simContext->TryGetData();
  if (!data) return kinds;
  kinds.push_back(std::make_unique<SupplyDiffMatchStatistics>(simContext));
  kinds.push_back(std::make_unique<ResourcePackagesCapturedMatchStatistics>(teamCount, simContext));
  kinds.push_back(std::make_unique<TierUpgradedMatchStatistics>(simContext));
  for (std::uint8_t team = 1; team <= teamCount; ++team) {
    kinds.push_back(std::make_unique<VictoryPointsMatchStatistics>(team, simContext));
    kinds.push_back(std::make_unique<TeamTroopsPointsMatchStatistics>(team, simContext));
  }
  for (const auto pointId : simContext->GetAllStrategicPointIdsDependsOnPlayer(data->localPlayer))
    kinds.push_back(std::make_unique<StrategicPointsOwnershipMatchStatistics>(pointId, simContext));
  return kinds;
}

}  // namespace game::statistics
