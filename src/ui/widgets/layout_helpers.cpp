#include "ui/widgets/layout_helpers.h"

#include <algorithm>

#include "platform/ui/canvas.h"

namespace game {

void SafeAreaController::ApplySafeArea() {
  const auto canvas = GetComponentInParent<Canvas>();
  if (!canvas) return;
  const auto area = Screen::SafeArea();
  const auto pixels = canvas->PixelRect();
  GetRect()->SetAnchors(
      {area.x / pixels.width, area.y / pixels.height},
      {std::clamp(area.Max().x / pixels.width, 0.0f, 1.0f), std::clamp(area.Max().y / pixels.height, 0.0f, 1.0f)});
}

// Some devices report an empty area while they are being turned.
void SafeAreaController::OnFrame() {
  const auto area = Screen::SafeArea();
  const bool isValid = area.width > 0 && area.height > 0;
  if (!isValid || area == _lastSafeArea) return;
  _lastSafeArea = area;
  ApplySafeArea();
}

void SafeAreaController::OnFocus(bool hasFocus) {
  if (hasFocus) ApplySafeArea();
}

void LayoutElementPreferredWidthSetter::OnWake() {
  _layoutElement = GetComponent<LayoutElement>();
  if (!_reference) SetEnabled(false);
}

void LayoutElementPreferredWidthSetter::OnLateFrame() {
  if (_reference && _layoutElement) _layoutElement->SetPreferredWidth(_reference->SizeDelta().x);
}

void HorizontalGroup::CheckForRebuild() {
  if (IsRebuildNeeded()) Rebuild();
}

bool HorizontalGroup::IsRebuildNeeded() {
  _cachedActiveTransforms.clear();
  for (const auto& member : _transforms)
    if (member->GetGameObject()->IsActive()) _cachedActiveTransforms.push_back(member);
  return _cachedActiveTransforms != _activeTransforms;
}

void HorizontalGroup::Rebuild() {
  float x = 0;
  for (const auto& member : _cachedActiveTransforms) {
    member->SetLocalPosition({x, member->LocalPosition().y, 0});
    const auto step = member->SizeDelta().x + _spacing;
    x += _isRtl ? -step : step;
  }
  _activeTransforms = _cachedActiveTransforms;
}

}  // namespace game
