/*
 * Collects rectangles whose layout is due and arranges them together later, so that many changes
 * cost one run. Components enter themselves in their rectangle's parts while enabled, and the
 * layout finds them only there. A marked rectangle leads up to the outermost group that arranges
 * it, and the run starts from that one. For each axis the groups are first measured from the
 * inside out, then sizes and places are handed down from the outside in. Measured sizes stay in
 * the groups, so asking for a group's size gives the result of its last measuring.
 */
#include "platform/ui/layout.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

#include "platform/core/call_safely.h"
#include "platform/core/fields.h"
#include "platform/scene/game_object.h"
#include "platform/ui/canvas.h"

namespace game {
namespace {

constexpr int kMostRounds = 10;  // in a frame, for layouts that go on changing each other

// The isLayoutMarked flag keeps a rectangle from being entered again while it waits. References
// are held because a rectangle may be gone by the time its turn comes.
std::vector<Ref<RectTransform>> s_marked;
const RectTransform* s_current = nullptr;  // whose layout is running

// Puts the former rectangle back at the end of the scope, also when an exception leaves it, so one
// layout may run within another.
class Running {
 public:
  explicit Running(const RectTransform& rect) : _outer(std::exchange(s_current, &rect)) {}
  ~Running() { s_current = _outer; }
  Running(const Running&) = delete;

