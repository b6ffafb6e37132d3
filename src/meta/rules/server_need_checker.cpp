/*
 * Measures how far one occurrence moves a need, as a count and a flag telling whether to add it to
 * the progress or replace it. CheckNeed first refuses a need whose chain of sub-needs is too long,
 * then Count picks the source by the need's type: the parameter, the profile, or a MatchCounter
 * built for that one call. MatchCounter calls CheckNeed again for a sub-need, so the chain has to
 * be checked before anything is counted. Nothing is kept between calls. Deck, nation, skin and
 * rating come from the profile as it is at the time of the call, so what the caller changes in it
 * beforehand affects the count.
 */
#include "meta/rules/server_need_checker.h"

#include <algorithm>
#include <initializer_list>

#include "framework/logging/log_manager.h"
#include "meta/items/amounts.h"
#include "meta/rules/lists.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/deck.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/match/match.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/quest/need_config.h"
#include "protomodel/requests/requests.proto.h"

namespace game {
namespace {

using protomodel::cards::CardType;
using protomodel::cards::Nation;
using protomodel::quest::ConstructionType;
using protomodel::quest::DefeatReason;
using protomodel::quest::EntityType;
using protomodel::quest::NeedConfig;
using protomodel::quest::NeedType;
using Counters = protomodel::Map<std::int32_t, std::int32_t>;
using CountersByTags = protomodel::Map<std::int64_t, std::int32_t>;

// The value of entityTags that asks for no tags. It is 1 and not 0, so tag filters are compared
// with it and can't go through Passes.
constexpr std::int64_t kAnyTags = 1;
constexpr int kLongestSubNeedChain = 16;

const LoggerOf<ServerNeedChecker> s_log;

NeedType TypeOf(const NeedConfig& need) { return static_cast<NeedType>(need.needType); }

// A filter that is 0 or empty lets everything pass.
template <class T, class U>
bool Passes(const T& filter, const U& value) {
  // T() is the "not set" value, so a filter can't ask for 0 or for an empty string. The order of
  // the arguments matters: only the first one is a wildcard.
  return filter == T() || filter == value;
}

// Only the outer type decides. A WonWithCondition around TookVictoryPoints still accumulates,
// because its own count is 0 or 1.
bool ReplacesProgress(NeedType type) {
  return type == NeedType::TookVictoryPoints || type == NeedType::ResourcePointCaptured ||
         type == NeedType::StrategicPointCaptured || type == NeedType::LeagueRewardReceived ||
         type == NeedType::RatingGreaterOrEquals || type == NeedType::UnitBecameMVP;
}

bool HasSubNeed(const NeedConfig& need) {
  return TypeOf(need) == NeedType::WonWithCondition || TypeOf(need) == NeedType::MadeActionInBattle;
}

// Follows at most 16 links and reports a chain that still wants a sub-need after them. A need that
// names itself, or two that name each other, would otherwise recurse through MeetsSubNeed without
// end. Sixteen nested sub-needs are accepted if the last one is of a plain type.
bool HasEndlessSubNeeds(const NeedConfig& need, const Config& config) {
  const auto* last = &need;
  for (int length = 0; length < kLongestSubNeedChain && HasSubNeed(*last); ++length)
    last = &config.needs.Get(last->subNeedId).OrEmpty();
  return HasSubNeed(*last);
}

// A wanted reason may be a combined one: OutOfPointsOrSurrender accepts an actual OutOfPoints or
// Surrender, but not LostBuildings. NoReason as the wanted one accepts any ending.
bool EndsAsWanted(DefeatReason wanted, DefeatReason actual) {
  using enum DefeatReason;
  if (wanted == NoReason || wanted == actual) return true;
  switch (actual) {
    case OutOfPoints: return wanted == OutOfPointsOrSurrender;
    case LostBuildings: return wanted == LostBuildingsOrSurrender;
    case Surrender: return wanted == OutOfPointsOrSurrender || wanted == LostBuildingsOrSurrender;
    default: return wanted == Surrender;
  }
}

// Counts one need in a finished match.
class MatchCounter {
 public:
  MatchCounter(const NeedConfig& need, const MatchContext& match, const Profile& profile, const Config& config)
      : _need(need), _match(match), _statistics(match.statistics), _profile(profile), _config(config) {}

