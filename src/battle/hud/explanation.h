#pragma once

#include <cstdint>
#include <functional>

#include "platform/core/event.h"
#include "platform/tasks/latest_load.h"

namespace game::hud {

enum class TooltipCause : std::uint8_t;

// A control's tooltip, which comes for a mouse that rests there, and for a finger that holds the control. The finger
// then gives no order when it lifts. There is none while a question or a menu is open, which it might cover.
class Explanation {
 public:
  // The function says whether there was anything to show.
  void OnPointerEnter(const CancellationToken& whileControlLives, std::function<bool(TooltipCause)> show);
  void Hide();

 private:
  void Show(TooltipCause cause, const std::function<bool(TooltipCause)>& show);

  LatestLoad _hold;
  bool _isShown = false;
  Subscription _onAction;
  Subscription _onHidden;
};

}  // namespace game::hud
