/*
 * Copies the width of a rectangle to a layout element late in the frame, and lines up active
 * rectangles in a row. The check of the row fills a cached list that Rebuild places and then
 * remembers, so Rebuild without a check before it works with an old list.
 */
#include "ui/widgets/layout_helpers.h"

namespace game {

void LayoutElementPreferedWidthSetter::OnWake() {
  _layoutElement = GetComponent<LayoutElement>();
  if (!_reference) SetEnabled(false);
}

void LayoutElementPreferedWidthSetter::OnLateFrame() {
  if (_reference && _layoutElement) _layoutElement->SetPreferredWidth(_reference->SizeDelta().x);
}

void HorizontalGroup::CheckForRebuild() {
  if (IsRebuildNeeded()) Rebuild();
}

bool HorizontalGroup::IsRebuildNeeded() {
  _cachedActiveTransforms.clear();
  for (const auto& member : _transforms)
    if (member->GetGameObject()->IsActive()) _cachedActiveTransforms.push_back(member);
  // Only the set of active members is compared; a changed width alone asks for no rebuild.
  return _cachedActiveTransforms != _activeTransforms;
}

void HorizontalGroup::Rebuild() {
  float x = 0;
  for (const auto& member : _cachedActiveTransforms) {
    member->SetLocalPosition({x, member->LocalPosition().y, 0});
    const auto step = member->SizeDelta().x + _spacing;
    // After a member 100 wide and a spacing of 10 the next stands at 110, or at -110 from right to
    // left.
    x += _isRtl ? -step : step;
  }
  _activeTransforms = _cachedActiveTransforms;
}

}  // namespace game
