/*
 * Answers questions about growth funds by joining two sources: the configuration, which holds the
 * steps and their rewards, and the profile, which holds the player's progress and what has been
 * collected. The first provider finds funds, their next target and whether they are locked. The
 * second turns reward texts into items and builds on the first for lookups by nation. Neither
 * caches anything from the server, so each call sees the current configuration and profile.
 */
#include "features/growth_funds/providers/growth_fund_provider.h"

#include <algorithm>
#include <functional>

#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/logging/log_manager.h"
#include "framework/storage/player_prefs_wrap.h"
#include "meta/items/item_parser.h"
#include "meta/rules/card_collection.h"
#include "meta/rules/condition_checker.h"
#include "meta/rules/league_ops.h"
#include "meta/rules/lists.h"
#include "meta/server/meta_server.h"
#include "platform/core/container.h"
#include "platform/storage/player_keys.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"

namespace game::growth_funds {
namespace {

using protomodel::growthfund::GrowthFund;
using protomodel::growthfund::GrowthFundConfig;
using protomodel::growthfund::GrowthFundReward;

constexpr auto kSkillWindowCheckpoint = "show_skill_window";

// Declared ahead so that the loggers can be tagged with the classes before these are defined.
class GrowthFundProvider;
class GrowthFundRewardsProvider;
const LoggerOf<GrowthFundProvider> s_log;
const LoggerOf<GrowthFundRewardsProvider> s_rewardsLog;

std::string GetFeatureNameForFundType(GrowthFundType type) {
  switch (type) {
    case GrowthFundType::Mastery: return FeatureNames::featureGrowthFundMasteryEnabled;
    case GrowthFundType::Skill: return FeatureNames::featureGrowthFundSkillsEnabled;
    case GrowthFundType::Nation: return FeatureNames::featureGrowthFundNationsEnabled;
    default: return "";
  }
}

// Either field is null when the fund is unknown.
template <class Log>
OwnedFund FindFund(const std::string& id, const Log& log) {
  // Only a missing configuration is logged here. A missing state is left to the caller, since some
  // treat it as an error, some as a warning, and others need only the configuration.
  const auto config = MetaServer::Config()->growthFunds.Get(id).Hold();
  if (!config) {
    log.Error("Growth fund config not found for id: {0}", id);
    return {};
  }
  return {config, MetaServer::Profile()->growthFunds.Get(id).Hold()};
}

// The step that comes next, or null when all are reached.
const GrowthFundReward* FindNextStep(const OwnedFund& fund) {
  // Both fields of the fund must be set. The steps may come in any order, as the lowest one above
  // the progress is searched for. With steps at 100, 200 and 300, a progress of 200 gives the one
  // at 300, and 300 gives null. The pointer leads into the configuration, so the fund must be kept
  // while it is used.
  const GrowthFundReward* next = nullptr;
  for (const auto& [key, step] : fund.config->rewards)
    if (step->points > fund.state->progress && (!next || step->points < next->points)) next = &*step;
  return next;
}

bool IsRatingLocked(const GrowthFundConfig& config) {
  // A fund without a rating condition is never locked by rating.
  return config.ratingCondition &&
         !ConditionChecker::SuiteLeagueCondition({config.ratingCondition}, *MetaServer::Profile());
}

// Any unit of the nation opens its fund, whatever the nation's level. A nation that is switched off has no page for it.
bool IsNationLevelLocked(const GrowthFundConfig& fundConfig) {
  if (!fundConfig.nationLevelCondition) return false;
  const auto profile = MetaServer::Profile();
  const auto config = MetaServer::Config();
  // Comes before the look at the inventory, so a disabled nation stays locked even for a player
  // who owns its units.
  if (!IsListed(fundConfig.nationLevelCondition->nation, config->common.OrEmpty().nationsEnabled)) return true;
  // Cards the configuration doesn't know are passed over, and buildings don't count as units. With
  // an empty inventory the fund is locked.
  return std::ranges::none_of(profile->inventory.OrEmpty().cards, [&](const auto& entry) {
    const auto card = config->cards.Get(entry.first).Hold();
    return card && !CardCollection::IsBuilding(*card) && card->nation == fundConfig.nationLevelCondition->nation;
  });
}

bool IsSkillTypeLockedByTutorial() {
  const auto profile = MetaServer::Profile();
  return !IsListed(kSkillWindowCheckpoint, profile->clientInfo.OrEmpty().passedTutorialCheckpoints);
}

// A player who has raised a mastery already, on another device for example, needs no introduction.
bool IsMasteryPopupLocked(const GrowthFundConfig& config) {
  const auto profile = MetaServer::Profile();
  // Locked only while all of these hold, so any one opens the fund: no such condition in its
  // configuration, either of the two stored marks, or a single card with a mastery level of 1 or
  // more.
  return config.masteryPopUpShowedCondition && !PlayerPrefsWrapBool(KeyOfPlayer("OnboardedToMastery"), false) &&
         !PlayerPrefsWrapBool(KeyOfPlayer("UIMasteryPopupShown"), false) &&
         std::ranges::none_of(profile->inventory.OrEmpty().cards,
                              [](const auto& card) { return card.second->masteryLevel > 0; });
}

bool IsConfigLocked(const GrowthFundConfig& config, GrowthFundType type) {
  // The rating applies to every kind and is checked first. Kinds without a case below have no
  // other lock.
  if (IsRatingLocked(config)) return true;
  switch (type) {
    case GrowthFundType::Nation: return IsNationLevelLocked(config);
    case GrowthFundType::Skill: return IsSkillTypeLockedByTutorial();
    case GrowthFundType::Mastery: return IsMasteryPopupLocked(config);
    default: return false;
  }
}

class GrowthFundProvider final : public Implements<IGrowthFundProvider> {
 public:
  explicit GrowthFundProvider(std::shared_ptr<IFeatureFlags> featureFlags) : _featureFlags(std::move(featureFlags)) {}

