// Lets the player choose where a squad lands: an aim follows the card that he pulls or the mouse, or else the middle of
// a phone's screen.
#pragma once

#include <optional>

#include "framework/locators/battle_services.h"
#include "platform/scene/game_object.h"
#include "simulation/flow/events.h"

namespace game {
class UIButton;
}
namespace game::battle {
struct RecruitmentTargetingCancelledEvent;
struct RecruitmentTargetingNeededEvent;
}  // namespace game::battle

namespace game::views {

class SkillAim;

// The HUD asks for a choice, and hears of its result, through the interface's events. It is a service of the battle.
class TargetedRecruitmentVisualZone final : public Component, public Implements<IBattleService> {
 public:
  Vector3 AimScale() const { return {2 * _radius, 2 * _radius, 2 * _radius}; }
  // Does nothing while the aim is on forbidden ground.
  void ConfirmTarget();
  // Aims at this point while a card is pulled, whose squad comes to where the player lets go.
  void PullTo(Vector2 screenPoint) { _pulledTo = screenPoint; }

  // Without a mouse the HUD lends the button that confirms, and what stands in for it on forbidden ground.
  void SetConfirmButtons(Ref<UIButton> button, Ref<GameObject> unavailable);

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnLateFrame() override;

 private:
  void OnTargetingNeeded(const battle::RecruitmentTargetingNeededEvent& /*event*/) { SetTargeting(true); }
  void OnTargetingCancelled(const battle::RecruitmentTargetingCancelledEvent& /*event*/) { SetTargeting(false); }
  void OnGameStateChanged(const simulation::EventOnGameStateChanged& event);
  void SetTargeting(bool isTargeting);
  void SetAvailability(bool isAvailable);
  std::optional<Vector2> Pointer() const;  // absent while the middle of the screen is aimed at
  bool IsBlocked(const lockstep::Session& game) const;

  Ref<UIButton> _confirmButton;
  Ref<GameObject> _unavailableConfirmButton;  // stands in for it on forbidden ground
  Ref<SkillAim> _aimTemplate;
  Color _validColor{0, 1, 1, 1};
  Color _invalidColor{1, 0, 0, 1};
  float _radius = 0;

  Ref<SkillAim> _aim;
  std::optional<Vector2> _pulledTo;
  std::optional<Vector3> _hitPoint;
  Subscription _action;
  bool _isTargeting = false;
};

}  // namespace game::views
