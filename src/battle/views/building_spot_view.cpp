/*
 * Keeps a construction site's looks and its HUD pin in step with the simulation. Once the entity
 * is bound, UpdateVisuals runs on updates, asks MayBuild whether the site is empty and in the
 * team's hands, and passes the answer to SetOffered. Destruction of the entity withdraws the offer
 * through the same method, so _hasPin remains the one record of whether a pin is up.
 */
#include "battle/views/building_spot_view.h"

#include "battle/contracts/battle_hud.h"
#include "battle/views/capture_point_view.h"
#include "battle/views/gameplay_object_view.h"
#include "battle/views/pooled_entity_view_updater.h"
#include "battle/views/view_helpers.h"
#include "framework/scene/view_extensions.h"
#include "simulation/buildings/building.h"

namespace game::views {

using namespace simulation;

void BuildingSpotView::Visit(Fields& fields) {
  BattleEntityView::Visit(fields);
  fields("_relatedCapturePoint", _relatedCapturePoint);
  fields("_visualsPlayer", _visualsPlayer);
  fields("_visualsCommon", _visualsCommon);
}

void BuildingSpotView::OnEntityRefInstantiated(Session& /*game*/) {
  _events.OnUpdate<&BuildingSpotView::UpdateVisuals>();
}

void BuildingSpotView::OnEntityRefDestroyed(Session& /*game*/) { SetOffered(false); }

const ConstructionPoint* BuildingSpotView::TryGetConstructionPoint() const { return Read<ConstructionPoint>(); }

bool BuildingSpotView::IsOccupied() const {
  const auto* const site = TryGetConstructionPoint();
  return site && site->construction;
}

bool BuildingSpotView::IsOwnedByTeam() const { return Game() && IsOwnTeam(battle::GetOwnerType(*Game(), ReadOwner())); }

Ref<CapturePointView> BuildingSpotView::RelatedCapturePoint() const {
  const auto* const site = TryGetConstructionPoint();
  // The view found is kept in the field and later calls skip the search. While the field is null,
  // a site that names a point searches again on the next call.
  if (_relatedCapturePoint || !site || site->capturePointId == CapturePointId::none) return _relatedCapturePoint;
  for (const auto [entity, point] : Game()->VerifiedFrame().Filter<CapturePoint>())
    if (point.idForFirstPlayer == site->capturePointId)
      _relatedCapturePoint = Updater()->GetView<CapturePointView>(entity);
  return _relatedCapturePoint;
}

bool BuildingSpotView::MayBuild() const {
  if (IsOccupied()) return false;
  const auto point = RelatedCapturePoint();
  // With a related point, the capture must be complete and the point ours: progress 0.6 on an
  // owned point gives false. The site's own owner matters only without such a point.
  return point ? point->CaptureProgress() >= 1 && point->IsOwnedByTeam() : IsOwnedByTeam();
}

// A site that the enemy has built on keeps its empty look for as long as the fog hides the building.
void BuildingSpotView::UpdateVisuals(Session& /*game*/) {
  SetOffered(MayBuild());
  const auto* const site = TryGetConstructionPoint();
  const auto building = site ? Updater()->GetView<GameplayObjectView>(site->construction) : nullptr;
  SetVisible(_visualsCommon, !IsOccupied() || (building && !building->IsVisibleOnMap()));
}

void BuildingSpotView::SetOffered(bool isOffered) {
  SetVisible(_visualsPlayer, isOffered);
  if (isOffered == _hasPin) return;
  const auto hud = battle::IBattleHud::Find();
  if (hud) isOffered ? hud->AddPin(*this) : hud->RemovePin(*this);
  // Without a HUD the flag stays false, so a site still on offer tries to add its pin again at the
  // next update.
  _hasPin = isOffered && hud;
}

}  // namespace game::views
