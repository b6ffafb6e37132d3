// Lines and areas over two axes. The template names the categories and gives each its style:
//
//   "Chart": {"_categories": [{"name": "Own", "color": "$own", "fillAlpha": 0.3}]}
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/ui/graphic.h"

namespace game {

class Label;

class Chart final : public Graphic {
 public:
  using Line = std::vector<Vector2>;  // from left to right

  // Replaces what the category shows. An unknown one raises a KeyNotFoundException.
  void SetLines(const std::string& category, std::vector<Line> lines);
  // The values that fill the rectangle, and those on the vertical axis that get a grid line and a label. The labels of
  // the horizontal axis are spread evenly.
  void SetView(const Rect& view, const std::vector<int>& verticalDivisions,
               const std::function<std::string(double)>& horizontalFormat);

  void Visit(Fields& fields) override;

 protected:
  void BuildMesh(UIMesh& mesh) override;

 private:
  struct Category {
    std::string name;
    Color color;
    float thickness = 4;
    float fillAlpha = 0;  // of the area between the line and zero
    std::vector<Line> lines;
    void Visit(Fields& fields);
  };

  Vector2 ToLocal(Vector2 value) const;
  void AddArea(UIMesh& mesh, Vector2 from, Vector2 to, const Color& color) const;

  std::vector<Category> _categories;
  std::vector<Ref<Label>> _verticalLabels;  // divisions beyond their number are left out
  std::vector<Ref<Label>> _horizontalLabels;
  Rect _view{0, 0, 1, 1};
  std::vector<float> _divisions;
};

}  // namespace game
