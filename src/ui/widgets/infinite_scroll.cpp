/*
 * Shows a long list with just a window of its items loaded, adding items at one end and giving up
 * others at the opposite end as the content scrolls. InitializeContentSize has to come before
 * InitializeItems, because the count and sizes it stores decide what is loaded; ClearItems zeroes
 * the count, so both are needed after it. OnScrollChange then keeps _items and _itemsFirstIndex in
 * step: the item at place i has index _itemsFirstIndex + i. One locked item can stand outside the
 * content and stay in view.
 */
#include "ui/widgets/infinite_scroll.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "framework/scene/scene_extensions.h"
#include "framework/ui/tween_extensions.h"
#include "platform/logging/console.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/screen.h"

namespace game {

void InfiniteScrollRect::Visit(Fields& fields) {
  fields("_scrollRect", _scrollRect);
  fields("itemHeight", _itemHeight);
  fields("itemWidth", _itemWidth);
  fields("_spacing", _spacing);
  fields("_itemsLoadedOutsideViewportHalf", _itemsLoadedOutsideViewportHalf);
  fields("_padding", _padding);
  fields("_logs", _logs);
  fields("_disableScrollAfterInit", _disableScrollAfterInit);
  fields("_removeItemOnClear", _removeItemOnClear);
}

template <class... T>
void InfiniteScrollRect::Log(std::string_view text, const T&... arguments) const {
  if (_logs) Console::Log("[InfiniteScrollRect] {0}", Format(text, arguments...));
}

// The direction stays known while scrolling is switched off.
void InfiniteScrollRect::Initialize() {
  game::GetComponent(this, _scrollRect);
  // If both directions are on, vertical wins and horizontal is switched off. If both are off,
  // _axis keeps its value.
  if (_scrollRect->IsVertical()) {
    _axis = Axis::Vertical;
    _scrollRect->SetHorizontal(false);
  } else if (_scrollRect->IsHorizontal()) {
    _axis = Axis::Horizontal;
  }
}

void InfiniteScrollRect::InitializeContentSize(int totalItemsCount) {
  InitializeContentSize(totalItemsCount, _spacing, _itemHeight, _itemWidth);
}

void InfiniteScrollRect::InitializeContentSize(int totalItemsCount, int spacing, int itemH, int itemW) {
  Initialize();
  _itemsTotalCount = totalItemsCount;
  _spacing = spacing;
  _itemHeight = itemH;
  _itemWidth = itemW;
  const int padding = IsVertical() ? _padding.Top + _padding.Bottom : _padding.Left + _padding.Right;
  auto size = _scrollRect->Content()->SizeDelta();
  // The last item has no spacing after it: 5 items with a stride of 110, padding of 20 and spacing
  // of 10 give 550 + 20 - 10 = 560.
  Along(size, _axis) = static_cast<float>(totalItemsCount * Stride() + padding - spacing);
  _scrollRect->Content()->SetSizeDelta(size);
}

void InfiniteScrollRect::InitializeItems(int featuredElement, float positionOnScreen, float elementPivot) {
  Initialize();
  // Needed first, as both ItemsLoaded and the scroll offset are worked out from this count.
  _itemsVisibleCount = CountFitting();
  _items.clear();
  // One more than is kept, because AddItem inserts the new item before it removes the surplus one.
  _items.reserve(static_cast<std::size_t>(ItemsLoaded()) + 1);
  Log("visible items count {0}", ItemsLoaded());
  const bool fits = Room() == 0;
  if (_disableScrollAfterInit) IsVertical() ? _scrollRect->SetVertical(!fits) : _scrollRect->SetHorizontal(!fits);
  if (fits)
    Log("itemFirstIndex:{0}, all items fit the screen.", _itemsFirstIndex);
  else
    Log("itemFirstIndex:{0}, scrolling to {1}", _itemsFirstIndex, featuredElement);
  ScrollToElement(featuredElement, positionOnScreen, elementPivot);
  // Read after the scroll, since it comes from the content's position, and set before the loop,
  // since AddItem compares indices with it.
  _itemsFirstIndex = FirstIndexToLoad();
  for (int i = 0; i < ItemsLoaded(); ++i) AddItem(_itemsFirstIndex + i);
  // Leaves a single subscription when the list is initialized again.
  UnSubscribeScrollRect();
  _scrollRect->ValueChanged.Subscribe(this, &InfiniteScrollRect::OnScrollChange);
}

void InfiniteScrollRect::UnSubscribeScrollRect() {
  if (_scrollRect) _scrollRect->ValueChanged.Unsubscribe(this, &InfiniteScrollRect::OnScrollChange);
}

void InfiniteScrollRect::OnDestroy() {
  ClearItems();
  UnSubscribeScrollRect();
}

void InfiniteScrollRect::ClearItems(const std::function<void(Ref<RectTransform> item)>& onClearItem) {
  // The members are emptied before any callback runs, so a scroll event raised meanwhile finds no
  // items and returns.
  const auto items = std::exchange(_items, {});
  const auto locked = std::exchange(_itemLockedRef, nullptr);
  _itemLockedIndex = -1;
  _itemsTotalCount = 0;
  for (const auto& item : items) {
    if (_removeItemOnClear && OnRemoveItem) OnRemoveItem(item);
    // A given onClearItem takes over the item, which is then not destroyed here.
    if (onClearItem)
      onClearItem(item);
    else if (item)
      Destroy(item->GetGameObject());
  }
  // A locked item within the loaded range is also in items and was dealt with above; one outside
  // it is left for this line.
  if (locked && std::ranges::find(items, locked) == items.end()) Destroy(locked->GetGameObject());
}

int InfiniteScrollRect::CountFitting() const {
  const auto viewSize = Along(_scrollRect->Viewport()->Size(), _axis);
  // Rounded up, so a partly visible item counts: a view of 450 with a stride of 100 gives 5.
  return Stride() > 0 ? static_cast<int>(std::ceil(viewSize / static_cast<float>(Stride()))) : 0;
}

// No fewer than there are: those that a smaller view doesn't need stay.
int InfiniteScrollRect::ItemsLoaded() const {
  // With 5 visible and 2 outside on either side 9 are needed; if 12 are already there, it stays
  // 12, but it is never more than the total.
  const int needed = _itemsVisibleCount + 2 * _itemsLoadedOutsideViewportHalf;
  return std::min(_itemsTotalCount, std::max(needed, static_cast<int>(_items.size())));
}

int InfiniteScrollRect::ItemsFirstVisibleIndex() const {
  const auto position = _scrollRect->Content()->AnchoredPosition();
  // Scrolling forward moves the content up, to a larger y, or left, to a smaller x, hence the
  // sign. With a stride of 100, 250 gives index 2.
  const auto scrolled = IsVertical() ? position.y : -position.x;
  return Scrolls() && Stride() > 0 ? static_cast<int>(scrolled / static_cast<float>(Stride())) : 0;
}

int InfiniteScrollRect::FirstIndexToLoad() const {
  const int wanted = ItemsFirstVisibleIndex() - _itemsLoadedOutsideViewportHalf;
  // Keeps the window inside the list: with 100 items, 9 loaded and 2 outside, a first visible
  // index of 50 gives 48, 97 gives 91 and 1 gives 0.
  return std::max(0, std::min(wanted, _itemsTotalCount - ItemsLoaded()));
}

bool InfiniteScrollRect::IsLoaded(int index) const {
  return index >= _itemsFirstIndex && index < _itemsFirstIndex + static_cast<int>(_items.size());
}

// From the content's top left.
Vector2 InfiniteScrollRect::SlotOf(int index) const {
  return IsVertical() ? Vector2{0, -static_cast<float>(_padding.Top + index * Stride())}
                      : Vector2{static_cast<float>(_padding.Left + index * Stride()), 0};
}

void InfiniteScrollRect::OnScrollChange(Vector2 /*position*/) {
  if (_items.empty()) return;
  // Comes before the early return below, because the locked item has to follow even a scroll that
  // loads nothing.
  PlaceLockedItem();
  FollowViewSize();
  const int first = FirstIndexToLoad();
  const int end = first + ItemsLoaded();
  const int formerEnd = _itemsFirstIndex + static_cast<int>(_items.size());
  if (first == _itemsFirstIndex && end == formerEnd) return;
  Log("itemFirstIndexNew {0}", first);
  // Counts down, as each item goes in at the front: going from 3..11 to 0..8 adds 2, 1, 0 and
  // drops 11, 10, 9. The next loop does the other end; a jump from 0..8 to 50..58 adds all nine
  // there.
  for (int i = std::min(end, _itemsFirstIndex) - 1; i >= first; --i) AddItem(i);
  for (int i = std::max(first, formerEnd); i < end; ++i) AddItem(i);
  // Set last, because AddItem and Place tell the front from the back by the former first index.
  _itemsFirstIndex = first;
}

// With the window the view may have become larger, or too small for items that all had fitted.
void InfiniteScrollRect::FollowViewSize() {
  _itemsVisibleCount = CountFitting();
  if (_disableScrollAfterInit && Room() > 0)
    IsVertical() ? _scrollRect->SetVertical(true) : _scrollRect->SetHorizontal(true);
}

// On the side from which it comes; the other end gives way.
void InfiniteScrollRect::AddItem(int index) {
  const bool isLocked = index == _itemLockedIndex && _itemLockedRef;
  // The locked item is reused, not requested a second time, and keeps its place outside the
  // content. OnAddItem must return an item, as it is used unchecked.
  const auto item = isLocked ? _itemLockedRef : OnAddItem(index);
  Stretch(*item);
  if (!isLocked) Place(*item, index);
  // Taken before the insert: ItemsLoaded counts what is in _items, so afterwards the limit would
  // have grown along with the list.
  const int most = ItemsLoaded();
  const bool isBefore = !_items.empty() && index < _itemsFirstIndex;
  _items.insert(isBefore ? _items.begin() : _items.end(), item);
  if (static_cast<int>(_items.size()) <= most) return;
  const auto surplus = isBefore ? _items.end() - 1 : _items.begin();
  const auto removed = *surplus;
  _items.erase(surplus);
  // A locked item leaves the window but is still shown, so it isn't handed back.
  if (removed != _itemLockedRef && OnRemoveItem) OnRemoveItem(removed);
}

// Across the list.
void InfiniteScrollRect::Stretch(RectTransform& item) const {
  if (IsVertical()) {
    // The pivot lies on the leading edge, the one that SlotOf gives the position of. Offsets along
    // the list are kept, and with them the item's length; those across it become 0 to fill the
    // width or height.
    item.SetPivot({0.5f, 1});
    item.SetAnchors({0, 1}, {1, 1});
    item.SetOffsets({0, item.OffsetMin().y}, {0, item.OffsetMax().y});
  } else {
    item.SetPivot({0, 0.5f});
    item.SetAnchors({0, 0}, {0, 1});
    item.SetOffsets({item.OffsetMin().x, 0}, {item.OffsetMax().x, 0});
  }
}

void InfiniteScrollRect::Place(RectTransform& item, int index) const {
  item.SetParent(_scrollRect->Content(), Placement::Local);
  item.SetAnchoredPosition(SlotOf(index));
  Log("Set item with index {0} position ({1:F2}, {2:F2})", index, item.AnchoredPosition().x, item.AnchoredPosition().y);
  // Items added at the front also go first among the siblings, which keeps their order the same as
  // that of the indices.
  if (index < _itemsFirstIndex) item.SetSiblingIndex(0);
}

// It stands outside the content, over its slot or at the edge that is nearest to that.
void InfiniteScrollRect::PlaceLockedItem() const {
  if (!_itemLockedRef) return;
  const auto& content = *_scrollRect->Content();
  const auto& viewport = *_scrollRect->Viewport();
  const auto toViewport = viewport.LocalToWorld().InversePlacement();
  // Without an inverse the slot can't be expressed in the viewport, so the item stays where it is.
  if (!toViewport) return;
  const auto topLeft = [](const RectTransform& rect) {
    return Vector3{rect.LocalRect().x, rect.LocalRect().Max().y, 0};
  };
  const auto slot = SlotOf(_itemLockedIndex);
  const auto inWorld = content.LocalToWorld().TransformPoint(topLeft(content) + Vector3{slot.x, slot.y, 0});
  // The slot's corner goes from content to world to viewport space, then is measured from the
  // viewport's top left.
  const auto place = toViewport->TransformPoint(inWorld) - topLeft(viewport);
  const auto room = Along(viewport.Size(), _axis) - static_cast<float>(ItemSize());
  // In a view of 500 an item of 100 has a room of 400: a slot at -700 is held at -400, one at 50
  // at 0. The outer limit is 0, so an item larger than the view lines up with the leading edge.
  _itemLockedRef->SetAnchoredPosition(IsVertical() ? Vector2{0, std::min(std::max(place.y, -room), 0.0f)}
                                                   : Vector2{std::max(std::min(place.x, room), 0.0f), 0});
}

void InfiniteScrollRect::UpdateLockedItem(int newLockedIndex) {
  if (newLockedIndex == _itemLockedIndex) return;
  const int formerIndex = std::exchange(_itemLockedIndex, newLockedIndex);
  if (const auto former = std::exchange(_itemLockedRef, nullptr)) {
    // A loaded former item is still in _items and returns to its slot; otherwise nothing else in
    // the list holds it, and it is destroyed.
    if (IsLoaded(formerIndex))
      Place(*former, formerIndex);
    else
      Destroy(former->GetGameObject());
  }
  // A negative index just unlocks.
  if (newLockedIndex < 0) return;
  _itemLockedRef = IsLoaded(newLockedIndex) ? _items[static_cast<std::size_t>(newLockedIndex - _itemsFirstIndex)]
                                            : OnAddItem(newLockedIndex);
  _itemLockedRef->SetParent(GetRect(), Placement::Local);
  Stretch(*_itemLockedRef);
  PlaceLockedItem();
}

void InfiniteScrollRect::UpdateVisibleItems(const std::function<void(int index, Ref<RectTransform> item)>& action) {
  for (std::size_t i = 0; i < _items.size(); ++i) action(_itemsFirstIndex + static_cast<int>(i), _items[i]);
  // A locked item that is also loaded gets the action twice, so the action must be repeatable.
  if (_itemLockedRef) action(_itemLockedIndex, _itemLockedRef);
}

// Gives the content's shift as zero or a negative number. Without padding, index 10 with stride
// 110, size 100, 5 visible and both fractions 0.5 gives 1100 - 275 + 50 = 875, returned as -875.
// Index 1 would give -115 and is held at 0.
float InfiniteScrollRect::GetItemAbsoluteOffset(int elementIndex, float positionOnScreen, float elementPivot) const {
  const auto stride = static_cast<float>(Stride());
  const auto offset = static_cast<float>((IsVertical() ? _padding.Top : _padding.Left) + elementIndex * Stride()) -
                      std::clamp(positionOnScreen, 0.0f, 1.0f) * static_cast<float>(_itemsVisibleCount) * stride +
                      std::clamp(elementPivot, 0.0f, 1.0f) * static_cast<float>(ItemSize());
  const auto contentSize = Along(_scrollRect->Content()->Size(), _axis);
  return -std::max(0.0f, std::min(offset, contentSize));
}

// How far the content can be moved.
float InfiniteScrollRect::Room() const {
  return std::max(0.0f, Along(_scrollRect->Content()->Size(), _axis) - Along(_scrollRect->Viewport()->Size(), _axis));
}

Vector2 InfiniteScrollRect::ContentPositionFor(int elementIndex, float positionOnScreen, float elementPivot,
                                               float pivotTolerance) const {
  const auto& content = *_scrollRect->Content();
  // Stops at the end of the content: an offset of -875 with a room of 600 becomes -600.
  const auto offset = std::max(GetItemAbsoluteOffset(elementIndex, positionOnScreen, elementPivot), -Room());
  const auto pivot = Along(content.Pivot(), _axis);
  const bool hangsAtEnd = std::abs(pivot - 1) <= pivotTolerance;
  auto position = content.AnchoredPosition();
  if (!IsVertical())
    position.x = (hangsAtEnd ? content.Size().x : 0) + offset;
  else if (hangsAtEnd)
    position.y = -offset;
  else
    position.y = pivot == 0 ? offset : 0;
  return position;
}

void InfiniteScrollRect::ScrollToElement(int elementIndex, float positionOnScreen, float elementPivot) {
  Tween::KillAll(_scrollRect->Content());  // A smooth scroll would move it away again.
  _scrollRect->Content()->SetAnchoredPosition(ContentPositionFor(elementIndex, positionOnScreen, elementPivot, 0));
}

// The player has taken hold of the list.
void InfiniteScrollRect::OnBeginDrag(PointerEvent& /*event*/) { Tween::KillAll(_scrollRect->Content()); }
void InfiniteScrollRect::OnScroll(PointerEvent& /*event*/) { Tween::KillAll(_scrollRect->Content()); }

Task<> InfiniteScrollRect::ScrollToElementSmoothly(int elementIndex, float duration, CancellationToken token,
                                                   float positionOnScreen, float elementPivot) {
  _scrollRect->StopMovement();  // A thrown list would roll on from there.
  // Worked out once, at the start; the movement doesn't follow later changes of the content's
  // size.
  const auto target = ContentPositionFor(elementIndex, positionOnScreen, elementPivot, 0.01f);
  return AsTask(MoveTo(_scrollRect->Content(), target, duration), std::move(token));
}

bool UIUtils::IsVisibleOnCanvas(const std::vector<Vector3>& screenPoints, Vector2 offsetPercent) {
  const auto size = Screen::Size();
  // The area starts at the screen's origin and grows or shrinks at the far sides: 0.1 on a width
  // of 1920 reaches to 2112. Only the points themselves are tested.
  const Rect area{0, 0, (1 + offsetPercent.x) * size.x, (1 + offsetPercent.y) * size.y};
  return std::ranges::any_of(screenPoints, [&](const Vector3& point) { return area.Contains({point.x, point.y}); });
}

Task<> UIUtils::ScrollToRoutine(int index, Ref<ScrollView> scrollView, Ref<InfiniteScrollRect> infiniteScrollRect,
                                float duration, float screenPos, float elementPivot, std::function<void()> callback,
                                CancellationToken token) {
  const auto content = scrollView->Content();
  const auto from = content->AnchoredPosition();
  // Moves along x alone; y keeps its starting value.
  const Vector2 target{infiniteScrollRect->GetItemAbsoluteOffset(index, screenPos, elementPivot), from.y};
  for (float elapsed = 0; elapsed <= duration;) {
    co_await NextFrame(token);
    // The content may be gone after the wait; the callback is then not run.
    if (!content) co_return;
    elapsed += GameTime::Delta();
    // A duration of 0 gives 1 here without dividing.
    const auto part = elapsed < duration ? elapsed / duration : 1;
    // Eases in and out: a quarter of the time covers about 0.16 of the way, half of it 0.5.
    content->SetAnchoredPosition(Lerp(from, target, part * part * (3 - 2 * part)));
  }
  content->SetAnchoredPosition(target);
  if (callback) callback();
}

}  // namespace game