  // Yes-or-no conditions become 1 or 0. Sub-needs come before the battle mode check, so the mode
  // of the outer need is ignored and that of the sub-need applies, in the nested call.
  int Count() const {
    if (HasSubNeed(_need)) return MeetsSubNeed();
    if (!ServerNeedChecker::CheckBattleMode(_match.state.battleMode, _need)) return 0;
    const auto& s = _statistics;
    switch (TypeOf(_need)) {
      case NeedType::BuildingBuilt: return Buildings(s.createdBuildingAmount, s.buildingsConstructedByType);
      case NeedType::BuildingDestroyed: return Buildings(s.destroyedBuildingAmount, s.buildingsDestroyedByType);
      case NeedType::SquadCreated: return IsOwnNation() ? SquadsCreated() : 0;
      // For destroyed squads the nation filter is about the opponent, while for created ones it is
      // about the player's own selected nation.
      case NeedType::SquadDestroyed: return Passes(_need.nation, _match.state.opponentNation) ? SquadsDestroyed() : 0;
      case NeedType::SpendAmmo: return IsOwnNation() ? AmmoSpent() : 0;
      case NeedType::SpendSupply: return s.spentSupply;
      case NeedType::ChangeSpecialization: return SpecializationsChanged();
      case NeedType::CaptureResourcePack: return s.resourcePackageCapturedAmount;
      case NeedType::CoverDestroyed: return s.neutralCoverDestroyedAmount;
      case NeedType::TookVictoryPoints: return s.opponentVictoryPoints;
      case NeedType::MakeDamage: return DamageMade();
      case NeedType::ResourcePointCaptured: return s.resourcePointsCapturedAmount;
      case NeedType::StrategicPointCaptured: return s.strategicPointsCapturedAmount;
      case NeedType::RestoredHealth: return HealthRestored();
      // Both cards are required. IsInDeck rejects an empty id, so a need that leaves out cardY
      // counts 0 here, unlike WonBattle, where an empty cardX is no condition.
      case NeedType::WonWithCards: return s.won && IsInDeck(_need.cardX) && IsInDeck(_need.cardY);
      case NeedType::WonBattle: return WonBattle();
      case NeedType::RankUpMax: return s.rankMaxUpgradedUnitsAmount;
      case NeedType::FirstBloodAchieved: return IsOwnNation() && s.firstBloodAchieved;
      case NeedType::SkillActivated:
        return IsOwnNation() && Passes(_need.cardX, Deck().generalCardId) ? s.skillActivatedCount : 0;
      case NeedType::UnitBecameMVP: return UnitBecameMvp();
      case NeedType::SkinUsed: return SkinUsed();
      default: return 0;
    }
  }

 private:
  // The lookups return null when the need doesn't ask in this way, or when the match has no such entry.
  const int* ById(const Counters& counters) const {
    return _need.cardIdHashCode != 0 ? counters.Find(_need.cardIdHashCode) : nullptr;
  }
  // An entry matches when it has all the wanted tags, and it may have more: for wanted tags 6, an
  // entry with 14 matches and one with 4 doesn't. The first match in the map's order is taken, and
  // entries are not added up.
  const int* ByTags(const CountersByTags& counters) const {
    if (_need.entityTags == kAnyTags) return nullptr;
    for (const auto& [tags, count] : counters)
      if ((tags & _need.entityTags) == _need.entityTags) return &count;
    return nullptr;
  }
  // These counters are keyed by a bit for each unit type, not by the type's number: type 3 is
  // found under 1 << 2, which is 4. Type 0 gives bit -1 and so no lookup, and the upper bound
  // keeps the shift within a positive int.
  const int* ByUnitType(const Counters& counters) const {
    const int bit = static_cast<int>(_need.unitType) - 1;
    return bit >= 0 && bit < 31 ? counters.Find(1 << bit) : nullptr;
  }
  static const int* ByKey(int key, const Counters& counters) { return key != 0 ? counters.Find(key) : nullptr; }

  // The order of the list is the priority of the filters. A pointer to a stored 0 is still an
  // answer and stops the search; only null moves on to the next.
  static int FirstOf(std::initializer_list<const int*> counts, int otherwise = 0) {
    for (const auto* const count : counts)
      if (count) return *count;
    return otherwise;
  }
  int ByEntityType(int ofSquads, int ofBuildings, int otherwise) const {
    const auto type = static_cast<EntityType>(_need.entityType);
    return type == EntityType::Squad ? ofSquads : type == EntityType::Building ? ofBuildings : otherwise;
  }

  // Fortifications and those of the headquarters count together.
  int Buildings(int all, const Counters& byType) const {
    // With 2 fortifications and 3 of the headquarters, a need for either type counts 5.
    const auto type = static_cast<ConstructionType>(_need.buildingType);
    if (type == ConstructionType::NoConstructionType) return all;
    if (type != ConstructionType::Fortification && type != ConstructionType::HQFortification) return byType.Get(type);
    int count = byType.Get(ConstructionType::Fortification);
    AddWrapping(count, byType.Get(ConstructionType::HQFortification));
    return count;
  }

