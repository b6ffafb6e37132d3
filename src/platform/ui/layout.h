// Elements that arrange others by the room these want.
//
// A layout runs at the end of the frame in which something in it has changed, or at once with RebuildNow: first all
// widths, from the inside out and back, then all heights.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "platform/graphics/sprite.h"
#include "platform/ui/graphic.h"

namespace game {

enum class HorizontalAlignment : std::uint8_t { Left, Center, Right };
enum class VerticalAlignment : std::uint8_t { Top, Middle, Bottom };

// Something that sets sizes or places when the layout runs.
class LayoutController : public UIBehaviour {
 public:
  virtual void Apply(Axis axis) = 0;
};

class Layout {
 public:
  // The layouts that the rectangle takes part in are due at the end of the frame.
  static void Mark(RectTransform& rect);
  // Runs the rectangle's own layout, and what lies in it.
  static void RebuildNow(RectTransform& rect);

  static void RebuildMarked();
  // The size that the rectangle wants to have.
  static LayoutSize SizeOf(const RectTransform& rect, Axis axis);
};

// Says how much room its object wants, in place of what else stands there. Values below 0 say nothing.
class LayoutElement final : public UIBehaviour {
 public:
  struct Wishes {
    float min = -1;
    float preferred = -1;
    float flexible = -1;
    bool operator==(const Wishes&) const = default;
  };

  const Wishes& Get(Axis axis) const { return axis == Axis::Horizontal ? _width : _height; }
  void Set(Axis axis, const Wishes& wishes);
  void SetPreferredWidth(float width) { Set(Axis::Horizontal, {_width.min, width, _width.flexible}); }
  void SetPreferredHeight(float height) { Set(Axis::Vertical, {_height.min, height, _height.flexible}); }
  // Then groups pass it over.
  bool IgnoresLayout() const { return _ignoresLayout; }
  void SetIgnoresLayout(bool ignoresLayout);

  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  void MarkAround() const;

  Wishes _width;
  Wishes _height;
  bool _ignoresLayout = false;
};

// Gives its object the size that its content wants.
class ContentSizeFitter final : public LayoutController {
 public:
  enum class Fit : std::uint8_t { Unconstrained, Min, Preferred };

  void SetFit(Axis axis, Fit fit);
  void Apply(Axis axis) override;
  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  Fit _horizontal = Fit::Unconstrained;
  Fit _vertical = Fit::Unconstrained;
};

// Arranges its active children.
class LayoutGroup : public LayoutController {
 public:
  const Padding& GetPadding() const { return _padding; }
  void SetPadding(const Padding& padding);
  void SetAlignment(HorizontalAlignment horizontal, VerticalAlignment vertical);

  const LayoutSize& Size(Axis axis) const { return _sizes[static_cast<std::size_t>(axis)]; }
  void Visit(Fields& fields) override;

 protected:
  virtual LayoutSize Measure(Axis axis) const = 0;

  void Validate() override;
  void OnEnable() override;
  void OnDisable() override;
  void Mark();

  const std::vector<RectTransform*>& Items() const { return _items; }
  float PaddingAlong(Axis axis) const;
  // Where content of this size begins, counted from the left or the top.
  float StartOf(Axis axis, float size) const;
  float AlignmentAlong(Axis axis) const;

 private:
  friend class Layout;

  void CollectItems();

  Padding _padding;
  HorizontalAlignment _horizontalAlignment = HorizontalAlignment::Left;
  VerticalAlignment _verticalAlignment = VerticalAlignment::Top;
  std::vector<RectTransform*> _items;  // during a layout
  std::array<LayoutSize, 2> _sizes;
};

// In a row or a column.
class LinearLayoutGroup : public LayoutGroup {
 public:
  float Spacing() const { return _spacing; }
  void SetSpacing(float spacing);
  // Whether they share what is left over though they don't ask for it.
  void SetExpands(bool width, bool height);

  void Apply(Axis axis) override;
  void Visit(Fields& fields) override;

 protected:
  explicit LinearLayoutGroup(Axis axis) : _axis(axis) {}
  LayoutSize Measure(Axis axis) const override;

 private:
  LayoutSize SizeOf(const RectTransform& item, Axis axis) const;
  void ApplyAcross(Axis axis);

  const Axis _axis;
  float _spacing = 0;
  bool _controlsWidth = true;
  bool _controlsHeight = true;
  bool _expandsWidth = false;
  bool _expandsHeight = false;
  bool _isReversed = false;
};

class HorizontalLayoutGroup final : public LinearLayoutGroup {
 public:
  HorizontalLayoutGroup() : LinearLayoutGroup(Axis::Horizontal) {}
};

class VerticalLayoutGroup final : public LinearLayoutGroup {
 public:
  VerticalLayoutGroup() : LinearLayoutGroup(Axis::Vertical) {}
};

// One after the other, in as many rows as it takes. They keep the size that they want.
class FlowLayoutGroup final : public LayoutGroup {
 public:
  void SetSpacing(Vector2 spacing);

  void Apply(Axis axis) override;
  void Visit(Fields& fields) override;

 protected:
  LayoutSize Measure(Axis axis) const override;

 private:
  struct Row {
    std::size_t first;
    std::size_t end;
    float width;
    float height;
  };
  std::vector<Row> Rows() const;

  Vector2 _spacing;
};

// In cells of one size, row by row from the top left.
class GridLayoutGroup final : public LayoutGroup {
 public:
  Vector2 CellSize() const { return _cellSize; }
  void SetCellSize(Vector2 size);
  Vector2 Spacing() const { return _spacing; }
  void SetSpacing(Vector2 spacing);

  void Apply(Axis axis) override;
  void Visit(Fields& fields) override;

 protected:
  LayoutSize Measure(Axis axis) const override;

 private:
  int Columns() const;
  int Rows() const;

  Vector2 _cellSize{100, 100};
  Vector2 _spacing;
  int _columns = 0;
};

}  // namespace game
