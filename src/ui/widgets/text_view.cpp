/*
 * Passes the fields of the derived views to Visit, along with those of their bases, and fills the
 * parts that show an increment.
 */
#include "ui/widgets/text_view.h"

#include "framework/scene/view_extensions.h"

namespace game {

void NamedParameterView::Visit(Fields& fields) {
  fields("_name", _name);
  TextView::Visit(fields);
}

void NamedParameterWithIconView::Visit(Fields& fields) {
  fields("_icon", _icon);
  NamedParameterView::Visit(fields);
}

void RaisingNamedParameterView::Visit(Fields& fields) {
  NamedParameterView::Visit(fields);
  fields("_increment", _increment);
  fields("_incrementGraphics", _incrementGraphics, R"([])");
}

void RaisingNamedParameterView::ApplyIncrement(const std::string& increment) {
  // The label is optional; without it the text is dropped, while the graphics can still be shown
  // or hidden.
  if (_increment) _increment->SetText(increment);
}

void RaisingNamedParameterView::IncrementSetActive(bool isActive) {
  for (const auto& graphic : _incrementGraphics) SetVisible(graphic, isActive);
}

}  // namespace game
