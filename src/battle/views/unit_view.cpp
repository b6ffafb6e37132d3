/*
 * Shows one unit of the simulation: its state, selection, range rings, weapons, skin, healing glow
 * and death. When the entity appears the view reads its state, subscribes to unit and squad events
 * and sets up its parts; each battle tick then refreshes the copied state and passes visibility on
 * to those parts. Events handle what can't wait for the tick, such as damage, cover and death. The
 * squad view is looked up through the updater when needed and decides whether the unit is
 * selected. A skin may arrive late and replaces the model and the weapon slots together, so both
 * are reached through Model and WeaponSlotsHolder.
 */
#include "battle/views/unit_view.h"

#include <algorithm>

#include "battle/contracts/battle_hud.h"
#include "battle/contracts/battle_input.h"
#include "battle/contracts/battle_objects_container.h"
#include "battle/contracts/battle_profile_holder.h"
#include "battle/effects/heal_vfx.h"
#include "battle/sound/voice_manager.h"
#include "battle/views/blitzkrieg_effect.h"
#include "battle/views/buff_display.h"
#include "battle/views/death_effect.h"
#include "battle/views/game_appearance.h"
#include "battle/views/pooled_entity_view_updater.h"
#include "battle/views/render_detected_view.h"
#include "battle/views/select_view.h"
#include "battle/views/skin_applier.h"
#include "battle/views/skin_material_applier.h"
#include "battle/views/squad_view.h"
#include "battle/views/unit_fire_range.h"
#include "battle/views/view_helpers.h"
#include "battle/views/weapon_view.h"
#include "framework/locators/find_service.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/scene_extensions.h"
#include "framework/scene/view_extensions.h"
#include "platform/world/collider.h"
#include "platform/world/mesh_renderer.h"
#include "services/audio/entity_audio.h"
#include "simulation/buffs/buff_data.h"
#include "simulation/combat/detection.h"
#include "simulation/covers/cover.h"
#include "simulation/covers/repairer.h"
#include "simulation/covers/unit_deployment.h"
#include "simulation/model/runtime_player.h"
#include "simulation/skills/general.h"
#include "simulation/skills/skill_data.h"
#include "simulation/squads/squad_data.h"
#include "simulation/squads/squad_evaluation.h"
#include "simulation/squads/unit.h"
#include "simulation/weapons/damager.h"

