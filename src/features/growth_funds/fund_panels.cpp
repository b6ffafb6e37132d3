#include "features/growth_funds/fund_panels.h"

#include <utility>

#include "framework/assets/asset_provider.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "meta/config/growth_fund_reward.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/config/config.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/player/profile.h"
#include "ui/items/tooltip_extensions.h"
#include "ui/visual/visual_config.h"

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
  if (std::exchange(_isConnected, true)) return;
  _steps.Connect(_infiniteScroll, _itemPool, [this](int index, RoadStep& item) { item.Show(_model.getStep(index)); });
  _buyGrowthFund->ClickedAsync.Subscribe(this, &GrowFundPanelBase::Buy);
  _btnCollectAllGrowthFundRewards->ClickedAsync.Subscribe(this, &GrowFundPanelBase::TakeAll);
}

void GrowFundPanelBase::ShowRoad(RoadModel model) {
  Connect();
  const bool isOther = model.title != _model.title || model.stepCount != _model.stepCount;
  _model = std::move(model);
  _title->SetText(_model.title);
  _description->SetText(_model.description);
  _progress->SetText(_model.progress);
  _price->Show(_model.productId);
  SetVisible(_buyGrowthFund, !_model.isBought && _model.canBeBought);
  SetVisible(_growthFundBought, _model.isBought);
  SetVisible(_btnCollectAllGrowthFundRewards, _model.readyRewards >= 2);
  _labelCollectAllRewards->SetText(TranslateWith("NewGrowthFund/COLLECT_ALL_BUTTON", _model.readyRewards));
  if (!isOther) return _steps.Refresh();
  _steps.Show(_model.stepCount, _model.currentStep);
  LoadPictures().Forget();
}

Task<> GrowFundPanelBase::LoadPictures() {
  const auto load = _pictures.Begin(DestroyToken());
  for (const auto& [image, address] : {std::pair(_fundIcon, _model.icon), std::pair(_banner, _model.banner)}) {
    const auto sprite = address.empty() ? nullptr : co_await _assets.Get()->LoadAsync<Sprite>(address);
    if (load.IsCancelled()) co_return;
    image->SetSprite(sprite);
    image->SetEnabled(sprite != nullptr);
  }
}

Task<> GrowFundPanelBase::Buy() {
  if (const auto buy = _model.onBuy) co_await buy();
}

Task<> GrowFundPanelBase::TakeAll() {
  if (const auto takeAll = _model.onTakeAll) co_await takeAll();
}

void UINationsFundPanel::Visit(Fields& fields) {
  GrowFundPanelBase::Visit(fields);
  fields("_toggleController", _toggleController);
  fields("_nationInfo", _nationInfo);
}

void UINationsFundPanel::OnWake() {
  GrowFundPanelBase::OnWake();
  _toggleController->OnToggleButtonSwitchEvent.Subscribe(this, &UINationsFundPanel::OnToggle);
  _nationInfo->Clicked.Subscribe(this, &UINationsFundPanel::RaiseInfo);
}

void UINationsFundPanel::ShowTabs(Nation selected, const std::function<NationTab(Nation)>& getTab, bool hasInfo) {
  for (const auto& button : _toggleController->Buttons()) {
    const auto nation = GrowthFundRewardExt::TryGetNationFromFundId(button->Param());
    const auto tab = nation ? getTab(*nation) : NationTab();
    button->Toggle(nation == selected);  // opens one that was closed before
    if (!tab.isOpen) button->SetUnavailable();
    if (button->Notificator()) button->Notificator()->SetValue(tab.rewards);
  }
  SetVisible(_nationInfo, hasInfo);
}

void UINationsFundPanel::OnToggle(Ref<UIToggleButton> button) {
  const auto nation = GrowthFundRewardExt::TryGetNationFromFundId(button->Param());
  if (nation && !button->IsLocked()) NationChanged.Raise(*nation);
}

void UILeagueInfoItem::Visit(Fields& fields) {
  fields("_canvasGroup", _canvasGroup, ".");
  fields("_currentLeagueGraphics", _currentLeagueGraphics);
  fields("_header", _header);
  fields("_iconImage", _iconImage);
  fields("_nameText", _nameText);
  fields("_valueGroup", _valueGroup);
  fields("_valueLabel", _valueLabel, "_valueGroup/");
  fields("_units", _units);
  fields("_alphaLocked", _alphaLocked);
}

void UILeagueInfoItem::Show(int league, int rating) {
  const auto config = MetaServer::Config();
  const auto profile = MetaServer::Profile();
  const auto& leagueConfig = *config->leagues[static_cast<std::size_t>(league)];
  _leagueId = leagueConfig.id;
  _canvasGroup->SetAlpha(rating < leagueConfig.points ? _alphaLocked : 1);
  _currentLeagueGraphics->SetActive(config->GetLeagueIndex(rating) == league);
  SetVisible(_valueGroup, leagueConfig.points > 0);
  SetText(_valueLabel, leagueConfig.points);
  if (auto* const look = VisualConfigProvider::LeagueResourcesConfig().TryGet(_leagueId)) {
    _nameText->SetText(Translate(look->NameLoc));
    _iconImage->SetSprite(look->LoadIcon());
  }

  const auto& cards = leagueConfig.cardIds;
  for (std::size_t i = 0; i < _units.size(); ++i) {
    const bool isUsed = i < cards.size() && config->cards.Find(cards[i]);
    SetVisible(_units[i], isUsed);
    if (!isUsed) continue;
    _units[i]->Initialize(std::make_shared<CardShardItem>(cards[i], 1), true, false);
    _units[i]->TryUpdateText(
        Translate(profile->IsCardInInventory(cards[i]) ? "NewGrowthFund/OWNED" : "NewGrowthFund/NOT_OWNED"));
  }
}

void UILeagueInfoItem::Explain() {
  TooltipExtensions::Show<LeagueInfoTooltip>(LeagueInfoTooltipValues{_leagueId}, _header->GetTransform()->Position());
}

void UILeagueInfoPanel::Visit(Fields& fields) {
  fields("_infiniteScroll", _infiniteScroll);
  fields("_itemPool", _itemPool);
}

void UILeagueInfoPanel::OnWake() {
  _leagues.Connect(_infiniteScroll, _itemPool, [](int index, UILeagueInfoItem& item) {
    item.Show(index, MetaServer::Profile()->RatingTotalCurrent());
  });
  MetaServer::Subscribe<ProfileChangedEvent>(this, [this](const auto&) {
    if (IsActiveAndEnabled()) _leagues.Refresh();
  });
}

void UILeagueInfoPanel::Show() {
  const auto config = MetaServer::Config();
  _leagues.Show(static_cast<int>(config->leagues.size()),
                std::max(config->GetLeagueIndex(MetaServer::Profile()->RatingTotalCurrent()), 0));
}

}  // namespace game::growth_funds
