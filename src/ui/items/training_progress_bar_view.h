#pragma once

#include <cstdint>
#include <vector>

#include "platform/animation/animator.h"

namespace game {

// How far a card's training has come, or why it has none.
class TrainingProgressBarView final : public Component {
 public:
  using Needs = Components<Animator>;

  enum class State : std::int8_t {
    Locked,
    SubLevel,
    LevelMax,
    AvailableInDraw,
    AvailableInOffer,
    LvlUp,
    LvlUpForJokers,
  };
  struct Level {
    int subLevel = 0;
    bool isMaxed = false;
    bool isLocked = false;
    bool instantly = false;
    bool availableInDraw = false;
    bool availableInOffer = false;
    bool isSubLevelMaxed = false;
    bool availableForJokers = false;
  };
  static State StateOf(const Level& level);

  void ApplyLevel(const Level& level);
  void UpdateAnimator() { ApplyLevel(_level); }
  void ResetAnimator();
  void Visit(Fields& fields) override;

 private:
  Ref<GameObject> _lockedState;
  Ref<GameObject> _maxState;
  Ref<GameObject> _canFindInDrawState;
  Ref<GameObject> _canFindInOffer;
  Ref<GameObject> _canUpgradeState;
  Ref<GameObject> _canLevelUpState;
  Ref<GameObject> _canLevelUpForJokersState;
  std::vector<Ref<GameObject>> _progressBarElementsToDisableIfUnitNotAvailable;
  Level _level;
};

// The steps of a level, from none to three.
class UITrainingProgressBar final : public Component {
 public:
  void SetValue(int value);  // raises an error for any other
  void Visit(Fields& fields) override;

 private:
  Ref<GameObject> nullValue;
  Ref<GameObject> oneValue;
  Ref<GameObject> twoValue;
  Ref<GameObject> threeValue;
};

}  // namespace game
