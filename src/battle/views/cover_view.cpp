/*
 * Shows a cover's health, capture glow, selection and collapse. Each tick copies the simulation's
 * Damageable into _damageable, and the health getters answer from that copy, so they keep the last
 * values when the component can't be read. Two paths remove the object, and _isCollapsing decides
 * between them: after a destroyed event Collapse plays the effect and deletes it, otherwise the
 * end of the entity deletes it at once.
 */
#include "battle/views/cover_view.h"

#include "battle/contracts/battle_hud.h"
#include "battle/effects/vfx.h"
#include "battle/views/game_appearance.h"
#include "battle/views/pooled_entity_view_updater.h"
#include "battle/views/render_detected_view.h"
#include "battle/views/select_view.h"
#include "battle/views/view_helpers.h"
#include "framework/scene/scene_extensions.h"
#include "platform/tasks/frame_loop.h"
#include "services/audio/entity_audio.h"
#include "simulation/covers/cover.h"

namespace game::views {

using namespace simulation;

namespace {

const PropertyId s_verticalGradient("_VerticalGradient");

// Shared by all covers, so that selecting one can deselect another.
Ref<CoverView> s_selectedCover;

}  // namespace

void CoverView::Visit(Fields& fields) {
  GameplayObjectView::Visit(fields);
  fields("deathVfx", _deathVfx);
  fields("_copyRotations", _copyRotations);
  fields("_audio", _audio);
}

void CoverView::OnEntityRefInstantiated(Session& game) {
  GameplayObjectView::OnEntityRefInstantiated(game);
  _events.On<&CoverView::OnOwnerChanged>(Entity());
  _events.On<&CoverView::OnCoverDestroyed>(Entity());
  // Fills the copy now, so that the health is right before the first tick.
  if (const auto* const damageable = Read<Damageable>()) _damageable = *damageable;
  if (const auto detected = GetComponent<RenderDetectedView>()) detected->Init(this);
  FindOrAddComponent(this, _selectView)->Initialize();
  const auto* const cover = Read<Cover>();
  if (const auto hud = battle::IBattleHud::Find(); hud && cover && cover->squadCapacity > 0)
    hud->AddCoverPlate(game, *this);
}

void CoverView::OnEntityRefDestroyed(Session& /*game*/) {
  _selectView->Uninitialize();
  _captureGlow.Release();
  // A running Collapse deletes the object itself; doing it here would cut its effect short.
  if (!_isCollapsing) Destroy(GetGameObject());
  if (const auto hud = battle::IBattleHud::Find()) hud->RemoveCoverPlate(*this);
}

void CoverView::OnBattleStateTick(Session& /*game*/, const Frame& /*frame*/) {
  if (const auto* const damageable = Read<Damageable>()) _damageable = *damageable;
}

float CoverView::GetHealthPercentage() const { return Ratio(_damageable.health, MaxHealth(_damageable)); }

std::string CoverView::GetHealthStringValue() const {
  return MaxHealth(_damageable) == 0 ? "0" : HealthText(_damageable.health, MaxHealth(_damageable));
}

bool CoverView::HidesEnemies() const {
  const auto* const cover = Read<Cover>();
  if (!cover) return false;
  const auto squads = Game()->VerifiedFrame().Resolve(cover->squad);
  if (squads.Count() == 0) return false;
  // Only the first squad is looked up. Without a view for it the answer is false.
  const auto squad = Updater()->GetView<GameplayObjectView>(squads[0]);
  return squad && squad->GetOwnerType() == battle::OwnerType::Enemy && !squad->IsVisibleOnMap();
}

bool CoverView::TrySelect(bool /*freshSelection*/) {
  // The old cover is deselected before the new one is shown. If both are the same, its circle is
  // hidden and then shown again; the other order would leave it hidden.
  if (const auto previous = std::exchange(s_selectedCover, this)) previous->TryDeselect();
  if (_selectView) _selectView->ShowSelection();
  return true;
}

bool CoverView::TryDeselect() {
  if (_selectView) _selectView->Deselect();
  return true;
}

// The enemy moves into a house in the fog unseen.
void CoverView::OnOwnerChanged(const EventOnCoverOwnerChanged& event) {
  // During a pause the player number stays as it was; ForceUpdatePlayerNumber can bring it up to
  // date.
  if (Game()->IsPaused()) return;
  UpdatePlayerNumber();
  // A cover that has lost its owner gets its number updated, but no glow.
  if (!event.playerRef) return;
  const auto owner = battle::GetOwnerType(*Game(), event.playerRef);
  if (IsOwnTeam(owner) || ReadDetected(true))
    _captureGlow.Play(GameAppearance::GetBattleVFXTemplates(owner).CaptureBuildingTemplate, GetTransform());
}

void CoverView::OnCoverDestroyed(const EventOnCoverDestroyed& /*event*/) {
  // Makes IsAlive false at once, without waiting for a tick.
  _damageable.health = 0;
  // A repeated event finds the flag set and starts no second collapse.
  if (!std::exchange(_isCollapsing, true)) Collapse().Forget();
}

Task<> CoverView::Collapse() {
  if (_audio) _audio->PlayDeath();
  const auto effect =
      SpawnAt(_deathVfx, GetTransform()->Position(), _copyRotations ? GetTransform()->Rotation() : Quaternion());
  if (effect && co_await effect->WaitForExtremum(DestroyToken())) co_return;
  // The effect may end before the entity does, and OnEntityRefDestroyed still needs the components
  // of this object.
  co_await WaitUntil([this] { return !Game(); }, DestroyToken());
  Destroy(GetGameObject());
}

void CoverSelectionAnimation::Visit(Fields& fields) {
  fields("_speed", _speed);
  fields("_material", _material);
}

void CoverSelectionAnimation::OnFrame() {
  if (!_material) return;
  const auto offset = _material->TextureOffset(s_verticalGradient).y + GameTime::Delta() * _speed;
  // At speed 3 and 60 frames a second a step is 0.05, so 0.98 becomes 1.03 and wraps to 0.03.
  SetOffset(offset > 1 ? offset - 1 : offset);
}

void CoverSelectionAnimation::SetOffset(float offset) {
  if (_material) _material->SetTextureOffset(s_verticalGradient, {0, offset});
}

}  // namespace game::views
