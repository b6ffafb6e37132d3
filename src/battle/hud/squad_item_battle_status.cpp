/*
 * Picks one status for a squad from its recent hits, heals and movements, and shows the mark that
 * belongs to it. Each frame of a fought battle derives the status anew, but the result also
 * depends on the previous status and on _needToAttend, which outlast the frame. A change swaps the
 * mark, and a change to Attention is counted in the battle statistics.
 */
#include "battle/hud/squad_item_battle_status.h"

#include "battle/hud/hud_helpers.h"
#include "battle/views/squad_view.h"
#include "platform/core/format.h"
#include "platform/lockstep/transform.h"
#include "platform/tasks/frame_loop.h"
#include "simulation/buffs/buff_data.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/buildings/building.h"
#include "simulation/flow/players.h"
#include "simulation/flow/teams.h"
#include "simulation/squads/squad_data.h"
#include "telemetry/analytics/battle_analytics.h"

namespace game::hud {

void UISquadItemBattleStatus::Visit(Fields& fields) {
  fields("_underAttackSeconds", _underAttackSeconds);
  fields("_underHealSeconds", _underHealSeconds);
  fields("_defaultRadius", _defaultRadius);
}

void UISquadItemBattleStatus::Init(Ref<views::SquadView> squadView) {
  _squadView = squadView;
  _needToAttend = false;
  _previousStatus = SquadStatus::Idle;
  // Called directly, because ChangeStatus ignores a status equal to the previous one and a squad
  // that starts idle would keep the marks of the last squad.
  Show();
}

void UISquadItemBattleStatus::OnFrame() {
  // Nothing changes while game time stands still.
  if (_squadView && GameTime::Delta() > 0 && LocalBattle::FindFought()) ChangeStatus(DeriveStatus());
}

SquadStatus UISquadItemBattleStatus::DeriveStatus() {
  using enum SquadStatus;
  const auto& squad = *_squadView;
  if (squad.IsInCarrier()) return InsideCarrier;

  const auto now = GameTime::Now();
  const bool isHealing = now - squad.LastHealTime() <= _underHealSeconds && squad.IsDamaged();
  if (squad.IsRetreating()) _needToAttend = true;
  // Comes after the retreat and overrides it: healing calls for attention later only if it happens
  // in a buff zone of the own team. For example, a squad healed there shows Healing until 0.5
  // seconds after the last heal, then Attention if it is neither hit nor selected.
  if (isHealing) _needToAttend = IsInAllyBuffZone();

  const bool hasJustAppeared = _previousStatus == DelayedAppearing && !squad.IsDelayedAppearing();
  // New holds itself from frame to frame until the squad is selected.
  if (hasJustAppeared || (_previousStatus == New && !squad.IsSelected())) return New;
  if (squad.IsRetreating()) return Retreating;
  if (isHealing) return Healing;
  if (squad.IsArming() || now - squad.LastHitTime() <= _underAttackSeconds) return UnderAttack;
  if (_needToAttend && !squad.IsSelected()) return Attention;
  return squad.IsDelayedAppearing() ? DelayedAppearing : Idle;
}

bool UISquadItemBattleStatus::IsInAllyBuffZone() const {
  using namespace simulation;
  const auto battle = LocalBattle::Find();
  const auto position = _squadView->GetTransform()->Position();
  for (auto [entity, building, place, owner, zone] :
       battle->frame.Filter<Building, lockstep::Transform3D, PlayerComponent, BuffZone>()) {
    if (!ArePlayersInSameTeam(battle->frame, owner.value, battle->player)) continue;
    const auto* const data = battle->frame.Find(zone.assetConf);
    if (game::Distance(ToVector3(place.position), position) <= (data ? ToFloat(data->radius) : _defaultRadius))
      return true;
  }
  return false;
}

void UISquadItemBattleStatus::ChangeStatus(SquadStatus status) {
  // Stops a lasting status here, so one spell of Attention adds one to missed and not one per
  // frame.
  if (std::exchange(_previousStatus, status) == status) return;
  Show();
  if (status != SquadStatus::Attention) return;
  auto& deck = BattleAnalytics::BattleStats().deck;
  if (const auto card = deck.find(_squadView->Conf()->metaConnector.id); card != deck.end()) ++card->second.missed;
}

void UISquadItemBattleStatus::Show() const {
  // The children must bear the exact names of the enumerators, or no mark is shown for that
  // status.
  const auto name = Format("{0}", _previousStatus);
  for (const auto& mark : GetTransform()->Children())
    mark->GetGameObject()->SetActive(mark->GetGameObject()->Name() == name);
}

}  // namespace game::hud
