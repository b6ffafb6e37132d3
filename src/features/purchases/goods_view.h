// The view of goods in every slot that sells something: a picture, its name, the amount, and flags.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/localisation/localized_text.h"
#include "platform/tasks/task.h"
#include "platform/ui/image.h"
#include "ui/items/card_parts.h"
#include "ui/items/item_picture.h"
#include "ui/visual/shop_looks.h"

namespace protomodel::shop {
struct Item;
}

namespace game::purchases {

class GoodsView final : public Component {
 public:
  // The name, the colours and the picture of a look.
  void SetLook(ShopItemResource& look);
  // The name and the colour of one thing in place of the look's.
  void SetName(const std::string& name);
  void SetRarity(protomodel::cards::Rarity rarity);
  // The picture of a thing in place of the look's. Of several that overlap the last one counts.
  void SetPicture(std::shared_ptr<const Item> item);
  void SetAmount(const std::string& amount) { _goodsAmount->SetText(amount); }
  void SetAmountIcon(AmountIcon icon);
  void SetFooterColor(const Color& color);
  // The discount or bonus, and the item's own tags.
  void SetFlags(const protomodel::shop::Item& item);
  void SetGlowing(bool isGlowing);

  void Visit(Fields& fields) override;

 protected:
  void OnDestroy() override { _assets.Release(); }

 private:
  Ref<LocalizedText> _goodsType;
  Ref<Label> _goodsAmount;
  Ref<Image> _goodsImageBack;
  Ref<Image> _goodsArtImage;
  Ref<Image> _goodsImageGlow;  // these may be left out
  Ref<Image> _goodsAmountImage;
  std::vector<Ref<Image>> _footerColorizeGraphics;
  Ref<GameObject> _glowingBorder;
  Ref<Transform> _flagsContainer;
  Ref<UICardFlagPool> _flagsPool;

  std::vector<Ref<UICardFlag>> _cachedCardFlags;
  OwnAssets _assets;
};

}  // namespace game::purchases
