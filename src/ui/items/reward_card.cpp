/*
 * Fills a reward card from an item, the chance of one or a change of rating. For an item, Fill
 * keeps it and sets up the body, the extras, the rarity and the footer's layout; the footer's text
 * follows, and the picture comes last because it is loaded asynchronously. The free functions at
 * the top choose rarity, icon and term by the item's type. Cards are reused, so each filling first
 * undoes what the last one may have left. Derived cards change single steps by overriding them,
 * and the rating card runs the steps itself, without an item.
 */
#include "ui/items/reward_card.h"

#include <algorithm>
#include <cmath>

#include "framework/locators/find_service.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "framework/utils/display_text.h"
#include "meta/server/meta_server.h"
#include "meta/server/profile_observer.h"
#include "platform/localisation/localisation.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/inventory/items.proto.h"
#include "protomodel/unitskin/unitSkin.proto.h"
#include "ui/items/item_facts.h"
#include "ui/items/item_titles.h"
#include "ui/items/rarity_views.h"
#include "ui/items/reward_details.h"
#include "ui/items/skin_bonuses.h"
#include "ui/items/tooltip_extensions.h"
#include "ui/visual/item_looks.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/labeled_bars.h"

namespace game {
namespace {

using protomodel::cards::Rarity;
using protomodel::common::CurrencyId;
using Footer = UICardFooterGroup::Types;

const LoggerOf<UIRewardCard> s_log;

// True if the item is at least one of the kinds; the fold stops at the first that matches.
template <class... Kinds>
bool IsAny(const Item& item) {
  return (item.As<Kinds>() || ...);
}

// May be null, so callers test the result before they read a term or a rarity from it.
const RewardResource* RewardLookOf(const Item& item) {
  return VisualConfigProvider::RewardResourcesConfig().TryGetResource(item.Id);
}

// An entry with an empty term is treated like no entry at all.
std::string ResourceTermOr(const Item& item, const std::string& defaultTerm) {
  const auto* const look = RewardLookOf(item);
  return look && !look->term.empty() ? look->term : defaultTerm;
}

// The ranks of currencies are fixed here, and a currency that isn't listed counts as common.
Rarity RarityOf(CurrencyId currency) {
  switch (currency) {
    case CurrencyId::Tokens: return Rarity::Legendary;
    case CurrencyId::Contracts: return Rarity::Rare;
    case CurrencyId::CosmeticsTickets:
    case CurrencyId::SkillPoints: return Rarity::Epic;
    default: return Rarity::Common;
  }
}

// Asks the configuration of the item's own kind first; a mastery point takes the rarity of the
// card it belongs to. Kinds without a case of their own end at the reward resources, and whatever
// has no look there is common.
Rarity RarityOf(const Item& item) {
  const auto config = MetaServer::Config();
  if (item.As<CardShardItem>()) return config->cards.At(item.Id)->rarity;
  if (item.As<GeneralItem>()) return config->generalCards.At(item.Id)->rarity;
  if (item.As<UnitSkinItem>()) return config->unitSkins.At(item.Id)->rarity;
  if (const auto* const points = item.As<MasteryPointItem>()) return config->cards.At(points->CardId)->rarity;
  if (const auto* const currency = item.As<CurrencyItem>()) return RarityOf(currency->currencyId);
  if (IsAny<GrowthFundItem, ProfileAvatarItem, ProfileFrameItem>(item)) return Rarity::Legendary;
  if (item.As<MapItem>()) {
    const auto* const look = VisualConfigProvider::MapResourcesConfig().GetResource(item.Id);
    return look ? look->ItemRarity : Rarity::Common;
  }
  if (IsAny<JokerItem, MasteryJokerItem>(item)) {
    const auto* const look = VisualConfigProvider::JokersVisualConfig().GetVisualConfig(item);
    return look ? look->rarity : Rarity::Common;
  }
  const auto* const look = RewardLookOf(item);
  return look ? look->rarity : Rarity::Common;
}

// Gives an icon for each item, even one whose footer is only text. That does no harm to the
// layout, since SetupFooterLayout hands the icon to the other groups, which are hidden then. A
// list with contents gets the icon of shards.
AmountIcon FooterIconOf(const Item& item) {
  if (const auto* const currency = item.As<CurrencyItem>())
    return VisualConfigUtils::CurrencyIdToAmountIcon(currency->currencyId);
  if (item.As<GeneralItem>()) return AmountIcon::GeneralShards;
  if (item.As<MasteryPointItem>()) return AmountIcon::MasteryPoints;
  if (item.As<JokerItem>()) return AmountIcon::Jokers;
  if (item.As<MasteryJokerItem>()) return AmountIcon::MasteryJokers;
  if (item.As<PassPointsItem>()) return AmountIcon::BattlePassPoints;
  return AmountIcon::Shards;
}

// A list that the configuration lacks is read as an empty entry.
std::int64_t ContentCountOf(const Item& list) {
  return MetaServer::Config()->itemsLists.Get(list.Id).OrEmpty().contentCount;
}

// The term of the kind of customisation; absent for a skin without a configuration or a look.
std::optional<std::string> SkinTermOf(const Item& item) {
  const auto& skin = MetaServer::Config()->unitSkins.Get(item.Id);
  if (!skin) return std::nullopt;
  const auto* const look = VisualConfigProvider::CustomizationCardVisualConfig().TryGetCustomizationItemConfigContainer(
      skin->cardId, skin->id);
  const auto* const category =
      look ? VisualConfigProvider::CustomizationCategoryVisualConfig().TryGetItem(look->customType) : nullptr;
  return category ? std::optional(category->customShortName) : std::nullopt;
}

// The term that names the item in the footer; empty for the kinds that show a number.
std::string FooterTermOf(const Item& item, bool showGeneralShards) {
  if (item.As<GeneralItem>() && !showGeneralShards)
    return ResourceTermOr(item, VisualConfigProvider::GeneralResourcesConfig().GeneralItemLoc());
  if (const auto* const fund = item.As<GrowthFundItem>()) {
    auto& looks = VisualConfigProvider::GrowthFundVisualConfig();
    return fund->IsGlobal ? looks.ItemNameLocalization() : looks.GetFundLocale(item.Id);
  }
  if (item.As<MapItem>()) return ResourceTermOr(item, "Maps/MAP_NEW");
  if (item.As<ProfileAvatarItem>()) return ResourceTermOr(item, "ProfileWidget/AVATAR_REWARD_Name");
  if (item.As<ProfileFrameItem>()) return ResourceTermOr(item, "ProfileWidget/FRAME_REWARD_Name");
  if (item.As<EventPassItem>()) return ResourceTermOr(item, "EventPass/REWARD_TITLE");
  // A list passes for a lootbox only without a content count. With one it gets no term, and
  // SetupFooterText shows the count.
  if (item.As<LootboxItem>() || (item.As<ListItem>() && ContentCountOf(item) <= 0))
    return ResourceTermOr(item, "ShopItems/LOOTBOX");
  // Without a configured term this is empty, and SetupFooterText shows the bare amount instead.
  if (IsAny<BattlePassPremiumItem, BattlePassLevelItem>(item)) return ResourceTermOr(item, "");
  return "";
}

// The contents of a lootbox of coins in the player's league, or the nearest one that it knows.
std::shared_ptr<Item> CoinsIn(const Item& lootbox) {
  const auto config = MetaServer::Config();
  const auto& rewards = config->lootboxes.At(lootbox.Id)->leagueRewards;
  // With three leagues last is 2, so an index of 5 becomes 2 and one of -1 becomes 0. The max
  // keeps last at 0 for an empty list, because std::clamp needs a lower bound that isn't above the
  // upper one.
  const int last = std::max(static_cast<int>(rewards.size()) - 1, 0);
  return FirstItemOf(rewards.Get(std::clamp(MetaServer::Profile()->LeagueIdx(*config), 0, last)));
}

// Only jokers have details to lead to; for other items the callback is null.
std::shared_ptr<IRewardCardConfigurator> ConfiguratorOf(const Item& item) {
  if (IsAny<JokerItem, MasteryJokerItem>(item)) return New<JokerRewardCardConfigurator>(FindService<ITooltipSystem>());
  return New<DefaultRewardCardConfigurator>();
}

}  // namespace

void UIRewardCard::CardBody::Visit(Fields& fields) {
  fields("Type", Type);
  fields("ButtonTargetGraphic", ButtonTargetGraphic);
  fields("Highlight", Highlight);
}

void UIRewardCard::Visit(Fields& fields) {
  fields("_button", _button, ".");
  fields("_cardBodies", _cardBodies, "Type");
  fields("_iconImage", _iconImage);
  fields("_isWide", _isWide);
  fields("_shardsBar", _shardsBar, "");
  fields("_unitInfo", _unitInfo, "");
  fields("_flag", _flag, "");
  fields("_masteryHeader", _masteryHeader, "");
  fields("_footerGroups", _footerGroups);
  fields("_loadingObj", _loadingObj);
  fields("_rarityViews", _rarityViews);
  fields("_skinBonuses", _skinBonuses, "");
  fields("clickShowsTooltip", clickShowsTooltip);
}

// Returns before the picture is there, since both overloads of Initialize start the load without
// waiting, and the token has no effect on it. Null fails both casts and so throws like an unknown
// kind. As this is no coroutine, that exception leaves the call itself and not the task.
Task<> UIRewardCard::Init(std::shared_ptr<const IItem> itemAbstract, CancellationToken /*token*/) {
  if (const auto* const chance = dynamic_cast<const ChanceItem*>(itemAbstract.get()))
    Initialize(*chance);
  else if (auto item = std::dynamic_pointer_cast<const Item>(itemAbstract))
    Initialize(std::move(item));
  else
    throw ArgumentOutOfRangeException("itemAbstract");
  return CompletedTask();
}

void UIRewardCard::Initialize(std::shared_ptr<const Item> item, bool showGeneralShards, bool showCardsCounter) {
  InitializeAsync(std::move(item), showGeneralShards, showCardsCounter).Forget();
}

Task<> UIRewardCard::InitializeAsync(std::shared_ptr<const Item> item, bool showGeneralShards, bool showCardsCounter) {
  // A reused card may still hold the chance of its last item, which the tooltip would show for
  // this one.
  _chance.reset();
  // Throws for null, so it has to come before the item is dereferenced for the footer.
  Fill(item, showGeneralShards, showCardsCounter);
  SetupFooterText(*item, showGeneralShards);
  co_await SetupPortrait(item);
}

void UIRewardCard::Initialize(const ChanceItem& chanceItem, bool showCardsCounter) {
  // Turns a fraction into percent with two decimals: 0.12346 gives 1234.6, which is rounded to
  // 1235 and becomes 12.35.
  _chance = std::nearbyint(chanceItem.chance * 10'000) / 100;
  Fill(chanceItem.item, true, showCardsCounter);
  // A skin is named by its kind. Other items show the amount that came with the chance, not the
  // one in the item.
  if (_item->As<UnitSkinItem>())
    SetupFooterText(*_item, true);
  else
    SetFooterValue(chanceItem.amount);
  SetupPortrait(_item).Forget();
}

void UIRewardCard::Fill(const std::shared_ptr<const Item>& item, bool showGeneralShards, bool showCardsCounter) {
  if (!item) throw ArgumentNullException("item");
  // Set before SetupInfo, which may raise OnItemChanged: a listener that calls GetItem must find
  // the new item.
  _item = item;
  SetupInfo(*item, showCardsCounter);
  SetupFooterLayout(GetFooterIcon(*item), GetFooterLayout(*item, showGeneralShards));
}

// Resets the card and then shows what belongs to this kind of item. An override should call it
// first and add its own parts afterwards.
void UIRewardCard::SetupInfo(const Item& item, bool showShardCounter) {
  InitSkins(item);
  ApplyCardBody(item);
  // The extras and _isNew are reset before the branches below, which turn on again what this item
  // needs.
  HideExtras();
  _isNew = false;
  // Works on the highlight that ApplyCardBody has just chosen, so it can't come earlier.
  SetDisplaySelection(false);
  if (item.As<CardShardItem>()) {
    ShowUnitInfo(item.Id);
    ShowCardShards(item.Id);
  } else if (item.As<GeneralItem>()) {
    ShowGeneralShards(item.Id);
  } else if (item.As<UnitSkinItem>()) {
    // A skin counts as new without a look at the profile.
    ShowAsNew();
  } else if (const auto* const points = item.As<MasteryPointItem>()) {
    ShowUnitInfo(points->CardId);
    SetVisible(_masteryHeader, true);
  }
  SetupRarity(RarityOf(item));
  // Has to follow the branches, since they may have shown the bar.
  if (!showShardCounter) SetVisible(_shardsBar, false);
}

void UIRewardCard::InitSkins(const Item& item) {
  if (!_skinBonuses) return;
  SetVisible(_skinBonuses, item.As<UnitSkinItem>() != nullptr);
  if (item.As<UnitSkinItem>()) _skinBonuses->SetSkin(item.Id);
  // Raised for items of other kinds too, and after the bonuses are up to date, so listeners see
  // the part in its new state.
  OnItemChanged.Raise(item);
}

void UIRewardCard::ApplyCardBody(const Item& item) {
  if (_cardBodies.empty()) s_log.Error("You should fill reward card bodies!");
  const auto type = item.As<MasteryPointItem>() ? BodyType::Mastery : BodyType::Default;
  for (const auto& body : _cardBodies) {
    // Highlights go off on each body, not just the chosen one, because the last item may have used
    // another.
    SetVisible(body.Highlight, false);
    SetVisible(body.ButtonTargetGraphic, body.Type == type);
  }
  auto body = std::ranges::find(_cardBodies, type, &CardBody::Type);
  if (body == _cardBodies.end()) body = std::ranges::find(_cardBodies, BodyType::Default, &CardBody::Type);
  if (body == _cardBodies.end()) return s_log.Error("Can't find the body with type={0} and default body.", type);
  if (body->Type != type) s_log.Error("Can't find the body with type={0}.", type);
  _button->SetTargetGraphic(body->ButtonTargetGraphic);
  _button->OnDeselect();
  // SetDisplaySelection and DisplaySelection work on this object, so the selection follows the
  // body in use.
  _highlightObj = body->Highlight;
}

// Also called by the rating card, which doesn't go through SetupInfo.
void UIRewardCard::HideExtras() {
  SetVisible(_flag, false);
  SetVisible(_unitInfo, false);
  SetVisible(_shardsBar, false);
  SetVisible(_masteryHeader, false);
}

void UIRewardCard::ShowUnitInfo(const std::string& cardId) {
  if (!_unitInfo) return;
  _unitInfo->Setup(*MetaServer::Config()->cards.At(cardId));
  SetVisible(_unitInfo, true);
}

// The card is new if the player lacks it or ProfileObserver still reports it as new. The cost is
// looked up by the rarity and the present level, or by the rarity's default level for a card the
// player lacks. With 15 shards at level 2 and a cost of 20 entered for level 2, the bar gets 15 of
// 20.
void UIRewardCard::ShowCardShards(const std::string& cardId) {
  const auto profile = MetaServer::Profile();
  const auto& card = profile->inventory.OrEmpty().cards.Get(cardId);
  if (!card || ProfileObserver::IsNewCard(cardId)) ShowAsNew();
  const auto config = MetaServer::Config();
  const auto& ladder = config->cardsSettings.OrEmpty().byRarity.Get(config->cards.At(cardId)->rarity).OrEmpty();
  ShowShards(card.OrEmpty().shards, ladder.upCostByLevel.Get(card ? card->level : ladder.defaultLevel));
}

// Like ShowCardShards, but generals share one table of costs whatever their rarity, and one that
// the player lacks is taken to be at level 1.
void UIRewardCard::ShowGeneralShards(const std::string& generalId) {
  const auto profile = MetaServer::Profile();
  const auto& general = profile->inventory.OrEmpty().generals.Get(generalId);
  if (!general || ProfileObserver::IsNewGeneral(generalId)) ShowAsNew();
  const auto config = MetaServer::Config();
  const auto& costs = config->generalsSettings.OrEmpty().upCostByLevel;
  ShowShards(general.OrEmpty().shards, costs.Get(general ? general->level : 1));
}

// A card at its highest level needs nothing more, and has no bar.
void UIRewardCard::ShowShards(int shards, int needed) {
  if (!_shardsBar || needed <= 0) return;
  SetVisible(_shardsBar, true);
  _shardsBar->Set(shards, needed);
}

void UIRewardCard::ShowAsNew() {
  // Set even on a card without a flag, because InNew must answer regardless of what can be shown.
  _isNew = true;
  if (!_flag) return;
  _flag->Setup(ShopFlagType::New);
  SetVisible(_flag, true);
}

void UIRewardCard::SetDisplaySelection(bool isSelected) { SetVisible(_highlightObj, isSelected); }

void UIRewardCard::SetupRarity(Rarity rarity) {
  for (const auto& view : _rarityViews) view->Setup(rarity);
}

// A general has an icon only if its amount is shown, and a list only if it has a content count.
// FooterTermOf makes the opposite tests, so change both together, or a name would stand beside an
// icon.
Footer UIRewardCard::GetFooterLayout(const Item& item, bool showGeneralShards) const {
  const bool hasIcon =
      IsAny<CardShardItem, CurrencyItem, MasteryPointItem, JokerItem, MasteryJokerItem, PassPointsItem>(item) ||
      (item.As<GeneralItem>() && showGeneralShards) || (item.As<ListItem>() && ContentCountOf(item) > 0);
  return hasIcon ? Footer::IconText : Footer::TextOnly;
}

// A missing appearance is logged and leaves the footer without a sprite, but doesn't stop the
// filling.
Ref<Sprite> UIRewardCard::GetFooterIcon(const Item& item) const {
  const auto icon = FooterIconOf(item);
  const auto* const appearance = ShopVisualConfig::GetAmountIconAppearance(icon);
  if (!appearance) s_log.Error("Item amount icon matching type '{0}' not found.", icon);
  return appearance ? appearance->sprite : nullptr;
}

// The groups are alternatives: those of the given type are shown and the others hidden, and all
// but the text-only ones receive the icon.
void UIRewardCard::SetupFooterLayout(Ref<Sprite> icon, Footer type) {
  for (const auto& group : _footerGroups) {
    SetVisible(group, group->Type() == type);
    if (group->Type() != Footer::TextOnly) group->TrySetIcon(icon);
  }
}

// The first match wins: the kind of a skin, the coins in a lootbox of coins, a term, and last the
// plain amount.
void UIRewardCard::SetupFooterText(const Item& item, bool showGeneralShards) {
  const auto amount = std::to_string(item.As<ListItem>() ? ContentCountOf(item) : item.Amount);
  if (item.As<UnitSkinItem>()) {
    SetFooterTerm(SkinTermOf(item).value_or(_footerLocKey));
  } else if (item.As<LootboxItem>() && IsCoinsLootbox(item)) {
    // Shows how many coins are inside, not how many boxes there are.
    if (const auto coins = CoinsIn(item)) SetFooterValue(ToShortString(coins->Amount));
  } else if (auto term = FooterTermOf(item, showGeneralShards); !term.empty()) {
    // The two battle pass kinds put their amount into the term as its parameter; other terms stand
    // alone.
    SetFooterTerm(std::move(term),
                  IsAny<BattlePassPremiumItem, BattlePassLevelItem>(item) ? std::optional(amount) : std::nullopt);
  } else {
    SetFooterValue(amount);
  }
}

void UIRewardCard::SetFooterValue(const std::string& text) {
  // Without this the next change of language would replace the value with the term of an earlier
  // text.
  _footerLocKey.clear();
  TryUpdateText(text);
}

// Keeps the term rather than its translation, so that it can be translated anew. The parameter is
// replaced as well, even by nothing, or one from an earlier item would get into this term.
void UIRewardCard::SetFooterTerm(std::string term, std::optional<std::string> parameter) {
  _footerLocKey = std::move(term);
  _footerParameter = std::move(parameter);
  TryUpdateTextLocalization();
}

// Runs for a new term and again at each change of language while the card is enabled. A plain
// value has no key and is left alone.
void UIRewardCard::TryUpdateTextLocalization() {
  if (_footerLocKey.empty()) return;
  TryUpdateText(_footerParameter ? TranslateWith(_footerLocKey, *_footerParameter) : Translate(_footerLocKey));
}

// Hidden groups get the text too, so it makes no difference whether the layout is chosen before or
// after.
void UIRewardCard::TryUpdateText(const std::string& text) {
  for (const auto& group : _footerGroups) group->TrySetText(text);
}

// Of loads that overlap only the newest may change the card. If the load for item A is still
// waiting when one for B begins, A's is cancelled, and A's picture is dropped even if it arrives
// last.
Task<> UIRewardCard::SetupPortrait(std::shared_ptr<const Item> item) {
  const auto load = _portraitLoad.Begin(DestroyToken());
  // Hidden at once, so that the last item's picture doesn't stand beside the new item's text.
  SetVisible(_iconImage, false);
  SetVisible(_loadingObj, true);
  const auto* const map = item->As<MapItem>();
  try {
    const auto sprite = co_await (map ? VisualConfigUtils::GetMapSprite(*map, _isWide)
                                      : VisualConfigUtils::GetSprite(item, _assetProvider.Get(), -1));
    // The local load is asked before the card is touched, because the card may have been released
    // or destroyed during the wait.
    if (!load.IsCancelled()) ShowPortrait(sprite);
  } catch (...) {
    // Removes the loading sign and leaves the picture hidden. The exception goes on, so whoever
    // awaits InitializeAsync learns of the failure.
    if (!load.IsCancelled()) ShowPortrait(nullptr);
    throw;
  }
}

void UIRewardCard::ShowPortrait(Ref<Sprite> sprite) {
  // Ends a load that is still under way, whose picture would replace this one later. The rating
  // card needs this, as it sets its picture directly.
  _portraitLoad.Cancel();
  _iconImage->SetSprite(sprite);
  SetVisible(_iconImage, sprite != nullptr);
  SetVisible(_loadingObj, false);
}

void UIRewardCard::OnRelease() {
  // Cancelled before the assets are released, so that a late load can't put a picture on a card
  // that is back in the pool.
  _portraitLoad.Cancel();
  _assetProvider.Release();
}

void UIRewardCard::OnEnable() {
  // OnDisable has cancelled the old source, and a cancelled one can't be used again.
  _whileEnabled = {};
  _button->ClickedAsync.Subscribe(this, &UIRewardCard::OnClick);
  _subscriptions.push_back(Localisation::LanguageChanges().Subscribe([this] { TryUpdateTextLocalization(); }));
  _subscriptions.push_back(
      MetaServer::Listen<NewUnitsReceivedEvent>(this, [this](const auto& event) { OnNewUnitsReceived(event); }));
}

void UIRewardCard::OnDisable() {
  if (_button) _button->ClickedAsync.Unsubscribe(this, &UIRewardCard::OnClick);
  _subscriptions.clear();
  // The tooltip's callback carries this token, so a rules window that was opened from the card
  // closes when the card is disabled.
  _whileEnabled.Cancel();
}

void UIRewardCard::OnNewUnitsReceived(const NewUnitsReceivedEvent& event) {
  // A card without an item hides its flag whichever unit has arrived.
  if (!_item || _item->Id == event.newUnit) SetVisible(_flag, false);
}

Task<> UIRewardCard::OnClick() {
  if (clickShowsTooltip) ShowTooltip();
  co_await OnClickCommon.Raise();
  co_await OnClickCard.Raise(this);
}

// The chance is absent for a plain item. A new configurator is made for each tooltip, and its
// callback gets the token of the present enabled period.
void UIRewardCard::ShowTooltip() {
  if (!_item) return;
  TooltipExtensions::ShowTooltip(
      *_item, GetTransform()->Position(),
      {.chance = _chance,
       .onShowDetailsClicked = ConfiguratorOf(*_item)->GetShowDetailsCallback(_whileEnabled.Token())});
}

void UiGameOverRewardCard::Visit(Fields& fields) {
  UIRewardCard::Visit(fields);
  fields("valueText", valueText);
}

void UIRatingRewardCard::Visit(Fields& fields) {
  UIRewardCard::Visit(fields);
  fields("plusRatingColor", _plusRatingColor);
  fields("minusRatingColor", _minusRatingColor);
}

// Sets no item, so it calls the single steps in place of Fill and needs its own ShowTooltip. Its
// name hides the base's overloads of Initialize when called on this type.
void UIRatingRewardCard::Initialize(protomodel::cards::Nation nation, int ratingDelta) {
  const auto& look = VisualConfigProvider::NationResourcesConfig().GetResource(nation);
  HideExtras();
  ShowPortrait(look.rewardIcon);
  SetupFooterLayout(look.ratingIcon, Footer::IconText);
  SetupRarity(Rarity::Common);
  // Only a loss has a sign: -12 is written as -12 and a gain of 12 as 12.
  SetFooterValue(std::to_string(ratingDelta));
  // Both texts are kept for ShowTooltip, which has no item to take them from.
  _tooltipTitleText = Translate(look.ratingNameLocKey);
  _tooltipDescText = Translate(look.ratingDescLocKey);
  // A change of zero gets the colour of a gain.
  for (const auto& group : FooterGroups())
    if (const auto label = group->ValueLabel()) label->SetColor(ratingDelta < 0 ? _minusRatingColor : _plusRatingColor);
}

void UIRatingRewardCard::ShowTooltip() {
  TooltipExtensions::ShowSimpleTooltip({_tooltipTitleText, _tooltipDescText}, GetTransform()->Position());
}

void UILootboxRewardCard::Visit(Fields& fields) {
  UIRewardCard::Visit(fields);
  fields("_widgetSpecialReward", _widgetSpecialReward);
  fields("_itemName", _itemName);
  fields("_nation", _nation);
}

// The base goes first because it resets the card; the mark, the name and the nation are added on
// top.
void UILootboxRewardCard::SetupInfo(const Item& item, bool showShardCounter) {
  UIRewardCard::SetupInfo(item, showShardCounter);
  SetVisible(_widgetSpecialReward, _model.showSpecialReward);
  // Used up here, so a reused card doesn't mark its next item as special unless SetModel is called
  // again before that filling.
  ClearModel();
  // Units have their names in their info.
  const auto name = IsAny<CardShardItem, MasteryPointItem>(item) ? "" : VisualConfigUtils::GetName(item);
  SetVisible(_itemName, !name.empty());
  _itemName->SetText(name);
  ShowNation(_nation, VisualConfigUtils::GetNation(item));
}

}  // namespace game
