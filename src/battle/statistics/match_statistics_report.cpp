// The part of MatchDataUtils that writes the statistics report.
#include <algorithm>
#include <map>
#include <string>
#include <vector>

#include "battle/contracts/battle_mode_provider.h"
#include "battle/statistics/hashcode_cachers.h"
#include "battle/statistics/match_data_utils.h"
#include "battle/statistics/most_valuable_card_calculator.h"
#include "framework/logging/log_manager.h"
#include "platform/core/text.h"
#include "platform/lockstep/frame.h"
#include "platform/lockstep/math/floating.h"
#include "protomodel/match/match.proto.h"
#include "simulation/model/map.h"
#include "simulation/model/runtime_config.h"
#include "simulation/squads/recruit_config.h"

namespace game::statistics {
namespace {

using namespace simulation;
using protomodel::match::MatchAllStatistics;
using protomodel::match::MatchUnitsStatistics;
using protomodel::match::PlayerMatchStatisticsType;
using protomodel::requests::MatchStatistics;
using Participant = MatchData::WrappedPlayerData;

const LoggerOf<MatchDataUtils> s_log;

// The overloads let one template take dictionaries of whole and of FP values. WholePart drops a
// fraction, and Exact keeps it.
std::int32_t WholePart(std::int32_t value) { return value; }
std::int32_t WholePart(FP value) { return value.ToInt(); }
double Exact(std::int32_t value) { return value; }
double Exact(FP value) { return ToDouble(value); }

void CopyCounters(const PlayerStatistics& own, MatchStatistics& report) {
  report.createdUnitsAmount = own.squadsCreatedAmount;
  report.killedUnitsAmount = own.killedSquadsAmount;
  report.spentSupply = own.supplySpend.total;
  report.resourcePackageCapturedAmount = own.resourcePackageCapturedAmount;
  report.neutralCoverDestroyedAmount = own.neutralCoverDestroyedAmount;
  report.resourcePointsCapturedAmount = own.resourcePointsCapturedAmount;
  report.strategicPointsCapturedAmount = own.strategicPointsCapturedAmount;
  report.rankMaxUpgradedUnitsAmount = own.rankMaxUpgradedUnitsAmount;
  report.specializedBuildingAmount = own.specializedBuildingAmount;
  report.destroyedBuildingAmount = own.buildingsDestroyed;
  report.createdBuildingAmount = own.buildingsConstructed;
  report.firstBloodAchieved = own.firstBloodAchieved;
  report.skillActivatedCount = own.skillActivatedCount;
}

void CopyDictionaries(const Frame& frame, const PlayerStatistics& own, MatchStatistics& report) {
  // The statistics hold references to dictionaries that lie in the frame, so each is resolved and
  // copied entry by entry into the report. The lambda is generic because the types may differ from
  // map to map; an FP value of 12.75 arrives as 12.
  const auto copy = [&frame](auto& map, auto dictionary) {
    for (const auto [key, value] : frame.Resolve(dictionary)) map.Set(key, WholePart(value));
  };
  copy(report.createdUnitsById, own.createdUnitsById);
  copy(report.createdUnitsByTags, own.createdUnitsByTags);
  copy(report.createdUnitsByTier, own.createdUnitsByTier);
  copy(report.createdUnitsByType, own.unitsBuiltByType);
  copy(report.buildingsConstructedByType, own.buildingsConstructedByType);
  copy(report.buildingsDestroyedByType, own.buildingsDestroyedByType);
  copy(report.ownBuildingsDestroyedByType, own.ownBuildingsDestroyedByType);
  // What the statistics call squads, the report calls units.
  copy(report.killedUnitsById, own.killedSquadsById);
  copy(report.killedUnitsByTier, own.killedSquadsByTier);
  copy(report.killedUnitsByTags, own.killedSquadsByTags);
  copy(report.killedUnitsByType, own.killedSquadsByType);
  copy(report.specializedBuildingsByType, own.specializedBuildingsByType);
  copy(report.restoredHealthByEntityType, own.restoredHealthByEntityType);
  copy(report.restoredHealthByUnitType, own.restoredHealthByUnitType);
  copy(report.restoredHealthByBuildingType, own.restoredHealthByBuildingType);
  copy(report.damageByEntityType, own.damageByEntityType);
  copy(report.damageById, own.damageById);
  copy(report.damageByEntityTags, own.damageByEntityTags);
  copy(report.damageByInCover, own.damageByInCover);
}

// The supply that each squad of the participant's nation costs, by its card's hash.
std::map<std::int32_t, std::int32_t> ListPrices(const Frame& frame, const RuntimePlayer& player) {
  // Without a recruiter config the list stays empty, and no card of the participant gets an
  // efficiency.
  std::map<std::int32_t, std::int32_t> prices;
  if (const auto* const recruiter = frame.Find(player.recruiterConfig))
    for (const auto reference : recruiter->info.squads) {
      const auto* const squad = frame.Find(reference);
      // try_emplace keeps the price that was listed first; a second squad of the same card is
      // logged and ignored.
      if (squad && !prices.try_emplace(squad->info.idHashcode, squad->info.price.supply).second)
        s_log.Error("{0} lists two squads of the card {1}", recruiter->Path(), squad->info.idHashcode.value);
    }
  return prices;
}

// Builds the statistics of one participant's cards. Write is called on a temporary, since it moves
// the result out, and its order matters: the efficiencies must be in _units before the most
// valuable card is chosen, and the tier is looked up by that card's id. The writer holds
// references, so the frame, the participant and the cacher must outlive it.
class UnitsStatisticsWriter {
 public:
  UnitsStatisticsWriter(const Frame& frame, const Participant& participant, BaseHashCodeToStringCacher& cardIds)
      : _frame(frame), _player(participant.playerData), _statistics(participant.playerStatistics), _cardIds(cardIds) {}

