/*
 * Shows units that explode: their owner's colour, the circle of their blast, who may see them, and
 * their death. Instantiation sets up the looks and subscribes to the entity's events; after that,
 * the battle tick renews the visibility. MineView has the shared part, to which ExplosiveUnitView
 * adds a death with a corpse, and LandmineUnitView adds its health values.
 */
#include "battle/views/explosive_unit_view.h"

#include "battle/effects/explosion.h"
#include "battle/views/corpse.h"
#include "battle/views/death_effect.h"
#include "battle/views/fog_of_war.h"
#include "battle/views/game_appearance.h"
#include "battle/views/view_helpers.h"
#include "framework/scene/view_extensions.h"
#include "platform/audio/sound.h"
#include "platform/world/mesh_renderer.h"
#include "simulation/squads/unit.h"

namespace game::views {

using namespace simulation;

void MineView::Visit(Fields& fields) {
  GameplayObjectView::Visit(fields);
  fields("_deathVfx", _deathVfx);
  fields("_deathSfx", _deathSfx);
  fields("_radius", _radius);
  fields("_radiusColor", _radiusColor);
  fields("_radiusScale", _radiusScale);
}

void MineView::OnEntityRefInstantiated(Session& game) {
  GameplayObjectView::OnEntityRefInstantiated(game);
  _events.On<&MineView::OnSelfExploded>(Entity());
  // A pooled view comes here again for its next entity, so the renderers found for the last one
  // must go.
  _renderers.clear();
  CollectOwn(*GetTransform(), Search::All, _renderers);
  for (const auto& renderer : _renderers)
    renderer->Properties.Set(properties::kColor, GameAppearance::GetOwnerColor(GetOwnerType()));

  const auto* const explosive = Read<SelfExplosive>();
  if (const auto* const data = explosive ? game.VerifiedFrame().Find(explosive->ExplosiveData) : nullptr;
      data && _radius) {
    // With a scale of 2 and a radius of 3.5 the circle is scaled by 7 along x and z, and keeps a
    // height of 1.
    const auto size = _radiusScale * ToFloat(data->radius);
    _radius->Properties.Set(properties::kBaseColor, _radiusColor);
    _radius->GetTransform()->SetLocalScale({size, 1, size});
    SetVisible(_radius, true);
  }
  SetVisible(this, IsVisibleOnMap());
}

void MineView::OnBattleStateTick(Session& /*game*/, const Frame& /*frame*/) { SetVisible(this, IsVisibleOnMap()); }

// The own team sees its mine at all times, the others only while the squad has a
// SelfExplosionDelay. Without a unit there is no squad to ask, and the view is hidden.
bool MineView::IsVisibleOnMap() const {
  const auto* const unit = Read<Unit>();
  return unit && (IsOwnedByTeam() || Game()->VerifiedFrame().Has<SelfExplosionDelay>(unit->squad));
}

bool MineView::IsAlive() const {
  const auto* const damageable = Read<Damageable>();
  return damageable && simulation::IsAlive(*damageable);
}

void MineView::OnSelfExploded(const EventSelfExploded& event) { ShowSelfExplosion(Game()->VerifiedFrame(), event); }

// The circle is hidden before the fog check, so it goes even when the death itself isn't shown.
// Deaths of the own team show in the fog too.
void MineView::ShowDeath() {
  SetVisible(_radius, false);
  if (!IsOwnedByTeam() && !FoWController::IsRevealed(GetTransform()->Position())) return;
  if (_deathVfx) effects::VFXContainer::SpawnEffect(*_deathVfx, {}, GetTransform()->Position(), {});
  if (!_deathSfx.empty()) Sound::PlayOneShot(_deathSfx, GetTransform()->Position());
}

void ExplosiveUnitView::Visit(Fields& fields) {
  MineView::Visit(fields);
  fields("model", _model);
}

void ExplosiveUnitView::OnEntityRefInstantiated(Session& game) {
  MineView::OnEntityRefInstantiated(game);
  // The view may have died in an earlier use, and Die would then do nothing.
  _isDead = false;
  _events.On<&ExplosiveUnitView::OnDeathSim>(Entity());
  _events.On<&ExplosiveUnitView::OnDisbandSim>(Entity());
}

void ExplosiveUnitView::OnEntityRefDestroyed(Session& /*game*/) {
  // A view that died stays for as long as its corpse; any other goes back with no delay.
  BackToPoolAfter(_isDead ? Corpse::kSeconds : 0).Forget();
}

void ExplosiveUnitView::Die() {
  // Further calls do nothing, so the corpse and the effects play once.
  if (std::exchange(_isDead, true)) return;
  StayWhereSeen();
  if (_model) Corpse::Play(GetTransform()).Forget();
  ShowDeath();
  for (const auto& renderer : _renderers) renderer->Properties.Set(properties::kDamageFactor, 1.0f);
}

void LandmineUnitView::OnEntityRefInstantiated(Session& game) {
  MineView::OnEntityRefInstantiated(game);
  _events.On<&LandmineUnitView::OnDisbandSim>(Entity());
}

// Without a Damageable the share is 0, and the text below is empty.
float LandmineUnitView::GetHealthPercentage() const {
  const auto* const damageable = Read<Damageable>();
  return damageable ? Ratio(damageable->health, MaxHealth(*damageable)) : 0;
}

std::string LandmineUnitView::GetHealthStringValue() const {
  const auto* const damageable = Read<Damageable>();
  return damageable ? HealthText(damageable->health, MaxHealth(*damageable)) : "";
}

}  // namespace game::views
