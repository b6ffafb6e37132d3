#pragma once

#include <functional>

#include "platform/graphics/texture.h"
#include "platform/scene/component.h"
#include "platform/tasks/task.h"

namespace game {
class RawImage;
}

namespace game::hud {

// A blurred still of the battle, to stand behind a menu while the battle is unloaded.
class BattleBlurScreenshot final : public Component {
 public:
  Task<> CaptureScreenshotForMenuBackground(std::function<void()> unloadScene);

  // Box blurs along rows and columns in turn. Every pixel that they touch becomes opaque.
  static Texture::Picture FastBlur(Texture::Picture image, int radius, int iterations);
  static Texture::Picture BlurImage(const Texture::Picture& image, int blurSize, bool horizontal);

  void Visit(Fields& fields) override;

 private:
  Ref<RawImage> _rawImage;
  std::shared_ptr<Texture> _still;
};

}  // namespace game::hud
