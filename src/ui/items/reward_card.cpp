#include "ui/items/reward_card.h"

#include "framework/scene/view_extensions.h"
#include "ui/visual/item_looks.h"

namespace game {

void UIRewardCard::Visit(Fields& fields) {
  fields("_button", _button, ".");
  fields("_iconImage", _iconImage);
  fields("_isWide", _isWide);
  fields("_loadingObj", _loadingObj);
}

Task<> UIRewardCard::Init(std::shared_ptr<const IItem> itemAbstract, CancellationToken /*token*/) {
  const auto* const chance = dynamic_cast<const ChanceItem*>(itemAbstract.get());
  auto item = chance ? chance->item : std::dynamic_pointer_cast<const Item>(itemAbstract);
  if (!item) throw ArgumentOutOfRangeException("itemAbstract");
  InitializeAsync(std::move(item)).Forget();
  return CompletedTask();
}

Task<> UIRewardCard::InitializeAsync(std::shared_ptr<const Item> item) {
  _item = item;
  return SetupPortrait(std::move(item));
}

Task<> UIRewardCard::SetupPortrait(std::shared_ptr<const Item> item) {
  SetVisible(_iconImage, false);
  SetVisible(_loadingObj, true);
  const auto* const map = item->As<MapItem>();
  const auto sprite = co_await (map ? VisualConfigUtils::GetMapSprite(*map, _isWide)
                                    : VisualConfigUtils::GetSprite(item, _assetProvider.Get(), -1));
  if (_item != item || !_iconImage) co_return;
  _iconImage->SetSprite(sprite);
  SetVisible(_iconImage, true);
  SetVisible(_loadingObj, false);
}

void UIRewardCard::OnDisable() {
  if (_button) _button->ClickedAsync.Unsubscribe(this, &UIRewardCard::OnClick);
}

Task<> UIRewardCard::OnClick() {
  co_await OnClickCommon.Raise();
  co_await OnClickCard.Raise(this);
}

void UiGameOverRewardCard::Visit(Fields& fields) {
  UIRewardCard::Visit(fields);
  fields("valueText", valueText);
}

}  // namespace game
