#include "battle/hud/hover_hint.h"

#include "battle/hud/hud_helpers.h"
#include "platform/core/format.h"
#include "platform/localisation/localisation.h"
#include "platform/ui/screen.h"
#include "ui/hotkeys/ui_hotkey_hint.h"
#include "ui/input/input_actions.h"
#include "ui/tooltips/families/text_tooltips.h"

namespace game::hud {

void HoverHint::Visit(Fields& fields) {
  fields("_name", _name);
  fields("_text", _text);
  fields("_key", _key);
}

void HoverHint::OnWake() {
  if (!_key.empty()) _action = GlobalServices::Get<InputActions>()->FindAction(_key);
}

// It stands on the side that looks to the middle of the screen, clear of the control and its key.
void HoverHint::OnPointerEnter(PointerEvent& /*event*/) {
  if (_name.empty() || !StandaloneInputController::IsEnabled()) return;
  _isShown = true;
  const auto corners = GetRect()->WorldCorners();
  const auto middle = (corners[0] + corners[2]) * 0.5f;
  const float gap = Screen::Size().y * 0.04f;
  const auto key = _action ? HotkeyText(*_action) : std::string();
  ShowTooltip<SimpleTooltip, SimpleTooltipModel>(
      TooltipCause::Hover, {middle.x, middle.y > Screen::Size().y / 2 ? corners[0].y - gap : corners[2].y + gap, 0},
      [&](SimpleTooltipValues& model) {
        model.title = key.empty() ? Translate(_name) : Format("{0} ({1})", Translate(_name), key);
        if (!_text.empty()) model.description = Translate(_text);
      });
}

void HoverHint::OnPointerExit(PointerEvent& /*event*/) { Hide(); }

void HoverHint::Hide() {
  if (std::exchange(_isShown, false)) HideHoverTooltips();
}

}  // namespace game::hud
