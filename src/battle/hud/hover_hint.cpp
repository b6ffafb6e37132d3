#include "battle/hud/hover_hint.h"

#include "battle/hud/hud_helpers.h"
#include "platform/core/format.h"
#include "platform/localisation/localisation.h"
#include "platform/localisation/localized_text.h"
#include "platform/ui/screen.h"
#include "ui/hotkeys/ui_hotkey_hint.h"
#include "ui/input/input_actions.h"
#include "ui/tooltips/families/text_tooltips.h"

namespace game::hud {
namespace {

// The point for a tooltip between the control and the middle of the screen, where questions and menus appear. The
// nearer the point is to the middle, the more of the tooltip lies on its other side, towards the control. All heights
// are parts of the screen's.
Vector3 PlaceBeside(const RectTransform& control, float tooltipHeight) {
  constexpr float kGap = 0.025f;  // with room for the key's name
  const auto corners = control.WorldCorners();
  const float height = Screen::Size().y;
  const bool isInUpperHalf = corners[0].y + corners[2].y > height;
  const float nearEdge = isInUpperHalf ? corners[0].y : corners[2].y;
  const float fromBorder = (isInUpperHalf ? height - nearEdge : nearEdge) / height;
  const float way = height * (kGap + tooltipHeight * fromBorder) / (1 - tooltipHeight);
  return {(corners[0].x + corners[2].x) / 2, isInUpperHalf ? nearEdge - way : nearEdge + way, 0};
}

}  // namespace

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

bool HoverHint::Show(TooltipCause cause) {
  if (_name.empty()) return false;
  const auto place = PlaceBeside(*GetRect(), _text.empty() ? 0.06f : 0.17f);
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

}  // namespace game::hud
