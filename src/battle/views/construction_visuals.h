// The look of a building while it goes up, and after it has come down.
#pragma once

#include <vector>

#include "framework/pools/game_object_pool.h"

namespace game {
class Animator;
class ParticleSystem;
struct TeamMaterialConfig;
}  // namespace game

namespace game::views {

class BuildingView;
class GameplayObjectView;
class RenderDetectedView;

class ScaffoldingPoolObject final : public PoolGameObject {
 public:
  // The building that it stands around, which a tap on the scaffolding means.
  Ref<views::BuildingView> BuildingView;

  // Stretches its animation and its dust over that time.
  void StartAnimation(float buildingTime);
  // Until Complete it is seen only while that view is.
  void InheritVisibility(Ref<GameplayObjectView> view);
  void Complete();  // back to the pool

  void Activate() override;
  void Deactivate() override;
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  Ref<ParticleSystem> _particles;
  Ref<Animator> _animator;
  float _animationTime = 1;  // at the animation's own speed

  std::vector<Ref<ParticleSystem>> _vfx;
  Ref<RenderDetectedView> _renderDetectedView;
};

// Lets its object rise out of the ground, then removes itself.
class ConstructionModelRaiseAnimation final : public Component {
 public:
  ConstructionModelRaiseAnimation() = default;
  ConstructionModelRaiseAnimation(float animationTime, const Vector3& startVector)
      : _startVector(startVector), _animationTime(animationTime) {}

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { GetTransform()->SetLocalPosition(_startVector); }
  void OnFrame() override;

 private:
  Vector3 _startVector{0, -8, 0};
  float _animationTime = 0;
  float _timer = 0;
};

// The ruin of a headquarters, shown when its team has lost.
class CommandCenterDestructionPlayer final : public Component {
 public:
  void ApplyCustomization(bool isOwnedByTeam, const TeamMaterialConfig* config, const Color& color);
  CommandCenterDestructionPlayer& WithRockets(bool withRockets);
  void Play();
  void Stop();

  void Visit(Fields& fields) override;

 private:
  Ref<GameObject> _destructionAppearance;
  Ref<GameObject> _rocket;
};

}  // namespace game::views
