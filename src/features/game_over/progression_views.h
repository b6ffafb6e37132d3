// The bars that run from where the player stood before the battle to where he stands now.
#pragma once

#include <vector>

#include "features/game_over/progression_calculators.h"
#include "framework/pools/local_pool.h"
#include "platform/animation/tween.h"

namespace game {
class UINumericNotificator;
}

namespace game::game_over {

// Two fills lie over each other: a gain grows from under the old progress, and a loss shortens that.
class ProgressionView final : public Component {
 public:
  void Init(const Progression& progression);
  void Animate(float delay, float duration);  // in seconds; a new level or maximum takes a second run
  void ShowRewardsAmount(int amount);
  const std::string& Id() const { return _id; }
  void Visit(Fields& fields) override;

 private:
  void SetFills(float before, float after);
  void ShowMaximum(int maximum);

  Ref<Label> _title;
  Ref<Image> _progressBefore;
  Ref<Image> _progressAfter;
  Ref<Label> _valueProgress;
  Ref<Label> _neededValueProgress;
  Ref<UINumericNotificator> _rewardsAmount;
  Ref<Image> _progressSprite;
  Ref<GameObject> _defaultSprite;
  std::string _id;
  Progress _before;
  Progress _now;
  Tween _run;
};

class ProgressionViewPool final : public BaseLocalPool<ProgressionView> {};

class ProgressionListView final : public Component {
 public:
  void CreateProgressionViews(const std::vector<Progression>& progressions);
  void Animate();                                                    // one bar after another, and only the first time
  void UpdateRewards(const std::vector<Progression>& progressions);  // which the player may have collected meanwhile
  void Unload() { _progressionViewPool->ReleaseMany(_views); }
  void Visit(Fields& fields) override;

 private:
  Ref<ProgressionViewPool> _progressionViewPool;
  Ref<Transform> _progressionContainer;
  std::vector<Ref<ProgressionView>> _views;
  bool _hasRun = false;
};

}  // namespace game::game_over
