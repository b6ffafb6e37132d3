#pragma once

#include <memory>

#include "platform/graphics/material.h"
#include "platform/tasks/task.h"
#include "platform/ui/image.h"

namespace game {

// Puts a blurred picture of the screen behind a window.
class UIBlurScreenshot final : public Component {
 public:
  bool Visible() const { return _isVisible; }
  Task<> Blur();  // with the end of this frame
  void Clear();

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void ApplyProperties();

  Ref<Material> _material;  // the original, of which a copy is in use
  Ref<RawImage> _image;
  Color _tint;
  float _radius = 15;
  float _resolution = 800;
  float _horizontalStep = 0.5f;
  float _verticalStep = 0.5f;
  bool _isVisible = false;
  std::shared_ptr<Material> _ownMaterial;
  std::shared_ptr<Texture> _picture;
};

}  // namespace game
