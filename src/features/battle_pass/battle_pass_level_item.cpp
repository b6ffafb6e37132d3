/*
 * Draws one entry of the pass's track: a free and a premium reward with the connector between
 * levels, or the restart view in their place. Show keeps the level, fills both slots under that
 * key, with rewards from the season's config and claims from the profile, and then draws the
 * connector. The cards in the slots adapt their footer and tooltip to skins and coins. Clicks
 * change no state here but go out through the shared LevelActions, which Connect has to supply
 * before the first click.
 */
#include "features/battle_pass/battle_pass_level_item.h"

#include <utility>

#include "features/battle_pass/battle_pass_progress.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "meta/rules/battle_pass_ops.h"
#include "meta/rules/unit_skins.h"
#include "meta/server/meta_server.h"
#include "platform/animation/tween.h"
#include "platform/localisation/localisation.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/unitskin/unitSkin.proto.h"
#include "ui/items/item_facts.h"
#include "ui/items/tooltip_extensions.h"
#include "ui/visual/visual_config.h"

namespace game::battle_pass {
namespace {

const LoggerOf<UIBattlepassProgressItem> s_log;

// Items other than skins are never owned in this sense, so their state rests on the claim alone.
bool IsOwned(const Item& item) {
  return item.As<UnitSkinItem>() && UnitSkins::HasSkinInProfile(item.Id, *MetaServer::Profile(), *MetaServer::Config());
}

bool HoldsCoins(const Item& item) { return item.As<LootboxItem>() && IsCoinsLootbox(item); }

// SetItem comes first, so that an empty reward reaches the slot as well. An empty reward is normal
// and passes silently, while a text that yields no item is logged; both leave before a state is
// set. A skin that the player already has counts as claimed, even if this level's reward was never
// taken.
void Fill(Ref<RewardSlot> slot, std::string_view reward, bool isClaimed, bool isOpen, bool isReached) {
  const auto item = FirstItemOf(reward);
  slot->SetItem(item);
  if (!item && !reward.empty()) s_log.Error("{0} could not parse item {1}", "UIBattlepassProgressItem", reward);
  if (!item) return;
  const auto state = RewardStateOf(isClaimed || IsOwned(*item), isOpen, isReached);
  slot->SetState(state);
  // Slots may hold another kind of card, which has no such flag. It is written in both directions,
  // so a card that was locked before loses the hint once its state changes.
  if (const auto card = slot->Card()->As<UIBattlepassRewardCard>())
    card->needToShowBattlePassTextInTooltip = state == RewardStates::Locked;
}

}  // namespace

void UIBattlepassRewardCard::Visit(Fields& fields) {
  UIRewardCard::Visit(fields);
  fields("_skinBody", _skinBody);
}

// The body is switched both ways, because the same card can show a skin first and another item
// later.
void UIBattlepassRewardCard::SetupInfo(const Item& item, bool showShardCounter) {
  UIRewardCard::SetupInfo(item, showShardCounter);
  SetVisible(_skinBody, item.As<UnitSkinItem>() != nullptr);
}

UICardFooterGroup::Types UIBattlepassRewardCard::GetFooterLayout(const Item& item, bool showGeneralShards) const {
  return HoldsCoins(item) ? UICardFooterGroup::Types::IconText : UIRewardCard::GetFooterLayout(item, showGeneralShards);
}

// Without a configured coin icon the footer gets a null sprite and the error goes to the log.
Ref<Sprite> UIBattlepassRewardCard::GetFooterIcon(const Item& item) const {
  if (!HoldsCoins(item)) return UIRewardCard::GetFooterIcon(item);
  const auto* const appearance = ShopVisualConfig::GetAmountIconAppearance(AmountIcon::Coins);
  if (!appearance) s_log.Error("Item amount icon matching type '{0}' not found.", AmountIcon::Coins);
  return appearance ? appearance->sprite : nullptr;
}

// The base writes its footer first. A skin then replaces it with the name of the unit that it
// belongs to, found by way of the skin's cardId; if that unit has no resource, the base's text
// stays.
void UIBattlepassRewardCard::SetupFooterText(const Item& item, bool showGeneralShards) {
  UIRewardCard::SetupFooterText(item, showGeneralShards);
  if (!item.As<UnitSkinItem>()) return;
  const std::string cardId = MetaServer::Config()->unitSkins.Get(item.Id).OrEmpty().cardId;
  const auto* const unit = VisualConfigProvider::SquadResourcesConfig().TryGetResource(cardId);
  if (!unit) return s_log.Error("Battle pass skin {0} resource is null", cardId);
  SetFooterValue(TranslateWith("Battlepass/CUSTOMIZATION_FOR", Translate(unit->shieldNameLocKey)));
}

// An empty card shows no tooltip. The flag was set by Fill, when the state of the reward was last
// worked out.
void UIBattlepassRewardCard::ShowTooltip() {
  if (const auto& item = GetItem())
    TooltipExtensions::ShowBattlePassTooltip(*item, GetTransform()->Position(), needToShowBattlePassTextInTooltip);
}

void UIBattlepassProgressItem::Visit(Fields& fields) {
  fields("_levelView", _levelView);
  fields("_currentBackplate", _currentBackplate);
  fields("_highlight", _highlight);
  fields("_freeSlot", _freeSlot);
  fields("_premiumSlot", _premiumSlot);
  fields("_indexItem", _indexItem);
  fields("_sliderLeft", _sliderLeft);
  fields("_sliderRight", _sliderRight);
  fields("_buyNextLevelButton", _buyNextLevelButton);
  fields("_costText", _costText);
  fields("_restartView", _restartView);
  fields("_notReachedState", _notReachedState);
  fields("_reachedState", _reachedState);
  fields("_restartButton", _restartButton);
  fields("_slidersFillTime", _slidersFillTime);
}

void UIBattlepassProgressItem::OnWake() {
  _freeSlot->TakeClicked.Subscribe(this, &UIBattlepassProgressItem::TakeFree);
  _premiumSlot->TakeClicked.Subscribe(this, &UIBattlepassProgressItem::TakePremium);
  _buyNextLevelButton->ClickedAsync.Subscribe(this, &UIBattlepassProgressItem::BuyNextLevel);
  _restartButton->Clicked.Subscribe(this, &UIBattlepassProgressItem::Restart);
}

// The level is stored first, because ShowRewards and later clicks read it. For a player at level
// 4, entry 4 is reached, entry 5 is next if the season is active (4 + 1 == 5), and entry 6 is
// neither.
void UIBattlepassProgressItem::Show(int level, int levelOfPlayer, bool withAnimation) {
  _level = level;
  _levelView->SetActive(true);
  _restartView->SetActive(false);
  ShowRewards(levelOfPlayer);
  const bool isActive = BattlePassOps::IsActive(*MetaServer::Config(), MetaServer::Profile()->battlePass.OrEmpty().id);
  ShowConnector({level, levelOfPlayer >= level, isActive && levelOfPlayer + 1 == level}, withAnimation);
}

// This entry counts as reached when the pass is purchased and its level equals the number of its
// blocks: with 30 blocks, level 30 will do and level 29 won't. It goes by the profile's level, not
// by one that a caller passes in.
void UIBattlepassProgressItem::ShowRestart() {
  const auto profile = MetaServer::Profile();
  const auto& pass = profile->battlePass.OrEmpty();
  const bool isReached = pass.purchased && pass.level == std::ssize(pass.blocks);
  _levelView->SetActive(false);
  _restartView->SetActive(true);
  _reachedState->SetActive(isReached);
  _notReachedState->SetActive(!isReached);
}

// Without a season the entry keeps what it showed before. The level comes from the caller, while
// claims and purchase come from the profile. A level that has no block or no claims yet is read as
// an empty record.
void UIBattlepassProgressItem::ShowRewards(int levelOfPlayer) {
  const auto profile = MetaServer::Profile();
  const auto& pass = profile->battlePass.OrEmpty();
  const auto season = SeasonOfPlayer();
  if (!season) return;
  const auto& block = season->blocks.Get(_level).OrEmpty();
  const auto& claims = pass.blocks.Get(_level).OrEmpty();
  const bool isReached = levelOfPlayer >= _level;
  // The free slot is always open; the premium one opens with the purchase.
  Fill(_freeSlot, block.reward, claims.rewardClaimed, true, isReached);
  Fill(_premiumSlot, block.rewardPremium, claims.rewardPremiumClaimed, pass.purchased, isReached);
  _currentBackplate->SetActive(levelOfPlayer == _level);
  _highlight->SetActive(block.highlight);
  _indexItem->Initialize(_level);
  SetText(_costText, season->levelUpCost);
}

// An animation goes on when the same is shown again.
void UIBattlepassProgressItem::ShowConnector(Connector connector, bool withAnimation) {
  // The new connector is stored in the same step as the comparison, so a repeated call ends here
  // and leaves fills and tweens alone.
  if (std::exchange(_connector, connector) == connector) return;
  const auto& [level, isReached, isNext] = connector;
  // Tweens of the former connector have to end first, or they would go on writing over the fill
  // set below.
  for (const auto& half : {_sliderLeft, _sliderRight}) Tween::KillAll(half);
  // The first level has nothing on its left to connect to.
  SetVisible(_sliderLeft, level != 1);
  // The buy button and the index share a place in turn: the next level shows the button, the
  // others their number.
  SetVisible(_buyNextLevelButton, isNext);
  SetVisible(_indexItem, !isNext);
  _indexItem->SetState(isReached);
  for (const auto& half : {_sliderLeft, _sliderRight}) half->SetFillAmount(isReached ? 1 : 0);
  if (!withAnimation || !isReached) return;

  // The halves fill one after the other. With 0.6 seconds in all, the left one runs from 0 to 0.3,
  // then the index plays its unlock animation, and the right one, delayed by 0.3, ends at 0.6.
  const float halfTime = _slidersFillTime / 2;
  _sliderLeft->SetFillAmount(0);
  _sliderRight->SetFillAmount(0);
  FillTo(_sliderLeft, 1, halfTime).SetEase(Ease::Linear).BindTo(_sliderLeft).OnComplete([item = _indexItem] {
    if (item) item->PlayUnlockAnimation();
  });
  FillTo(_sliderRight, 1, halfTime).SetEase(Ease::Linear).SetDelay(halfTime).BindTo(_sliderRight);
}

Task<> UIBattlepassProgressItem::BuyNextLevel() { return _actions->buyNextLevel(); }

// Sends the level shown last, so an entry that is reused for another level claims for the new one.
Task<> UIBattlepassProgressItem::Take(bool isPremium) { return _actions->takeReward(isPremium, _level); }

}  // namespace game::battle_pass
