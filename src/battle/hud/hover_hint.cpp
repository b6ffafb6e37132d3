#include "battle/hud/hover_hint.h"

#include "battle/contracts/current_action.h"
#include "battle/hud/hud_helpers.h"
#include "framework/locators/find_service.h"
#include "platform/core/format.h"
#include "platform/localisation/localisation.h"
#include "platform/localisation/localized_text.h"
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

void HoverHint::OnPointerEnter(PointerEvent& /*event*/) {
  _explanation.OnPointerEnter(DestroyToken(), [this](TooltipCause cause) { return Show(cause); });
}

// The hint stands between the control and the middle of the screen, where questions and menus appear. While one of
// those is open, no hint is shown.
bool HoverHint::Show(TooltipCause cause) {
  const auto actions = FindService<battle::CurrentActions>();
  if (_name.empty() || (actions && !actions->Last().expired())) return false;
  if (actions) _onAction = actions->Changed.Subscribe([this] { Hide(); });
  const auto corners = GetRect()->WorldCorners();
  const auto middle = (corners[0] + corners[2]) * 0.5f;
  const float gap = Screen::Size().y * (cause == TooltipCause::Hold ? 0.1f : 0.04f);  // A finger hides more.
  const Vector3 place{middle.x, middle.y > Screen::Size().y / 2 ? corners[0].y - gap : corners[2].y + gap, 0};
  const auto key = _action && cause == TooltipCause::Hover ? HotkeyText(*_action) : std::string();
  const auto name = key.empty() ? Translate(_name) : Format("{0} ({1})", Translate(_name), key);
  if (_text.empty())
    ShowTooltip<OneLineFlexibleTooltip, OneLineFlexibleTooltipModel>(
        cause, place, [&](OneLineFlexibleTooltipValues& model) { model.text = name; });
  else
    ShowTooltip<SimpleTooltip, SimpleTooltipModel>(cause, place, [&](SimpleTooltipValues& model) {
      model.title = name;
      model.description = Translate(TermForDevice(_text));
    });
  return true;
}

void HoverHint::Hide() {
  _onAction.End();
  _explanation.Hide();
}

}  // namespace game::hud