  // Squads are counted by the first filter that is set. The lookups below fall through to the next filter instead.
  int Squads(int all, const Counters& byId, const CountersByTags& byTags, const Counters& byType,
             const Counters& byTier) const {
    // FirstOf with a single lookup turns a missing entry into 0, so a need for one squad doesn't
    // pick up the count of a broader filter.
    if (_need.cardIdHashCode != 0) return FirstOf({ById(byId)});
    if (_need.entityTags != kAnyTags) return FirstOf({ByTags(byTags)});
    if (_need.unitType != CardType::NoCardType) return FirstOf({ByUnitType(byType)});
    return _need.tier != 0 ? byTier.Get(_need.tier) : all;
  }
  int SquadsCreated() const {
    const auto& s = _statistics;
    return Squads(s.createdUnitsAmount, s.createdUnitsById, s.createdUnitsByTags, s.createdUnitsByType,
                  s.createdUnitsByTier);
  }
  int SquadsDestroyed() const {
    const auto& s = _statistics;
    return Squads(s.killedUnitsAmount, s.killedUnitsById, s.killedUnitsByTags, s.killedUnitsByType,
                  s.killedUnitsByTier);
  }

  // A need for a card that has no entry, with no tags or unit type set, ends at ByEntityType: the
  // ammo of all units, of all buildings, or the whole amount if it names neither.
  int AmmoSpent() const {
    const auto& s = _statistics;
    return FirstOf(
        {ById(s.spentAmmoOnUnitsById), ByTags(s.spentAmmoOnUnitsByTags), ByUnitType(s.spentAmmoOnUnitsByType)},
        ByEntityType(s.spentAmmoOnUnitsAmount, s.spentAmmoOnBuildingsAmount, s.spentAmmoAmount));
  }
  // The last resort is not the total damage but the part stored under 1 or 0, as the need's flag
  // says.
  int DamageMade() const {
    const auto& s = _statistics;
    return FirstOf({ById(s.damageById), ByTags(s.damageByEntityTags), ByKey(_need.entityType, s.damageByEntityType)},
                   s.damageByInCover.Get(_need.flag ? 1 : 0));
  }
  // Without a matching filter the entity type has to be Squad or Building, or the count is 0.
  // There is no sum of both.
  int SpecializationsChanged() const {
    const auto& s = _statistics;
    return FirstOf({ByTags(s.specializedSquadsByTags), ByUnitType(s.specializedSquadsByType),
                    ByKey(_need.buildingType, s.specializedBuildingsByType)},
                   ByEntityType(s.specializedSquadsAmount, s.specializedBuildingAmount, 0));
  }
  int HealthRestored() const {
    const auto& s = _statistics;
    return FirstOf({ByUnitType(s.restoredHealthByUnitType), ByKey(_need.entityType, s.restoredHealthByEntityType)},
                   s.restoredHealthByBuildingType.Get(_need.buildingType));
  }

  bool WonBattle() const {
    // One card of the wanted type anywhere in the deck is enough; it needn't have been played.
    const auto isOfType = [&](const auto& id) { return _config.cards.Get(id).OrEmpty().type == _need.unitType; };
    return _statistics.won && IsOwnNation() && (_need.cardX.empty() || IsInDeck(_need.cardX)) &&
           (_need.unitType == CardType::NoCardType || std::ranges::any_of(Deck().cardIds, isOfType)) &&
           EndsAsWanted(static_cast<DefeatReason>(_need.defeatReason),
                        static_cast<DefeatReason>(_statistics.battleResultType)) &&
           Passes(_need.mapId, _statistics.mapId);
  }

  // The card's type, nation and rarity come from the configuration, but its tier from the match. A
  // card the configuration doesn't know counts 0, and the check for it must stay first, since the
  // others dereference it.
  bool UnitBecameMvp() const {
    const auto& units = _statistics.matchStatistics.OrEmpty().unitsStatisticsByPlayer.Get(_profile.Id()).OrEmpty();
    const auto& card = _config.cards.Get(units.MostValuableCardId);
    return card && Passes(_need.cardX, card->id) && Passes(_need.unitType, card->type) &&
           Passes(_need.nation, card->nation) && Passes(_need.rarity, card->rarity) &&
           Passes(_need.tier, units.MostValuableCardTier);
  }

  // The skin is the one the card has in the inventory now, not one recorded in the match. It is
  // compared outright and not through Passes, and the card must also be in the selected deck.
  bool SkinUsed() const {
    const auto& card = _profile.inventory.OrEmpty().cards.Get(_need.cardX);
    return card && card->skin == _need.valueString && IsInDeck(_need.cardX);
  }

