/*
 * Shows a price and colours it by whether the player can pay. UpdateValues stores the resource
 * type before it calls UpdateColor, which reads it.
 */
#include "battle/facts/battle_price_pair.h"

#include "framework/scene/view_extensions.h"

namespace game::facts {

void UiBattlePricePair::Visit(Fields& fields) {
  fields("_text", _text);
  fields("_updateColors", _updateColors);
  fields("_enoughColor", _enoughColor);
  fields("_notEnoughColor", _notEnoughColor);
  fields("_resourceType", _resourceType);
}

void UiBattlePricePair::UpdateValues(ResourceType resourceType, int costAmount, bool hideNegativeValues) {
  // With hiding on, -1 hides the tag and leaves its last values untouched; 0 is still shown.
  const bool isHidden = costAmount < 0 && hideNegativeValues;
  SetVisible(this, !isHidden);
  if (isHidden) return;
  _resourceType = resourceType;
  _amount = costAmount;
  SetText(_text, costAmount);
  UpdateColor();
}

void UiBattlePricePair::UpdateColor() {
  // Without a known resource the text keeps its colour.
  if (_updateColors && _resourceType != ResourceType::UNDEFINED)
    _text->SetColor(HaveEnoughResources() ? _enoughColor : _notEnoughColor);
}

}  // namespace game::facts
