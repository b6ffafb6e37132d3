/*
 * Offers advertisements after a battle in two ways. The first controller keeps a button in step
 * with the availability of rewarded videos and, when asked, shows one and then requests the
 * multiplied reward from the server. The second decides after a battle whether an interstitial is
 * due and starts it. Both look up their placement in the server's configuration by an id and give
 * up if it has no entry.
 */
#include "features/game_over/battle_ads.h"

#include "battle/session/session_context.h"
#include "features/game_over/game_over_utils.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "services/ads/ads_manager.h"
#include "ui/popups/something_went_wrong.h"
#include "ui/popups/waiting_screen.h"

namespace game::game_over {
namespace {

using protomodel::requests::BattleMode;

const LoggerOf<MatchRewardMultiplierWithAdController> s_multiplierLog;
const LoggerOf<AfterBattleAdController> s_log;

const char* MultiplierAdOf(BattleMode battleMode) {
  if (battleMode == BattleMode::WhatIf) return "what_if_reward_x3";
  return battleMode == BattleMode::RankedMatches ? "ranked_battle_reward_x3" : "battle_reward_x2";
}

auto FindAd(const std::string& id) { return MetaServer::Config()->ads.Get(id).Hold(); }

WatchAdParams ParamsOf(const protomodel::config::AdsConfig& ad) {
  return {.placementId = ad.mediationAdsPlacement, .adType = ad.adsType};
}

}  // namespace

void MatchRewardMultiplierWithAdController::Attach(BattleMode battleMode, Ref<IAdAndRewardsView> view,
                                                   std::function<bool()> qualifies) {
  _configId = MultiplierAdOf(battleMode);
  _view = view;
  _qualifies = std::move(qualifies);
  // Sets the button at once instead of waiting for the first availability event. The id and the
  // condition must be stored before this, because the check reads both.
  UpdateRewardMultiplyButton(IsAdsAvailable());
  _onAvailability =
      _ads->AvailabilityUpdated.Subscribe([this](bool isAdAvailable) { UpdateRewardMultiplyButton(isAdAvailable); });
}

void MatchRewardMultiplierWithAdController::UpdateRewardMultiplyButton(bool isAdAvailable) {
  if (_view) _view->UpdateAdButtonState(isAdAvailable && IsRewardMultiplyAvailable());
}

bool MatchRewardMultiplierWithAdController::IsAdsAvailable() const {
  return _ads->IsAdAvailable(AdsType::RewardedVideo);
}

bool MatchRewardMultiplierWithAdController::IsRewardMultiplyAvailable() const {
  const auto ad = FindAd(_configId);
  // The entry is tested before its rating is read. A best rating equal to the minimum is enough:
  // 500 passes where 500 is required. The condition from Attach is called last and must not be
  // empty.
  return _featureFlags->IsActive(FeatureNames::featureVideoAdsItemMatchResult) && ad &&
         MetaServer::Profile()->ratingTotalMax >= ad->minimumRating && _qualifies();
}

Task<bool> MatchRewardMultiplierWithAdController::ShowAdAndMultiplyMatchReward(
    protomodel::requests::MatchState matchState) {
  const auto fail = [](SomethingWentWrongSeverity severity) {
    TellOfFailure(severity);
    return false;
  };

  // Keeps the button from being used again while the advertisement and the request run. Nothing
  // below switches it back on; that is left to a later update.
  _view->UpdateAdButtonState(false);
  const auto ad = FindAd(_configId);
  if (!ad) {
    s_multiplierLog.Error("Ad config for {0} does not exist", _configId);
    co_return fail(SomethingWentWrongSeverity::AdConfigNotExist);
  }

  // Held until the method returns, so that the waiting screen covers both the advertisement and
  // the request and goes on failure too.
  const auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
  if (!co_await _ads->Show(ParamsOf(*ad))) {
    s_multiplierLog.Warning("Ad failed to show {0}", ad->mediationAdsPlacement);
    co_return fail(SomethingWentWrongSeverity::FailedResultOfShowingAds);
  }
  const auto [isDoubled, items] = co_await MetaServer::DoubleMatchReward(std::move(matchState));
  // An empty list is the sign of failure here; the verdict only chooses what the player is told.
  if (items.empty()) {
    TellOfFailure(isDoubled.verdict);
    co_return false;
  }
  // The view is checked again because it may have gone during the waits above.
  if (_view) _view->UpdateRewardsView(items);
  co_return true;
}

bool AfterBattleAdController::TryShowInterstitial() {
  s_log.Information("TryShowInterstitial start");
  if (!IsDue()) return false;

  const auto ad = FindAd("after_battle");
  if (!ad) {
    s_log.Error("Failed to find ads config");
    return false;
  }
  if (!_ads->IsAdAvailable(ad->adsType)) {
    s_log.Warning("ads {0} is not available. Type: {1}", ad->id, ad->adsType);
    return false;
  }
  // The result isn't awaited, so true means that the advertisement was started, not that it was
  // seen.
  _ads->Show(ParamsOf(*ad)).Forget();
  return true;
}

bool AfterBattleAdController::IsDue() const {
  const auto spare = [](const std::string& reason) {
    s_log.Information("{0}", reason);
    return false;
  };
  const auto& common = MetaServer::Config()->common.OrEmpty();
  const auto& gameInfo = MetaServer::Profile()->gameInfo.OrEmpty();

  if (!_featureFlags->IsActive("feature_after_battle_ads")) return spare("ff is disabled");
  if (const int battles = gameInfo.battlesWon + gameInfo.battlesLost; battles < common.minBattlesForAd)
    return spare(Format("too less battles: {0}. Requires: {1}", battles, common.minBattlesForAd));
  // A period of 0 turns these advertisements off and must be tested first, as the remainder by 0
  // is undefined. With a period of 3 they are due at battle counts of 3, 6 and 9, but not at 4.
  if (common.afterBattleAdPeriod == 0 || _sessionContext->BattlesCount() % common.afterBattleAdPeriod != 0)
    return false;
  if (IsSubscriptionActive()) return spare("subscription is active");
  if (gameInfo.priceOfPurchases > 0) return spare("the player has purchases");
  return true;
}

}  // namespace game::game_over