  MatchUnitsStatistics Write() && {
    using enum PlayerMatchStatisticsType;
    AddAll(SquadsCreated, _statistics.createdUnitsById);
    AddAll(SquadsLost, _statistics.lostSquadsById);
    AddAll(DamageMade, _statistics.damageById);
    AddAll(DamageAbsorb, _statistics.blockDamageById);
    AddAll(DamageReceived, _statistics.receivedDamageById);
    AddAll(HealthRecovered, _statistics.restoredHealthById);
    AddEfficiencyStatistics();
    _units.MostValuableCardId = FindMostValuableCard();
    _units.MostValuableCardTier = MatchDataUtils::GetMVPUnitTier(_units.MostValuableCardId, _frame, _statistics);
    return std::move(_units);
  }

 private:
  // A hash without an id is dropped without a log entry here. The card's entry is made with its
  // first value, so a card is listed as soon as one statistic names it.
  void Add(PlayerMatchStatisticsType type, std::int32_t cardHash, double value) {
    if (const auto id = _cardIds.TryGetStringByHashCode(cardHash))
      _units.statisticsByCardId[*id].Set().statistics[type].Set().value = value;
  }

  template <class Value>
  void AddAll(PlayerMatchStatisticsType type, DictionaryRef<std::int32_t, Value> byCard) {
    for (const auto [hash, value] : _frame.Resolve(byCard)) Add(type, hash, Exact(value));
  }

  // The worth of a card's damage, for each supply that was spent on the card.
  void AddEfficiencyStatistics() {
    // Not const, because prices[hash] adds a 0 for a card that has no price.
    auto prices = ListPrices(_frame, _player);
    const auto created = _frame.Resolve(_statistics.createdUnitsById);
    for (const auto [hash, efficiency] : _frame.Resolve(_statistics.unitEfficiencyById)) {
      const auto* const count = created.Find(hash);
      // A card that wasn't created, or has no price, has cost nothing and is left out, which also
      // avoids a division by zero. The product is taken in 64 bits. Dividing the raw number keeps
      // the fraction: at a price of 40 and 5 squads, 200 was spent, and an efficiency of 500 gives
      // 2.5.
      if (const auto spent = count ? std::int64_t{prices[hash]} * *count : 0; spent != 0)
        Add(PlayerMatchStatisticsType::Efficiency, hash, ToDouble(FP::FromRaw(efficiency.raw / spent)));
    }
  }

