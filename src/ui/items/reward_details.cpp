/*
 * Leads from a joker's tooltip to the window with the rules. The callback hides the tooltips,
 * waits for the window to load and shows it with the token it was made with. From then on the
 * window closes itself, by its close event, its button or that token.
 */
#include "ui/items/reward_details.h"

#include "framework/locators/global_services.h"
#include "ui/windows/ui_service.h"

namespace game {

std::function<void()> JokerRewardCardConfigurator::GetShowDetailsCallback(CancellationToken token) {
  // Shares ownership of the configurator, which nobody else may hold by the time the player taps.
  return [self = SharedOf(this), token = std::move(token)] { self->OpenRulesPopup(token).Forget(); };
}

Task<> JokerRewardCardConfigurator::OpenRulesPopup(CancellationToken token) {
  if (const auto tooltips = _tooltipSystem.lock()) tooltips->HideTooltips();
  const auto window = co_await UIService::PreloadWindow<JokerPopupRulesWindow>();
  window->ResetScroll();
  co_await window->ShowView(token, true);
}

void JokerPopupRulesWindow::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_scrollRect", _scrollRect);
  fields("_closeButton", _closeButton);
}

Task<> JokerPopupRulesWindow::ShowView(CancellationToken token, bool isAnimated) {
  // The token may have been cancelled while the window was loading.
  if (token.IsCancelled()) return CompletedTask();
  const auto close = [this] { HideView({}, true).Forget(); };
  // Drops what an earlier showing left, or one tap would close the window twice.
  _waysOut.clear();
  _waysOut.push_back(OnCloseClick.Subscribe(close));
  _waysOut.push_back(_closeButton->Clicked.Subscribe(close));
  _waysOut.push_back(token.Register(close));
  return RawLightWindow::ShowView(std::move(token), isAnimated);
}

Task<> JokerPopupRulesWindow::HideView(CancellationToken token, bool isAnimated) {
  // Cleared first, so that no way out can start another hiding during this one.
  _waysOut.clear();
  return RawLightWindow::HideView(std::move(token), isAnimated);
}

}  // namespace game
