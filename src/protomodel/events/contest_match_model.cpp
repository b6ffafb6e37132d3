/*
 * Decides whether a player may enter ranked or what-if matches and how they can be paid for. Each
 * answer is computed from the current profile and configuration, fetched anew through the
 * registered functions, so the models keep no player state of their own. IsOpen holds the entry
 * rule both modes share, and ContestMatchModelProvider picks the model for a mode.
 */
#include "protomodel/events/contest_match_model.h"

#include "platform/core/container.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "protomodel/events/contest_match_provider.h"

namespace protomodel::events {

ContestMatchModel::ContestMatchModel(player::GetProfile getProfile, config::GetConfig getConfig,
                                     std::shared_ptr<IContestMatchProvider> contestMatchProvider)
    : _getProfile(std::move(getProfile)),
      _getConfig(std::move(getConfig)),
      _contestMatchProvider(std::move(contestMatchProvider)) {}

// An empty profile stands in when there is none, so callers can use the result without a null
// check.
std::shared_ptr<const player::Profile> ContestMatchModel::Profile() const {
  const auto profile = _getProfile();
  return profile ? profile : std::make_shared<player::Profile>();
}

std::shared_ptr<const config::Config> ContestMatchModel::Config() const {
  const auto config = _getConfig();
  return config ? config : std::make_shared<config::Config>();
}

bool ContestMatchModel::IsOpen(requests::BattleMode battleMode, ContestMode mode, std::string_view featureId) const {
  // Held for the whole method: unlock refers into this configuration, and the flag and the
  // condition must come from the same one.
  const auto config = Config();
  const auto& unlock = config->battleModeUnlockConditions.Get(battleMode);
  // A mode without an unlock condition stays closed, whatever its flag says.
  return config->IsFeatureEnabled(featureId) && unlock && unlock->availableAtRating <= Profile()->ratingTotalMax &&
         (_contestMatchProvider->HasActive(mode) || _contestMatchProvider->HasFeature(mode));
}

bool RankedMatchModel::IsModeAvailable() {
  return IsOpen(requests::BattleMode::RankedMatches, ContestMode::Ranked, "feature_rankedMatches_enabled");
}

bool RankedMatchModel::IsEnoughTicketsForPlay() {
  const auto profile = Profile();
  // One currency must cover the price alone; the two balances aren't added up.
  return profile->IsEnoughCurrency(common::CurrencyId::StandardTickets, MatchTicketsPrice()) ||
         profile->IsEnoughCurrency(common::CurrencyId::SpecialTickets, MatchTicketsPrice());
}

std::string RankedMatchModel::AdsPlacementId() {
  return Config()->ads.Get("free_ranked_match").OrEmpty().mediationAdsPlacement;
}

bool RankedMatchModel::CanPlayForAds() {
  return Config()->IsFeatureEnabled("feature_rankedMatches_ads_placment_enabled") && HasFreeTickets();
}

bool RankedMatchModel::HasFreeTickets() const {
  // Strictly less: with 3 free tickets a day, 2 used still leaves one, and 3 used leaves none.
  return Profile()->gameInfo.OrEmpty().usedFreeTickets < Config()->common.OrEmpty().freeTicketsPerDay;
}

bool WhatIfMatchModel::IsModeAvailable() {
  return IsOpen(requests::BattleMode::WhatIf, ContestMode::WhatIf, "feature_whatIf_enabled");
}

ContestMatchModelProvider::ContestMatchModelProvider(std::shared_ptr<RankedMatchModel> ranked,
                                                     std::shared_ptr<WhatIfMatchModel> whatIf)
    : _ranked(std::move(ranked)), _whatIf(std::move(whatIf)) {}

std::shared_ptr<IContestMatchModel> ContestMatchModelProvider::GetContestMatchModel(ContestMode mode) {
  switch (mode) {
    case ContestMode::Ranked: return _ranked;
    case ContestMode::WhatIf: return _whatIf;
  }
  // Reached only by a value outside the enumerators handled above.
  throw game::NotImplementedException(game::Format("There isn't a ContestMatchModel for mode {0}", mode));
}

void RegisterContestMatches(game::ContainerBuilder& builder) {
  builder.Register<ContestMatchProvider>(game::Lifetime::Singleton).AsImplementedInterfaces();
  // AsSelf is needed because the provider's constructor asks for the concrete model classes, not
  // their common interface.
  builder.Register<RankedMatchModel>(game::Lifetime::Singleton).AsSelf().AsImplementedInterfaces();
  builder.Register<WhatIfMatchModel>(game::Lifetime::Singleton).AsSelf().AsImplementedInterfaces();
  builder.Register<ContestMatchModelProvider>(game::Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace protomodel::events
