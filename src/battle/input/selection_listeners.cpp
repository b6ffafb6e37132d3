/*
 * Carries news between the battle and the selection in both directions. One component waits for
 * the session to start, then follows the selection changes on the input's bus and switches the
 * bombers' zone. The other turns the recruiting of a squad into a selection command, which may
 * still refuse it.
 */
#include "battle/input/selection_listeners.h"

#include <algorithm>

#include "battle/input/input_controller.h"
#include "battle/views/pooled_entity_view_updater.h"
#include "battle/views/prohibited_zone.h"
#include "battle/views/squad_view.h"
#include "platform/lockstep_view/session_runner.h"
#include "simulation/combat/death.h"
#include "simulation/squads/delayed_appearing.h"
#include "simulation/squads/events.h"

namespace game::input {
namespace {

using lockstep::SessionRunner;

// The first unit speaks for the whole squad. A null view, a view without squad data and a squad
// without units all count as no bomber, so a selection that still holds a lost squad does no harm
// here.
bool IsBomber(SquadRef view) {
  const auto* const squad = view ? view->Read<simulation::Squad>() : nullptr;
  if (!squad) return false;
  const auto& frame = view->Game()->VerifiedFrame();
  const auto units = frame.Resolve(squad->units);
  return units.Count() > 0 && frame.Has<simulation::SelfExplosive>(units[0]);
}

}  // namespace

void ForbiddedInputListener::OnWake() {
  SessionRunner::Events()->started.Subscribe(this, &ForbiddedInputListener::OnGameStarted);
}

void ForbiddedInputListener::OnGameStarted(lockstep::Session& /*game*/) {
  // One start is enough: staying subscribed would add a second selection handler at the next
  // start.
  SessionRunner::Events()->started.Unsubscribe(this, &ForbiddedInputListener::OnGameStarted);
  InputController::Find()->Subscribe<battle::SquadSelectionChangedEvent>(this,
                                                                         &ForbiddedInputListener::OnSelectionChanged);
}

void ForbiddedInputListener::OnSelectionChanged(const battle::SquadSelectionChangedEvent& event) {
  std::shared_ptr<views::IBomberProhibitedZoneService> zone;
  if (!BattleServices::TryGet(zone)) return;
  // One bomber squad among several is enough to show the zone, and an empty selection hides it.
  if (std::ranges::any_of(event.views, IsBomber))
    zone->ShowByBomber();
  else
    zone->HideByBomber();
}

void SelectFreshUnitRecruit::OnWake() {
  SessionRunner::Events()->Subscribe(this, &SelectFreshUnitRecruit::OnSquadRecruited);
}

void SelectFreshUnitRecruit::OnSquadRecruited(const simulation::EventOnSquadRecruited& event) {
  const auto& game = *event.session;
  // The event comes for every player's recruits, so others are dropped before a view is looked up.
  if (battle::LocalPlayerOf(game) != event.player) return;
  if (game.VerifiedFrame().Has<simulation::DelayedAppearingSquad>(event.squad)) return;
  const auto squad = BattleServices::Get<views::PooledEntityViewUpdater>()->GetView<views::SquadView>(event.squad);
  InputController::Find()->ExecuteCommand(SelectSquadInputCommand{.view = squad, .RecruitedUnitSelection = true});
}

}  // namespace game::input
