/*
 * Captures the screen and shows the picture through a blur material on a UI image. Blur switches
 * the image off, waits for the last phase of the frame, captures, and switches it on again with
 * the new picture; Clear switches it off and drops the picture.
 */
#include "ui/windows/blur_screenshot.h"

#include "framework/scene/view_extensions.h"
#include "platform/core/fields.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/screen.h"

namespace game {

void UIBlurScreenshot::Visit(Fields& fields) {
  fields("_material", _material);
  fields("_tint", _tint);
  fields("_radius", _radius);
  fields("_resolution", _resolution);
  fields("_horizontalStep", _horizontalStep);
  fields("_verticalStep", _verticalStep);
  fields("_image", _image);
}

void UIBlurScreenshot::OnWake() {
  if (_image && _material) ApplyProperties();
}

void UIBlurScreenshot::ApplyProperties() {
  static const PropertyId kTint("colorTint"), kRadius("radius"), kResolution("resolution"), kHorizontalStep("hstep"),
      kVerticalStep("vstep");
  // Values go into a copy, so the original material keeps its own. The image gets the new copy
  // before _ownMaterial lets go of the previous one.
  const auto material = Material::CopyOf(*_material);
  material->Set(kTint, _tint);
  material->Set(kRadius, _radius);
  material->Set(kResolution, _resolution);
  material->Set(kHorizontalStep, _horizontalStep);
  material->Set(kVerticalStep, _verticalStep);
  _image->SetMaterial(material.get());
  _ownMaterial = material;
}

Task<> UIBlurScreenshot::Blur() {
  if (!_image || !_material) co_return;
  ApplyProperties();
  // Detaches the old picture first, since assigning _picture below gives up this object's hold on
  // it.
  _image->SetTexture({});
  _image->SetEnabled(false);  // or it would see itself
  co_await Yield(FramePhase::Last, DestroyToken());
  _picture = Screen::Capture();
  _image->SetTexture(_picture.get());
  _image->SetEnabled(true);
  SetVisible(this, true);
  _isVisible = true;
}

void UIBlurScreenshot::Clear() {
  if (_image) {
    _image->SetTexture({});
    _image->SetEnabled(false);  // without a picture it is a veil
  }
  _picture = nullptr;
  _isVisible = false;
}

}  // namespace game
