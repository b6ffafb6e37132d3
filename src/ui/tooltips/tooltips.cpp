/*
 * Forwards calls to the tooltip system once Initialize has supplied one. Before that, finding a
 * model gives null, showing gives false and hiding does nothing. A subscription made that early is
 * empty and isn't carried over, so subscribe after initialization.
 */
#include "ui/tooltips/tooltips.h"

namespace game {

void TooltipSystemWrapper::Initialize(std::shared_ptr<ITooltipSystem> tooltipSystem) {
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

Subscription TooltipSystemWrapper::OnTooltipsHidden(std::function<void()> handler) {
  return _tooltipSystem ? _tooltipSystem->OnTooltipsHidden(std::move(handler)) : Subscription();
}

}  // namespace game
