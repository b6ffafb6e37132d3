/*
 * Draws one skin as a slot, from a Model that it keeps. Setup sets the marks, price, rarity and
 * bonuses and starts on the icon last; SetSelected can later change the selection alone.
 */
#include "features/unit_info/customization_slot.h"

#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/show_when_loaded.h"

namespace game::unit_info {
namespace {

const LoggerOf<UICustomizationItemSlot> s_log;

}  // namespace

void UICustomizationItemSlot::Visit(Fields& fields) {
  fields("_button", _button, ".");
  fields("_objectImage", _objectImage);
  fields("_rarityViews", _rarityViews);
  fields("_skinBonuses", _skinBonuses);
  fields("_selected", _selected);
  fields("_chosen", _chosen);
  fields("_locked", _locked);
  fields("_cardFlag", _cardFlag);
  fields("_priceHolder", _priceHolder);
  fields("_priceLabel", _priceLabel, "_priceHolder/");
}

void UICustomizationItemSlot::Setup(Model model, std::function<void()> onClick) {
  _model = std::move(model);
  _onClick = std::move(onClick);
  SetSelected(_model.IsSelected);
  SetVisible(_chosen, _model.IsChosen);
  // A locked skin that can be bought shows its price instead of the lock: with both flags true,
  // _locked is hidden and _priceHolder is visible.
  SetVisible(_locked, _model.IsLocked && !_model.IsAvailableToBuy);
  SetVisible(_priceHolder, _model.IsAvailableToBuy);
  SetText(_priceLabel, _model.Price);
  SetVisible(_cardFlag, _model.IsNew);
  if (_model.IsNew) _cardFlag->Setup(ShopFlagType::New);
  for (const auto& view : _rarityViews) view->Setup(_model.Rarity);
  _skinBonuses->SetSkin(_model.SkinId);
  ShowIcon();
}

void UICustomizationItemSlot::SetSelected(bool isSelected) {
  // Kept in the model too, so that it agrees with what is shown.
  _model.IsSelected = isSelected;
  SetVisible(_selected, isSelected);
}

void UICustomizationItemSlot::ShowIcon() {
  auto* const look = VisualConfigProvider::CustomizationCardVisualConfig().TryGetCustomizationItemConfigContainer(
      _model.UnitId, _model.SkinId);
  // Without a look the image stays as it was; Setup has already done the rest of the slot by then.
  if (!look)
    return s_log.Error("CustomizationCardVisualConfig for skin [{0}] on unit [{1}] isn't found", _model.SkinId,
                       _model.UnitId);
  ShowWhenLoaded(_objectImage, look->LoadUnitIconSpriteAsync(_model.UnitId)).Forget();
}

}  // namespace game::unit_info
