/*
 * Sizes a healing glow to its target and dims its particles before the pool gets it back. Release
 * only starts the fade, and the fade calls the base Release when it is done. The state lets one
 * release through for each activation, and the hand-out count tells a running fade that the glow
 * has been activated again.
 */
#include "battle/effects/heal_vfx.h"

#include <algorithm>

#include "platform/scene/space_math.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/particle_system.h"

namespace game::effects {
namespace {

// SetScale takes the first match, so a repeated key would leave the later entry without effect.
template <class Item, class Key>
void RequireUnique(const std::vector<Item>& items, Key Item::* key) {
  for (const auto& item : items)
    if (std::ranges::count(items, item.*key, key) > 1) throw DuplicateKeyException("A heal scale is listed twice.");
}

}  // namespace

void HealVfxUnitTypeItem::Visit(Fields& fields) {
  fields("_unitType", _unitType);
  fields("_scale", _scale);
}

void HealVfxItem::Visit(Fields& fields) {
  fields("_id", _id);
  fields("_scale", _scale);
}

// When neither the id nor the type is listed, the glow keeps the scale it already had.
void HealVFX::SetScale(simulation::UnitType type, std::string_view id) {
  const auto byId = std::ranges::find(_scalesById, id, &HealVfxItem::_id);
  if (!id.empty() && byId != _scalesById.end()) return Scale(byId->_scale);
  const auto byType = std::ranges::find(_scalesByUnitType, type, &HealVfxUnitTypeItem::_unitType);
  if (byType != _scalesByUnitType.end()) Scale(byType->_scale);
}

void HealVFX::Init() {
  RequireUnique(_scalesByUnitType, &HealVfxUnitTypeItem::_unitType);
  RequireUnique(_scalesById, &HealVfxItem::_id);
}

void HealVFX::Activate() {
  AutoReleasePlayablePoolVFX::Activate();
  _state = State::Shown;
  ++_handOuts;
}

void HealVFX::Release() {
  if (_state != State::Shown) return;
  // Changed before the event is raised, so a listener that calls Release again is turned away
  // above.
  _state = State::Fading;
  IsEnding.Raise();
  Fade().Forget();
}

void HealVFX::Visit(Fields& fields) {
  AutoReleasePlayablePoolVFX::Visit(fields);
  fields("_scalesByUnitType", _scalesByUnitType);
  fields("_scalesById", _scalesById);
  fields("_buildScale", _buildScale);
  fields("_fadeDelay", _fadeDelay);
}

void HealVFX::Scale(const Vector3& scale) {
  for (const auto& system : _particleSystems) system->GetTransform()->SetLocalScale(scale);
}

Task<> HealVFX::Fade() {
  const auto token = DestroyToken();
  const auto handOut = _handOuts;
  _fadeColors.assign(_particleSystems.size(), std::nullopt);
  // A delay of zero skips the loop, and with it the division, and releases at once.
  for (float elapsed = 0; elapsed < _fadeDelay;) {
    for (std::size_t i = 0; i < _particleSystems.size(); ++i) {
      const auto particles = _particleSystems[i]->Particles();
      if (particles.empty()) continue;
      // Kept from the first frame with particles, because the alpha must be worked out from the
      // undimmed colour. An alpha of 200 is 100 halfway through; scaling the current value each
      // frame would fade much faster.
      if (!_fadeColors[i]) _fadeColors[i] = particles.front().startColor;
      auto color = *_fadeColors[i];
      color.a = static_cast<std::uint8_t>(static_cast<float>(color.a) * (1 - Clamp01(elapsed / _fadeDelay)));
      for (auto& particle : particles) particle.startColor = color;
    }
    elapsed += GameTime::Delta();
    co_await NextFrame(token);
    if (handOut != _handOuts) co_return;  // given back meanwhile, it shines for another now
  }
  // The base version is named because the override returns at once while the state is Fading.
  AutoReleasePlayablePoolVFX::Release();
}

}  // namespace game::effects