  std::vector<OwnedFund> GetGrowthFundsByType(GrowthFundType type) override {
    return FindFunds([type](const auto& config) { return config.type == type; },
                     "Growth fund configs not found for type: {0}", type);
  }
  std::vector<OwnedFund> GetGrowthFundsByNation(Nation nation) override {
    return FindFunds(
        [nation](const auto& config) {
          return config.nationLevelCondition && config.nationLevelCondition->nation == nation;
        },
        "Growth fund configs not found for nation: {0}", nation);
  }
  std::optional<OwnedFund> TryGetFundByItem(const std::string& itemId) override {
    const auto found = LeagueOps::TryGetFundByItem(itemId, *MetaServer::Config(), *MetaServer::Profile());
    if (!found) return std::nullopt;
    return OwnedFund{found->fundConfig, found->fund};
  }

  // Gives the points of the next step, not what is left to it: with steps at 100 and 250 and a
  // progress of 120 the answer is 250, not 130. Since 0 stands for all steps reached as well as
  // for an unknown fund, a caller who must tell them apart has to check for the fund itself.
  int GetTargetProgressValue(const std::string& growthFundId) override {
    const auto fund = FindFund(growthFundId, s_log);
    if (!fund.config) return 0;
    if (!fund.state) {
      s_log.Error("Growth fund not found in profile for id: {0}", growthFundId);
      return 0;
    }
    const auto* const next = FindNextStep(fund);
    return next ? next->points : 0;
  }
  // Goes by the fund's type, whereas GetGrowthFundsByNation goes by the nation condition. A fund
  // of another type with such a condition is therefore found there but gives NoNation here.
  Nation GetNationForGrowthFund(const std::string& growthFundId) override {
    const auto config = FindFund(growthFundId, s_log).config;
    return config && config->type == GrowthFundType::Nation ? config->nationLevelCondition.OrEmpty().nation
                                                            : Nation::NoNation;
  }
  GrowthFundType GetTypeForGrowthFund(const std::string& growthFundId) override {
    const auto config = FindFund(growthFundId, s_log).config;
    return config ? config->type : GrowthFundType::None;
  }

  // One open fund is enough to open the kind. A kind without any funds counts as locked, because
  // all_of is true for an empty range. With the feature off the funds aren't even looked up.
  bool IsFundLocked(GrowthFundType type) override {
    return !_featureFlags->IsActive(GetFeatureNameForFundType(type)) ||
           std::ranges::all_of(GetGrowthFundsByType(type),
                               [type](const auto& fund) { return IsConfigLocked(*fund.config, type); });
  }
  bool IsFundLocked(const std::string& fundId) override {
    const auto fund = FindFund(fundId, s_log);
    if (fund.config && !fund.state) s_log.Warning("Growth fund not found in profile for id: {0}", fundId);
    // The order matters: the later operands read the configuration and are reached only when it is
    // there. A fund the player has no state for counts as locked.
    return !fund.config || !fund.state || !_featureFlags->IsActive(GetFeatureNameForFundType(fund.config->type)) ||
           IsConfigLocked(*fund.config, fund.config->type);
  }

 private:
  // The key is used only for the log text, which is why its type is left open.
  template <class Key>
  static std::vector<OwnedFund> FindFunds(const std::function<bool(const GrowthFundConfig&)>& isWanted,
                                          std::string_view textForNone, Key key) {
    // Only funds with both configuration and state get in, so callers may use both fields without
    // a check, as GetNextRewards does.
    std::vector<OwnedFund> results;
    const auto profile = MetaServer::Profile();
    const auto allConfigs = MetaServer::Config();
    // Tells a kind that isn't configured at all from one that merely lacks a state, which has its
    // own warning in the loop.
    bool isConfigured = false;
    for (const auto& [id, config] : allConfigs->growthFunds) {
      if (!isWanted(*config)) continue;
      isConfigured = true;
      if (const auto state = profile->growthFunds.Get(id).Hold())
        results.push_back({config.Hold(), state});
      else
        s_log.Warning("Growth fund not found in profile for id: {0}", id);
    }
    if (!isConfigured) s_log.Warning(textForNone, key);
    return results;
  }

