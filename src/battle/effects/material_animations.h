// Components that animate the values of materials by themselves.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/animation/animator.h"
#include "platform/animation/curve.h"
#include "platform/graphics/material.h"

namespace game {
class ObjectRenderer;
}

namespace game::effects {

// One keyword or property of a material: constant, or following its curves over `paramTime`.
struct ShaderParameter {
  enum class ParameterType : std::uint8_t { Bool, Float, Vector, Color };

  static AnimationCurve Rising() { return AnimationCurve({{0, 0, 1, 1}, {1, 1, 1, 1}}); }

  std::string paramName;
  float paramTime = 1;
  ParameterType paramType = ParameterType::Float;
  bool paramAnimated = false;
  bool paramLoop = false;
  bool paramBool = false;
  float paramFloat = 0;
  Vector4 paramVector;
  Color paramColor;
  AnimationCurve curveBool{{{0, 1}, {1, 1}}};
  AnimationCurve curveFloat = Rising();
  AnimationCurve curveVectorX, curveVectorY, curveVectorZ, curveVectorW;
  AnimationCurve curveColorR = Rising(), curveColorG = Rising(), curveColorB = Rising(), curveColorA = Rising();

  void Apply(Material& material, float part);
  void Visit(Fields& fields);
};

// An asset.
struct EffectAnimateParameter {
  std::vector<ShaderParameter> shaderParameter;
  void Visit(Fields& fields);
};

// Runs one of its sets of parameters on the materials of all renderers and graphics below an object, and disables
// itself at the end. Offers the method "SetActive", which runs the set that is chosen.
class EffectAnimateParameterManager final : public Component, public IAnimationListener {
 public:
  Ref<GameObject> effectObject;  // by default its own
  std::vector<Ref<EffectAnimateParameter>> effectData;

  void SetActive(int effectDataNumber);

  void Visit(Fields& fields) override;
  void VisitAnimation(AnimationEvents& events) override;

 protected:
  void OnWake() override;
  void OnEnable() override;
  void OnFrame() override;

 private:
  std::vector<ShaderParameter>& Parameters();

  std::vector<Ref<Material>> _materials;
  bool _setActive = false;
  int _effectDataNumber = 0;
  float _lifetime = 0;
  float _maxLife = 0;
};

// A flipbook: shows the cells of "_Texture0" one after another.
class TextureAtlasAnimation final : public Component {
 public:
  void SetTexture(int spriteIndex);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override { _currentSpriteIndex = 0; }
  void OnFrame() override;

 private:
  Vector2 Tiling() const;

  float _speed = 3;                // cells a second
  std::array<int, 2> _grid{1, 1};  // columns and rows
  Ref<ObjectRenderer> _renderer;
  int _currentSpriteIndex = 0;
  float _cooldown = 0;
};

// Scrolls "_MainTex" of the renderer beside it.
class AnimatedUVs final : public Component {
 public:
  float scrollSpeed = 0.5f;  // widths a second

  void Visit(Fields& fields) override;

 protected:
  void OnFirstFrame() override;
  void OnFrame() override;

 private:
  Ref<ObjectRenderer> _rend;
};

}  // namespace game::effects
