// The battle's HUD, as views and input know it. A battle also runs without one:
//
//   if (const auto hud = IBattleHud::Find()) hud->AddPlate(game, *this);
#pragma once

#include <memory>
#include <optional>

#include "framework/locators/battle_services.h"
#include "platform/scene/math.h"
#include "platform/scene/ref.h"

namespace game::lockstep {
class Session;
}

namespace game::views {
class BuildingSpotView;
class BuildingView;
class CapturePointView;
class GameplayObjectView;
class ResourcePackagePointView;
class SquadView;
}  // namespace game::views

namespace game::battle {

// Tints a plate while a team signal would stick to it.
class ITargetingHighlighter : public virtual Object {
 public:
  virtual void Highlight(const Color& color) = 0;
  virtual void Unhighlight() = 0;
};

// The HUD registers itself in BattleServices before the battle starts, and unregisters when it closes. A view is still
// bound to its entity while it is removed; removing what was never added does nothing.
class IBattleHud : public Implements<IBattleService> {
 public:
  static std::shared_ptr<IBattleHud> Find() {
    std::shared_ptr<IBattleHud> hud;
    BattleServices::TryGet(hud);
    return hud;
  }

  virtual void AddPlate(lockstep::Session& game, views::SquadView& squad) = 0;
  virtual void RemovePlate(views::SquadView& squad) = 0;
  virtual void AddPlate(lockstep::Session& game, views::BuildingView& building) = 0;
  virtual void RemovePlate(views::BuildingView& building) = 0;
  virtual void AddPlate(lockstep::Session& game, views::CapturePointView& point) = 0;
  virtual void RemovePlate(views::CapturePointView& point) = 0;
  virtual void AddPlate(lockstep::Session& game, views::ResourcePackagePointView& package) = 0;
  virtual void OnCollected(views::ResourcePackagePointView& package) = 0;
  virtual void RemovePlate(views::ResourcePackagePointView& package) = 0;

  // The view is that of a cover on the map, or of a vehicle that carries squads.
  virtual void AddCoverPlate(lockstep::Session& game, views::GameplayObjectView& cover) = 0;
  virtual void RemoveCoverPlate(views::GameplayObjectView& cover) = 0;
  // The view is that of a unit or a building.
  virtual void AddDamageInfo(lockstep::Session& game, views::GameplayObjectView& view) = 0;
  virtual void RemoveDamageInfo(views::GameplayObjectView& view) = 0;
  // A pin stands over each spot where the player's team may build.
  virtual void AddPin(views::BuildingSpotView& spot) = 0;
  virtual void RemovePin(views::BuildingSpotView& spot) = 0;

  // The screen point of the plate of a squad or building, if it has one.
  virtual std::optional<Vector2> TryGetPlatePosition(const views::GameplayObjectView& view) const = 0;
  // Null when the squad or building has no plate, or its plate has no highlighter.
  virtual Ref<ITargetingHighlighter> GetHighlighter(const views::GameplayObjectView& view) const = 0;
  virtual void SetSelectionFrameVisible(bool isVisible) = 0;
};

}  // namespace game::battle
