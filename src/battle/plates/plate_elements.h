// The small displays of which plates and the items of the troops list are made.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <tuple>
#include <vector>

#include "battle/views/entity_events.h"
#include "platform/animation/animator.h"
#include "platform/animation/tween.h"
#include "platform/scene/component.h"
#include "platform/tasks/latest_load.h"
#include "platform/tasks/task.h"

namespace game {
class BuildingResource;
class Image;
class Label;
class ProgressBar;
}  // namespace game

namespace game::simulation {
struct BuildingData;
struct EventOnRankUp;
}  // namespace game::simulation

namespace game::views {
class IAliveView;
class SquadView;
class UnitView;
}  // namespace game::views

namespace game::plates {

// By the building's id, or else by its asset. Null when it has no look.
BuildingResource* FindBuildingLook(const simulation::BuildingData& data);

// "+1.5". A rate in fixed point is rounded to hundredths.
std::string FormatIncome(float perSecond);

class UIHealthBar final : public Component {
 public:
  void UpdateWith(const views::IAliveView& view);

  void Visit(Fields& fields) override;

 private:
  Ref<ProgressBar> _progressBar;
};

// Has a developer's numbers, which stay hidden.
class UIDebugBar final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  std::vector<Ref<Label>> _health;
  std::vector<Ref<Label>> _speed;
};

// How far the first weapon of a squad's leader has reloaded.
class UISquadReloadBar final : public Component {
 public:
  float Value() const;  // 1 when it is reloaded

  void UpdateWith(const views::SquadView& squadView);  // only while the bar is shown
  void UpdateWith(const views::UnitView& unitView);
  void SetVisibility(bool value);

  void Visit(Fields& fields) override;

 private:
  Ref<ProgressBar> _progressBar;
};

// Numbers the squads and buildings of each side and type from 1. It starts anew with each battle.
class SquadShortNameCounter {
 public:
  static SquadShortNameCounter& Instance();

  int GetNumber(bool isPlayer, lockstep::EntityRef entityRef, std::uint64_t typeKey);
  void Clear();

 private:
  // By side, entity and type: a building can be rebuilt as another kind.
  std::map<std::tuple<bool, std::int32_t, std::int32_t, std::uint64_t>, int> _reservedNumbers;
  std::map<std::pair<bool, std::uint64_t>, int> _lastNumberPerType;
};

// A call sign such as "RIF-2", in the label beside it.
class UIShieldShortName final : public Component {
 public:
  void SetSquad(int idHash, lockstep::EntityRef entityRef);
  void SetBuilding(const simulation::BuildingData& data, lockstep::EntityRef entityRef);
  void LocalizeShortName();

  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnDisable() override { _onLanguageChange.End(); }

 private:
  void Set(std::string term, lockstep::EntityRef entityRef, std::uint64_t typeKey);

  bool _isPlayer = false;  // whose numbers it takes

  std::string _term;
  int _number = 0;  // 0 until it names something
  Subscription _onLanguageChange;
};

// Follows the rank of one squad.
class SquadRankDisplay : public Component {
 public:
  void Init(Ref<views::SquadView> view);
  void ResetRank();

 protected:
  virtual void ShowRank(int rank, bool isPromotion) = 0;

 private:
  void OnRankUpSim(const simulation::EventOnRankUp& event);

  views::EntityEvents _events{this};
};

// The rank's insignia.
class UIRankPanel final : public SquadRankDisplay {
 public:
  void Visit(Fields& fields) override;

 private:
  void ShowRank(int rank, bool isPromotion) override;
  Task<> SetRank(int rank, CancellationToken token);

  std::vector<Ref<Image>> _ranks;

  LatestLoad _load;
};

// Up to three stars, which appear one after the other at a promotion.
class UIRankPanelShield final : public SquadRankDisplay {
 public:
  void Visit(Fields& fields) override;

 private:
  void ShowRank(int rank, bool isPromotion) override;
  void ShowStars(int count) const;
  Task<> UpdateRankLayout(int rank, CancellationToken token);

  int _timeBetweenRanksAnimationInMilliseconds = 150;
  Ref<GameObject> _veterancyLayout;
  Ref<GameObject> _rankOne, _rankTwo, _rankThree;

  LatestLoad _promotion;
};

// A star that glows until its animation has ended.
class UIRankItem final : public Component, public Implements<IAnimationListener> {
 public:
  void Visit(Fields& fields) override;
  void VisitAnimation(AnimationEvents& events) override;

 protected:
  void OnEnable() override { Show(true); }
  void OnDisable() override { Show(false); }

 private:
  void Show(bool isShown) const;

  Ref<GameObject> _glow;
  Ref<GameObject> _rankIcon;
};

// A word that rises over a plate and fades.
class UiRankPanelText final : public Component {
 public:
  // Hides the text for the rest of the frame, then shows and animates it.
  Task<> Play(CancellationToken token);
  Task<> Animate(CancellationToken token);
  void StopAnimation();
  float GetAnimationTime() const { return _showDuration + _waitDuration + _hideDuration; }

  void Visit(Fields& fields) override;

 protected:
  void OnDisable() override { StopAnimation(); }

 private:
  Ref<Label> _text;
  Vector2 _startPosition, _targetPosition;
  float _showDuration = 0, _moveDuration = 0, _waitDuration = 0, _hideDuration = 0;

  Tween _animation;
};

}  // namespace game::plates
