/*
 * Fills a shop card from the item that it sells and keeps its button locked while that item can't
 * be bought. Init stores the item and its first reward, picks the look, starts the price and then
 * calls Fill, which each kind of slot overrides. A press goes through OpenSlotBuy to the callback
 * that Init was given. The reasons for a lock are kept as flags: the base waits for a price, a
 * single item may be bought already, and a lootbox may wait for its ad. UpdateButton has to follow
 * each change of such a flag, since nothing else carries it to the button.
 */
#include "features/shop/shop_slots.h"

#include <algorithm>
#include <chrono>

#include "features/purchases/drop_chances.h"
#include "framework/localisation/localized_time.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "framework/storage/player_prefs_wrap.h"
#include "framework/utils/display_text.h"
#include "meta/items/item_parser.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/core/text.h"
#include "platform/localisation/localisation.h"
#include "platform/storage/player_keys.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/pointer.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/inventory/items.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/shop.proto.h"
#include "services/ads/ads_manager.h"
#include "services/guidance/game_triggers.h"
#include "services/guidance/tutorial_controller.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/items/higher_services.h"
#include "ui/items/item_facts.h"
#include "ui/items/item_titles.h"
#include "ui/items/tooltip_extensions.h"
#include "ui/visual/item_looks.h"
#include "ui/visual/visual_config.h"

