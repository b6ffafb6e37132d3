#include "features/skills/skill_view.h"

#include <algorithm>

#include "features/skills/skill_texts.h"
#include "framework/assets/asset_provider.h"
#include "framework/scene/view_extensions.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/combine.h"
#include "ui/items/rarity_views.h"
#include "ui/items/tooltip_extensions.h"
#include "ui/visual/item_looks.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/show_when_loaded.h"

namespace game::skills {

using Upgrade = UnitSkillViewUpgradeAvailability;

Task<> ShowIcon(Ref<Image> image, std::shared_ptr<IAssetProvider> assets, std::string address,
                CancellationToken token) {
  return ShowWhenLoaded(
      image, VisualConfigUtils::LoadAddressedSprite(std::move(assets), std::move(address), std::move(token)));
}

void UnitSkillView::Visit(Fields& fields) {
  fields("_lockedState", _lockedState);
  fields("_notSetState", _notSetState);
  fields("_setState", _setState);
  fields("_newMark", _newMark, "");
  fields("_upgradeArrow", _upgradeArrow, "");
  fields("_levelText", _levelText);
  fields("_icon", _icon);
  fields("_triggerIcon", _triggerIcon);
  fields("_rarityFrame", _rarityFrame);
  fields("_skillButton", _skillButton, "");
  fields("_levelUpgradeColor", _levelUpgradeColor);
  fields("_rarityUpgradeColor", _rarityUpgradeColor);
  fields("_emptyColor", _emptyColor);
}

void UnitSkillView::OnWake() {
  if (_skillButton) _skillButton->ClickedAsync.Subscribe(this, &UnitSkillView::OnClicked);
}

Task<> UnitSkillView::SetUp(SkillModel model, CancellationToken token) {
  _model = std::move(model);
  _changes = _model->Changed.Subscribe([this] {
    Show(*_model);
    ShowIcons({}).Forget();
  });
  Show(*_model);
  return ShowIcons(std::move(token));
}

void UnitSkillView::Show(const UnitSkillViewModel& model) {
  const bool isSet = model.State == UnitSkillViewState::Set;
  ShowOnly({_lockedState, _notSetState, _setState}, model.State);
  SetVisible(_newMark, model.IsNew);
  ShowUpgradeArrow(model);
  _rarityFrame->SetColor(
      isSet ? VisualConfigProvider::RarityResourcesConfig().GetRaritySettings(model.Rarity).glowSettings.skillFrontColor
            : _emptyColor);
  if (isSet) _levelText->SetText(ShortLevelText(model.Level));
}

void UnitSkillView::ShowUpgradeArrow(const UnitSkillViewModel& model) {
  if (!_upgradeArrow) return;
  SetVisible(_upgradeArrow, model.Can(Upgrade::Level | Upgrade::Rarity));
  _upgradeArrow->SetColor(model.Can(Upgrade::Level) ? _levelUpgradeColor : _rarityUpgradeColor);
}

Task<> UnitSkillView::ShowIcons(CancellationToken token) {
  const bool isSet = _model->State == UnitSkillViewState::Set;
  return WhenAll(ShowIcon(_icon, _assets.Get(), isSet ? _model->IconAddress : "", token),
                 ShowIcon(_triggerIcon, _assets.Get(), isSet ? _model->TriggerIconAddress : "", token));
}

Task<> UnitSkillView::OnClicked() {
  if (!_model) return CompletedTask();
  if (_model->State == UnitSkillViewState::Set) ShowTooltip();
  const bool leadsToSkills = _model->State == UnitSkillViewState::NotSet && _model->GoToAvailableSkillsWithScroll;
  return leadsToSkills ? _model->GoToAvailableSkillsWithScroll(_model->Idx) : CompletedTask();
}

void UnitSkillView::ShowTooltip() const {
  TooltipExtensions::Show<UnitSkillTooltip>(
      UnitSkillTooltipValues{_model->Name, _model->Description, _model->Level,
                             RarityModelCreator().CreateSkillRarityModel(_model->Rarity)},
      _skillButton->GetTransform()->Position());
}

void UnitSkillsWidget::Visit(Fields& fields) {
  fields("_titleText", _titleText);
  fields("_cells", _cells, "3");
  fields("_manageButton", _manageButton);
  fields("_infoButton", _infoButton);
  fields("_loadingCircle", _loadingCircle);
  fields("_tutorialFinger", _tutorialFinger, "");
  fields("_newMark", _newMark, "_manageButton/");
}

void UnitSkillsWidget::OnWake() {
  _manageButton->ClickedAsync.Subscribe(this, &UnitSkillsWidget::OnManageClicked);
  _infoButton->ClickedAsync.Subscribe(this, &UnitSkillsWidget::OnInfoClicked);
}

void UnitSkillsWidget::Construct(ManageSkills manageButtonClick, std::function<Task<>()> infoButtonClick) {
  _manage = std::move(manageButtonClick);
  _showInfo = std::move(infoButtonClick);
}

Task<> UnitSkillsWidget::Show(UnitSkillsViewModel model, CancellationToken token) {
  const auto load = _load.Begin(token);
  _card = model.Card;
  const auto& models = _models = model.SkillViewModels;
  _changes.clear();
  for (const auto& slot : models) _changes.push_back(slot->Changed.Subscribe([this] { ShowNews(); }));
  ShowNews();
  const auto filled = std::ranges::count(models, UnitSkillViewState::Set, &UnitSkillViewModel::State);
  _titleText->SetText(TranslateWith("UnitInfoScreen/SKILLS_BLOCK_TITLE", filled, models.size()));
  _loadingCircle->SetActive(true);
  SetVisible(_tutorialFinger, false);
  std::vector<Task<>> cells;
  for (std::size_t i = 0; i < _cells.size(); ++i)
    cells.push_back(ShowCell(_cells[i], i < models.size() ? models[i] : nullptr, load));
  co_await WhenAll(std::move(cells));
  if (load.IsCancelled() || !_loadingCircle) co_return;
  _loadingCircle->SetActive(false);
  SetVisible(_tutorialFinger, model.CanRunSkillTutorial);
}

void UnitSkillsWidget::ShowNews() { SetVisible(_newMark, std::ranges::any_of(_models, &UnitSkillViewModel::IsNew)); }

Task<> UnitSkillsWidget::ShowCell(Ref<UnitSkillView> cell, SkillModel model, CancellationToken token) {
  if (!model) co_return cell->GetGameObject()->SetActive(false);
  co_await cell->SetUp(model, token);
  if (!token.IsCancelled() && cell) cell->GetGameObject()->SetActive(true);
}

Task<> UnitSkillsWidget::OnManageClicked() {
  SetVisible(_tutorialFinger, false);
  return _manage ? _manage(_card) : CompletedTask();
}

Task<> UnitSkillsWidget::OnInfoClicked() { return _showInfo ? _showInfo() : CompletedTask(); }

}  // namespace game::skills
