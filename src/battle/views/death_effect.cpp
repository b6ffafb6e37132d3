/*
 * Shows explosions where the fog is lifted. The component waits for the entity view beside it to
 * be bound, then listens for that entity's death and draws a blast with the radius from the death
 * data. ShowSelfExplosion is the path for self-explosion events, which takes its template from the
 * event's data, and both end in ShowBlast.
 */
#include "battle/views/death_effect.h"

#include "battle/effects/explosion.h"
#include "battle/views/fog_of_war.h"
#include "battle/views/view_helpers.h"
#include "battle/views/view_templates.h"
#include "platform/lockstep_view/entity_view.h"

namespace game::views {
namespace {

void ShowBlast(Ref<effects::Explosion> original, const Vector3& position, lockstep::FP radius) {
  // Only the position counts, so a blast in the fog is dropped whoever caused it.
  if (FoWController::IsRevealed(position)) effects::Explosion::Spawn(original, position, {true, ToFloat(radius)});
}

}  // namespace

void DeathEffectComponent::Visit(Fields& fields) { fields("_explosion", _explosion); }

void DeathEffectComponent::OnWake() {
  const auto view = GetComponent<lockstep::EntityView>();
  // Without an entity view there is nothing to listen to, so the component switches itself off.
  if (!view) return SetEnabled(false);
  view->OnEntityInstantiated.Subscribe(this, &DeathEffectComponent::OnBound);
  view->OnEntityDestroyed.Subscribe(this, &DeathEffectComponent::OnUnbound);
}

void DeathEffectComponent::OnBound(Session& /*game*/) {
  _events.On<&DeathEffectComponent::OnDeathProcessed>(GetComponent<lockstep::EntityView>()->Entity());
}

void DeathEffectComponent::OnDeathProcessed(const simulation::EventOnDeathProcessed& event) {
  if (event.deathType != simulation::DeathType::Explosive) return;
  const auto* const data = event.session->VerifiedFrame().Find(event.deathAssetRef);
  // Data of another kind than ExplosiveDeathData has no radius to offer and shows nothing.
  if (const auto* const blast = lockstep::AssetAs<simulation::ExplosiveDeathData>(data))
    ShowBlast(_explosion, GetTransform()->Position(), blast->radius);
}

void ShowSelfExplosion(const Frame& frame, const simulation::EventSelfExploded& event) {
  const auto* const data = frame.Find(event.explosiveData);
  if (!data || data->Explosion.empty()) return;
  ShowBlast(ViewTemplates::Get<effects::Explosion>(data->Explosion), ToVector3(event.position),
            data->GetDamageRadius(frame, event.unit));
}

}  // namespace game::views
