// Canvases, which decide where, in which order and how visibly the interface is drawn.
#pragma once

#include <span>
#include <vector>

#include "platform/ui/rect_transform.h"

namespace game {

// One without another above it fills the screen, scaled so that its reference resolution fits, and is drawn in its
// sorting order; of equals, the one that was made last is on top. One below another is drawn where it stands in the
// tree, whatever its own order. Switched off, a canvas hides everything below it and keeps pointers from it.
// One whose content is narrow says "turnsWithScreen": on an upright screen its reference resolution is upright too.
class Canvas final : public UIBehaviour {
 public:
  bool IsRoot() const;
  static Ref<Canvas> RootOf(Ref<Transform> element);  // that of its window; null for what is in none
  int SortingOrder() const { return _sortingOrder; }
  void SetSortingOrder(int order) { _sortingOrder = order; }
  void SetReferenceResolution(Vector2 resolution);

  // One below another, drawn after all the rest of it and cut by no mask, as lists that open over their neighbours.
  bool IsOnTop() const { return _isOnTop; }
  void SetOnTop(bool isOnTop) { _isOnTop = isOnTop; }

  float ScaleFactor() const;  // the screen's pixels for one unit of a canvas that fills it
  Rect PixelRect() const;

  // Whether shaders get the second and third texture coordinates.
  bool PassesUv1 = false;
  bool PassesUv2 = false;

  static std::span<Canvas* const> All();  // whether they are on or not

  void Visit(Fields& fields) override;

 protected:
  void Validate() override;
  void OnWake() override;
  void OnEnable() override { GetRect()->Arrange(); }
  void OnDestroy() override;

 private:
  Vector2 _referenceResolution{1920, 1080};
  int _sortingOrder = 0;
  bool _isOnTop = false;
  bool _turnsWithScreen = false;
};

// Switched off, it keeps pointers from its canvas, which goes on being seen.
class GraphicRaycaster final : public UIBehaviour {};

// Affects everything on its object and below.
class CanvasGroup final : public UIBehaviour {
 public:
  float Alpha() const { return _alpha; }
  void SetAlpha(float alpha) { _alpha = alpha; }
  bool IsInteractable() const { return _isInteractable; }
  void SetInteractable(bool isInteractable);  // whether controls react
  bool BlocksPointers() const { return _blocksPointers; }
  void SetBlocksPointers(bool blocksPointers) { _blocksPointers = blocksPointers; }  // or lets them through
  bool IgnoresParents() const { return _ignoresParents; }

  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  float _alpha = 1;
  bool _isInteractable = true;
  bool _blocksPointers = true;
  bool _ignoresParents = false;
};

// Cuts off whatever of its children sticks out of its rectangle, for eyes and pointers alike.
class RectMask final : public UIBehaviour {
 protected:
  void OnEnable() override { GetRect()->GetParts().mask = this; }
  void OnDisable() override { GetRect()->GetParts().mask = nullptr; }
};

}  // namespace game
