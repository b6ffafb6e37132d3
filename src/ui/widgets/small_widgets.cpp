/*
 * Runs the counting label, the page dots and the event marks. The label keeps its tween between
 * calls, and the paginator keeps the dots it borrowed until it returns them to the pool.
 */
#include "ui/widgets/small_widgets.h"

#include <algorithm>

#include "ui/widgets/looks.h"

namespace game {

void AnimatedValueText::Visit(Fields& fields) {
  fields("_valueText", _valueText);
  fields("_duration", _duration);
}

void AnimatedValueText::SetValue(int newValue, const std::string& prefix) {
  // Stored before the kill, whose handler copies it: if 80 is asked for during a count from 10 to
  // 50, the next count runs from 80 to 80.
  _newValue = newValue;
  _count.Kill();
  _count = CountTo(_valueText, _currentValue, newValue, _duration).OnKill([self = Ref(this)] {
    if (self) self->_currentValue = self->_newValue;
  });
  // Relies on the count writing the bare number before each update, or prefixes would pile up.
  if (!prefix.empty()) _count.OnUpdate([label = _valueText, prefix] { label->SetText(prefix + label->GetText()); });
}

void Paginator::Initialize(int count) {
  while (static_cast<int>(_paginatorElements.size()) < count)
    _paginatorElements.push_back(_pool->GetOrCreate(GetTransform()));
  // Going from 5 dots to 3 releases the last two; a negative count releases all.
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

void LimitedCardGroupView::Visit(Fields& fields) {
  fields("_eventActive", _eventActive);
  fields("_eventInactive", _eventInactive);
}

void LimitedCardGroupView::SetGroupActive(bool isActive) { SetVisible(this, isActive); }

void LimitedCardGroupView::SetEventActive(bool isActive) {
  SetVisible(_eventActive, isActive);
  SetVisible(_eventInactive, !isActive);
}

}  // namespace game
