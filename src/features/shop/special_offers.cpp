/*
 * Shows the player's running offers in two places, a section of the shop and a banner of few
 * slots. Both start from the same filtered list and load an offer's pictures before giving it a
 * slot, so one whose pictures fail is passed over. The section compares keys of the offers to
 * choose between a full rebuild and an update in place. The banner refills the slots whose offer
 * has changed and lets its last slot change on a timer when there are more offers than slots. Both
 * suspend while loading, so each has its own guard against overlapping runs.
 */
#include "features/shop/special_offers.h"

#include <algorithm>
#include <climits>
#include <set>

#include "features/purchases/sales.h"
#include "framework/assets/asset_provider.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "framework/utils/stable_sort.h"
#include "meta/rules/battle_pass_ops.h"
#include "meta/rules/lists.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "meta/server/of_player.h"
#include "platform/core/text.h"
#include "platform/tasks/combine.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/i_offer_config.h"
#include "protomodel/shop/offer.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/items/tooltip_extensions.h"
#include "ui/routes/feature_control.h"

namespace game::shop {
namespace {

using protomodel::shop::IOfferConfig;
using protomodel::shop::OfferVisualization;

const LoggerOf<SpecialOffersShopGroupView> s_log;

// Holds both parts by shared ownership, since callers keep the list across awaits in which the
// profile may be replaced.
struct ConfiguredOffer {
  OfferPtr offer;
  std::shared_ptr<const IOfferConfig> config;
};

// Leaves out offers that have expired, those without a configuration or for other devices, and the pass when the player
// already has it or no season runs.
std::vector<ConfiguredOffer> ActiveOffers() {
  const auto profile = MetaServer::Profile();
  const auto& pass = profile->battlePass.OrEmpty();
  const bool isPassSold = !pass.purchased && BattlePassOps::IsActive(*MetaServer::Config(), pass.id);
  std::vector<ConfiguredOffer> offers;
  for (const auto& offer : profile->offersCollection.OrEmpty().activeOffers) {
    // An offer of the profile may be unknown to the configuration, so the null check has to come
    // before any use of config.
    auto config = MetaServer::Config()->TryGetOfferConfig(offer->id);
    if (!config || !purchases::IsStillOffered(offer->id)) continue;
    // An offer that names no platforms is for every device.
    const auto& platforms = config->Platforms();
    if (!platforms.empty() && !IsListed(profile->clientInfo.OrEmpty().platform, platforms)) continue;
    if (!isPassSold && config->Visualization() == OfferVisualization::BattlePass) continue;
    offers.push_back({offer.Hold(), std::move(config)});
  }
  return offers;
}

// Empty before the feature opens to the player.
std::vector<ConfiguredOffer> OpenOffers() {
  const bool isOpen = GlobalServices::Get<IFeatureControlSystem>()->IsFeatureOpen(FeatureNames::offers);
  return isOpen ? ActiveOffers() : std::vector<ConfiguredOffer>();
}

// An offer that has ended may come again under the same id, and one that runs may get other goods or another price.
std::string KeyOf(const protomodel::shop::Offer& offer) {
  // An offer "gem" that starts at 100 with reward r1 and product p1 gives "gem 100 r1 p1". Started
  // again at 200 it gives another key, and so counts as a new offer.
  return Format("{0} {1} {2} {3}", offer.id, offer.startTime, offer.reward, offer.productId);
}

std::vector<std::string> KeysOf(const std::vector<ConfiguredOffer>& offers) {
  std::vector<std::string> keys;
  for (const auto& entry : offers) keys.push_back(KeyOf(*entry.offer));
  return keys;
}

}  // namespace

// The pointers are taken by value because the coroutine outlives the call. A failed load is logged
// and gives false, whereas a cancelled one throws, so callers must expect both.
Task<bool> LoadPictures(std::shared_ptr<const IOfferConfig> offer, std::shared_ptr<IAssetProvider> assets,
                        CancellationToken token) {
  std::vector<std::string> keys;
  for (const auto* const key : {&offer->Back(), &offer->BannerBack()})
    if (!key->empty()) keys.emplace_back(*key);
  try {
    // An offer without pictures, or with nothing left to download, is ready at once.
    if (keys.empty() || co_await assets->GetAssetsDownloadSize(token, keys) < 1) co_return true;
    co_await assets->PreloadAssetsAsync(nullptr, token, keys);
    co_return true;
  } catch (const OperationCancelledException&) {
    // Passed on, so that leaving the screen is neither logged as an error nor taken for a missing
    // picture.
    throw;
  } catch (...) {
    s_log.Error(std::current_exception(), "Can't load sprites for offer {0}", offer->Id());
  }
  co_return false;
}

Task<> SpecialOffersShopGroupView::OnShow(const ShopModel& model) {
  // Needed before the refresh below, which loads pictures and fills slots with it.
  _assets = model.assets;
  _shownKeys.reset();  // all slots are filled anew: their pictures were unloaded after the last visit
  _onProfile = FollowProfile(this, [this] { RefreshSpecialOfferSlots().Forget(); });
  return RefreshSpecialOfferSlots();
}

// The end of an offer changes no profile.
void SpecialOffersShopGroupView::OnFrame() {
  // A slot enters the list before its Initialize has finished, so it is asked for its offer only
  // once it is initialized.
  const auto hasEnded = [now = protomodel::SynchronizedNow()](const Shown& shown) {
    return shown.slot->IsInitialized() && shown.slot->GetOffer()->HasEnded(now);
  };
  if (std::ranges::any_of(_specialOfferSlots, hasEnded)) RefreshSpecialOfferSlots().Forget();
}

// When the profile changes during a refresh, another one follows.
Task<> SpecialOffersShopGroupView::RefreshSpecialOfferSlots() {
  // Set before trying to enter. A call that finds a refresh running leaves the flag behind and
  // returns; the running one sees it after its Rebuild and compares the offers again.
  _isStale = true;
  const auto turn = _refresh.TryEnter();
  if (!turn) co_return;
  // The flag is cleared before the offers are read, so a change that comes during the awaits below
  // sets it anew and isn't lost.
  while (std::exchange(_isStale, false)) {
    const auto offers = OpenOffers();
    // Absent keys differ from any list, even an empty one, so the first refresh after OnShow
    // rebuilds.
    if (KeysOf(offers) != _shownKeys) {
      co_await Rebuild();
      continue;
    }
    // The same offers in the same order: their slots stay and only take the newer objects.
    for (const auto& [offer, config] : offers)
      for (const auto& shown : _specialOfferSlots)
        if (shown.slot->IsInitialized() && shown.slot->OfferId() == std::string(offer->id)) shown.slot->Update(offer);
  }
}

// Runs only within the turn of RefreshSpecialOfferSlots, so two rebuilds never fill the list at
// once.
Task<> SpecialOffersShopGroupView::Rebuild() {
  ClearSpecialOffers();
  auto offers = OpenOffers();
  // Taken before the sort, to match the profile's order in the next comparison, and before the
  // loading, so that an offer whose pictures fail doesn't cause a rebuild at each refresh.
  _shownKeys = KeysOf(offers);
  // Negated to put the highest first: priorities 1 and 5 become -1 and -5, and -5 sorts ahead.
  // Equal ones keep the order of the profile.
  StableSortBy(offers, [](const ConfiguredOffer& entry) { return -entry.config->Priority(); });
  SetVisible(_webShopSlot, GlobalServices::Get<IFeatureFlags>()->IsActive(FeatureNames::featureAghanimShopOffer));
  GetGameObject()->SetActive(!offers.empty());
  // No slot exists yet at this point, so a listener that looks for an offer's rectangle right away
  // finds none.
  OnOffersRefreshed.Raise();
  for (const auto& [offer, config] : offers) {
    if (!co_await LoadPictures(config, _assets, DestroyToken())) continue;
    const auto pool = PoolFor(*config);
    const auto slot = pool->GetOrCreate(_list);
    // Listed before it is filled, so that ClearSpecialOffers gives the slot back even if
    // Initialize is cut short.
    _specialOfferSlots.push_back({slot, pool, slot->OnShowOfferClick.Subscribe([this](const OfferWrappedData& clicked) {
                                    OnShowOfferClick.Raise(clicked);
                                  })});
    co_await slot->Initialize(_assets, offer);
  }
  if (_webShopSlot) _webShopSlot->GetTransform()->SetSiblingIndex(INT_MAX);
  SendAnalytic();
}

Ref<OfferSlotPool> SpecialOffersShopGroupView::PoolFor(const IOfferConfig& offer) const {
  switch (offer.Visualization()) {
    case OfferVisualization::Compact: return _compactSlotPool;
    case OfferVisualization::BattlePass: return _battlePassSlotPool;
    default: return _bigStandardSlotPool;
  }
}

void SpecialOffersShopGroupView::ClearSpecialOffers() {
  if (!_specialOfferSlots.empty()) TooltipExtensions::HideTooltips();  // They may explain what is gone.
  // The member is emptied first, so that nothing called during the release meets a slot that is
  // half given back.
  for (auto& shown : std::exchange(_specialOfferSlots, {})) {
    // Ended before the slot returns to its pool; otherwise its next use would raise the click
    // through this old handler too.
    shown.click.End();
    shown.slot->DeInitialize();
    shown.pool->Release(shown.slot);
  }
}

// Each offer is reported once while the client runs.
void SpecialOffersShopGroupView::SendAnalytic() const {
  static const OfPlayer<std::set<std::string>> s_reported;
  // The insertion succeeds only for an id not seen before. The id alone counts, so an offer that
  // comes again under it isn't reported a second time.
  for (const auto& shown : _specialOfferSlots)
    if (shown.slot->IsInitialized() && s_reported->insert(shown.slot->OfferId()).second)
      ZellAnalytics::ShowOffer(*shown.slot->GetOffer(), "shop", "shop");
}

Ref<RectTransform> SpecialOffersShopGroupView::GetItemRectTransform(const std::string& id) const {
  const auto shown = std::ranges::find_if(_specialOfferSlots,
                                          [&](const Shown& one) { return EqualIgnoringCase(one.slot->OfferId(), id); });
  return shown == _specialOfferSlots.end() ? Ref<RectTransform>() : shown->slot->GetComponent<RectTransform>();
}

void SpecialOffersShopGroupView::Visit(Fields& fields) {
  fields("_list", _list);
  fields("_bigStandardSlotPool", _bigStandardSlotPool);
  fields("_battlePassSlotPool", _battlePassSlotPool);
  fields("_compactSlotPool", _compactSlotPool);
  fields("_webShopSlot", _webShopSlot, "");
}

void SpecialOfferBanner::OnWake() {
  _animatedSlotUpdateTimer.emplace(_updateTime);
  _animatedSlotDisplayIndex = _offerSlots.size();
  for (const auto& slot : _offerSlots) {
    slot->GetGameObject()->SetActive(false);
    slot->OnShowOfferClick.PassTo(this, OnShowOfferClick);
  }
}

Task<> SpecialOfferBanner::UpdateView() {
  const auto token = _update.Begin(DestroyToken());
  for (const auto& offer : MetaServer::Profile()->offersCollection.OrEmpty().activeOffers)
    if (!MetaServer::Config()->TryGetOfferConfig(offer->id))
      s_log.Error("ActiveOffers contains offer without config {0}. Potentially because of client version downgrade",
                  offer->id);
  // Collected apart, so that OnFrame goes on with the former list while pictures load, and a
  // cancelled update leaves that list untouched.
  std::vector<OfferPtr> offers;
  for (const auto& [offer, config] : OpenOffers()) {
    const bool isReady = co_await LoadPictures(config, _assets, token);
    if (token.IsCancelled()) co_return;
    if (isReady) offers.push_back(offer);
  }
  _offersToDisplay = std::move(offers);
  co_await UpdateBanners(token);
}

Task<> SpecialOfferBanner::UpdateBanners(CancellationToken token) {
  // Stops the rotation, which would otherwise refill the last slot while it is being filled here.
  _isFilling = true;
  std::vector<Task<>> fillings;
  for (std::size_t i = 0; i < _offerSlots.size(); ++i) {
    const auto& slot = _offerSlots[i];
    if (i >= _offersToDisplay.size()) {
      slot->DeInitialize();
      slot->GetGameObject()->SetActive(false);
    } else if (!slot->GetOffer() || KeyOf(*slot->GetOffer()) != KeyOf(*_offersToDisplay[i])) {
      fillings.push_back(slot->Initialize(_assets, _offersToDisplay[i]));
    }
  }
  for (const auto& filling : fillings) co_await filling.Ended();
  // The flag stays set here, as clearing it is left to an update that hasn't been cancelled.
  if (token.IsCancelled()) co_return;
  _isFilling = false;
  UpdateSlotSelection();
}

void SpecialOfferBanner::OnFrame() {
  if (_isFilling || _offersToDisplay.size() <= _offerSlots.size() || !_animatedSlotUpdateTimer->Expired()) return;
  const auto& last = _offerSlots.back();
  if (!last->IsAnimating()) last->RunChangeAnimation([this] { ShowNextBanner(); }).Forget();
}

void SpecialOfferBanner::ShowNextBanner() {
  // Checked again, because an update may have begun or shortened the list since the animation
  // started.
  if (_isFilling || _offersToDisplay.size() <= _offerSlots.size()) return;
  if (++_animatedSlotDisplayIndex >= _offersToDisplay.size()) _animatedSlotDisplayIndex = _offerSlots.size();
  _offerSlots.back()->Initialize(_assets, _offersToDisplay[_animatedSlotDisplayIndex]).Forget();
  UpdateSlotSelection();
}

void SpecialOfferBanner::UpdateSlotSelection() {
  // A slot without an offer counts as -1 and is never selected. With priorities 3, 7 and 7 the
  // second slot wins, as max_element returns the first of equals.
  const auto priority = [](const auto& slot) { return slot->OfferConfig() ? slot->OfferConfig()->Priority() : -1; };
  const auto best = std::ranges::max_element(_offerSlots, {}, priority);
  for (auto slot = _offerSlots.begin(); slot != _offerSlots.end(); ++slot)
    (*slot)->SetSelected(slot == best && priority(*slot) >= 0);
}

void SpecialOfferBanner::Visit(Fields& fields) {
  fields("_offerSlots", _offerSlots);
  fields("_updateTime", _updateTime);
}

}  // namespace game::shop
