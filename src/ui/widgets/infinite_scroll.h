// Long lists of which only what can be seen exists.
//
//   _list->OnAddItem = [this](int index) { return TakeRow(index)->GetRect(); };
//   _list->OnRemoveItem = [this](Ref<RectTransform> row) { GiveBack(row); };
//   _list->InitializeContentSize(static_cast<int>(players.size()));
//   _list->InitializeItems(ownPlace, 0.5f, 0.5f);
#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "platform/core/cancellation.h"
#include "platform/graphics/sprite.h"
#include "platform/tasks/task.h"
#include "platform/ui/scroll_view.h"

namespace game {

// Drives the scroll view beside it: asks for items shortly before they come into view and gives back those that have
// left it. One item may be locked: it never leaves, but stops at the edge.
//
// Places to scroll to are told by a point of the view, `positionOnScreen`, and the point of the element that shall
// stand there, both from 0 at the top or left to 1.
class InfiniteScrollRect final : public UIBehaviour, public Implements<IBeginDragHandler, IScrollHandler> {
 public:
  std::function<Ref<RectTransform>(int index)> OnAddItem;
  std::function<void(Ref<RectTransform> item)> OnRemoveItem;

  void InitializeContentSize(int totalItemsCount);
  void InitializeContentSize(int totalItemsCount, int spacing, int itemH, int itemW);
  // Shows the items around this one. Earlier ones have to be cleared before.
  void InitializeItems(int featuredElement, float positionOnScreen = 0, float elementPivot = 0);
  void UnSubscribeScrollRect();
  // Destroys every item that isn't taken by the function.
  void ClearItems(const std::function<void(Ref<RectTransform> item)>& onClearItem = nullptr);

  // For each that exists; the locked one may come twice.
  void UpdateVisibleItems(const std::function<void(int index, Ref<RectTransform> item)>& action);
  void UpdateLockedItem(int newLockedIndex);  // -1 for none

  float GetItemAbsoluteOffset(int elementIndex, float positionOnScreen = 0, float elementPivot = 0) const;
  void ScrollToElement(int elementIndex, float positionOnScreen = 0, float elementPivot = 0);
  Task<> ScrollToElementSmoothly(int elementIndex, float duration, CancellationToken token, float positionOnScreen = 0,
                                 float elementPivot = 0);

  int ItemsVisibleCount() const { return _itemsVisibleCount; }  // that fit into the view
  int ItemsFirstVisibleIndex() const;
  int ItemsOutsideViewport() const { return _itemsLoadedOutsideViewportHalf; }  // that exist on each side of it
  Ref<ScrollView> ScrollRect() const { return _scrollRect; }
  const std::vector<Ref<RectTransform>>& Items() const { return _items; }

  void OnBeginDrag(PointerEvent& event) override;
  void OnScroll(PointerEvent& event) override;
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { Initialize(); }
  void OnDestroy() override;

 private:
  void Initialize();
  bool IsVertical() const { return _axis == Axis::Vertical; }
  bool Scrolls() const { return _scrollRect->IsVertical() || _scrollRect->IsHorizontal(); }
  int ItemSize() const { return IsVertical() ? _itemHeight : _itemWidth; }
  int Stride() const { return ItemSize() + _spacing; }
  int CountFitting() const;
  int ItemsLoaded() const;
  float Room() const;
  int FirstIndexToLoad() const;
  bool IsLoaded(int index) const;
  Vector2 SlotOf(int index) const;
  Vector2 ContentPositionFor(int elementIndex, float positionOnScreen, float elementPivot, float pivotTolerance) const;

  void OnScrollChange(Vector2 position);
  void FollowViewSize();
  void AddItem(int index);
  void Stretch(RectTransform& item) const;
  void Place(RectTransform& item, int index) const;
  void PlaceLockedItem() const;
  template <class... T>
  void Log(std::string_view text, const T&... arguments) const;

  int _itemHeight = 0;
  int _itemWidth = 0;
  int _itemsTotalCount = 0;
  int _spacing = 0;
  int _itemsLoadedOutsideViewportHalf = 1;
  Padding _padding;
  bool _logs = false;
  bool _disableScrollAfterInit = true;  // when all items fit
  bool _removeItemOnClear = false;
  Ref<ScrollView> _scrollRect;

  Axis _axis = Axis::Vertical;
  int _itemLockedIndex = -1;
  Ref<RectTransform> _itemLockedRef;
  int _itemsFirstIndex = 0;
  int _itemsVisibleCount = 0;
  std::vector<Ref<RectTransform>> _items;  // in the order of their indices
};

class UIUtils {
 public:
  // Whether any of the points lies on the screen, or on one that is larger by these parts of its size.
  static bool IsVisibleOnCanvas(const std::vector<Vector3>& screenPoints, Vector2 offsetPercent = {});

  // Scrolls sideways to an element, smoothly.
  static Task<> ScrollToRoutine(int index, Ref<ScrollView> scrollView, Ref<InfiniteScrollRect> infiniteScrollRect,
                                float duration, float screenPos, float elementPivot,
                                std::function<void()> callback = nullptr, CancellationToken token = {});
};

}  // namespace game
