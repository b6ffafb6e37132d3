/*
 * Keeps the list of canvases that have woken and works out which of them is a root and how far it
 * scales. A canvas enters itself in the parts of its RectTransform on waking and takes itself out
 * when it is destroyed; IsRoot looks for these entries further up the tree. Coming and going both
 * arrange the rectangle again. A CanvasGroup is entered only while it is enabled, and tells the
 * controls below it whenever that or its own setting changes whether they react.
 */
#include "platform/ui/canvas.h"

#include <algorithm>

#include "platform/core/fields.h"
#include "platform/ui/interface_loop.h"
#include "platform/ui/screen.h"
#include "platform/ui/selectable.h"

namespace game {
namespace {

std::vector<Canvas*> s_canvases;

void TellControls(const CanvasGroup& group) {
  for (const auto& control : group.GetComponentsInChildren<Selectable>()) control->RefreshLook();
}

}  // namespace

void Canvas::Visit(Fields& fields) {
  fields("sortingOrder", _sortingOrder);
  fields("onTop", _isOnTop);
  fields("referenceResolution", _referenceResolution);
  fields("turnsWithScreen", _turnsWithScreen);
  fields("passesUv1", PassesUv1);
  fields("passesUv2", PassesUv2);
}

std::span<Canvas* const> Canvas::All() { return s_canvases; }

// A canvas above counts even when it is switched off, as its entry in the parts stays until
// OnDestroy.
bool Canvas::IsRoot() const {
  for (auto above = GetTransform()->Parent(); above; above = above->Parent())
    if (const auto rect = above->As<RectTransform>(); rect && rect->GetParts().canvas) return false;
  return true;
}

Ref<Canvas> Canvas::RootOf(Ref<Transform> element) {
  for (; element; element = element->Parent())
    if (const auto canvas = element->GetComponent<Canvas>(); canvas && canvas->IsRoot()) return canvas;
  return nullptr;
}

void Canvas::SetReferenceResolution(Vector2 resolution) {
  _referenceResolution = resolution;
  Validate();
}

float Canvas::ScaleFactor() const {
  auto screen = Screen::Size();
  // An upright screen of 1080 by 1920 counts as 1920 by 1080 here, so the usual reference gives 1
  // instead of 0.5625.
  if (_turnsWithScreen && screen.y > screen.x) std::swap(screen.x, screen.y);
  // The smaller ratio lets the whole reference fit: 2560 by 1080 gives 1.33 and 1, so the scale is
  // 1 and width is left over.
  const auto scale = std::min(screen.x / _referenceResolution.x, screen.y / _referenceResolution.y);
  return scale > 0 ? scale : 1;
}

Rect Canvas::PixelRect() const {
  const auto corners = GetRect()->WorldCorners();
  return {corners[0].x, corners[0].y, corners[2].x - corners[0].x, corners[2].y - corners[0].y};
}

void Canvas::Validate() { GetRect()->Arrange(); }

void Canvas::OnWake() {
  StartInterfaceLoop();
  s_canvases.push_back(this);
  GetRect()->GetParts().canvas = this;
  GetRect()->Arrange();
}

void Canvas::OnDestroy() {
  std::erase(s_canvases, this);
  GetRect()->GetParts().canvas = nullptr;
  GetRect()->Arrange();
}

void CanvasGroup::Visit(Fields& fields) {
  fields("alpha", _alpha);
  fields("interactable", _isInteractable);
  fields("blocksPointers", _blocksPointers);
  fields("ignoresParents", _ignoresParents);
}

void CanvasGroup::SetInteractable(bool isInteractable) {
  // The value is stored even while the group is off; OnEnable then tells the controls.
  if (std::exchange(_isInteractable, isInteractable) != isInteractable && IsActiveAndEnabled()) TellControls(*this);
}

void CanvasGroup::OnEnable() {
  GetRect()->GetParts().group = this;
  // A group that forbids nothing makes no difference to the controls by coming or going.
  if (!_isInteractable) TellControls(*this);
}

void CanvasGroup::OnDisable() {
  GetRect()->GetParts().group = nullptr;
  if (!_isInteractable) TellControls(*this);
}

}  // namespace game
