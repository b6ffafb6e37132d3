/*
 * Shows a capture point: its progress ring, its flags, its sounds and the effects of a capture.
 * The tick reads the point's state and passes a fill and an owner to Show, which alone writes them
 * to the ring, the animator and the flags, and skips values already shown. Status, owner and
 * invasion events add what the tick cannot: sounds, the pulse, the capture effect and the battle
 * statistics. FlagHoist closes the chain by reading the animator's progress and raising the cloth
 * to match.
 */
#include "battle/views/capture_point_view.h"

#include <algorithm>

#include "battle/contracts/battle_hud.h"
#include "battle/effects/vfx.h"
#include "battle/views/buff_display.h"
#include "battle/views/game_appearance.h"
#include "battle/views/view_helpers.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "platform/animation/animator.h"
#include "platform/audio/sound.h"
#include "platform/scene/template.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/object_renderer.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/economy/player_state.h"
#include "simulation/flow/teams.h"
#include "simulation/model/runtime_config.h"
#include "telemetry/analytics/battle_analytics.h"

namespace game::views {

using namespace simulation;

namespace {

const LoggerOf<CapturePointView> s_log;

constexpr float kFloatTolerance = 0.01f;
constexpr float kPulseSeconds = 0.5f;

const PropertyId s_power("_power");
const PropertyId s_rotation("_rotation");
const PropertyId s_plainColor("_color");

// Returns a reference into the shared battle statistics, so callers change the totals directly.
auto& StatsOf(bool isStrategyPoint) {
  auto& stats = BattleAnalytics::BattleStats().capturedStat;
  return isStrategyPoint ? stats.strategyPoints : stats.resourcePoints;
}

int CountPoints(const Frame& frame, bool areStrategyPoints) {
  int count = 0;
  // The comparison serves both kinds: a point counts when having the StrategyPoint component
  // agrees with what was asked for.
  for (const auto [entity, point] : frame.Filter<CapturePoint>())
    if (frame.Has<StrategyPoint>(entity) == areStrategyPoints) ++count;
  return count;
}

}  // namespace

void CaptureProgressCircle::CircleRotationByPlayer::Visit(Fields& fields) {
  fields("player", player);
  fields("rotation", rotation);
}

void CaptureProgressCircle::Visit(Fields& fields) {
  fields("_progressBar", _progressBar);
  fields("_circleRotationsByPlayer", _circleRotationsByPlayer);
}

void CaptureProgressCircle::SetProgress(float fill) { _progressBar->Properties.Set(properties::kFill, fill); }
void CaptureProgressCircle::SetPower(float power) { _progressBar->Properties.Set(s_power, power); }
void CaptureProgressCircle::SetColor(const Color& color) {
  _progressBar->Properties.Set(properties::kBaseColor, color);
}

void CaptureProgressCircle::SetPlayer(int teamIndex) {
  const auto found = std::ranges::find(_circleRotationsByPlayer, teamIndex, &CircleRotationByPlayer::player);
  // A team that is not listed gets no rotation rather than an error.
  _progressBar->Properties.Set(s_rotation, found == _circleRotationsByPlayer.end() ? 0.0f : found->rotation);
}

void CaptureProgressCircle::TurnToLocalPlayer(const Session& game) {
  // The list counts teams from zero, so team index 1 looks for the entry with player 0.
  SetPlayer(GetPlayerTeamIdx(game.VerifiedFrame(), battle::LocalPlayerOf(game)) - 1);
}

void CircleProgressView::Visit(Fields& fields) { fields("_progressBar", _progressBar); }

void CircleProgressView::OnWake() {
  _progressBar->Properties.Set(s_plainColor, Color{0, 1, 0, 1});
  _progressBar->Properties.Set(properties::kFill, 0.5f);
}

void CapturePointFlagView::Visit(Fields& fields) {
  fields("_letterIndexParameterName", _letterIndexParameterName);
  fields("_flagRenderer", _flagRenderer);
}

void CapturePointFlagView::SetFlag(int letterIndex) {
  _flagRenderer->Properties.Set(PropertyId(_letterIndexParameterName), static_cast<float>(letterIndex));
}

// The cloth takes it as its team colour, which leaves the letter white.
void CapturePointFlagView::SetColor(const Color& color) {
  _flagRenderer->Properties.Set(properties::kColor, _color = color);
}

void FlagViewsContainer::Visit(Fields& fields) { fields("flags", flags); }

void CapturePointVisualSpawner::Visit(Fields& fields) { fields("_visual", _visual); }

void CapturePointVisualSpawner::OnWake() {
  // Without a visual there are no views, which is why Show checks the flag container before it
  // colours anything.
  if (_visual) _views = Instantiate(_visual, GetTransform());
}

void CapturePointView::Visit(Fields& fields) {
  BattleEntityView::Visit(fields);
  fields("_animator", _animator);
  fields("_captureProgressCircle", _captureProgressCircle);
  fields("_visualSpawner", _visualSpawner);
  fields("_buffDisplay", _buffDisplay);
  fields("_radiowaveVFXTemplate", _radiowaveVFXTemplate);
  fields("_radioWaveVFXSpawnsByDefeatedIdx", _radioWaveVFXSpawnsByDefeatedIdx);
  fields("_capturingSoundEmitter", _capturingSoundEmitter);
  fields("_depriveSoundEmitter", _depriveSoundEmitter);
  fields("_capturedSoundEmitter", _capturedSoundEmitter);
  fields("_needPlayCaptureVFX", _needPlayCaptureVFX);
}

void CapturePointView::OnEntityRefInstantiated(Session& game) {
  _events.On<&CapturePointView::OnStatusChanged>(Entity());
  _events.On<&CapturePointView::OnOwnerChanged>(Entity());
  _events.On<&CapturePointView::OnInvaded>(Entity());
  _events.On<&CapturePointView::OnGameStateChanged>();
  // Read before the statistics are touched, because it selects which of the two counters this view
  // writes to.
  _isStrategyPoint = Read<StrategyPoint>() != nullptr;
  // The total is assigned, not added to, so it stays right though each point of the same kind
  // writes it.
  StatsOf(_isStrategyPoint).total = CountPoints(game.VerifiedFrame(), _isStrategyPoint);  // a reconnect shows them anew
  if (const auto info = GetComponent<IStrategyPointInfo>(); info && Read<CapturePoint>())
    info->Initialize(*Read<CapturePoint>());
  _captureProgressCircle->TurnToLocalPlayer(game);
  // Gives the ring its first state at once instead of leaving it blank until the tick.
  UpdateProgressAndColor(game.VerifiedFrame());
  if (_buffDisplay) _buffDisplay->Init(Entity());
  if (const auto hud = battle::IBattleHud::Find()) hud->AddPlate(game, *this);
}

void CapturePointView::OnEntityRefDestroyed(Session& /*game*/) {
  if (_buffDisplay) _buffDisplay->UnInit();
  _captureGlow.Release();
  if (const auto hud = battle::IBattleHud::Find()) hud->RemovePlate(*this);
}

void CapturePointView::OnBattleStateTick(Session& /*game*/, const Frame& frame) {
  UpdateProgressAndColor(frame);
  if (_buffDisplay) _buffDisplay->Process(frame, true);
}

OwnerType CapturePointView::GetOwnerType() const {
  const auto owner = ReadOwner();
  return owner ? battle::GetOwnerType(*Game(), owner) : OwnerType::None;
}

float CapturePointView::GetSupplyPerSecond(const Frame& frame) const {
  const auto* const generator = frame.Get<ResourceGenerator>(Entity());
  if (!generator) return 0;
  return ToFloat(frame.Setup<RuntimeConfig>().GlobalBattleModifiers.ApplyModifier(
      NumericModifierKey::SupplyIncomeModifier, generator->supplyPerSecond));
}

bool CapturePointView::HasUncapturableEffect(const Frame& frame) const {
  const auto* const buffs = frame.Get<BuffList>(Entity());
  return buffs && IsEffectApplied(frame, buffs->timedBuffs, EffectType::Uncapturable);
}

// The owner of a point is known to all; a capture under way is seen only by those who see the point.
void CapturePointView::UpdateProgressAndColor(const Frame& frame) {
  const auto* const point = Read<CapturePoint>();
  const auto* const data = point ? frame.Find(point->capturePointData) : nullptr;
  if (!data) return Show(0, OwnerType::None);
  const auto isHeld = point->state == CaptureState::Captured;
  // A held point shows its timer to everyone, while a capture in progress counts as 0 unless
  // detected. With the timer at 3 of 10 the fill is 0.3.
  const auto fill = isHeld || ReadDetected(true) ? Ratio(point->timer, data->timerMax) : 0;
  // An unseen or unstarted capture looks neutral, so the colour does not betray who is at the
  // point.
  if (!isHeld && fill == 0) return Show(0, OwnerType::None);
  // Until the point is held, the colour is that of the player capturing it.
  Show(fill, battle::GetOwnerType(*Game(), isHeld ? ReadOwner() : point->capturingPlayer));
}

void CapturePointView::Show(float fill, OwnerType ownerType) {
  // Exact comparison is enough here, as it only saves writing the same values again.
  if (fill == _captureProgress && ownerType == _shownOwner) return;
  _captureProgress = fill;
  _shownOwner = ownerType;
  const auto color = GameAppearance::GetCaptureRingColor(ownerType);
  _captureProgressCircle->SetColor(color);
  _captureProgressCircle->SetProgress(fill);
  // The animator gets at most 0.99, even at full fill. FlagHoist reads this parameter, so a flag
  // with a drop of 5 stops 0.05 below its top.
  if (_animator) _animator->SetFloat("Progress", std::clamp(fill, 0.0f, 0.99f));
  // Below a fill of 0.01 the flags take the default colour instead of an owner's.
  if (const auto container = _visualSpawner->TryFlagViews())
    for (const auto& flag : container->flags) flag->SetColor(std::abs(fill) < kFloatTolerance ? Color() : color);
}

void CapturePointView::OnStatusChanged(const EventOnCapturePointStatusChanged& event) {
  const auto* const point = Read<CapturePoint>();
  // For a point without an owner, the sound plays while the local player is the one capturing and
  // stops on other changes. Once there is an owner, this block leaves the emitter alone.
  if (point && !ReadOwner() && _capturingSoundEmitter) {
    const auto isOurs =
        point->state == CaptureState::Capturing && point->capturingPlayer == battle::LocalPlayerOf(*Game());
    isOurs ? _capturingSoundEmitter->Play() : _capturingSoundEmitter->Stop();
  }
  if (event.newState != CaptureState::Captured) return;
  SetVisible(this, true);
  Pulse().Forget();
  ++StatsOf(_isStrategyPoint).captured;
  // Shows the finished capture at once, without waiting for the tick to read it.
  Show(1, GetOwnerType());
  if (_needPlayCaptureVFX)
    _captureGlow.Play(GameAppearance::GetBattleVFXTemplates(GetOwnerType()).CapturePointTemplate,
                      _visualSpawner->GetTransform());
}

Task<> CapturePointView::Pulse() {
  for (float time = 0; time < kPulseSeconds; time += GameTime::Delta()) {
    // Power rises and falls in a straight line: 1 at the start, 2 after 0.25 seconds and 1 again
    // at 0.5.
    _captureProgressCircle->SetPower(2 - std::abs(2 * time / kPulseSeconds - 1));
    // The wait is tied to the view's destroy token, because the task runs unattended and must not
    // outlive the ring it changes.
    co_await NextFrame(DestroyToken());
  }
  // Frames rarely land exactly on the end of the pulse, so the resting power is set explicitly.
  _captureProgressCircle->SetPower(1);
}

void CapturePointView::OnOwnerChanged(const EventOnCapturePointOwnerChanged& event) {
  if (IsOwnedByTeam()) {
    // Needed here because OnStatusChanged does not stop the sound once the point has an owner.
    if (_capturingSoundEmitter) _capturingSoundEmitter->Stop();
    if (_capturedSoundEmitter) _capturedSoundEmitter->Play();
  } else if (!ReadOwner() && IsOwnTeam(battle::GetOwnerType(*Game(), event.oldOwner)) && _depriveSoundEmitter) {
    _depriveSoundEmitter->Play();
  }
}

void CapturePointView::OnInvaded(const EventOnCapturePointInvaded& event) {
  // Unlike OnStatusChanged, this does not ask for an owner, so the local player also hears the
  // capture of a point that someone holds.
  if (event.invader == battle::LocalPlayerOf(*Game()) && _capturingSoundEmitter) _capturingSoundEmitter->Play();
}

void CapturePointView::OnGameStateChanged(const EventOnGameStateChanged& event) {
  // Repeats the turn made at binding, with the team that the verified frame gives when the battle
  // begins.
  if (event.gameState == GameState::Battle) _captureProgressCircle->TurnToLocalPlayer(*Game());
}

void CapturePointView::OnRadioWave(int defeatedIdx) {
  // The wave is created once; a later call finds it and does nothing.
  if (!_radiowaveVFXTemplate || _radiowaveVFX) return;
  const auto& spawns = _radioWaveVFXSpawnsByDefeatedIdx;
  if (spawns.empty())
    return s_log.Error("There is no RadioWave spawns for this capture point. RadioWave effect won't be played.");
  const auto isListed = defeatedIdx >= 1 && defeatedIdx <= std::ssize(spawns);
  // Indices count from 1, and one outside the list falls back to the first spawn. With two spawns,
  // 2 picks the second, while 0 and 3 pick the first.
  const auto spawn = spawns[isListed ? static_cast<std::size_t>(defeatedIdx) - 1 : 0];
  if (!spawn) return s_log.Error("Spawn for loser idx {0} is null. RadioWave effect won't be played.", defeatedIdx);
  _radiowaveVFX = Instantiate(_radiowaveVFXTemplate, spawn);
  _radiowaveVFX->Play();
}

void FlagHoist::Visit(Fields& fields) {
  fields("_cloth", _cloth);
  fields("_drop", _drop);
}

void FlagHoist::OnFirstFrame() {
  _animator = GetComponentInParent<Animator>();
  // The position set in the scene is taken as the top of the pole, so it must be stored before
  // OnLateFrame first moves the cloth.
  _top = _cloth->LocalPosition();
}

void FlagHoist::OnLateFrame() {
  const auto progress = _animator ? _animator->GetFloat("Progress") : 1;
  // Measured from the stored top each time, so errors do not add up. With a drop of 4 and progress
  // 0.25 the cloth hangs 3 below the top; without an animator it stays at the top.
  _cloth->SetLocalPosition(_top - kVectorUp * (_drop * (1 - progress)));
  _cloth->SetLocalAngles(
      {0, 10 * static_cast<float>(std::sin(1.7 * GameTime::Now() + GetTransform()->Position().x)), 0});
}

}  // namespace game::views
