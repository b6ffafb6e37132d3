/*
 * Lists the skins of one unit, lets the player try them on, and applies or buys the selected one.
 * Setup names the unit, then Show builds the slots and selects the skin that the card wears.
 * _selectedSkinId outlives the slots, which are rebuilt at each profile change and after a
 * purchase, so the selection carries over. The buttons follow the model of the selected slot, and
 * the click handlers read that same model to know what to request.
 */
#include "features/unit_info/unit_customization_widget.h"

#include <algorithm>
#include <map>

#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "meta/items/item_parser.h"
#include "meta/rules/battle_pass_ops.h"
#include "meta/rules/unit_skins.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "meta/server/profile_observer.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/rect_transform.h"
#include "platform/ui/scroll_view.h"
#include "protomodel/battlepass/battlePass.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/unitskin/unitSkin.proto.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/popups/await_answer.h"
#include "ui/popups/premise.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/routes/purchases.h"
#include "ui/screens/window_buttons.h"

namespace game::unit_info {
namespace {

using protomodel::cards::Rarity;
using protomodel::common::CurrencyId;
using protomodel::unitSkin::UnitSkinConfig;

const LoggerOf<UIUnitCustomizationWidget> s_log;

// Empty for the default look, also in place of a skin that isn't available.
std::string GetCurrentSkin(const std::string& unitId) {
  // A card that the player lacks counts as wearing the default look.
  const auto skin = MetaServer::Profile()->inventory.OrEmpty().cards.Get(unitId).OrEmpty().skin;
  return MetaServer::Config()->GetAvailableUnitsSkins().Find(skin) ? std::string(skin) : "";
}

// Sorted by rarity. Skins of one rarity keep the order of the configuration.
std::multimap<Rarity, const UnitSkinConfig*> SkinsOf(const std::string& unitId, const Config& config) {
  // The pointers lead into the configuration, so the caller has to hold on to it while using the
  // result.
  std::multimap<Rarity, const UnitSkinConfig*> skins;
  for (const auto& [id, skin] : config.GetAvailableUnitsSkins())
    if (skin->cardId == unitId) skins.emplace(skin->rarity, &*skin);
  return skins;
}

}  // namespace

std::optional<int> FindBattlePassBlock(const std::string& skinId) {
  const auto config = MetaServer::Config();
  const auto profile = MetaServer::Profile();
  const auto pass = profile->battlePass ? BattlePassOps::GetConfig(*config, profile->battlePass->id) : nullptr;
  // The default look has an empty id, which would match any block whose free or premium reward is
  // left empty.
  if (!pass || skinId.empty()) return std::nullopt;
  for (const auto& [id, block] : pass->blocks)
    if (block->reward == skinId || block->rewardPremium == skinId) return id;
  return std::nullopt;
}

void UIUnitCustomizationWidget::Visit(Fields& fields) {
  fields("_label", _label);
  fields("_applyButton", _applyButton);
  fields("_appliedButton", _appliedButton);
  fields("_lockedButton", _lockedButton);
  fields("_buyButton", _buyButton);
  fields("_buyButtonPrice", _buyButtonPrice, "_buyButton/");
  fields("_enoughTextColor", _enoughTextColor);
  fields("_notEnoughTextColor", _notEnoughTextColor);
  fields("_slotPool", _slotPool);
  fields("_scrollRect", _scrollRect);
  fields("_slotsTransform", _slotsTransform);
  fields("_battlePassBlock", _battlePassBlock);
  fields("_openBattlePassButton", _openBattlePassButton, "_battlePassBlock/");
}

void UIUnitCustomizationWidget::OnWake() {
  _applyButton->ClickedAsync.Subscribe(this, &UIUnitCustomizationWidget::OnClickApply);
  _buyButton->ClickedAsync.Subscribe(this, &UIUnitCustomizationWidget::OnClickBuy);
  _openBattlePassButton->ClickedAsync.Subscribe(this, &UIUnitCustomizationWidget::OpenBattlePassWindow);
}

void UIUnitCustomizationWidget::OnEnable() {
  _onProfile = FollowProfile(this, [this] { OnProfileChange(); });
}

void UIUnitCustomizationWidget::Setup(Ref<hangar::HangarController> hangarController, std::string unitId,
                                      std::function<void(const std::string&)> onNewSkinBought) {
  _hangarController = hangarController;
  _unitId = std::move(unitId);
  _onNewSkinBought = std::move(onNewSkinBought);
}

Task<> UIUnitCustomizationWidget::Show() {
  _scrollRect->SetVerticalNormalizedPosition(1);
  // The slots have to exist before SelectSkin looks for one. New skins are forgotten only at the
  // end, because UpdateSlots asks for them to mark the slots.
  UpdateSlots();
  co_await SelectSkin(GetCurrentSkin(_unitId));
  ProfileObserver::ForgetNewSkins();
}

void UIUnitCustomizationWidget::UpdateSlots() {
  const auto config = MetaServer::Config();
  const auto profile = MetaServer::Profile();
  const auto current = GetCurrentSkin(_unitId);
  _slotPool->ReleaseMany(_pooledSlots);
  // The default look comes first and is never locked or for sale. It is the chosen one when the
  // card wears no available skin.
  AddSlot({.UnitId = _unitId, .IsChosen = current.empty(), .Rarity = Rarity::Common});
  for (const auto& [rarity, skin] : SkinsOf(_unitId, *config)) {
    // An owned skin is neither locked nor for sale. One that isn't owned is locked, and can be
    // bought if it has a price: at 300 it is for sale, at 0 it has to come from elsewhere.
    const bool isOwned = UnitSkins::HasSkinInProfile(skin->id, *profile, *config);
    AddSlot({.UnitId = _unitId,
             .SkinId = skin->id,
             .IsChosen = current == skin->id,
             .IsLocked = !isOwned,
             .IsAvailableToBuy = !isOwned && skin->priceAmount >= 1,
             .IsNew = ProfileObserver::IsNewSkin(skin->id),
             .Price = skin->priceAmount,
             .Rarity = rarity});
  }
}

void UIUnitCustomizationWidget::AddSlot(UICustomizationItemSlot::Model model) {
  const auto slot = _slotPool->GetOrCreate(_slotsTransform);
  _pooledSlots.push_back(slot);
  // Restores the selection on a rebuilt slot.
  model.IsSelected = model.SkinId == _selectedSkinId;
  // Copied before the model is moved into the slot, as the click handler needs an id of its own.
  const auto skinId = model.SkinId;
  slot->Setup(std::move(model), [this, skinId] { SelectSkin(skinId).Forget(); });
}

// Only shows the skin. Of several taps the last one counts.
Task<> UIUnitCustomizationWidget::SelectSkin(std::string skinId) {
  // The id comes by value, since this coroutine may outlive the string of its caller, such as the
  // one in a slot's click handler.
  _selectedSkinId = skinId;
  for (const auto& slot : _pooledSlots) {
    slot->SetSelected(slot->GetModel().SkinId == skinId);
    if (slot->GetModel().SkinId == skinId) UpdateButton(*slot);
  }
  // Not awaited, because it waits for the next frame and would hold up the change of look.
  BringChosenSkinIntoSight().Forget();
  _label->Init(skinId);
  SetBattlePassBlock(skinId);
  const auto stage = hangar::HangarController::Slot();
  // The stage may be empty or hold another unit, which must not be dressed in this unit's skin.
  if (stage && stage->Unit() && stage->Unit()->cardId == _unitId) co_await _hangarController->ApplySkin(skinId);
}

// Goes by IsSelected, so it finds the skin being looked at and not the one that the card wears,
// which is IsChosen. Null when no slot is selected, and callers have to check for that.
Ref<UICustomizationItemSlot> UIUnitCustomizationWidget::GetChosenSkin() const {
  const auto found = std::ranges::find_if(_pooledSlots, [](const auto& slot) { return slot->GetModel().IsSelected; });
  return found == _pooledSlots.end() ? nullptr : *found;
}

Task<> UIUnitCustomizationWidget::BringChosenSkinIntoSight() {
  co_await NextFrame(DestroyToken());  // New slots have no places yet.
  const auto slot = GetChosenSkin();
  if (!slot) co_return;
  // Gives the lower and the upper edge in world coordinates, so that slot, viewport and list can
  // be compared directly.
  const auto heightsOf = [](const RectTransform& rect) {
    const auto corners = rect.WorldCorners();
    return std::pair(corners[0].y, corners[1].y);
  };
  const auto [slotFrom, slotTo] = heightsOf(*slot->GetComponent<RectTransform>());
  const auto [viewFrom, viewTo] = heightsOf(*_scrollRect->Viewport());
  const auto [listFrom, listTo] = heightsOf(*_scrollRect->Content());
  // The spare height is how far the list can scroll. The hidden part is positive when the slot
  // sticks out at the top and negative at the bottom. Position 1 is the top of the list, so with a
  // list of 1000, a view of 400 and a slot 150 below the edge, the position goes from 1 to 1 - 150
  // / 600 = 0.75.
  const float spare = (listTo - listFrom) - (viewTo - viewFrom);
  const float hidden = std::max(slotTo - viewTo, 0.0f) - std::max(viewFrom - slotFrom, 0.0f);
  // A list that fits has nothing to scroll, and a spare height of zero would be a division by zero
  // below.
  if (spare <= 0 || hidden == 0) co_return;
  _scrollRect->SetVerticalNormalizedPosition(
      std::clamp(_scrollRect->VerticalNormalizedPosition() + hidden / spare, 0.0f, 1.0f));
}

void UIUnitCustomizationWidget::UpdateButton(const UICustomizationItemSlot& slot) {
  const auto& model = slot.GetModel();
  const bool isOwned = !model.IsLocked;
  // At most one of the four buttons is visible. There is none for an owned skin that isn't worn
  // while the player lacks the unit's card, as there is no card to put it on.
  SetVisible(_buyButton, model.IsAvailableToBuy);
  SetVisible(_lockedButton, !isOwned && !model.IsAvailableToBuy);
  SetVisible(_appliedButton, isOwned && model.IsChosen);
  SetVisible(_applyButton, isOwned && !model.IsChosen && MetaServer::Profile()->IsCardInInventory(_unitId));
  SetText(_buyButtonPrice, model.Price);
  _buyButtonPrice->SetColor(MetaServer::Profile()->IsEnoughCurrency(CurrencyId::Tokens, model.Price)
                                ? _enoughTextColor
                                : _notEnoughTextColor);
}

void UIUnitCustomizationWidget::SetBattlePassBlock(const std::string& skinId) {
  const auto block = FindBattlePassBlock(skinId);
  // The id is kept for OpenBattlePassWindow. -1 stands for no block, and the panel is hidden then.
  _battlePassBlockId = block.value_or(-1);
  _battlePassBlock->SetActive(block.has_value());
}

void UIUnitCustomizationWidget::OnProfileChange() {
  // The widget follows the profile from OnEnable on, which may be before Setup has named a unit.
  if (_unitId.empty()) return;
  UpdateSlots();
  // OnClickApply changes no slot or button itself, so this refresh is what shows a newly worn skin
  // as applied.
  if (const auto slot = GetChosenSkin()) UpdateButton(*slot);
}

Task<> UIUnitCustomizationWidget::OnClickApply() {
  const auto slot = GetChosenSkin();
  // The turn lasts until the coroutine ends. OnClickBuy takes it from the same _request, so
  // applying and buying can't overlap, and a tap in the meantime does nothing.
  const auto turn = slot ? _request.TryEnter() : std::nullopt;
  if (!turn) co_return;
  // Copied before the wait, during which a profile change may release the slot or fill it anew.
  const auto skinId = slot->GetModel().SkinId;
  OnSkinApplying.Raise(true);
  // Raises the closing event on every way out of the coroutine, so listeners aren't left waiting
  // after a failure.
  const Subscription end([this] { OnSkinApplying.Raise(false); });
  const auto isApplied = co_await AwaitAnswer([&] { return MetaServer::ApplyUnitSkin(skinId, _unitId); });
  if (!isApplied) s_log.Error("Applying unit skin {0} error.", skinId);
}

Task<> UIUnitCustomizationWidget::OnClickBuy() {
  const auto slot = GetChosenSkin();
  const auto turn = slot ? _request.TryEnter() : std::nullopt;
  if (!turn) co_return;
  const auto model = slot->GetModel();
  // Holds as long as the player doesn't have the skin. It captures a copy of the id and asks for
  // the profile anew each time, as both slot and profile may change during the refill.
  const Premise isMissing(
      [id = model.SkinId] { return !UnitSkins::HasSkinInProfile(id, *MetaServer::Profile(), *MetaServer::Config()); });
  const auto check = co_await GlobalServices::Get<ICurrencyRefillService>()->CheckAndRefill(
      CurrencyId::Tokens, model.Price, true, isMissing.UntilOver());
  // Being able to pay isn't enough: the skin may have reached the profile some other way during
  // the refill, and it would then be bought twice.
  if (CanPay(check) && isMissing.Holds()) co_await BuySkinHandler(model.SkinId);
}

Task<> UIUnitCustomizationWidget::BuySkinHandler(std::string skinId) {
  const auto result = co_await AwaitAnswer([&] { return MetaServer::BuyUnitSkin(skinId); });
  // A failed purchase ends here, before the gain is reported and the new owner is told.
  if (!HasWorked(result)) co_return s_log.Error("Buy skin {0} result {1}", skinId, result);
  ItemGainedEvent event;
  event.gainedSourceType = ItemSource::SourceType::Customization;
  event.gainedItems = {ItemParser::CreateItem(skinId, 1, *MetaServer::Config())};
  ZellAnalytics::ItemGain(event);
  // Comes before SelectSkin, which sets the buttons from the slot's model. With the old slots it
  // would offer the skin for sale again.
  UpdateSlots();
  co_await SelectSkin(skinId);
  if (_onNewSkinBought) _onNewSkinBought(skinId);
}

Task<> UIUnitCustomizationWidget::OpenBattlePassWindow() {
  if (UIServiceUtils::IsPlayerInTeamAtHub()) co_return co_await UIServiceUtils::OpenDeniedPlayerInTeamPopup();
  // Opens the pass at the block of the skin selected last, as SetBattlePassBlock found it.
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToBattlePass(true, _battlePassBlockId);
}

}  // namespace game::unit_info
