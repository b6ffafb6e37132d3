/*
 * Drives the buff markers of a squad from the frame, and holds small helpers that remove or spawn
 * effect objects. UIBuffView works out which effects act on the squad and toggles its markers.
 * Those only store the wanted state, and their OnFrame passes a change on to the animator. Init
 * has to run first, since UpdateWith does nothing before it.
 */
#include "battle/views/buff_markers.h"

#include <algorithm>

#include "battle/views/gameplay_object_view.h"
#include "battle/views/view_helpers.h"
#include "framework/logging/log_manager.h"
#include "platform/input/mouse.h"
#include "platform/input/touches.h"
#include "platform/scene/template.h"
#include "platform/world/camera.h"
#include "platform/world/collider.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/combat/damageable.h"
#include "simulation/squads/squad.h"

namespace game::views {

using namespace simulation;

namespace {

const LoggerOf<MendingView> s_log;

constexpr AnimationId kStart = "Start", kIn = "In", kOut = "Out";

const BuffList* FirstBuffList(const Frame& frame, const Squad& squad) {
  for (const auto unit : frame.Resolve(squad.units))
    if (const auto* const buffs = frame.Get<BuffList>(unit)) return buffs;
  return nullptr;
}

}  // namespace

void DefenceView::Visit(Fields& fields) { fields("_animator", _animator); }

void DefenceView::OnFrame() {
  // Until a squad is set, the short circuit leaves _currentValue alone, so a toggle made earlier
  // still counts as a change afterwards. From then on each change reaches the animator once.
  if (!_squadEntity || std::exchange(_currentValue, _isActive) == _isActive) return;
  if (!_isActive) return _animator->SetTrigger(kOut);
  _animator->SetEnabled(true);
  _animator->Rebind();
}

void MendingView::Visit(Fields& fields) { fields("_animator", _animator); }

void MendingView::Init(EntityRef squad) {
  _squadEntity = squad;
  // Cleared before the early return, so that a failed Init leaves a marker that Toggle cannot
  // switch on.
  _suitsSquad = _isActive = false;
  const auto* const game = RunningGame();
  if (!game) return s_log.Error("The default runner is missing or not running");
  const auto* const state = game->PredictedFrame().Get<Squad>(squad);
  const auto* const data = state ? GetDamageableData(game->PredictedFrame(), state->leader) : nullptr;
  const bool isDead = state && !state->isAlive;  // it stays for a tick, but its leader doesn't
  if (!data && !isDead) s_log.Error("data is null");
  // With a human leader the right side is true, so HealView suits the squad and RepairView
  // doesn't; with a leader of another tag it is the other way round.
  _suitsSquad = _isForHumans == (data && data->colliderTag == ColliderTag::Human);
}

void MendingView::Toggle(bool value) {
  // A false value, an unsuited squad or no running game all end in a null squad, and so in an
  // inactive marker. Damage is read only here, so the marker follows it just as often as Toggle is
  // called.
  const auto* const game = _suitsSquad && value ? RunningGame() : nullptr;
  const auto* const squad = game ? game->PredictedFrame().Get<Squad>(_squadEntity) : nullptr;
  _isActive = squad && squad->IsDamaged();
}

void MendingView::OnFrame() {
  if (_currentValue != _isActive) UpdateStatus();
}

// OnEnable calls this too, even without a change, so that the animator matches _isActive again
// after the object was off.
void MendingView::UpdateStatus() {
  _currentValue = _isActive;
  _animator->Play(kStart);
  // A trigger can stay set until a transition uses it. Without this reset, a quick switch off and
  // on could leave the old one waiting and hide the marker again.
  _animator->ResetTrigger(_isActive ? kOut : kIn);
  _animator->SetTrigger(_isActive ? kIn : kOut);
}

void UIBuffView::Visit(Fields& fields) { fields("Effects", _effects); }

void UIBuffView::Init(EntityRef squad) {
  for (const auto& item : _effects) item.EffectView->Init(squad);
  _isInit = true;
}

void UIBuffView::UpdateWith(const GameplayObjectView& view) const {
  const auto* const squad = _isInit ? view.Read<Squad>() : nullptr;
  if (!squad) return;
  const auto& frame = view.Game()->VerifiedFrame();  // which the squad is from
  const auto* const buffs = FirstBuffList(frame, *squad);
  // Without any buff list each marker is switched off, whereas a missing squad returns above and
  // leaves them as they were.
  for (const auto& item : _effects)
    item.EffectView->Toggle(buffs && (IsEffectApplied(frame, buffs->conditionalBuffs, item.EffectType) ||
                                      IsEffectApplied(frame, buffs->timedBuffs, item.EffectType)));
}

void PropagandaSkillView::Visit(Fields& fields) {
  BattleEntityView::Visit(fields);
  fields("_animator", _animator);
}

void PropagandaSkillView::VisitAnimation(AnimationEvents& events) {
  events("DestroyManually", [this] { DestroyManually(); }, {"End"});
}

void PropagandaBoxView::Visit(Fields& fields) { fields("_parent", _parent); }

void PropagandaBoxView::VisitAnimation(AnimationEvents& events) {
  events("DestroyParent", [this] { DestroyParent(); }, {"End"});
}

void RTSClickSpawn::Visit(Fields& fields) { fields("clickEffects", _clickEffects); }

void RTSClickSpawn::OnEnable() {
  _presses = Mouse::Presses().Subscribe([this](PointerButton button) { Spawn(static_cast<std::size_t>(button)); });
}

void RTSClickSpawn::Spawn(std::size_t button) const {
  constexpr std::size_t kWithoutEffect = 3;
  // The list skips button 3, so higher buttons move down by one: 2 uses entry 2, 3 uses none and 4
  // uses entry 3.
  const auto effect = button > kWithoutEffect ? button - 1 : button;
  const auto camera = Camera::Main();
  if (!camera || button == kWithoutEffect || effect >= _clickEffects.size() || !_clickEffects[effect]) return;
  // A press on the interface must not also set off an effect in the scene behind it.
  if (Touches::IsOverGui(Mouse::Position())) return;
  if (const auto hit = Raycasts::Nearest(camera->ScreenPointToRay(Mouse::Position())))
    Instantiate(_clickEffects[effect])->GetTransform()->SetPosition(hit->point);
}

}  // namespace game::views
