/*
 * Fills one slot with the look of an item and lets callers replace parts of it. SetLook sets name,
 * colours and picture together, so SetName, SetRarity and SetPicture have to follow it, or it
 * overwrites them. Pictures load in the background, and the methods return before they appear.
 * Parts that a slot may lack are skipped.
 */
#include "features/purchases/goods_view.h"

#include "framework/scene/view_extensions.h"
#include "platform/core/text.h"
#include "protomodel/shop/shop.proto.h"
#include "ui/visual/item_looks.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/show_when_loaded.h"

namespace game::purchases {

void GoodsView::SetLook(ShopItemResource& look) {
  // SetName may have switched the translated text off when the slot was last used.
  _goodsType->SetEnabled(true);
  _goodsType->SetTerm(look.NameKey);
  // A palette without an appearance leaves the colours as they were.
  if (const auto* const colours = ShopVisualConfig::GetShopSlotAppearance(look.Palette)) {
    _goodsType->GetComponent<Label>()->SetColor(colours->nameColor);
    _goodsAmount->SetColor(colours->amountColor);
    _goodsImageBack->SetColor(colours->backGroundColor);
    if (_goodsImageGlow) _goodsImageGlow->SetColor(colours->glowColor);
    SetFooterColor(colours->footerColor);
  }
  ShowWhenLoaded(_goodsArtImage, look.LoadShopSlotBackgroundAsync()).Forget();
}

void GoodsView::SetName(const std::string& name) {
  // Switched off so that the translation doesn't write over the plain name in the same object's
  // label.
  _goodsType->SetEnabled(false);
  _goodsType->GetComponent<Label>()->SetText(name);
}

void GoodsView::SetRarity(protomodel::cards::Rarity rarity) {
  _goodsImageBack->SetColor(VisualConfigProvider::RarityResourcesConfig().GetRaritySettings(rarity).glowSettings.color);
}

void GoodsView::SetPicture(std::shared_ptr<const Item> item) {
  // The sprite is loaded through _assets, which OnDestroy releases, so it is held as long as this
  // view exists.
  ShowWhenLoaded(_goodsArtImage, VisualConfigUtils::GetSprite(std::move(item), _assets.Get(), 0)).Forget();
}

void GoodsView::SetAmountIcon(AmountIcon icon) {
  if (!_goodsAmountImage) return;
  // Also switches the image on again after an earlier None.
  _goodsAmountImage->GetGameObject()->SetActive(icon != AmountIcon::None);
  if (icon != AmountIcon::None) VisualConfigUtils::ApplyAmountIcon(icon, _goodsAmountImage);
}

void GoodsView::SetFooterColor(const Color& color) {
  for (const auto& graphic : _footerColorizeGraphics) graphic->SetColor(color);
}

void GoodsView::SetFlags(const protomodel::shop::Item& item) {
  if (!_flagsPool) return;
  // The flags of the item shown before go back to the pool first, or they would stand beside the
  // new ones.
  _flagsPool->ReleaseMany(_cachedCardFlags);
  const auto add = [&] { return _cachedCardFlags.emplace_back(_flagsPool->GetOrCreate(_flagsContainer)); };
  // A discount hides the bonus: with a discount of 20 and a bonus of 10, only "-20%" is shown.
  if (item.discount > 0)
    add()->Setup(Format("-{0}%", item.discount), ShopFlagType::Discount);
  else if (item.bonus > 0)
    add()->Setup(Format("+{0}%", item.bonus), ShopFlagType::Discount);
  // Cuts one tag after another off the front until nothing is left. A tag that names a flag type
  // gets that type's own flag; other text is shown as it stands, in the discount style.
  for (std::string_view tags = item.tags; !tags.empty();) {
    const std::string tag(TakePart(tags, '|'));
    if (const auto type = ParseEnum<ShopFlagType>(tag, true))
      add()->Setup(*type);
    else
      add()->Setup(tag, ShopFlagType::Discount);
  }
}

void GoodsView::SetGlowing(bool isGlowing) { SetVisible(_glowingBorder, isGlowing); }

void GoodsView::Visit(Fields& fields) {
  fields("_goodsType", _goodsType);
  fields("_goodsAmount", _goodsAmount);
  fields("_goodsImageBack", _goodsImageBack, ".");
  fields("_goodsImageGlow", _goodsImageGlow, "");
  fields("_goodsArtImage", _goodsArtImage);
  fields("_goodsAmountImage", _goodsAmountImage, "");
  fields("_footerColorizeGraphics", _footerColorizeGraphics);
  fields("_glowingBorder", _glowingBorder, "");
  fields("_flagsContainer", _flagsContainer, "");
  fields("_flagsPool", _flagsPool, "");
}

}  // namespace game::purchases
