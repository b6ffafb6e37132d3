/*
 * Decides whether a player meets configured conditions, and whether a raised trigger is the
 * configured one. SuiteConditions runs its checks in order and stops at the first that fails; each
 * can also be called alone, and none changes the profile. Country expressions go through Matches,
 * which calls itself for the regions they name and whose exceptions end in SuiteCountryExpression.
 * Triggers take their own path: their parameters are flattened into TriggerValues and compared by
 * rules that depend on the kind of trigger.
 */
#include "meta/rules/condition_checker.h"

#include <algorithm>
#include <cmath>

#include "framework/logging/log_manager.h"
#include "framework/utils/bool_expression.h"
#include "meta/rules/battle_pass_ops.h"
#include "meta/rules/lists.h"
#include "platform/core/errors.h"
#include "platform/core/text.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"

namespace game {
namespace {

using namespace protomodel::common;
using protomodel::InCalendar;
using protomodel::kDay;
using protomodel::kMinute;
using protomodel::player::GameInfo;

const LoggerOf<ConditionChecker> s_log;

// No bound is open here: a range from 0 to 0 lets only 0 through, and one whose min exceeds its
// max lets nothing through.
bool IsWithin(auto value, auto min, auto max) { return min <= value && value <= max; }

// Each bound is switched off on its own: with min 30 and max 0, a sum of 30 or any larger one
// passes.
bool IsWithinPrices(double sum, double min, double max) { return (min <= 0 || sum >= min) && (max <= 0 || sum <= max); }

// `regions` are those whose expressions are being evaluated.
bool Matches(std::string_view expression, std::string_view country, const Config& config,
             std::vector<std::string>& regions) {
  // A region without an expression thus covers every country.
  if (IsBlank(expression)) return true;
  return BoolExpressionEvaluator::Evaluate(expression, country, [&](std::string_view literal, std::string_view) {
    // Only the literal is lowered, so the country and the keys of the regions have to be in lower
    // case already.
    const auto name = ToLower(literal);
    if (name == country) return true;
    const auto& region = config.regions.Get(name);
    // Any other country ends up here, such as FR for a player from de, so an unknown name is
    // simply false and not an error.
    if (!region) return false;
    // The list holds the path from the outermost region to this one. For US|maze inside maze, the
    // second maze is already on it; without the throw the recursion wouldn't end.
    if (!AddOnce(name, regions)) throw FormatException(Format("The region {0} contains itself.", name));
    const bool isInRegion = Matches(region->countryExpression, country, config, regions);
    // Takes the region off the path again, so that an expression may name it twice side by side,
    // as in EU&!FR&eu.
    regions.pop_back();
    return isInRegion;
  });
}

template <class T>
T ValueOf(const auto& alternatives) {
  // Gives null when the variant holds another alternative, which then reads as T().
  const auto* const value = std::get_if<T>(&alternatives);
  return value ? *value : T();
}

}  // namespace

// Splitting each parameter into a number and a word lets the default comparison treat an unset
// parameter and a number 0 as equal.
TriggerValues::TriggerValues(const TriggerParameters& parameters)
    : FirstNumber(ValueOf<int>(parameters.first)),
      FirstWord(ValueOf<protomodel::String>(parameters.first)),
      SecondNumber(ValueOf<int>(parameters.second)),
      SecondWord(ValueOf<protomodel::String>(parameters.second)) {}

// The offerSkinConditions of the same config aren't looked at here; a caller who needs them has to
// check them as well.
bool ConditionChecker::SuiteConditions(const ConditionsConfig& conditions, std::int64_t now, const Profile& profile,
                                       const Config& config) {
  const auto& gameInfo = profile.gameInfo.OrEmpty();
  return SuiteLeagueCondition(conditions.ratings, profile) &&
         SuiteCountryExpression(conditions.countryExpression, profile, config) &&
         SuiteLifeTimeRange(conditions.lifeTime, now) && SuiteLeagueRange(conditions.leagueRange, profile, config) &&
         SuiteNationLevels(conditions.nationLevels, profile) && SuiteCardLevels(conditions.cardLevels, profile) &&
         SuiteCurrenciesRange(conditions.currencies, profile) &&
         SuitePurchasesPriceRange(conditions.purchasesRange, gameInfo) &&
         SuitePurchasesPriceRangeLast30Days(conditions.purchasesRangeLast30Days, gameInfo) &&
         SuiteRegistrationTimeRange(conditions.registrationTime, profile.info.OrEmpty()) &&
         SuiteLastLogicConditions(conditions.lastLoginConditions, profile, now) &&
         SuiteBattlePassState(conditions.battlePassState, profile.battlePass.OrEmpty(), config);
}

bool ConditionChecker::SuiteLifeTimeRange(const Condition<LifeTimeConditionConfig>& condition, std::int64_t now) {
  if (!condition) return true;
  if (!SuiteLifeTimeRange(condition->startTime, condition->endTime, now)) return false;
  // Without a start, a period and a duration the outer range alone decides. Asking for a period of
  // at least 1 also keeps the remainder below from dividing by zero.
  const bool repeats = condition->startTime != -1 && condition->periodDays >= 1 && condition->durationMin >= 1;
  // The remainder is the time since the latest repetition began. With a start of 0, 7 days and 60
  // minutes, the condition holds at 7 days and 60 minutes and fails just after.
  return !repeats ||
         (now - InCalendar(condition->startTime)) % (condition->periodDays * kDay) <= condition->durationMin * kMinute;
}

bool ConditionChecker::SuiteLifeTimeRange(std::int64_t startTime, std::int64_t endTime, std::int64_t now) {
  return (startTime == -1 || now >= startTime) && (endTime == -1 || now <= endTime);
}

bool ConditionChecker::SuiteRegistrationTimeRange(const Condition<TimeCondition>& condition,
                                                  const protomodel::player::Info& info) {
  // Unlike the ends of a life time, these bounds bind as they are written, and -1 has no special
  // meaning.
  return !condition || IsWithin(info.created, condition->timeMin, condition->timeMax);
}

bool ConditionChecker::SuiteLastLogicConditions(const Conditions<LastLoginCondition>& conditions,
                                                const Profile& profile, std::int64_t now) {
  // The cast comes before the division, so that parts of a day are kept.
  auto days = static_cast<double>(now - InCalendar(profile.GetPreviousSession())) / kDay;
  // Snaps to a whole day within 0.001 of a day, about 86 seconds. Half a minute short of 3 days
  // counts as 3 and fits a range from 3 to 3; two hours more than 3 days doesn't.
  if (const auto whole = std::nearbyint(days); std::abs(days - whole) <= 0.001) days = whole;
  return std::ranges::all_of(conditions, [&](const auto& range) { return IsWithin(days, range->min, range->max); });
}

bool ConditionChecker::SuiteLeagueCondition(const Conditions<LeagueCondition>& conditions, const Profile& profile) {
  return std::ranges::all_of(conditions, [&](const auto& range) {
    // A range without a nation is about the total rating, such as 70 + 50 = 120.
    const bool isTotal = range->nation == protomodel::cards::Nation::NoNation;
    return IsWithin(isTotal ? profile.RatingTotalCurrent() : profile.rating.Get(range->nation), range->ratingMin,
                    range->ratingMax);
  });
}

bool ConditionChecker::SuiteLeagueRange(const Condition<LeagueRangeConditionConfig>& condition, const Profile& profile,
                                        const Config& config) {
  return !condition || SuiteLeagueRange(condition->min, condition->max, profile, config);
}

bool ConditionChecker::SuiteLeagueRange(int min, int max, const Profile& profile, const Config& config) {
  const int league = profile.LeagueIdx(config);
  return (min <= 0 || league >= min) && league <= max;
}

bool ConditionChecker::SuiteNationLevels(const Conditions<NationCondition>& conditions, const Profile& profile) {
  return std::ranges::all_of(conditions, [&](const auto& range) {
    return IsWithin(profile.LevelByNation(range->nation), range->requiredLevelMin, range->requiredLevelMax);
  });
}

bool ConditionChecker::SuiteCardLevels(const Conditions<CardCondition>& conditions, const Profile& profile) {
  const auto& inventory = profile.inventory.OrEmpty();
  return std::ranges::all_of(conditions, [&](const auto& range) {
    // The id may be that of a general or a card, and a general goes first. A card that the player
    // lacks has level 0, so it passes only if the range includes 0.
    const auto& general = inventory.generals.Get(range->id);
    const int level = general ? general->level : inventory.cards.Get(range->id).OrEmpty().level;
    return IsWithin(level, range->requiredLevelMin, range->requiredLevelMax);
  });
}

bool ConditionChecker::SuiteBattlePassState(protomodel::battlepassState::BattlePassState state,
                                            const protomodel::battlepass::BattlePass& battlePass,
                                            const Config& config) {
  using State = protomodel::battlepassState::BattlePassState;
  // The state binds only while the player's pass is active. This check isn't given the time that
  // the other checks get, so that time should agree with the clock.
  if (state == State::None || !BattlePassOps::IsActive(config, battlePass.id)) return true;
  return state == (battlePass.purchased ? State::Purchased : State::Free);
}

bool ConditionChecker::SuiteCurrenciesRange(const Conditions<CurrencyCondition>& conditions, const Profile& profile) {
  return std::ranges::all_of(conditions, [&](const auto& range) {
    return IsWithin(profile.GetCurrencyAmount(range->currencyId), range->amountMin, range->amountMax);
  });
}

bool ConditionChecker::SuitePurchasesPriceRange(const Condition<PurchasesConditionConfig>& condition,
                                                const GameInfo& gameInfo) {
  // An absent condition reads as bounds of 0, which are both off, so it holds.
  return SuitePurchasesPriceRange(condition.OrEmpty().min, condition.OrEmpty().max, gameInfo);
}

bool ConditionChecker::SuitePurchasesPriceRange(double min, double max, const GameInfo& gameInfo) {
  return IsWithinPrices(gameInfo.priceOfPurchases, min, max);
}

bool ConditionChecker::SuitePurchasesPriceRangeLast30Days(const Condition<PurchasesConditionConfig>& condition,
                                                          const GameInfo& gameInfo) {
  double sum = 0;
  // Sums whatever is listed; the age of a purchase isn't checked here.
  for (const auto& purchase : gameInfo.purchasesLast30Days) sum += purchase->price;
  return IsWithinPrices(sum, condition.OrEmpty().min, condition.OrEmpty().max);
}

bool ConditionChecker::SuiteCountryExpression(std::string_view countryExpression, const Profile& profile,
                                              const Config& config) {
  if (IsBlank(countryExpression)) return true;
  const auto& country = profile.info.OrEmpty().country;
  // A player without a country fails every expression, even a negated one like !FR.
  if (IsBlank(country)) return false;
  // An exception leaves the whole evaluation, so a region that contains itself makes !maze false
  // too, instead of being negated to true.
  try {
    std::vector<std::string> regions;
    return Matches(countryExpression, country, config, regions);
  } catch (const Exception&) {
    s_log.Error("ConditionsTools.SuiteCountryExpression: {0}", std::current_exception());
    return false;
  }
}

bool ConditionChecker::SuitableTrigger(TriggerType trigger, TriggerType configured,
                                       const TriggerParameters& triggerParams,
                                       const protomodel::Part<TriggerParameters>& configParams) {
  // Two triggers that are both NoneTrigger don't match.
  return configured != TriggerType::NoneTrigger && configured == trigger &&
         SuitableTriggerParams(trigger, triggerParams, configParams);
}

bool ConditionChecker::SuitableTriggerParams(TriggerType trigger, const TriggerParameters& triggerParams,
                                             const protomodel::Part<TriggerParameters>& configParams) {
  if (!configParams) return false;
  // Not const, because the streak of a battle may be lowered below.
  TriggerValues raised(triggerParams);
  const TriggerValues wanted(*configParams);
  switch (trigger) {
    case TriggerType::OnUnitTrained:
    case TriggerType::OnNationLvlUped:
    case TriggerType::OnNewGeneralLvlUped:
      // An empty configured word accepts any unit, nation or general. The number has to be exact,
      // and the other two values are ignored.
      return (wanted.FirstWord.empty() || EqualIgnoringCase(raised.FirstWord, wanted.FirstWord)) &&
             raised.SecondNumber == wanted.SecondNumber;
    case TriggerType::OnBattleEnd:  // A longer streak than the configured one will do.
      // With 3 configured, a streak of 5 is lowered to 3 and matches, while 2 stays 2 and fails.
      // The other values still have to be equal.
      raised.SecondNumber = std::min(raised.SecondNumber, wanted.SecondNumber);
      return raised == wanted;
    // Here case matters, and an empty configured word matches only an empty one.
    default: return raised == wanted;
  }
}

}  // namespace game
