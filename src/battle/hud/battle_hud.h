// The window that the player looks at for the whole of a battle. Its widgets follow the battle by themselves; the
// window only hands the views' calls on to them.
#pragma once

#include <vector>

#include "battle/contracts/battle_hud.h"
#include "platform/animation/tween.h"
#include "ui/windows/ui_window.h"

namespace game::notifications {
class UIGameplayNotificationsController;
}

namespace game::plates {
class BattlePlates;
}

namespace game::hud {

class BuildingSpotPins;
class UIDropSupplyCostPanel;
class UIToolsWidget;

// OnAwake registers the window under the IBattleHud contract, so views can reach it without
// knowing this class.
class BattleHUD final : public UIWindow, public Implements<battle::IBattleHud> {
 public:
  bool CanCloseByEsc() const override { return false; }

  void AddPlate(lockstep::Session& game, views::SquadView& squad) override;
  void RemovePlate(views::SquadView& squad) override;
  void AddPlate(lockstep::Session& game, views::BuildingView& building) override;
  void RemovePlate(views::BuildingView& building) override;
  void AddPlate(lockstep::Session& game, views::CapturePointView& point) override;
  void RemovePlate(views::CapturePointView& point) override;
  void AddCoverPlate(lockstep::Session& game, views::GameplayObjectView& cover) override;
  void RemoveCoverPlate(views::GameplayObjectView& cover) override;
  void AddDamageInfo(lockstep::Session& game, views::GameplayObjectView& view) override;
  void RemoveDamageInfo(views::GameplayObjectView& view) override;
  std::optional<Vector2> TryGetPlatePosition(const views::GameplayObjectView& view) const override;
  // Null when the view has no plate, just as TryGetPlatePosition is empty then.
  Ref<battle::ITargetingHighlighter> GetHighlighter(const views::GameplayObjectView& view) const override;

  // These three go to the supply cost panel and not to the plates.
  void AddPlate(lockstep::Session& game, views::ResourcePackagePointView& package) override;
  void OnCollected(views::ResourcePackagePointView& package) override;
  void RemovePlate(views::ResourcePackagePointView& package) override;

  void AddPin(views::BuildingSpotView& spot) override;
  void RemovePin(views::BuildingSpotView& spot) override;

  void SetSelectionFrameVisible(bool isVisible) override;

  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;
  Task<> OnShow() override;
  void OnHide() override;
  void OnDisable() override;
  // Raises the cancelling of a general skill, so that no aiming outlives the window.
  Task<> OnBeforeCloseAsync() override;
  void OnDestroy() override;

 private:
  void ShowTeamWidgets() const;
  // Acts on the whole canvas group; whether it blocks pointers changes only once the fade is
  // complete.
  void Fade(bool isVisible);

  float _tweenDuration = 0.3f;  // seconds
  Ref<CanvasGroup> _canvasGroup;
  Ref<plates::BattlePlates> _plates;
  Ref<notifications::UIGameplayNotificationsController> _notifications;
  Ref<UIToolsWidget> _uiTools;
  Ref<BuildingSpotPins> _buildingSpots;
  Ref<UIDropSupplyCostPanel> _dropSupplyCostPanel;
  // OnAwake places a copy under _safeArea, and only if HasTeamWidgets agrees.
  Ref<GameObject> _widgets2X2;  // a template
  Ref<Transform> _safeArea;
  // The landing zone gets the pair only if this button is set.
  Ref<UIButton> _confirmLanding;  // these two are for phones
  Ref<GameObject> _landingBlocked;

  // Holds two subscriptions while the window is shown with desktop input, and is empty otherwise.
  // Their handlers capture this, so OnHide and OnDestroy both clear it.
  std::vector<Subscription> _hideKey;
  // Kept so that the next Fade can kill it midway.
  Tween _fade;
};

}  // namespace game::hud
