// Income in the HUD: supply that comes in, and the share of it that a large army costs.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "framework/pools/game_object_pool.h"
#include "platform/animation/animator.h"
#include "platform/core/event.h"

namespace game {
class Image;
class Label;
class RectTransform;
class Sprite;
struct DebuffEconomySettings;
}  // namespace game

namespace game::plates {

struct ResourceReceivedEffect {
  enum class ResourceType : std::uint8_t { Supply, Ammo };

  Ref<Sprite> Icon;
  game::Color Color;
  ResourceType Type = ResourceType::Supply;

  void Visit(Fields& fields);
};

// "+50" over the place where it was collected. Its animation ends by calling Release.
class UIResourceReceived final : public PoolGameObject, public Implements<IAnimationListener> {
 public:
  Event<Ref<UIResourceReceived>> onRelease;  // its handlers are called once

  void Show(const Vector3& position, int amount, ResourceReceivedEffect::ResourceType resourceType,
            Ref<Transform> parent);
  void Activate() override { _animator->Rebind(); }
  void Release();
  void CleanReleaseEvents() { onRelease.Clear(); }

  void Visit(Fields& fields) override;
  void VisitAnimation(AnimationEvents& events) override;

 protected:
  void OnLateFrame() override;

 private:
  const ResourceReceivedEffect& GetEffect(ResourceReceivedEffect::ResourceType resourceType) const;

  Ref<Animator> _animator;
  Ref<Image> _icon;
  Ref<Label> _amount;
  std::vector<ResourceReceivedEffect> _effects;
  ResourceReceivedEffect _defaultEffect;

  bool _isShowing = false;
  Vector3 _target;
};

// "-25%" for a share of 0.75.
std::string FormatReduction(float keptShare);

// Such a text in the colour of the player's band.
class DebuffEconomyUIElement final : public Component {
 public:
  void Init(float percent, int teamPoints);  // `percent` is the share that he keeps, from 0 to 1

  void Visit(Fields& fields) override;

 private:
  Ref<Label> _text;
  Ref<Image> _background;
};

class DebuffExplanationStageUIElement final : public Component {
 public:
  void Init(const DebuffEconomySettings& settings, bool dividerActive);

  void Visit(Fields& fields) override;

 private:
  Ref<Label> _teamPointsLimitText;
  Ref<Label> _debuffText;
  Ref<Image> _background;
  Ref<GameObject> _divider;
};

// Lists all bands.
class DebuffExplanationUIElement final : public Component {
 public:
  void Init();

  void Visit(Fields& fields) override;

 private:
  std::vector<Ref<DebuffExplanationStageUIElement>> _stages;
};

class TeamPointsLimitUIElement final : public Component {
 public:
  void Init(const DebuffEconomySettings& settings);

  void Visit(Fields& fields) override;

 private:
  Ref<Image> _background;
  Ref<Label> _incomeText;
};

class TierIcon final : public Component {
 public:
  void Init(int tier);  // from 1

  void Visit(Fields& fields) override;

 private:
  std::vector<Ref<Sprite>> _icons;
  Ref<Image> _icon;
};

}  // namespace game::plates
