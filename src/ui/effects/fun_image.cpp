/*
 * Feeds a shader with the settings of an image: blending, a second layer and a mask. Changes mark
 * the material dirty, and MaterialForRendering then writes the settings into the image's own
 * material, while BuildMesh supplies the extra texture coordinates. A mask doesn't know its
 * images: it raises a version number, which each image compares with the last one it saw in
 * OnLateFrame. Two further components animate the blend opacity, one as a flash and one while a
 * button is pressed.
 */
#include "ui/effects/fun_image.h"

#include <cmath>
#include <numbers>

#include "framework/logging/log_manager.h"
#include "platform/core/random.h"
#include "platform/ui/canvas.h"

namespace game {
namespace {

using BlendMode = FunImage::ColorBlendMode;

const LoggerOf<FunImage> s_log;

const PropertyId s_colorBlendFactor("_ColorBlendFactor");
const PropertyId s_layer("_Layer");
const PropertyId s_layerColor("_LayerColor");
const PropertyId s_layerFill("_LayerFill");
const PropertyId s_layerBlendFactor("_LayerBlendFactor");
const PropertyId s_velocity("_Velocity");
const PropertyId s_interval("_Interval");
const PropertyId s_randomOffset("_RandomOffset");
const PropertyId s_alphaBalance("_AlphaBalance");
const PropertyId s_cos("_Cos");
const PropertyId s_sin("_Sin");
const PropertyId s_mask("_Mask");
const PropertyId s_invertMask("_InvertMask");
const PropertyId s_localToMaskUv("_localToMaskUv");

struct BlendKeyword {
  BlendMode mode;
  std::string color;
  std::string layer;
};
const BlendKeyword s_blendKeywords[] = {
    {BlendMode::Multiply, "_COLORBLENDOP_MULTIPLY", "_LAYERBLENDOP_MULTIPLY"},
    {BlendMode::LinearDodge, "_COLORBLENDOP_LINEARDODGE", "_LAYERBLENDOP_LINEARDODGE"},
    {BlendMode::Normal, "_COLORBLENDOP_NORMAL", "_LAYERBLENDOP_NORMAL"},
};

// Turns on the keyword of `mode` and turns off the other two, so no earlier mode stays on in the
// material. The member pointer selects the colour's or the layer's set of names.
void SetBlend(Material& material, std::string BlendKeyword::* keyword, BlendMode mode) {
  for (const auto& one : s_blendKeywords) material.SetKeyword(one.*keyword, one.mode == mode);
}

Tween BlendTo(Ref<FunImage> image, float opacity, float seconds) {
  return TweenTo([image] { return image->BlendOpacity(); }, [image](float now) { image->SetBlendOpacity(now); },
                 opacity, seconds)
      .BindTo(image);
}

}  // namespace

void FunMask::Visit(Fields& fields) {
  Graphic::Visit(fields);
  fields("_texture", _texture);
  fields("_showGraphic", _showGraphic);
}

void FunMask::OnEnable() {
  Graphic::OnEnable();
  UpdateMatrix();
}

void FunMask::OnLateFrame() {
  if (GetRect()->TakeChanged()) UpdateMatrix();
}

// The new version makes images that refer to this mask set up their material again.
void FunMask::OnDisable() {
  Graphic::OnDisable();
  Renew();
}

void FunMask::BuildMesh(UIMesh& mesh) {
  if (_showGraphic) Graphic::BuildMesh(mesh);
  UpdateMatrix();
}

// Fetching the material counts as a change too, so images take over a new texture even when the
// rectangle has stayed put.
Ref<Material> FunMask::MaterialForRendering() {
  Renew();
  return Graphic::MaterialForRendering();
}

void FunMask::UpdateMatrix() {
  const auto rect = GetRect()->LocalRect();
  // Scales the rectangle to the range 0 to 1 and shifts its corner to 0: with rect.x -50 and width
  // 100, a local x of 0 becomes 0.5. An empty side gets scale 0 instead of a division by zero.
  const auto x = rect.width > 0 ? 1 / rect.width : 0;
  const auto y = rect.height > 0 ? 1 / rect.height : 0;
  const Matrix4 localToUv{{{x, 0, 0, 0}, {0, y, 0, 0}, {0, 0, 0, 0}, {-rect.x * x, -rect.y * y, 0, 0}}};
  // Applied from right to left: world to local, then local to texture coordinates. A placement
  // without an inverse falls back to a default Matrix4.
  _worldToUvMatrix = localToUv * GetRect()->LocalToWorld().InversePlacement().value_or(Matrix4());
  Renew();
}

void FunMask::SetNativeSize() {
  const auto texture = MainTexture();
  // Brings the anchors together, so that the size delta alone determines the size.
  GetRect()->SetAnchorMax(GetRect()->AnchorMin());
  GetRect()->SetSizeDelta({static_cast<float>(texture->Width()), static_cast<float>(texture->Height())});
}

void FunImage::Visit(Fields& fields) {
  Image::Visit(fields);
  fields("_colorBlend", _colorBlend);
  fields("_blendOpacity", _blendOpacity);
  fields("_isLayerEnabled", _isLayerEnabled);
  fields("_layerSprite", _layerSprite);
  fields("_layerColor", _layerColor);
  fields("_layerBlend", _layerBlend);
  fields("_layerBlendOpacity", _layerBlendOpacity);
  fields("_layerFill", _layerFill);
  fields("_layerVelocity", _layerVelocity);
  fields("_layerAnimInterval", _layerAnimInterval);
  fields("_layerHasRandomOffset", _layerHasRandomOffset);
  fields("_layerAlphaBalance", _layerAlphaBalance);
  fields("_layerRotation", _layerRotation);
  fields("_mask", _mask, "");
  fields("_invertMask", _invertMask);
}

void FunImage::SetBlendOpacity(float opacity) {
  // The exchange stores the new value and yields the old one; setting an equal value leaves the
  // material alone.
  if (std::exchange(_blendOpacity, opacity) != opacity) SetMaterialDirty();
}

void FunImage::SetLayerEnabled(bool isEnabled) {
  if (std::exchange(_isLayerEnabled, isEnabled) != isEnabled) SetMaterialDirty();
}

Ref<Material> FunImage::GetMaterial() {
  // Made on first use and kept per image, so the values written to it don't reach other images.
  if (!_material) _material = New<Material>("DurUR/ui_image");
  return _material.get();
}

void FunImage::OnEnable() {
  Image::OnEnable();
  LetCanvasPassUvs();
}

// The image's place in the mask follows from where both stand.
void FunImage::OnLateFrame() {
  const bool hasMoved = GetRect()->TakeChanged();
  if (hasMoved) LetCanvasPassUvs();
  // _maskVersion starts at -1 while versions run from 0 to 256, so the first frame with a mask
  // always counts as a change. The exchange stands before `hasMoved` so that the version is
  // recorded in frames with movement too.
  if (_mask && (std::exchange(_maskVersion, _mask->Version()) != _mask->Version() || hasMoved)) SetMaterialDirty();
}

void FunImage::LetCanvasPassUvs() const {
  const auto canvas = GetCanvas();
  // Once both flags are on, later calls leave here, which keeps the warning from being repeated
  // for the same canvas.
  if (!canvas || (canvas->PassesUv1 && canvas->PassesUv2)) return;
  canvas->PassesUv1 = canvas->PassesUv2 = true;
  s_log.Warning("Parent Canvas '{0}' of FunImage '{1}' doesn't allow uv1 and uv2. Fixed.", canvas->Name(), Name());
}

void FunImage::BuildMesh(UIMesh& mesh) {
  Image::BuildMesh(mesh);
  // One entry per vertex, in the same order, because the loop below addresses both lists with one
  // index.
  for (const auto& vertex : mesh.Vertices) mesh.Layers.push_back({.uv1 = vertex.position});
  if (!_layerSprite || !GetSprite()) return;
  const auto from = GetSprite()->OuterUv();
  const auto to = _layerSprite->OuterUv();
  for (std::size_t i = 0; i < mesh.Vertices.size(); ++i) {
    const auto uv = mesh.Vertices[i].uv;
    // Carries the relative place in the image's sprite over to the layer's sprite. With from.x 0.5
    // and width 0.25, and to.x 0 and width 0.5, a uv.x of 0.625 lies halfway and gives 0.25.
    mesh.Layers[i].uv2 = {to.x + to.width * (uv.x - from.x) / from.width,
                          to.y + to.height * (uv.y - from.y) / from.height};
  }
}

Ref<Material> FunImage::MaterialForRendering() {
  const auto material = GetMaterial();
  material->Set(s_colorBlendFactor, _blendOpacity);
  SetBlend(*material, &BlendKeyword::color, _colorBlend);
  SetLayer(*material);
  SetMask(*material);
  return material;
}

void FunImage::SetLayer(Material& material) const {
  // A null texture stands for both a disabled layer and a missing sprite. The keyword is written
  // in either case, since the material is reused and would otherwise keep the last layer switched
  // on.
  const auto texture = _isLayerEnabled && _layerSprite ? _layerSprite->GetTexture() : nullptr;
  material.SetKeyword("ANIM_LAYER", texture != nullptr);
  if (!texture) return;
  // From degrees to radians: 90 becomes about 1.571, with a sine of 1.
  const auto angle = _layerRotation * std::numbers::pi_v<float> / 180;
  material.Set(s_layer, texture);
  material.Set(s_layerColor, _layerColor);
  material.Set(s_layerFill, _layerFill);
  material.Set(s_layerBlendFactor, _layerBlendOpacity);
  material.Set(s_velocity, _layerVelocity);
  material.Set(s_interval, _layerAnimInterval);
  material.Set(s_alphaBalance, _layerAlphaBalance);
  material.Set(s_cos, std::cos(angle));
  material.Set(s_sin, std::sin(angle));
  // Drawn anew each time the material is prepared, not once per image.
  material.Set(s_randomOffset, _layerHasRandomOffset ? Random::Between(0.0f, 1.0f) : 0.0f);
  SetBlend(material, &BlendKeyword::layer, _layerBlend);
}

void FunImage::SetMask(Material& material) const {
  material.SetKeyword("MASKABLE", _mask != nullptr);
  if (!_mask) return;
  material.Set(s_mask, _mask->MainTexture());
  material.Set(s_invertMask, _invertMask ? 1 : 0);
  // Takes a point from the image to the world and on into the mask's texture. Either factor may
  // change alone, which is why OnLateFrame watches both the mask's version and the image's own
  // rectangle.
  material.Set(s_localToMaskUv, _mask->WorldToUvMatrix() * GetRect()->LocalToWorld());
}

void BlendOpacityAnimation::Visit(Fields& fields) {
  fields("_funImage", _funImage, ".");
  fields("_startValue", _startValue);
  fields("_targetValue", _targetValue);
  fields("_time", _time);
  fields("_resetTime", _resetTime);
}

void BlendOpacityAnimation::Animate() {
  if (!_funImage) _funImage = GetComponent<FunImage>();
  // Stops a run still under way, so that two sequences don't write the same opacity. With the
  // defaults the opacity jumps to 0.3 and fades to 0 within a second.
  _sequence.Kill();
  Sequence sequence;
  if (_resetTime > 0)
    sequence.Append(BlendTo(_funImage, _startValue, _resetTime));
  else
    _funImage->SetBlendOpacity(_startValue);
  _sequence = sequence.Append(BlendTo(_funImage, _targetValue, _time));
}

void ButtonPressColorizer::Visit(Fields& fields) {
  fields("_blendOpacity", _blendOpacity);
  fields("_images", _images);
  fields("_blendDuration", _blendDuration);
}

void ButtonPressColorizer::OnWake() {
  // Stored in the order of _images, since OnPointerUp pairs the two lists by index. A release
  // therefore returns to the opacity at waking, not to that at the press.
  for (const auto& image : _images) _defaultOpacities.push_back(image->BlendOpacity());
}

void ButtonPressColorizer::OnPointerDown(PointerEvent& /*event*/) {
  if (!GetComponent<Button>()->IsInteractable()) return;
  for (const auto& image : _images) BlendTo(image, _blendOpacity, _blendDuration);
}

void ButtonPressColorizer::OnPointerUp(PointerEvent& /*event*/) {
  if (!GetComponent<Button>()->IsInteractable()) return;
  for (std::size_t i = 0; i < _images.size(); ++i) BlendTo(_images[i], _defaultOpacities[i], _blendDuration);
}

}  // namespace game
