/*
 * Takes a still of the battle camera, blurs it on the CPU and shows it on a raw image in place of
 * the scene that the caller's callback unloads. FastBlur alternates horizontal and vertical
 * BlurImage passes over the pixels that PictureOf copied. The camera must be read before the
 * unloading, and the raw image is shown again only after it.
 */
#include "battle/hud/battle_blur_screenshot.h"

#include "battle/camera/camera_extensions.h"
#include "platform/scene/game_object.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/image.h"
#include "platform/world/camera.h"

namespace game::hud {
namespace {

constexpr int kRadius = 2;
constexpr int kIterations = 2;

class Average {
 public:
  void Add(Color32 pixel) {
    _red += pixel.r;
    _green += pixel.g;
    _blue += pixel.b;
    ++_count;
  }
  Color32 Result() const { return {Of(_red), Of(_green), Of(_blue), 255}; }

 private:
  // A blur size of 0 gathers no pixels; dividing by at least 1 then gives black.
  std::uint8_t Of(int sum) const { return static_cast<std::uint8_t>(sum / std::max(_count, 1)); }

  int _red = 0, _green = 0, _blue = 0, _count = 0;
};

Texture::Picture PictureOf(Camera& camera) {
  const auto screen = camera.PixelRect();
  const auto target = camera.RenderToTexture(static_cast<int>(screen.width), static_cast<int>(screen.height));
  camera.Capture();
  // The pixels are copied out before the camera's texture is released.
  Texture::Picture picture{target->Width(), target->Height(), {target->Pixels().begin(), target->Pixels().end()}};
  camera.ReleaseTexture();
  return picture;
}

}  // namespace

void BattleBlurScreenshot::Visit(Fields& fields) { fields("_rawImage", _rawImage); }

Task<> BattleBlurScreenshot::CaptureScreenshotForMenuBackground(std::function<void()> unloadScene) {
  _rawImage->GetGameObject()->SetActive(false);
  co_await NextFrame(DestroyToken());
  // Without a camera the image keeps its former texture, and the scene is still unloaded.
  if (const auto camera = camera::CameraExtensions::GetCamera()) {
    _still = New<Texture>("BlurredBattle", FastBlur(PictureOf(*camera), kRadius, kIterations));
    _rawImage->SetTexture(_still.get());
  }
  unloadScene();
  _rawImage->GetGameObject()->SetActive(true);
}

Texture::Picture BattleBlurScreenshot::FastBlur(Texture::Picture image, int radius, int iterations) {
  for (int i = 0; i < iterations; ++i) image = BlurImage(BlurImage(image, radius, true), radius, false);
  return image;
}

// Both loops begin with the pixel itself, so it counts twice. The second one leaves out the first pixel of the line.
Texture::Picture BattleBlurScreenshot::BlurImage(const Texture::Picture& image, int blurSize, bool horizontal) {
  // Results go to a copy, so later pixels still average unblurred neighbours.
  auto blurred = image;
  const int lines = horizontal ? image.height : image.width;
  const int length = horizontal ? image.width : image.height;
  for (int line = 0; line < lines; ++line) {
    const auto index = [&](int x) {
      return static_cast<std::size_t>(horizontal ? line * image.width + x : x * image.width + line);
    };
    for (int x = 0; x < length; ++x) {
      Average average;
      // With blurSize 2, pixel 5 of 10 takes 5 and 6 here, then 5 and 4 below: (2 * p5 + p4 + p6)
      // / 4.
      for (int i = x; i < std::min(x + blurSize, length); ++i) average.Add(image.pixels[index(i)]);
      for (int i = x; i > std::max(x - blurSize, 0); --i) average.Add(image.pixels[index(i)]);
      blurred.pixels[index(x)] = average.Result();
    }
  }
  return blurred;
}

}  // namespace game::hud
