/*
 * Shows a price and keeps its colour in step with what the local player can pay. Set stores
 * resource and price and redraws on a change, while OnLateFrame redraws when the answer of CanPay
 * flips. Both go through Redraw, which reads the stored state alone.
 */
#include "battle/widgets/battle_price_view.h"

#include "battle/widgets/battle_frame.h"
#include "platform/core/format.h"
#include "platform/ui/label.h"
#include "simulation/economy/resource_system.h"

namespace game::widgets {
namespace {

using views::BattleResource;

// Time can be paid at any price; a value outside the four cases throws.
bool CanPay(const LocalBattle& battle, BattleResource resource, int price) {
  switch (resource) {
    case BattleResource::Time: return true;
    case BattleResource::Teampoints: return simulation::HasFreeTeampoints(battle.frame, battle.player, price);
    case BattleResource::Supply: return simulation::HasSupply(battle.frame, battle.player, price);
    case BattleResource::Ammo: return simulation::HasAmmo(battle.frame, battle.player, price);
  }
  throw ArgumentOutOfRangeException("_resource");
}

}  // namespace

void UIBattlePriceView::Visit(Fields& fields) {
  fields("_priceText", _priceText, ".");
  fields("_showIcon", _showIcon);
  fields("_enoughAutoUpdates", _enoughAutoUpdates);
}

void UIBattlePriceView::Set(BattleResource resource, int price) {
  // _price starts at -1, so a first price of 0 or more gets past this check.
  if (resource == _resource && price == _price) return;
  _resource = resource;
  _price = price;
  Redraw();
}

void UIBattlePriceView::OnLateFrame() {
  if (!_enoughAutoUpdates || _resource == BattleResource{}) return;
  const auto battle = LocalBattle::FindFought();
  // Outside a fight the last colour stays.
  if (!battle || CanPay(*battle, _resource, _price) == _enough) return;
  _enough = !_enough;
  Redraw();
}

void UIBattlePriceView::Redraw() const {
  if (_price == 0) return _priceText->SetText({});
  const auto& scheme = views::GameAppearance::ColorScheme().battle.resources[_resource];
  auto amount = std::to_string(_price);
  // The finished amount goes into the colour template, so a Time price of 5 becomes "5s" in that
  // colour.
  if (_showIcon)
    amount = _resource == BattleResource::Time
                 ? Format("{0}s", _price)
                 : Format("{0}<voffset=0.15em><size=50%>{1}</size></voffset>", _price, scheme.SpriteText());
  _priceText->SetText(Format(scheme.GetColorTextTemplate(_enough), amount));
}

}  // namespace game::widgets
