/*
 * Offers a video for a quest that has a step for watched ads, and plays it. Initialize chooses the
 * ad's id and shows or hides the whole object, ShowAvailability makes the button clickable or not,
 * and WatchAds looks up the same stored id on a click. While the component is enabled, each
 * availability event from the ads manager repeats the middle step.
 */
#include "features/quests/watch_ads_button.h"

#include <algorithm>

#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "meta/server/meta_server.h"
#include "protomodel/config/config.h"
#include "protomodel/quest/quest.proto.h"
#include "services/ads/ads_manager.h"
#include "ui/popups/watch_ad.h"

namespace game::quests {
namespace {

using protomodel::quest::NeedType;

}  // namespace

// The steps only decide whether there is an ad; its id is one common setting for all quests. A
// step whose need isn't in the config doesn't count.
std::optional<std::string> QuestAdUtils::TryGetAvailableAds(const protomodel::quest::QuestConfig& questConfig,
                                                            const protomodel::config::Config& config) {
  const bool hasAdStep = std::ranges::any_of(questConfig.steps, [&](const auto& step) {
    const auto& need = config.needs.Get(step.second->needId);
    return need && need->needType == static_cast<int>(NeedType::AdsWatched);
  });
  const auto& adId = config.common.OrEmpty().questAdId;
  return hasAdStep && !adId.empty() ? std::optional<std::string>(adId) : std::nullopt;
}

void WatchAdsButton::Visit(Fields& fields) {
  fields("_button", _button, ".");
  fields("_adsNotAvailableState", _adsNotAvailableState);
}

void WatchAdsButton::Initialize(std::string questId, bool isQuestOpen) {
  const auto config = MetaServer::Config();
  const auto& quest = config->quests.Get(questId);
  const auto adId = isQuestOpen && quest &&
                            GlobalServices::Get<IFeatureFlags>()->IsActive(FeatureNames::featureAdditionalAdsPlacements)
                        ? QuestAdUtils::TryGetAvailableAds(*quest, *config)
                        : std::nullopt;
  // If activation runs OnEnable at once, that still sees the former _adId, so ShowAvailability has
  // to be called again after the ids are stored.
  GetGameObject()->SetActive(adId.has_value());
  _adId = adId.value_or("");
  _questId = std::move(questId);
  ShowAvailability();
}

void WatchAdsButton::OnEnable() {
  _onAvailability =
      GlobalServices::Get<IAdsManager>()->AvailabilityUpdated.Subscribe([this](bool) { ShowAvailability(); });
  // Catches up with changes missed while the component was disabled and not subscribed.
  ShowAvailability();
}

void WatchAdsButton::ShowAvailability() {
  const auto ad = MetaServer::Config()->ads.Get(_adId).Hold();
  const bool isAvailable = ad && GlobalServices::Get<IAdsManager>()->IsAdAvailable(ad->adsType);
  _button->SetInteractable(isAvailable);
  SetVisible(_adsNotAvailableState, !isAvailable);
}

// The quest's id travels along as the item, and the token ties the wait to this component's life.
Task<> WatchAdsButton::WatchAds() {
  const auto ad = MetaServer::Config()->ads.Get(_adId).Hold();
  if (!ad) co_return;
  co_await WatchAd({.placementId = ad->mediationAdsPlacement, .adType = ad->adsType, .itemId = _questId},
                   DestroyToken());
}

}  // namespace game::quests
