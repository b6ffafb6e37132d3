/*
 * Matches a row of pooled dots to the number of pages and lights the one that is current.
 * Initialize has to come before SwitchIndicator, which reaches only dots that exist. Surplus dots
 * go back to the pool, as do the rest on destruction.
 */
#include "ui/widgets/paginator.h"

#include <algorithm>

#include "platform/ui/scroll_view.h"
#include "ui/widgets/button.h"

namespace game {

void Paginator::Initialize(int count) {
  while (static_cast<int>(_paginatorElements.size()) < count)
    _paginatorElements.push_back(_pool->GetOrCreate(GetTransform(), static_cast<int>(_paginatorElements.size())));
  // A negative count is treated as 0; otherwise the loop would go on with an empty list.
  while (static_cast<int>(_paginatorElements.size()) > std::max(count, 0)) {
    _pool->Release(_paginatorElements.back());
    _paginatorElements.pop_back();
  }
}

void Paginator::SwitchIndicator(int index) {
  for (int i = 0; const auto& element : _paginatorElements) element->SetSelected(i++ == index);
}

void Paginator::OnDestroy() {
  if (_pool) _pool->ReleaseMany(_paginatorElements);
}

void SnappedScrollView::Visit(Fields& fields) {
  fields("_previousButton", _previousButton);
  fields("_scrollRect", _scrollRect);
  fields("_nextButton", _nextButton);
  fields("_paginator", _paginator);
}

}  // namespace game
