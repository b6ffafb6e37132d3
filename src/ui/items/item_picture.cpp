/*
 * Loads an item's picture through a provider of the view's own, and shows it unless another item
 * has been asked for meanwhile.
 */
#include "ui/items/item_picture.h"

#include <utility>

#include "framework/assets/asset_provider.h"
#include "framework/locators/global_services.h"
#include "ui/visual/item_looks.h"

namespace game {

const std::shared_ptr<IAssetProvider>& OwnAssets::Get() {
  if (!_provider) _provider = GlobalServices::Get<IAssetProvider>();
  return _provider;
}

void OwnAssets::Release() {
  // The field is emptied before the provider is disposed of, so a later Get() fetches a new one.
  if (const auto provider = std::exchange(_provider, nullptr)) provider->Dispose();
}

Task<> MetaItemImage::Init(std::shared_ptr<const Item> item, int alternativeOptions) {
  if (_item && item && _item->Id == item->Id) co_return;
  _item = item;
  if (_image) _image->SetEnabled(false);  // until then it would show another item
  try {
    const auto sprite = co_await VisualConfigUtils::GetSprite(item, _assetProvider.Get(), alternativeOptions);
    // While this waited, another call may have changed _item, or the image may be gone.
    if (_item != item || !_image) co_return;
    _image->SetSprite(sprite);
    _image->SetEnabled(sprite != nullptr);
  } catch (...) {
    if (_item == item) _item = nullptr;  // so that it can be tried again
    throw;
  }
}

}  // namespace game
