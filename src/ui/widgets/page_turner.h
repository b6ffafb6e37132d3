#pragma once

#include <vector>

#include "platform/core/event.h"
#include "platform/ui/pointer.h"
#include "platform/ui/rect_transform.h"

namespace game {

class Paginator;
class UIButton;

// Shows one of the pages that stand side by side in a layout. The player turns them with two buttons or a swipe.
class PageTurner final : public Component, public Implements<IDragHandler, IEndDragHandler> {
 public:
  Event<int> Turned;  // to this page

  // Takes the pages, which are children of the layout, and shows that one at once.
  void SetPages(std::vector<Ref<RectTransform>> pages, int current = 0);
  int Count() const { return static_cast<int>(_pages.size()); }
  int Current() const { return _current; }
  void TurnTo(int page);  // nothing happens when there is none
  void ShowNext() { TurnTo(_current + 1); }
  void ShowPrevious() { TurnTo(_current - 1); }

  void OnDrag(PointerEvent& event) override;
  void OnEndDrag(PointerEvent& event) override;
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnFrame() override;

 private:
  void ShowControls();
  void PlacePages();

  Ref<RectTransform> _pagesLayout;
  Ref<UIButton> _previousButton;
  Ref<UIButton> _nextButton;
  Ref<Paginator> _paginator;

  std::vector<Ref<RectTransform>> _pages;
  int _current = 0;
  float _position = 0;  // in pages; it glides to the current one unless the player drags it
  bool _isDragged = false;
};

}  // namespace game
