// Curves and easings: how values change with time.
#pragma once

#include <cstdint>
#include <vector>

namespace game {

class Fields;

// A smooth line through its keys; beyond the ends it stays level. Without keys it is 0.
class AnimationCurve {
 public:
  struct Key {
    float time = 0;
    float value = 0;
    float inTangent = 0;  // its slope just before and just after
    float outTangent = 0;
    void Visit(Fields& fields);
  };

  AnimationCurve() = default;
  explicit AnimationCurve(std::vector<Key> keys) : _keys(std::move(keys)) {}  // in the order of their times

  const std::vector<Key>& Keys() const { return _keys; }
  float Evaluate(float time) const;
  float Duration() const { return _keys.empty() ? 0 : _keys.back().time; }  // the time of the last key
  void Visit(Fields& fields);

 private:
  std::vector<Key> _keys;
};

// In begins slowly, Out ends slowly.
enum class Ease : std::uint8_t {
  Linear,
  InSine,
  OutSine,
  InOutSine,
  InQuad,
  OutQuad,
  InOutQuad,
  InCubic,
  OutCubic,
  InOutCubic,
  InQuart,
  OutQuart,
  InOutQuart,
  InQuint,
  OutQuint,
  InOutQuint,
  InExpo,
  OutExpo,
  InOutExpo,
  InCirc,
  OutCirc,
  InOutCirc,
  InElastic,
  OutElastic,
  InOutElastic,
  InBack,
  OutBack,
  InOutBack,  // overshoots a little
  InBounce,
  OutBounce,
  InOutBounce,
};

// Where the value is after a part of the time; both go from 0 to 1.
float Evaluate(Ease ease, float part);

}  // namespace game