namespace game::shop {
namespace {

PlayerPrefsWrapBool HasCollectedDailyOffer() { return {KeyOfPlayer("FirstCollectDailyOffer"), false}; }

bool AreTutorialsCompleted() {
  return TutorialController::IsCompleted(simulation::TutorialId::FTUE2, true) &&
         TutorialController::IsCompleted(simulation::TutorialId::CardTraining, true);
}

// Only card shards and generals can be new; any other kind of item gives false, whatever the
// inventory holds.
bool IsNew(const Item& reward) {
  const auto& inventory = MetaServer::Profile()->inventory.OrEmpty();
  return (reward.As<CardShardItem>() && !inventory.cards.Find(reward.Id)) ||
         (reward.As<GeneralItem>() && !inventory.generals.Find(reward.Id));
}

struct Shards {
  int owned = 0;
  int needed = 0;  // for the next level; 0 for whatever the player doesn't have yet, or can't raise
};

// The cost is looked up under the current level: 30 shards at level 2, with a cost of 50 stored
// under 2, give {30, 50}. A null reward, another kind of item or one that the inventory lacks ends
// in {0, 0}, and ShowOwned then hides the bar.
Shards ShardsOf(const Item* reward) {
  const auto profile = MetaServer::Profile();
  const auto config = MetaServer::Config();
  const auto& inventory = profile->inventory.OrEmpty();
  if (reward && reward->As<GeneralItem>())
    if (const auto& general = inventory.generals.Get(reward->Id))
      return {general->shards, config->generalsSettings.OrEmpty().upCostByLevel.Get(general->level)};
  if (reward && reward->As<CardShardItem>())
    if (const auto& card = inventory.cards.Get(reward->Id)) {
      // Cards have a ladder of costs for each rarity, while all generals share one, so the rarity
      // has to be found first.
      const auto rarity = config->cards.Get(reward->Id).OrEmpty().rarity;
      const auto& ladder = config->cardsSettings.OrEmpty().byRarity.Get(rarity).OrEmpty();
      return {card->shards, ladder.upCostByLevel.Get(card->level)};
    }
  return {};
}

// Cards and jokers are shown by themselves, everything else by the look of its kind.
bool HasOwnPicture(const Item* reward) {
  return reward && (reward->As<CardShardItem>() || reward->As<MasteryPointItem>() || reward->As<GeneralItem>() ||
                    reward->As<JokerItem>() || reward->As<MasteryJokerItem>());
}

// Gives the key under which the look of a daily offer is found. A currency is looked up by its own
// id in lower case; a missing reward or an unlisted kind falls back to the default look.
std::string LookOf(const Item* reward) {
  if (!reward) return "default";
  if (reward->As<CardShardItem>() || reward->As<GeneralItem>()) return "shards";
  if (reward->As<CurrencyItem>()) return ToLower(reward->Id);
  if (reward->As<MasteryPointItem>()) return "mastery";
  if (reward->As<JokerItem>()) return "joker";
  return reward->As<MasteryJokerItem>() ? "joker_mastery" : "default";
}

AmountIcon AmountIconOf(const Item& reward) {
  if (reward.As<MasteryPointItem>()) return AmountIcon::MasteryPoints;
  if (reward.As<JokerItem>()) return AmountIcon::Jokers;
  return reward.As<MasteryJokerItem>() ? AmountIcon::MasteryJokers : VisualConfigUtils::GetAmountIcon(reward);
}

// A lootbox shows the amount of the first item in it.
std::int64_t AmountOf(const Item& reward) {
  if (!reward.As<LootboxItem>()) return reward.Amount;
  const auto config = MetaServer::Config();
  const auto& rewards = config->lootboxes.Get(reward.Id).OrEmpty().leagueRewards;
  if (rewards.empty()) return reward.Amount;
  // The index is kept within the list: with three entries, 5 reads entry 2 and -1 reads entry 0.
  // The check for an empty list has to come first, because clamp requires a lower bound that isn't
  // above the upper one.
  const int league = std::clamp(MetaServer::Profile()->LeagueIdx(*config), 0, static_cast<int>(rewards.size()) - 1);
  const auto first = FirstItemOf(rewards.Get(league));
  return first ? first->Amount : reward.Amount;
}

// Comes with the first purchase of a pack.
std::int64_t BonusOf(const protomodel::shop::Item& item) {
  if (MetaServer::Profile()->gameInfo.OrEmpty().packPurchases.Find(item.packId)) return 0;
  const auto bonus = ItemParser::Parse(item.bonusReward, *MetaServer::Config());
  // Only a bonus of exactly one item has an amount to show. None or several count as 0, which
  // hides the bonus in ShowOwned.
  return bonus.size() == 1 ? bonus.front()->Amount : 0;
}

// Mastery points are those of a unit.
protomodel::cards::Nation NationOf(const Item& reward) {
  if (const auto* const points = reward.As<MasteryPointItem>())
    return MetaServer::Config()->cards.Get(points->CardId).OrEmpty().nation;
  return VisualConfigUtils::GetNation(reward);
}

}  // namespace

void ShopSlotUIObjectIdUpdater::UpdateObjectId(const ShopSlot& slot) {
  using enum UIElementId;
  const auto id = slot.Id();
  const bool isTutorialOffer = id == _secondTutorialFirstOfferId || id == _secondTutorialSecondOfferId;
  // Both offers of the second tutorial share one element id. Any other item gets the common id,
  // which also takes a tutorial's id away from a slot that is filled anew.
  uiObject->UpdateId(id == _tutorialLootboxId ? WidgetShopScreen_MetaTutorialLootbox
                     : isTutorialOffer        ? WidgetShopScreen_SecondMetaTutorialFirstOffer
                                              : WidgetShopScreen_ShopSlot);
}

void ShopSlotUIObjectIdUpdater::Visit(Fields& fields) {
  BaseDynamicUIObjectIdUpdater::Visit(fields);
  fields("_tutorialLootboxId", _tutorialLootboxId);
  fields("_secondTutorialFirstOfferId", _secondTutorialFirstOfferId);
  fields("_secondTutorialSecondOfferId", _secondTutorialSecondOfferId);
}

void ShopSlot::OnWake() { _button->ClickedAsync.Subscribe(this, &ShopSlot::OpenSlotBuy); }

// May run again on the same slot with another item, which must not be null. The item, the daily
// flag and the first reward are set before GetVisualConfig and Fill, because the overrides of both
// read them.
void ShopSlot::Init(ShopItem shopItem, BuyItem onBuyItem, bool isDailyOffer) {
  // The items are compared by value, not by pointer. An equal item leaves a press in progress
  // alone; a different one drops it, so that a press begun on one item doesn't buy another.
  if (_shopItem && *_shopItem != *shopItem) PointerInput::ForgetPress(GetGameObject());
  _shopItem = std::move(shopItem);
  _onBuyItem = std::move(onBuyItem);
  _isDailyOffer = isDailyOffer;
  _firstReward = FirstItemOf(_shopItem->reward);
  _goods->SetLook(GetVisualConfig());
  // The price reports through this callback when its waiting starts or stops. The flag feeds
  // IsLocked, so the button is updated along with it.
  _goodsPrice->Init(_shopItem, [this](bool isWaiting) {
    _isWaitingForPrice = isWaiting;
    UpdateButton();
  });
  _idUpdater->UpdateObjectId(*this);
  Fill();
  UpdateButton();
}

std::string ShopSlot::Id() const { return _shopItem ? std::string(_shopItem->id) : ""; }

ShopItemResource& ShopSlot::GetVisualConfig() const {
  return VisualConfigProvider::ShopItemResourceConfig().Get(_shopItem->visualType);
}

// IsLocked is virtual, so this one line also covers the reasons that the derived slots add.
void ShopSlot::UpdateButton() { _button->SetInteractable(!IsLocked()); }

Task<> ShopSlot::OpenSlotBuy() {
  // The lock is checked again at the press itself, so a locked slot neither reports a click nor
  // reaches the callback.
  if (IsLocked()) co_return;
  ReportButtonClick(_idUpdater->Id());
  co_await _onBuyItem(_shopItem, this);
}

void ShopSlot::Visit(Fields& fields) {
  fields("_goods", _goods, ".");
  fields("_goodsPrice", _goodsPrice);
  fields("_button", _button);
  fields("_idUpdater", _idUpdater);
}

void ShopSlotSingleItem::OnWake() {
  ShopSlot::OnWake();
  if (_info) _info->Clicked.Subscribe(this, &ShopSlotSingleItem::ShowTooltip);
  // Before Init there is no item, and ShowOwned dereferences it, hence the check. A change of the
  // profile refreshes only what the player owns; whether the slot counts as bought stays as Fill
  // or Purchase left it.
  _onProfile = FollowProfile(this, [this] {
    if (Sold()) ShowOwned();
  });
}

// A daily offer ignores its own visual type and takes its look from the first reward.
ShopItemResource& ShopSlotSingleItem::GetVisualConfig() const {
  if (!IsDailyOffer()) return ShopSlot::GetVisualConfig();
  return VisualConfigProvider::ShopItemResourceConfig().Get(LookOf(FirstReward().get()));
}

void ShopSlotSingleItem::Fill() {
  const auto& reward = FirstReward();
  auto& goods = Goods();
  goods.SetFlags(*Sold());
  if (reward) {
    goods.SetAmount(ToShortString(AmountOf(*reward)));
    goods.SetAmountIcon(AmountIconOf(*reward));
  }
  if (HasOwnPicture(reward.get())) {
    goods.SetName(VisualConfigUtils::GetName(*reward));
    goods.SetRarity(VisualConfigUtils::GetRarity(*reward));
    goods.SetPicture(reward);
  }
  ShowNation(_nation, reward ? NationOf(*reward) : protomodel::cards::Nation::NoNation);
  SetVisible(_info, reward != nullptr);
  ShowOwned();
  // A daily offer that is no longer enabled counts as bought. Passing false matters as well: it
  // clears the mark when the slot is filled with another item.
  ShowAsBought(IsDailyOffer() && !Sold()->enabled);
}

// What the player has of it by now, wherever that came from.
void ShopSlotSingleItem::ShowOwned() {
  const auto& reward = FirstReward();
  SetVisible(_flagNew, reward && IsNew(*reward));
  if (_shardsBar) {
    const auto [owned, needed] = ShardsOf(reward.get());
    _shardsBar->GetGameObject()->SetActive(needed > 0);
    _shardsBar->Set(owned, needed);
  }
  const auto bonus = BonusOf(*Sold());
  SetVisible(_bonusWidget, bonus > 0);
  if (_bonusText) _bonusText->SetText("+" + ToShortString(bonus));
}

// The flag is set first, because UpdateButton at the end reads it through IsLocked. The glow is
// kept for free daily offers that are still to be taken, and waits until both tutorials are
// completed.
void ShopSlotSingleItem::ShowAsBought(bool isBought) {
  _isBought = isBought;
  SetVisible(_purchased, isBought);
  SetVisible(_price, !isBought);
  Goods().SetGlowing(IsDailyOffer() && !isBought && Sold()->priceAmount == 0 && AreTutorialsCompleted());
  UpdateButton();
}

// A pack can be bought again, so nothing changes for it here. A daily offer is marked at once,
// without waiting for the next Fill.
void ShopSlotSingleItem::Purchase() {
  if (!IsDailyOffer()) return;
  // Only a free offer counts as collected. The flag is stored before the event goes out, so later
  // free offers don't send it again.
  if (Sold()->priceAmount == 0 && !HasCollectedDailyOffer()) {
    HasCollectedDailyOffer().SetValue(true);
    ZellAnalytics::EngagementEvent("firstCollectDailyOffer");
  }
  ShowAsBought(true);
}

void ShopSlotSingleItem::ShowTooltip() {
  if (FirstReward()) TooltipExtensions::ShowTooltip(*FirstReward(), _info->GetTransform()->Position(), {});
}

void ShopSlotSingleItem::Visit(Fields& fields) {
  ShopSlot::Visit(fields);
  fields("_flagNew", _flagNew, "");
  fields("_purchased", _purchased, "");
  fields("_bonusWidget", _bonusWidget, "");
  fields("_bonusText", _bonusText, "");
  fields("_info", _info, "");
  fields("_nation", _nation, "");
  fields("_shardsBar", _shardsBar, "");
  fields("_price", _price, "");
}

void ShopSlotDropPreview::Initialize(const protomodel::shop::Item& shopItem) {
  std::vector<std::string> units;
  // Spaces around the commas are trimmed away, and the loop ends when no text is left: "A, B"
  // gives A and B.
  for (auto rest = Trimmed(shopItem.previewUnits); !rest.empty();) units.emplace_back(Trimmed(TakePart(rest, ',')));
  // Units that the config doesn't know are dropped before anything is counted. If none remain, the
  // whole preview is hidden.
  std::erase_if(units, [config = MetaServer::Config()](const auto& id) { return !config->cards.Find(id); });
  GetGameObject()->SetActive(!units.empty());
  if (units.empty()) return;
  // Pictures without a unit are switched off, and units beyond the last picture aren't drawn. The
  // borders share the index, so each picture in use needs a border of its own.
  for (std::size_t i = 0; i < _items.size(); ++i) {
    _items[i]->GetGameObject()->SetActive(i < units.size());
    if (i >= units.size()) continue;
    const auto unit = std::make_shared<CardShardItem>(units[i], 1);
    _items[i]->Init(unit, 0).Forget();
    _borders[i]->SetColor(VisualConfigProvider::RarityResourcesConfig()
                              .GetRaritySettings(VisualConfigUtils::GetRarity(*unit))
                              .glowSettings.color);
  }
  const auto chances = purchases::ChanceGetter::GetChanceCollection(shopItem.reward);
  const auto things =
      std::ranges::count_if(chances, [](const ChanceItem& entry) { return !entry.item->As<CurrencyItem>(); });
  // Currencies don't count as things: 12 chances with 2 currencies among them, less 3 listed
  // units, show "+7". The signed size matters, since 2 things against 3 units must give -1 and
  // hide the label rather than wrap to a huge number.
  const auto more = things - std::ssize(units);
  _moreCount->GetGameObject()->SetActive(more > 0);
  _moreCount->SetText(Format("+{0}", more));
}

void ShopSlotDropPreview::Visit(Fields& fields) {
  fields("_items", _items);
  fields("_borders", _borders);
  fields("_moreCount", _moreCount);
}

void ShopSlotLootbox::OnWake() {
  ShopSlot::OnWake();
  _infoButton->Clicked.Subscribe(this, &ShopSlotLootbox::OpenSlotInfo);
}

bool ShopSlotLootbox::IsForAd() const { return !Sold()->adsPlacementId.empty(); }

void ShopSlotLootbox::Fill() {
  Goods().SetAmount(Translate(GetVisualConfig().DescriptionKey));
  Goods().SetFooterColor(GetVisualConfig().ButtonBuyColor);
  Goods().SetFlags(*Sold());
  _adSign->SetActive(IsForAd());
  if (_dropPreview) {
    // The preview is switched on before Initialize, which may switch it off again when it finds no
    // units to show.
    _dropPreview->GetGameObject()->SetActive(!IsForAd());
    if (!IsForAd()) _dropPreview->Initialize(*Sold());
  }
  // Needed without an ad too: it clears the waiting flag and brings the price back if the slot
  // held a lootbox for an ad before.
  UpdateAd();
}

void ShopSlotLootbox::OnFrame() {
  constexpr int kPeriod = 15;
  // The cooldown and the loading of an ad are polled here, on every 15th frame, which is four
  // times a second at 60 frames. Until Init there is no item to ask about.
  if (Sold() && IsForAd() && GameTime::FrameCount() % kPeriod == 0) UpdateAd();
}

void ShopSlotLootbox::UpdateAd() {
  const std::chrono::milliseconds left(MetaServer::Profile()->GetTimeLeftMilli(Sold()->adsPlacementId));
  const bool isCoolingDown = left.count() > 0;
  // While the cooldown runs, the ads manager isn't asked at all; afterwards the lootbox still
  // waits until a rewarded video is available.
  _isWaitingForAd =
      IsForAd() && (isCoolingDown || !GlobalServices::Get<IAdsManager>()->IsAdAvailable(AdsType::RewardedVideo));
  _cooldown->SetActive(_isWaitingForAd);
  _price->SetActive(!_isWaitingForAd);
  Goods().SetGlowing(IsForAd() && !_isWaitingForAd && AreTutorialsCompleted());
  // A cooldown takes precedence over the missing ad. With 90 seconds left the text comes from
  // GetCountdown; at exactly 60 seconds or less it shows minutes and seconds.
  if (_isWaitingForAd)
    _timer->SetText(!isCoolingDown                   ? Translate("Shop/NO_AD")
                    : left > std::chrono::minutes(1) ? GetCountdown(left)
                                                     : GetLocalizedMinutesSecondsTime(left));
  UpdateButton();
}

void ShopSlotLootbox::OpenSlotInfo() { GlobalServices::Get<ILootboxContentsWindow>()->Open(Sold()->reward); }

void ShopSlotLootbox::Visit(Fields& fields) {
  ShopSlot::Visit(fields);
  fields("_infoButton", _infoButton);
  fields("_dropPreview", _dropPreview, "");
  fields("_adSign", _adSign);
  fields("_cooldown", _cooldown);
  fields("_timer", _timer);
  fields("_price", _price);
}

}  // namespace game::shop
