/*
 * Puts two kinds of plate over the battle map: a notice of where a vehicle was pierced, and the
 * income of a supply point. The panels pick the views that get an item, and the item then looks
 * after itself. The damage item is driven by events: a hit that passes its filter switches it on,
 * and the late-frame hook switches it off once the vehicle is dead, gone or unseen. The supply
 * item has no such trigger, so it decides in its late-frame hook whether to show and whose colours
 * to wear.
 */
#include "battle/plates/info_plates.h"

#include <algorithm>
#include <utility>

#include "battle/plates/damaged_effect.h"
#include "battle/plates/plate_elements.h"
#include "battle/views/building_spot_view.h"
#include "battle/views/vehicle_view.h"
#include "framework/locators/find_service.h"
#include "framework/scene/view_extensions.h"
#include "platform/ui/label.h"
#include "simulation/buildings/building.h"
#include "simulation/combat/events.h"
#include "simulation/economy/player_state.h"
#include "ui/screens/screen_events.h"
#include "ui/windows/ui_service.h"

namespace game::plates {

using simulation::HitSide;

// Pierced armour

void UIBattleDamageInfoItem::Visit(Fields& fields) {
  UIBaseShieldItem::Visit(fields);
  fields("_piercedSide", _piercedSide);
  fields("_piercedTop", _piercedTop);
  fields("_piercedThreshold", _piercedThreshold);
  fields("_damage", _damage, "");
}

void UIBattleDamageInfoItem::Init(Session& game, const Frame& frame, Ref<views::GameplayObjectView> view) {
  UIBaseShieldItem::Init(game, frame, view);
  HideMarkers();
  if (_damage) _damage->Init(view->GetOwnerType() == battle::OwnerType::Enemy);
  SetEnabled(false);
  // The subscription works while the item is switched off, and it is what wakes it. CleanUp drops
  // it before the base class lets go of the view.
  _events.On<&UIBattleDamageInfoItem::OnDamage>(view->Entity());
}

void UIBattleDamageInfoItem::CleanUp() {
  _events.Clear();
  UIBaseShieldItem::CleanUp();
}

void UIBattleDamageInfoItem::HideMarkers() const {
  game::SetVisible(_piercedSide, false);
  game::SetVisible(_piercedTop, false);
  game::SetVisible(_damage, false);
}

// A marker animates whenever it appears, so that each hit is seen.
void UIBattleDamageInfoItem::OnDamage(const simulation::EventOnDamage& event) {
  const auto& hit = event.customHit;
  // The damage must be strictly above the threshold: with a threshold of 10, a hit of 10 is
  // ignored and one of 10.5 passes. Hits on the front never show, however strong.
  if (ToFloat(hit.finalDamage) <= _piercedThreshold || hit.hitSide == HitSide::Front) return;
  // This also keeps the two markers exclusive: a top hit that follows a side hit replaces its
  // marker.
  HideMarkers();
  // Whatever is neither front nor top falls to the side marker.
  game::SetVisible(hit.hitSide == HitSide::Top ? _piercedTop : _piercedSide, true);
  SetEnabled(true);
  if (!_damage) return;
  game::SetVisible(_damage, true);
  _damage->IsVisible = View->IsVisibleOnMap();
  // Rounded up, so a hit of 0.2 reads as 1 and not as 0.
  _damage->DrawDamage(lockstep::Ceiling(hit.finalDamage).ToInt());
}

void UIBattleDamageInfoItem::OnLateFrame() {
  // Losing sight of the vehicle ends the notice for good: when it comes back into view, nothing
  // shows until the next hit.
  if (View && View->IsAlive() && View->IsVisibleOnMap()) return PlaceAboveView();
  HideMarkers();
  SetEnabled(false);
}

void UIBattleDamageInfoPanel::Visit(Fields& fields) { fields("_damageInfoPool", _damageInfoPool); }

void UIBattleDamageInfoPanel::OnEntityCreated(Session& game, views::GameplayObjectView& view) {
  if (view.As<views::VehicleView>()) Add(_damageInfoPool, game, view);
}

// Supply points

void UIResourcePointShieldItem::Visit(Fields& fields) {
  UIBaseShieldItem::Visit(fields);
  fields("_neutral", _neutral);
  fields("_player", _player);
  fields("_enemy", _enemy);
  fields("_text", _text);
}

void UIResourcePointShieldItem::OnWake() {
  UIService::Subscribe<BuildingSpecializationUIVisibilityChanged>(this, &UIResourcePointShieldItem::OnSpecializeWidget);
}

void UIResourcePointShieldItem::Init(Session& game, const Frame& frame, Ref<views::CapturePointView> view) {
  UIBaseShieldItem::Init(game, frame, view);
  // The income is written only here, so the text keeps the rate read when the item was bound.
  for (const auto& text : _text) text->SetText(FormatIncome(view->GetSupplyPerSecond(frame)));
  // Asks for one search, which waits for the first late frame in which the view has a game.
  _updateBuildingSpots = true;
  UpdateState();
}

void UIResourcePointShieldItem::OnLateFrame() {
  if (!View || !View->Game()) return SetVisible(false);
  // Reads the flag and lowers it in one step. The check above returns before this, so a request
  // isn't lost while there is no game.
  if (std::exchange(_updateBuildingSpots, false)) FindBuildingSpots();
  if (IsWatchtowerBuilt() || _specWidgetVisible) return SetVisible(false);
  PlaceAboveView();
  // The owner is read again only when the plate can be seen, so a capture under a hidden plate
  // appears once it is back.
  if (TrySetVisible()) UpdateState();
}

void UIResourcePointShieldItem::FindBuildingSpots() {
  _dependentConstructionPoints.clear();
  const auto updater = FindService<views::PooledEntityViewUpdater>();
  for (const auto [entity, point] : View->Game()->VerifiedFrame().Filter<simulation::ConstructionPoint>())
    if (const auto spot = updater->GetView<views::BuildingSpotView>(entity);
        spot && spot->RelatedCapturePoint() == View)
      _dependentConstructionPoints.push_back(spot);
}

void UIResourcePointShieldItem::UpdateState() const {
  const auto owner = View->GetOwnerType();
  game::SetVisible(_neutral, owner == battle::OwnerType::None);
  game::SetVisible(_player, IsOwnTeam(owner));
  game::SetVisible(_enemy, owner == battle::OwnerType::Enemy);
}

// One that the fog hides isn't given away.
bool UIResourcePointShieldItem::IsWatchtowerBuilt() const {
  const auto updater = FindService<views::PooledEntityViewUpdater>();
  return std::ranges::any_of(_dependentConstructionPoints, [&](Ref<views::BuildingSpotView> spot) {
    const auto* const point = spot ? spot->TryGetConstructionPoint() : nullptr;
    constexpr auto kWatchtowers = static_cast<int>(simulation::ConstructionType::Infrastructure);
    // The filter is a set of flags, and one shared bit is enough. A spot without that bit is
    // passed over even if something stands on it.
    if (!point || !point->construction || (static_cast<int>(point->constructionsFilter) & kWatchtowers) == 0)
      return false;
    const auto tower = updater->GetView<views::GameplayObjectView>(point->construction);
    // Asked anew in each late frame that gets this far, so the plate returns when an enemy tower
    // drops out of sight.
    return tower && (IsOwnTeam(tower->GetOwnerType()) || tower->IsVisibleOnMap());
  });
}

void UIResourcePointShieldItem::OnSpecializeWidget(const BuildingSpecializationUIVisibilityChanged& event) {
  _specWidgetVisible = event.visible;
}

void UIResourcePointShieldsPanel::Visit(Fields& fields) { fields("_pool", _pool); }

void UIResourcePointShieldsPanel::OnEntityViewCreated(Session& game, views::CapturePointView& view) {
  if (view.Read<simulation::ResourceGenerator>()) Add(_pool, game, view);
}

}  // namespace game::plates
