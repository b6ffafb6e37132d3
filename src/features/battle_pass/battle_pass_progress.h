// The player's progress in the season, for the battle pass's window and the main menu.
#pragma once

#include <memory>
#include <string>

#include "platform/animation/tween.h"
#include "platform/ui/canvas.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "ui/widgets/button.h"

namespace protomodel::battlepass {
struct BattlePassConfig;
}

namespace game::battle_pass {

// That of the player's pass, which may be over. Null when the configuration doesn't know it.
std::shared_ptr<const protomodel::battlepass::BattlePassConfig> SeasonOfPlayer();

std::string NameTermOf(const protomodel::battlepass::BattlePassConfig& season);

// The points within the present level.
struct LevelProgress {
  int level = 0;
  int points = 0;
  int needed = 0;  // 0 at the season's last level
  bool IsLast() const { return needed <= 0; }
  float Part() const;
  bool operator==(const LevelProgress&) const = default;

  static LevelProgress OfPlayer();
};

// Runs through a level that was reached: to its end, and on from the beginning.
class BattlePassExperienceSlider final : public Component {
 public:
  void UpdateExperience(bool immediately);
  void Visit(Fields& fields) override;

 private:
  void ShowTexts(const LevelProgress& progress);

  Ref<Image> _fakeExpSlider;  // stands at the end of the way at once
  Ref<Image> _expSlider;
  Ref<Label> _currentExpText;
  Ref<CanvasGroup> _blink;
  float _timeToFillSlider = 2;  // seconds from empty to full
  LevelProgress _shown;
};

// The pass's level, in gold for its owners.
class BattlePassLevelElementController final : public Component {
 public:
  void Show(int level, bool isPremium);
  void Visit(Fields& fields) override;

 private:
  Ref<Label> _indexText;
  Ref<GameObject> _normalState;
  Ref<GameObject> _premiumState;
};

// The battle pass's entry of the main menu, with all that waits to be taken there.
class BattlePassMainMenuButton final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override { Refresh(); }

 private:
  void Refresh();

  Ref<Label> _battlePassLevelText;
  Ref<GameObject> _premiumState;
  Ref<Image> _expSlider;
  Ref<Label> _expText;
  Ref<UINumericNotificator> _prizes;
  std::string _missingPass;  // the last one that the configuration didn't know
  Subscription _onProfile;
};

}  // namespace game::battle_pass