  std::string FindMostValuableCard() const {
    std::vector<MostValuableCardCalculator::Efficiency> efficiencies;
    // Reads what AddEfficiencyStatistics wrote. A card without an efficiency goes in with the
    // default value rather than being skipped.
    for (const auto& [id, card] : _units.statisticsByCardId)
      efficiencies.push_back({id, card->statistics.Get(PlayerMatchStatisticsType::Efficiency).OrEmpty().value});
    std::vector<MostValuableCardCalculator::Damage> damages;
    for (const auto [hash, damage] : _frame.Resolve(_statistics.damageById))
      damages.push_back({_cardIds.TryGetStringByHashCode(hash).value_or(""), damage});
    return MostValuableCardCalculator::GetMostValuableCardId(efficiencies, damages);
  }

  const Frame& _frame;
  const RuntimePlayer& _player;
  const PlayerStatistics& _statistics;
  BaseHashCodeToStringCacher& _cardIds;
  MatchUnitsStatistics _units;
};

void CalculatePlayerMatchStatistics(MatchAllStatistics& all, const Frame& frame, const Participant& participant,
                                    BaseHashCodeToStringCacher& cardIds) {
  const auto& player = participant.playerData;
  // The supply is cut to a whole number per participant before it is added: two with 10.6 each add
  // 20, not 21. A team that isn't listed is passed over.
  if (auto* const team = all.teamsStatistics.Find(std::to_string(player.team)))
    (*team)->totalSupply += WholePart(participant.playerStatistics.supplyCollected);
  // The first participant with an id keeps his entry. By now the supply of the second one has been
  // added to his team as well.
  if (all.unitsStatisticsByPlayer.Find(player.id)) return s_log.Error("Two participants have the id {0}", player.id);
  all.unitsStatisticsByPlayer.Set(player.id, UnitsStatisticsWriter(frame, participant, cardIds).Write());
}

}  // namespace

MatchStatistics MatchDataUtils::CreatePlayerMatchStatistics(const Frame& frame, PlayerRef localPlayer,
                                                            const MatchData& data, const Sources& sources) {
  // FillPlayerDataByTeam leaves out a player without a RuntimePlayer. If that is the local one,
  // the exception below ends in ExtractMatchData's CallSafely, and the result goes on without this
  // report.
  const auto own = std::ranges::find(data.playerTeamData, localPlayer, &Participant::player);
  if (own == data.playerTeamData.end()) throw KeyNotFoundException("The local player has no statistics.");
  const auto& config = frame.Setup<RuntimeConfig>();

  MatchStatistics report;
  report.isTutorial = config.isTutorial;
  report.mapId = frame.Find(config.Map)->scene;
  CopyCounters(own->playerStatistics, report);
  CopyDictionaries(frame, own->playerStatistics, report);

  auto& all = report.matchStatistics.Set();
  // The kinds that are called at the end write into battleStatistics and the teams' entries
  // without creating them, so both have to exist first.
  all.battleStatistics.Set();
  // Teams count from 1: a TeamCount of 2 gives the keys "1" and "2".
  for (int team = 1; team <= sources.battleModeProvider.TeamCount(); ++team)
    all.teamsStatistics[std::to_string(team)].Set();
  for (const auto* const team : {&data.playerTeamData, &data.enemyTeamData})
    for (const auto& participant : *team) CalculatePlayerMatchStatistics(all, frame, participant, sources.cardIds);
  // Comes last, since TierUpgradedMatchStatistics finds the participants' entries by id and passes
  // over those that aren't there.
  for (const auto& kind : sources.timeSeries) kind->AddTo(all, frame);
  return report;
}

std::int32_t MatchDataUtils::GetMVPUnitTier(std::string_view cardId, const Frame& frame,
                                            const PlayerStatistics& playerStatistics) {
  if (IsBlank(cardId)) return 0;
  const auto configs = frame.Resolve(playerStatistics.recruitConfigsByMetaHashcode);
  // The configs are keyed by the hash of the card's id, so the id that came from the cacher is
  // hashed back.
  if (const auto* const config = configs.Find(IdHash(cardId))) return frame.Find(*config)->info.tier;

  // Collected for the log entry alone, to show which cards could have been found.
  std::vector<std::string> hashes;
  for (const auto [hash, config] : configs) hashes.push_back(std::to_string(hash));
  s_log.Error("[GetMVPUnitTier] failed to get tier for card: {0} hash: {1}. Recruit configs count: {2} hashes: {3}",
              cardId, IdHash(cardId), hashes.size(), Join(hashes, ", "));
  return 0;
}

}  // namespace game::statistics
