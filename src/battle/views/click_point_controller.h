// Answers an order with a mark on the ground where it was given. There is one mark at a time.
#pragma once

#include "battle/contracts/input_events.h"
#include "platform/scene/game_object.h"
#include "simulation/squads/events.h"

namespace game::effects {
class PlayableParticlesVFX;
}

namespace game::views {

class ClickPointController final : public Component {
 public:
  void CreateAreaAttackClickPointVFX(const Vector3& point) { CreateClickPointVFX(_areaAttackVFX, point); }
  // With attackAllowed false it shows _doubleClickVFX, the same mark as for a squad that was
  // recruited and moved.
  void CreateMoveClickPointVFX(const Vector3& point, bool attackAllowed);
  void ReleaseLastPoint();

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void OnGameStarted(lockstep::Session& game);
  void OnAttacked(const battle::AttackedEvent& event);
  void OnMoved(const battle::MoveToEvent& event) { CreateMoveClickPointVFX(event.point, event.attackAllowed); }
  // An order to take cover gets no mark here, but the mark of the order before it must still go.
  void OnCoverTo(const battle::CoverToEvent& /*event*/) { ReleaseLastPoint(); }
  void OnSquadRecruitedAndMoved(const simulation::EventOnSquadRecruitedAndMoved& event);
  void CreateClickPointVFX(Ref<effects::PlayableParticlesVFX> original, const Vector3& position);

  Ref<effects::PlayableParticlesVFX> _moveVFX;
  Ref<effects::PlayableParticlesVFX> _areaAttackVFX;
  Ref<effects::PlayableParticlesVFX> _doubleClickVFX;

  // The mark spawned last, or null. It can outlive its use, because a finished mark leaves this
  // object without clearing the field, so go through ReleaseLastPoint instead of releasing it
  // directly.
  Ref<effects::PlayableParticlesVFX> _lastVFX;
};

}  // namespace game::views
