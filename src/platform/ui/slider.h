// Controls with a handle that follows the pointer along a track.
#pragma once

#include <cstdint>

#include "platform/ui/selectable.h"

namespace game {

enum class SlideDirection : std::uint8_t { LeftToRight, RightToLeft, BottomToTop, TopToBottom };

// The track is the rectangle that the handle stands in. Places along it are parts of it, from 0 to 1.
class SlidingControl : public Selectable, public Implements<IPotentialDragHandler, IDragHandler> {
 public:
  void SetHandle(Ref<RectTransform> handle);

  void OnPotentialDrag(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  void Visit(Fields& fields) override;

 protected:
  void Validate() override { Place(); }

  virtual void Place() = 0;  // where the value says
  virtual float HandleCenter() const = 0;
  virtual void MoveHandle(float center) = 0;
  void PlaceBetween(Ref<RectTransform> rect, float from, float to) const;
  Ref<RectTransform> Handle() const { return _handle; }

 private:
  bool IsUpright() const { return _direction >= SlideDirection::BottomToTop; }
  bool IsReversed() const;
  float PartAt(Vector2 screenPoint) const;

  Ref<RectTransform> _handle;
  SlideDirection _direction = SlideDirection::LeftToRight;
  float _grip = 0;  // how far from the handle's centre it was taken
};

class Slider final : public SlidingControl {
 public:
  Event<float> ValueChanged;

  float Value() const { return _value; }
  void SetValue(float value);
  void SetValueSilently(float value);
  void SetFill(Ref<RectTransform> fill);  // reaches from the beginning to the handle

  void Visit(Fields& fields) override;

 protected:
  void Place() override;
  float HandleCenter() const override;
  void MoveHandle(float center) override;

 private:
  Ref<RectTransform> _fill;
  float _min = 0;
  float _max = 1;
  float _value = 0;
  bool _hasWholeNumbers = false;
};

// Shows and sets which part of a longer content is seen.
class Scrollbar final : public SlidingControl {
 public:
  Event<float> ValueChanged;

  float Value() const { return _value; }  // from 0 to 1
  void SetValue(float value);
  float Size() const { return _size; }  // of the handle, as a part of the track
  void SetSize(float size);

  void Visit(Fields& fields) override;

 protected:
  void Place() override;
  float HandleCenter() const override { return _value * (1 - _size) + _size / 2; }
  void MoveHandle(float center) override;

 private:
  float _value = 0;
  float _size = 0.2f;
};

}  // namespace game
