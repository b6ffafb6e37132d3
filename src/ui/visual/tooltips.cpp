/*
 * Shows tooltips by filling a model that the tooltip system hands out and asking the system to
 * present it. TooltipSystemWrapper forwards to a real system once Initialize has given it one, and
 * until then answers that nothing was found or shown.
 */
#include "ui/visual/tooltips.h"

#include "framework/locators/global_services.h"
#include "meta/server/meta_server.h"

namespace game {
namespace {

template <class TPresenter, class TModel>
void ShowTooltip(const Vector3& position, const auto& fill) {
  std::shared_ptr<ITooltipSystem> tooltips;
  // Without a tooltip system or a model the request is dropped silently.
  if (!GlobalServices::TryGet(tooltips)) return;
  const auto model = tooltips->TryGetModel<TModel>();
  if (!model) return;
  // Runs before this function returns, which is why callers' lambdas may capture their arguments
  // by reference.
  fill(*model);
  tooltips->TryShow<TPresenter>(model, MetaServer::Config(), position, true, false).Forget();
}

}  // namespace

void SimpleTooltipModel::Reset() {
  title.clear();
  description.clear();
  titleColor.reset();
}

void TooltipSystemWrapper::Initialize(std::shared_ptr<ITooltipSystem> tooltipSystem) {
  // The first system that isn't null stays; later calls change nothing.
  if (!_tooltipSystem) _tooltipSystem = std::move(tooltipSystem);
}

void TooltipSystemWrapper::HideTooltips() {
  if (_tooltipSystem) _tooltipSystem->HideTooltips();
}

std::shared_ptr<ITooltipModel> TooltipSystemWrapper::FindModel(Type model) {
  return _tooltipSystem ? _tooltipSystem->FindModel(model) : nullptr;
}

Task<bool> TooltipSystemWrapper::Show(TooltipRequest request) {
  return _tooltipSystem ? _tooltipSystem->Show(std::move(request)) : FromResult(false);
}

void ShowSimpleTooltip(std::string title, std::string description, const Vector3& position,
                       std::optional<Color> titleColor) {
  ShowTooltip<SimpleTooltip, SimpleTooltipModel>(position, [&](SimpleTooltipModel& model) {
    // All three fields are assigned, so nothing remains from an earlier tooltip.
    model.title = std::move(title);
    model.description = std::move(description);
    model.titleColor = titleColor;
  });
}

void ShowRankedMatchTooltip(const Vector3& position) {
  ShowTooltip<RankedMatchTooltip, RankedMatchTooltipModel>(position, [](RankedMatchTooltipModel&) {});
}

}  // namespace game
