#include "battle/hud/explanation.h"

#include <utility>

#include "battle/contracts/current_action.h"
#include "battle/hud/hud_helpers.h"
#include "framework/locators/find_service.h"
#include "platform/input/touches.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/pointer.h"
#include "ui/widgets/hold_button.h"

namespace game::hud {
namespace {

constexpr std::chrono::milliseconds kHoldTime{500};

// The time of the frame that takes in the press has passed before it.
Task<> AfterHold(std::function<void()> explain, CancellationToken token) {
  co_await NextFrame();
  co_await Delay(kHoldTime);
  if (!token.IsCancelled() && TapHoldTrigger::IsHoldAllowed()) explain();
}

}  // namespace

void Explanation::OnPointerEnter(const CancellationToken& whileControlLives, std::function<bool(TooltipCause)> show) {
  if (StandaloneInputController::IsEnabled()) {
    Show(TooltipCause::Hover, show);
    // A click may open another one in its place, which stays when the pointer leaves.
    if (const auto tooltips = FindService<ITooltipSystem>())
      _onHidden = tooltips->OnTooltipsHidden([this] { _isShown = false; });
    return;
  }
  if (PointerInput::IsPressed()) return;  // The finger comes from somewhere else, and means that.
  const auto explain = [this, show = std::move(show), finger = Touches::Newest()] {
    Show(TooltipCause::Hold, show);
    if (_isShown && finger) finger->Expired = true;
  };
  AfterHold(explain, _hold.Begin(whileControlLives)).Forget();
}

void Explanation::Show(TooltipCause cause, const std::function<bool(TooltipCause)>& show) {
  const auto actions = FindService<battle::CurrentActions>();
  if (actions && !actions->Last().expired()) return;
  if (actions) _onAction = actions->Changed.Subscribe([this] { Hide(); });
  _isShown = show(cause);
}

void Explanation::Hide() {
  _hold.Cancel();
  _onAction.End();
  if (!std::exchange(_isShown, false)) return;
  if (const auto tooltips = FindService<ITooltipSystem>()) tooltips->HideTooltips();
}

}  // namespace game::hud
