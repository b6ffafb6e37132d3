/*
 * Fills the pages of the rating road's window from a RoadModel. ShowRoad stores the model and
 * redraws the page, and the scroll's steps and the buttons read the stored model when they are
 * used, so a new model needs no new subscriptions. The glory road's page also derives its arrows
 * from the model and the scroll position in each frame, and the nations' page raises an event when
 * another tab is chosen.
 */
#include "features/growth_funds/fund_panels.h"

#include <utility>

#include "framework/assets/asset_provider.h"
#include "framework/scene/view_extensions.h"
#include "meta/config/growth_fund_reward.h"
#include "platform/localisation/localisation.h"
#include "ui/visual/item_looks.h"
#include "ui/widgets/show_when_loaded.h"

namespace game::growth_funds {

void GrowFundPanelBase::Visit(Fields& fields) {
  fields("_title", _title);
  fields("_description", _description);
  fields("_progress", _progress);
  fields("_fundIcon", _fundIcon);
  fields("_banner", _banner);
  fields("_growthFundBought", _growthFundBought);
  fields("_buyGrowthFund", _buyGrowthFund);
  fields("_price", _price, "_buyGrowthFund/");
  fields("_btnCollectAllGrowthFundRewards", _btnCollectAllGrowthFundRewards);
  fields("_labelCollectAllRewards", _labelCollectAllRewards, "_btnCollectAllGrowthFundRewards/");
  fields("_infiniteScroll", _infiniteScroll);
  fields("_itemPool", _itemPool);
  fields("_scrollTimeMax", _scrollTimeMax);
}

// A page is filled while its window is still hidden, and then may never have been awake.
void GrowFundPanelBase::Connect() {
  // Both OnWake and ShowRoad call this, in either order. Subscribing twice would make one click
  // buy twice.
  if (std::exchange(_isConnected, true)) return;
  // Looks up _model at each call, so steps scrolled into view later come from the newest model.
  _steps.Connect(_infiniteScroll, _itemPool, [this](int index, RoadStep& item) { item.Show(_model.getStep(index)); });
  _buyGrowthFund->ClickedAsync.Subscribe(this, &GrowFundPanelBase::Buy);
  _btnCollectAllGrowthFundRewards->ClickedAsync.Subscribe(this, &GrowFundPanelBase::TakeAll);
}

void GrowFundPanelBase::ShowRoad(RoadModel model) {
  Connect();
  // Compared before _model is overwritten. Title and step count tell one road from another: the
  // same title with 30 steps before and after is the same road, even if its progress or rewards
  // have changed.
  const bool isOther = model.title != _model.title || model.stepCount != _model.stepCount;
  _model = std::move(model);
  _title->SetText(_model.title);
  _description->SetText(_model.description);
  _progress->SetText(_model.progress);
  _price->Show(_model.productId);
  SetVisible(_buyGrowthFund, !_model.isBought && _model.canBeBought);
  SetVisible(_growthFundBought, _model.isBought);
  // With the default of 2, one ready reward leaves the button hidden and two show it.
  SetVisible(_btnCollectAllGrowthFundRewards, _model.readyRewards >= _model.takenTogetherFrom);
  _labelCollectAllRewards->SetText(TranslateWith("NewGrowthFund/COLLECT_ALL_BUTTON", _model.readyRewards));
  // The same road keeps its scroll position, and its icon and banner aren't loaded again.
  if (!isOther) return _steps.Refresh();
  _steps.Show(_model.stepCount, _model.currentStep);
  for (const auto& [image, address] : {std::pair(_fundIcon, _model.icon), std::pair(_banner, _model.banner)})
    ShowWhenLoaded(image, VisualConfigUtils::LoadAddressedSprite(_assets.Get(), address, DestroyToken())).Forget();
}

Task<> GrowFundPanelBase::Buy() {
  // Called through a copy, since ShowRoad may replace the model, and the function with it, while
  // the purchase is still running. Without a function the click does nothing.
  if (const auto buy = _model.onBuy) co_await buy();
}

Task<> GrowFundPanelBase::TakeAll() {
  // A copy for the same reason as in Buy.
  if (const auto takeAll = _model.onTakeAll) co_await takeAll();
}

void UIGloryRoadPanel::Visit(Fields& fields) {
  GrowFundPanelBase::Visit(fields);
  fields("_toLeft", _toLeft);
  fields("_rewardOnLeft", _rewardOnLeft, "_toLeft/");
  fields("_toRight", _toRight);
  fields("_rewardOnRight", _rewardOnRight, "_toRight/");
}

void UIGloryRoadPanel::OnWake() {
  GrowFundPanelBase::OnWake();
  _toLeft->Clicked.Subscribe(this, &UIGloryRoadPanel::GoLeft);
  _toRight->Clicked.Subscribe(this, &UIGloryRoadPanel::GoRight);
}

// Worked out in each frame, because scrolling moves steps out of view without a new model.
void UIGloryRoadPanel::OnFrame() {
  const auto& road = Model();
  // A button appears if the first ready step or the current step lies beyond its edge, and the
  // reward mark only for the ready one. With step 3 ready, step 10 current and steps 5 to 8 in
  // view, the left button has the mark and the right one appears without it.
  const auto show = [&](const Ref<UIButton>& button, const Ref<GameObject>& reward, auto isThere) {
    const bool hasReward = road.firstReadyStep && isThere(*road.firstReadyStep);
    SetVisible(reward, hasReward);
    SetVisible(button, hasReward || (road.stepCount > 0 && isThere(road.currentStep)));
  };
  show(_toLeft, _rewardOnLeft, [this](int step) { return Steps().IsBefore(step); });
  show(_toRight, _rewardOnRight, [this](int step) { return Steps().IsBehind(step); });
}

void UIGloryRoadPanel::GoTo(const Ref<GameObject>& reward) {
  // The mark set by OnFrame decides the target: the ready step if it is shown on that side, else
  // the current step. The fallback to 0 covers a model that has lost its ready step since the last
  // frame.
  ScrollToStep(reward->IsActive() ? Model().firstReadyStep.value_or(0) : Model().currentStep);
}

void UINationsFundPanel::Visit(Fields& fields) {
  GrowFundPanelBase::Visit(fields);
  fields("_toggleController", _toggleController);
  fields("_nationInfo", _nationInfo);
}

void UINationsFundPanel::OnWake() {
  GrowFundPanelBase::OnWake();
  _toggleController->OnToggleButtonSwitchEvent.Subscribe(this, &UINationsFundPanel::OnToggle);
  _nationInfo->Clicked.PassTo(this, NationInfoClicked);
}

void UINationsFundPanel::ShowTabs(Nation selected, const std::function<NationTab(Nation)>& getTab) {
  for (const auto& button : _toggleController->Buttons()) {
    // The button's parameter holds a fund's id. One that names no nation gets the default tab:
    // closed, with no rewards.
    const auto nation = GrowthFundRewardExt::TryGetNationFromFundId(button->Param());
    const auto tab = nation ? getTab(*nation) : NationTab();
    button->Toggle(nation == selected);  // opens one that was closed before
    if (nation == selected) _selected = button;
    // Has to follow Toggle, which would open the tab again.
    if (!tab.isOpen) button->SetUnavailable();
    if (button->Notificator()) button->Notificator()->SetValue(tab.rewards);
  }
}

void UINationsFundPanel::OnToggle(Ref<UIToggleButton> button) {
  // A locked tab gives the selection back to the nation that ShowTabs marked last, and no event is
  // raised.
  if (button->IsLocked()) return _toggleController->SwitchButton(_selected, true);
  // _selected stays as it is until ShowTabs is called for the new nation.
  if (const auto nation = GrowthFundRewardExt::TryGetNationFromFundId(button->Param())) NationChanged.Raise(*nation);
}

}  // namespace game::growth_funds
