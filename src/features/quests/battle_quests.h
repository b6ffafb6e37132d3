// Progress of the daily quests in a battle.
#pragma once

#include <string>
#include <vector>

#include "framework/pools/local_pool.h"
#include "platform/ui/image.h"
#include "ui/widgets/button.h"

namespace game::quests {

// Counts the new quests, or the rewards to take when there is none.
class UIDailyQuestsNotificator final : public Component {
 public:
  void Visit(Fields& fields) override { fields("_notificator", _notificator, "."); }

 protected:
  void OnWake() override;

 private:
  void UpdateNotificator();

  Ref<UINumericNotificator> _notificator;
  Subscription _onProfile;
};

// A row of bars, one for each crate, that fill one after another.
class UIDailyQuestChestProgress final : public Component {
 public:
  void SetValue(int completedQuests);
  void Visit(Fields& fields) override { fields("_sliders", _sliders); }

 private:
  std::vector<Ref<Image>> _sliders;
};

class UIDailyQuestItemSimple final : public Component, public Implements<IBaseLocalPoolCallbacks> {
 public:
  void Init(const std::string& questId, float progressBefore);
  void OnSpawn() override {}
  void OnRelease() override;
  void Visit(Fields& fields) override;

 private:
  Ref<Image> _icon;
  Ref<Label> _nameText;
  Ref<Label> _completedText;
  Ref<Image> _progressSlider;
  Ref<Image> _progressBeforeSlider;
  Ref<GameObject> _readyToCollectState;
  Ref<GameObject> _collectedState;
};

class DailyQuestItemLocalPool final : public BaseLocalPool<UIDailyQuestItemSimple> {};

// Lists the quests with their progress before the battle and now.
class UIDailyQuestProgressWidget final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override { UpdateQuestProgress().Forget(); }

 private:
  Task<> UpdateQuestProgress();

  Ref<Transform> _content;
  Ref<DailyQuestItemLocalPool> _questItemLocalPool;
  Ref<UIDailyQuestChestProgress> _chestProgress;
  Ref<GameObject> _emptyQuestsState;
  std::vector<Ref<UIDailyQuestItemSimple>> _currentQuests;
  Subscription _onProfile;
};

}  // namespace game::quests
