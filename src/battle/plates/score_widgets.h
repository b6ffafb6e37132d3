// Score widgets: the bar at the top of the HUD, and the letters of the strategy points under it.
#pragma once

#include <array>
#include <memory>
#include <utility>
#include <vector>

#include "framework/pools/local_pool.h"
#include "platform/core/event.h"
#include "platform/lockstep/values.h"

namespace game {
class Animator;
class Image;
class Label;
class RectTransform;
class UIButton;
}  // namespace game

namespace game::battle {
enum class StrategyPointLetter : std::uint8_t;
}

namespace game::lockstep {
class Session;
}

namespace game::simulation {
struct CapturePointEvent;
struct EventOnGameStateChanged;
}  // namespace game::simulation

namespace game::plates {

class IVictoryConditionStateProvider {
 public:
  // The local side's value comes first.
  virtual void UpdateState(std::pair<int, int> points, bool shortStringValue) = 0;

 protected:
  ~IVictoryConditionStateProvider() = default;
};

// Follows what decides the battle in one mode.
class IVictoryConditionChangeUpdater {
 public:
  virtual ~IVictoryConditionChangeUpdater() = default;

  virtual void ForceUpdateState(const lockstep::Session& game) = 0;
  virtual void ShowTooltip(const Vector3& position, bool isHover) const = 0;
};

// Shows victory points, or the health of the headquarters in the mode that has none.
class UniversalVictoryConditionWidget final : public Component, public IVictoryConditionStateProvider {
 public:
  Event<bool, float> OnVictoryPointChargeEvent;  // whether it is the local side, and its new victory points

  void UpdateState(std::pair<int, int> points, bool shortStringValue) override;

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnDestroy() override { _conditionChangeUpdater = nullptr; }

 private:
  struct Side {
    Ref<Label> text;
    Ref<RectTransform> slider;
    Ref<Animator> attention;
    Ref<Animator> filling;
    int shownPoints = -1;
  };

  void OnGameStateChanged(const simulation::EventOnGameStateChanged& event);
  void OnResynced(lockstep::Session& game);
  void ChooseUpdater(const lockstep::Session& game);
  void ShowSide(bool isLocal, int points, bool shortStringValue);
  void OnClick();
  void OnEntered();
  void OnExited();
  void ShowTooltip(bool isHover);

  Side _player1, _player2;  // the local side, and the other
  std::vector<Ref<GameObject>> _hqDestroyModeSpecificObjects;
  Ref<UIButton> _tooltipButton;

  std::unique_ptr<IVictoryConditionChangeUpdater> _conditionChangeUpdater;
  bool _hasVictoryPoints = true;
  bool _firstUpdate = true;
};

// A letter in the colour of the team that holds the point.
class UiStrategyPoint final : public Component {
 public:
  void Initialize(battle::StrategyPointLetter letter);
  void UpdateColor(const lockstep::Session& game, lockstep::PlayerRef owner);

  void Visit(Fields& fields) override;

 private:
  Color _strategyPointNeutralColor;
  Ref<Image> _icon;
  Ref<Label> _text;
};

class UIStrategyPointLocalPool final : public BaseLocalPool<UiStrategyPoint> {};

class UIStrategyPointsWidget final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void OnGameStateChanged(const simulation::EventOnGameStateChanged& event);
  void OnPointEvent(const simulation::CapturePointEvent& event);
  void ResyncPoints(lockstep::Session& game);
  void ShowPoint(const lockstep::Session& game, lockstep::EntityRef entity);
  void SortPoints() const;

  Ref<UIStrategyPointLocalPool> _pool;
  Ref<GameObject> _shelf;  // below the letters; some battles have none

  std::array<Ref<UiStrategyPoint>, 3> _activeViews;  // by letter
};

}  // namespace game::plates
