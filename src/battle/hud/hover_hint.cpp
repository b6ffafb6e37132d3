#include "battle/hud/hover_hint.h"

#include "battle/contracts/current_action.h"
#include "battle/hud/hud_helpers.h"
#include "framework/locators/find_service.h"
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

// The hint stands between the control and the middle of the screen, where questions and menus appear. While one of
// those is open, no hint is shown.
void HoverHint::OnPointerEnter(PointerEvent& /*event*/) {
  const auto actions = FindService<battle::CurrentActions>();
  if (_name.empty() || !StandaloneInputController::IsEnabled() || (actions && !actions->Last().expired())) return;
  if (actions) _onAction = actions->Changed.Subscribe([this] { Hide(); });
  _isShown = true;
  const auto corners = GetRect()->WorldCorners();
  const auto middle = (corners[0] + corners[2]) * 0.5f;
  const float gap = Screen::Size().y * 0.04f;
  const Vector3 place{middle.x, middle.y > Screen::Size().y / 2 ? corners[0].y - gap : corners[2].y + gap, 0};
  const auto key = _action ? HotkeyText(*_action) : std::string();
  const auto name = key.empty() ? Translate(_name) : Format("{0} ({1})", Translate(_name), key);
  if (_text.empty())
    return ShowTooltip<OneLineFlexibleTooltip, OneLineFlexibleTooltipModel>(
        TooltipCause::Hover, place, [&](OneLineFlexibleTooltipValues& model) { model.text = name; });
  ShowTooltip<SimpleTooltip, SimpleTooltipModel>(TooltipCause::Hover, place, [&](SimpleTooltipValues& model) {
    model.title = name;
    model.description = Translate(_text);
  });
}

void HoverHint::OnPointerExit(PointerEvent& /*event*/) { Hide(); }

void HoverHint::Hide() {
  _onAction.End();
  if (std::exchange(_isShown, false)) HideHoverTooltips();
}

}  // namespace game::hud
