/*
 * Fills the sections of the shop with the wares of the present profile. Showing an item section
 * reads its list, puts the items into pooled slots and then follows the profile, so that a change
 * runs the same refresh again. The free counters use the same filtered lists as the sections,
 * which keeps them in step with what is displayed. The daily offers can also be renewed for
 * tokens, the token section makes room for the offer wall banner, and the web shop section only
 * decides whether it is visible.
 */
#include "features/shop/shop_groups.h"

#include <algorithm>
#include <map>

#include "features/purchases/purchase_outcome.h"
#include "features/purchases/sales.h"
#include "features/shop/buy_shop_item.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/locators/global_services.h"
#include "framework/services/platform_utils.h"
#include "framework/utils/stable_sort.h"
#include "meta/items/item_parser.h"
#include "meta/rules/daily_offer_ops.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/core/text.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/items.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/shop.proto.h"
#include "services/ads/ads_manager.h"
#include "services/guidance/game_triggers.h"
#include "services/guidance/tutorial_controller.h"
#include "services/integrations/web_pages.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/items/tooltip_extensions.h"
#include "ui/popups/await_answer.h"
#include "ui/popups/premise.h"
#include "ui/routes/purchases.h"
#include "ui/screens/screen_events.h"
#include "ui/windows/ui_service.h"

