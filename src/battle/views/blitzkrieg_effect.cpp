/*
 * Gives a unit an effect object and pulsing meshes while its owner's skill is active. UpdateEffect
 * reads the skill from the frame, spawns or gives back the pooled object, and passes the same
 * state to the ShinySwitcher found by Init, which writes it to the renderers. UnInit takes back
 * both.
 */
#include "battle/views/blitzkrieg_effect.h"

#include "battle/views/skin_applier.h"
#include "battle/views/view_helpers.h"
#include "framework/logging/log_manager.h"
#include "platform/world/mesh_renderer.h"
#include "simulation/skills/general.h"
#include "simulation/skills/skill_lookup.h"

namespace game::views {
namespace {

const LoggerOf<BlitzkriegEffect> s_log;
const PropertyId s_pulsationEffect("_PulsationEffect");

}  // namespace

void ShinySwitcher::OnWake() {
  FillRenderers();
  if (const auto applier = GetComponent<SkinApplierComponent>())
    applier->SkinApplied.Subscribe(this, &ShinySwitcher::OnSkinApplied);
}

void ShinySwitcher::OnSkinApplied(const std::string& /*key*/, Ref<GameObject> /*skin*/) { FillRenderers(); }

// A new skin brings other renderers, so the list is rebuilt and the current state written at once.
// Otherwise a skin applied during the skill would not pulse until the next change of state.
void ShinySwitcher::FillRenderers() {
  _renderers.clear();
  CollectOwn(*GetTransform(), Search::All, _renderers);
  ApplyEffect();
}

void ShinySwitcher::SetActive(bool isActive) {
  // The exchange returns the old state, so repeated calls with the same value write no properties.
  if (std::exchange(_active, isActive) != isActive) ApplyEffect();
}

void ShinySwitcher::ApplyEffect() const {
  for (const auto& renderer : _renderers)
    if (renderer) renderer->Properties.Set(s_pulsationEffect, _active ? 1.0f : 0.0f);
}

void BlitzkriegEffect::Visit(Fields& fields) { fields("_templateContent", _templateContent); }

void BlitzkriegEffect::Init() { _shiny = GetComponentInParent<ShinySwitcher>(); }

void BlitzkriegEffect::UnInit() {
  Despawn(_vfxContent);
  if (_shiny) _shiny->SetActive(false);
}

void BlitzkriegEffect::UpdateEffect(const lockstep::Frame& frame, lockstep::PlayerRef owner, bool isDetected) {
  if (!isDetected) return Despawn(_vfxContent);
  if (!_templateContent) {
    const auto parent = GetTransform()->Parent();
    // The flag is set as it is tested, so a missing template is logged once and not on each
    // update.
    if (!std::exchange(_logSent, true))
      s_log.Error("Template content is null in blitzkrieg effect! {0}/{1}", parent ? parent->Name() : "", Name());
    return;
  }
  const auto isActive = simulation::IsSkillActive(frame, owner, simulation::SkillType::IncreaseSpeedAndPower);
  if (!isActive)
    Despawn(_vfxContent);
  else if (!_vfxContent)
    _vfxContent = Spawn(_templateContent, GetTransform());
  if (_shiny) _shiny->SetActive(isActive);
}

}  // namespace game::views
