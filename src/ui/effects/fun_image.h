// Pictures with effects of their own, which the shader "DurUR/ui_image" draws.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "platform/animation/tween.h"
#include "platform/ui/image.h"
#include "platform/ui/selectable.h"

namespace game {

// A plain rectangle whose texture says where images are seen that refer to it.
class FunMask final : public Graphic {
 public:
  // Changes with everything that images have to take over.
  int Version() const { return _version; }
  // From the world to texture coordinates in the rectangle.
  const Matrix4& WorldToUvMatrix() const { return _worldToUvMatrix; }

  Ref<Texture> MainTexture() override { return _texture ? _texture : Texture::White(); }
  void SetNativeSize() override;
  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnLateFrame() override;
  void OnDisable() override;
  void BuildMesh(UIMesh& mesh) override;
  Ref<Material> MaterialForRendering() override;

 private:
  void Renew() { _version = _version == 256 ? 0 : _version + 1; }
  void UpdateMatrix();

  Ref<Texture> _texture;
  bool _showGraphic = false;  // whether it is seen itself
  int _version = 0;
  Matrix4 _worldToUvMatrix;
};

// Blends its colour in one of several ways, may have a moving second layer, and may be cut out by a mask. Shaders get
// the place in the rectangle as the second texture coordinates, and that in the layer's sprite as the third.
class FunImage final : public Image {
 public:
  enum class ColorBlendMode : std::uint8_t { Multiply, LinearDodge, Normal };

  float BlendOpacity() const { return _blendOpacity; }
  void SetBlendOpacity(float opacity);
  bool IsLayerEnabled() const { return _isLayerEnabled; }
  void SetLayerEnabled(bool isEnabled);

  Ref<Material> GetMaterial() override;
  void SetMaterial(Ref<Material> /*material*/) override {}  // has its own
  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnLateFrame() override;
  void BuildMesh(UIMesh& mesh) override;
  Ref<Material> MaterialForRendering() override;

 private:
  void LetCanvasPassUvs() const;
  void SetLayer(Material& material) const;
  void SetMask(Material& material) const;

  ColorBlendMode _colorBlend = ColorBlendMode::Multiply;
  float _blendOpacity = 1;
  bool _isLayerEnabled = false;
  Ref<Sprite> _layerSprite;
  Color _layerColor;
  ColorBlendMode _layerBlend = ColorBlendMode::Multiply;
  float _layerBlendOpacity = 1;
  float _layerFill = 0;
  float _layerVelocity = 0;
  float _layerAnimInterval = 0;
  bool _layerHasRandomOffset = false;
  float _layerAlphaBalance = 0;
  float _layerRotation = 0;  // degrees
  Ref<FunMask> _mask;
  bool _invertMask = false;
  int _maskVersion = -1;
  std::shared_ptr<Material> _material;
};

// Lets an image flash up.
class BlendOpacityAnimation final : public Component {
 public:
  void Animate();
  void Visit(Fields& fields) override;

 private:
  Ref<FunImage> _funImage;  // if none is set, the one beside it
  float _startValue = 0.3f;
  float _targetValue = 0;
  float _time = 1;       // seconds
  float _resetTime = 0;  // on the way to the start
  Tween _sequence;
};

// Tints images while the button beside it is pressed.
class ButtonPressColorizer final : public Component, public Implements<IPointerDownHandler, IPointerUpHandler> {
 public:
  using Needs = Components<Button>;

  void OnPointerDown(PointerEvent& event) override;
  void OnPointerUp(PointerEvent& event) override;
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  float _blendOpacity = 0;
  std::vector<Ref<FunImage>> _images;
  float _blendDuration = 0.1f;  // seconds
  std::vector<float> _defaultOpacities;
};

}  // namespace game
