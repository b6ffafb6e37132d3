// The rectangles of interface elements, each of which its anchors place in the rectangle above.
//
// Anchors are points of the rectangle above, from (0, 0) at its bottom left to (1, 1) at its top right. An element is
// larger by its size delta than the room between them, and its pivot stands off the same point of that room by the
// anchored position. World units are the screen's pixels.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "platform/scene/transform.h"

namespace game {

class Canvas;
class CanvasGroup;
class ContentSizeFitter;
class Graphic;
class LayoutElement;
class LayoutGroup;
class RectMask;

enum class Axis : std::uint8_t { Horizontal, Vertical };

inline float Along(const Vector2& v, Axis axis) { return axis == Axis::Horizontal ? v.x : v.y; }
inline float& Along(Vector2& v, Axis axis) { return axis == Axis::Horizontal ? v.x : v.y; }

class RectTransform final : public Transform {
 public:
  Vector2 AnchorMin() const { return _anchorMin; }
  Vector2 AnchorMax() const { return _anchorMax; }
  Vector2 Pivot() const { return _pivot; }
  Vector2 AnchoredPosition() const { return _anchoredPosition; }
  Vector2 SizeDelta() const { return _sizeDelta; }
  void SetAnchorMax(Vector2 anchor) { SetAnchors(_anchorMin, anchor); }
  void SetAnchors(Vector2 min, Vector2 max);
  void SetPivot(Vector2 pivot);
  void SetAnchoredPosition(Vector2 position);
  void SetSizeDelta(Vector2 size);

  // How far the corners stand off their anchors.
  Vector2 OffsetMin() const;
  Vector2 OffsetMax() const;
  void SetOffsets(Vector2 min, Vector2 max);

  Vector2 Size() const { return _size; }
  void SetSize(Axis axis, float size);                // with the anchors as they are
  void SetInset(Axis axis, float inset, float size);  // anchored to the left or top edge above
  void Fill();                                        // all of the rectangle above

  Rect LocalRect() const { return {-_pivot.x * _size.x, -_pivot.y * _size.y, _size.x, _size.y}; }
  std::array<Vector3, 4> WorldCorners() const;  // from the bottom left clockwise
  // The point of the screen in the rectangle's own space; nullopt when it is scaled to nothing.
  std::optional<Vector2> ToLocal(Vector2 screenPoint) const;
  bool Contains(Vector2 screenPoint) const;

  void Visit(Fields& fields) override;
  void Arrange() override;  // takes its place once more

  // The interface's components on this object that are on (a canvas also when it is off), kept by these themselves so
  // that walks needn't search.
  struct Parts {
    std::vector<Graphic*> graphics;
    Canvas* canvas = nullptr;
    CanvasGroup* group = nullptr;
    RectMask* mask = nullptr;
    LayoutElement* element = nullptr;
    LayoutGroup* layout = nullptr;
    ContentSizeFitter* fitter = nullptr;
    bool isLayoutMarked = false;
    std::uint32_t layoutRound = 0;
  };
  Parts& GetParts() { return _parts; }
  const Parts& GetParts() const { return _parts; }
  RectTransform* RectAbove() const;

 protected:
  void Validate() override { Arrange(); }
  void OnPositionSet() override;
  void OnChildrenChanged() override;

 private:
  Vector2 AnchorPoint() const;
  void FillScreen(float scale);
  void MoveTo(Vector2 place);
  void SetShape(Vector2 size);

  Parts _parts;
  Vector2 _anchorMin{0.5f, 0.5f};
  Vector2 _anchorMax{0.5f, 0.5f};
  Vector2 _pivot{0.5f, 0.5f};
  Vector2 _anchoredPosition;
  Vector2 _sizeDelta{100, 100};
  Vector2 _size{100, 100};
  Vector2 _shapePivot{0.5f, 0.5f};  // that children were arranged with
  bool _fillsScreen = false;
};

// The base of interface elements.
class UIBehaviour : public Component {
 public:
  using Needs = Components<RectTransform>;

  Ref<RectTransform> GetRect() const;
};

}  // namespace game