  const std::shared_ptr<IFeatureFlags> _featureFlags;
};

class GrowthFundRewardsProvider final : public Implements<IGrowthFundRewardsProvider> {
 public:
  explicit GrowthFundRewardsProvider(std::shared_ptr<IGrowthFundProvider> growthFundProvider)
      : _growthFundProvider(std::move(growthFundProvider)) {}

  // Lists the rewards of all steps whatever the progress, so it needs no state and doesn't
  // complain about a missing one. An unknown fund gives an empty list.
  Items GetAllBasicRewards(const std::string& growthFundId) override {
    return Collect(FindFund(growthFundId, s_rewardsLog).config, &GrowthFundReward::basicReward,
                   [](const auto&...) { return true; });
  }
  Items GetAllPremiumRewards(const std::string& growthFundId) override {
    return Collect(FindFund(growthFundId, s_rewardsLog).config, &GrowthFundReward::premiumReward,
                   [](const auto&...) { return true; });
  }

  // Basic rewards come first, then premium ones.
  Items GetAllReadyToTakeRewards(const std::string& growthFundId, bool ignoreNotActivePremium) override {
    auto rewards = GetReadyToTakeBasicRewards(growthFundId);
    std::ranges::move(GetReadyToTakePremiumRewards(growthFundId, ignoreNotActivePremium), std::back_inserter(rewards));
    return rewards;
  }
  Items GetReadyToTakeBasicRewards(const std::string& growthFundId) override {
    const auto fund = FindOwned(growthFundId);
    return fund.state ? CollectReady(fund, &GrowthFundReward::basicReward, fund.state->collectedBasicRewards) : Items();
  }
  Items GetReadyToTakePremiumRewards(const std::string& growthFundId, bool ignoreNotActivePremium) override {
    const auto fund = FindOwned(growthFundId);
    // Passing true includes premium rewards even while the player's premium isn't active, which
    // shows what it would bring. Passing false gives only what can be taken now.
    if (!fund.state || !(fund.state->isPremium || ignoreNotActivePremium)) return {};
    return CollectReady(fund, &GrowthFundReward::premiumReward, fund.state->collectedPremiumRewards);
  }

  int GetNextRewardPoints(const std::string& growthFundId) override {
    return _growthFundProvider->GetTargetProgressValue(growthFundId);
  }
  // Takes one step from each fund of the nation, the next one not yet reached. Funds with no step
  // left add nothing, and the premium part is added only where premium is active.
  Items GetNextRewards(Nation nation) override {
    Items rewards;
    const auto config = MetaServer::Config();
    const auto funds = _growthFundProvider->GetGrowthFundsByNation(nation);
    if (funds.empty()) s_rewardsLog.Warning("No growth funds found for nation: {0}", nation);
    for (const auto& fund : funds) {
      const auto* const next = FindNextStep(fund);
      if (!next) continue;
      std::ranges::move(ItemParser::Parse(next->basicReward, *config), std::back_inserter(rewards));
      if (fund.state->isPremium)
        std::ranges::move(ItemParser::Parse(next->premiumReward, *config), std::back_inserter(rewards));
    }
    return rewards;
  }

 private:
  using Reward = protomodel::String GrowthFundReward::*;

  // Used where the state is needed, so here its absence is an error. The configuration may still
  // be set in the result, hence the callers' check of the state.
  static OwnedFund FindOwned(const std::string& id) {
    auto fund = FindFund(id, s_rewardsLog);
    if (fund.config && !fund.state) s_rewardsLog.Error("Growth fund not found in profile for id: {0}", id);
    return fund;
  }

  // The one walk over the steps behind all reward lists. The member pointer chooses the basic or
  // the premium text of a step, and the filter decides by key and step which ones count.
  template <class Filter>
  static Items Collect(const std::shared_ptr<const GrowthFundConfig>& fund, Reward reward, Filter isWanted) {
    Items rewards;
    if (!fund) return rewards;
    const auto config = MetaServer::Config();
    for (const auto& [key, step] : fund->rewards)
      if (isWanted(key, *step))
        std::ranges::move(ItemParser::Parse((*step).*reward, *config), std::back_inserter(rewards));
    return rewards;
  }

  // Ready means reached and not yet collected: at a progress of 200, with steps at 100, 200 and
  // 300 and the first collected, only the second is left. A step exactly at the progress is ready
  // here and no longer next in FindNextStep, so the two never claim the same step.
  static Items CollectReady(const OwnedFund& fund, Reward reward, const std::vector<protomodel::String>& collected) {
    return Collect(fund.config, reward, [&](const auto& key, const GrowthFundReward& step) {
      return step.points <= fund.state->progress && !IsListed(key, collected);
    });
  }

  const std::shared_ptr<IGrowthFundProvider> _growthFundProvider;
};

}  // namespace

// Both are bound by their interfaces as single instances, and the rewards provider receives the
// other one through its constructor.
void RegisterGrowthFundProviders(ContainerBuilder& builder) {
  builder.Register<GrowthFundProvider>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<GrowthFundRewardsProvider>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game::growth_funds
