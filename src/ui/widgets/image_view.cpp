/*
 * Passes clicks on a picture to one callback and shows a frame object while the picture is
 * selected.
 */
#include "ui/widgets/image_view.h"

#include <utility>

#include "framework/scene/view_extensions.h"

namespace game {

void ImageSelectableView::Visit(Fields& fields) {
  ImageView::Visit(fields);
  fields("_select", _select);
  fields("_selectedFrame", _selectedFrame);
  fields("_selectionState", _selectionState);
}

void ImageSelectableView::OnWake() { _select->Clicked.Subscribe(this, &ImageSelectableView::OnClick); }

void ImageSelectableView::OnClick() {
  // The copy keeps the function alive if it sets another callback while it runs.
  if (const auto callback = _callback) callback(this);
}

void ImageSelectableView::ChangeSelectionState(SelectionState state) {
  // The frame is touched only when the state really changes.
  if (std::exchange(_selectionState, state) != state) SetVisible(_selectedFrame, state == SelectionState::Selected);
}

}  // namespace game
