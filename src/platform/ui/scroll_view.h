// A window onto a larger content that is moved by pointers.
#pragma once

#include <cstddef>
#include <cstdint>

#include "platform/core/event.h"
#include "platform/ui/pointer.h"
#include "platform/ui/rect_transform.h"
#include "platform/ui/slider.h"

namespace game {

enum class ScrollLimit : std::uint8_t { None, Elastic, Hard };

// The vertical position in which a list has this entry in sight: as far down as the entry stands among all, and at the
// top for the first ones.
float ScrollPositionOf(std::ptrdiff_t index, std::ptrdiff_t count, int columnCount = 1);

// Positions are parts of the way that the content can move: from the left, and from the bottom.
class ScrollView final
    : public UIBehaviour,
      public Implements<IPotentialDragHandler, IBeginDragHandler, IDragHandler, IEndDragHandler, IScrollHandler> {
 public:
  // Raised in each frame in which the content has moved, for whatever reason, or has another size.
  Event<Vector2> ValueChanged;
  Event<> Grabbed;  // by the player, who begins to drag the content or turns the wheel

  Ref<RectTransform> Viewport() const { return _viewport ? _viewport : GetRect(); }
  Ref<RectTransform> Content() const { return _content; }
  void SetContent(Ref<RectTransform> content) { _content = content; }
  bool IsHorizontal() const { return _isHorizontal; }
  void SetHorizontal(bool isHorizontal) { _isHorizontal = isHorizontal; }
  bool IsVertical() const { return _isVertical; }
  void SetVertical(bool isVertical) { _isVertical = isVertical; }

  Vector2 NormalizedPosition() const;
  void SetNormalizedPosition(Vector2 position);
  float HorizontalNormalizedPosition() const { return NormalizedPosition().x; }
  float VerticalNormalizedPosition() const { return NormalizedPosition().y; }
  void SetHorizontalNormalizedPosition(float position) { SetNormalized(Axis::Horizontal, position); }
  void SetVerticalNormalizedPosition(float position) { SetNormalized(Axis::Vertical, position); }

  void StopMovement() { _velocity = {}; }

  void OnPotentialDrag(PointerEvent& event) override;
  void OnBeginDrag(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  void OnEndDrag(PointerEvent& event) override;
  void OnScroll(PointerEvent& event) override;
  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnLateFrame() override;
  void OnDisable() override;

 private:
  struct Extent {
    float viewFrom;
    float viewSize;
    float contentFrom;
    float contentSize;
    float Spare() const { return contentSize - viewSize; }
    bool operator==(const Extent&) const = default;
  };

  Extent ExtentAlong(Axis axis) const;
  bool Scrolls(Axis axis) const { return axis == Axis::Horizontal ? _isHorizontal : _isVertical; }
  float Normalized(Axis axis) const;
  void SetNormalized(Axis axis, float position);
  float Overshoot(Axis axis) const;
  void MoveContent(Vector2 delta);
  void Glide(Axis axis, float seconds);
  void ShowBars();
  void OnHorizontalBar(float value);
  void OnVerticalBar(float value);

  Ref<RectTransform> _viewport;
  Ref<RectTransform> _content;
  Ref<Scrollbar> _horizontalBar;
  Ref<Scrollbar> _verticalBar;
  bool _isHorizontal = true;
  bool _isVertical = true;
  ScrollLimit _limit = ScrollLimit::Elastic;
  bool _hasInertia = true;
  float _wheelStep = 60;  // units

  bool _isDragged = false;
  bool _hasBegun = false;  // this drag, since the last frame
  bool _isShowingBars = false;
  Vector2 _dragFrom;  // of the pointer in the viewport
  Vector2 _contentFrom;
  Vector2 _velocity;  // units a second
  Vector2 _lastPosition;
  float _speed = 0;  // of the content in the last frame, in units a second
  std::array<Extent, 2> _seen{};
};

}  // namespace game