 private:
  const RectTransform* _outer;
};

bool TakesPart(const RectTransform& rect) {
  const auto* const element = rect.GetParts().element;
  return !element || !element->IgnoresLayout();
}

// The outermost group around the rectangle that arranges it, directly or through others.
RectTransform& OutermostOf(RectTransform& rect) {
  // The climb ends below the first rectangle without a group, or at one that ignores layout, as
  // its size no longer matters to the group above.
  auto* outermost = &rect;
  for (auto* above = rect.RectAbove(); above && above->GetParts().layout && TakesPart(*outermost);
       above = above->RectAbove())
    outermost = above;
  return *outermost;
}

}  // namespace

void Layout::Mark(RectTransform& rect) {
  // What the running layout changes in its own rectangles doesn't ask for another run; otherwise a
  // layout could keep itself due forever.
  if (rect.GetParts().isLayoutMarked || (s_current && &OutermostOf(rect) == s_current)) return;
  rect.GetParts().isLayoutMarked = true;
  s_marked.emplace_back(&rect);
}

void Layout::RebuildNow(RectTransform& rect) {
  const Running running(OutermostOf(rect));
  // Parents first.
  std::vector<RectTransform*> all{&rect};
  // The list grows while it is walked, hence the index. Only groups lead further down: a layout
  // below a rectangle without a group is separate and has to be marked itself.
  for (std::size_t i = 0; i < all.size(); ++i) {
    all[i]->GetParts().isLayoutMarked = false;  // another layout of this round may still change it
    if (auto* const group = all[i]->GetParts().layout) {
      group->CollectItems();
      all.insert(all.end(), group->Items().begin(), group->Items().end());
    }
  }
  // Widths are finished before heights begin, because the height of a wrapped text or of a flow
  // depends on its final width.
  for (const auto axis : {Axis::Horizontal, Axis::Vertical}) {
    // From the back, so that the groups inside are measured before the ones that ask for their
    // sizes.
    for (auto i = all.size(); i-- > 0;)
      if (auto* const group = all[i]->GetParts().layout)
        group->_sizes[static_cast<std::size_t>(axis)] = group->Measure(axis);
    for (auto* const one : all) {
      const auto& parts = one->GetParts();
      // The fitter comes first, since the group then divides the size that it has set. On an item
      // of another group it also runs after that group, so the fitter's size is the one that
      // stays.
      if (parts.fitter) parts.fitter->Apply(axis);
      if (parts.layout) parts.layout->Apply(axis);
    }
  }
}

void Layout::RebuildMarked() {
  for (auto* const canvas : Canvas::All()) canvas->GetRect()->Arrange();  // one may have come into another
  static std::uint32_t lastRound = 0;
  for (int i = 0; i < kMostRounds && !s_marked.empty(); ++i) {
    // The number goes on counting from call to call, so what a rectangle remembers from an earlier
    // frame doesn't pass for this round.
    const auto round = ++lastRound;
    // The list is taken out before the loop: marks made by these layouts go into a new one and
    // wait for the next round. What is still marked after the last round stays for the next call.
    for (const auto& rect : std::exchange(s_marked, {})) {
      if (!rect) continue;
      // This comes before the test for activity, or an inactive rectangle would keep its flag
      // without being in the list and could not be marked again.
      rect->GetParts().isLayoutMarked = false;
      if (!rect->GetGameObject()->IsActiveInHierarchy()) continue;
      auto& outermost = OutermostOf(*rect);
      // Ten marked items of one group lead to the same outermost rectangle, which runs once in the
      // round.
      if (std::exchange(outermost.GetParts().layoutRound, round) == round) continue;
      CallSafely([&] { RebuildNow(outermost); });
    }
  }
}

// Takes the largest wish of the group and the graphics, then lets the element overrule each value
// it names. A wish of 0 counts, only negative ones are passed over.
LayoutSize Layout::SizeOf(const RectTransform& rect, Axis axis) {
  const auto& parts = rect.GetParts();
  LayoutSize size = parts.layout ? parts.layout->Size(axis) : LayoutSize();
  for (auto* const graphic : parts.graphics) {
    const auto wanted = graphic->GetLayoutSize(axis);
    size.min = std::max(size.min, wanted.min);
    size.preferred = std::max(size.preferred, wanted.preferred);
    size.flexible = std::max(size.flexible, wanted.flexible);
  }
  if (parts.element) {
    const auto& wishes = parts.element->Get(axis);
    if (wishes.min >= 0) size.min = wishes.min;
    if (wishes.preferred >= 0) size.preferred = wishes.preferred;
    if (wishes.flexible >= 0) size.flexible = wishes.flexible;
  }
  // A least size raises the preferred one: if a text wants 80 and the element demands at least
  // 100, both are 100.
  size.preferred = std::max(size.min, size.preferred);
  return size;
}

void LayoutElement::Visit(Fields& fields) {
  fields("minWidth", _width.min);
  fields("preferredWidth", _width.preferred);
  fields("flexibleWidth", _width.flexible);
  fields("minHeight", _height.min);
  fields("preferredHeight", _height.preferred);
  fields("flexibleHeight", _height.flexible);
  fields("ignoresLayout", _ignoresLayout);
}

void LayoutElement::Set(Axis axis, const Wishes& wishes) {
  auto& mine = axis == Axis::Horizontal ? _width : _height;
  // Code may set the same wishes again and again without causing a layout.
  if (mine == wishes) return;
  mine = wishes;
  Layout::Mark(*GetRect());
}

void LayoutElement::SetIgnoresLayout(bool ignoresLayout) {
  _ignoresLayout = ignoresLayout;
  MarkAround();
}

void LayoutElement::OnEnable() {
  GetRect()->GetParts().element = this;
  MarkAround();
}

void LayoutElement::OnDisable() {
  GetRect()->GetParts().element = nullptr;
  MarkAround();
}

// The group above may have one item more or less now.
void LayoutElement::MarkAround() const {
  Layout::Mark(*GetRect());
  // The group above needs its own mark: from a rectangle that ignores layout, the way up to it is
  // cut off.
  if (auto* const above = GetRect()->RectAbove()) Layout::Mark(*above);
}

void ContentSizeFitter::Visit(Fields& fields) {
  fields("horizontal", _horizontal);
  fields("vertical", _vertical);
}

void ContentSizeFitter::SetFit(Axis axis, Fit fit) {
  (axis == Axis::Horizontal ? _horizontal : _vertical) = fit;
  Layout::Mark(*GetRect());
}

void ContentSizeFitter::Apply(Axis axis) {
  const auto fit = axis == Axis::Horizontal ? _horizontal : _vertical;
  if (fit == Fit::Unconstrained) return;
  const auto size = Layout::SizeOf(*GetRect(), axis);
  GetRect()->SetSize(axis, fit == Fit::Min ? size.min : size.preferred);
}

void ContentSizeFitter::OnEnable() {
  GetRect()->GetParts().fitter = this;
  Layout::Mark(*GetRect());
}

// Nothing is marked here, and the rectangle keeps the size that it was given last.
void ContentSizeFitter::OnDisable() { GetRect()->GetParts().fitter = nullptr; }

void LayoutGroup::Visit(Fields& fields) {
  fields("padding", _padding);
  fields("horizontalAlignment", _horizontalAlignment);
  fields("verticalAlignment", _verticalAlignment);
}

void LayoutGroup::SetPadding(const Padding& padding) {
  _padding = padding;
  Mark();
}

void LayoutGroup::SetAlignment(HorizontalAlignment horizontal, VerticalAlignment vertical) {
  _horizontalAlignment = horizontal;
  _verticalAlignment = vertical;
  Mark();
}

void LayoutGroup::Validate() { Mark(); }
void LayoutGroup::Mark() { Layout::Mark(*GetRect()); }

void LayoutGroup::OnEnable() {
  GetRect()->GetParts().layout = this;
  Mark();
}

void LayoutGroup::OnDisable() {
  GetRect()->GetParts().layout = nullptr;
  Mark();
}

// The items are raw pointers, gathered anew at the start of a layout and in the order of the
// children. Children without a RectTransform are left out.
void LayoutGroup::CollectItems() {
  _items.clear();
  for (auto* const child : GetRect()->ChildList()) {
    if (!child->GetGameObject()->IsActive()) continue;
    auto* const item = child->Peek<RectTransform>();
    if (item && TakesPart(*item)) _items.push_back(item);
  }
}

float LayoutGroup::PaddingAlong(Axis axis) const {
  return static_cast<float>(axis == Axis::Horizontal ? _padding.Left + _padding.Right : _padding.Top + _padding.Bottom);
}

// Gives 0, 0.5 or 1, the part of the spare room that goes before the content.
float LayoutGroup::AlignmentAlong(Axis axis) const {
  return (axis == Axis::Horizontal ? static_cast<float>(_horizontalAlignment)
                                   : static_cast<float>(_verticalAlignment)) /
         2;
}

// The size is that of the content without padding. In a room of 300 with paddings of 10 and 20,
// content of 100 leaves 170, so centred it begins at 10 + 85 = 95. Content that is too large gives
// a negative spare and sticks out according to the alignment.
float LayoutGroup::StartOf(Axis axis, float size) const {
  const auto spare = Along(GetRect()->Size(), axis) - PaddingAlong(axis) - size;
  return static_cast<float>(axis == Axis::Horizontal ? _padding.Left : _padding.Top) + spare * AlignmentAlong(axis);
}

void LinearLayoutGroup::Visit(Fields& fields) {
  LayoutGroup::Visit(fields);
  fields("spacing", _spacing);
  fields("controlsWidth", _controlsWidth);
  fields("controlsHeight", _controlsHeight);
  fields("expandsWidth", _expandsWidth);
  fields("expandsHeight", _expandsHeight);
  fields("reversed", _isReversed);
}

void LinearLayoutGroup::SetSpacing(float spacing) {
  _spacing = spacing;
  Mark();
}

void LinearLayoutGroup::SetExpands(bool width, bool height) {
  _expandsWidth = width;
  _expandsHeight = height;
  Mark();
}

// An item whose size is not controlled counts with the size it has, which then serves as both
// least and preferred.
LayoutSize LinearLayoutGroup::SizeOf(const RectTransform& item, Axis axis) const {
  const bool isHorizontal = axis == Axis::Horizontal;
  LayoutSize size;
  if (isHorizontal ? _controlsWidth : _controlsHeight)
    size = Layout::SizeOf(item, axis);
  else
    size.min = size.preferred = Along(item.Size(), axis);
  // Expanding gives a share of 1 to items that ask for less; one that asks for 2 still gets twice
  // as much of the rest.
  if (isHorizontal ? _expandsWidth : _expandsHeight) size.flexible = std::max(size.flexible, 1.0f);
  return size;
}

LayoutSize LinearLayoutGroup::Measure(Axis axis) const {
  LayoutSize all;
  for (const auto* const item : Items()) {
    const auto size = SizeOf(*item, axis);
    if (axis == _axis) {
      all.min += size.min + _spacing;
      all.preferred += size.preferred + _spacing;
      all.flexible += size.flexible;
    } else {
      all.min = std::max(all.min, size.min);
      all.preferred = std::max(all.preferred, size.preferred);
      all.flexible = std::max(all.flexible, size.flexible);
    }
  }
  // The loop adds a spacing for each item, one more than there are gaps, so one is taken back.
  // Three items of 50 with a spacing of 10 and paddings of 5 come to 180. Without items there is
  // nothing to take back.
  const auto around = PaddingAlong(axis) - (axis == _axis && !Items().empty() ? _spacing : 0);
  return {all.min + around, std::max(all.min, all.preferred) + around, all.flexible};
}

void LinearLayoutGroup::Apply(Axis axis) {
  if (axis != _axis) {
    ApplyAcross(axis);
    return;
  }
  const auto& wanted = Size(axis);
  const auto room = Along(GetRect()->Size(), axis);
  // Room beyond the preferred size is split by flexible shares: with 60 to spare and shares of 1
  // and 3, the items grow by 15 and 45.
  const auto spare = std::max(room - wanted.preferred, 0.0f);
  const auto perShare = wanted.flexible > 0 ? spare / wanted.flexible : 0;
  // Below the preferred size, the items grow from their least size in step: two with 50 and 100 in
  // a room of 150 get 0.5 and thus 75 each. In less room than the least they keep that and stick
  // out.
  const auto grown = wanted.preferred > wanted.min
                         ? std::clamp((room - wanted.min) / (wanted.preferred - wanted.min), 0.0f, 1.0f)
                         : 0.0f;  // from the least to the preferred size
  const bool isControlled = axis == Axis::Horizontal ? _controlsWidth : _controlsHeight;
  // If something takes the rest, the content fills the room and the alignment has no effect.
  // Otherwise it is as long as the items will be, between least and preferred.
  auto at = StartOf(axis, perShare > 0 ? room - PaddingAlong(axis)
                                       : std::min(wanted.preferred, std::max(room, wanted.min)) - PaddingAlong(axis));
  for (std::size_t i = 0; i < Items().size(); ++i) {
    auto& item = *Items()[_isReversed ? Items().size() - 1 - i : i];
    const auto size = SizeOf(item, axis);
    const auto given = size.min + (size.preferred - size.min) * grown + size.flexible * perShare;
    const auto own = isControlled ? given : Along(item.Size(), axis);
    // An item that keeps its own size is aligned within the stretch given to it: 40 in a stretch
    // of 100 begins 30 further on when centred.
    item.SetInset(axis, at + (given - own) * AlignmentAlong(axis), own);
    at += given + _spacing;
  }
}

void LinearLayoutGroup::ApplyAcross(Axis axis) {
  const auto room = Along(GetRect()->Size(), axis) - PaddingAlong(axis);
  const bool isControlled = axis == Axis::Horizontal ? _controlsWidth : _controlsHeight;
  for (auto* const item : Items()) {
    const auto size = SizeOf(*item, axis);
    const auto most = size.flexible > 0 ? room : size.preferred;
    // The least size wins over the room: with a room of 100, a preferred 150 becomes 100, but a
    // least size of 120 stays 120.
    const auto own = isControlled ? std::max(size.min, std::min(room, most)) : Along(item->Size(), axis);
    item->SetInset(axis, StartOf(axis, own), own);
  }
}

void FlowLayoutGroup::Visit(Fields& fields) {
  LayoutGroup::Visit(fields);
  fields("spacing", _spacing);
}

void FlowLayoutGroup::SetSpacing(Vector2 spacing) {
  _spacing = spacing;
  Mark();
}

std::vector<FlowLayoutGroup::Row> FlowLayoutGroup::Rows() const {
  constexpr auto kRounding = 0.01f;
  const auto room = GetRect()->Size().x - PaddingAlong(Axis::Horizontal) + kRounding;
  std::vector<Row> rows;
  for (std::size_t i = 0; i < Items().size(); ++i) {
    const auto width = Layout::SizeOf(*Items()[i], Axis::Horizontal).preferred;
    const auto height = Layout::SizeOf(*Items()[i], Axis::Vertical).preferred;
    // A row begins at minus one spacing, which its first item cancels. With a room of 100 and a
    // spacing of 10, items of 40 make 40, then 90, and the third would make 140 and opens a new
    // row. An item wider than the room gets a row to itself.
    if (rows.empty() || rows.back().width + _spacing.x + width > room) rows.push_back({i, i, -_spacing.x, 0});
    auto& row = rows.back();
    row.end = i + 1;
    row.width += _spacing.x + width;
    row.height = std::max(row.height, height);
  }
  return rows;
}

LayoutSize FlowLayoutGroup::Measure(Axis axis) const {
  const auto padding = PaddingAlong(axis);
  if (axis == Axis::Vertical) {
    // Begins at minus one spacing like the rows do, so without items it has to be raised to 0
    // below.
    auto height = -_spacing.y;
    for (const auto& row : Rows()) height += _spacing.y + row.height;
    return {std::max(height, 0.0f) + padding, std::max(height, 0.0f) + padding, 0};
  }
  // Free to break anywhere, it would like about the shape of a screen.
  float widest = 0;
  float area = 0;
  for (const auto* const item : Items()) {
    const auto width = Layout::SizeOf(*item, Axis::Horizontal).preferred;
    widest = std::max(widest, width);
    area += (width + _spacing.x) * (Layout::SizeOf(*item, Axis::Vertical).preferred + _spacing.y);
  }
  // Twice as wide as high means that the width squared is twice the area. Eight items of 90 by 40
  // with spacings of 10 cover 40000, which gives a width of about 283. The widest item is the
  // least.
  return {widest + padding, std::max(widest, std::sqrt(area * 2)) + padding, 0};
}

// What a row leaves goes to its flexible items.
void FlowLayoutGroup::Apply(Axis axis) {
  // Rows are broken by preferred widths, not by the widths handed out, so stretching flexible
  // items in the first pass doesn't move them to other rows in the second.
  const auto rows = Rows();
  const auto room = GetRect()->Size().x - PaddingAlong(Axis::Horizontal);
  auto height = -_spacing.y;
  for (const auto& row : rows) height += _spacing.y + row.height;
  auto top = StartOf(Axis::Vertical, height);
  for (const auto& row : rows) {
    const auto items = std::span(Items()).subspan(row.first, row.end - row.first);
    float shares = 0;
    for (const auto* const item : items) shares += Layout::SizeOf(*item, Axis::Horizontal).flexible;
    const auto perShare = shares > 0 ? std::max(room - row.width, 0.0f) / shares : 0;
    // With shares, the row is as wide as the room and starts at the padding; without, the
    // alignment places it.
    auto left = StartOf(Axis::Horizontal, row.width + perShare * shares);
    for (auto* const item : items) {
      const auto size = Layout::SizeOf(*item, axis);
      if (axis == Axis::Vertical) {
        // Items keep their preferred height and are aligned within the row: 40 in a row of 60
        // begins 10 below its top when in the middle.
        item->SetInset(axis, top + (row.height - size.preferred) * AlignmentAlong(axis), size.preferred);
      } else {
        const auto given = size.preferred + size.flexible * perShare;
        item->SetInset(axis, left, given);
        left += given + _spacing.x;
      }
    }
    top += row.height + _spacing.y;
  }
}

void GridLayoutGroup::Visit(Fields& fields) {
  LayoutGroup::Visit(fields);
  fields("cellSize", _cellSize);
  fields("spacing", _spacing);
  fields("columns", _columns);
}

void GridLayoutGroup::SetCellSize(Vector2 size) {
  _cellSize = size;
  Mark();
}

void GridLayoutGroup::SetSpacing(Vector2 spacing) {
  _spacing = spacing;
  Mark();
}

int GridLayoutGroup::Columns() const {
  if (_columns > 0) return _columns;
  // The last column needs no spacing after it, so one is added to the room: 320 with cells of 100
  // and a spacing of 10 gives 330 / 110 = 3 columns. The allowance below keeps 2.9999 from
  // becoming 2.
  const auto room = GetRect()->Size().x - PaddingAlong(Axis::Horizontal) + _spacing.x;
  const auto stride = _cellSize.x + _spacing.x;
  constexpr auto kRounding = 0.001f;
  return stride > 0 ? std::max(1, static_cast<int>(room / stride + kRounding)) : 1;
}

int GridLayoutGroup::Rows() const {
  const auto columns = Columns();
  // Rounds up, so that 7 items in 3 columns get 3 rows.
  return (static_cast<int>(Items().size()) + columns - 1) / columns;
}

LayoutSize GridLayoutGroup::Measure(Axis axis) const {
  const auto extent = [&](int cells) {
    const auto size = static_cast<float>(cells) * (Along(_cellSize, axis) + Along(_spacing, axis));
    return PaddingAlong(axis) + (cells > 0 ? size - Along(_spacing, axis) : 0);
  };
  // The number of rows follows from the width that the rectangle has by now, unless the columns
  // are fixed.
  if (axis == Axis::Vertical) return {extent(Rows()), extent(Rows()), 0};
  if (_columns > 0) return {extent(_columns), extent(_columns), 0};
  // Free to have one column or all in a row, it would like to be about as wide as high.
  const auto count = static_cast<float>(Items().size());
  // The least is one column and the preferred width the root of the count, rounded up: 10 items
  // would like 4 columns. Without items only the padding is left.
  return {extent(std::min(1, static_cast<int>(Items().size()))), extent(static_cast<int>(std::ceil(std::sqrt(count)))),
          0};
}

void GridLayoutGroup::Apply(Axis axis) {
  const auto columns = Columns();
  const bool isHorizontal = axis == Axis::Horizontal;
  // Only the columns in use are aligned: two items in a grid of five are centred as a pair.
  const auto cells = isHorizontal ? std::min(columns, static_cast<int>(Items().size())) : Rows();
  const auto stride = Along(_cellSize, axis) + Along(_spacing, axis);
  const auto start = StartOf(axis, static_cast<float>(cells) * stride - Along(_spacing, axis));
  const bool isFilledFromBelow = !isHorizontal && AlignmentAlong(axis) == 1;
  for (int i = 0; i < static_cast<int>(Items().size()); ++i) {
    // Aligned to the bottom, the first items take the lowest row. Of 7 items in 3 columns, the
    // first three go to row 2 and the seventh stands alone in row 0 at the top.
    const auto cell = isHorizontal ? i % columns : isFilledFromBelow ? cells - 1 - i / columns : i / columns;
    Items()[static_cast<std::size_t>(i)]->SetInset(axis, start + static_cast<float>(cell) * stride,
                                                   Along(_cellSize, axis));
  }
}

}  // namespace game
