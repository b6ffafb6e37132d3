#include "ui/effects/late_picture.h"

#include "platform/animation/tween.h"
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

void LatePicture::OnEnable() {
  if (!_address.empty() && !_image->GetSprite()) Load().Forget();
}

Task<> LatePicture::Load() {
  const auto token = DisableToken();
  co_await Delay(kOpeningTime, token);
  const auto picture = Assets::Load<Sprite>(_address);
  const auto sprite = co_await picture;
  if (token.IsCancelled()) co_return;
  _picture = picture;
  _image->SetSprite(sprite);
  FadeTo(_image, 1, kFadeTime);
}

}  // namespace game
