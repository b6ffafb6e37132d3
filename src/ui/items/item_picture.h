// The picture of any item, for as long as it is shown.
#pragma once

#include <memory>

#include "meta/items/item.h"
#include "platform/tasks/task.h"
#include "platform/ui/image.h"

namespace game {

class IAssetProvider;

// An asset provider of a view's own, from its first use on.
class OwnAssets {
 public:
  const std::shared_ptr<IAssetProvider>& Get();
  void Release();  // all that it has loaded

 private:
  std::shared_ptr<IAssetProvider> _provider;
};

class MetaItemImage final : public Component {
 public:
  // Does nothing for the id that it has. Of several that overlap the last one counts.
  Task<> Init(std::shared_ptr<const Item> item, int alternativeOptions);
  void Visit(Fields& fields) override { fields("_image", _image, "."); }

 protected:
  void OnDestroy() override { _assetProvider.Release(); }

 private:
  Ref<Image> _image;  // may be left out
  std::shared_ptr<const Item> _item;
  OwnAssets _assetProvider;
};

}  // namespace game
