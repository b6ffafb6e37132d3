/*
 * Fills the tooltips for a tier and for a unit's effects, and keeps them true while the battle
 * goes on. Each presenter passes its model to the view once in SetData; after that LateTick
 * compares what is shown with the current state. The tier tooltip asks the battle for price and
 * supply, while the effect lines ask the functions carried in their own models. When no effect is
 * active any more, the tooltips are closed.
 */
#include "ui/tooltips/families/battle_tooltips.h"

#include <chrono>
#include <utility>

#include "framework/locators/find_service.h"
#include "framework/scene/view_extensions.h"
#include "platform/localisation/localisation.h"
#include "simulation/buildings/building_data.h"
#include "simulation/economy/resource_system.h"
#include "simulation/model/runtime_player.h"
#include "ui/items/higher_services.h"
#include "ui/items/tooltip_extensions.h"
#include "ui/visual/visual_config.h"

namespace game {
namespace {

// Opens a colour tag that the postfix closes, so the two must be used together. The leading space
// parts it from the word before.
constexpr std::string_view kMinCostPrefix = R"( <color=#5DDE67><sprite name="supply" color="#5DDE67">)";
constexpr std::string_view kMinCostPostfix = "</color>";

// The tier's price at this moment; absent where the player's data doesn't say.
std::optional<std::int32_t> CurrentCostOf(int tier, const IBattleFacts::LocalPlayer& battle) {
  const auto* const player = battle.frame.PlayerData<simulation::RuntimePlayer>(battle.player);
  const auto* const construction = player ? battle.frame.Find(player->constructionData) : nullptr;
  if (!construction) return std::nullopt;
  // Tiers below 2 cost nothing. Returning here also keeps the subtraction below from going
  // negative and wrapping to a huge index.
  if (tier < 2) return 0;
  // The list starts with tier 2: tier 2 reads index 0 and tier 5 index 3. An index past the end
  // gives no price.
  const auto index = static_cast<std::size_t>(tier - 2);
  return index < construction->tiers.size() ? std::optional(construction->tiers[index].GetPrice(battle.frame))
                                            : std::nullopt;
}

}  // namespace

void TierTooltipView::Visit(Fields& fields) {
  TooltipViewBase::Visit(fields);
  fields("_title", _title);
  fields("_supplyIncome", _supplyIncome);
  fields("_supplyIncomeIncrement", _supplyIncomeIncrement);
  fields("_teamPoints", _teamPoints);
  fields("_teamPointsIncrement", _teamPointsIncrement);
  fields("_minCost", _minCost);
  fields("_error", _error);
  fields("_minCostTerm", _minCostTerm);
}

void TierTooltipView::Setup(const TierTooltipValues& values) {
  _title->SetText(Translate(VisualConfigProvider::TierResourcesConfig().GetTierSettings(values.Tier).nameLoc));
  _supplyIncome->SetText(Format("{0}/s", values.SupplyIncome));
  _supplyIncomeIncrement->SetText(Format("+{0}/s", values.SupplyIncomeIncrement));
  SetText(_teamPoints, values.TeamPoints);
  _teamPointsIncrement->SetText(Format("+{0}", values.TeamPointsIncrement));
  // With the term "Cost" and a price of 40 this reads "Cost", a space, the supply icon, then "40"
  // in the same colour.
  _minCost->SetText(Format("{0}{1} {2}{3}", Translate(_minCostTerm), kMinCostPrefix, values.MinCost, kMinCostPostfix));
  SetActiveError(values.ErrorActive);
}

void TierTooltip::SetData(const TierTooltipModel& model, const protomodel::config::Config* /*metaConfig*/) {
  // Kept because LateTick needs the tier to look up the current price.
  _tier = model.Tier;
  _view->Setup(model);
}

void TierTooltip::LateTick() {
  const auto facts = FindService<IBattleFacts>();
  const auto battle = facts ? facts->RunningBattle() : std::nullopt;
  // Tests whether a price is known, not whether it is above zero, so a free tier still updates the
  // mark. With no battle or no price, the mark stays as it was.
  if (const auto cost = battle ? CurrentCostOf(_tier, *battle) : std::nullopt)
    _view->SetActiveError(!simulation::HasSupply(battle->frame, battle->player, *cost));
}

void EffectView::Visit(Fields& fields) {
  fields("_image", _image);
  fields("_title", _title);
  fields("_timer", _timer);
}

void EffectView::Init(EffectModel effectModel) {
  // The argument is moved from here, so the lines below read the member.
  _effectModel = std::move(effectModel);
  _image->SetSprite(_effectModel.Icon);
  _image->SetColor(_effectModel.Color);
  _title->SetText(_effectModel.Title);
  _title->SetColor(_effectModel.Color);
  SetVisible(_timer, _effectModel.HasDuration);
}

bool EffectView::Refresh() {
  const bool isActive = _effectModel.IsActive();
  SetVisible(this, isActive);
  if (isActive && _effectModel.HasDuration) {
    // Rounded up, so an effect with 0.3 seconds left shows 0:01 rather than 0:00, and 61.2 seconds
    // show 1:02.
    const auto seconds = std::chrono::ceil<std::chrono::seconds>(_effectModel.Timer(_effectModel.EffectType)).count();
    _timer->SetText(Format("{0}:{1:D2}", seconds / 60, seconds % 60));
  }
  return isActive;
}

void UnitBuffsTooltipView::Visit(Fields& fields) {
  TooltipViewBase::Visit(fields);
  fields("_effectViewPool", _effectViewPool);
  fields("_content", _content, ".");
}

void UnitBuffsTooltipView::Init(const std::vector<EffectModel>& effectModels) {
  // Lines of the previous model go back to the pool before new ones are taken, so they can be used
  // again.
  _effectViewPool->ReleaseMany(_effectViews);
  for (const auto& effect : effectModels) {
    const auto line = _effectViews.emplace_back(_effectViewPool->GetOrCreate(_content));
    line->GetTransform()->SetLocalScale({1, 1, 1});
    line->Init(effect);
  }
  // Sets timers and visibility at once instead of leaving them until the next LateTick.
  Refresh();
}

bool UnitBuffsTooltipView::Refresh() {
  bool isAnyActive = false;
  // The call stands left of the "or" on purpose: the other way round, lines after the first active
  // one would be skipped and their timers would stand still.
  for (const auto& line : _effectViews) isAnyActive = line->Refresh() || isAnyActive;
  return isAnyActive;
}

void UnitBuffsTooltip::SetData(const UnitBuffsTooltipModel& model, const protomodel::config::Config* /*metaConfig*/) {
  _view->Init(model.EffectModels);
}

void UnitBuffsTooltip::LateTick() {
  // A model without effects counts as none active, so its tooltip closes at the first tick.
  if (!_view->Refresh()) TooltipExtensions::HideTooltips();
}

}  // namespace game
