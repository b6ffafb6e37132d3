/*
 * Draws lines, filled areas and a grid as one mesh and places the axis labels. SetLines and
 * SetView only store data and mark the vertices dirty; BuildMesh later turns the stored values
 * into shapes, with ToLocal mapping each value from the view to the graphic's rectangle.
 */
#include "ui/charts/chart.h"

#include <algorithm>
#include <cmath>

#include "platform/core/errors.h"
#include "platform/scene/game_object.h"
#include "platform/ui/label.h"

namespace game {
namespace {

constexpr float kGridThickness = 1;
constexpr float kSoftEdge = 1.25f;  // over which a line fades out, so that slopes have no steps

UIVertex Vertex(Vector2 position, Color color, float alpha) {
  color.a *= alpha;
  return {.position = position, .color = Color32::From(color)};
}

void AddSegment(UIMesh& mesh, Vector2 from, Vector2 to, float thickness, const Color& color) {
  const float length = std::hypot(to.x - from.x, to.y - from.y);
  // Two equal points have no direction, and the division below would be by zero.
  if (length == 0) return;
  const auto along = (to - from) * (1 / length);
  const Vector2 across{-along.y, along.x};

  // The ends stand out a little, which closes the corners.
  const float half = thickness / 2;
  from = from - along * (half / 2);
  to = to + along * (half / 2);
  // Each band is a strip along the line between two offsets. With thickness 4 the solid one spans
  // -2 to 2, and the soft ones fade to nothing at 3.25 and -3.25; the ends were moved out by 1
  // each.
  const auto addBand = [&](float inner, float outer, float outerAlpha) {
    mesh.AddConvex(nullptr,
                   {Vertex(from + across * inner, color, 1), Vertex(to + across * inner, color, 1),
                    Vertex(to + across * outer, color, outerAlpha), Vertex(from + across * outer, color, outerAlpha)});
  };
  addBand(-half, half, 1);
  addBand(half, half + kSoftEdge, 0);
  addBand(-half, -half - kSoftEdge, 0);
}

}  // namespace

void Chart::SetLines(const std::string& category, std::vector<Line> lines) {
  const auto found = std::ranges::find(_categories, category, &Category::name);
  // Raised before anything changes, so the lines shown so far remain.
  if (found == _categories.end()) throw KeyNotFoundException(category);
  found->lines = std::move(lines);
  SetVerticesDirty();
}

void Chart::SetView(const Rect& view, const std::vector<int>& verticalDivisions,
                    const std::function<std::string(double)>& horizontalFormat) {
  // At least 1 each way, because the mapping divides by both.
  _view = {view.x, view.y, std::max(view.width, 1.f), std::max(view.height, 1.f)};

  _divisions.clear();
  for (const auto& label : _verticalLabels) label->GetGameObject()->SetActive(false);
  for (const int division : verticalDivisions) {
    const float part = (static_cast<float>(division) - _view.y) / _view.height;
    // In a view from 0 to 200, division 50 gives 0.25, while 250 gives 1.25 and is skipped. A
    // skipped division uses up no label, since the count of accepted ones is the index of the next
    // free label.
    if (part < 0 || part > 1 || _divisions.size() == _verticalLabels.size()) continue;
    const auto label = _verticalLabels[_divisions.size()];
    label->GetGameObject()->SetActive(true);
    label->SetText(std::to_string(division));
    label->GetRect()->SetAnchors({0, part}, {0, part});
    _divisions.push_back(static_cast<float>(division));
  }

  for (std::size_t i = 0; i < _horizontalLabels.size(); ++i) {
    // Five labels land at 0, 0.25, 0.5, 0.75 and 1. A single one lands at 0, as the divisor is
    // kept from being zero.
    const float part = static_cast<float>(i) / std::max(static_cast<float>(_horizontalLabels.size()) - 1, 1.f);
    _horizontalLabels[i]->SetText(horizontalFormat(_view.x + part * _view.width));
    _horizontalLabels[i]->GetRect()->SetAnchors({part, 0}, {part, 0});
  }
  SetVerticesDirty();
}

Vector2 Chart::ToLocal(Vector2 value) const {
  // Values outside the view are moved to its edge, so a line that leaves it runs along the border.
  const auto place = GetRect()->LocalRect();
  return {place.x + place.width * std::clamp((value.x - _view.x) / _view.width, 0.f, 1.f),
          place.y + place.height * std::clamp((value.y - _view.y) / _view.height, 0.f, 1.f)};
}

void Chart::AddArea(UIMesh& mesh, Vector2 from, Vector2 to, const Color& color) const {
  // The area reaches down to zero, or to the nearest edge if zero is outside: in a view that
  // starts at 100, that is the bottom.
  mesh.AddConvex(nullptr, {Vertex(ToLocal({from.x, 0}), color, 1), Vertex(ToLocal(from), color, 1),
                           Vertex(ToLocal(to), color, 1), Vertex(ToLocal({to.x, 0}), color, 1)});
}

// The graphic's own colour is that of the grid.
void Chart::BuildMesh(UIMesh& mesh) {
  for (const float division : _divisions)
    AddSegment(mesh, ToLocal({_view.x, division}), ToLocal({_view.x + _view.width, division}), kGridThickness,
               GetColor());

  // All fills come before all lines, so that no category's area covers another's line. The grid,
  // added first, lies beneath both.
  for (const auto& category : _categories) {
    const Color fill{category.color.r, category.color.g, category.color.b, category.fillAlpha};
    for (const auto& line : category.lines)
      for (std::size_t i = 1; i < line.size(); ++i) AddArea(mesh, line[i - 1], line[i], fill);
  }
  // Segments join neighbouring points, so a line with a single point draws nothing.
  for (const auto& category : _categories)
    for (const auto& line : category.lines)
      for (std::size_t i = 1; i < line.size(); ++i)
        AddSegment(mesh, ToLocal(line[i - 1]), ToLocal(line[i]), category.thickness, category.color);
}

void Chart::Category::Visit(Fields& fields) {
  // The lines are left out here: they come from SetLines alone.
  fields("name", name);
  fields("color", color);
  fields("thickness", thickness);
  fields("fillAlpha", fillAlpha);
}

void Chart::Visit(Fields& fields) {
  Graphic::Visit(fields);
  fields("_categories", _categories);
  fields("_verticalLabels", _verticalLabels);
  fields("_horizontalLabels", _horizontalLabels);
}

}  // namespace game