namespace game::shop {
namespace {

using protomodel::common::CurrencyId;

bool IsFlagOn(const std::string& flag) { return GlobalServices::Get<IFeatureFlags>()->IsActive(flag); }

bool IsForAd(const protomodel::shop::Item& item) { return !item.adsPlacementId.empty(); }

// Lootboxes can be had for an ad, but not on a device without ads.
bool AreAdLootboxesSold() {
  return IsFlagOn(FeatureNames::featureVideoAdsItemShop) && GlobalServices::Get<IPlatformUtils>()->IsMobile();
}

// What the sections sell, in their order.
std::vector<ShopItem> DailyOffers() {
  const auto config = MetaServer::Config();
  // Keyed by slot, so the offers come out in slot order whatever their order in the profile. If
  // two offers name the same slot, the later one replaces the earlier.
  std::map<int, ShopItem> bySlot;
  for (const auto& item : MetaServer::Profile()->dailyOffers.OrEmpty().items) {
    const auto& source = config->dailyOffersItems.Get(item->id);
    // Slots count from 1. With a slotsCount of 6, an offer in slot 0 or 7 is left out, as is one
    // whose id the config no longer has.
    if (source && source->slot >= 1 && source->slot <= config->dailyOffersSettings.OrEmpty().slotsCount &&
        !ItemParser::Parse(item->reward, *config).empty())  // Its card may have been taken out of the game since.
      bySlot[source->slot] = item.Hold();
  }
  std::vector<ShopItem> items;
  for (const auto& [slot, item] : bySlot) items.push_back(item);
  return items;
}

std::vector<ShopItem> Lootboxes() {
  std::vector<ShopItem> items;
  const bool hasAds = AreAdLootboxesSold();
  if (IsFlagOn(FeatureNames::shopReinforcementSectionEnabled))
    for (const auto& item : MetaServer::Profile()->dailyLootboxes.OrEmpty().items)
      if (hasAds || !IsForAd(*item)) items.push_back(item.Hold());
  StableSortBy(items, [](const ShopItem& item) {
    // Pairs compare their first part first, and false sorts before true, so lootboxes for an ad
    // lead. Those run from the highest slot down, the others from the lowest up: ads in slots 1
    // and 2 and others in 1 and 3 give ad 2, ad 1, other 1, other 3.
    return std::pair(!IsForAd(*item), IsForAd(*item) ? -item->slot : item->slot);
  });
  return items;
}

}  // namespace

// Counts only what DailyOffers() lets through, so an offer that the section leaves out can't add
// to the number. A disabled offer doesn't count even at price 0.
int CountFreeDailyOffers() {
  return static_cast<int>(
      std::ranges::count_if(DailyOffers(), [](const auto& item) { return item->enabled && item->priceAmount == 0; }));
}

int CountFreeLootboxes() {
  return static_cast<int>(std::ranges::count_if(Lootboxes(), [profile = MetaServer::Profile()](const auto& item) {
    // An ad lootbox counts once the wait of its placement has run down to 0. The lambda holds one
    // profile for the whole count.
    return IsForAd(*item) && profile->GetTimeLeftMilli(item->adsPlacementId) == 0;
  }));
}

Task<> ItemsGroupView::OnShow(const ShopModel& model) {
  _model = model;
  // Forgetting the shown items makes Fill build the slots anew even if the wares are the same,
  // because they must get the onBuyItem of this model and not that of the last one.
  _shownItems.clear();
  RefreshItems();
  _onProfile = FollowProfile(this, [this] { RefreshItems(); });
  return CompletedTask();
}

// Replaces all slots or none: one changed item is enough to rebuild the whole section. Slots are
// filled in the order of the items, and the section hides itself when there are none.
void ItemsGroupView::Fill(std::vector<ShopItem> items, bool areDailyOffers) {
  // Compares the contents, since a new profile may hold equal items as other objects.
  const auto isSame = [](const ShopItem& a, const ShopItem& b) { return *a == *b; };
  // An empty list must not stop here. After OnShow both lists can be empty and thus equal, yet
  // SetActive(false) below still has to hide the section.
  if (!items.empty() && std::ranges::equal(items, _shownItems, isSame)) return;
  _shownItems = std::move(items);
  if (!_shopSlots.empty()) TooltipExtensions::HideTooltips();  // They may explain what is gone.
  // The loop below takes the size of _shopSlots as the index of the next slot, so it relies on the
  // vector being empty after this call.
  _pool->ReleaseMany(_shopSlots);
  for (const auto& item : _shownItems)
    _shopSlots.emplace_back(_pool->GetOrCreate(HolderOf(_shopSlots.size())))
        ->Init(item, _model.onBuyItem, areDailyOffers);
  GetGameObject()->SetActive(!_shownItems.empty());
}

// Ignores the case of the id and looks only at slots now filled. Without a match the result is
// null, which tells the scroll to try the next group.
Ref<RectTransform> ItemsGroupView::GetItemRectTransform(const std::string& id) const {
  const auto slot = std::ranges::find_if(_shopSlots, [&](const auto& one) { return EqualIgnoringCase(one->Id(), id); });
  return slot == _shopSlots.end() ? Ref<RectTransform>() : (*slot)->template GetComponent<RectTransform>();
}

void ItemsGroupView::Visit(Fields& fields) {
  fields("_pool", _pool);
  fields("_list", _list);
}

void DailyOffersShopGroupView::OnWake() {
  _refreshDailyOffersButton->ClickedAsync.Subscribe(this, &DailyOffersShopGroupView::TryRefreshDailyOffers);
}

void DailyOffersShopGroupView::RefreshItems() {
  Fill(DailyOffers(), true);
  _refreshDailyOffersButtonText->SetText(
      Format("{0}", MetaServer::Config()->dailyOffersSettings.OrEmpty().refreshPrice));
  UpdateRefreshTime();
}

void DailyOffersShopGroupView::OnFrame() {
  // The text shows only hours and minutes, so it is renewed when the timer expires and not in
  // every frame.
  if (_refresh.Expired()) UpdateRefreshTime();
}

void DailyOffersShopGroupView::UpdateRefreshTime() {
  // Uses the synchronized clock, the same one that decides below whether the day is over.
  const auto now = protomodel::SynchronizedNow();
  const TimeParts left(std::chrono::milliseconds(DailyOfferOps::GetNextRefreshTime(*MetaServer::Config()) - now));
  _refreshTimeText->SetText(TranslateWith("Shop/REFRESH_TIME", left.hours, left.minutes));
}

// Renews the offers for tokens. The day, the means to pay and the premise are checked in turn
// before the server is asked, and a failure at any of them ends the task without a request.
Task<> DailyOffersShopGroupView::TryRefreshDailyOffers() {
  // A new day brings new ones for nothing.
  const auto end = DailyOfferOps::GetNextRefreshTime(*MetaServer::Config());
  // Holds until the day ends or the refreshed value of the profile changes. Either means that the
  // offers the player wanted to replace are already others.
  const Premise isSameDay([end, refreshed = MetaServer::Profile()->dailyOffers.OrEmpty().refreshed] {
    return protomodel::SynchronizedNow() < end && MetaServer::Profile()->dailyOffers.OrEmpty().refreshed == refreshed;
  });
  // Read once before the first wait, so the price that is checked is also the one reported to
  // analytics.
  const int price = MetaServer::Config()->dailyOffersSettings.OrEmpty().refreshPrice;
  // The order matters: the refill may keep the player waiting, so the premise is tested again
  // after it. If the player starts a minute before the end and comes back two minutes later,
  // nothing is requested.
  if (!co_await purchases::KnowToday() ||
      !CanPay(co_await GlobalServices::Get<ICurrencyRefillService>()->CheckAndRefill(CurrencyId::Tokens, price, true,
                                                                                     isSameDay.UntilOver())) ||
      !isSameDay.Holds())
    co_return;
  const auto areNew =
      co_await AwaitAnswer(&MetaServer::RefreshDailyOffers, SomethingWentWrongSeverity::ProcessPurchaseResultFailed);
  // Comes before the test of the answer, so the section shows what the profile holds now even if
  // the request failed.
  RefreshItems();
  if (!areNew) co_return;
  ZellAnalytics::ItemSpent({"Tokens", price, ItemSpendItemType::currency}, NonItemGainType::RefreshDailyOffers);
  // Only a successful refresh gets here. The task stays unfinished for this time, so the click
  // isn't done with as soon as the new offers appear.
  co_await Delay(kDoubleClick);
}

void DailyOffersShopGroupView::Visit(Fields& fields) {
  ItemsGroupView::Visit(fields);
  fields("_refreshDailyOffersButton", _refreshDailyOffersButton);
  fields("_refreshDailyOffersButtonText", _refreshDailyOffersButtonText);
  fields("_refreshTimeText", _refreshTimeText);
}

void LootboxShopGroupView::RefreshItems() {
  Fill(Lootboxes(), false);
  // Raised on every refresh, even if Fill found nothing new and left the slots alone.
  UIService::RaiseNew<ShopLootboxRefreshedEvent>();
}

std::vector<ShopItem> CurrenciesGroupView::GetItems() const {
  auto items = MetaServer::Config()->RetrieveBankItems(*MetaServer::Profile());
  std::erase_if(items, [&](const ShopItem& item) { return !Sells(item->reward); });
  StableSortBy(items, [](const ShopItem& item) { return item->slot; });
  return items;
}

// Looks one level deep: a currency counts if the reward gives it directly or if a lootbox in the
// reward gives it in the player's league. A lootbox inside that lootbox isn't opened.
bool CurrenciesGroupView::Sells(const std::string& reward) const {
  const auto config = MetaServer::Config();
  return std::ranges::any_of(ItemParser::Parse(reward, *config), [&](const auto& item) {
    if (const auto* const currency = item->template As<CurrencyItem>())
      return std::ranges::count(_allowedCurrencyIds, currency->currencyId) > 0;
    const auto& rewards = config->lootboxes.Get(item->Id).OrEmpty().leagueRewards;
    // The test for empty rewards must stay ahead of the clamp, whose upper bound would otherwise
    // be -1 and lie below the lower one.
    if (!item->template As<LootboxItem>() || rewards.empty()) return false;
    // Keeps the index inside the list. With three league rewards, league 7 uses index 2 and a
    // negative league uses index 0.
    const int league = std::clamp(MetaServer::Profile()->LeagueIdx(*config), 0, static_cast<int>(rewards.size()) - 1);
    return std::ranges::any_of(ItemParser::Parse(rewards.Get(league), *config), [&](const auto& inside) {
      const auto* const currency = inside->template As<CurrencyItem>();
      return currency && std::ranges::count(_allowedCurrencyIds, currency->currencyId) > 0;
    });
  });
}

void CurrenciesGroupView::Visit(Fields& fields) {
  ItemsGroupView::Visit(fields);
  fields("_shopGroup", _shopGroup);
  fields("_allowedCurrencyIds", _allowedCurrencyIds);
}

void TokensGroupView::OnWake() { _offerwallButton->Clicked.Subscribe(this, &TokensGroupView::OnOfferwallClicked); }

Task<> TokensGroupView::OnShow(const ShopModel& model) {
  const auto offerwall = GlobalServices::Get<IOfferwallService>();
  // Must be set before the base class fills the slots, because HolderOf asks whether the banner is
  // active. The banner isn't looked at again until the next OnShow, so an offer wall that gets
  // ready later has no effect before then.
  _offerwallBanner->SetActive(offerwall->IsReady());
  offerwall->RequestOfferwall();
  return CurrenciesGroupView::OnShow(model);
}

Ref<Transform> TokensGroupView::HolderOf(std::size_t slot) const {
  // With a count of 2 and the banner showing, slots 0 and 1 go beside it and slot 2 onwards into
  // the common list. Without the banner all go into the list.
  const bool isBesideBanner = _offerwallBanner->IsActive() && slot < _firstHolderItemsCountWithBanner;
  return isBesideBanner ? _firstItemsHolder : CurrenciesGroupView::HolderOf(slot);
}

void TokensGroupView::OnOfferwallClicked() {
  // Nobody waits for the offer wall here; the token ties the call to the life of this component.
  GlobalServices::Get<IOfferwallService>()->ShowOfferwall(DestroyToken()).Forget();
}

void TokensGroupView::Visit(Fields& fields) {
  CurrenciesGroupView::Visit(fields);
  fields("_offerwallBanner", _offerwallBanner);
  fields("_firstItemsHolder", _firstItemsHolder);
  fields("_firstHolderItemsCountWithBanner", _firstHolderItemsCountWithBanner);
  fields("_offerwallButton", _offerwallButton);
}

void AghanimShopSlot::OnButtonClicked() {
  const auto profile = MetaServer::Profile();
  const auto hub = GlobalServices::Get<OpenGameHub>();
  (_openDailyRewards ? hub->OpenDailyRewards(profile->Id(), profile->Tag())
                     : hub->OpenHub(profile->Id(), profile->Tag()))
      .Forget();
}

void AghanimShopSlot::Visit(Fields& fields) {
  fields("_button", _button);
  fields("_openDailyRewards", _openDailyRewards);
}

Task<> WebshopGroupView::OnShow(const ShopModel&) {
  // Decided only when the shop is shown. This section doesn't follow the profile, so finishing the
  // tutorial later changes nothing until the next OnShow.
  GetGameObject()->SetActive(IsFlagOn(FeatureNames::featureAghanimShopGroup) &&
                             TutorialController::IsCompleted(simulation::TutorialId::CardTraining, true));
  return CompletedTask();
}

}  // namespace game::shop
