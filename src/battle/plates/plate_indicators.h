// Indicators of a squad's passing states on its plate. Each reads the battle by itself once it is bound.
#pragma once

#include <vector>

#include "battle/views/entity_events.h"
#include "platform/animation/tween.h"
#include "platform/scene/component.h"

namespace game {
class CanvasGroup;
class Image;
class Label;
}  // namespace game

namespace game::simulation {
struct EventOnSquadDisband;
struct SquadCoverEvent;
struct UnitDeployment;
}  // namespace game::simulation

namespace game::plates {

// The share of a unit's switch of modes that is still to run.
float DeploymentLeft(const lockstep::Frame& frame, const simulation::UnitDeployment& deployment);

// A bar that is seen while its value is above 0.
class SquadProgress : public Component {
 public:
  void Init(lockstep::EntityRef squad);
  void UnInit();

  void Visit(Fields& fields) override;

 protected:
  virtual float ReadValue(const lockstep::Frame& frame, lockstep::EntityRef squad) const = 0;

 private:
  void Update(lockstep::Session& game);

  Ref<Image> _progressBar;

  lockstep::EntityRef _entityRef;
  views::EntityEvents _events{this};
};

class UnitDeploymentProgressBar final : public SquadProgress {
  float ReadValue(const lockstep::Frame& frame, lockstep::EntityRef squad) const override;
};

class SkillCastProgress final : public SquadProgress {
  float ReadValue(const lockstep::Frame& frame, lockstep::EntityRef squad) const override;
};

// The lifetime that is left.
class AutoDestructionProgress final : public SquadProgress {
  float ReadValue(const lockstep::Frame& frame, lockstep::EntityRef squad) const override;
};

// "1/2": the squads inside a carrier. It hides itself for other squads.
class CarrierLoadCounter final : public Component {
 public:
  bool Initialized() const { return static_cast<bool>(_coverRef); }
  void Initialize(const lockstep::Frame& frame, lockstep::EntityRef squadEntity);
  void Uninitialize();
  void UpdateCounter(const lockstep::Frame& frame);

  void Visit(Fields& fields) override;

 private:
  Ref<Label> _text;

  lockstep::EntityRef _coverRef;
  std::vector<Subscription> _subscriptions;
};

// On the desktop, shows a plate's details while their keys say so. Without them only damaged things have health bars.
class UIShieldExtendedInfoSwitcher final : public Component {
 public:
  void ShowExtendedInfo();
  void HideExtendedInfo();
  void SetActiveExtendedInfo(bool value);

  void Visit(Fields& fields) override;

 protected:
  void OnFirstFrame() override;
  void OnLateFrame() override;

 private:
  struct Bar {
    Ref<GameObject> Container;
    Ref<Image> BarFilling;
    void Visit(Fields& fields);
  };

  void ShowBars(bool isShown) const;

  std::vector<Ref<GameObject>> _extendedInformationObjects;
  std::vector<Bar> _healthBars;

  float _startHeight = 0;
  bool _infoShown = false;
};

class NoneUIPanel final : public Component {};

}  // namespace game::plates
