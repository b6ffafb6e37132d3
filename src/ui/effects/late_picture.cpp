/*
 * Loads a sprite when its object is enabled and fades it in. The completed address decides whether
 * what is already shown can stay.
 */
#include "ui/effects/late_picture.h"

#include "platform/animation/tween.h"
#include "platform/assets/drawn_pictures.h"
#include "platform/core/fields.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

using namespace std::chrono_literals;

constexpr auto kOpeningTime = 300ms;  // of a page
constexpr float kFadeTime = 0.2f;

}  // namespace

void LatePicture::Visit(Fields& fields) {
  fields("_address", _address);
  fields("_image", _image, ".");
}

// A map that has been shown looks different in the next season.
void LatePicture::OnEnable() {
  auto address = PictureSchemes::Complete(_address);
  if (address != _shown) Load(std::move(address)).Forget();
}

Task<> LatePicture::Load(std::string address) {
  const auto token = DisableToken();
  // Forgotten before the first wait, so a load cut short by disabling is started again at the next
  // OnEnable.
  _shown.clear();
  _image->SetAlpha(0);
  co_await Delay(kOpeningTime, token);
  const auto picture = Assets::Load<Sprite>(address);
  const auto sprite = co_await picture;
  // Loading isn't given the token, so cancellation has to be checked afterwards.
  if (token.IsCancelled()) co_return;
  _picture = picture;
  _shown = std::move(address);
  _image->SetSprite(sprite);
  FadeTo(_image, 1, kFadeTime);
}

}  // namespace game
