#include "features/events/window/event_page.h"

#include "framework/logging/log_manager.h"

namespace game::events {
namespace {

const LoggerOf<EventPicture> s_log;

}  // namespace

void InGameSubScreenBase::Show(bool isAnimated) { _animation->Play("Show", isAnimated ? 0 : 1); }

Task<> EventPicture::Load(std::string address, std::shared_ptr<IAssetProvider> assets) {
  const auto load = _load.Begin(DestroyToken());
  _image->SetAlpha(0);
  if (address.empty()) co_return;
  const auto loading = assets->LoadAsync<Sprite>(address, load);
  co_await loading.Ended();
  if (load.IsCancelled()) co_return;
  if (loading.Error()) co_return s_log.Warning("Failed to load image {0}. Error: {1}", address, loading.Error());
  if (!loading.Result()) co_return;
  _image->SetSprite(loading.Result());
  _image->SetAlpha(1);
}

}  // namespace game::events
