/*
 * Decides which growth fund is put before a player who hasn't asked for one. The lobby gets a
 * popup through TryGetStateMachineInstruction, and the road's window gets an id from
 * TakeOfferOfRoad; both take the funds of a kind through TryTakeOffer. They share s_offered, which
 * remembers what this run has offered, while the road's own cooldown is saved and outlasts the
 * run.
 */
#include "features/growth_funds/fund_offers.h"

#include <algorithm>
#include <chrono>
#include <set>

#include "features/growth_funds/providers/growth_fund_provider.h"
#include "features/growth_funds/rating_road.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/locators/global_services.h"
#include "framework/storage/saved_time.h"
#include "framework/time/time_service.h"
#include "meta/server/meta_server.h"
#include "meta/server/of_player.h"
#include "platform/storage/player_keys.h"
#include "protomodel/config/config.h"
#include "protomodel/features/feature.proto.h"
#include "protomodel/features/featureSettings.proto.h"
#include "protomodel/player/profile.h"

namespace game::growth_funds {
namespace {

using protomodel::growthfund::GrowthFundType;

constexpr auto kPopupShownKey = "GrowthFundPopupShown";
// Holds across the kinds: after a nation's fund at 12:00:00, a mastery fund can be offered from
// 12:02:00 on.
constexpr auto kAnyTwoOffersApart = std::chrono::seconds(120);

// The funds that were offered in this run of the client.
struct Offered {
  std::set<std::string> fundIds;
  bool isRoadFund = false;
  // Empty until the first fund is taken, so that one needn't wait.
  std::optional<DateTime> last;
};
const OfPlayer<Offered> s_offered;

}  // namespace

bool IsRoadFundOffered() {
  const auto config = MetaServer::Config();
  std::shared_ptr<IFeatureControlSystem> features;
  return config->features.Get(FeatureNames::jokers).OrEmpty().ShowInOtherMenu && GlobalServices::TryGet(features) &&
         features->IsFeatureOpen(FeatureNames::jokers);
}

// Taking the fund already marks it as offered, whether or not the popup then opens.
InstructionPtr GrowthFundFeaturePrioritization::TryGetStateMachineInstruction() {
  auto fundId = TryTakeOffer();
  return fundId.empty() ? nullptr : GoTo<IGrowthFundPopupState>(_resolver, {.growthFundId = std::move(fundId)});
}

std::string GrowthFundFeaturePrioritization::TryTakeOffer() {
  const auto now = _time->GetCurrentUtcTime();
  if (s_offered->last && now < *s_offered->last + kAnyTwoOffersApart) return "";
  const auto funds = _funds->GetGrowthFundsByType(_type);
  const auto fund = std::ranges::find_if(funds, [](const OwnedFund& one) {
    return !one.state->isPremium && !s_offered->fundIds.contains(one.config->id);
  });
  // Only the first candidate is tested for a lock. While it is locked this kind offers none, and
  // as it stays unmarked it is tried again at the next call.
  if (fund == funds.end() || _funds->IsFundLocked(std::string(fund->config->id))) return "";
  s_offered->fundIds.insert(fund->config->id);
  s_offered->last = now;
  return fund->config->id;
}

std::optional<std::string> TakeOfferOfRoad(const std::vector<std::shared_ptr<GrowthFundFeaturePrioritization>>& offers,
                                           ITimeService& time) {
  const auto now = time.GetCurrentUtcTime();
  const auto key = KeyOfPlayer(kPopupShownKey);
  const auto shown = LoadTime(key);
  const std::chrono::seconds cooldown(MetaServer::Config()->featureSettings.OrEmpty().PathToGloryPopUpsCooldown);
  // With a cooldown of 3600 seconds, an offer saved 3000 seconds ago still blocks; one saved 3600
  // seconds ago doesn't.
  if (shown && now - *shown < cooldown) return std::nullopt;
  // The road's own fund goes before the other kinds, once in a run and only while it isn't bought.
  if (!s_offered->isRoadFund && !MetaServer::Profile()->leagues.OrEmpty().growthFund.OrEmpty().activated) {
    s_offered->isRoadFund = true;
    SaveTime(key, now);
    // An empty string is an offer here, that of the road's own fund; only nullopt means none.
    return IsRoadFundOffered() ? std::optional(std::string()) : std::nullopt;
  }
  // Sorted in a copy, as the caller's list is const; the lowest Priority() is asked first.
  auto inOrder = offers;
  std::ranges::sort(inOrder, {}, [](const auto& offer) { return offer->Priority(); });
  for (const auto& offer : inOrder) {
    auto fundId = offer->TryTakeOffer();
    // Stops at the first fund found, because each successful call uses one up.
    if (fundId.empty()) continue;
    SaveTime(key, now);
    return fundId;
  }
  return std::nullopt;
}

void RegisterFundOffers(ContainerBuilder& builder) {
  // One class serves all three kinds; the type and the feature's name are handed to its
  // constructor after the services.
  const std::pair<GrowthFundType, const char*> kinds[] = {
      {GrowthFundType::Nation, FeatureNames::featureGrowthFundNationsEnabled},
      {GrowthFundType::Mastery, FeatureNames::featureGrowthFundMasteryEnabled},
      {GrowthFundType::Skill, FeatureNames::featureGrowthFundSkillsEnabled}};
  for (const auto& [type, feature] : kinds)
    builder.Register<GrowthFundFeaturePrioritization>(Lifetime::Singleton, type, std::string(feature))
        .AsSelf()
        .AsImplementedInterfaces();
}

}  // namespace game::growth_funds