  // Measures the sub-need in this same match and drops its accumulate flag, so earlier matches
  // don't help. For MadeActionInBattle a sub-need of value 3 is met by a count of 4, even in a
  // lost match. WonWithCondition needs the win as well, and leaves the comparison to the sub-need.
  bool MeetsSubNeed() const {
    const auto& subNeed = _config.needs.Get(_need.subNeedId);
    if (!subNeed) return false;
    const int value = ServerNeedChecker::CheckNeed(*subNeed, _match, _profile, _config).value;
    if (TypeOf(_need) == NeedType::MadeActionInBattle) return value >= subNeed->value;
    return _statistics.won && subNeed->CompareValue(value);
  }

  bool IsOwnNation() const { return Passes(_need.nation, _profile.SelectedNation()); }
  bool IsInDeck(std::string_view cardId) const { return !cardId.empty() && IsListed(cardId, Deck().cardIds); }
  // The selected preset of the selected nation. A missing step on the way gives an empty deck, in
  // which IsInDeck finds nothing.
  const protomodel::cards::Deck& Deck() const {
    const auto& decks = _profile.inventory.OrEmpty().deckSet.OrEmpty();
    const auto& presets = decks.byNation.Get(decks.selected).OrEmpty();
    return presets.byIndex.Get(presets.selectedIndex).OrEmpty();
  }

  // All of these refer to the caller's objects, so a counter must not outlive the call that made
  // it.
  const NeedConfig& _need;
  const MatchContext& _match;
  const protomodel::requests::MatchStatistics& _statistics;
  const Profile& _profile;
  const Config& _config;
};

// The type must match exactly, with no conversion between integers: a number of lootboxes passed
// as int32 is read as 0, because LootboxOpened asks for int64.
template <class T>
T ValueOf(const NeedParameter& parameter) {
  const auto* const value = std::get_if<T>(&parameter);
  return value ? *value : T();
}

// An id missing from the configuration counts 0. The null check has to precede the filters that
// read the card.
bool CardLevelUped(const NeedConfig& need, const std::string& cardId, const Config& config) {
  const auto& card = config.cards.Get(cardId);
  return card && Passes(need.cardX, cardId) && Passes(need.unitType, card->type) && Passes(need.nation, card->nation);
}

bool GeneralCardLevelUped(const NeedConfig& need, const std::string& generalId, const Config& config) {
  const auto& general = config.generalCards.Get(generalId);
  return general && Passes(need.cardX, generalId) && Passes(need.nation, general->nation);
}

int Count(const NeedConfig& need, const NeedParameter& parameter, const Profile& profile, const Config& config) {
  switch (TypeOf(need)) {
    case NeedType::LootboxOpened: return static_cast<int>(ValueOf<std::int64_t>(parameter));
    case NeedType::SoftMoneySpent: return ValueOf<std::int32_t>(parameter);
    case NeedType::DailyOfferBought:
    case NeedType::AdsWatched: return 1;
    case NeedType::CardLevelUped: return CardLevelUped(need, ValueOf<std::string>(parameter), config);
    case NeedType::GeneralCardLevelUped: return GeneralCardLevelUped(need, ValueOf<std::string>(parameter), config);
    case NeedType::LeagueRewardReceived: return Passes(need.valueString, ValueOf<std::string>(parameter));
    // The parameter is not used here. The profile must already hold the new rating when the
    // occurrence is sent.
    case NeedType::RatingGreaterOrEquals: return ServerNeedChecker::CheckProfileNeed(need, profile);
    default: {
      const auto* const match = std::get_if<MatchContext>(&parameter);
      return match ? MatchCounter(need, *match, profile, config).Count() : 0;
    }
  }
}

}  // namespace

NeedCount ServerNeedChecker::CheckNeed(const NeedConfig& need, const NeedParameter& parameter, const Profile& profile,
                                       const Config& config) {
  if (HasEndlessSubNeeds(need, config)) {
    // The empty result is 0 with accumulate set, so adding it leaves the step's progress as it
    // was.
    s_log.Error("The sub-needs of {0} never end", need.id);
    return {};
  }
  return {Count(need, parameter, profile, config), !ReplacesProgress(TypeOf(need))};
}

int ServerNeedChecker::CheckProfileNeed(const NeedConfig& need, const Profile& profile) {
  switch (TypeOf(need)) {
    case NeedType::RatingGreaterOrEquals:
      return need.nation == Nation::NoNation ? profile.RatingTotalCurrent() : profile.rating.Get(need.nation);
    case NeedType::LeagueRewardReceived:
      // A need that names no reward counts 0 here, whereas the same need passes for any reward
      // when one is received, in Count.
      return !need.valueString.empty() && IsListed(need.valueString, profile.leagues.OrEmpty().collectedRatingRewards);
    default: return 0;
  }
}

bool ServerNeedChecker::CheckBattleMode(protomodel::requests::BattleMode battleMode, const NeedConfig& need) {
  // The match's mode is deliberately the filter here. Swapping the arguments would let needs
  // without a mode count in matches of every mode.
  return Passes(battleMode, need.battleMode);
}

}  // namespace game
