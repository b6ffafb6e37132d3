/*
 * Keeps the current page as a whole number and, apart from it, a position in pages by which they
 * are placed. Buttons and swipes go through TurnTo, which changes the number, updates the controls
 * and raises the event; OnFrame then lets the position glide after it. A drag moves the position
 * itself and halts the glide until it ends.
 */
#include "ui/widgets/page_turner.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/tasks/frame_loop.h"
#include "ui/widgets/button.h"
#include "ui/widgets/paginator.h"

namespace game {
namespace {

constexpr float kGlideSpeed = 4;  // pages a second
constexpr float kSwipe = 0.15f;   // the part of a page that a drag has to cover to turn it

}  // namespace

void PageTurner::Visit(Fields& fields) {
  fields("_pagesLayout", _pagesLayout);
  fields("_previousButton", _previousButton);
  fields("_nextButton", _nextButton);
  fields("_paginator", _paginator);
}

void PageTurner::OnWake() {
  _previousButton->Clicked.Subscribe(this, &PageTurner::ShowPrevious);
  _nextButton->Clicked.Subscribe(this, &PageTurner::ShowNext);
}

void PageTurner::SetPages(std::vector<Ref<RectTransform>> pages, int current) {
  _pages = std::move(pages);
  // Without pages Count() - 1 is -1; the inner max keeps the upper bound of clamp from falling
  // below the lower one, which isn't allowed.
  _current = std::clamp(current, 0, std::max(Count() - 1, 0));
  _position = static_cast<float>(_current);
  _isDragged = false;  // the last pages may have gone in mid-drag
  for (const Ref<Component>& control :
       {Ref<Component>(_paginator), Ref<Component>(_previousButton), Ref<Component>(_nextButton)})
    control->GetGameObject()->SetActive(Count() > 1);
  _paginator->Initialize(Count());
  ShowControls();
  PlacePages();
}

void PageTurner::TurnTo(int page) {
  // The range is tested before the exchange, so a page that doesn't exist leaves _current as it
  // was.
  if (page < 0 || page >= Count() || std::exchange(_current, page) == page) return;
  ShowControls();
  Turned.Raise(page);
}

void PageTurner::ShowControls() {
  _paginator->SwitchIndicator(_current);
  _previousButton->SetInteractable(_current > 0);
  _nextButton->SetInteractable(_current + 1 < Count());
}

void PageTurner::OnDrag(PointerEvent& event) {
  const auto from = _pagesLayout->ToLocal(event.Position - event.Delta);
  const auto to = _pagesLayout->ToLocal(event.Position);
  if (Count() < 2 || event.Button != PointerButton::Primary || !from || !to) return;
  _isDragged = true;
  // Measured in the layout's own units: a drag of 200 to the left on a page 800 wide moves the
  // position on by 0.25.
  const float way = (to->x - from->x) / _pagesLayout->LocalRect().width;
  _position = std::clamp(_position - way, 0.f, static_cast<float>(Count() - 1));
}

void PageTurner::OnEndDrag(PointerEvent&) {
  if (!std::exchange(_isDragged, false)) return;
  const float way = _position - static_cast<float>(_current);
  // From page 2, letting go at 2.2 turns to page 3, and at 2.1 the pages glide back. However long
  // the drag, it turns one page.
  if (std::abs(way) > kSwipe) TurnTo(_current + (way > 0 ? 1 : -1));
}

void PageTurner::OnFrame() {
  const float step = _isDragged ? 0 : kGlideSpeed * GameTime::Delta();
  // Here the target is clamped to what this frame can reach, so the glide can't overshoot: from 1
  // towards 2, a frame of 0.05 seconds leads to 1.2. During a drag the step is 0 and the position
  // stays.
  _position = std::clamp(static_cast<float>(_current), _position - step, _position + step);
  PlacePages();
}

// Pages that are out of sight are switched off.
void PageTurner::PlacePages() {
  for (int i = 0; const auto& page : _pages) {
    const float offset = static_cast<float>(i++) - _position;
    // At position 1.25 page 1 stands at -0.25 and page 2 at 0.75 of the width; the others are off.
    page->GetGameObject()->SetActive(std::abs(offset) < 1);
    page->SetAnchoredPosition({offset * _pagesLayout->LocalRect().width, 0});
  }
}

}  // namespace game