namespace game::views {

using namespace simulation;

namespace {

const LoggerOf<UnitView> s_log;

}  // namespace

void UnitSkin::Visit(Fields& fields) {
  fields("_model", _model);
  fields("weaponSlots", _weaponSlotsHolder);
}

void UnitView::Visit(Fields& fields) {
  GameplayObjectView::Visit(fields);
  fields("model", _model);
  fields("weaponSlots", _weaponSlotsHolder);
  fields("_voicePackage", _voicePackage);
  fields("_deathAudio", _deathAudio);
  fields("_unitFireRange", _unitFireRange);
  fields("_skillRange", _skillRange);
  fields("_blitzkriegEffect", _blitzkriegEffect);
  fields("_buffDisplay", _buffDisplay);
}

void UnitView::OnWake() {
  GameplayObjectView::OnWake();
  _selectView = GetComponent<SelectView>();
  _renderDetectedView = FindOrAddComponent<RenderDetectedView>(this);
  _skinApplier = GetComponent<SkinApplierComponent>();
  // The material applier is looked up only when there is no applier that swaps models, so a unit
  // uses one of the two at most.
  if (_skinApplier)
    _skinApplier->SkinApplied.Subscribe(this, &UnitView::SkinAppliedHandler);
  else
    _skinMaterialApplier = GetComponent<SkinMaterialApplierComponent>();
  // Keeps the first box that has both the unit tag and the interactive layer; ReadHiddenByCover
  // switches it on and off.
  for (const auto& collider : GetComponentsInChildren<BoxCollider>()) {
    const auto object = collider->GetGameObject();
    if (!_tapCollider && object->Tag == TagName::Unit.Value && object->Layer == Layers::kInteractive)
      _tapCollider = collider;
  }
}

// The view may have served another unit before, so the flags are set anew here. The order matters:
// Listen needs the squad reference and the repairer flag, TrySelect needs what ReadState found out
// about a delayed arrival, and RequestSkin follows InitializeWeapons because SkinAppliedHandler
// begins by unsetting the weapons of the present look.
void UnitView::OnEntityRefInstantiated(Session& game) {
  GameplayObjectView::OnEntityRefInstantiated(game);
  const auto& frame = game.VerifiedFrame();
  const auto* const unit = Read<Unit>();
  _squadRef = unit ? unit->squad : EntityRef();
  _isDead = false;
  _wasHealed = false;
  _isRepairer = Read<Repairer>() != nullptr;
  _isDetected = ReadHighlighted() || ReadDetected(false);
  ReadState();
  ReadHiddenByCover(frame);
  Listen(frame);

  if (const auto hud = battle::IBattleHud::Find()) hud->AddDamageInfo(game, *this);
  InitializeRings(frame);
  if (_blitzkriegEffect) _blitzkriegEffect->Init();
  if (_buffDisplay) _buffDisplay->Init(Entity());
  InitializeWeapons();
  RefreshRenderers();
  _renderDetectedView->Init(this);
  if (_selectView && IsOwnedByPlayer()) _selectView->Initialize();
  // A unit that appears in a squad already selected joins the selection at once.
  if (const auto squad = TryGetSquad(); squad && squad->IsSelected()) TrySelect(false);
  RequestSkin();
  if (const auto objects = FindService<battle::BattleObjectsContainer>()) objects->RegisterUnitView(this);
}

// Cover and skill events are raised for the squad, the rest for the unit itself. Repair and skill
// handlers are added only if the unit is a repairer or the squad has a skill at this moment.
void UnitView::Listen(const Frame& frame) {
  const auto unit = Entity();
  _events.On<&UnitView::OnDamageSim>(unit);
  _events.On<&UnitView::OnHealSim>(unit);
  _events.On<&UnitView::OnDeathSim>(unit);
  _events.On<&UnitView::OnDisbandSim>(unit);
  _events.On<&UnitView::OnUnitSelfExploded>(unit);
  _events.On<&UnitView::OnWeaponsChanged>(unit);
  _events.On<&UnitView::OnSquadCoverIn>(_squadRef);
  _events.On<&UnitView::OnSquadCoverOut>(_squadRef);
  if (_isRepairer) {
    _events.On<&UnitView::OnRepairing>(unit);
    _events.On<&UnitView::OnRepairFinish>(unit);
  }
  if (frame.Has<SquadSkillApplier>(_squadRef)) {
    _events.On<&UnitView::OnSkillCastStarted>(_squadRef);
    _events.On<&UnitView::OnSkillCastFinished>(_squadRef);
  }
}

// Undoes the set-up part by part. A unit that died keeps its view for as long as the corpse plays;
// one that went in another way goes back to the pool without that delay.
void UnitView::OnEntityRefDestroyed(Session& /*game*/) {
  if (const auto squad = TryGetSquad()) squad->OnUnitGone();
  TryDeselect();
  if (_selectView) _selectView->Uninitialize();
  _renderDetectedView->Release();
  DeinitializeWeapons();
  if (_unitFireRange) _unitFireRange->SetActive(false);
  if (_skillRange) _skillRange->SetActive(false);
  if (_blitzkriegEffect) _blitzkriegEffect->UnInit();
  if (_buffDisplay) _buffDisplay->UnInit();
  if (_skinMaterialApplier) _skinMaterialApplier->RemoveSkin();
  _healGlow.Release();
  BackToPoolAfter(_isDead ? Corpse::kSeconds : 0).Forget();
  if (const auto hud = battle::IBattleHud::Find()) hud->RemoveDamageInfo(*this);
  if (const auto objects = FindService<battle::BattleObjectsContainer>()) objects->UnRegisterUnitView(this);
}

// Movement comes from the predicted frame. If the movement, health or unit component is missing,
// its last copy stays in use, while the deployment and arrival flags fall back to false.
void UnitView::ReadState() {
  if (const auto* const movable = Game()->PredictedFrame().Get<simulation::Movable>(Entity())) _movable = *movable;
  if (const auto* const damageable = Read<Damageable>()) _damageable = *damageable;
  if (const auto* const unit = Read<Unit>()) _isRetreat = unit->state == UnitState::Retreat;
  const auto* const deployment = Read<UnitDeployment>();
  _isDeployedOrDeploying = deployment && (deployment->deployed || deployment->isDeploying);
  const auto* const arrival = Read<DelayedAppearingUnit>();
  _isDelayedAppearing = arrival != nullptr;
  _delayedAppearingState = arrival ? arrival->state : DelayedAppearingState::Landing;
}

// A unit in any cover can't be tapped, but it counts as hidden only if that cover hides its units.
// This runs when the unit appears and on the squad's cover events, not on each tick.
void UnitView::ReadHiddenByCover(const Frame& frame) {
  const auto* const coverable = frame.Get<Coverable>(_squadRef);
  const auto* const cover = coverable && coverable->isInCover ? frame.Get<Cover>(coverable->cover) : nullptr;
  _isHiddenByCover = cover && cover->hideUnits;
  SetVisible(_tapCollider, !cover);
}

void UnitView::OnBattleStateTick(Session& /*game*/, const Frame& frame) {
  _isDetected = ReadHighlighted() || ReadDetected(false);
  // A dead unit still has its detection updated, but nothing below may touch its frozen look.
  if (_isDead) return;
  ReadState();
  // The flag is cleared as it is read, so several heals before one tick lead to a single ShowHeal.
  if (std::exchange(_wasHealed, false)) ShowHeal(frame);
  // The unit follows its squad's selection. TrySelect refuses a unit that is still arriving, so
  // the two go on differing and it is tried again each tick until the arrival is over.
  if (const auto squad = TryGetSquad(); squad && squad->IsSelected() != _isSelected)
    _isSelected ? TryDeselect() : TrySelect(false);
  const auto isVisible = IsVisibleOnMap();
  if (_blitzkriegEffect) _blitzkriegEffect->UpdateEffect(frame, GetPlayerNumber(), isVisible);
  if (_buffDisplay) _buffDisplay->Process(frame, isVisible);
  UpdateRadiusVisibility(frame);
  UpdateInternal(frame, IsDrawn());
  // OnHeal starts the glow but isn't called once healing stops, so the end of it has to be noticed
  // here.
  if (_healGlow.IsShown() && (!isVisible || IsInCover(frame) || !IsBeingHealed())) _healGlow.Release();
  if (_selectView) {
    // This hides only the mark: a unit in a hiding cover stays selected.
    _selectView->SetSelectionVisibility(!_isDelayedAppearing && !_isHiddenByCover);
    if (!isVisible) _selectView->UninitializeAttackMark();
  }
  if (_skinApplier) _skinApplier->SetVisibility(isVisible);
  if (_skinMaterialApplier) _skinMaterialApplier->SetVisibility(isVisible);
}

bool UnitView::IsDrawn() const { return _renderDetectedView->IsVisible(); }

bool UnitView::IsInCover(const Frame& frame) const {
  const auto* const unit = Read<Unit>();
  return unit && simulation::IsInCover(frame, *unit);
}

bool UnitView::IsBeingHealed() const { return HealGlow::IsHealing(Game()->VerifiedFrame(), Entity()); }

// Looked up on each call and null when there is no updater or no view of the squad, so callers
// have to check.
Ref<SquadView> UnitView::TryGetSquad() const { return Updater() ? Updater()->GetView<SquadView>(_squadRef) : nullptr; }

UnitType UnitView::UnitType() const {
  const auto* const squad = Game() ? Game()->VerifiedFrame().Get<Squad>(_squadRef) : nullptr;
  const auto* const data = squad ? Game()->VerifiedFrame().Find(squad->assetConf) : nullptr;
  return data ? data->UnitType : UnitType::NoType;
}

Ref<GameObject> UnitView::Model() const { return _currentSkin ? _currentSkin->Model() : _model; }

// Follows the same choice as Model: the skin's slots once one is applied, and before that the
// view's own.
const UnitWeaponSlotHolder& UnitView::WeaponSlotsHolder() const {
  return _currentSkin ? _currentSkin->WeaponSlotsHolder() : _weaponSlotsHolder;
}

float UnitView::GetHealthPercentage() const { return Ratio(_damageable.health, MaxHealth(_damageable)); }

std::string UnitView::GetHealthStringValue() const { return HealthText(_damageable.health, MaxHealth(_damageable)); }

// Its state alone doesn't tell: who meets an enemy on his way fights in no state of his own.
bool UnitView::IsArming() const {
  const auto* const unit = Read<Unit>();
  if (_isDead || !unit) return false;
  const auto& frame = Game()->VerifiedFrame();
  const auto* const damager = Read<Damager>();
  const auto* const weapon = damager ? frame.Get<Weapon>(damager->mainWeaponEntity) : nullptr;
  // A weapon is in use if its target is a valid entity or its aim point differs from the default
  // zero vector, which counts as no point at all.
  return unit->state == UnitState::Attack ||
         (weapon && (frame.IsValid(weapon->target) || weapon->aimPoint != FPVector3()));
}

// One reloading weapon is enough, whether it is the main one or not. Entries without a weapon
// component are passed over.
bool UnitView::IsShadowReloading() const {
  const auto* const damager = Read<Damager>();
  if (_isDead || !damager) return false;
  const auto& frame = Game()->VerifiedFrame();
  return std::ranges::any_of(frame.Resolve(damager->weapons), [&](EntityRef entity) {
    const auto* const weapon = frame.Get<Weapon>(entity);
    return weapon && weapon->data.shadowReloading;
  });
}

// The flag is set even without a select view, because the range rings and the comparison with the
// squad depend on it.
bool UnitView::TrySelect(bool /*freshSelection*/) {
  if (!IsAlive() || _isDelayedAppearing) return false;
  _isSelected = true;
  if (_selectView) _selectView->Select();
  return true;
}

// Unlike TrySelect this doesn't ask whether the unit is alive, so a dead one can still be
// deselected; it only needs a game.
bool UnitView::TryDeselect() {
  if (!Game()) return false;
  _isSelected = false;
  if (_selectView) _selectView->Deselect();
  return true;
}

// Speaks only for the player's own living units. The death cry goes to VoiceManager directly from
// OnDeathSim and so isn't bound by this.
bool UnitView::PlayVoice(sound::Voice voice) const {
  return IsOwnedByPlayer() && IsAlive() && sound::VoiceManager::PlayVoice(_voicePackage, voice);
}

// The skill radius is read once for each appearance and is 0 without a skill, whereas the fire or
// heal range is read again while its ring is shown.
void UnitView::InitializeRings(const Frame& frame) {
  const auto* const applier = frame.Get<SquadSkillApplier>(_squadRef);
  const auto* const skill = applier ? frame.Find(applier->skillDataRef) : nullptr;
  if (_skillRange) _skillRange->UpdateSettings(skill ? ToFloat(skill->Zone.Circle.radius) : 0, UnitRangeType::Skill);
  UpdateRadiusVisibility(frame);
}

// A healing zone with a positive radius goes before the weapon, so a healer that is also armed
// shows its healing range. The zone's radius only decides this; the ring gets what GetHealRange
// returns for the entity.
void UnitView::UpdateRange(const Frame& frame) {
  if (!_unitFireRange) return;
  if (const auto* const zone = FindHealZone(frame, Entity()); zone && zone->radius > 0)
    _unitFireRange->UpdateSettings(ToFloat(zone->GetHealRange(frame, Entity())), UnitRangeType::Heal);
  else
    _unitFireRange->UpdateSettings(GetMainFireRange(frame, Entity()), UnitRangeType::Fire);
}

// Rings appear for the leader alone, and only while its squad is the single one selected and
// belongs to the team, so a squad of five shows one set and two selected squads show none. The
// range is updated before SetActive, because a ring picks its material at the moment it is shown.
void UnitView::UpdateRadiusVisibility(const Frame& frame) {
  const auto* const squad = _isSelected ? frame.Get<Squad>(_squadRef) : nullptr;
  auto isShown = squad && squad->leader == Entity() && IsOwnedByTeam();
  if (isShown) {
    const auto input = FindService<battle::IBattleInput>();
    isShown = input && input->SelectedSquads().size() == 1 && input->SelectedSquads().front() == TryGetSquad();
  }
  if (isShown) UpdateRange(frame);  // covers and skills change it
  for (const auto& ring : {_unitFireRange, _skillRange})
    if (ring) ring->SetActive(isShown && ring->HasRadius());
}

// Pairs slots and weapons by index up to the shorter list: with 3 slots and 2 weapons, slots 0 and
// 1 are set and slot 2 isn't touched. An empty slot is logged and the rest go on.
void UnitView::InitializeWeapons() {
  const auto* const damager = Read<Damager>();
  if (!damager) return;
  const auto weapons = Game()->VerifiedFrame().Resolve(damager->weapons);
  const auto& slots = WeaponSlotsHolder();
  for (int i = 0; i < std::ssize(slots) && i < weapons.Count(); ++i) {
    if (const auto view = slots[static_cast<std::size_t>(i)])
      view->Set(*Game(), weapons[i]);
    else
      s_log.Error("Unit {0} has no weapon view on slot {1}. Turrets count: {2}. View model name {3}", Name(), i,
                  weapons.Count(), Model() ? Model()->Name() : "");
  }
}

void UnitView::DeinitializeWeapons() {
  const auto& slots = WeaponSlotsHolder();
  for (std::size_t i = 0; i < slots.size(); ++i) {
    if (slots[i])
      slots[i]->UnSet();
    else
      s_log.Error("Unit {0} has no weapon view on slot {1}. View model name {2}", Name(), i,
                  Model() ? Model()->Name() : "");
  }
}

// The list is built from scratch because a skin brings renderers of its own, and these need the
// owner's colour too.
void UnitView::RefreshRenderers() {
  _renderers.clear();
  CollectOwn(*GetTransform(), Search::All, _renderers);
  const auto color = GameAppearance::GetOwnerColor(GetOwnerType());
  for (const auto& renderer : _renderers) renderer->Properties.Set(properties::kColor, color);
}

// An owner who can't be resolved is passed as index -1. The call doesn't wait: a model skin
// reports back through SkinAppliedHandler.
void UnitView::RequestSkin() {
  const auto participants = FindService<battle::BattleProfileHolder>();
  const auto* const owner = Game()->VerifiedFrame().PlayerData<RuntimePlayer>(GetPlayerNumber());
  const auto& key =
      Updater()->GetCardSkinId(participants && owner ? participants->IndexOf(owner->id) : -1, AssetGuid());
  if (_skinApplier)
    _skinApplier->ApplySkin(key, IsOwnedByTeam()).Forget();
  else if (_skinMaterialApplier)
    _skinMaterialApplier->ApplyMaterial(key).Forget();
}

// A skin may arrive after the unit has died or gone, and must not show it in the fog meanwhile.
void UnitView::SkinAppliedHandler(const std::string& /*key*/, Ref<GameObject> skin) {
  // The old weapon views must be unset before _currentSkin changes, since WeaponSlotsHolder gives
  // the new slots from then on. InitializeWeapons then fills those, and SkinChanged comes last so
  // that listeners find the finished look.
  DeinitializeWeapons();
  _currentSkin = skin->GetComponent<UnitSkin>();
  RefreshRenderers();
  _renderDetectedView->HandleSkinChanged();
  InitializeWeapons();
  ApplySkin(_currentSkin);
  SkinChanged.Raise();
}

// State is read again at once, so that the health isn't a tick old when the squad is told. Damage
// is rounded down: 14.7 becomes 14, and 0.9 becomes 0, for which OnDamage doesn't report an
// attack.
void UnitView::OnDamageSim(const EventOnDamage& event) {
  ReadState();
  if (const auto squad = TryGetSquad()) squad->OnUnitHit();
  OnDamage(static_cast<int>(std::floor(ToFloat(event.customHit.finalDamage))));
}

void UnitView::OnDamage(int damage) {
  if (const auto squad = TryGetSquad(); squad && damage > 0) squad->TellOfAttack(*this);
}

// The squad hears of the heal even in cover; only the glow is left out there.
void UnitView::ShowHeal(const Frame& frame) {
  if (const auto squad = TryGetSquad()) squad->OnUnitHealed();
  if (!IsInCover(frame)) OnHeal();
}

// A glow already running isn't restarted by further heals. The squad and its data are checked
// before attaching because the effect's scale depends on them.
void UnitView::OnHeal() {
  if (_damageable.health >= MaxHealth(_damageable) || !IsVisibleOnMap()) return _healGlow.Release();
  if (_healGlow.IsShown()) return;
  const auto squad = TryGetSquad();
  if (!squad) return s_log.Error("{0}.{1} squadView is null.", "UnitView", "OnHeal");
  if (!squad->Conf()) return s_log.Error("{0}.{1} squadView.conf is null.", "UnitView", "OnHeal");
  const auto effect = _healGlow.Attach(GetTransform());
  if (!effect) return s_log.Error("{0}.{1} _healVfx is null. It comes from CreateByType.", "UnitView", "OnHeal");
  effect->SetScale(UnitType(), squad->Conf()->metaConnector.id);
  effect->Play();
}

// Both cover events read the state afresh from the verified frame instead of taking it from the
// event.
void UnitView::OnSquadCoverIn(const EventOnSquadCoverIn& /*event*/) { ReadHiddenByCover(Game()->VerifiedFrame()); }

void UnitView::OnSquadCoverOut(const EventOnSquadCoverOut& /*event*/) { ReadHiddenByCover(Game()->VerifiedFrame()); }

void UnitView::OnWeaponsChanged(const EventOnDamagerWeaponsChanged& /*event*/) { InitializeWeapons(); }

void UnitView::OnUnitSelfExploded(const EventSelfExploded& event) { ShowSelfExplosion(Game()->VerifiedFrame(), event); }

// Death is shown for every unit, but heard only if the unit was detected at the last update.
void UnitView::OnDeathSim(const EventOnUnitDeath& event) {
  Die(event.damageType, ToVector3(event.damageSourcePosition));
  if (!_isDetected) return;
  sound::VoiceManager::PlayVoice(_voicePackage, sound::Voice::Death, GetTransform());
  if (_deathAudio) _deathAudio->PlayDeath();
}

// A disbanded unit has no source of damage, so a plain type and a zero position are passed, and
// neither voice nor death audio is played here.
void UnitView::OnDisbandSim(const EventOnUnitDisband& /*event*/) { Die(DamageType::Bullet, {}); }

// Runs once for each appearance: if a disband and a death both arrive, the second changes nothing.
// Setting _isDead also stops most of the tick's work and makes OnEntityRefDestroyed wait for the
// corpse.
void UnitView::Die(DamageType damageType, const Vector3& damageSourcePosition) {
  if (std::exchange(_isDead, true)) return;
  StayWhereSeen();
  if (Model()) Corpse::Play(GetTransform()).Forget();
  DeathFX(damageType, damageSourcePosition);
  _healGlow.Release();
}

}  // namespace game::views
