/*
 * Animates materials over time in three separate ways: by curves on named shader parameters, by
 * stepping through the pictures of an atlas, and by scrolling a texture sideways. The curve player
 * collects its materials once on waking, then applies the chosen parameter set to each of them
 * every frame until its longest time has passed. It switches itself off at the end, and SetActive
 * starts it again.
 */
#include "battle/effects/material_animations.h"

#include "platform/core/errors.h"
#include "platform/scene/game_object.h"
#include "platform/scene/space_math.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/graphic.h"
#include "platform/world/object_renderer.h"

namespace game::effects {
namespace {

const PropertyId kTexture0("_Texture0");
const PropertyId kMainTex("_MainTex");

}  // namespace

// The part runs from 0 to 1 and matters only to animated parameters; others write their fixed
// value each time.
void ShaderParameter::Apply(Material& material, float part) {
  const PropertyId property(paramName);
  switch (paramType) {
    case ParameterType::Bool:
      // A keyword is either on or off, so the curve counts as on from 0.5 upwards.
      return material.SetKeyword(paramName, paramAnimated ? curveBool.Evaluate(part) >= 0.5f : paramBool);
    case ParameterType::Float: return material.Set(property, paramAnimated ? curveFloat.Evaluate(part) : paramFloat);
    case ParameterType::Vector:
      if (!paramAnimated) return material.Set(property, paramVector);
      return material.Set(property, Vector4{curveVectorX.Evaluate(part), curveVectorY.Evaluate(part),
                                            curveVectorZ.Evaluate(part), curveVectorW.Evaluate(part)});
    case ParameterType::Color:
      // The evaluated colour overwrites paramColor, so this case changes the parameter itself.
      if (paramAnimated)
        paramColor = {curveColorR.Evaluate(part), curveColorG.Evaluate(part), curveColorB.Evaluate(part),
                      curveColorA.Evaluate(part)};
      return material.Set(property, paramColor);
  }
}

void ShaderParameter::Visit(Fields& fields) {
  fields("paramName", paramName);
  fields("paramTime", paramTime);
  fields("paramType", paramType);
  fields("paramAnimated", paramAnimated);
  fields("paramLoop", paramLoop);
  fields("paramBool", paramBool);
  fields("paramFloat", paramFloat);
  fields("paramVector", paramVector);
  fields("paramColor", paramColor);
  fields("curveBool", curveBool);
  fields("curveFloat", curveFloat);
  fields("curveVectorX", curveVectorX);
  fields("curveVectorY", curveVectorY);
  fields("curveVectorZ", curveVectorZ);
  fields("curveVectorW", curveVectorW);
  fields("curveColorR", curveColorR);
  fields("curveColorG", curveColorG);
  fields("curveColorB", curveColorB);
  fields("curveColorA", curveColorA);
}

void EffectAnimateParameter::Visit(Fields& fields) { fields("shaderParameter", shaderParameter); }

void EffectAnimateParameterManager::SetActive(int effectDataNumber) {
  _setActive = true;
  // Stored before enabling, because OnEnable reads it to find the longest time of the set.
  _effectDataNumber = effectDataNumber;
  SetEnabled(true);
}

void EffectAnimateParameterManager::Visit(Fields& fields) {
  fields("effectObject", effectObject);
  fields("effectData", effectData);
  fields("effectDataNumber_", _effectDataNumber);
}

void EffectAnimateParameterManager::VisitAnimation(AnimationEvents& events) {
  events("SetActive", [this] { SetActive(_effectDataNumber); });
}

void EffectAnimateParameterManager::OnWake() {
  if (!effectObject) effectObject = GetGameObject();
  // A renderer that lists no shared materials still counts as having one.
  for (const auto& renderer : effectObject->GetComponentsInChildren<ObjectRenderer>())
    for (std::size_t i = 0; i < std::max<std::size_t>(renderer->SharedMaterials.size(), 1); ++i)
      _materials.emplace_back(&renderer->OwnMaterial(i));
  for (const auto& graphic : effectObject->GetComponentsInChildren<Graphic>())
    if (const auto material = graphic->GetMaterial()) _materials.push_back(material);
}

void EffectAnimateParameterManager::OnEnable() {
  _lifetime = _maxLife = 0;
  if (_materials.empty()) return;
  for (const auto& parameter : Parameters()) _maxLife = std::max(_maxLife, parameter.paramTime);
}

void EffectAnimateParameterManager::OnFrame() {
  if (!_setActive || _materials.empty() || effectData.empty()) return;
  for (const auto& material : _materials) {
    for (auto& parameter : Parameters()) {
      // At 0.5 seconds, a parameter that takes 2 is at 0.25. One with no time goes straight to its
      // end value.
      const auto part = parameter.paramTime > 0 ? Clamp01(_lifetime / parameter.paramTime) : 1;
      // The clock is shared, so a looping parameter that runs out restarts the whole set, and
      // those after it in this pass already see zero.
      if (_lifetime > parameter.paramTime && parameter.paramLoop) _lifetime = 0;
      if (material) parameter.Apply(*material, part);
    }
  }
  // Tested after the values are applied, so the last pass writes the end of each curve. With a
  // longest time of 1 and frames of 0.4, the pass at 1.2 applies part 1 and then stops.
  if (_lifetime > _maxLife) {
    _setActive = false;
    SetEnabled(false);
  } else {
    _lifetime += GameTime::Delta();
  }
}

// A negative number becomes a huge index in the cast, so one comparison catches both ends.
std::vector<ShaderParameter>& EffectAnimateParameterManager::Parameters() {
  const auto index = static_cast<std::size_t>(_effectDataNumber);
  if (index >= effectData.size()) throw IndexOutOfRangeException(Name() + " has no such set of parameters.");
  return effectData[index]->shaderParameter;
}

// The rows are walked downwards on a repeating texture, from the one above the bottom row.
void TextureAtlasAnimation::SetTexture(int spriteIndex) {
  const auto [columns, rows] = _grid;
  // In a grid of 4 columns and 3 rows, picture 9 is in column 1 and row 2. That gives the offset
  // 0.25 and -1/3, which the repeat turns into 2/3.
  _renderer->OwnMaterial().SetTextureOffset(kTexture0,
                                            {Tiling().x * static_cast<float>(spriteIndex % columns),
                                             Tiling().y * static_cast<float>(1 - spriteIndex / columns % rows)});
}

void TextureAtlasAnimation::Visit(Fields& fields) {
  fields("_speed", _speed);
  fields("_grid", _grid);
  fields("_renderer", _renderer);
}

void TextureAtlasAnimation::OnWake() {
  // Tiling divides by both counts and OnFrame takes a remainder by their product, so neither may
  // be zero.
  for (auto& count : _grid) count = std::max(count, 1);
  _renderer->OwnMaterial().SetTextureScale(kTexture0, Tiling());
}

void TextureAtlasAnimation::OnFrame() {
  // The speed is in pictures per second: at 8, frames of 1/32 second add 0.25 each, and every
  // fourth one changes the picture.
  _cooldown += _speed * GameTime::Delta();
  if (_cooldown < 1) return;
  // Any excess is dropped, so a frame moves on by one picture at most, however long it took.
  _cooldown = 0;
  SetTexture(_currentSpriteIndex);
  _currentSpriteIndex = (_currentSpriteIndex + 1) % (_grid[0] * _grid[1]);
}

Vector2 TextureAtlasAnimation::Tiling() const {
  return {1 / static_cast<float>(_grid[0]), 1 / static_cast<float>(_grid[1])};
}

void AnimatedUVs::Visit(Fields& fields) { fields("scrollSpeed", scrollSpeed); }
// OnFrame uses this without a test, so an ObjectRenderer has to sit on the same object.
void AnimatedUVs::OnFirstFrame() { _rend = GetComponent<ObjectRenderer>(); }
void AnimatedUVs::OnFrame() {
  // The offset follows the game clock, so equal speeds scroll in step. At speed 0.5 and 3 seconds,
  // 1.5 wraps to 0.5.
  _rend->OwnMaterial().SetTextureOffset(kMainTex, {Repeat(GameTime::Now() * scrollSpeed, 1), 0});
}

}  // namespace game::effects
