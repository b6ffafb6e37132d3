/*
 * Copies the package's simulated state into _point and turns it into the available or collected
 * model, the ring's colour and progress, sounds and a HUD plate. Ticks refresh it while it is
 * detected or once it is known to be collected; ShowState acts only on a change. Status events
 * refresh the copy too, but leave the models to the ticks.
 */
#include "battle/views/resource_package_point_view.h"

#include "battle/contracts/battle_hud.h"
#include "battle/views/capture_point_view.h"
#include "battle/views/game_appearance.h"
#include "battle/views/view_helpers.h"
#include "framework/scene/view_extensions.h"
#include "platform/audio/sound.h"
#include "platform/lockstep/physics/physics_system.h"

namespace game::views {

using namespace simulation;
using PackageState = ResourcePackagePointState;

void ResourcePackagePointView::Visit(Fields& fields) {
  BattleEntityView::Visit(fields);
  fields("_progressBarPrototype", _progressBarPrototype);
  fields("_available", _available);
  fields("_collected", _collected);
  fields("_capturingSoundEmitter", _capturingSoundEmitter);
  fields("_capturedSoundEmitter", _capturedSoundEmitter);
  fields("_circleScaleUnit", _circleScaleUnit);
}

void ResourcePackagePointView::OnEntityRefInstantiated(Session& game) {
  _events.On<&ResourcePackagePointView::OnStatusChanged>(Entity());
  _events.On<&ResourcePackagePointView::OnGameStateChanged>();
  // As a child of _available, the ring is hidden along with it.
  _progressBar = Spawn(_progressBarPrototype, _available->GetTransform());
  if (_progressBar) {
    const auto* const trigger = Read<Collider3D>();
    // With the default unit of 2, a trigger of radius 3 gives a scale of 6. Without a trigger the
    // scale is 0 and the ring can't be seen.
    _progressBar->GetTransform()->SetLocalScale(kVectorOne *
                                                (trigger ? _circleScaleUnit * ToFloat(trigger->shape.radius) : 0));
    _progressBar->TurnToLocalPlayer(game);
  }
  UpdateState();
  if (const auto hud = battle::IBattleHud::Find()) hud->AddPlate(game, *this);
}

void ResourcePackagePointView::OnEntityRefDestroyed(Session& /*game*/) {
  // The component may be gone by now, in which case UpdateState falls back on the last state
  // shown.
  UpdateState();
  Despawn(_progressBar);
  if (const auto hud = battle::IBattleHud::Find()) hud->RemovePlate(*this);
}

void ResourcePackagePointView::OnBattleStateTick(Session& /*game*/, const Frame& /*frame*/) {
  if (ReadDetected(true) || _point.state == PackageState::Collected)
    UpdateState();
  else if (_progressBar)
    _progressBar->SetProgress(0);
}

OwnerType ResourcePackagePointView::GetCapturingPlayerType() const {
  const auto isCapturing = Game() && _point.state == PackageState::Capturing;
  return isCapturing ? battle::GetOwnerType(*Game(), _point.capturingPlayer) : OwnerType::None;
}

void ResourcePackagePointView::UpdateState() {
  const auto* const point = Read<ResourcePackagePoint>();
  // A package that vanishes during a capture counts as collected. In other states the cached one
  // is passed back, and ShowState does nothing.
  if (!point) return ShowState(_stateCache == PackageState::Capturing ? PackageState::Collected : _stateCache);
  _point = *point;
  if (_progressBar) {
    _progressBar->SetColor(GameAppearance::GetCaptureRingColor(GetCapturingPlayerType()));
    _progressBar->SetProgress(ToFloat(_point.timer));
  }
  ShowState(_point.state);
}

void ResourcePackagePointView::ShowState(PackageState state) {
  // Stores the new state and compares the old one, so the HUD hears of a collection once and not
  // on each tick.
  if (std::exchange(_stateCache, state) == state) return;
  const auto isCollected = state == PackageState::Collected;
  SetVisible(_available, !isCollected);
  SetVisible(_collected, isCollected);
  if (!isCollected) return;
  Despawn(_progressBar);
  if (const auto hud = battle::IBattleHud::Find()) hud->OnCollected(*this);
}

void ResourcePackagePointView::OnStatusChanged(const EventOnResourcePackagePointStatusChanged& /*event*/) {
  if (const auto* const point = Read<ResourcePackagePoint>()) _point = *point;
  // Captures by other players make no sound here.
  if (_point.capturingPlayer != battle::LocalPlayerOf(*Game())) return;
  if (_capturingSoundEmitter)
    _point.state == PackageState::Capturing ? _capturingSoundEmitter->Play() : _capturingSoundEmitter->Stop();
  if (_capturedSoundEmitter && _point.state == PackageState::Collected) _capturedSoundEmitter->Play();
}

void ResourcePackagePointView::OnGameStateChanged(const EventOnGameStateChanged& event) {
  if (event.gameState == GameState::Battle && _progressBar) _progressBar->TurnToLocalPlayer(*Game());
}

}  // namespace game::views
