// The view of a point that teams fight for: its ring, its flags and its sounds.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "battle/views/battle_entity_view.h"
#include "battle/views/ignition_holder.h"
#include "battle/views/view_contracts.h"
#include "framework/pools/game_object_pool.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/events.h"
#include "simulation/flow/events.h"

namespace game {
class Animator;
class ObjectRenderer;
class SoundEmitter;
}  // namespace game
namespace game::effects {
class RadiowaveVFX;
}

namespace game::views {

class BuffDisplayComponent;

// A ring on the ground that fills.
class CaptureProgressCircle final : public PoolGameObject {
 public:
  void SetProgress(float fill);
  void SetPower(float power);  // from 1 to 2
  void SetColor(const Color& color);
  void SetPlayer(int teamIndex);  // from 0; turns the ring so that it begins at the top of that team's screen
  void TurnToLocalPlayer(const Session& game);

  void Visit(Fields& fields) override;

 private:
  struct CircleRotationByPlayer {
    int player = 0;
    float rotation = 0;
    void Visit(Fields& fields);
  };

  Ref<ObjectRenderer> _progressBar;
  std::vector<CircleRotationByPlayer> _circleRotationsByPlayer;
};

// A plain circle that is half full, for trying out the ring's look.
class CircleProgressView final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  Ref<ObjectRenderer> _progressBar;
};

class CapturePointFlagView final : public Component {
 public:
  void SetFlag(int letterIndex);
  void SetColor(const Color& color);
  Color GetColor() const { return _color; }

  void Visit(Fields& fields) override;

 private:
  std::string _letterIndexParameterName = "_Letter";
  Ref<ObjectRenderer> _flagRenderer;
  Color _color;
};

// Lets a flag wave, and hoists it by the "Progress" of the animator above it.
class FlagHoist final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnFirstFrame() override;
  void OnLateFrame() override;

 private:
  Ref<Transform> _cloth;
  float _drop = 0;  // how far below the top it hangs on a point without an owner

  Ref<Animator> _animator;
  Vector3 _top;
};

class FlagViewsContainer final : public Component {
 public:
  std::vector<Ref<CapturePointFlagView>> flags;

  void Visit(Fields& fields) override;
};

// Puts the point's flagpole under itself.
class CapturePointVisualSpawner final : public Component {
 public:
  Ref<FlagViewsContainer> TryFlagViews() const { return _views; }

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  Ref<FlagViewsContainer> _visual;
  Ref<FlagViewsContainer> _views;
};

// Stands beside the view of a strategy point and gives it its letter.
class IStrategyPointInfo : public virtual Object {
 public:
  virtual void Initialize(const simulation::CapturePoint& capturePoint) = 0;
};

class CapturePointView final : public BattleEntityView, public IPlayerBelongingView {
 public:
  PlayerRef GetPlayerNumber() const override { return ReadOwner(); }
  OwnerType GetOwnerType() const;  // None while the point has no owner
  bool IsOwnedByTeam() const override { return IsOwnTeam(GetOwnerType()); }
  bool IsOwnedByEnemy() const { return GetOwnerType() == OwnerType::Enemy; }
  bool IsStrategyPoint() const { return _isStrategyPoint; }
  float CaptureProgress() const { return _captureProgress; }  // from 0 to 1, as far as the local player can tell
  float GetSupplyPerSecond(const Frame& frame) const;
  bool HasUncapturableEffect(const Frame& frame) const;

  // At the end of a battle, towards the team that lost. Teams count from 1.
  void OnRadioWave(int defeatedIdx);

  void Visit(Fields& fields) override;

 protected:
  void OnEntityRefInstantiated(Session& game) override;
  void OnEntityRefDestroyed(Session& game) override;
  void OnBattleStateTick(Session& game, const Frame& frame) override;

 private:
  void UpdateProgressAndColor(const Frame& frame);
  void Show(float fill, OwnerType ownerType);
  Task<> Pulse();

  void OnStatusChanged(const simulation::EventOnCapturePointStatusChanged& event);
  void OnOwnerChanged(const simulation::EventOnCapturePointOwnerChanged& event);
  void OnInvaded(const simulation::EventOnCapturePointInvaded& event);
  void OnGameStateChanged(const simulation::EventOnGameStateChanged& event);

  Ref<Animator> _animator;
  Ref<CaptureProgressCircle> _captureProgressCircle;
  Ref<CapturePointVisualSpawner> _visualSpawner;
  Ref<BuffDisplayComponent> _buffDisplay;
  Ref<effects::RadiowaveVFX> _radiowaveVFXTemplate;
  std::vector<Ref<Transform>> _radioWaveVFXSpawnsByDefeatedIdx;
  Ref<SoundEmitter> _capturingSoundEmitter;
  Ref<SoundEmitter> _depriveSoundEmitter;
  Ref<SoundEmitter> _capturedSoundEmitter;
  bool _needPlayCaptureVFX = false;

  Ref<effects::RadiowaveVFX> _radiowaveVFX;
  IgnitionHolder _captureGlow;
  std::optional<OwnerType> _shownOwner;
  float _captureProgress = 0;
  bool _isStrategyPoint = false;
};

}  // namespace game::views
