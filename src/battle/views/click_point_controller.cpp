/*
 * Turns orders from the battle input, and the simulation's report of a squad that was recruited
 * and sent off, into particle marks on the ground. OnWake hooks the session events; the input
 * itself is subscribed to only when a session starts. The handlers end in CreateClickPointVFX or
 * ReleaseLastPoint, which share _lastVFX, so a new mark first gives back the one before it.
 */
#include "battle/views/click_point_controller.h"

#include "battle/contracts/battle_input.h"
#include "battle/contracts/owner_type.h"
#include "battle/effects/vfx.h"
#include "battle/views/view_helpers.h"
#include "framework/locators/find_service.h"
#include "platform/lockstep_view/session_runner.h"

namespace game::views {

void ClickPointController::Visit(Fields& fields) {
  fields("_moveVFX", _moveVFX);
  fields("_areaAttackVFX", _areaAttackVFX);
  fields("_doubleClickVFX", _doubleClickVFX);
}

void ClickPointController::OnWake() {
  lockstep::SessionRunner::Events()->started.Subscribe(this, &ClickPointController::OnGameStarted);
  lockstep::SessionRunner::Events()->Subscribe(this, &ClickPointController::OnSquadRecruitedAndMoved);
}

// The input wakes after the views, when the map is there.
void ClickPointController::OnGameStarted(lockstep::Session& /*game*/) {
  const auto input = FindService<battle::IBattleInput>();
  if (!input) return;
  // Dropping this object's listeners first keeps it at one call per order when a session starts
  // again on the same input.
  input->UnsubscribeListener(this);
  input->Subscribe<battle::AttackedEvent>(this, &ClickPointController::OnAttacked);
  input->Subscribe<battle::MoveToEvent>(this, &ClickPointController::OnMoved);
  input->Subscribe<battle::CoverToEvent>(this, &ClickPointController::OnCoverTo);
}

void ClickPointController::OnAttacked(const battle::AttackedEvent& event) {
  // Clears the old mark even for an attack that isn't of type Area, which gets no mark of its own.
  ReleaseLastPoint();
  if (event.type == battle::AttackType::Area) CreateAreaAttackClickPointVFX(event.point);
}

void ClickPointController::OnSquadRecruitedAndMoved(const simulation::EventOnSquadRecruitedAndMoved& event) {
  // A squad of another player leaves no mark on this client.
  if (event.player == battle::LocalPlayerOf(*event.session))
    CreateClickPointVFX(_doubleClickVFX, ToVector3(event.target));
}

void ClickPointController::CreateMoveClickPointVFX(const Vector3& point, bool attackAllowed) {
  CreateClickPointVFX(attackAllowed ? _moveVFX : _doubleClickVFX, point);
}

void ClickPointController::CreateClickPointVFX(Ref<effects::PlayableParticlesVFX> original, const Vector3& position) {
  ReleaseLastPoint();
  _lastVFX = SpawnAt(original, position);
  // The parent doubles as a sign of ownership, which ReleaseLastPoint checks before it releases
  // anything.
  if (_lastVFX) _lastVFX->GetTransform()->SetParent(GetTransform());
}

// A mark that has ended by itself no longer stands below this object, and may serve another object by now.
void ClickPointController::ReleaseLastPoint() {
  const auto last = std::exchange(_lastVFX, nullptr);
  if (last && last->GetTransform()->Parent() == GetTransform()) last->Release();
}

}  // namespace game::views
