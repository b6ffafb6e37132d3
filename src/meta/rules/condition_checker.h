// The checker of the conditions that a player has to meet for an offer, event, popup, poll or fund.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "meta/rules/messages.h"
#include "protomodel/common/battlepassState.proto.h"
#include "protomodel/common/common.proto.h"
#include "protomodel/common/triggers.proto.h"

namespace protomodel::battlepass {
struct BattlePass;
}

namespace game {

using protomodel::common::TriggerParameters;
using protomodel::common::TriggerType;

// A condition that is absent holds, and so does an empty list of conditions. Ranges include both ends.
class ConditionChecker {
 public:
  template <class T>
  using Condition = protomodel::Part<T>;
  template <class T>
  using Conditions = std::vector<protomodel::Part<T>>;

  static bool SuiteConditions(const protomodel::common::ConditionsConfig& conditions, std::int64_t now,
                              const Profile& profile, const Config& config);

  // Time. A start or end of -1 is open.
  static bool SuiteLifeTimeRange(const Condition<protomodel::common::LifeTimeConditionConfig>& condition,
                                 std::int64_t now);
  static bool SuiteLifeTimeRange(std::int64_t startTime, std::int64_t endTime, std::int64_t now);
  static bool SuiteRegistrationTimeRange(const Condition<protomodel::common::TimeCondition>& condition,
                                         const protomodel::player::Info& info);
  static bool SuiteLastLogicConditions(const Conditions<protomodel::common::LastLoginCondition>& conditions,
                                       const Profile& profile, std::int64_t now);

  // Progress. The highest league always binds, also when it is 0.
  static bool SuiteLeagueCondition(const Conditions<protomodel::common::LeagueCondition>& conditions,
                                   const Profile& profile);
  static bool SuiteLeagueRange(const Condition<protomodel::common::LeagueRangeConditionConfig>& condition,
                               const Profile& profile, const Config& config);
  static bool SuiteLeagueRange(int min, int max, const Profile& profile, const Config& config);
  static bool SuiteNationLevels(const Conditions<protomodel::common::NationCondition>& conditions,
                                const Profile& profile);
  static bool SuiteCardLevels(const Conditions<protomodel::common::CardCondition>& conditions, const Profile& profile);
  static bool SuiteBattlePassState(protomodel::battlepassState::BattlePassState state,
                                   const protomodel::battlepass::BattlePass& battlePass, const Config& config);

  // Money. A bound of 0 or less on purchases is off.
  static bool SuiteCurrenciesRange(const Conditions<protomodel::common::CurrencyCondition>& conditions,
                                   const Profile& profile);
  static bool SuitePurchasesPriceRange(const Condition<protomodel::common::PurchasesConditionConfig>& condition,
                                       const protomodel::player::GameInfo& gameInfo);
  static bool SuitePurchasesPriceRange(double min, double max, const protomodel::player::GameInfo& gameInfo);
  static bool SuitePurchasesPriceRangeLast30Days(
      const Condition<protomodel::common::PurchasesConditionConfig>& condition,
      const protomodel::player::GameInfo& gameInfo);

  // A malformed expression, and a region that contains itself, are logged and don't hold.
  static bool SuiteCountryExpression(std::string_view countryExpression, const Profile& profile, const Config& config);

  // Whether a raised trigger is the configured one. Without configured parameters it never is.
  static bool SuitableTrigger(TriggerType trigger, TriggerType configured, const TriggerParameters& triggerParams,
                              const protomodel::Part<TriggerParameters>& configParams);
  static bool SuitableTriggerParams(TriggerType trigger, const TriggerParameters& triggerParams,
                                    const protomodel::Part<TriggerParameters>& configParams);
};

// The four values of a trigger's parameters. The alternatives that aren't set read as 0 and as the empty text.
struct TriggerValues {
  explicit TriggerValues(const TriggerParameters& parameters);
  bool operator==(const TriggerValues&) const = default;

  int FirstNumber;
  protomodel::String FirstWord;
  int SecondNumber;
  protomodel::String SecondWord;
};

}  // namespace game
