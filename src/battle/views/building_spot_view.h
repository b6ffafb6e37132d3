// The view of a site where buildings can stand.
#pragma once

#include "battle/views/battle_entity_view.h"
#include "battle/views/view_contracts.h"

namespace game::simulation {
struct ConstructionPoint;
}

namespace game::views {

class CapturePointView;

class BuildingSpotView final : public BattleEntityView, public IPlayerBelongingView {
 public:
  const simulation::ConstructionPoint* TryGetConstructionPoint() const;  // null while it is unbound
  bool IsOccupied() const;
  // Null for a site that belongs to no point.
  Ref<CapturePointView> RelatedCapturePoint() const;

  PlayerRef GetPlayerNumber() const override { return ReadOwner(); }
  bool IsOwnedByTeam() const override;

  void Visit(Fields& fields) override;

 protected:
  void OnEntityRefInstantiated(Session& game) override;
  void OnEntityRefDestroyed(Session& game) override;

 private:
  void UpdateVisuals(Session& game);
  bool MayBuild() const;
  void SetOffered(bool isOffered);

  mutable Ref<CapturePointView> _relatedCapturePoint;  // found by the site's point id unless the scene names it
  Ref<GameObject> _visualsPlayer;                      // while the local player's team may build here
  Ref<GameObject> _visualsCommon;                      // while it is empty

  bool _hasPin = false;
};

}  // namespace game::views
